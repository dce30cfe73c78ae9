/*
 * Checks that the page record throws until `fill` supplies its functions, and that a second `fill`
 * throws.
 */
import { expect, test } from "vitest";
import { createPage, type PageFunctions } from "./page";

test("a room that is used too early is named in the error, and the page is created only once", () => {
  const { page, fill } = createPage();
  expect(() => page.core.log("early")).toThrow(/^page.core was used/);
  // The cast lets one function stand for the whole room.
  const functions = { core: { hasDevice: () => true } } as PageFunctions;
  fill(functions);
  expect(page.core.hasDevice()).toBe(true);
  expect(() => fill(functions)).toThrow("twice");
});
