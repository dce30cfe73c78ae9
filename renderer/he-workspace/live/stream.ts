import { liveTestKeysForLayout } from "../../devices/he-keyboard/key-addresses";
import { type HeSdkManager, isHeSdkManager } from "../../devices/he-keyboard/sdk-types";
import { SerialQueue } from "../../devices/hid/serial-queue";
import type { Studio } from "../../studio/core/page";
import { errorMessage } from "../../studio/core/texts";
import { isRotaryKnobKey } from "../keys/roles";
import { toSdkKey } from "../keys/sdk-keys";
import type { TakeLiveDepth } from "./depths";
import { sensorReader } from "./sensors";

/** Sensors are wired in rows of this length. */
const COLUMNS = 22;

export interface LiveStream {
  /** Opens, keeps or closes the keyboard's analog stream, whichever fits the moment at which its turn comes. */
  syncLiveTriggerTest(): Promise<void>;
  stopLiveTriggerTest(): Promise<void>;
}

/** One keyboard for as long as it stays connected. Its successor waits for nothing that is still under way here. */
interface Session {
  readonly device: HIDDevice;
  readonly manager: HeSdkManager;
  readonly turns: SerialQueue;
  /** The keys that the stream was opened for; empty while it is closed. */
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
    // A firmware update takes any report for the keyboard's answer.
    if (document.hidden || page.background.desktopBackgrounded() || page.firmware?.firmwareUpdateBusy())
      return false;
    // As a game controller, the keyboard needs its sensors for itself.
    return state.gamepadMode === "disabled";
  }

  async function close(session: Session): Promise<void> {
    if (!session.target) return;
    session.target = "";
    try {
      await session.manager.closeTriggerTest();
    } catch (error) {
      if (session === currentSession()) page.core.log("Live depth stop failed", errorMessage(error));
    }
  }

  async function open(session: Session): Promise<void> {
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
        const index = session === latest ? keyAt(row * COLUMNS + col) : null;
        if (index !== null && Number.isFinite(travel)) takeLiveDepth(index, travel);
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
