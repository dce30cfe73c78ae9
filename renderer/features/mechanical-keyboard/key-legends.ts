/*
 * Turns the four codes of a key's mapping into the short text on its cap and a longer action name.
 * The checks run in a fixed order: factory mapping, offered action, known key usage, Fn, and
 * finally the bare numbers. The first match wins, so moving a check changes what users see.
 */
import type { MechanicalKeyEntry } from "../../devices/mechanical-manager";

type KeyCodes = Omit<MechanicalKeyEntry, "index">;

/** The legend on a key and the name of its action. */
export interface MechanicalKeyLegend {
  readonly text: string;
  readonly action: string;
}

export interface LegendFacts {
  readonly factory: KeyCodes;
  /** The offered action that the key has, or null if it has another one. */
  readonly action: { readonly name: string } | null | undefined;
  /** True for all boards except the R Series. */
  readonly pro?: boolean;
  readonly via?: boolean;
}

/**
 * Looked up by the exact action name. An action without an entry here shows its full name on the
 * cap.
 */
const SHORT_LABELS: Readonly<Record<string, string>> = {
  "Volume Up": "Vol +",
  "Volume Down": "Vol −",
  "Play / Pause": "Play/Pause",
  "Previous Track": "Prev",
  "Next Track": "Next",
  "Lighting On / Off": "RGB On/Off",
  "Brightness Up": "Bright +",
  "Brightness Down": "Bright −",
  "Next Lighting Effect": "RGB Effect",
  "Previous Lighting Effect": "RGB Effect −",
  "Next Color": "RGB Color",
  "Previous Color": "RGB Color −",
  "Lighting Speed Up": "Speed +",
  "Lighting Speed Down": "Speed −",
  "Bluetooth 1": "BT 1",
  "Bluetooth 2": "BT 2",
  "Bluetooth 3": "BT 3",
  "2.4 GHz mode": "2.4 GHz",
  "USB mode": "USB",
  "Battery status": "Battery",
  "Logo Light On / Off": "Logo On/Off",
  "Next Logo Light Effect": "Logo Effect",
  "Next Logo Light Color": "Logo Color",
  "Knob Light On / Off": "Knob On/Off",
  "Next Knob Light Effect": "Knob Effect",
  "Previous Knob Light Effect": "Knob Effect −",
  "Next Knob Light Color": "Knob Color",
  "Previous Knob Light Color": "Knob Color −",
  "Knob Light Brightness Up": "Knob Bright +",
  "Knob Light Brightness Down": "Knob Bright −",
  "Knob Light Speed Up": "Knob Speed +",
  "Knob Light Speed Down": "Knob Speed −",
  "Media Player": "Media",
  "Browser Home": "Browser",
  "Browser Search": "Search",
  "Arrow Left": "←",
  "Arrow Down": "↓",
  "Arrow Up": "↑",
  "Arrow Right": "→",
};

/** Keys that some boards have, but that aren't in any board's list of actions, by usage. */
const HID_LABELS: ReadonlyMap<number, readonly [text: string, action: string]> = new Map([
  [49, ["\\", "Backslash"]],
  [50, ["#", "Non-US #"]],
  [51, [";", "Semicolon"]],
  [52, ["'", "Quote"]],
  [53, ["` ~", "Grave / Tilde"]],
  [54, [",", "Comma"]],
  [55, [".", "Period"]],
  [56, ["/", "Slash"]],
  [57, ["Caps", "Caps Lock"]],
  [70, ["PrtSc", "Print Screen"]],
  [71, ["ScrLk", "Scroll Lock"]],
  [72, ["Pause", "Pause"]],
  [73, ["Insert", "Insert"]],
  [101, ["Menu", "Menu"]],
]);

export function mechanicalKeyLegend(
  key: { readonly name: string },
  mapping: Partial<KeyCodes> | null | undefined,
  { factory, action, pro = false, via = false }: LegendFacts,
): MechanicalKeyLegend {
  // A missing mapping counts as the factory one. This comes before the action check, so a key with
  // its factory codes shows its own name even if an offered action has the same codes.
  if (!mapping || sameCodes(mapping, factory)) return { text: key.name, action: key.name };
  // Only the cap text is shortened: "Volume Up" shows as "Vol +", but its action stays "Volume
  // Up".
  if (action) return { text: SHORT_LABELS[action.name] ?? action.name, action: action.name };

  const [type, code1, code2, code3] = numbers(mapping);
  // Plain keys have type 16 on pro boards and 32 on the R Series, with the usage in the third
  // number. On a pro board 16:0:57:0 gives "Caps", while the same codes on an R Series board end
  // up as "Custom".
  const known = !via && type === (pro ? 16 : 32) && code1 === 0 ? HID_LABELS.get(code2) : undefined;
  if (known) return { text: known[0], action: known[1] };
  if (pro && !via && type === 80 && code1 === 2 && code2 === 0) return { text: "Fn", action: "Fn layer" };
  return { text: "Custom", action: `Firmware action ${[type, code1, code2, code3].join(":")}` };
}

/**
 * The comma from join keeps 1,23 apart from 12,3.
 */
function sameCodes(one: Partial<KeyCodes>, other: Partial<KeyCodes>): boolean {
  return numbers(one).join() === numbers(other).join();
}

/**
 * Missing codes count as 0, so { type: 16, code2: 57 } equals 16:0:57:0.
 */
function numbers({ type, code1, code2, code3 }: Partial<KeyCodes>): [number, number, number, number] {
  return [Number(type ?? 0), Number(code1 ?? 0), Number(code2 ?? 0), Number(code3 ?? 0)];
}
