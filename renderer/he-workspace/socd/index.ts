import type { Studio } from "../../studio/core/page";
import { createSocdEditor, type SocdEditor } from "./editor";
import { createSocdRules, type SocdRules } from "./rules";

export interface Socd extends SocdRules, SocdEditor {}

/** Pairs of opposing keys, and which of them counts while both are held. */
export function createSocd(studio: Studio): Socd {
  return { ...createSocdRules(studio), ...createSocdEditor(studio) };
}
