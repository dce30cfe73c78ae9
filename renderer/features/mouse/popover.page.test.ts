/*
 * Runs the popover in a real page with a connected test mouse. Each test opens one button from the
 * overview's list, then reads the line about the current action and the option buttons, as a user
 * would see them.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { PRIMARY_CLICK_LOCKED_MESSAGE } from "./left-click-lock";
import { connectedMouse } from "./test/connected-mouse";

/** Opens a button's options from the overview's list, which needs no 3D view. */
async function openButton(modelKey: string, button: string) {
  const opened = await connectedMouse(modelKey, "overview");
  const { workspace } = opened;
  const popover = workspace.querySelector<HTMLElement>("#tormakMouseControlPopover");
  const rows = [...workspace.querySelectorAll<HTMLElement>(".mouse-button-summary-row")];
  // The mouse may still be receiving its profile.
  await expect.poll(() => workspace.querySelector(".status-dot")?.className).not.toContain("is-busy");
  // A row's click opens the popover only while the workspace is visible, so this has to come
  // before it.
  opened.controller.setVisible(true);
  rows.find(({ textContent }) => textContent?.startsWith(button))?.click();
  // Looked up again on each call, because the popover replaces these buttons when it is drawn for
  // another mouse button.
  const options = () => [...(popover?.querySelectorAll<HTMLButtonElement>(".action-chips > button") ?? [])];
  return {
    ...opened,
    options,
    option: (text: string) => options().find(({ textContent }) => textContent === text),
    isOpen: () => popover?.hidden === false,
    now: () => workspace.querySelector("#tormakMouseControlPopoverCurrent")?.textContent,
  };
}

test("an action is written from the popover, which stays open and keeps the focus", async () => {
  const { option, now, isOpen } = await openButton("PB318", "Back side button");
  expect(now()).toBe("Now: Back");
  expect(document.activeElement).toBe(option("Back"));
  // A click from a script doesn't move the focus, so it is set first, as a real press would do.
  option("Polling switch")?.focus();
  option("Polling switch")?.click();
  await expect.poll(now).toBe("Now: Polling switch");
  await expect.poll(() => document.activeElement).toBe(option("Polling switch"));
  await userEvent.keyboard("{Escape}");
  expect(isOpen()).toBe(false);
});

test("the primary button only offers Left click", async () => {
  const { options, now } = await openButton("TORMAK_V2", "Left click");
  expect(now()).toBe(PRIMARY_CLICK_LOCKED_MESSAGE);
  // The selected action of the primary button is disabled, so nothing here can be chosen.
  expect(options().map(({ textContent, disabled }) => [textContent, disabled])).toEqual([
    ["Left click", true],
  ]);
});

test("the wheel has a tab for each of its actions", async () => {
  const { workspace, now } = await openButton("SELKA", "Scroll down");
  expect(now()).toBe("Now: Scroll down");
  const tabs = [...workspace.querySelectorAll<HTMLElement>("[role=tab]")];
  expect(tabs.map(({ textContent }) => textContent)).toEqual(["Click", "Scroll up", "Scroll down"]);
  // A tab redraws the popover at once, so the next line needs no polling.
  tabs[0]?.click();
  expect(now()).toBe("Now: Middle click");
});

test("an action that needs an editor opens it", async () => {
  const { workspace, option, isOpen } = await openButton("TORMAK_V2", "DPI up button");
  option("Macro…")?.click();
  expect(isOpen()).toBe(false);
  expect(workspace.querySelector("#tormakMouseMacroName")?.checkVisibility()).toBe(true);
  // The editor has to take over the button whose popover was just closed.
  expect(workspace.querySelector<HTMLSelectElement>("#tormakMouseActionButton")?.value).toBe("5");
});

test("without a mouse, the popover says how to connect one", async () => {
  const { mouse, options, now } = await openButton("PB318", "Right click");
  mouse.unplug();
  await expect.poll(now).toBe("Connect OV GARROW PRO to change this button.");
  // The options stay visible but disabled, so the popover doesn't vanish under the user.
  expect(options().every(({ disabled }) => disabled)).toBe(true);
});
