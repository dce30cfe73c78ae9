import { SOCD_MODES } from "../../devices/he-keyboard/socd-protocol";

/** Draws which key the keyboard sends in a mode. The caller puts the keys' names in. */
export function drawSocdMode(bar: HTMLElement, mode: number): void {
  if (bar.dataset.socdSends === String(mode)) return;
  bar.dataset.socdSends = String(mode);
  const parts = (SOCD_MODES[mode]?.sends ?? []).map(([key, from, to]) => {
    const part = document.createElement("i");
    part.dataset.socdKey = String(key);
    part.style.setProperty("--from", `${from}%`);
    part.style.setProperty("--to", `${to}%`);
    return part;
  });
  bar.replaceChildren(...parts);
}
