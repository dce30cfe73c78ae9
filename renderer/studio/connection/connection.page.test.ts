/*
 * Tests connecting, losing and switching keyboards on a whole page with simulated keyboards. Most
 * tests plug one in, set the chooser's answer, connect, and then compare the page's state, status
 * or log with what the user should see. Faults are set to strike after a number of answers, or
 * callbacks pull the cable at a chosen step, so that a failure hits a known moment. Disconnects
 * are handled after the unplug call has returned, so their effects are polled for. Several tests
 * also check whether the devices were released, because a lock that is kept would block other
 * tabs.
 */
import { afterEach, beforeEach, describe, expect, it, test, vi } from "vitest";
import type { FaultOptions } from "../../../simulator/faults";
import type { PlugOptions } from "../../../simulator/firmware";
import type { FirmwareController, GamepadController, ProfileController } from "../../core/controllers";
import type { FirmwareSession } from "../../core/state/firmware";
import type { PageParts } from "../../core/test/studio";
import type { HeSdkManager } from "../../devices/he-keyboard/sdk-types";
import { openProfilesDesk } from "../../features/profiles/test/profiles-desk";
import { deviceCards } from "../hub/device-cards";
import { deviceListIsOpen } from "../hub/device-hub";
import { openDeviceCard } from "../hub/open-card";
import { openTestBench } from "../test/bench";
import { passing, until } from "../test/time";

const OV75 = "VE75VIRADU";
const ALUMINIUM = "DT61USQMHMHEARGB";
const PLASTIC = "DT61USQMHMHEPLRGB";
/** A firmware name that looks like the aluminum board's model key. */
const PLASTIC_FIRMWARE = "DT61USQMHMHEARGB";

