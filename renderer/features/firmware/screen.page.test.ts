/*
 * Drives the firmware screen through the page against simulated keyboards, and checks when an
 * update is offered, withheld or confirmed. Each test opens its own desk, plugs a board in and
 * compares DOM elements with the shared state. The clock is replaced, so waits on the page go
 * through `passing` and `until`.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { passing, until } from "../../studio/test/time";
import { ALUMINIUM, OLD, OV75, openFirmwareDesk, PLASTIC } from "./test/firmware-desk";

/**
 * Same text as the ALUMINIUM model key, but passed here as the name of the running firmware. A
 * board that runs it is taken for the PLASTIC layout unless the user names its model.
 */
const PLASTIC_PROGRAM = "DT61USQMHMHEARGB";

beforeEach(() => void vi.useFakeTimers());
// Restoring the mocks also removes the `fetch` spy that openFirmwareDesk installs, so the next
// desk doesn't wrap the one before.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test("an update is offered until the user dismisses it, and the notice leads to its card", async () => {
  const { dom, page, state, connect } = await openFirmwareDesk();
  const keyboard = await connect(OV75, { firmware: OLD });
  const notice = dom.firmwareAvailableNotice;
  // Both must hold, because the notice can be laid out without carrying the class that shows it.
  const isOffered = () => notice.checkVisibility() && notice.classList.contains("is-visible");
  const mark = () => page.rail.button("performance")?.classList.contains("has-firmware-update");
  expect([isOffered(), mark()]).toEqual([true, true]);
  expect(notice.textContent).toContain("RI75 RO firmware 3.22.13 is available");

  page.navigation.setTab("gamepad");
  expect([dom.gamepadFirmwareGate.hidden, dom.gamepadPowerToggle.disabled]).toEqual([false, true]);
  dom.gamepadFirmwareUpdateButton.click();
  await until(() => document.activeElement === dom.firmwareUpdateButton);
  expect(state.activeTab).toBe("performance");
  // A status refresh must not bring the notice back after the user has gone to the card. The mark
  // on the rail stays, because the old firmware is still running.
  page.gate.updateConnectionStatus();
  expect([isOffered(), mark()]).toEqual([false, true]);

  keyboard.unplug();
  await until(() => !state.connected);
  await connect(OV75, { firmware: OLD });
  expect([isOffered(), mark()]).toEqual([false, true]);
});

test("without an image nothing is offered and nothing is locked", async () => {
  const { dom, firmware, phase, connect } = await openFirmwareDesk({ images: false });
  // With images this pairing is offered a correction, so "Update withheld" can only come from the
  // missing image.
  await connect(ALUMINIUM, { firmware: PLASTIC_PROGRAM });
  expect(dom.firmwareUpdateStatus.textContent).toBe("Update withheld");
  expect([dom.firmwareAvailableNotice.hidden, dom.gamepadFirmwareGate.hidden]).toEqual([true, true]);
  // Calls the dialog directly, past the buttons, to show that this way doesn't reach the
  // confirmation either.
  await firmware.openFirmwareUpdateDialog();
  expect(phase()).not.toBe("confirm");
});

test("firmware is only corrected if the user has named the model, and confirms it each time", async () => {
  const { bench, dom, page, state, phase, connect } = await openFirmwareDesk();
  const status = () => dom.firmwareUpdateStatus.textContent;
  // Plugged in without the desk's `connect`, which would pass the model key and so name the model.
  const unnamed = await passing(bench.plug(ALUMINIUM, { firmware: PLASTIC_PROGRAM }));
  bench.choose(ALUMINIUM);
  await passing(page.connection.connectDevice());
  // The keyboard counts as the board whose firmware it runs.
  expect([state.layoutName, status()]).toEqual([PLASTIC, "Up to date"]);
  unnamed.unplug();
  await until(() => !state.connected);

  await connect(ALUMINIUM, { firmware: PLASTIC_PROGRAM });
  expect(status()).toBe("RE61 ZU-RU firmware correction");
  const { firmwareModelConfirmationToggle: toggle, firmwareUpdatePrimaryButton: primary } = dom;
  // The second round shows that closing the dialog drops the tick.
  for (let time = 0; time < 2; time += 1) {
    // `click()` doesn't move the focus, so it is set by hand for the check that closing gives it
    // back.
    dom.firmwareUpdateButton.focus();
    dom.firmwareUpdateButton.click();
    await until(() => phase() === "confirm");
    expect([toggle.checked, primary.disabled]).toEqual([false, true]);
    toggle.click();
    expect(primary.disabled).toBe(false);
    dom.firmwareUpdateCloseButton.click();
    expect([dom.firmwareUpdateOverlay.hidden, document.activeElement]).toEqual([
      true,
      dom.firmwareUpdateButton,
    ]);
  }

  // If it fails before anything was written, the dialog returns to the question.
  vi.mocked(fetch).mockRejectedValueOnce(new Error("offline"));
  dom.firmwareUpdateButton.click();
  await until(() => phase() === "confirm");
  toggle.click();
  primary.click();
  await until(() => phase() === "error");
  // The main button now leads back to the question. The tick given before the failure doesn't
  // count any more, so the button is locked again.
  primary.click();
  await until(() => phase() === "confirm");
  expect(primary.disabled).toBe(true);
});

test("a keyboard that doesn't report its firmware is still connected, and identified by its device data", async () => {
  const { bench, dom, page, state, status } = await openFirmwareDesk();
  const keyboard = await passing(bench.plug(OV75, { firmware: OLD }));
  // The first report of a connection only opens the interface.
  keyboard.fail("lose-reply", { after: 1, times: 1 });
  bench.choose(OV75);
  expect(await passing(page.connection.connectDevice())).toBe(true);
  // The lost reply leaves no protocol identity. The version on the card has to come from
  // elsewhere, and it is enough to offer the update.
  expect([state.firmwareProtocolIdentity, status()]).toEqual([null, "Keyboard connected"]);
  expect([dom.firmwareUpdateCurrent.textContent, dom.firmwareUpdateStatus.textContent]).toEqual([
    OLD,
    "Update available",
  ]);
});
