/*
 * Tests the navigation on a page from openTestPage, mostly through page.navigation. Two tests
 * create the surfaces or the family switch themselves, to reach functions that createNavigation
 * keeps to itself. Many steps wait for familySwitchSettled, because a switch outlives the promise
 * that starts it: its flag falls only in a later frame or after a time limit.
 */
import { expect, test, vi } from "vitest";
import type { HeadsetController, MouseController } from "../../core/controllers";
import { normalizeLayout } from "../../he-workspace/keys/layout";
import rawLayout from "../../public/data/layouts/VE75VIRADU.json";
import { familyNames, familyRailItems, familyWorkspace, isMechanicalFamily } from "../../registry";
import { openTestPage } from "../test/page";
import { createFamilySwitch } from "./family-switch";
import { createSurfaces } from "./surfaces";

test("the profile menu and activity log move to the device on screen and back", () => {
  const peripheral = () => ({ setVisible: vi.fn(), matchesCard: () => false });
  const [mouse, headset] = [peripheral(), peripheral()];
  const studio = openTestPage({
    mouse: mouse as Partial<MouseController> as MouseController,
    headset: headset as Partial<HeadsetController> as HeadsetController,
  });
  const { dom } = studio;
  const { setDeviceSurface } = createSurfaces(studio);
  // Gives the id of the nearest container. The :not() is needed because closest() starts at the
  // element itself, which would otherwise match by its own id.
  const places = () =>
    [dom.profileSelect, dom.activityLog].map(
      (element) => element.closest("[id]:not(.custom-select, .activity-log)")?.id,
    );
  // The menu's next sibling and the log's parent are noted before any move, so the last check
  // proves the old position and not just the right workspace.
  const home = [dom.profileSelect.nextSibling, dom.activityLog.parentElement];

  setDeviceSurface("mouse");
  expect(places()).toEqual(["tormakMouseWorkspace", "tormakMouseActivityLogMount"]);
  expect(dom.profileSelect.nextElementSibling?.matches("[data-account-trigger]")).toBe(true);
  setDeviceSurface("hub");
  setDeviceSurface("headset");
  expect(places()).toEqual(["ovCordaWorkspace", "ovCordaActivityLogMount"]);
  // Only the last call counts: the mouse was on screen first and has to end hidden, while the
  // headset ends visible.
  expect([mouse, headset].map(({ setVisible }) => setVisible.mock.lastCall)).toEqual([[false], [true]]);
  setDeviceSurface("studio");
  expect([dom.profileSelect.nextSibling, dom.activityLog.parentElement]).toEqual(home);
});

test("the activity log's lines about a device end where another one's page opens", async () => {
  const { state, page, dom } = openTestPage();
  const { openDevicePage, familySwitchSettled } = page.navigation;
  const open = async (view: "hub" | "studio" | "mouse", modelKey?: string) => {
    await openDevicePage({
      family: "library",
      view,
      message: "",
      // Without a modelKey, Object.assign gets undefined and changes nothing, so the last device's
      // key stays.
      onSwap: () => Object.assign(state.deviceLibrary, modelKey && { profileModelKey: modelKey }),
    });
    // While a switch is running, openDevicePage returns false and changes nothing, so each opening
    // has to end before the next one.
    await familySwitchSettled();
  };
  const shown = () => [...dom.activityLog.children].map(({ lastChild }) => lastChild?.textContent?.trim());
  page.core.log("Device connected");
  await open("studio", "OV87RPRO");
  page.core.log("Key mapping applied");
  await open("hub");
  await open("studio");
  // The hub doesn't trim the log, and the return to the studio is still for OV87RPRO, so both
  // lines stay, newest first.
  expect(shown()).toEqual(["Key mapping applied", "Device connected"]);
  await open("hub");
  page.core.log("Mouse connected");
  await open("mouse", "SELKA");
  // SELKA is another device, so the keyboard's two lines go. The line logged in the hub just
  // before its page opened stays.
  expect(shown()).toEqual(["Mouse connected"]);
  page.core.clearLog();
  expect([shown(), state.log]).toEqual([[], []]);
});

test("one switch at a time; a failed one doesn't lock the page", async () => {
  const studio = openTestPage();
  const { transitionDeviceFamily, familySwitchSettled } = createFamilySwitch(studio, () => {});
  const second = vi.fn();
  // The error is thrown in onSwap, after the wait of 145 ms, so this switch is still running when
  // the second one is requested.
  const first = transitionDeviceFamily("library", () => {
    throw new Error("broken page");
  });
  // The refusal comes at once, so the next line can attach its handler before the first switch
  // rejects.
  expect(await transitionDeviceFamily("headset", second)).toBe(false);
  await expect(first).rejects.toThrow("broken page");
  // The flag is cleared from the finally block in a later frame, so the rejection alone doesn't
  // mean that the page is free again.
  await familySwitchSettled();
  expect([second.mock.calls.length, studio.state.deviceLibrary.switching]).toEqual([0, false]);
  expect(await transitionDeviceFamily("headset", second)).toBe(true);
});

test("going back during a switch shows the page of the new address", async () => {
  const { state, page, route } = openTestPage();
  state.connected = true;
  // A keyboard that has just connected replaces the open page.
  page.navigation.writeAppRoute("/devices");
  await page.workspaces.showStudioWorkspace();
  expect(route()).toBe("/");
  await page.navigation.familySwitchSettled();

  const opening = page.hub.openDeviceHub();
  expect(route()).toBe("/devices");
  page.navigation.writeAppRoute("/");
  // syncAppRoute first waits for the hub's switch and only then reads the address. With a
  // connected keyboard, "/" leads to the studio.
  await Promise.all([opening, page.navigation.syncAppRoute()]);
  expect([state.deviceLibrary.view, state.deviceLibrary.family]).toEqual(["studio", "he-keyboard"]);
});

