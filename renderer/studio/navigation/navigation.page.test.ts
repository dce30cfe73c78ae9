import { expect, test, vi } from "vitest";
import type { HeadsetController, MouseController } from "../core/controllers";
import { openTestPage } from "../test-page";

test("profile menu and activity log go with the device on screen and find their way home", () => {
  const peripheral = () => ({ setVisible: vi.fn(), matchesCard: () => false });
  const [mouse, headset] = [peripheral(), peripheral()];
  const { dom, page } = openTestPage({
    mouse: mouse as Partial<MouseController> as MouseController,
    headset: headset as Partial<HeadsetController> as HeadsetController,
  });
  const places = () =>
    [dom.profileSelect, dom.activityLog].map(
      (element) => element.closest("[id]:not(.custom-select, .activity-log)")?.id,
    );
  const home = [dom.profileSelect.nextSibling, dom.activityLog.parentElement];

  page.setDeviceSurface("mouse");
  expect(places()).toEqual(["tormakMouseWorkspace", "tormakMouseActivityLogMount"]);
  expect(dom.profileSelect.nextElementSibling?.matches("[data-account-trigger]")).toBe(true);
  page.setDeviceSurface("hub");
  page.setDeviceSurface("headset");
  expect(places()).toEqual(["ovCordaWorkspace", "ovCordaActivityLogMount"]);
  expect([mouse, headset].map(({ setVisible }) => setVisible.mock.lastCall)).toEqual([[false], [true]]);
  page.setDeviceSurface("studio");
  expect([dom.profileSelect.nextSibling, dom.activityLog.parentElement]).toEqual(home);
});

test("one switch at a time; a failed one doesn't lock the page", async () => {
  const { state, page } = openTestPage();
  const second = vi.fn();
  const first = page.transitionDeviceFamily("library", () => {
    throw new Error("broken page");
  });
  expect(await page.transitionDeviceFamily("headset", second)).toBe(false);
  await expect(first).rejects.toThrow("broken page");
  await page.familySwitchSettled();
  expect([second.mock.calls.length, state.deviceLibrary.switching]).toEqual([0, false]);
  expect(await page.transitionDeviceFamily("headset", second)).toBe(true);
});

test("going back in the middle of a switch ends where the address says", async () => {
  const { state, page, route } = openTestPage();
  state.connected = true;
  // A keyboard that has just connected takes the place of the page that it finds.
  page.writeAppRoute("/devices");
  await page.showStudioWorkspace();
  expect(route()).toBe("/");
  await page.familySwitchSettled();

  const opening = page.openDeviceHub();
  expect(route()).toBe("/devices");
  page.writeAppRoute("/");
  await Promise.all([opening, page.syncAppRoute()]);
  expect([state.deviceLibrary.view, state.deviceLibrary.family]).toEqual(["studio", "he-keyboard"]);
});

test("going back to the gate takes no word from a connection that is being made or was refused", async () => {
  let inFlight = 1;
  const { page, dom, route } = openTestPage({ keyboardConnectionsInFlight: () => inFlight });
  page.setGateState("connecting", "Opening device chooser", true);
  page.writeAppRoute("/devices");
  expect(await page.syncAppRoute()).toBe(false);
  expect([route(), dom.gateStatus.textContent]).toEqual(["/", "Opening device chooser"]);

  page.enterStudio("Your devices");
  page.setGateState("connecting", "Opening RI75 RO");
  await page.syncAppRoute();
  expect([dom.gateStatus.textContent, dom.gateConnectButton.disabled]).toEqual(["Opening RI75 RO", true]);
  inFlight = 0;
  page.setGateState("error", "Close the other Orvanta Studio tab first");
  await page.syncAppRoute();
  expect(dom.gateStatus.textContent).toBe("Close the other Orvanta Studio tab first");
  page.enterStudio();
  await page.syncAppRoute();
  expect(dom.gateStatus.textContent).toBe("Ready for WebHID");
});

test("Clean up mode keeps its switch on screen; the way back follows when it ends", async () => {
  const { state, page } = openTestPage();
  Object.assign(state, { connected: true, cleanupModeActive: true });
  await page.showStudioWorkspace();
  page.writeAppRoute("/devices");
  await page.syncAppRoute();
  expect(state.deviceLibrary.view).toBe("studio");

  page.resumeHeldRoute();
  state.cleanupModeActive = false;
  page.resumeHeldRoute();
  await vi.waitFor(() => expect(state.deviceLibrary.view).toBe("hub"));
});

test("a section shows its panel and its rail button, and only keys that it can change stay selected", () => {
  const { state, page } = openTestPage({ getSelectedKeys: () => [{ index: 3 }, { index: 4 }] as never });
  page.rail.render();
  Object.assign(state, { selected: new Set([3, 4, 5]), selectionAnchorIndex: 5 });
  page.setTab("keymap");
  expect([...state.selected, state.selectionAnchorIndex]).toEqual([3, 4, null]);
  const marked = document.querySelectorAll<HTMLElement>(
    ".rail-button.is-active, .panel.is-visible:not(.mechanical-panel)",
  );
  expect([...marked].map(({ dataset }) => dataset.railItem ?? dataset.panel)).toEqual(["keymap", "keymap"]);
});
