/*
 * Covers what becomes of a saved firmware update when the page starts again. openReloaded runs an
 * update until it waits for the bootloader, stores its session with the wanted changes and then
 * empties the page's own state, so storage is the only link to what went before. From there a test
 * calls resume, or plugs in a keyboard or uses the dialog, and compares the phase, the layout and
 * the stored session. Timers are fake, so anything that waits has to go through until or passing.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { FirmwareSession } from "../../core/state/firmware";
import type { FirmwareManifest } from "../../devices/he-keyboard/firmware-manifest";
import { passing, until } from "../../studio/test/time";
import { ALUMINIUM, OLD, OV75, openFirmwareDesk } from "./test/firmware-desk";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  // The spies on window.confirm and on the database's delete change shared objects, so without
  // this the next test would still get them.
  vi.restoreAllMocks();
});

/**
 * Session fields given here replace those of the prepared update. damage changes the image in
 * place.
 */
interface Saved extends Partial<FirmwareSession> {
  damage?(image: Uint8Array): void;
}

/** Opens a page that was reloaded after an update was prepared. */
async function openReloaded({ damage = (_image: Uint8Array) => {}, ...saved }: Saved = {}) {
  const desk = await openFirmwareDesk();
  const { state, dom, firmware, phase, stage } = desk;
  const keyboard = await desk.connect(OV75, { firmware: OLD });
  dom.firmwareUpdateButton.click();
  await until(() => phase() === "confirm");
  await desk.press();
  await until(() => stage() === "awaiting-bootloader");
  keyboard.unplug();
  const { session } = state.firmwareUpdate;
  if (!session) throw new Error("Nothing was prepared.");
  // Has to happen before the session is stored below, so that the damaged bytes are what gets read
  // back.
  damage(new Uint8Array(session.firmwareBytes));
  await passing(firmware.persistFirmwareSession({ ...session, ...saved }));
  // It hasn't been restarted yet.
  if (saved.stage === "prepared") await passing(desk.bench.plug(OV75, { firmware: OLD, granted: true }));
  // A real reload would end the old page's timers. Here the search for the bootloader would go on.
  firmware.clearFirmwareReconnectTimer();
  Object.assign(state.firmwareUpdate, { session: null, phase: "", mode: "" });
  // Differs from the session's layout, so a test can see that resuming switches back to OV75.
  await passing(desk.page.readIn.setLayout(ALUMINIUM));
  return { ...desk, resume: () => passing(firmware.restorePendingFirmwareSession()) };
}

test("an interrupted update shows its keyboard's model, and how it continues", async () => {
  const { resume, phase, state, dom } = await openReloaded();
  expect([await resume(), phase(), state.layoutName]).toEqual([true, "awaiting-bootloader", OV75]);
  expect(dom.firmwareUpdateOverlay.hidden).toBe(false);
});

test("an interrupted update continues even if the list of images can't be loaded", async () => {
  const { resume, phase, firmware } = await openReloaded();
  (firmware as unknown as FirmwareManifest).includeImages(null);
  expect([await resume(), phase()]).toEqual([true, "awaiting-bootloader"]);
});

// The stage is "prepared" and the keyboard is plugged in, so resume picks "bootloader-entry-error"
// instead of waiting for a bootloader that can't appear yet.
test("after a reload just before the restart, the dialog offers the restart, which works at once", async () => {
  const { resume, phase, stage, press, dom } = await openReloaded({ stage: "prepared" });
  await resume();
  expect([phase(), dom.firmwareUpdatePrimaryButton.textContent]).toEqual([
    "bootloader-entry-error",
    "Restart keyboard",
  ]);
  await press();
  // Accepts either outcome, so a failed restart ends the wait and shows in the phase below.
  await until(() => stage() === "awaiting-bootloader" || phase() === "bootloader-entry-error");
  expect(phase()).toBe("awaiting-bootloader");
});

test("a damaged image is never sent, and its keyboard can be recovered without losing its macros", async () => {
  const { resume, phase, state, dom, logged } = await openReloaded({
    // Ten changed bytes, 1000 to 1009, are enough for verification to refuse the image. The
    // keyboard is unplugged, so the stored session is kept and the recovery dialog opens.
    damage: (image) => void image.fill(0, 1000, 1010),
  });
  expect([await resume(), phase(), state.firmwareUpdate.session]).toEqual([false, "recovery-select", null]);
  expect(logged("Firmware recovery session failed")).toMatch(
    /firmware file for RI75 RO is damaged or outdated/,
  );
  const { firmwareRecoveryModel: model, firmwareUpdateDetail: detail } = dom;
  // The stored session belongs to the OV75, so only the other model gets the warning. That one
  // comes first, because the wait for the second then proves that the warning went away.
  for (const [id, isWarned] of [
    ["vo61he-pl", true],
    ["ov75he", false],
  ] as const) {
    model.value = id;
    model.dispatchEvent(new Event("change"));
    await until(() => detail.textContent?.includes("This erases the keyboard's macros") === isWarned);
  }
});

