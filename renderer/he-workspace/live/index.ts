/*
 * Joins the keys' live depths with the stream that feeds them. `takeLiveDepth` goes only to the
 * stream, so users of `Live` can read depths but not add samples.
 */
import type { Studio } from "../../core/page";
import { createLiveDepths, type LiveDepths } from "./depths";
import { createLiveStream, type LiveStream } from "./stream";

export interface Live extends Omit<LiveDepths, "takeLiveDepth">, LiveStream {}

/** Creates the live depth of each key. */
export function createLive(studio: Studio): Live {
  const { takeLiveDepth, ...depths } = createLiveDepths(studio);
  return { ...depths, ...createLiveStream(studio, takeLiveDepth) };
}
