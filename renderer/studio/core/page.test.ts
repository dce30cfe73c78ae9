import { expect, test } from "vitest";
import { createPage, type PageFunctions } from "./page";

test("a function that is called too early is named, and the page is put together once", () => {
  const { page, fill } = createPage();
  expect(() => page.log("early")).toThrow(/^log was called/);
  const functions = { hasDevice: () => true } as PageFunctions;
  fill(functions);
  expect(page.hasDevice()).toBe(true);
  expect(() => fill(functions)).toThrow("twice");
});
