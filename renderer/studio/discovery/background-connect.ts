import { OV_CORDA_MODEL_KEY, peripheralModel } from "../../peripherals";
import type { Studio } from "../core/page";
import { errorMessage } from "../core/texts";
import type { DeviceCardEntry } from "./device-memory";

/** Mice and headsets that connect while the person does something else. */
export interface BackgroundConnect {
  /** One connection a family at a time: a second request gets the result of the first. */
  connectPeripheralInBackground(
    entry: DeviceCardEntry,
    task: (entry: DeviceCardEntry) => unknown,
    options?: { listed?: boolean },
  ): Promise<boolean>;
  connectMouseInBackground(modelKey: string, skin?: string): Promise<boolean>;
  connectOvCordaInBackground(skin?: string): Promise<boolean>;
  peripheralConnectSettled(family: string): Promise<unknown>;
  /** Never changes the model under a running connection. */
  selectMouseModel(modelKey: string): Promise<boolean>;
}

/** `listed` is kept up to date: the devices that the library shows as connecting. */
export function createBackgroundConnect(
  { state, page }: Studio,
  listed: DeviceCardEntry[],
): BackgroundConnect {
  const running = new Map<string, Promise<boolean>>();

  async function run(entry: DeviceCardEntry, task: (entry: DeviceCardEntry) => unknown): Promise<boolean> {
    try {
      // Only after this run is known, so that the task finds itself running.
      await Promise.resolve();
      return Boolean(await task(entry));
    } catch (error) {
      page.log("Automatic reconnect paused", errorMessage(error));
      return false;
    } finally {
      const place = listed.indexOf(entry);
      if (place >= 0) listed.splice(place, 1);
      running.delete(entry.family);
      page.renderDeviceHub();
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
    page.renderDeviceHub();
    return outcome;
  };

  /** An open page of the family has a Connect button of its own. */
  const isOpen = (family: string) => state.deviceLibrary.family === family;

  return {
    connectPeripheralInBackground,
    peripheralConnectSettled: async (family) => running.get(family),

    async selectMouseModel(modelKey) {
      await running.get("tormak-mouse");
      return page.mouse?.selectModel(modelKey) ?? false;
    },

    async connectMouseInBackground(modelKey, skin = "") {
      const family = "tormak-mouse";
      const { mouse } = page;
      const earlier = running.get(family);
      if (earlier) return earlier;
      if (!mouse || !modelKey || mouse.connected() || isOpen(family)) return false;
      return connectPeripheralInBackground({ family, modelKey, skin }, async (entry) => {
        if (!(await mouse.selectModel(modelKey))) return false;
        entry.skin = mouse.skin() || skin;
        page.renderDeviceHub();
        const connected = await mouse.connect({ request: false });
        if (!connected && mouse.connectionAsleep()) {
          page.forgetSleepingMousePage();
          const name = peripheralModel(modelKey)?.displayName ?? "Mouse";
          page.log(`${name} is asleep`, "Studio connects it when you move it over this window.");
        }
        return connected;
      });
    },

    async connectOvCordaInBackground(skin = "") {
      const family = "headset";
      const { headset } = page;
      const earlier = running.get(family);
      if (earlier) return earlier;
      if (!headset || headset.connected() || isOpen(family)) return false;
      const entry = { family, modelKey: OV_CORDA_MODEL_KEY, skin: headset.skin() || skin };
      return connectPeripheralInBackground(entry, () => headset.connect({ request: false }));
    },
  };
}
