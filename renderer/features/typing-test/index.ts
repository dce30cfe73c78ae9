import type { TypingTestController } from "../../studio/core/controllers";
import type { TypingTestContext } from "./context";

/**
 * Creates the typing test, which loads when its section is first opened. Until then, its functions do
 * nothing.
 */
export function createTypingTestController(context: TypingTestContext): TypingTestController {
  let test: TypingTestController | null = null;

  async function load(): Promise<void> {
    const files = await import("./test").catch(() => null);
    if (!files) return context.reportMissing();
    test ??= files.createTypingTest(context);
    test.show();
  }

  return Object.freeze({
    // Show it at once if it is loaded, because the next key may be the first letter.
    show: () => (test ? test.show() : void load()),
    focusInput: () => test?.focusInput(),
    handleKeydown: (event) => test?.handleKeydown(event) ?? false,
    handleText: (event) => test?.handleText(event),
    restart: (options) => test?.restart(options),
    updatePressureFromDepth: (index, depth) => test?.updatePressureFromDepth(index, depth),
  } satisfies TypingTestController);
}
