import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { ProfileController, TypingTestController } from "../../core/controllers";
import { createLinuxSetup } from "../linux/setup";
import { openTestPage } from "../test/page";
import { bindEvents } from ".";

/** The events are bound once, as in Studio. */
const clearSelection = vi.fn();
/**
 * Returns false by default, which means that the typing test doesn't want the key and the other
 * key handling goes on.
 */
const handleKeydown = vi.fn(() => false);
const autoConnectApprovedDevice = vi.fn(async () => true);
/** Calls to the profiles. */
const asked: string[] = [];
/**
 * Serves as the Proxy's get trap, so whatever method is read from the profiles is a function that
 * adds its own name to asked. Unrelated calls land there too, so tests empty or filter the list
 * before they count.
 */
const noteOperation = (_: object, operation: string) => () => void asked.push(operation);
const studio = openTestPage({
  selection: { clearSelection },
  profiles: new Proxy({}, { get: noteOperation }) as ProfileController,
  typingTest: { handleKeydown } as Partial<TypingTestController> as TypingTestController,
  linuxSetup: createLinuxSetup({
    dom: {
      linuxSetupButton: null,
      linuxSetupOverlay: null,
      closeLinuxSetupButton: null,
      linuxSetupCommand: null,
      copyLinuxSetupButton: null,
    },
    log: () => {},
    errorMessage: String,
  }),
  workspaces: { retrySleepingMouse: () => {} },
  identity: { isStudioConfigDevice: () => true },
  connection: { autoConnectApprovedDevice },
});
const { state, dom, page } = studio;
page.rail.render();
bindEvents(studio);

const railButton = (section: string) => page.rail.button(section) as HTMLButtonElement;

test("a number that is clicked is replaced by what the user types", async () => {
  // The field is created after bindEvents ran, so the behaviour has to cover fields that are added
  // later. With a caret merely placed in the field, the typed 20 would join the 77 instead of
  // replacing it.
  const field = document.body.appendChild(Object.assign(document.createElement("input"), { type: "number" }));
  field.value = "77";
  await userEvent.click(field);
  await userEvent.keyboard("20");
  expect(field.value).toBe("20");
  field.remove();
});

test.each([
  ["calibrates a key and does nothing else", "performance", false, 0, true],
  ["leads to Stop when all are done", "performance", false, 1, false],
  ["types in a text field", "performance", true, 0, false],
  ["works in another section", "keymap", false, 0, false],
])("while keys are calibrated, a press %s", (_name, section, inField, completed, isSwallowed) => {
  // Kept so that the last line can restore them, because the next rows and tests use the same
  // state.
  const { calibration, activeTab, layout } = state;
  Object.assign(state, {
    calibration: { ...calibration, active: true, completed },
    activeTab: section,
    layout: { keys: [{ index: 0, code: "Tab" }] },
  });
  const field = document.body.appendChild(document.createElement("input"));
  // Without this focus the press goes to whatever is active, normally the body, and bubbles up to
  // the document from there.
  if (inField) field.focus();
  const press = new KeyboardEvent("keydown", { key: "Tab", bubbles: true, cancelable: true });
  document.activeElement?.dispatchEvent(press);
  // Only a cancelable event records preventDefault, which is how the test sees whether the press
  // was swallowed.
  expect(press.defaultPrevented).toBe(isSwallowed);
  field.remove();
  Object.assign(state, { calibration, activeTab, layout });
});

test("Clean up mode lets only its own switch through", () => {
  const toggled = vi.fn();
  dom.cleanupModeToggle.addEventListener("click", toggled, { once: true });
  // Busy alone must be enough to block, without cleanupModeActive, because the guard checks for
  // either of the two.
  state.cleanupModeBusy = true;
  railButton("lighting").click();
  // Clicks a child of the switch, not the switch itself. The guard lets it through because the
  // switch is in the event's composed path.
  (dom.cleanupModeToggle.firstElementChild as HTMLElement).click();
  expect([state.activeTab, toggled.mock.calls.length]).toEqual(["trigger", 1]);
  // Sliders move before there is a click.
  const pressed = new MouseEvent("mousedown", { bubbles: true, cancelable: true });
  dom.lightBrightness.dispatchEvent(pressed);
  expect(pressed.defaultPrevented).toBe(true);
  state.cleanupModeBusy = false;
  railButton("lighting").click();
  expect(state.activeTab).toBe("lighting");
});

test.each([
  ["a key", ".keyboard-wrap .keycap", true],
  ["a key that its own listener redraws", ".keyboard-wrap .keycap.is-redrawn", true],
  ["the trigger panel", '.panel[data-panel="trigger"]', true],
  ["the palette", "#triggerPalette", true],
  ["a link to another section", '[data-rail-item="lighting"]', true],
  ["the empty workspace", ".workspace", false],
  ["another panel", '.panel[data-panel="socd"]', false],
])("a click on %s keeps the selection: %s", (_name, selector, keeps) => {
  clearSelection.mockClear();
  dom.triggerPalette.hidden = false;
  state.selected = new Set([1]);
  const keycap = document.createElement("button");
  keycap.className = "keycap is-redrawn";
  // Removes the key while its click is still being handled. When the click bubbles on, the key has
  // no ancestors any more, so a search upwards from the target would miss the keyboard and wrongly
  // count this as a click outside.
  keycap.addEventListener("click", () => keycap.remove());
  dom.keyboardWrap.append(keycap);
  document.querySelector<HTMLElement>(selector)?.click();
  keycap.remove();
  expect(clearSelection).toHaveBeenCalledTimes(keeps ? 0 : 1);
});

