/*
 * Tests the Linux set-up dialog on real DOM elements: the text of its copy button over time, and
 * where the focus goes when it closes. Each test gets new elements and a new dialog from setUp,
 * and the page is emptied afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createLinuxSetup } from "./setup";

function element<Name extends keyof HTMLElementTagNameMap>(name: Name): HTMLElementTagNameMap[Name] {
  return document.body.appendChild(document.createElement(name));
}

function setUp() {
  const dom = {
    linuxSetupButton: element("button"),
    linuxSetupOverlay: element("div"),
    closeLinuxSetupButton: element("button"),
    linuxSetupCommand: element("pre"),
    copyLinuxSetupButton: element("button"),
  };
  dom.linuxSetupOverlay.hidden = true;
  dom.linuxSetupOverlay.append(dom.closeLinuxSetupButton);
  const log = vi.fn();
  return { dom, log, ...createLinuxSetup({ dom, log, errorMessage: (error) => (error as Error).message }) };
}

beforeEach(() => {
  // Only these two are faked, so other scheduling, such as animation frames, goes on by itself.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

test("the copy button shows its result, and a late timer never clears a newer one", async () => {
  const { dom, log, copyLinuxSetupCommand } = setUp();
  const button = dom.copyLinuxSetupButton;
  const write = vi.spyOn(navigator.clipboard, "writeText").mockResolvedValue();

  await copyLinuxSetupCommand();
  vi.advanceTimersByTime(1000);
  await copyLinuxSetupCommand();
  // The first copy's timer would run out 1600 ms after it, which is only 600 ms after the second
  // copy. The text must last until the second copy's own 1600 ms are over.
  vi.advanceTimersByTime(1599);
  expect(button.textContent).toBe("Copied");
  vi.advanceTimersByTime(1);
  expect(button.textContent).toBe("Copy setup command");

  await copyLinuxSetupCommand();
  write.mockRejectedValue(new Error("Not focused"));
  await copyLinuxSetupCommand();
  // Long enough for the timer of the last successful copy, which must not replace the failure
  // message.
  vi.advanceTimersByTime(5000);
  expect(button.textContent).toBe("Select command above");
  expect(log).toHaveBeenCalledExactlyOnceWith("Copy failed", "Not focused");
});

test("the focus returns to where it was, even if the dialog was opened twice", async () => {
  const { dom, openLinuxSetup, closeLinuxSetup } = setUp();
  dom.linuxSetupButton.focus();
  openLinuxSetup();
  await expect.poll(() => document.activeElement).toBe(dom.closeLinuxSetupButton);
  // The focus is on the close button now, and this second call must not take that as the place to
  // return to.
  openLinuxSetup();
  closeLinuxSetup();
  expect(dom.linuxSetupOverlay.hidden).toBe(true);
  expect(document.activeElement).toBe(dom.linuxSetupButton);

  openLinuxSetup();
  await expect.poll(() => document.activeElement).toBe(dom.closeLinuxSetupButton);
  closeLinuxSetup({ restoreFocus: false });
  expect(document.activeElement).not.toBe(dom.linuxSetupButton);
});
