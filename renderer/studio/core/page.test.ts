/*
 * Checks the page record's order of use: reads throw until its one permitted fill.
 */
import { expect, test } from "vitest";
import { createPage, type PageFunctions } from "./page";

test("a room that is used too early is named, and the page is put together once", () => {
  const { page, fill } = createPage();
  // Reading `core` already throws, so `log` is never looked up.
  expect(() => page.core.log("early")).toThrow(/^page.core was used/);
  const functions = { core: { hasDevice: () => true } } as PageFunctions;
  fill(functions);
  expect(page.core.hasDevice()).toBe(true);
  expect(() => fill(functions)).toThrow("twice");
});
