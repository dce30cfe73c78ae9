/*
 * Draws the headset as a fixed SVG picture in which only the colours depend on the finish. The
 * shell's colour is darkened twice for its shaded parts, while cushions and microphone keep their
 * own colours.
 */
import { shade } from "./finishes";

const COLOURS = { black: "#5d5c5a", white: "#f4f3ee" };
const CUSHION = "#2c2c2d";

export function headsetDrawing(finish: keyof typeof COLOURS): string {
  const colour = COLOURS[finish];
  // The far cup and the near cup's edge take the dim tone; the far band and the thin lines take
  // the dark one.
  const [dim, dark] = [shade(colour, 0.78), shade(colour, 0.55)];
  // Later shapes cover earlier ones, so the list runs from the far side to the near side. Each
  // tilted rectangle turns about its own middle, for the far cushion 118 + 46 / 2 = 141 and 86 +
  // 70 / 2 = 121. Whoever moves or resizes one has to adapt the centre in its rotate as well.
  return [
    '<svg xmlns="http://www.w3.org/2000/svg" width="180" height="180" viewBox="0 0 200 200" fill="none" stroke-linecap="round">',
    "<title>OV Corda</title>",
    // The far side of the band, then its cup with the cushion towards us.
    `<path d="M62 108C58 40 96 18 122 24C150 31 160 60 158 92" stroke="${dark}" stroke-width="15"/>`,
    `<path d="M74 92C74 48 98 33 120 37C140 42 147 62 146 84" stroke="${CUSHION}" stroke-width="9"/>`,
    `<rect x="128" y="84" width="50" height="72" rx="22" fill="${dim}" transform="rotate(-8 153 120)"/>`,
    `<rect x="118" y="86" width="46" height="70" rx="21" fill="${CUSHION}" transform="rotate(-8 141 121)"/>`,
    '<rect x="131" y="102" width="20" height="38" rx="10" fill="#121212" transform="rotate(-8 141 121)"/>',
    `<path d="M56 106C52 40 92 14 120 20C134 23 145 32 151 44" stroke="${colour}" stroke-width="15"/>`,
    // The near cup, its wheel and the microphone.
    `<path d="M44 160C26 168 14 166 12 154" stroke="${CUSHION}" stroke-width="4"/>`,
    `<path d="M12 154L19 145" stroke="#4a4a4b" stroke-width="9"/>`,
    `<rect x="54" y="102" width="48" height="78" rx="23" fill="${CUSHION}" transform="rotate(8 78 141)"/>`,
    `<rect x="50" y="98" width="13" height="14" rx="3" fill="${CUSHION}"/>`,
    `<rect x="36" y="106" width="56" height="80" rx="25" fill="${dim}" transform="rotate(8 64 146)"/>`,
    `<rect x="32" y="106" width="54" height="80" rx="25" fill="${colour}" transform="rotate(8 59 146)"/>`,
    `<rect x="38" y="113" width="42" height="66" rx="19" stroke="${dark}" stroke-width="1.4" transform="rotate(8 59 146)"/>`,
    `<g stroke="${dark}" stroke-width="4.4" transform="rotate(8 59 146)"><circle cx="59" cy="142" r="7.4"/><path d="M51 156.500H67" stroke-linecap="butt"/></g>`,
    '<path d="M90 136L88 152" stroke="#ff5a1f" stroke-width="6"/>',
    "</svg>\n",
  ].join("");
}
