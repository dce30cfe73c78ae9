/*
 * Runs firmware updates from the confirmation through the restart into the bootloader and the
 * transfer, and interrupts them at chosen points. Most tests share two steps in a fixed order:
 * beginUpdate confirms the dialog and starts the update, then chooseBootloader picks the keyboard
 * once it has come back under its other USB identity. Faults come from unplugging or from
 * `keyboard.fail`. The phase is what the dialog shows at the moment, while the stage belongs to
 * the session and tells where an update can resume.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { DeviceHandle } from "../../../simulator/handle";
import { pressAdvanced } from "../../he-workspace/advanced/test/press-advanced";
import { passing, until } from "../../studio/test/time";
import { ALUMINIUM, memoryOf, OLD, OV75, openFirmwareDesk, PLASTIC } from "./test/firmware-desk";

/** Model name that looks like the aluminium board's model key. */
const PLASTIC_FIRMWARE = "DT61USQMHMHEARGB";

type Desk = Awaited<ReturnType<typeof openFirmwareDesk>>;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** Runs an update up to the keyboard's restart, which the user starts. */
async function beginUpdate({ dom, phase, press }: Desk): Promise<void> {
  dom.firmwareUpdateButton.click();
  await until(() => phase() === "confirm");
  // When the confirmation is shown, the main button stays disabled until it is ticked, and `press`
  // would wait in vain.
  if (!dom.firmwareModelConfirmation.hidden) dom.firmwareModelConfirmationToggle.click();
  await press();
}

/** Chooses the bootloader, because the browser asks for permission for each USB identity. */
async function chooseBootloader({ bench, press }: Desk, modelKey: string): Promise<void> {
  // Until the restarted keyboard shows this product ID there is no bootloader to choose.
  await until(() => bench.devices().some(({ firmware }) => firmware.faces()[0]?.productId === 0x2f00));
  await vi.advanceTimersByTimeAsync(1500);
  bench.choose(modelKey);
  await press();
}

test("an aluminum board with the plastic one's firmware gets its own, even if the cable is pulled", async () => {
  const desk = await openFirmwareDesk();
  const { state, dom, page, bench, phase, stage } = desk;
  const keyboard = await desk.connect(ALUMINIUM, { firmware: PLASTIC_FIRMWARE });
  page.keymap.refreshKeySelects();
  const advanced = pressAdvanced(desk);
  // The two firmwares have these keys in different places.
  const bound = {
    ControlRight: advanced.applyMacro,
    ContextMenu: () => advanced.applyAdvancedKey("MT"),
  };
  for (const [code, apply] of Object.entries(bound)) {
    // The action applies to the selected key, so the selection has to come first.
    page.selection.setGestureSelection([desk.indexOf(code)]);
    expect(await passing(apply())).toBe(true);
  }
  // A second board that the page already has permission for, of the very model that the first
  // one's firmware claims to be. The update must leave it alone, which the count of exchanges at
  // the end confirms.
  const bystander = await passing(bench.plug(PLASTIC, { granted: true }));
  dom.firmwareUpdateButton.click();
  await until(() => phase() === "confirm");
  expect(dom.firmwareUpdatePrimaryButton.disabled).toBe(true);
  expect([dom.firmwareOnBoardNote.hidden, dom.firmwareLossNote.hidden]).toEqual([false, true]);
  dom.firmwareModelConfirmationToggle.click();
  await desk.press();
  await until(() => stage() === "awaiting-bootloader");
  // The session must hold the backup and the settings before the bootloader takes over. The
  // snapshot carries the model that the user named, not the layout that the old firmware suggests.
  const { backupBlob, localProfileSnapshot } = state.firmwareUpdate.session ?? {};
  expect(backupBlob?.size).toBeGreaterThan(1000);
  expect(localProfileSnapshot?.layout).toBe(ALUMINIUM);

  await vi.advanceTimersByTimeAsync(5000);
  await chooseBootloader(desk, ALUMINIUM);
  // Progress above 1 percent means that packets are already being sent, so the cable is pulled in
  // the middle of the transfer.
  await until(() => state.firmwareUpdate.progress > 1);
  keyboard.unplug();
  await until(() => phase() === "error");
  expect(dom.firmwareUpdateDetail.textContent).toMatch(/was lost .* Plug the keyboard in again/);
  // This stage still expects the bootloader, since the keyboard doesn't have the whole image yet.
  expect(stage()).toBe("transfer-error");

  // Nothing is pressed after this replug. The session alone has to carry the update through to the
  // end.
  const again = await passing(bench.plug(ALUMINIUM, { firmware: PLASTIC_FIRMWARE }));
  await until(() => phase() === "done");
  const { model, keys } = memoryOf(again);
  expect(model).toBe("VO61USQMJDLHEARGB");
  // The results follow the order of `bound`: ControlRight with the macro, then ContextMenu with
  // the advanced key. Keys are looked up by code in the new firmware's memory, so this fails if
  // the bindings stayed at their old positions.
  expect(Object.keys(bound).map((code) => keys[code]?.base.join())).toEqual(["16,0,1,3", "23,0,0,0"]);
  // The replug created a new handle, so both have to be checked.
  expect([...keyboard.violations(), ...again.violations()]).toEqual([]);
  expect(bystander.exchanges).toBe(0);
});

