import type { TypingTestController } from "../../studio/core/controllers";
import type { TypingTestContext } from "./context";

/** The typing test comes with the first opening of its section. Before, there is nothing that it could do. */
export function createTypingTestController(context: TypingTestContext): TypingTestController {
  let test: TypingTestController | null = null;

  async function load(): Promise<void> {
    const files = await import("./test").catch(() => null);
    if (!files) return context.reportMissing();
    test ??= files.createTypingTest(context);
    test.show();
  }

  return Object.freeze({
    // At once where it can be: the next key may be its first letter.
    show: () => (test ? test.show() : void load()),
    focusInput: () => test?.focusInput(),
    handleKeydown: (event) => test?.handleKeydown(event) ?? false,
    handleText: (event) => test?.handleText(event),
    restart: (options) => test?.restart(options),
    updatePressureFromDepth: (index, depth) => test?.updatePressureFromDepth(index, depth),
  } satisfies TypingTestController);
}
