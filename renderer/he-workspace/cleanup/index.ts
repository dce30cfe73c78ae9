import type { CleanupController } from "../../core/controllers";
import { inUserWords } from "../../core/error-words";
import type { Studio } from "../../core/page";
import type { CleanupIdentity } from "../../core/state/view";
import {
  type CleanupModeController,
  type CleanupModeState,
  createCleanupModeController,
} from "./cleanup-mode";
import { cleanupHardwareAdapter } from "./hardware";
import { backupOfAnother, cleanupHoldsKeys } from "./holds-keys";
import { showCleanupMode } from "./view";

/** Time that an error stays on screen. The log keeps it. */
const ERROR_SHOWN_MS = 8000;

const RESULTS = {
  paused: [
    "Clean up mode on",
    "Base and Fn mappings are backed up, paused, and verified. Use the mouse toggle to resume.",
  ],
  resumed: ["Clean up mode off", "Keyboard mappings restored and verified."],
  recovered: ["Clean up recovery complete", "The saved Base and Fn mappings were restored and verified."],
} as const;

/** Creates Clean up mode: its switch, and its access to the keyboard. */
export function createCleanup(studio: Studio): CleanupController {
  const { state, page } = studio;
  let controller: CleanupModeController | null = null;
  let toggling: Promise<unknown> | null = null;
  /** Resolves when the keyboard has been read after its keys were restored. */
  let settled: Promise<void> = Promise.resolve();

  function syncCleanupMode(): void {
    ensureCleanupModeController();
    showCleanupMode(studio);
  }

  function mirror(mode: CleanupModeState): void {
    const { active, busy, phase, message, recoveryPending, backupOf, isElsewhere } = mode;
    Object.assign(state, {
      cleanupModeActive: active,
      cleanupModeBusy: busy,
      cleanupModePhase: phase,
      cleanupModeMessage: message,
      cleanupModeRecoveryPending: recoveryPending,
      cleanupModeBackupOf: backupOf,
      cleanupModeIsElsewhere: isElsewhere,
    });
    showCleanupMode(studio);
  }

  /** Returns the controller. It is created on first use, because it reads the storage and shows what it finds. */
  function ensureCleanupModeController(): CleanupModeController {
    controller ??= createCleanupModeController({
      hardware: cleanupHardwareAdapter(studio),
      onChange: mirror,
    });
    return controller;
  }

  /** Runs a task in a turn on the keyboard, so that nothing else uses the keyboard until it ends. */
  function run(task: () => Promise<CleanupModeState>): Promise<CleanupModeState> {
    return page.core.hasDevice() ? page.keymap.inDeviceTurn(task) : task();
  }

  /**
   * Reads the keyboard after its keys were restored. If the connection found paused keys, it stopped before it read
   * anything, so connect again.
   */
  async function readKeyboard(): Promise<void> {
    const device = state.manager?.hidDevice;
    if (state.deviceInfo) await page.readIn.readDevice();
    else if (device && (await page.connection.disconnectCurrentKeyboard()))
      await page.connection.openApprovedDevice(device);
  }

  async function resume([title, detail]: readonly [string, string]): Promise<void> {
    await readKeyboard();
    // Logged after the many lines of the read, so that the user sees it.
    page.core.log(title, detail);
    page.navigation.resumeHeldRoute();
  }

  /** Returns the name of another keyboard, which may be of the connected one's model. */
  function nameOfOther({ layout }: CleanupIdentity): string {
    const name = page.identity.layoutDisplayName(layout);
    return layout === state.layoutName ? `other ${name}` : name;
  }

  /** Asks whether to delete another keyboard's backup. There is room for only one, and this keyboard needs it. */
  function offerToForget(mode: CleanupModeController, another: CleanupIdentity): void {
    const name = nameOfOther(another);
    const question = `The keys of your ${name} are still paused, and Studio keeps a backup of them until you connect it again.\n\nDelete the backup so that you can use Clean up mode on this keyboard? Your ${name} will then get its keys from its profile.`;
    if (!window.confirm(question)) return;
    const { recoveryPending, message } = mode.forget();
    if (recoveryPending) page.core.log("Clean up backup not deleted", message);
    else page.core.log("Clean up backup deleted", `Your ${name} gets its keys from its profile.`);
  }

  async function toggle(): Promise<void> {
    // Paused keys must not be read as the keyboard's own.
    await settled.catch(() => {});
    // The user may have just left the keyboard's page, which has the only control that still works in this mode.
    while (state.deviceLibrary.switching) await page.navigation.familySwitchSettled();
    if (state.deviceLibrary.view !== "studio" && !cleanupHoldsKeys(state)) return;
    const mode = ensureCleanupModeController();
    const before = mode.refresh();
    const another = backupOfAnother(state);
    if (another) return offerToForget(mode, another);
    const after = await run(mode.toggle);
    if (after.phase === "error" || after.phase === "recovery") {
      page.core.log("Clean up mode needs attention", inUserWords(after.message));
      setTimeout(mode.dismissError, ERROR_SHOWN_MS);
    } else if (after.active) {
      page.core.log(...RESULTS.paused);
    } else if (before.active || before.recoveryPending) {
      settled = resume(before.active ? RESULTS.resumed : RESULTS.recovered);
      return;
    }
    // The user still needs the switch if some keys couldn't be restored.
    if (!cleanupHoldsKeys(state)) page.navigation.resumeHeldRoute();
  }

  return {
    syncCleanupMode,

    /** Switches the mode on or off. A second click while the first one is waiting for its turn has no effect. */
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
        page.core.log("Clean up backup kept", `Connect your ${nameOfOther(another)} to restore its keys.`);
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
