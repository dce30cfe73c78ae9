import type { CleanupController } from "../../studio/core/controllers";
import type { Studio } from "../../studio/core/page";
import {
  type CleanupModeController,
  type CleanupModeState,
  createCleanupModeController,
} from "./cleanup-mode";
import { cleanupHardwareAdapter } from "./hardware";
import { backupOfAnother } from "./holds-keys";
import type { CleanupIdentity } from "./recovery";
import { showCleanupMode } from "./view";

/** Afterwards the note makes room again; the log keeps what it said. */
const ERROR_SHOWN_MS = 8000;

const TOLD = {
  paused: [
    "Clean up mode on",
    "Base and Fn mappings are backed up, paused, and verified. Use the mouse toggle to resume.",
  ],
  resumed: ["Clean up mode off", "Keyboard mappings restored and verified."],
  recovered: ["Clean up recovery complete", "The saved Base and Fn mappings were restored and verified."],
} as const;

/** Clean up mode on the page: its switch, and the keyboard that it pauses. */
export function createCleanup(studio: Studio): CleanupController {
  const { state, page } = studio;
  let controller: CleanupModeController | null = null;
  let toggling: Promise<unknown> | null = null;
  /** Ends when the keyboard was read after its keys work again. */
  let settled: Promise<void> = Promise.resolve();

  function syncCleanupMode(): void {
    ensureCleanupModeController();
    showCleanupMode(studio);
  }

  function mirror({ active, busy, phase, message, recoveryPending, backupOf }: CleanupModeState): void {
    Object.assign(state, {
      cleanupModeActive: active,
      cleanupModeBusy: busy,
      cleanupModePhase: phase,
      cleanupModeMessage: message,
      cleanupModeRecoveryPending: recoveryPending,
      cleanupModeBackupOf: backupOf,
    });
    showCleanupMode(studio);
  }

  /** Made when it is first asked for, since it looks into the storage and shows what it finds. */
  function ensureCleanupModeController(): CleanupModeController {
    controller ??= createCleanupModeController({
      hardware: cleanupHardwareAdapter(studio),
      onChange: mirror,
    });
    return controller;
  }

  /** The keyboard is nobody else's until the run has ended. */
  function run(task: () => Promise<CleanupModeState>): Promise<CleanupModeState> {
    return page.core.hasDevice() ? page.keymap.inDeviceTurn(task) : task();
  }

  /** A connection that found the keys paused has ended there, before it read anything. */
  async function readKeyboard(): Promise<void> {
    const device = state.manager?.hidDevice;
    if (state.deviceInfo) await page.readIn.readDevice();
    else if (device && (await page.connection.disconnectCurrentKeyboard()))
      await page.connection.openApprovedDevice(device);
  }

  async function resume([title, detail]: readonly [string, string]): Promise<void> {
    await readKeyboard();
    // After the many lines of the read, where it is seen.
    page.core.log(title, detail);
    page.navigation.resumeHeldRoute();
  }

  /** There is room for one backup, and another keyboard needs it. */
  function offerToForget(mode: CleanupModeController, { layout }: CleanupIdentity): void {
    const name = page.identity.layoutDisplayName(layout);
    const question = `The keys of your ${name} are still paused, and Studio keeps their backup until it is connected again.\n\nForget the backup, to use Clean up mode on this keyboard? Your ${name} then gets its keys from its profile.`;
    if (!window.confirm(question)) return;
    const { recoveryPending, message } = mode.forget();
    if (recoveryPending) page.core.log("Clean up backup not removed", message);
    else page.core.log("Clean up backup forgotten", name);
  }

  async function toggle(): Promise<void> {
    // Paused keys must not be read as the keyboard's own.
    await settled.catch(() => {});
    const mode = ensureCleanupModeController();
    const before = mode.refresh();
    const another = backupOfAnother(state);
    if (another) return offerToForget(mode, another);
    const after = await run(mode.toggle);
    if (after.phase === "error" || after.phase === "recovery") {
      page.core.log("Clean up mode needs attention", after.message);
      setTimeout(mode.dismissError, ERROR_SHOWN_MS);
    } else if (after.active) {
      page.core.log(...TOLD.paused);
    } else if (before.active || before.recoveryPending) {
      settled = resume(before.active ? TOLD.resumed : TOLD.recovered);
      return;
    }
    if (!after.active) page.navigation.resumeHeldRoute();
  }

  return {
    syncCleanupMode,

    /** A second click while the first one still waits for its turn would take it back. */
    toggleCleanupMode() {
      toggling ??= toggle().finally(() => {
        toggling = null;
      });
      return toggling.then(() => settled);
    },

    async recoverCleanupModeIfNeeded() {
      const mode = ensureCleanupModeController();
      if (!mode.refresh().recoveryPending) return true;
      const { recoveryPending, message } = await run(mode.recover);
      const another = backupOfAnother(state);
      if (another) {
        const name = page.identity.layoutDisplayName(another.layout);
        page.core.log("Clean up backup kept", `Connect your ${name} to give it its keys back.`);
        return true;
      }
      if (recoveryPending) {
        page.core.log("Clean up recovery pending", message);
        return false;
      }
      page.core.log(
        "Clean up recovery complete",
        "Interrupted Clean up mode mappings were restored and verified.",
      );
      return true;
    },

    handleDisconnect: () => ensureCleanupModeController().handleDisconnect(),
    handleStorageChange: () => ensureCleanupModeController().handleStorageChange(),
  };
}
