/*
 * Checks that a click made while clicks are held reaches its listener exactly once after the
 * release, and that later clicks pass straight through.
 */
import { expect, test, vi } from "vitest";
import { holdEarlyClicks } from "./early-clicks";

test("a button that is clicked before the page is ready does its work afterwards, once", () => {
  const button = document.body.appendChild(document.createElement("button"));
  const work = vi.fn();
  const letClicksThrough = holdEarlyClicks();
  button.addEventListener("click", work);
  button.click();
  expect(work).not.toHaveBeenCalled();
  letClicksThrough();
  expect(work).toHaveBeenCalledOnce();
  button.click();
  expect(work).toHaveBeenCalledTimes(2);
});