test("Escape goes to the typing test first, then clears the selection", async () => {
  clearSelection.mockClear();
  dom.triggerPalette.hidden = true;
  // Just the first Escape is taken by the typing test, which ends the keydown listener early. The
  // second gets false again and reaches clearSelection, provided that state.selected isn't empty:
  // it still holds key 1 from the test above, as the mock clears nothing.
  handleKeydown.mockReturnValueOnce(true);
  await userEvent.keyboard("{Escape}");
  expect(clearSelection).not.toHaveBeenCalled();
  await userEvent.keyboard("{Escape}");
  expect(clearSelection).toHaveBeenCalledOnce();
});

test("a key that is held while the user changes windows doesn't stay down on the keyboard on screen", async () => {
  vi.spyOn(page.view, "isRilo3dActive").mockReturnValue(true);
  const depths = new Map([[9, 2]]); // key 9 is down on the real keyboard
  const setKeyDepth = (index: number, depth: number) => depths.set(index, depth);
  Object.assign(state, { riloViewer: { setKeyDepth }, layout: { keys: [{ code: "KeyQ", index: 3 }] } });
  // The ">" holds the key down without a release, so a keydown arrives but no keyup.
  await userEvent.keyboard("{q>}");
  expect(depths.get(3)).toBeGreaterThan(0);
  window.dispatchEvent(new Event("blur"));
  // On blur just the keys that were pressed through the browser are released: key 3 returns to 0,
  // while key 9 keeps its depth of 2.
  expect([depths.get(3), depths.get(9)]).toEqual([0, 2]);
  // Lets go of the key in the simulated keyboard too, so that it isn't still held in later tests.
  await userEvent.keyboard("{/q}");
  Object.assign(state, { riloViewer: null, layout: null });
  vi.restoreAllMocks();
});

test("Escape cancels the deletion of an account", async () => {
  await userEvent.keyboard("{Escape}");
  expect(asked).not.toContain("closeDeleteAccountFinalConfirmation");
  dom.deleteAccountFinalOverlay.hidden = false;
  asked.length = 0;
  await userEvent.keyboard("{Escape}");
  // The exact list also proves that this Escape stopped there. Had it gone on to closeEverything,
  // names such as setProfileSelectOpen and closeAccountManager would follow.
  expect(asked).toEqual(["closeDeleteAccountFinalConfirmation"]);
  dom.deleteAccountFinalOverlay.hidden = true;
});

test("a hidden tab lets the visible tab connect a new keyboard first", async () => {
  const device = {} as HIDDevice;
  const plugIn = () => navigator.hid.dispatchEvent(Object.assign(new Event("connect"), { device }));
  vi.useFakeTimers();
  // Must resolve to the very same object, because the listener looks for the device by identity
  // after its wait and gives up if it is gone.
  vi.spyOn(navigator.hid, "getDevices").mockResolvedValue([device]);
  const hidden = vi.spyOn(document, "hidden", "get").mockReturnValue(true);
  plugIn();
  await vi.advanceTimersByTimeAsync(900);
  expect(autoConnectApprovedDevice).not.toHaveBeenCalled();
  // Completes the 1000 ms that a hidden tab waits: 900 ms were not enough, and 100 more are.
  await vi.advanceTimersByTimeAsync(100);
  expect(autoConnectApprovedDevice).toHaveBeenCalledOnce();

  // A visible tab doesn't wait, so the second call is there right after the event, with no timer
  // moved.
  hidden.mockRestore();
  plugIn();
  expect(autoConnectApprovedDevice).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
});

test("an error in an action that nothing waits for is reported", async () => {
  await vi.waitFor(() => expect(state.deviceLibrary.switching).toBe(false));
  // Makes the page fail when the hub is shown or hidden. The click's handler has no caller that
  // could catch this, so the error has to turn up in the log.
  const failing = vi.spyOn(dom.deviceHub, "hidden", "set").mockImplementation(() => {
    throw new Error("broken page");
  });
  state.connected = true;
  dom.deviceHubButton.click();
  await vi.waitFor(() =>
    expect(state.log[0]).toMatchObject({ message: "Action failed", detail: "broken page" }),
  );
  failing.mockRestore();
});

test("profiles sync when the computer is online again, and when the user returns after a while", () => {
  // Pretends that the last sync was the given number of milliseconds ago, sends the event to the
  // window and returns how many syncs it caused.
  const asks = (event: string, syncedBefore: number) => {
    state.auth.cloudProfilesSyncedAt = Date.now() - syncedBefore;
    asked.length = 0;
    dispatchEvent(new Event(event));
    return asked.filter((operation) => operation === "synchronizeCloudProfiles").length;
  };
  // Coming online syncs even right after a sync. Focus does so after 11 seconds but not after 9,
  // so the limit lies between them.
  expect([asks("online", 0), asks("focus", 11_000), asks("focus", 9000)]).toEqual([1, 1, 0]);
});
