/*
 * Supplies the icons of the rail's sections as SVG elements. The table is typed by `RailGlyph`, so
 * the compiler demands an outline for each name in that type and rejects other names. An outline
 * is a single path string that may hold several strokes, each starting with a move command.
 * "grid", for example, draws a vertical line from 12,3, then a horizontal one from 3,12, and then
 * the rounded frame. `railGlyph` selects the string and leaves building the element to `lineIcon`.
 */
import type { RailGlyph } from "../registry/families";
import { lineIcon } from "../ui/line-icon";

/** Outlines on a 24 × 24 grid, based on Lucide. */
const GLYPHS: Readonly<Record<RailGlyph, string>> = {
  grid: "M12 3v18M3 12h18M5 3h14a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2h-14a2 2 0 0 1-2-2v-14a2 2 0 0 1 2-2z",
  sun: "M16 12a4 4 0 1 1-8 0 4 4 0 0 1 8 0M12 2v2M12 20v2M4.93 4.93l1.41 1.41M17.66 17.66l1.41 1.41M2 12h2M20 12h2M6.34 17.66l-1.41 1.41M19.07 4.93l-1.41 1.41",
  keys: "M10 8h.01M12 12h.01M14 8h.01M16 12h.01M18 8h.01M6 8h.01M7 16h10M8 12h.01M4 4h16a2 2 0 0 1 2 2v12a2 2 0 0 1-2 2h-16a2 2 0 0 1-2-2v-12a2 2 0 0 1 2-2z",
  command: "M15 6v12a3 3 0 1 0 3-3H6a3 3 0 1 0 3 3V6a3 3 0 1 0-3 3h12a3 3 0 1 0-3-3",
  bolt: "M15.914 4a1.5 1.5 0 0 0-2.474-1.561l-9 9A1.5 1.5 0 0 0 5.5 14h4.002a.5.5 0 0 1 .471.666L8.086 20a1.5 1.5 0 0 0 2.475 1.56l9-9A1.5 1.5 0 0 0 18.5 10h-3.997a.5.5 0 0 1-.472-.667z",
  pulse:
    "M22 12h-2.48a2 2 0 0 0-1.93 1.46l-2.35 8.36a.25.25 0 0 1-.48 0L9.24 2.18a.25.25 0 0 0-.48 0l-2.35 8.36A2 2 0 0 1 4.49 12H2",
  mouse: "M12 2h0a7 7 0 0 1 7 7v6a7 7 0 0 1-7 7h-0a7 7 0 0 1-7-7v-6a7 7 0 0 1 7-7zM12 6v4",
  target: "M22 12a10 10 0 1 1-20 0 10 10 0 0 1 20 0M22 12L18 12M6 12L2 12M12 6L12 2M12 22L12 18",
  sound:
    "M11 4.702a.705.705 0 0 0-1.203-.498L6.413 7.587A1.4 1.4 0 0 1 5.416 8H3a1 1 0 0 0-1 1v6a1 1 0 0 0 1 1h2.416a1.4 1.4 0 0 1 .997.413l3.383 3.384A.705.705 0 0 0 11 19.298zM16 9a5 5 0 0 1 0 6M19.364 18.364a9 9 0 0 0 0-12.728",
  microphone:
    "M12 19v3M19 10v2a7 7 0 0 1-14 0v-2M12 2h0a3 3 0 0 1 3 3v7a3 3 0 0 1-3 3h-0a3 3 0 0 1-3-3v-7a3 3 0 0 1 3-3z",
  sliders: "M10 8h4M12 21v-9M12 8V3M17 16h4M19 12V3M19 21v-5M3 14h4M5 10V3M5 21v-7",
  swap: "M8 3 4 7l4 4M4 7h16M16 21l4-4-4-4M20 17H4",
  gauge: "M12 14l4-4M3.34 19a10 10 0 1 1 17.32 0",
  gamepad:
    "M6 11L10 11M8 9L8 13M15 12L15.01 12M18 10L18.01 10M17.32 5H6.68a4 4 0 0 0-3.978 3.59l-.017.152C2.604 9.416 2 14.456 2 16a3 3 0 0 0 3 3c1 0 1.5-.5 2-1l1.414-1.414A2 2 0 0 1 9.828 16h4.344a2 2 0 0 1 1.414.586L17 18c.5.5 1 1 2 1a3 3 0 0 0 3-3c0-1.545-.604-6.584-.685-7.258q-.01-.075-.017-.151A4 4 0 0 0 17.32 5",
  typing:
    "M12 20h-1a2 2 0 0 1-2-2 2 2 0 0 1-2 2H6M13 8h7a2 2 0 0 1 2 2v4a2 2 0 0 1-2 2h-7M5 16H4a2 2 0 0 1-2-2v-4a2 2 0 0 1 2-2h1M6 4h1a2 2 0 0 1 2 2 2 2 0 0 1 2-2h1M9 6v12",
  vibration:
    "M2 8l2 2-2 2 2 2-2 2M22 8l-2 2 2 2-2 2 2 2M10 5h4a2 2 0 0 1 2 2v10a2 2 0 0 1-2 2h-4a2 2 0 0 1-2-2v-10a2 2 0 0 1 2-2z",
};

/** Returns a section's icon. Unknown names get "grid". */
export function railGlyph(name: string | undefined): SVGSVGElement {
  // The name can be any string, so it is checked before the cast. `Object.hasOwn` ignores
  // inherited members: "toString" gets the grid, while a plain lookup would return a function
  // instead of a path. Undefined and an empty name fail the first condition and get the grid too.
  return lineIcon(name && Object.hasOwn(GLYPHS, name) ? GLYPHS[name as RailGlyph] : GLYPHS.grid);
}
