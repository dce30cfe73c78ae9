/*
 * Runs the page's firmware dialog against simulated keyboards and follows an update or a recovery
 * up to the phase, error or result under test. Tests open a desk, plug in or connect keyboards,
 * often arrange a fault, and mostly go on by pressing the dialog's main button. Fake timers stand
 * still on their own, so waits go through passing and until. The moment at which a fault is
 * arranged decides which step it hits, so the order of the lines matters.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { DeviceHandle } from "../../../simulator/handle";
import { passing, until } from "../../studio/test/time";
import { ALUMINIUM, memoryOf, OLD, OV75, openFirmwareDesk, PLASTIC } from "./test/firmware-desk";

type Desk = Awaited<ReturnType<typeof openFirmwareDesk>>;

beforeEach(() => void vi.useFakeTimers());
// Spies sit on shared objects such as IDBObjectStore.prototype and navigator. Without this, a
// fault would carry over into the next test.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Returns a step to run later instead of replacing fetch at once. The Response is built inside the
 * mock, because a body can be read only once and each call needs a new one.
 */
const answer = (body: BodyInit, init?: ResponseInit) => () =>
  vi.mocked(fetch).mockImplementation(async () => new Response(body, init));

describe("an update that can't be prepared changes nothing:", () => {
  // Each case has a name, the expected reason and the fault to arrange. The web page arrives with
  // the default status 200 and a content type in mixed case with a charset, so neither the status
  // nor a plain comparison with "text/html" would notice it. The 1000 lost replies have to outlast
  // all three automatic attempts.
  const cases: [string, RegExp, (desk: Desk, keyboard: DeviceHandle) => unknown][] = [
    ["there is no image", /couldn't be downloaded\. Reload the page/, answer("", { status: 404 })],
    [
      "the server sends a web page instead",
      /couldn't be downloaded/,
      answer("Hello", { headers: { "content-type": "Text/HTML; charset=utf-8" } }),
    ],
    ["it is another image", /is damaged or outdated\. Reload the page/, answer(new Uint8Array(163_410))],
    [
      "the computer is offline",
      /could not be downloaded\. Check your connection/,
      () => vi.mocked(fetch).mockRejectedValue(new TypeError("Failed to fetch")),
    ],
    [
      "the keyboard never finishes its backup",
      /after three automatic attempts/,
      (_desk, keyboard) => keyboard.fail("lose-reply", { times: 1000 }),
    ],
    [
      "the disk is full",
      /Free some disk space/,
      () =>
        vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(() => {
          // Spying on the prototype makes put fail for every object store. The name is the one
          // that browsers use when storage runs out.
          throw new DOMException("The quota has been exceeded.", "QuotaExceededError");
        }),
    ],
  ];
  test.each(cases)("%s", async (_case, reason, arrange) => {
    const desk = await openFirmwareDesk();
    const { dom, page, phase, firmware } = desk;
    const keyboard = await desk.connect(ALUMINIUM, { firmware: OLD });
    await passing(page.live.stopLiveTriggerTest());
    dom.firmwareUpdateButton.click();
    await until(() => phase() === "confirm");
    // Comes only now, with the dialog already at confirm, so that the fault hits the preparation
    // and not the connection or the opening of the dialog.
    arrange(desk, keyboard);
    await desk.press();
    await until(() => phase() === "error");
    expect(dom.firmwareUpdateDetail.textContent).toMatch(reason);
    expect(dom.firmwareUpdatePrimaryButton.textContent).toBe("Retry update");
    expect(await passing(firmware.savedFirmwareSession())).toBeNull();
    expect(page.core.hasDevice()).toBe(true);
  });
});

test("another keyboard that is plugged in during the download doesn't get the image", async () => {
  const desk = await openFirmwareDesk();
  const { dom, bench, page, phase, firmware } = desk;
  const keyboard = await desk.connect(OV75, { firmware: OLD });
  dom.firmwareUpdateButton.click();
  await until(() => phase() === "confirm");
  const download = vi.mocked(fetch).getMockImplementation();
  // Does nothing until fetch is called. Then it becomes the resolver that lets the held download
  // go on.
  let arrive = () => {};
  vi.mocked(fetch).mockImplementation(async (file) => {
    await new Promise<void>((resolve) => {
      arrive = resolve;
    });
    return download?.(file) ?? new Response();
  });
  await desk.press();
  keyboard.unplug();
  const other = await passing(bench.plug(PLASTIC, { granted: true }));
  // Waits until the second keyboard is completely read in. Otherwise the update could fail just
  // because nothing usable is connected, and the test wouldn't show that a ready keyboard of
  // another model is refused too.
  await until(
    () => page.core.hasDevice() && page.readIn.readSettings().complete && !page.readIn.settingsAreMixed(),
  );
  arrive();
  await until(() => phase() === "error");
  expect(dom.firmwareUpdateDetail.textContent).toMatch(
    /The keyboard disconnected .* No firmware was written/,
  );
  expect(await passing(firmware.savedFirmwareSession())).toBeNull();
  expect(other.violations()).toEqual([]);
});

test("an update waits for changes and reads that are still running", async () => {
  const desk = await openFirmwareDesk();
  const { dom, page, state } = desk;
  const keyboard = await desk.connect(OV75, { firmware: OLD });
  dom.firmwareUpdateButton.click();
  await until(() => desk.phase() === "confirm");
  // Three replies come 4000 ms late, so that the change and the read below are still under way
  // when the button is pressed. Neither is awaited, for the same reason.
  keyboard.fail("late-reply", { times: 3, delay: 4000 });
  void page.performance.setPollRate(8);
  void page.readIn.readDevice();
  await desk.press();
  // Also ends at an error, so that a failed preparation shows its message in the next check
  // instead of a mere timeout.
  await until(() => desk.stage() === "awaiting-bootloader" || desk.phase() === "error");
  expect(state.firmwareUpdate.error).toBe("");
  // The new poll rate in the snapshot proves that it was taken after the running change and not
  // before.
  expect(state.firmwareUpdate.session?.localProfileSnapshot?.pollRate).toBe(8);
});

test("an update doesn't start if changes or reads take too long", async () => {
  const desk = await openFirmwareDesk();
  const { dom, page, state } = desk;
  await desk.connect(OV75, { firmware: OLD });
  dom.firmwareUpdateButton.click();
  await until(() => desk.phase() === "confirm");
  // The promise never settles, so the work on the settings never ends and the preparation has to
  // give up waiting.
  void page.readIn.whileSettingsAreMixed(() => new Promise(() => {}));
  await desk.press();
  await until(() => desk.phase() === "error");
  expect(state.firmwareUpdate.error).toMatch(/still reading or changing/);
});

// With 1, only the read on connecting is cut short, and the preparation can still get the rest.
// With 2, another read fails after the dialog has opened, so the update stops instead of going on
// without those settings.
test.each([
  [1, "awaiting-bootloader", ""],
  [2, "error", "couldn't read some of"],
])(
  "settings that were only on the keyboard aren't erased (reads that fail: %i)",
  async (reads, phase, reason) => {
    const desk = await openFirmwareDesk();
    const { bench, page, state, dom } = desk;
    const keyboard = await passing(bench.plug(OV75, { firmware: OLD }));
    keyboard.fail("busy", { after: 15 });
    bench.choose(OV75);
    expect(await passing(page.connection.connectDevice(false, null, OV75))).toBe(true);
    await passing(page.live.stopLiveTriggerTest());
    // Checks the starting point: connected, but with settings that weren't read. If the fault
    // after 15 no longer fell within the first read, the test would prove nothing.
    expect(page.readIn.readSettings().complete).toBe(false);
    dom.firmwareUpdateButton.click();
    await until(() => desk.phase() === "confirm");
    if (reads > 1) keyboard.fail("busy", { after: 10 });
    await desk.press();
    await until(() => desk.stage() === "awaiting-bootloader" || desk.phase() === "error");
    expect(desk.phase()).toBe(phase);
    expect(state.firmwareUpdate.error).toContain(reason);
  },
);

test("the backup is repeated if the keyboard doesn't answer for a while", async () => {
  const desk = await openFirmwareDesk();
  const keyboard = await desk.connect(ALUMINIUM, { firmware: OLD });
  desk.dom.firmwareUpdateButton.click();
  await until(() => desk.phase() === "confirm");
  await desk.press();
  // The fault has to hit the backup itself, so this waits for the message of that step. Set
  // earlier, it could fall into a read before the backup.
  await until(() => desk.state.firmwareUpdate.message.startsWith("Saving a complete"));
  keyboard.fail("lose-reply", { after: 5 });
  await until(() => desk.stage() === "awaiting-bootloader");
  expect(desk.state.firmwareUpdate.session?.backupBlob?.size).toBeGreaterThan(1000);
});

describe("the update's dialog", () => {
  test.each([
    ["the latest", "3.22.13", true, /already reports the latest/],
    ["a newer", "3.30.00", true, /newer than this bundled release/],
    ["an old", OLD, false, /doesn't include the firmware/],
  ])("doesn't offer anything for %s version (%s; images: %s)", async (_case, version, images, reason) => {
    const desk = await openFirmwareDesk({ images });
    await desk.connect(OV75, { firmware: version });
    expect(await passing(desk.firmware.openFirmwareUpdateDialog())).toBe(false);
    expect(desk.dom.firmwareUpdateDetail.textContent).toMatch(reason);
  });

  test.each([
    [false, "confirm"],
    [true, "availability-error"],
  ])("opens a keyboard's closed device first (it is refused: %s)", async (refused, phase) => {
    const desk = await openFirmwareDesk();
    const keyboard = await desk.connect(OV75, { firmware: OLD });
    await passing(desk.page.live.stopLiveTriggerTest());
    // Closes the device directly, without going through the page's connection code, while the
    // keyboard stays plugged in. The dialog then has to open it again by itself.
    await desk.state.manager?.hidDevice?.close();
    if (refused) keyboard.fail("refuse-open");
    await passing(desk.firmware.openFirmwareUpdateDialog());
    expect(desk.phase()).toBe(phase);
  });
});

test("while a keyboard runs normally, only its own model can be recovered", async () => {
  const { firmware, dom, connect, press, phase } = await openFirmwareDesk();
  await connect(PLASTIC);
  firmware.openFirmwareRecoveryDialog();
  expect(dom.firmwareRecoveryModel).toMatchObject({ value: "vo61he-pl", disabled: true });
  // Setting the value by script works even on a disabled select, so this gets past the control.
  // The preparation has to refuse by itself, and it names the connected model.
  dom.firmwareRecoveryModel.value = "ov75he";
  dom.firmwareModelConfirmationToggle.click();
  await press();
  await until(() => phase() === "error");
  expect(dom.firmwareUpdateDetail.textContent).toBe("Recovery is locked to the connected RI61 VO-ZE.");
});

describe("a keyboard that is in its bootloader", () => {
  // Plugs in a PLASTIC board that is in its bootloader and tries to connect it. connectDevice
  // gives false, as this isn't a keyboard running normally. With images, the phase is then
  // recovery-select; without them, it stays empty.
  const chosen = async (images: boolean) => {
    const desk = await openFirmwareDesk({ images });
    const keyboard = await passing(desk.bench.plug(PLASTIC, { firmware: "bootloader" }));
    desk.bench.choose(PLASTIC);
    expect(await passing(desk.page.connection.connectDevice())).toBe(false);
    return { ...desk, keyboard };
  };

  test("gets the firmware for the model that the user chooses", async () => {
    const { dom, bench, press, phase, keyboard } = await chosen(true);
    expect(phase()).toBe("recovery-select");
    dom.firmwareRecoveryModel.value = "vo61he-pl";
    // A value set by script fires no change event, so the page's change handlers wouldn't run
    // without this.
    dom.firmwareRecoveryModel.dispatchEvent(new Event("change"));
    dom.firmwareModelConfirmationToggle.click();
    await press();
    // The browser hasn't seen the keyboard running normally yet.
    await until(() => phase() === "awaiting-app");
    bench.choose(PLASTIC);
    await press();
    await until(() => phase() === "done");
    expect(memoryOf(keyboard)).toMatchObject({ model: "DT61USQMHMHEARGB", version: "3.22.04" });
    expect(keyboard.violations()).toEqual([]);
  });

  test("can be chosen while another one runs, unless Studio uses that", async () => {
    const { bench, dom, page, firmware, press, phase } = await openFirmwareDesk();
    const keyboard = await passing(bench.plug(OV75, { firmware: "bootloader" }));
    firmware.openFirmwareRecoveryDialog();
    const used = await passing(bench.plug(OV75, { granted: true }));
    await until(() => page.core.hasDevice() && page.readIn.readSettings().complete);
    dom.firmwareRecoveryModel.value = "ov75he";
    dom.firmwareRecoveryModel.dispatchEvent(new Event("change"));
    dom.firmwareModelConfirmationToggle.click();
    await press();
    await until(() => phase() === "awaiting-bootloader");
    await press();
    // The first choice is held up while Studio uses the running keyboard, and the packet line
    // tells the user to unplug it.
    await until(() => dom.firmwareUpdatePacket.textContent?.includes("Otherwise, unplug it"));
    used.unplug();
    await until(() => !page.core.hasDevice());
    // Now a keyboard of a different model is plugged in, and the next choice still leads to
    // flashing.
    await passing(bench.plug(ALUMINIUM, { granted: true }));
    bench.choose(keyboard);
    await press();
    await until(() => phase() === "flashing");
  });

  test("can have any model again after another keyboard was unplugged", async () => {
    const { bench, dom, phase } = await chosen(true);
    const { firmwareRecoveryModel: model, firmwareUpdateDetail: detail } = dom;
    await until(() => model.value === "vo61he-pl");
    dom.firmwareModelConfirmationToggle.click();
    const other = await passing(bench.plug(OV75, { granted: true }));
    await until(() => model.disabled);
    // The confirmation is cleared when the model changes, as a tick given for vo61he-pl must not
    // count for ov75he.
    expect([model.value, dom.firmwareModelConfirmationToggle.checked]).toEqual(["ov75he", false]);
    expect(detail.textContent).toContain("unplug this one first");
    other.unplug();
    await until(() => model.value === "vo61he-pl");
    expect([phase(), model.disabled]).toEqual(["recovery-select", false]);
    expect(detail.textContent).toContain("Select the model printed on the keyboard");
  });

  test("and doesn't start with another model's image stops getting it", async () => {
    const { dom, firmware, press, phase, keyboard } = await chosen(true);
    await until(() => dom.firmwareRecoveryModel.value === "vo61he-pl");
    dom.firmwareRecoveryModel.value = "ov75he";
    dom.firmwareRecoveryModel.dispatchEvent(new Event("change"));
    dom.firmwareModelConfirmationToggle.click();
    // The bootloader names another model than the chosen one, so the page asks first. Only a yes
    // lets this test get as far as sending the image that doesn't fit.
    const ask = vi.spyOn(window, "confirm").mockReturnValue(true);
    await press();
    await until(() => phase() === "error");
    // Gives further automatic attempts 30 seconds of fake time to show up before the checks.
    await vi.advanceTimersByTimeAsync(30_000);
    expect(ask.mock.calls).toEqual([
      ["This keyboard identifies itself as RI61 VO-ZE. Install the firmware for RI75 RO anyway?"],
    ]);
    expect(dom.firmwareUpdateDetail.textContent).toMatch(/doesn't start with this firmware/);
    expect(dom.firmwareUpdatePrimaryButton.textContent).toBe("Choose recovery model");
    expect(dom.firmwareUpdateRecoveryButton.hidden).toBe(true);
    // The button of a dialog that was closed and opened again doesn't send it either.
    firmware.setFirmwareRuntime({ phase: "awaiting-bootloader" });
    await press();
    await until(() => phase() === "error");
    // Two entries in total, although the button was pressed again after the phase was set back. A
    // third one would mean that this press had sent the image once more.
    expect(keyboard.violations()).toEqual(Array(2).fill("An image that doesn't start on this keyboard"));
  });

  test.each([
    ["Win32", /can't open it\. Close other keyboard software/, "Reconnect bootloader"],
    ["Linux x86_64", /^Linux doesn't let Studio use this keyboard yet/, "One-time USB setup"],
  ])("and can't be opened on %s is reported, and updated later", async (platform, reason, button) => {
    // The platform is replaced in navigator.platform and in userAgentData, and the user agent is
    // emptied, so that the system running the test has no say in the result.
    vi.spyOn(navigator, "platform", "get").mockReturnValue(platform);
    vi.spyOn(navigator, "userAgent", "get").mockReturnValue("");
    vi.spyOn(navigator as Navigator & { userAgentData: object }, "userAgentData", "get").mockReturnValue({
      platform,
    });
    const { bench, dom, firmware, press, phase } = await openFirmwareDesk();
    await passing(bench.plug(PLASTIC, { firmware: "bootloader", granted: true }));
    const [device] = (await navigator.hid.getDevices()) as [HIDDevice];
    const refused = new DOMException("Failed to open the device.", "NotAllowedError");
    const open = vi.spyOn(device, "open").mockRejectedValue(refused);
    firmware.openFirmwareRecoveryDialog();
    dom.firmwareRecoveryModel.value = "vo61he-pl";
    dom.firmwareRecoveryModel.dispatchEvent(new Event("change"));
    dom.firmwareModelConfirmationToggle.click();
    await press();
    await until(() => phase() === "error");
    expect(dom.firmwareUpdateDetail.textContent).toMatch(reason);
    expect(dom.firmwareUpdatePrimaryButton.textContent).toBe(button);
    open.mockRestore();
    // There is no press after open works again: the update has to carry on by itself.
    await until(() => phase() === "flashing");
  });

  test("isn't touched if Studio has no images", async () => {
    const { phase, status } = await chosen(false);
    expect(phase()).toBe("");
    expect(status()).toMatch(/is in recovery mode\. Unplug the keyboard/);
  });

  test("but isn't the prepared one gets no image", async () => {
    const desk = await openFirmwareDesk();
    const keyboard = await desk.connect(OV75, { firmware: OLD });
    desk.dom.firmwareUpdateButton.click();
    await until(() => desk.phase() === "confirm");
    await desk.press();
    await until(() => desk.stage() === "awaiting-bootloader");
    keyboard.unplug();
    const other = await passing(desk.bench.plug(PLASTIC, { firmware: "bootloader" }));
    desk.bench.choose(PLASTIC);
    await desk.press();
    await until(() => desk.phase() === "error");
    expect(desk.dom.firmwareUpdateDetail.textContent).toMatch(/Bootloader identity changed/);
    // A single exchange was enough to see that this is another keyboard, and nothing more was sent
    // to it.
    expect(other.exchanges).toBe(1);
    // A refused keyboard isn't asked again, and the user can choose the right one.
    const ask = vi.spyOn(navigator.hid, "requestDevice").mockResolvedValue([]);
    await desk.press();
    await until(() => desk.phase() === "awaiting-bootloader");
    expect([ask.mock.calls.length, other.exchanges]).toEqual([1, 1]);
  });
});
