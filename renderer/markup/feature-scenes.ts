/*
 * Draws the scenes as markup strings when their functions are called. The keyboard scenes share
 * one path: a scene names the keys it marks, keyboard lays out every cap in ROWS, and cap draws
 * each with its marking or plain. The small helpers such as tuned and lit only build the SceneKey
 * records for that. The typing, profiles and keymap scenes bypass the drawing and return their own
 * markup.
 */
import { productPicture } from "./product-picture";

/** A key in a scene: what it says at its foot, how it looks, how deep it is pressed (0 to 1). */
interface SceneKey {
  readonly foot?: string;
  readonly look?: "actuated" | "selected" | "badge";
  readonly press?: number;
  readonly colour?: string;
  readonly name?: string;
}

/**
 * Distance between the starts of neighbouring standard caps and between rows. With a cap of 108,
 * it leaves a gap of 9.
 */
const PITCH = 117;
const CAP = 108;

/** The left half of a keyboard, cut off at the edges: name and width of each key, and where its row begins. */
const ROWS: readonly (readonly [x: number, keys: readonly (readonly [name: string, width?: number])[]])[] = [
  [-72, [["1!"], ["2@"], ["3#"], ["4$"], ["5%"], ["6^"], ["7&amp;"], ["8*"]]],
  [-72, [["Tab", 168], ["Q"], ["W"], ["E"], ["R"], ["T"], ["Y"], ["U"]]],
  [-72, [["Caps", 196], ["A"], ["S"], ["D"], ["F"], ["G"], ["H"], ["J"]]],
  [-72, [["L-Shift", 258], ["Z"], ["X"], ["C"], ["V"], ["B"], ["N"]]],
];

/**
 * Keys of marked must equal the names in ROWS exactly, such as "L-Shift"; a name that matches no
 * cap is silently ignored. The slice setting fills the box from the top left corner and crops what
 * sticks out.
 */
function keyboard(marked: Readonly<Record<string, SceneKey>>, look = ""): string {
  const caps = ROWS.flatMap(([start, keys], row) => {
    let x = start;
    return keys.map(([name, width = CAP]) => {
      const left = x;
      // Adds the width and the gap of 9. In the second row, Tab starts at -72 and is 168 wide, so
      // Q starts at 105.
      x += width + PITCH - CAP;
      // The first row lies at -75, so the view cuts off its upper part; the second lies at 42.
      return cap(name, left, row * PITCH - 75, width, marked[name] ?? {});
    });
  });
  return `<svg class="scene-keys ${look}" viewBox="0 0 800 400" preserveAspectRatio="xMinYMin slice">${caps.join("")}</svg>`;
}

function cap(name: string, x: number, y: number, width: number, key: SceneKey): string {
  // Height of the fill, measured from the foot of the cap. A press of 0.65 gives 70, so the path
  // starts at 38, runs 62 straight down and spends the last 8 on the rounded corners. A press of 0
  // or none draws no fill.
  const filled = key.press ? Math.round(CAP * key.press) : 0;
  const shapes = [
    `<rect class="cap" width="${width}" height="${CAP}" rx="8"/>`,
    filled
      ? `<path class="press" d="M0 ${CAP - filled}h${width}v${filled - 8}a8 8 0 0 1-8 8H8a8 8 0 0 1-8-8z"/>`
      : "",
    key.colour ? `<rect x="12" y="74" width="${width - 24}" height="22" rx="4" fill="${key.colour}"/>` : "",
  ];
  // A scene's own name replaces the one from ROWS, which is how W can show an arrow. Labels enter
  // the markup as they are, so special characters must already be escaped, as in the 7 key.
  const label = key.name ?? name;
  const text =
    key.look === "badge"
      ? `<circle cx="54" cy="54" r="33"/><text x="54" y="63" text-anchor="middle">${label}</text>`
      : `<text x="14" y="37">${label}</text>${key.foot ? `<text class="foot" x="14" y="91">${key.foot}</text>` : ""}`;
  return `<g class="${key.look ?? ""}" transform="translate(${x} ${y})">${shapes.join("")}${text}</g>`;
}

const ORANGE = "#ff5a1f";
const BLUE = "#4aa3ff";
const TEAL = "#00e0c6";
const tuned = (foot: string, press = 0): SceneKey => ({ foot, press });
const actuated = (foot: string, press: number): SceneKey => ({ foot, press, look: "actuated" });
const lit = (colour: string): SceneKey => ({ colour });
const picked = (colour: string): SceneKey => ({ colour, look: "selected" });
const badge = (name: string): SceneKey => ({ name, look: "badge" });

const PROFILES = [
  ["keyboard", "Default profile"],
  ["crosshair", "Ranked"],
  ["swords", "Arena"],
  ["briefcase", "Work"],
] as const;

/** The pictures of the feature cards, by the card's class suffix. */
export const FEATURE_SCENES: Readonly<Record<string, () => string>> = {
  trigger: () =>
    keyboard({
      Q: tuned("1.2/0.4"),
      W: actuated("0.8/0.2", 0.65),
      E: tuned("1.2/0.4"),
      R: tuned("1.2/0.4"),
      A: tuned("0.8/0.2"),
      S: tuned("0.8/0.2", 0.08),
      D: actuated("0.8/0.2", 0.3),
      F: tuned("1.2/0.4"),
      "L-Shift": tuned("1.0/0.3", 0.18),
    }),
  lighting: () =>
    keyboard({
      Tab: lit(TEAL),
      Q: lit(BLUE),
      W: picked(ORANGE),
      E: lit(BLUE),
      R: lit(TEAL),
      T: lit(TEAL),
      Caps: lit(TEAL),
      A: picked(ORANGE),
      S: picked(ORANGE),
      D: picked(ORANGE),
      F: lit(BLUE),
      G: lit(TEAL),
      "L-Shift": lit(TEAL),
      Z: lit(TEAL),
      X: lit(BLUE),
      C: lit(BLUE),
      V: lit(TEAL),
    }),
  gamepad: () =>
    keyboard({
      Q: badge("LB"),
      W: badge("↑"),
      E: badge("RB"),
      R: badge("Y"),
      A: badge("←"),
      S: badge("↓"),
      D: badge("→"),
      F: badge("A"),
      C: badge("B"),
      V: badge("X"),
    }),
  typing: () =>
    '<p class="scene-typing"><b>Press lightly and let the</b><i></i> switch do the work, one key after the other.</p>',
  profiles: () =>
    `<ul class="scene-profiles">${PROFILES.map(([icon, name]) => `<li><span><!-- icon ${icon} --></span>${name}</li>`).join("")}</ul>`,
  // No key is marked, so each cap is plain and only the class on the SVG sets this scene apart.
  cleanup: () => keyboard({}, "is-paused"),
  keymap: () =>
    `<img class="scene-board" src="${productPicture("VE75VIRADU", "calvane")}" alt="" loading="lazy" />`,
};
