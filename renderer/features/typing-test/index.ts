import type { TypingTestController } from "../../core/controllers";
import type { TypingTestContext } from "./context";
import { bindControls } from "./controls";
import type { TypingTest } from "./test";

/**
 * Creates the typing test, which loads when its section is first opened. Until then, its functions do
 * nothing.
 */
export function createTypingTestController(context: TypingTestContext): TypingTestController {
  let test: TypingTest | null = null;

  async function load(): Promise<void> {
    const files = await import("./test").catch(() => null);
    // The browser requests the files only once for each page.
    if (!files) return context.page.core.log("Typing test didn't load", "Reload the page to try again.");
    test ??= files.createTypingTest(context);
    test.show();
  }

  bindControls(context, () => test);
  return Object.freeze({
    // Show it at once if it is loaded, because the next key may be the first letter.
    show: () => (test ? test.show() : void load()),
    handleKeydown: (event) => test?.handleKeydown(event) ?? false,
    updatePressureFromDepth: (index, depth) => test?.updatePressureFromDepth(index, depth),
  } satisfies TypingTestController);
}