afterEach(() => {
  // Some tests fake the platform or `ovDesktop`. Without this, a faked Linux would change the
  // failures that later tests see.
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/** Opens a page with a keyboard plugged in. `connect` chooses it. */
async function openWith(parts: PageParts = {}, modelKey = OV75, options?: PlugOptions) {
  const desk = await openTestBench(() => parts);
  const keyboard = await desk.bench.plug(modelKey, options);
  // The chooser's answer is the plugged-in model whatever `requestedModel` says, so a test can
  // also pick the wrong keyboard.
  const connect = (physicalLayout?: string, requestedModel?: string) => {
    desk.bench.choose(modelKey);
    return desk.page.connection.connectDevice(false, null, physicalLayout, requestedModel);
  };
  // This and `free` return a poll, not a value. The matcher that the test appends is retried until
  // it passes or time runs out.
  const settled = () => expect.poll(() => desk.state.connected);
  const free = () => expect.poll(desk.devicesAreFree);
  return { ...desk, keyboard, connect, settled, free };
}

/**
 * The cast hides a missing card, so the tests open the device list before they use this.
 */
const cardOf = (modelKey: string) =>
  deviceCards().find(({ dataset }) => dataset.deviceModel === modelKey) as HTMLButtonElement;

/** Records the calls to the profiles. `reconciling` runs while a profile is reconciled with the keyboard. */
const notingProfiles = (steps: string[], reconciling: () => unknown = () => {}) =>
  ({
    // `push` returns the new length, which is at least 1, so this records the step and also
    // reports success.
    saveActiveProfile: () => steps.push("save") > 0,
    persistProfiles: () => {},
    activateProfileForLayout: async () => ({}),
    reconcileActiveProfileAfterHydration: async () => {
      // The step is noted before the callback runs, so it is on record even if the callback
      // unplugs the keyboard or waits.
      steps.push("reconcile");
      await reconciling();
      // Reconciling goes on for 20 ms more, which gives the events of an unplug in the callback
      // time to arrive before it ends.
      await new Promise((done) => setTimeout(done, 20));
    },
    rememberVerifiedHardwareProfile: () => {},
    rememberConnectedPeripheral: async () => true,
    syncProfileAuthPlacement: () => {},
  }) as unknown as ProfileController;

describe("a profile", () => {
  it.each([1, 2, 9, 19])(
    "isn't overwritten by a keyboard that disconnects after %i answers",
    async (after) => {
      const steps: string[] = [];
      const { connect, keyboard, settled } = await openWith({ profiles: notingProfiles(steps) });
      keyboard.fail("unplug", { after });
      expect(await connect()).toBe(false);
      await settled().toBe(false);
      // Neither step may appear: the connection has to fail before the profile is reconciled, and
      // the disconnect must not save a profile that was never matched with the keyboard.
      expect(steps).toEqual([]);
    },
  );

  it("isn't overwritten while it is being written to the keyboard, and is saved when that is done", async () => {
    const steps: string[] = [];
    // The profiles are needed to open the page, but the keyboard exists only afterwards. The
    // callback therefore reads this variable when it runs, and the test fills it in later.
    let pull = () => {};
    const profiles = notingProfiles(steps, () => pull());
    const { connect, bench, keyboard, settled, state } = await openWith({ profiles });
    pull = () => keyboard.unplug();
    expect(await connect()).toBe(false);
    await settled().toBe(false);
    // The cable was pulled during the reconciliation, so what the page holds may be half applied.
    // No "save" may follow.
    expect(steps).toEqual(["reconcile"]);

    // Otherwise, reconciling the second connection would call the first keyboard's unplug again.
    pull = () => {};
    const again = await bench.plug(OV75);
    expect(await connect()).toBe(true);
    // The recording controller doesn't mark a profile as shown, so the test does it before the
    // disconnect that should save it.
    state.shownProfileIds.keyboard = `default:${OV75}`;
    again.unplug();
    await settled().toBe(false);
    // The list covers both connections: one "reconcile" from the first, then "reconcile" and
    // "save" from the second.
    expect(steps).toEqual(["reconcile", "reconcile", "save"]);
  });
});

test("a double-click on Connect Device opens one device chooser", async () => {
  const { bench, dom, settled } = await openWith();
  const choosers = vi.spyOn(navigator.hid, "requestDevice");
  bench.choose(OV75);
  dom.gateConnectButton.click();
  // Nothing is awaited between the clicks, so the first one must block the button before it
  // returns.
  dom.gateConnectButton.click();
  await settled().toBe(true);
  expect(choosers).toHaveBeenCalledOnce();
});

test("the Linux setup opens if it is needed, and closes when plugging the keyboard in again has connected it", async () => {
  vi.spyOn(navigator, "platform", "get").mockReturnValue("Linux x86_64");
  const { bench, dom, page, state, connect, keyboard } = await openWith();
  keyboard.fail("refuse-open");
  expect(await connect()).toBe(false);
  // The newest log entry comes first. It must name the Linux setup and not the browser's own
  // error.
  expect(state.log[0]?.detail).toMatch(/^Linux doesn't let Studio use this keyboard yet\./);
  expect(dom.linuxSetupOverlay?.hidden).toBe(false);
  keyboard.unplug();
  await bench.plug(OV75);
  // No chooser is involved: the keyboard that was plugged in again is found among the approved
  // devices, and opening it closes the setup.
  expect(await page.connection.autoConnectApprovedDevice()).toBe(true);
  expect(dom.linuxSetupOverlay?.hidden).toBe(true);
});

test("settings that weren't read are reported, and don't count as read", async () => {
  const { state, page, connect, keyboard } = await openWith();
  keyboard.fail("busy", { after: 15 });
  // A setting that can't be read doesn't fail the connection. It is only reported.
  expect(await connect()).toBe(true);
  expect(state.log[0]).toMatchObject({
    message: "Some settings couldn't be read",
    detail: "SOCD read failed. Use Read Device in Performance to try again.",
  });
  const { groups, complete } = page.readIn.readSettings();
  // "deadband" was read and counts, "socd" was not. One missing group is enough to make the whole
  // reading incomplete.
  expect([groups.has("socd"), groups.has("deadband"), complete]).toEqual([false, true, false]);
});

describe("a keyboard that keeps the studio waiting", () => {
  // Waiting for lost answers would take real seconds. With a fake clock, what depends on timers is
  // awaited through `passing` or `until`.
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  async function connectPlastic(lostAnswers: FaultOptions) {
    const desk = await openTestBench();
    const keyboard = await passing(desk.bench.plug(PLASTIC));
    // Set after plugging in and before connecting, so that the lost answers are those to the
    // connection's own requests.
    keyboard.fail("lose-reply", lostAnswers);
    desk.bench.choose(PLASTIC);
    // The promise is returned inside an object. Returned directly, it would be awaited here, and a
    // test couldn't watch the status while the keyboard is silent.
    return { ...desk, connected: desk.page.connection.connectDevice() };
  }

  it.each([
    ["model", 0],
    ["features", 1],
  ])("is asked again for its %s", async (_what, after) => {
    // With `after` 0 the first answer is lost, with 1 the second. The connection must still end
    // with the right layout and complete settings.
    const { connected, state, page } = await connectPlastic({ after });
    expect(await passing(connected)).toBe(true);
    expect([state.layoutName, page.readIn.readSettings().complete]).toEqual([PLASTIC, true]);
  });

  it("is named in the status if it stops answering", async () => {
    // A hundred lost answers outlast the retries, so the connection isn't awaited and only the
    // status is watched.
    const { status } = await connectPlastic({ after: 4, times: 100 });
    await until(() => status() === "VO61HE-PL is responding slowly. Unplug it and plug it in again.", 15_000);
  });
});

describe("a failed connection shows the reason and releases the devices", () => {
  type Desk = Awaited<ReturnType<typeof openWith>>;

  it.each<[status: string, connect: (desk: Desk) => Promise<boolean>]>([
    [
      "Chooser closed",
      ({ bench, page }) => {
        // Makes the closed chooser reject instead of returning an empty list, which is the case
        // that the failure report shows as "Chooser closed".
        bench.traits.closedChooserFails = true;
        bench.choose(null);
        return page.connection.connectDevice();
      },
    ],
    ["VO61HE-AL was not selected", ({ connect }) => connect("", ALUMINIUM)],
    [
      "Linux USB access needs one-time setup",
      ({ connect, keyboard }) => {
        vi.spyOn(navigator, "platform", "get").mockReturnValue("Linux x86_64");
        keyboard.fail("refuse-open");
        return connect();
      },
    ],
  ])("%s", async (status, connect) => {
    const desk = await openWith();
    expect(await connect(desk)).toBe(false);
    expect(desk.status()).toBe(status);
    // The lock is released at the end of the attempt if nothing is connected, so a failure must
    // not leave it held.
    await desk.free().toBe(true);
  });

  it.each([true, false])(
    "unless another chooser has replaced its own (%s: closed choosers fail)",
    async (fails) => {
      const { bench, page, status } = await openWith();
      bench.traits.closedChooserFails = fails;
      const choosers = vi.spyOn(navigator.hid, "requestDevice");
      const first = page.connection.connectDevice(false, null, "", ALUMINIUM);
      // The first chooser must be open before the second attempt starts, or there would be nothing
      // to replace.
      await vi.waitFor(() => expect(choosers).toHaveBeenCalledOnce());
      const second = page.connection.connectDevice(false, null, "", OV75);
      expect(await first).toBe(false);
      // This is the second attempt's status. The first one has ended by now and must not have
      // written its own outcome over it.
      expect(status()).toBe("Opening device chooser");
      bench.choose(OV75);
      expect(await second).toBe(true);
    },
  );

  it("Keyboard disconnected, if its cable is pulled before it opens", async () => {
    let pull = () => {};
    const waitForLocalProfiles = async () => {
      // The connection waits for the profiles after the choice and before opening the device, so
      // pulling the cable here hits exactly that gap.
      pull();
      return true;
    };
    const { connect, keyboard, status, free } = await openWith({ startUp: { waitForLocalProfiles } });
    pull = () => keyboard.unplug();
    expect(await connect()).toBe(false);
    // The device is gone from the browser's list by the time the error is reported, so it counts
    // as unplugged and not as busy.
    expect(status()).toBe("Keyboard disconnected");
    await free().toBe(true);
  });
});

test.each<[string, modelKey: string, options: PlugOptions, card: string, layoutName: string]>([
  ["a mechanical model is on screen", OV75, {}, "", OV75],
  ["only its firmware identifies the board", PLASTIC, {}, "", PLASTIC],
  [
    "its card was opened, and it runs its sibling's firmware",
    ALUMINIUM,
    { firmware: PLASTIC_FIRMWARE },
    ALUMINIUM,
    ALUMINIUM,
  ],
  ["another one was picked than the user had opened", OV75, {}, ALUMINIUM, OV75],
])("a keyboard finds its layout when %s", async (_case, modelKey, options, card, layoutName) => {
  const { state, connect } = await openWith({}, modelKey, options);
  // Starts from a layout that no row expects, so the result can't be left over from before.
  state.layoutName = "OVR87";
  // The card is passed as the physical layout, not as the requested model. That is why the last
  // row may connect another keyboard than the one whose card was opened.
  expect(await connect(card)).toBe(true);
  expect([state.layoutName, state.layout?.name]).toEqual([layoutName, layoutName]);
});

test.each([
  ["chosen", false],
  ["connected automatically", true],
])(
  "a keyboard that was %s connects again if it is replugged before the first connection has ended",
  async (_how, auto) => {
    const steps: string[] = [];
    let goOn = () => {};
    // Holds the reconciliation until `goOn` is called, which keeps the first connection unfinished
    // while the keyboard is replugged.
    const held = new Promise<void>((resolve) => {
      goOn = resolve;
    });
    const profiles = notingProfiles(steps, () => held);
    const { bench, page, connect, keyboard, state } = await openWith({ profiles }, OV75, { granted: auto });
    const approved = async () => (await bench.hid.getDevices()).find(page.identity.isStudioConfigDevice);
    const first = auto ? page.connection.autoConnectApprovedDevice(await approved()) : connect();
    // Unplugging earlier would end the first connection before it reached the step that this test
    // holds.
    await expect.poll(() => steps).toEqual(["reconcile"]);
    keyboard.unplug();
    await bench.plug(OV75);
    const device = await approved();
    // Openings run one after the other, so this one waits in the queue until `goOn` lets the first
    // finish.
    const second = page.connection.autoConnectApprovedDevice(device);
    goOn();
    expect(await Promise.all([first, second])).toEqual([false, true]);
    // Plugging in again creates another device object. The manager must belong to that one and not
    // to the unplugged one.
    expect(state.manager?.hidDevice).toBe(device);
  },
);

test("a keyboard's page opens although the device list was just opening", async () => {
  let afterReadIn = () => {};
  const { page, state, connect } = await openWith({
    performance: { renderCalibrationStatus: () => afterReadIn() },
  });
  // Assigned only now because it needs the page. It opens the device list in the middle of
  // connecting, when the calibration status is drawn.
  afterReadIn = () => void page.hub.openDeviceHub();
  expect(await connect()).toBe(true);
  await page.navigation.familySwitchSettled();
  expect([state.deviceLibrary.view, state.deviceLibrary.family]).toEqual(["studio", "he-keyboard"]);
});

test("the device list reports a keyboard that disconnects while connecting or from its page", async () => {
  vi.stubGlobal("ovDesktop", { getPublicAuthConfig: async () => ({}) });
  const { bench, state, page, connect, keyboard } = await openWith();
  const status = () => document.querySelector("#deviceHubStatus")?.textContent;
  await page.hub.openDeviceHub();
  keyboard.fail("unplug", { after: 6 });
  expect(await connect()).toBe(false);
  await expect.poll(status).toBe("Keyboard disconnected");

  const again = await bench.plug(OV75);
  expect(await connect()).toBe(true);
  // The message about the earlier disconnect must be gone once a keyboard is connected, or the
  // next check would pass without a new report.
  expect(status()).toBe("");
  again.unplug();
  await expect.poll(() => deviceListIsOpen(state)).toBe(true);
  expect(status()).toBe("Keyboard disconnected");
});

describe("the page waits for a keyboard that restarts", () => {
  it("in another USB mode", async () => {
    const scheduleGamepadReconnect = vi.fn();
    const gamepad = {
      // Reports a change to another USB mode in progress, so the unplug below is taken for a
      // restart and not for a lost keyboard.
      activeGamepadTransition: () => ({ mode: "xbox" }),
      rememberApprovedMode: () => {},
      gamepadModeFromDevice: () => "disabled",
      gamepadModeLabel: () => "Xbox",
      mappedGamepadEntries: () => [],
      setGamepadOverlayPhase: () => {},
      renderGamepadControls: () => {},
      renderGamepadSurface: () => {},
      scheduleGamepadReconnect,
    } as unknown as GamepadController;
    const { state, connect, keyboard, settled, devicesAreFree } = await openWith({ gamepad });
    expect(await connect()).toBe(true);
    keyboard.unplug();
    await settled().toBe(false);
    expect(state.gamepadMessage).toBe("Xbox active · USB mode changed, reconnecting…");
    expect(scheduleGamepadReconnect).toHaveBeenCalledOnce();
    // The page keeps the devices although nothing is connected, so that another tab can't take
    // them before the keyboard returns.
    expect(await devicesAreFree()).toBe(false);
  });

  // The last column names the one reconnect method that the fake controller has. If the page chose
  // the other, the call would fail.
  it.each([
    [true, "rebooting", "scheduleFirmwareAppReconnect"],
    [false, "awaiting-bootloader", "scheduleFirmwareBootloaderReconnect"],
  ] as const)("with new firmware (%s): %s", async (needsApp, phase, reconnect) => {
    // Stays false while connecting, so that the first connection is an ordinary one. It is
    // switched on just before the unplug.
    let updating = false;
    const scheduled = vi.fn();
    const runtime = vi.fn();
    const firmware = {
      firmwareSessionIsActive: () => updating,
      firmwareUpdateClaims: () => updating,
      firmwareStageNeedsApp: () => needsApp,
      firmwareUpdateBusy: () => false,
      hideFirmwareAvailableNotice: () => {},
      renderFirmwarePanel: () => {},
      openFirmwareRecoveryForSelectedBootloader: () => false,
      recheckFirmwareRecoveryModel: () => {},
      probeConnectedFirmwareProtocolIdentity: async () => {},
      unknownFirmwareSession: async () => null,
      prepareFirmwareCompletionAfterAppConnect: async () => ({ pending: false }),
      completeFirmwareUpdateAfterHydration: async () => false,
      setFirmwareRuntime: runtime,
      [reconnect]: scheduled,
    } as unknown as FirmwareController;
    const { state, connect, keyboard, settled, devicesAreFree } = await openWith({ firmware });
    expect(await connect()).toBe(true);
    updating = true;
    // An empty session is enough here, because the fake controller answers without looking at the
    // session's stage.
    state.firmwareUpdate.session = {} as FirmwareSession;
    keyboard.unplug();
    await settled().toBe(false);
    expect(runtime).toHaveBeenCalledWith(expect.objectContaining({ phase }));
    expect(scheduled).toHaveBeenCalledOnce();
    expect(await devicesAreFree()).toBe(false);
  });
});

test("switching keyboards is refused while a profile is written, and for one that can't be opened", async () => {
  const openHeKeyboardWorkspace = vi.fn(async () => true);
  const { state, page, connect, free } = await openWith({ workspaces: { openHeKeyboardWorkspace } });
  await connect();
  state.profileBusy = true;
  // The refusal must come before anything is disconnected, so the first keyboard is still
  // connected afterwards.
  expect(await page.connection.switchKeyboardTo("he-keyboard", ALUMINIUM)).toBe(false);
  expect(state.log[0]?.detail).toBe("Wait for the profile to finish loading.");
  expect(state.connected).toBe(true);

  state.profileBusy = false;
  const { hidProtocol } = state.manager as HeSdkManager;
  // A failing SDK must not stop the switch. The page still has to count as disconnected and close
  // the device itself.
  vi.spyOn(hidProtocol, "disconnect").mockRejectedValue(new Error("The SDK is confused"));
  // This model isn't plugged in, so success means that its workspace opened, not that it was
  // connected.
  expect(await page.connection.switchKeyboardTo("he-keyboard", ALUMINIUM, "pellam")).toBe(true);
  expect(openHeKeyboardWorkspace).toHaveBeenCalledExactlyOnceWith(ALUMINIUM, "pellam");
  expect(state.connected).toBe(false);
  await free().toBe(true);
  expect((await navigator.hid.getDevices()).some(({ opened }) => opened)).toBe(false);
});

test.each([
  ["is closed", null],
  ["returns a different keyboard", OV75],
])(
  "after a click on another model, the keyboard is connected again if the chooser %s",
  async (_how, answer) => {
    const studio = await openWith();
    const { state, page, bench, connect, status } = studio;
    await connect();
    await page.hub.openDeviceHub();
    bench.choose(answer);
    await openDeviceCard(studio, cardOf(ALUMINIUM));
    // Neither answer yields the clicked model. The earlier keyboard must be back, with its own
    // layout and no leftover error on the gate.
    expect([state.connected, state.layoutName, status()]).toEqual([true, OV75, "Keyboard connected"]);
    expect(state.deviceLibrary.view).toBe("studio");
  },
);

test("if two cards are clicked while the first keyboard is connecting, the later one wins", async () => {
  localStorage.clear();
  const { state, page, bench, profiles } = await openProfilesDesk();
  await bench.plug(OV75, { granted: true });
  await bench.plug(ALUMINIUM, { granted: true });
  vi.stubGlobal("ovDesktop", { getPublicAuthConfig: async () => ({}) });
  // Once the sign-in is loaded, it redraws the device list while a new keyboard's profile is being filled.
  await profiles.openProfileAuth();
  profiles.closeProfileAuth();
  await page.hub.openDeviceHub();
  cardOf(ALUMINIUM).click();
  // Checks every millisecond so that the short time in which the first connection is in progress
  // isn't missed. The second click has to fall into it.
  await vi.waitFor(() => expect(page.connection.keyboardConnectionsInFlight()).toBe(1), { interval: 1 });
  cardOf(OV75).click();
  // `opening` must be null as well, or a card would still be shown as opening after the later
  // keyboard has connected.
  await expect
    .poll(() => [state.connected, state.layoutName, state.deviceLibrary.opening], { timeout: 5000 })
    .toEqual([true, OV75, null]);
});

test("if another tab has the devices, the keyboard whose card was clicked is connected after it", async () => {
  localStorage.clear();
  const { state, page, bench } = await openProfilesDesk();
  await bench.plug(OV75, { granted: true });
  await bench.plug(ALUMINIUM, { granted: true });
  let closeOtherTab = () => {};
  const closed = new Promise<void>((done) => {
    closeOtherTab = done;
  });
  const otherTab = vi.spyOn(page.connection, "acquireHidTabLock").mockResolvedValue(false);
  vi.spyOn(page.connection, "hidTabLockIsFree").mockReturnValue(closed);
  await page.hub.openDeviceHub();
  cardOf(ALUMINIUM).click();
  // The click's own attempt has now been refused, and the wait for the other tab has begun.
  await expect.poll(() => state.deviceLibrary.opening).toBeNull();
  // The lock must be obtainable again before the other tab closes. Otherwise, the new attempt
  // would be refused too.
  otherTab.mockRestore();
  closeOtherTab();
  // Both keyboards are approved, so only the remembered card makes this one connect. The new
  // attempt first lets the other tab go ahead for 1000 ms, hence the long timeout.
  await expect.poll(() => [state.connected, state.layoutName], { timeout: 5000 }).toEqual([true, ALUMINIUM]);
});
