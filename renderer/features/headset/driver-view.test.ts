/*
 * Checks the status, button label and help text that `driverView` gives for combinations of panel
 * state and facts. Each row changes a fresh equalizer state, so a row names just the fields that
 * matter to it.
 */
import { expect, test } from "vitest";
import { driverView } from "./driver-view";
import { createHeadsetState } from "./state";

const DESKTOP = { hasEqualizer: true, hasInstaller: true, isConnected: true };
/**
 * Differs from `DESKTOP` in one fact, so paired rows show what the connection decides.
 * "endpoint-missing" offers "Repair driver" with the dongle and "Check again" without it.
 */
const AWAY = { ...DESKTOP, isConnected: false };
const BROWSER = { hasEqualizer: false, hasInstaller: false, isConnected: true };

// Columns: panel changes, facts, status, button, help. Rows with several fields set check
// precedence: `installing` wins over `busy`, and `awaitingActivation` turns "Install driver" into
// "Check again".
test.each([
  [{ busy: true }, DESKTOP, "Checking…", "", /unavailable for this endpoint/],
  [{}, BROWSER, "Windows app only", "", /Open this page in the Orvanta Studio Windows app/],
  [{ reason: "driver-required" }, DESKTOP, "Not installed", "Install driver", /one security prompt/],
  [{ reason: "driver-required" }, AWAY, "Not installed", "", /one security prompt/],
  [{ reason: "driver-read-only" }, DESKTOP, "EQ access unavailable", "Repair driver", /not allowing EQ/],
  [{ reason: "driver-read-only" }, AWAY, "EQ access unavailable", "", /not allowing EQ/],
  [{ reason: "endpoint-missing" }, DESKTOP, "Audio device missing", "Repair driver", /no OV Corda playback/],
  [{ reason: "endpoint-missing" }, AWAY, "Audio device missing", "Check again", /no OV Corda playback/],
  [{ reason: "endpoint-unplugged" }, DESKTOP, "USB dongle disconnected", "Check again", /as disconnected/],
  [{ reason: "unsupported-architecture" }, DESKTOP, "Unsupported processor", "", /requires x64/],
  [{ reason: "windows-update-required" }, DESKTOP, "Windows update required", "", /version 1809/],
  [{ reason: "windows-required" }, DESKTOP, "Unavailable", "", /unavailable for this endpoint/],
  [{ error: "No answer." }, DESKTOP, "Unavailable", "", /^No answer\.$/],
  [{ installing: true, busy: true }, DESKTOP, "Installing…", "Installing…", /Approve the verified/],
  [
    { installStatus: "Activating…", awaitingActivation: true, reason: "driver-required" },
    DESKTOP,
    "Activating…",
    "Check again",
    /Unplug the OV Corda USB dongle/,
  ],
  [
    { installStatus: "Restart Windows", restartRequired: true, reason: "driver-required" },
    DESKTOP,
    "Restart Windows",
    "Install driver",
    /^Restart Windows, reopen Studio/,
  ],
])("%o: %o", (panel, facts, status, button, help) => {
  // The row comes last in the spread, so it overrides the defaults. Help is matched by pattern,
  // while status and button must be exact.
  const view = driverView({ ...createHeadsetState().equalizer, ...panel }, facts);
  expect(view).toEqual({ status, button, help: expect.stringMatching(help) });
});