test("a saved update that wasn't resumed doesn't affect other keyboards", async () => {
  const { connect, phase, state, stage } = await openReloaded({ stage: "awaiting-app" });
  // With an empty phase and no running step, firmwareUpdateClaims can only be true for a
  // bootloader or a keyboard of the saved model, and this is neither.
  await connect(ALUMINIUM);
  expect([phase(), state.connected, state.layoutName, stage()]).toEqual([
    "",
    true,
    ALUMINIUM,
    "awaiting-app",
  ]);
});

test("during an unfinished update, the user can use another keyboard or discard the update", async () => {
  const { resume, phase, state, dom, page, bench, firmware } = await openReloaded();
  await resume();
  await passing(bench.plug(ALUMINIUM, { granted: true }));
  // While the dialog shows a phase, the update claims every device, so this keyboard has to wait.
  expect([state.connected, page.connection.keyboardSwitchBlockedReason()]).toEqual([
    false,
    "Finish the firmware update first.",
  ]);
  // Closing empties the phase but keeps the session, then lets the waiting keyboard connect.
  dom.firmwareUpdateCloseButton.click();
  await until(
    () => page.core.hasDevice() && state.layoutName === ALUMINIUM && page.readIn.readSettings().complete,
  );
  expect([phase(), page.connection.keyboardSwitchBlockedReason()]).toEqual(["", ""]);

  dom.firmwareUpdateButton.click();
  await until(() => phase() === "awaiting-bootloader");
  expect(page.core.hasDevice()).toBe(false);
  // The first click on Discard is declined and must leave the saved update alone. The second is
  // accepted.
  const ask = vi.spyOn(window, "confirm").mockReturnValueOnce(false).mockReturnValueOnce(true);
  dom.firmwareUpdateDiscardButton.click();
  expect(await passing(firmware.savedFirmwareSession())).not.toBeNull();
  dom.firmwareUpdateDiscardButton.click();
  await until(() => page.core.hasDevice());
  expect([phase(), await passing(firmware.savedFirmwareSession())]).toEqual(["", null]);
  expect(ask.mock.lastCall?.[0]).toMatch(/plug it in again, and it works as before\.$/);
});

test("an update that can't be discarded stays, and the dialog says why", async () => {
  const { resume, state, dom } = await openReloaded();
  await resume();
  vi.spyOn(window, "confirm").mockReturnValue(true);
  // clearFirmwareSession empties the store before it touches the page's session, so a failure here
  // must leave both as they were.
  vi.spyOn(IDBObjectStore.prototype, "delete").mockImplementation(() => {
    throw new Error("The disk is full.");
  });
  dom.firmwareUpdateDiscardButton.click();
  await until(() => state.firmwareUpdate.error !== "");
  expect(dom.firmwareUpdateDetail.textContent).toBe("The disk is full.");
  expect(state.firmwareUpdate.session).not.toBeNull();
});

test("an update whose image was replaced by a newer one is deleted if its keyboard runs normally", async () => {
  const { bench, firmware, phase, page } = await openReloaded({
    // Stands for a replaced image: either way, the stored bytes no longer pass verification.
    damage: (image) => void image.fill(0),
  });
  // Nothing calls resume here. The session may be deleted because its keyboard runs normally and
  // no bootloader is connected.
  await passing(bench.plug(OV75, { firmware: OLD, granted: true }));
  await until(() => page.core.hasDevice() && page.readIn.readSettings().complete);
  expect([phase(), await passing(firmware.storedFirmwareSession())]).toEqual(["", null]);
});

test("if an update is already saved, a recovery shows it instead of a new one", async () => {
  const { firmware, dom, phase, press, state } = await openReloaded();
  const before = await passing(firmware.storedFirmwareSession());
  firmware.openFirmwareRecoveryDialog();
  dom.firmwareRecoveryModel.value = "ov75he";
  dom.firmwareRecoveryModel.dispatchEvent(new Event("change"));
  dom.firmwareModelConfirmationToggle.click();
  await press();
  await until(() => phase() === "awaiting-bootloader");
  // Compares the whole session, since the model alone would also match a newly prepared one.
  expect(state.firmwareUpdate.session).toEqual(before);
});
