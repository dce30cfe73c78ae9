import type { Studio } from "../../core/page";
import { errorMessage } from "../../core/texts";
import { OV_CORDA_MODEL_KEY, peripheralModel } from "../../registry";
import type { DeviceCardEntry } from "./device-memory";

/** Connects mice and headsets while the user does something else. */
export interface BackgroundConnect {
  /** Allows one connection for each family. A second request gets the result of the first. */
  connectPeripheralInBackground(
    entry: DeviceCardEntry,
    task: (entry: DeviceCardEntry) => unknown,
    options?: { listed?: boolean },
  ): Promise<boolean>;
  connectMouseInBackground(modelKey: string, skin?: string): Promise<boolean>;
  connectOvCordaInBackground(skin?: string): Promise<boolean>;
  peripheralConnectSettled(family: string): Promise<unknown>;
  /** Selects the mouse model, after any running connection has ended. */
  selectMouseModel(modelKey: string): Promise<boolean>;
}

/** Keeps `listed` up to date with the devices that the library shows as connecting. */
export function createBackgroundConnect(
  { state, page }: Studio,
  listed: DeviceCardEntry[],
): BackgroundConnect {
  const running = new Map<string, Promise<boolean>>();

  /** Clears an error on the gate about a device that has connected since. */
  function takeBackRefusal({ modelKey }: DeviceCardEntry): void {
    const { classList, dataset } = document.body;
    if (classList.contains("is-studio-open") || dataset.gatePhase !== "error") return;
    page.gate.setGateState("connected", `${peripheralModel(modelKey)?.displayName ?? "Device"} connected`);
  }

  async function run(entry: DeviceCardEntry, task: (entry: DeviceCardEntry) => unknown): Promise<boolean> {
    try {
      // Wait until this run is registered, so that the task can see that it is running.
      await Promise.resolve();
      const connected = Boolean(await task(entry));
      if (connected) takeBackRefusal(entry);
      return connected;
    } catch (error) {
      page.core.log("Automatic reconnect paused", errorMessage(error));
      return false;
    } finally {
      const place = listed.indexOf(entry);
      if (place >= 0) listed.splice(place, 1);
      running.delete(entry.family);
      page.hub.renderDeviceHub();
    }
  }

  const connectPeripheralInBackground: BackgroundConnect["connectPeripheralInBackground"] = async (
    entry,
    task,
    options = {},
  ) => {
    const earlier = running.get(entry.family);
    if (earlier) return earlier;
    if (options.listed ?? true) listed.push(entry);
    const outcome = run(entry, task);
    running.set(entry.family, outcome);
    page.hub.renderDeviceHub();
    return outcome;
  };

  const isOpen = (family: string) => state.deviceLibrary.family === family;

  return {
    connectPeripheralInBackground,
    peripheralConnectSettled: async (family) => running.get(family),

    async selectMouseModel(modelKey) {
      await running.get("tormak-mouse");
      await page.workspaces.ensureControllerForModel(modelKey);
      return page.mouse?.selectModel(modelKey) ?? false;
    },

    async connectMouseInBackground(modelKey, skin = "") {
      const family = "tormak-mouse";
      // The mouse may have been unplugged and plugged in again while it was being connected.
      const earlier = await running.get(family);
      if (earlier !== undefined && (page.mouse?.connected() || page.mouse?.connectionAsleep()))
        return earlier;
      // If a mouse's page is open, connect only that mouse, so that the page doesn't switch to another one.
      const isOtherOpen = () => isOpen(family) && state.deviceLibrary.modelKey !== modelKey;
      if (!modelKey || isOtherOpen()) return false;
      // The mouse's cable was plugged in while its receiver is connected.
      const isHeld = page.mouse?.connected() && page.mouse.modelKey() === modelKey;
      const isLost = isHeld && (await page.mouse?.lostItsMouse());
      if (page.mouse?.connected() && !isLost) return false;
      return connectPeripheralInBackground({ family, modelKey, skin }, async (entry) => {
        await page.workspaces.ensureControllerForModel(modelKey);
        const { mouse } = page;
        // Meanwhile, the user may have opened another mouse's page.
        if (!mouse || isOtherOpen() || !(await mouse.selectModel(modelKey))) return false;
        // Or the user has picked another mouse of the model in the browser's list.
        if (mouse.connected() && !isLost) return true;
        entry.skin = mouse.skin() || skin;
        page.hub.renderDeviceHub();
        const options = { request: false };
        const connected = await (isOpen(family)
          ? page.workspaces.connectOpenMouse(options)
          : mouse.connect(options));
        if (!connected && mouse.connectionAsleep()) {
          page.workspaces.forgetSleepingMousePage();
          const name = peripheralModel(modelKey)?.displayName ?? "Mouse";
          page.core.log(`${name} is asleep`, "Move it to connect.");
        }
        return connected;
      });
    },

    async connectOvCordaInBackground(skin = "") {
      const family = "headset";
      const earlier = await running.get(family);
      if (page.headset?.connected()) return earlier ?? false;
      const isAwaited = isOpen(family);
      const entry = { family, modelKey: OV_CORDA_MODEL_KEY, skin: page.headset?.skin() || skin };
      return connectPeripheralInBackground(entry, async () => {
        await page.workspaces.ensureControllerForModel(OV_CORDA_MODEL_KEY);
        return isAwaited ? page.workspaces.reconnectHeadset() : page.headset?.connect({ request: false });
      });
    },
  };
}
