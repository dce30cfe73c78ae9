import type { Studio } from "../../core/page";
import { errorMessage } from "../../core/texts";
import { liveTestKeysForLayout } from "../../devices/he-keyboard/key-addresses";
import { finiteNumber } from "../../devices/he-keyboard/numbers";
import { type HeSdkManager, isHeSdkManager } from "../../devices/he-keyboard/sdk-types";
import { SerialQueue } from "../../devices/hid/serial-queue";
import { isRotaryKnobKey } from "../keys/roles";
import { toSdkKey } from "../keys/sdk-keys";
import type { TakeLiveDepth } from "./depths";
import { sensorReader } from "./sensors";

/** Number of sensors in a row. */
const COLUMNS = 22;

export interface LiveStream {
  /** Opens or closes the keyboard's analog stream if necessary. Decides this when its turn comes. */
  syncLiveTriggerTest(): Promise<void>;
  stopLiveTriggerTest(): Promise<void>;
}

/** One keyboard while it stays connected. A keyboard that is connected later doesn't wait for this one's tasks. */
interface Session {
  readonly device: HIDDevice;
  readonly manager: HeSdkManager;
  readonly turns: SerialQueue;
  /** Keys that the stream was opened for. Empty while it is closed. */
  target: string;
}

export function createLiveStream(studio: Studio, takeLiveDepth: TakeLiveDepth): LiveStream {
  const { state, page } = studio;
  let latest: Session | null = null;

  function currentSession(): Session | null {
    const { manager } = state;
    const device = page.core.hasDevice() && isHeSdkManager(manager) ? manager.hidDevice : null;
    if (!device || !isHeSdkManager(manager)) latest = null;
    else if (latest?.device !== device) latest = { device, manager, turns: new SerialQueue(), target: "" };
    return latest;
  }

  function isWanted(): boolean {
    // A firmware update would mistake any report for the reply to its own request.
    if (document.hidden || page.background.desktopBackgrounded() || page.firmware?.firmwareUpdateBusy())
      return false;
    // As a game controller, the keyboard needs its sensors itself.
    return state.gamepadMode === "disabled";
  }

  async function close(session: Session): Promise<void> {
    if (!session.target) return;
    session.target = "";
    try {
      await session.manager.closeTriggerTest?.();
    } catch (error) {
      if (session === currentSession()) page.core.log("Live depth stop failed", errorMessage(error));
    }
  }

  async function open(session: Session): Promise<void> {
    if (!session.manager.openTriggerTest) return;
    const sensors = (state.layout?.keys ?? [])
      .filter((key) => !isRotaryKnobKey(key))
      .map((key) => toSdkKey(page.core.sdkExports(), key));
    const keys = liveTestKeysForLayout(
      state.layoutName,
      sensors,
      page.identity.connectedFirmwareAddressModel(),
    );
    const target = `${state.layoutName}:${keys.map(({ index }) => index).join()}`;
    if (session.target === target) return;
    await close(session);

    const keyAt = sensorReader(studio);
    try {
      await session.manager.openTriggerTest(keys, ({ row, col, travel }) => {
        const index = session === latest ? keyAt(Number(row) * COLUMNS + Number(col)) : null;
        const depth = finiteNumber(travel);
        if (index !== null && !Number.isNaN(depth)) takeLiveDepth(index, depth);
      });
      session.target = target;
      page.live.clearLiveDepths();
      page.core.log("Live depth ready", "Analog travel stream active.");
    } catch (error) {
      if (session === currentSession()) page.core.log("Live depth unavailable", errorMessage(error));
    }
  }

  return {
    async syncLiveTriggerTest() {
      const session = currentSession();
      await session?.turns.run(() => (isWanted() ? open(session) : close(session)));
      if (!session || !isWanted()) page.live.clearLiveDepths();
    },

    async stopLiveTriggerTest() {
      const session = currentSession();
      await session?.turns.run(() => close(session));
    },
  };
}
