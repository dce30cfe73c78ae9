/*
 * Holds the colours of the keyboards to be drawn, and the function that darkens a colour for faces
 * in shadow. A finish gives fixed colours for case and plate, and a function that picks a cap's
 * colour from its key. The table at the end joins each finish to the key of a layout model and to
 * a short name for the picture's file.
 */
import type { PlacedKey } from "../layouts/plates";

/**
 * A colour in keys, looked up by key code, wins over what caps returns. Without a knob colour the
 * knob is drawn in that of the body.
 */
export interface Finish {
  name: string;
  body: string;
  plate: string;
  caps: (key: PlacedKey) => string;
  keys?: Readonly<Record<string, string>>;
  knob?: string;
}

/**
 * Only the start of a code is compared, so Bracket covers BracketLeft and BracketRight. KeyFn
 * matches Key[A-Z] too, which is why twoTone excludes it by name.
 */
const ALPHAS =
  /^(Key[A-Z]|Digit\d|Minus|Equal|Bracket|Backslash|Semicolon|Quote|Comma|Period|Slash|Space|Numpad\d)/;

/** Letters in one colour, the keys around them in another. */
const twoTone = (letters: string, others: string) => (key: PlacedKey) =>
  ALPHAS.test(key.code) && key.code !== "KeyFn" ? letters : others;
const plain = (colour: string) => () => colour;

/**
 * The name is left out so that several models can spread these colours and add their own;
 * properties written after the spread replace the shared ones.
 */
const BLACK: Omit<Finish, "name"> = {
  body: "#484745",
  plate: "#161617",
  caps: twoTone("#686765", "#585755"),
  knob: "#8a8a8e",
};
const WHITE: Omit<Finish, "name"> = {
  body: "#d9d8d3",
  plate: "#8f8e8a",
  caps: twoTone("#f6f5f1", "#e6e5e0"),
  knob: "#c5c9ce",
};

/** The keyboards on the hub's cards: model key, finish, its colours. */
export const KEYBOARD_FINISHES: readonly [modelKey: string, finish: string, colours: Finish][] = [
  [
    "DT61USQMHMHEARGB",
    "dusmere",
    { name: "VO61HE-AL Dusmere", body: "#4b5468", plate: "#1c202b", caps: twoTone("#7482a0", "#66738f") },
  ],
  [
    "DT61USQMHMHEARGB",
    "pellam",
    { name: "VO61HE-AL Pellam", body: "#d8cbb4", plate: "#8c8271", caps: twoTone("#f7efdf", "#ecdfc8") },
  ],
  ["DT61USQMHMHEPLRGB", "white", { name: "VO61HE-PL Ostrel White", ...WHITE }],
  ["DT61USQMHMHEPLRGB", "black", { name: "VO61HE-PL Ostrel Black", ...BLACK }],
  [
    "VE75VIRADU",
    "calvane",
    {
      name: "RI75 RO Calvane",
      body: "#dcdfd9",
      plate: "#6f7a75",
      caps: twoTone("#f4f4ef", "#a3b0aa"),
      knob: "#c8c8c2",
    },
  ],
  [
    "VE75VIRADU",
    "rilo",
    {
      name: "RI75 RO Rilo",
      body: "#8b8b8c",
      plate: "#1b1b1c",
      caps: plain("#646464"),
      keys: { Escape: "#ff5a1f", Enter: "#ff5a1f" },
      knob: "#54575d",
    },
  ],
  ["OV87RPRO", "black", { name: "OV87R PRO Black", ...BLACK }],
  ["OV87RPRO", "white", { name: "OV87R PRO White", ...WHITE }],
  ["OV100RPRO", "black", { name: "OV100R PRO Black", ...BLACK }],
  ["OV100RPRO", "white", { name: "OV100R PRO White", ...WHITE }],
  ["VO61RPRO", "black", { name: "VO61R PRO Black", ...BLACK }],
  ["VO61RPRO", "white", { name: "VO61R PRO White", ...WHITE }],
  ["OVR61", "white", { name: "OVR61 White", ...WHITE }],
  ["OVR61", "black", { name: "OVR61 Black", ...BLACK }],
  ["OVR87", "white", { name: "OVR87 White", ...WHITE }],
  ["OVR87", "black", { name: "OVR87 Black", ...BLACK }],
  ["OVR100", "white", { name: "OVR100 White", ...WHITE }],
  ["OVR100", "black", { name: "OVR100 Black", ...BLACK }],
  ["OV75PROV2", "black", { name: "OV75 Pro V2 Black", ...BLACK }],
  ["OV75PROV2", "white", { name: "OV75 Pro V2 White", ...WHITE }],
  [
    "VO61PRO",
    "embrin",
    { name: "VO61 Pro Embrin", ...BLACK, keys: { Slash: "#ffc400", MetaLeft: "#ffc400" } },
  ],
  [
    "VO61PRO",
    "larkhen",
    {
      name: "VO61 Pro Larkhen",
      ...WHITE,
      keys: { KeyW: "#7bdcf6", KeyA: "#7bdcf6", KeyS: "#7bdcf6", KeyD: "#7bdcf6" },
    },
  ],
];

/** A colour in less light. */
export function shade(colour: string, light: number): string {
  // Expects "#" and six hexadecimal digits. Each channel is scaled by itself: "#5d5c5a" at 0.78
  // turns 93, 92, 90 into 73, 72, 70, which gives "#494846". Light must stay between 0 and 1,
  // since a channel above 255 would need a third digit.
  const channels = [1, 3, 5].map((start) =>
    Math.round(Number.parseInt(colour.slice(start, start + 2), 16) * light),
  );
  return `#${channels.map((channel) => channel.toString(16).padStart(2, "0")).join("")}`;
}
