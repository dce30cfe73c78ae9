import { common, type Field } from "../sculpt/field";
import { tube } from "../sculpt/tube";
import { HALF_DEPTH } from "./cup";

const [SOCKET_X, SOCKET_Y] = [14, -21];

/** Where the boom is plugged into the left cup. */
export const socket: Field = (x, y, z) =>
  common(Math.hypot(x - SOCKET_X, y - SOCKET_Y) - 5.4, Math.abs(z - HALF_DEPTH) - 3.6, 0.8);

/** A ribbed gooseneck that swings out around the cheek and ends in front of the mouth. */
export const boom = tube(
  [
    [SOCKET_X, SOCKET_Y, HALF_DEPTH + 1],
    [19.5, -22, 47.5],
    [26.5, -25, 55],
    [26.5, -29.5, 62.5],
    [15, -34.5, 69],
    [-3, -38.5, 71.5],
    [-19, -40.6, 71.5],
  ],
  (way) => 2.1 + 0.22 * Math.cos(way * 2.6),
);

/** The foam around the capsule. */
export const head = tube(
  [
    [-15, -40.1, 71.6],
    [-24, -41, 71.2],
    [-32, -41.4, 70.2],
  ],
  (way) => 5.9 - 0.006 * (way - 8) ** 2,
);