test("going back to the gate keeps the status of a running or refused connection", async () => {
  // The stub reads this variable at each call, so setting it to 0 later ends the connection.
  let inFlight = 1;
  const { page, dom, route } = openTestPage({ connection: { keyboardConnectionsInFlight: () => inFlight } });
  page.gate.setGateState("connecting", "Opening device chooser", true);
  page.navigation.writeAppRoute("/devices");
  // The library isn't accessible here, so /devices leads to the gate. That gives false and puts
  // "/" into the address.
  expect(await page.navigation.syncAppRoute()).toBe(false);
  expect([route(), dom.gateStatus.textContent]).toEqual(["/", "Opening device chooser"]);

  page.gate.enterStudio("Your devices");
  page.gate.setGateState("connecting", "Opening RI75 RO");
  await page.navigation.syncAppRoute();
  // The gate first shows its own message and then restores the text it had read before. The
  // disabled button prevents a second connection.
  expect([dom.gateStatus.textContent, dom.gateConnectButton.disabled]).toEqual(["Opening RI75 RO", true]);
  inFlight = 0;
  page.gate.setGateState("error", "Close the other Orvanta Studio tab first");
  // The studio is closed and no connection is running, so the error phase counts as a refusal and
  // its text comes back.
  await page.navigation.syncAppRoute();
  expect(dom.gateStatus.textContent).toBe("Close the other Orvanta Studio tab first");
  page.gate.enterStudio();
  // With the studio open, the earlier error no longer counts as a refusal, so the default message
  // appears.
  await page.navigation.syncAppRoute();
  expect(dom.gateStatus.textContent).toBe("Ready for WebHID");
});

test("Clean up mode keeps its switch on screen, and going back waits until it ends", async () => {
  const { state, page } = openTestPage();
  Object.assign(state, { connected: true, cleanupModeActive: true });
  await page.workspaces.showStudioWorkspace();
  page.navigation.writeAppRoute("/devices");
  // Clean up mode makes this return before it reads the address. It only notes that a route is
  // held.
  await page.navigation.syncAppRoute();
  expect(state.deviceLibrary.view).toBe("studio");

  // The mode is still active, so this call must leave the held route alone. If it dropped it, the
  // call after the mode ends would have nothing to follow.
  page.navigation.resumeHeldRoute();
  state.cleanupModeActive = false;
  page.navigation.resumeHeldRoute();
  // resumeHeldRoute doesn't hand out the promise of the sync it starts, so the test polls for the
  // result.
  await vi.waitFor(() => expect(state.deviceLibrary.view).toBe("hub"));
});

test("a section shows its panel and its rail button, and only keys that it can change stay selected", () => {
  const { state, page } = openTestPage({
    selection: { getSelectedKeys: () => [{ index: 3 }, { index: 4 }] as never },
  });
  page.rail.render();
  Object.assign(state, { selected: new Set([3, 4, 5]), selectionAnchorIndex: 5 });
  page.navigation.setTab("keymap");
  // The stub returns only keys 3 and 4, so 5 leaves the selection, and the anchor that pointed to
  // it becomes null.
  expect([...state.selected, state.selectionAnchorIndex]).toEqual([3, 4, null]);
  const marked = document.querySelectorAll<HTMLElement>(
    ".rail-button.is-active, .panel.is-visible:not(.mechanical-panel)",
  );
  // Exactly two elements may be marked, the rail button and the panel. Each names its section in a
  // different data attribute.
  expect([...marked].map(({ dataset }) => dataset.railItem ?? dataset.panel)).toEqual(["keymap", "keymap"]);
});

test("every section in a rail has its panel", () => {
  openTestPage();
  // Mice and headsets have panel attributes of their own. Keyboard families share data-panel, so a
  // class has to tell the mechanical panels from the others, or a panel of the wrong kind could
  // satisfy the check.
  const panelOf = (family: string, section: string) => {
    const workspace = familyWorkspace(family);
    if (workspace === "mouse") return `[data-mouse-panel="${section}"]`;
    if (workspace === "headset") return `[data-corda-panel="${section}"]`;
    const kind = isMechanicalFamily(family)
      ? ":is(.mechanical-panel, .typing-panel)"
      : ":not(.mechanical-panel)";
    return `.panel${kind}[data-panel="${section}"]`;
  };
  const missing = familyNames().flatMap((family) =>
    familyRailItems(family)
      .filter(({ id }) => !document.querySelector(panelOf(family, id)))
      .map(({ id }) => `${family}: ${id}`),
  );
  // Comparing names instead of a count makes a failure show which family lacks which panel.
  expect(missing).toEqual([]);
});

test("another section keeps the selected keys and shows the Base layer", () => {
  const { state, page } = openTestPage();
  state.layout = normalizeLayout(rawLayout, "VE75VIRADU");
  page.navigation.setTab("keymap");
  page.selection.selectKey(46, false);
  page.selection.setLayer("fn");
  page.navigation.setTab("lighting");
  // The last value shows that index 46 still resolves to one key, not only that the set has kept
  // the number.
  expect([[...state.selected], state.layer, page.selection.getSelectedKeys().length]).toEqual([
    [46],
    "default",
    1,
  ]);
  // So that they can be colored at once.
  expect(document.querySelector<HTMLElement>("#lightingPalette")?.hidden).toBe(false);
});
