import { buildStudio } from "../tools/builds.mjs";

/** Builds the studio before its journeys, so that they never try an older one. */
export const setup = buildStudio;
