/*
 * Checks the lock on every product, using a session whose operations all lead to one spy.
 * Forbidden writes to button 0 must be rejected without reaching the spy, while Left click and
 * writes to another button must get through. The second test covers the comparison of bytes.
 */
import { expect, test, vi } from "vitest";
import type { MouseSession } from "../../devices/mouse/mouse-session";
import { isPrimaryClick, lockPrimaryClick, PRIMARY_CLICK_LOCKED_MESSAGE } from "./left-click-lock";
import { MOUSE_PRODUCTS } from "./products";

test.each(Object.values(MOUSE_PRODUCTS))(
  "$spec.modelKey's primary button only accepts Left click",
  async (product) => {
    const names = [
      "setButtonAssignment",
      "setShortcut",
      "setMacro",
      "clearMacro",
      "setRawButtonAction",
    ] as const;
    // One spy for all operations records the allowed calls in their order.
    const reached = vi.fn(async (..._given: unknown[]) => {});
    const session = Object.fromEntries(names.map((name) => [name, reached])) as unknown as MouseSession;
    const preset = (id: string) => product.assignments.find((each) => each.id === id) ?? {};
    // Locking twice must return the same session.
    expect(lockPrimaryClick(lockPrimaryClick(session, product), product)).toBe(session);

    const refused = [
      session.setButtonAssignment(0, preset("right")),
      session.setShortcut(0, []),
      session.setMacro(0, { name: "", contexts: [] }),
      session.clearMacro(0),
      session.setRawButtonAction?.(0, [0x11, 1, 0, 0]),
    ];
    for (const write of refused) await expect(write).rejects.toThrow(PRIMARY_CLICK_LOCKED_MESSAGE);
    expect(reached).not.toHaveBeenCalled();

    await session.setButtonAssignment(0, preset("left"));
    await session.setButtonAssignment(1, preset("disabled"));
    await session.clearMacro(1);
    // The last entry is `[1]`, so the lock adds no undefined argument of its own.
    expect(reached.mock.calls).toEqual([[0, preset("left")], [1, preset("disabled")], [1]]);
  },
);

// Missing bytes count as 0, so two bytes are enough. The last case fails at its fourth byte, 1
// instead of 0.
test.each([
  [[0x11, 1, 0, 0, 0], true],
  [[0x11, 1], true],
  [[0x11, 1, 0, 1], false],
])("an action with the bytes %j is Left click: %s", (bytes, expected) => {
  expect(isPrimaryClick(MOUSE_PRODUCTS.TORMAK_V2, { bytes })).toBe(expected);
});
