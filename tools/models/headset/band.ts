import { curve } from "../sculpt/curve";
import { common, ellipse, type Field } from "../sculpt/field";
import { rounded } from "../sculpt/rounded";

/** The arch over the head: half its width, its height above `FOOT`, and the height where its straight ends start. */
const [HALF, RISE, FOOT] = [87, 83, 28];
const ROUNDNESS = 2.15;
const END = 65;

/** Returns the distance from the arch's line. It is negative on the side of the head. */
export function arch(x: number, y: number): number {
  return ellipse(x, Math.max(0, y - FOOT), HALF, RISE, ROUNDNESS);
}

const width = curve([40, 11.5], [60, 12.5], [85, 16], [112, 18]);

export const band: Field = rounded(
  (x, y, z) => [
    [Math.abs(arch(x, y)) - 2.3, 2.3],
    [Math.abs(z) - width(y), 5],
    [END - y, 3],
  ],
  2.4,
);

/** The arm that slides into the band, with a mark for each step. */
export const arm: Field = (x, y, z) => {
  const away = arch(x, y);
  const strip = common(Math.max(Math.abs(away) - 1.15, Math.abs(z) - 7), Math.max(y - 74, 50 - y), 0.3);
  const tick = Math.max(Math.abs((((y % 2) + 2) % 2) - 1) - 0.28, 0.7 - away, Math.abs(z - 3.2) - 2);
  return Math.max(strip, -tick);
};

/** The quilted cushion on the head. */
export const pad: Field = (() => {
  const reach = 1.02; // radians to each side of the top
  const soft = rounded((x, y, z) => {
    const around = Math.atan2(x / HALF, (y - FOOT) / RISE);
    return [
      [Math.abs(arch(x, y) + 7.6) - 6, 5.5],
      [Math.abs(z) - 15.5, 6],
      [(Math.abs(around) - reach) * 86, 7],
    ];
  }, 2.2);
  return (x, y, z) => {
    const around = Math.atan2(x / HALF, (y - FOOT) / RISE) / (reach / 2.5);
    const beside = (Math.abs(around - Math.round(around)) * reach * 86) / 2.5;
    const inner = arch(x, y) < -6 && Math.abs(around) < 2.4 ? 1 : 0;
    return soft(x, y, z) + inner * 1.1 * Math.exp(-((beside / 0.9) ** 2));
  };
})();
