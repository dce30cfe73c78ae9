/*
 * Presses real Tab keys in a page with two stacked dialogs and a popover, and compares the text of
 * each button that gets the focus.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { holdFocusInDialogs } from "./dialog-focus";

test("Tab stays in the dialog on top and in the popover above it", async () => {
  document.body.innerHTML = `
    <button>page</button>
    <div class="modal-overlay"><section aria-modal="true"><button>below</button></section></div>
    <div class="modal-overlay"><section aria-modal="true">
      <button>close</button><button disabled>off</button><button>use</button><button hidden>gone</button>
    </section></div>
    <div class="modal-overlay" id="popover" hidden><button>icon</button></div>
    <button>end</button>`;
  holdFocusInDialogs();
  const walk = async (keys: string, steps: number) => {
    const names: (string | null | undefined)[] = [];
    for (let step = 0; step < steps; step++) {
      await userEvent.keyboard(keys);
      names.push(document.activeElement?.textContent);
    }
    return names;
  };
  // The focus starts outside the dialogs, so the first Tab must jump to "close".
  document.querySelector("button")?.focus();
  expect(await walk("{Tab}", 3)).toEqual(["close", "use", "close"]);
  // Backwards, "close" is the last stop, so the focus wraps to "use".
  expect(await walk("{Shift>}{Tab}{/Shift}", 2)).toEqual(["use", "close"]);

  (document.querySelector("#popover") as HTMLElement).hidden = false;
  // With the popover shown, "use" no longer ends the round and "icon" does.
  expect(await walk("{Tab}", 3)).toEqual(["use", "icon", "close"]);

  for (const overlay of document.querySelectorAll<HTMLElement>(".modal-overlay")) overlay.hidden = true;
  document.querySelector("button")?.focus();
  // Without an open dialog, Tab moves natively.
  expect(await walk("{Tab}", 1)).toEqual(["end"]);
});
