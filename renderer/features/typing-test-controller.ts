import type { TypingTestController } from "../studio/core/controllers";
import type { TypingTestContext } from "./typing-test/context";

/** The typing test comes with the first opening of its section. Before, there is nothing that it could do. */
export function createTypingTestController(context: TypingTestContext): TypingTestController {
  let test: TypingTestController | null = null;

  async function load(): Promise<void> {
    try {
      const { createTypingTest } = await import("./typing-test/test");
      test ??= createTypingTest(context);
      test.show();
    } catch (error) {
      context.reportFailure(error);
    }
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