test("the user can name the model of a 61-size board, and doesn't have to again after pulling the cable", async () => {
  const desk = await openFirmwareDesk();
  const { state, dom, bench, phase, page } = desk;
  const firmware = PLASTIC_FIRMWARE;
  // Permission is already granted and no model is chosen, so the page connects by itself and goes
  // by the firmware's name.
  await passing(bench.plug(ALUMINIUM, { firmware, granted: true }));
  await until(() => state.layoutName === PLASTIC && !dom.firmwareBoardButton.hidden);
  // Taken for the plastic board, the keyboard has nothing to install. The other button is the way
  // to contradict that.
  expect([dom.firmwareUpdateButton.disabled, dom.firmwareBoardButton.textContent]).toEqual([
    true,
    "Not a VO61HE-PL?",
  ]);
  vi.spyOn(window, "confirm").mockReturnValue(true);
  dom.firmwareBoardButton.click();
  await until(() => dom.firmwareUpdateButton.textContent === "Install RE61 ZU-RU 3.22.03");

  await beginUpdate(desk);
  await until(() => phase() === "preparing");
  // Pulls the cable while the update is still preparing, before the restart into the bootloader.
  for (const device of bench.devices()) device.unplug();
  await until(() => phase() === "error");
  await passing(bench.plug(ALUMINIUM, { firmware, granted: true }));
  // Waits until the replugged board is connected and completely read, so that the retry doesn't
  // meet a connection that is still being made.
  await until(
    () =>
      page.core.hasDevice() &&
      page.readIn.readSettings().complete &&
      page.connection.keyboardConnectionsInFlight() === 0,
  );
  // The page goes by the firmware's name again, yet the dialog below keeps the model that the user
  // named before.
  expect(state.layoutName).toBe(PLASTIC);
  await desk.press();
  await until(() => phase() === "confirm");
  expect(dom.firmwareUpdateTitle.textContent).toBe("RE61 ZU-RU 3.22.03");
});

test("if the keyboard refuses a packet, the dialog says how to continue", async () => {
  const desk = await openFirmwareDesk();
  const { state, dom, phase, press } = desk;
  const keyboard = await desk.connect(OV75, { firmware: OLD });
  await beginUpdate(desk);
  await until(() => phase() === "awaiting-bootloader");
  await chooseBootloader(desk, OV75);
  await until(() => state.firmwareUpdate.progress > 1);
  // Set only once packets are flowing, so the refusal hits the transfer and not the steps before
  // it.
  keyboard.fail("refuse-update");
  await until(() => phase() === "error");
  expect(dom.firmwareUpdateDetail.textContent).toMatch(/ACK 1\. .* Press Reconnect bootloader/);
  // The button now reconnects the bootloader. It was chosen before, so no second choice is needed
  // to get back to flashing.
  await press();
  await until(() => phase() === "flashing");
});

