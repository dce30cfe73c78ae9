import type { MouseController } from "../../core/controllers";
import type { Studio } from "../../core/page";

const RETRY_GAP_MS = 3000;

/** Tries again to connect a mouse that was asleep, once the pointer moves or the window gets the focus. */
export function createSleepingMouse({ state, page }: Studio) {
  let running = false;
  let lastAt = 0;
  let openPage = false;

  function pageOpen(modelKey: string): boolean {
    const { family, modelKey: shown } = state.deviceLibrary;
    return family === "tormak-mouse" && shown === modelKey;
  }

  async function connect(mouse: MouseController, modelKey: string): Promise<boolean> {
    if (!(await mouse.connect({ request: false, quick: true }))) return false;
    // In Clean up mode the keyboard's page must stay: only it has the switch that ends the mode.
    const held = state.cleanupModeActive || state.cleanupModeBusy;
    if ((openPage || pageOpen(modelKey)) && !held) {
      openPage = false;
      await page.startUp.waitForLocalProfiles();
      await page.workspaces.openTormakMouseWorkspace(modelKey, mouse.skin());
    }
    return true;
  }

  return {
    /** Set it to true if the user picked the mouse at the gate and waits for its page. */
    openPageWhenAwake(wanted: boolean): void {
      openPage = wanted;
    },

    retry(): void {
      const { mouse } = page;
      if (running || !mouse?.connectionAsleep() || mouse.connected()) return;
      if (document.hidden || Math.abs(Date.now() - lastAt) < RETRY_GAP_MS) return;
      const modelKey = mouse.modelKey();
      // If the page of another mouse is open, the user can connect that one with its Connect button.
      if (state.deviceLibrary.family === "tormak-mouse" && !pageOpen(modelKey)) return;
      lastAt = Date.now();
      running = true;
      const entry = { family: "tormak-mouse", modelKey, skin: mouse.skin() };
      void page.discovery
        .connectPeripheralInBackground(entry, () => connect(mouse, modelKey), { listed: false })
        .finally(() => {
          running = false;
        });
    },
  };
}
