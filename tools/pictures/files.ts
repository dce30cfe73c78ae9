import type { Shot } from "./shot";

/** One photograph, and the files that the page shows of it. */
export interface Picture {
  shot(): Shot | Promise<Shot>;
  readonly files: readonly PictureFile[];
}

export interface PictureFile {
  /** Seen from the studio's page. */
  readonly path: string;
  /** Share of the photograph's size. */
  readonly scale?: number;
  /** Keeps only so much of the width, from the left. */
  readonly left?: number;
  /** Puts the picture into the middle of an empty sheet of this size. */
  readonly sheet?: readonly [width: number, height: number];
  readonly quality?: number;
  readonly mostBytes?: number;
}