describe("a restart into the bootloader", () => {
  const restarting = async (fault: Parameters<DeviceHandle["fail"]>) => {
    const desk = await openFirmwareDesk();
    const keyboard = await desk.connect(OV75, { firmware: OLD });
    await beginUpdate(desk);
    // The fault is set only when the restart begins, so that the exchanges of connecting and
    // preparing don't use it up.
    await until(() => desk.phase() === "switching");
    keyboard.fail(...fault);
    // Waits for either outcome, so that a test of the wrong one fails at its own check and not by
    // a timeout here.
    await until(() => desk.stage() === "awaiting-bootloader" || desk.phase() === "bootloader-entry-error");
    return { ...desk, keyboard };
  };

  // Two lost replies are still tolerated, while the table of failures below loses three. `after:
  // 3` lets the handshake pass and hits the restart request itself.
  test.each<[string, ...Parameters<DeviceHandle["fail"]>]>([
    ["after a handshake without an answer", "lose-reply", { times: 2 }],
    ["whose own answer is lost", "lose-reply", { after: 3 }],
  ])("%s succeeds", async (_case, ...fault) => {
    const { phase, dom } = await restarting(fault);
    expect(phase()).toBe("awaiting-bootloader");
    expect(dom.firmwareUpdatePrimaryButton.textContent).toBe("Choose unknown device");
    await until(() => dom.firmwareUpdatePacket.textContent?.startsWith("Approve the bootloader"));
  });

  test.each<[string, RegExp, ...Parameters<DeviceHandle["fail"]>]>([
    ["that never answers", /stopped answering/, "lose-reply", { times: 3 }],
    ["that can't be asked for it", /still connected in normal mode/, "refuse-write", { after: 3 }],
    ["that only says it restarts", /did not start and no firmware was written/, "ignore-write", { after: 3 }],
  ])("of a keyboard %s can be tried again, with its present settings", async (_case, advice, ...fault) => {
    const { state, page, phase, stage, press, dom } = await restarting(fault);
    // The session falls back to "prepared", from which the restart can be asked for again.
    expect([phase(), stage()]).toEqual(["bootloader-entry-error", "prepared"]);
    expect(dom.firmwareUpdateDetail.textContent).toMatch(advice);
    // Changes a setting between the two attempts. The retry has to take a new snapshot, or the
    // update would later restore the outdated value.
    state.winLock = { ...state.winLock, lockAltF4: true };
    await press();
    await until(() => stage() === "awaiting-bootloader");
    expect(state.firmwareUpdate.session?.localProfileSnapshot?.winLock).toMatchObject({ lockAltF4: true });
    expect(page.core.hasDevice()).toBe(false);
  });

  test("keeps the saved settings if the keyboard wasn't fully read since", async () => {
    const { state, page, stage, press } = await restarting(["ignore-write", { after: 3 }]);
    const saved = state.firmwareUpdate.session?.localProfileSnapshot;
    // From here on the page can't vouch for its settings, so the change below must not replace the
    // complete snapshot taken earlier.
    page.readIn.forgetReadSettings();
    state.winLock = { ...state.winLock, lockAltF4: true };
    await press();
    await until(() => stage() === "awaiting-bootloader");
    expect(state.firmwareUpdate.session?.localProfileSnapshot).toEqual(saved);
  });

  test("ends the update if the user discards it at once", async () => {
    const desk = await openFirmwareDesk();
    await desk.connect(OV75, { firmware: OLD });
    const { dom, firmware, phase, stage } = desk;
    const { firmwareUpdateDiscardButton: button } = dom;
    const ask = vi.spyOn(window, "confirm").mockReturnValue(true);
    // Clicks the discard button as soon as its `hidden` attribute is removed, which is the
    // earliest moment a user could.
    const watch = new MutationObserver(() => void (button.hidden || button.click()));
    watch.observe(button, { attributeFilter: ["hidden"] });
    await beginUpdate(desk);
    await until(() => ask.mock.calls.length > 0 && !stage());
    // Gives steps that were already under way time to finish. None of them may store the session
    // again or bring the dialog's phase back.
    await vi.advanceTimersByTimeAsync(5000);
    expect([phase(), await passing(firmware.storedFirmwareSession())]).toEqual(["", null]);
  });

  test("that failed can be discarded by closing the dialog", async () => {
    const { page, dom, firmware, stage } = await restarting(["ignore-write", { after: 3 }]);
    // An unfinished session blocks switching to another keyboard, even though its restart failed.
    expect(page.connection.keyboardSwitchBlockedReason()).toBe("Finish the firmware update first.");
    // After a failed restart, closing is enough to drop the session. That lifts the block, and the
    // card offers the update again.
    dom.firmwareUpdateCloseButton.click();
    await until(() => !stage());
    expect(await passing(firmware.savedFirmwareSession())).toBeNull();
    expect(page.connection.keyboardSwitchBlockedReason()).toBe("");
    expect(dom.firmwareUpdateButton.textContent).toMatch(/^Update/);
  });
});
