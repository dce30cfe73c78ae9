import type { TormakMouseSession } from "./session";
import { TORMAK_EEPROM } from "./store-map";

/**
 * Returns a function to call after each status report. It checks whether the user has switched the onboard profile or
 * the DPI stage on the mouse, and reports a change. The reports themselves don't say what changed, and can arrive
 * faster than the answers.
 */
export function createStatusFollower(session: TormakMouseSession): () => void {
  let running = false;
  let isDue = false;

  async function look(): Promise<void> {
    const known = session.lastSettings;
    if (typeof known?.hardwareProfile !== "number") return;
    const profile = await session.readProfile();
    const [stage = 0] = await session.readEeprom(TORMAK_EEPROM.currentDpiStage, 2);
    if (known !== session.lastSettings || profile === null) return;
    if (profile === known.hardwareProfile && stage === known.currentDpiStage) return;
    known.currentDpiStage = stage;
    session.emit({ type: "dpi", profile, stage, x: null, y: null });
  }

  return async () => {
    isDue = true;
    if (running) return;
    running = true;
    while (isDue) {
      isDue = false;
      // If the mouse doesn't answer, it is asked again after its next report.
      await look().catch(() => {});
    }
    running = false;
  };
}
