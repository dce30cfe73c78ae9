import {
  type HeSdkManager,
  type Listed,
  listed,
  type SdkDeadband,
} from "../../devices/he-keyboard/sdk-types";
import type { Studio } from "../../studio/core/page";
import { keyNames } from "../keys/layout";
import { getSelectedKeys, layoutTargetKeys } from "../keys/roles";
import { toSdkKey } from "../keys/sdk-keys";
import { normalizeDeadbandList } from "../keys/setting-lists";
import { writeSetting } from "../setting-write";

export interface Deadband {
  /** Writes the sliders' values to the selected keys; without a selection to all. */
  applyDeadband(): Promise<void>;
  readDeadband(): Promise<void>;
  resetDeadband(): Promise<void>;
  /** Takes over what was read, and shows that of the first selected key; without a selection of the first key. */
  ingestDeadband(answer: Listed<SdkDeadband> | null): void;
}

export function createDeadband(studio: Studio): Deadband {
  const { state, dom, page } = studio;
  const allKeys = () => layoutTargetKeys(state).map((key) => toSdkKey(page.core.sdkExports(), key));
  /** Writes under way: what was read or reset before must not take their values off the sliders. */
  let unwritten = 0;

  function showDeadband({ deadbandTop, deadbandBottom }: Omit<SdkDeadband, "index">): void {
    if (unwritten > 0) return;
    page.ranges.setRangeValue(dom.deadbandTop, deadbandTop);
    page.ranges.setRangeValue(dom.deadbandBottom, deadbandBottom);
  }

  function ingestDeadband(answer: Listed<SdkDeadband> | null): void {
    const deadband = normalizeDeadbandList(state, answer && listed(answer));
    if (deadband.length === 0) return;
    state.deadband = deadband;
    const [key] = getSelectedKeys(state);
    const shown = key ? deadband.find(({ index }) => index === key.index) : deadband[0];
    if (shown) showDeadband(shown);
  }

  /** The profile gets what the keyboard has then. True when that is what was written. */
  async function write(
    label: string,
    entries: readonly SdkDeadband[],
    send: (manager: HeSdkManager) => Promise<unknown>,
  ): Promise<boolean> {
    const { taken, held } = await writeSetting(studio, label, {
      write: send,
      read: async (manager) => normalizeDeadbandList(state, listed(await manager.readDeadBand(allKeys()))),
      refusal: (held) => refusal(entries, held),
    });
    const written = taken
      ? new Map([...state.deadband, ...entries].map((entry) => [entry.index, entry]))
      : null;
    const deadband = held ?? (written && normalizeDeadbandList(state, [...written.values()]));
    if (!deadband) return false;
    state.deadband = deadband;
    page.profiles?.saveActiveProfile();
    return taken;
  }

  function refusal(wanted: readonly SdkDeadband[], held: readonly SdkDeadband[]): string {
    const byIndex = new Map(held.map((entry) => [entry.index, entry]));
    const refused = wanted.filter(({ index, deadbandTop, deadbandBottom }) => {
      const entry = byIndex.get(index);
      return entry?.deadbandTop !== deadbandTop || entry.deadbandBottom !== deadbandBottom;
    });
    const names = keyNames(
      state,
      refused.map(({ index }) => index),
    );
    return names && `The keyboard didn't take it for ${names}. Try again.`;
  }

  return {
    ingestDeadband,

    async applyDeadband() {
      const selected = getSelectedKeys(state);
      const entries = (selected.length > 0 ? selected : layoutTargetKeys(state)).map(({ index }) => ({
        index,
        deadbandTop: Number(dom.deadbandTop.value),
        deadbandBottom: Number(dom.deadbandBottom.value),
      }));
      unwritten += 1;
      await write("Deadband", entries, (manager) => manager.setDeadBand(entries, allKeys()));
      unwritten -= 1;
    },

    async readDeadband() {
      ingestDeadband(
        await page.core.writeHardware("Deadband read", (manager) => manager.readDeadBand(allKeys())),
      );
    },

    async resetDeadband() {
      const none = { deadbandTop: 0, deadbandBottom: 0 };
      const entries = layoutTargetKeys(state).map(({ index }) => ({ index, ...none }));
      const reset = await write("Deadband reset", entries, (manager) => manager.resetDeadBand(allKeys()));
      if (reset) showDeadband(none);
    },
  };
}
