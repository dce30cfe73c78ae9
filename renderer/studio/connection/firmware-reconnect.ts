/*
 * Picks up an interrupted firmware update: it finds the session, checks its target and image, then
 * continues by the route that the saved stage calls for.
 */
import type { Studio } from "../core/page";
import { errorMessage } from "../core/texts";

/** Goes on with a firmware update that was interrupted, with the keyboard in whatever state it was left in. */
export async function resumeSavedFirmwareSession({ state, page }: Studio): Promise<boolean> {
  const { firmware } = page;
  if (!firmware) return false;
  try {
    const session = state.firmwareUpdate.session ?? (await firmware.savedFirmwareSession());
    if (!session || !firmware.firmwareSessionIsActive(session) || firmware.firmwareUpdateBusy()) return false;
    const target = firmware.firmwareTargetById(session.targetId);
    if (!target) throw new Error("The saved firmware recovery target is unsupported.");
    await firmware.verifyFirmwareImage(session.firmwareBytes, target);
    // A saved session enters the shared state once its target and image have passed.
    state.firmwareUpdate.session = session;
    // The await keeps a rejected continuation inside this try, so the catch can show it.
    return await (firmware.firmwareStageNeedsApp(session.stage)
      ? firmware.resumeFirmwareFromBootloader()
      : firmware.connectFirmwareBootloader(false));
  } catch (error) {
    firmware.setFirmwareRuntime({ phase: "error", busy: false, error: errorMessage(error) });
    return false;
  }
}
