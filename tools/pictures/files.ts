import type { Shot } from "./shot";

/** A photograph, and the files that the page uses of it. */
export interface Picture {
  shot(): Shot | Promise<Shot>;
  readonly files: readonly PictureFile[];
}

export interface PictureFile {
  /** Path as the studio's page uses it. */
  readonly path: string;
  /** Scale of the file compared to the photograph. */
  readonly scale?: number;
  /** Fraction of the width to keep, from the left. */
  readonly left?: number;
  /** Size of an empty canvas. The picture is placed in its center. */
  readonly sheet?: readonly [width: number, height: number];
  readonly quality?: number;
  readonly mostBytes?: number;
}
