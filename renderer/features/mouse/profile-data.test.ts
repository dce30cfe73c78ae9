/*
 * Checks that normalizedProfile turns old or damaged stored data into usable settings. The tests
 * pass hand-written fragments of a profile together with an entry of MOUSE_PRODUCTS and compare a
 * few fields of the result. No mouse or page is involved, because the function works on plain
 * data.
 */
import { expect, test } from "vitest";
import type { MouseSettings } from "../../devices/mouse/mouse-settings";
import { MOUSE_PRODUCTS } from "./products";
import { normalizedProfile } from "./profile-data";

const { PB318, TORMAK_V2, SELKA } = MOUSE_PRODUCTS;
const shortcut = [{ type: 1, value: 4 }];

test.each([PB318, TORMAK_V2, SELKA])(
  "the primary button of a stored profile is Left click ($spec.modelKey)",
  (product) => {
    const { type, param, bytes } = product.assignments.find(({ id }) => id === "right") ?? {};
    const macros = [{ name: "", contexts: [{ status: 0, type: 1, value: 4, delay: 20 }] }];
    // Button 0 gets a right click plus a shortcut and a macro. Their shape is the one for PB318
    // and TORMAK_V2; SELKA uses named keys, so there they would be dropped anyway.
    const stored = { buttons: { assignments: [{ type, param, bytes }], shortcuts: [shortcut], macros } };
    const { buttons } = normalizedProfile(stored, product);
    const click = product.assignments.find(({ id }) => id === "left");
    expect(buttons.assignments[0]).toMatchObject({ type: click?.type, param: click?.param });
    expect([buttons.shortcuts[0], buttons.macros[0]]).toEqual([null, null]);
  },
);

// A row has a name, the stored fragment, a function that picks the fields to compare, and the
// expected values. In the stage row, "high" and the missing y both end as 50, "red" gives way to
// the standard color, and a missing enabled counts as on.
test.each<[string, object, (settings: MouseSettings) => unknown, unknown]>([
  [
    "a param with its bytes swapped",
    {
      buttons: {
        assignments: [
          { type: 1, param: 0x100 },
          { type: 1, param: 0x200 },
        ],
      },
    },
    ({ buttons }) => buttons.assignments.slice(0, 2).map(({ param }) => param),
    [1, 2],
  ],
  [
    "stages",
    {
      dpiStages: [
        { x: 820, y: "high", color: "#ABCDEF" },
        { x: 99999, color: "red", enabled: false },
      ],
    },
    ({ dpiStages }) => dpiStages.slice(0, 2).map(({ x, y, color, enabled }) => [x, y, color, enabled]),
    [
      [800, 50, "#abcdef", true],
      [60000, 50, "#00ffff", false],
    ],
  ],
  [
    "motor",
    { motor: { levels: [7, -1, 2.5], buttons: ["loud", 2] } },
    ({ motor }) => [motor.levels, motor.buttons],
    [
      [4, 0, 2.5],
      [0, 2, 0, 0, 0, 0],
    ],
  ],
  [
    "values of the wrong type",
    {
      buttons: { shortcuts: [null, "copy", [{}]], assignments: {}, debouncePress: "8" },
      sensor: 3,
      lighting: null,
    },
    ({ buttons, sensor }) => [
      buttons.shortcuts[2],
      buttons.assignments[1]?.param,
      buttons.debouncePress,
      sensor.id,
    ],
    [null, 2, 8, "3950"],
  ],
])("stored settings are corrected: %s", (_case, stored, found, expected) => {
  expect(found(normalizedProfile(stored, PB318))).toEqual(expected);
});

test("an action that was stored without bytes doesn't get another action's bytes", () => {
  // The null entry leaves button 0 with its standard action, so the action under test sits at
  // index 1.
  const stored = { buttons: { assignments: [null, { type: 0x11, param: 4 }] } };
  expect(normalizedProfile(stored, TORMAK_V2).buttons.assignments[1]).toEqual({
    index: 1,
    type: 0x11,
    param: 4,
    supported: true,
  });
});
