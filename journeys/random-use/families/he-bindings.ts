/*
 * Makes settings whose options are actions of a single key: bindings in the keyboard's own memory,
 * and controls of a gamepad. Each setting can be chosen with the page's controls and then looked
 * up in the profile with `stored` and in the device's memory with `held`.
 */
import type { Setting } from "./family";
import { ADVANCED_KEY, type Cap, CONTROLS, LETTERS, MACRO, type Memory, select } from "./he-memory";
import { numberOf } from "./keys";

/** An action that uses the keyboard's own memory. Its options are the keys that it presses. */
export function binding(cap: Cap, letter: string, name: "macro" | "mt" | "tgl" | "rs"): Setting {
  const drawer = `[data-advanced-remap="${name}"]`;
  const [output, bind] =
    name === "macro"
      ? ["#macroKeySelect", "#applyMacroButton"]
      : ["[data-advanced-field=keyA]", "[data-advanced-action=bind]"];
  // Steps give these keys other actions too.
  const isShared = LETTERS.some((each) => each === letter);
  return {
    at: "Key mapping",
    ofDevice: true,
    options: { X: 0x1b, Y: 0x1c },
    choose(hands, option) {
      select(hands, cap, letter);
      hands.tap(".remap-layers button", "Base");
      // A tap on the summary of an open drawer would close it, so it is tapped only if the drawer
      // is closed.
      if (hands.seen(`${drawer}[open]`).length === 0) hands.tap(`${drawer} summary`);
      hands.pick(`${drawer} .field:has(${output})`, option);
      hands.tap(`${drawer} ${bind}`);
    },
    stored: () => undefined,
    // The key's entry holds a type and a slot, and the slot is an index into the list for that
    // type. With type `MACRO` and slot 2, the result is the key in the first step of `macros[2]`,
    // such as 0x1b for X.
    held({ keys, macros, advancedKeys }: Memory) {
      const [type = 0, slot = 0] = keys[`Key${letter}`]?.base ?? [];
      if (type === MACRO) return macros[slot]?.steps[0]?.action[1];
      if (type === ADVANCED_KEY) return advancedKeys[slot]?.keys[0]?.action[1];
      // The key has no such action now. Null covers keys that other steps may have changed, and
      // "none" is left for a key with no other use.
      return isShared || CONTROLS.includes(type) ? null : "none";
    },
  };
}

/** Controls by the firmware's numbers. */
const TARGETS = { buttonB: 11, arrowUp: 17 } as const;

/** A control that a key plays while the keyboard is an Xbox controller. */
export const control = (cap: Cap, letter: string): Setting => ({
  at: "Gamepad",
  options: TARGETS,
  choose(hands, option) {
    select(hands, cap, letter);
    hands.tap(`#gamepadTargetGrid [data-gamepad-target="${option}"]`);
  },
  stored({ gamepadPresets, layout }) {
    // The preset is a list of pairs of key number and control. A key without a pair, or with a
    // control outside `TARGETS`, gives null, while "arrowUp" gives 17.
    const { xbox } = gamepadPresets as { xbox: [number, string][] };
    const code = xbox.find(([index]) => index === numberOf(layout, letter))?.[1];
    return TARGETS[code as keyof typeof TARGETS] ?? null;
  },
  held({ keys, usbMode }: Memory) {
    const [type, number] = keys[`Key${letter}`]?.base ?? [];
    // Mode, type and number must all fit, so the same entry counts as null once the keyboard
    // leaves Xbox mode.
    return usbMode === "xbox" && type === 25 && Object.values(TARGETS).includes(number as never)
      ? number
      : null;
  },
});
