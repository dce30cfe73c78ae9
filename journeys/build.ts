import { buildStudio } from "../tools/builds.mjs";

/** Builds the studio before the journeys, so that they always test the current code. */
export const setup = buildStudio;
