import { common, type Field } from "../sculpt/field";
import { tube } from "../sculpt/tube";
import { HALF_DEPTH } from "./cup";

const [SOCKET_X, SOCKET_Y] = [14, -21];

/** The socket in the left cup where the boom is plugged in. */
export const socket: Field = (x, y, z) =>
  common(Math.hypot(x - SOCKET_X, y - SOCKET_Y) - 5.4, Math.abs(z - HALF_DEPTH) - 3.6, 0.8);

/**
 * The flexible boom, which bends around the cheek and ends in front of the mouth. Its width matters: the 3D view
 * centers the whole headset and fits its width, so a wide boom leaves more room around the cups in a narrow window.
 */
export const boom = tube(
  [
    [SOCKET_X, SOCKET_Y, HALF_DEPTH + 1],
    [22.5, -21, 50],
    [33, -22, 61],
    [38.5, -25, 73],
    [34, -30, 82],
    [19, -35.5, 86.5],
    [0, -39.2, 87],
    [-17, -41, 85.5],
  ],
  (way) => 2.1 + 0.22 * Math.cos(way * 2.6),
);

/** The foam around the microphone. */
export const head = tube(
  [
    [-13, -40.8, 85.8],
    [-22, -41.5, 84.8],
    [-30, -41.9, 83],
  ],
  (way) => 5.9 - 0.006 * (way - 8) ** 2,
);
