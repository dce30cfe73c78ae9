/*
 * Holds the outlines of the slider icons as SVG path data and turns a name into a finished icon
 * element. The name comes from a slider's `data-range-icon` attribute, so it can be absent or
 * unknown, and both cases end in the same default. The outlines are frozen, and each call builds a
 * new element, so one icon can't be moved out of another field.
 */
import { lineIcon } from "./line-icon";

/** Outlines on a 24 × 24 grid, based on Lucide. */
export const RANGE_ICON_PATHS = Object.freeze({
  actuation: "M22 12a10 10 0 1 1-20 0 10 10 0 0 1 20 0M22 12h-4M6 12H2M12 6V2M12 22v-4",
  bottom: "M19 3H5M12 21V7M6 15l6 6 6-6",
  brightness:
    "M16 12a4 4 0 1 1-8 0 4 4 0 0 1 8 0M12 2v2M12 20v2M4.93 4.93l1.41 1.41M17.66 17.66l1.41 1.41M2 12h2M20 12h2M6.34 17.66l-1.41 1.41M19.07 4.93l-1.41 1.41",
  press: "M12 17V3M6 11l6 6 6-6M19 21H5",
  rapid:
    "M15.914 4a1.5 1.5 0 0 0-2.474-1.561l-9 9A1.5 1.5 0 0 0 5.5 14h4.002a.5.5 0 0 1 .471.666L8.086 20a1.5 1.5 0 0 0 2.475 1.56l9-9A1.5 1.5 0 0 0 18.5 10h-3.997a.5.5 0 0 1-.472-.667z",
  release: "M5 3h14M18 13l-6-6-6 6M12 7v14",
  sound:
    "M11 4.702a.705.705 0 0 0-1.203-.498L6.413 7.587A1.4 1.4 0 0 1 5.416 8H3a1 1 0 0 0-1 1v6a1 1 0 0 0 1 1h2.416a1.4 1.4 0 0 1 .997.413l3.383 3.384A.705.705 0 0 0 11 19.298zM16 9a5 5 0 0 1 0 6M19.364 18.364a9 9 0 0 0 0-12.728",
  microphone: "M12 19v3M19 10v2a7 7 0 0 1-14 0v-2M12 2a3 3 0 0 1 3 3v7a3 3 0 0 1-6 0V5a3 3 0 0 1 3-3z",
  speed: "M12 14l4-4M3.34 19a10 10 0 1 1 17.32 0",
  top: "M18 9l-6-6-6 6M12 3v14M5 21h14",
  sleep:
    "M20.985 12.486a9 9 0 1 1-9.473-9.472c.405-.022.617.46.402.803a6 6 0 0 0 8.268 8.268c.344-.215.825-.004.803.401",
  "deep-sleep":
    "M18 5h4M20 3v4M20.985 12.486a9 9 0 1 1-9.473-9.472c.405-.022.617.46.402.803a6 6 0 0 0 8.268 8.268c.344-.215.825-.004.803.401",
  color:
    "M12 22a1 1 0 0 1 0-20 10 9 0 0 1 10 9 5 5 0 0 1-5 5h-2.25a1.75 1.75 0 0 0-1.4 2.8l.3.4a1.75 1.75 0 0 1-1.4 2.8zM13.5 6.5h.01M17.5 10.5h.01M6.5 12.5h.01M8.5 7.5h.01",
});

/** Returns an icon. Unknown names get "actuation". */
export function rangeIcon(name = "actuation"): SVGSVGElement {
  // `hasOwn` ignores inherited names: "toString" gets the default too, where a plain lookup would
  // return a function.
  const drawing = Object.hasOwn(RANGE_ICON_PATHS, name) ? name : "actuation";
  // The cast is needed because `hasOwn` doesn't narrow the type of `name`.
  return lineIcon(RANGE_ICON_PATHS[drawing as keyof typeof RANGE_ICON_PATHS]);
}
