import { type Listed, listed, type SdkDeadband } from "../../devices/he-keyboard/sdk-types";
import type { Studio } from "../../studio/core/page";
import { getSelectedKeys, layoutTargetKeys } from "../keys/roles";
import { toSdkKey } from "../keys/sdk-keys";
import { normalizeDeadbandList } from "../keys/setting-lists";
import { writeRepeatable } from "../repeatable-write";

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
      const answer = await writeRepeatable(studio, "Deadband", (manager) =>
        manager.setDeadBand(entries, allKeys()),
      );
      unwritten -= 1;
      const deadband = normalizeDeadbandList(state, answer && listed(answer));
      if (deadband.length === 0) return;
      state.deadband = deadband;
      page.profiles?.saveActiveProfile();
    },

    async readDeadband() {
      ingestDeadband(
        await page.core.writeHardware("Deadband read", (manager) => manager.readDeadBand(allKeys())),
      );
    },

    async resetDeadband() {
      const reset = await writeRepeatable(studio, "Deadband reset", (manager) =>
        manager.resetDeadBand(allKeys()),
      );
      if (!reset) return;
      const none = { deadbandTop: 0, deadbandBottom: 0 };
      state.deadband = layoutTargetKeys(state).map(({ index }) => ({ index, ...none }));
      showDeadband(none);
      page.profiles?.saveActiveProfile();
    },
  };
}
