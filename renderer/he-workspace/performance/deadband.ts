import type { Studio } from "../../core/page";
import { setText } from "../../core/texts";
import { type HeSdkManager, type SdkDeadband, unwrapped } from "../../devices/he-keyboard/sdk-types";
import type { LayoutKey } from "../../registry/key-records";
import { keyNames } from "../keys/layout";
import { getSelectedKeys, layoutTargetKeys } from "../keys/roles";
import { toSdkKey } from "../keys/sdk-keys";
import { writeSetting } from "../setting-write";
import { showSlider } from "../trigger/show-controls";
import { normalizeDeadbandList } from "./stored-deadbands";

const FIELDS = ["deadbandTop", "deadbandBottom"] as const;
type Field = (typeof FIELDS)[number];
type Distances = Omit<SdkDeadband, "index">;
const NONE: Distances = { deadbandTop: 0, deadbandBottom: 0 };

export interface Deadband {
  /** Shows whose deadbands the sliders hold: those of the selected keys, or of all keys if none is selected. */
  renderDeadband(): void;
  /** Notes that the user has set this slider for all of those keys. */
  touchDeadband(field: Field): void;
  /** Discards values that weren't applied. Call this when other settings replace them. */
  clearDeadbandDraft(): void;
  /**
   * Writes the sliders' values, or the given ones, to those keys. If the keys differ in a value that the user hasn't
   * set, each keeps its own.
   */
  applyDeadband(values?: Distances): Promise<void>;
  readDeadband(): Promise<void>;
  resetDeadband(): Promise<void>;
  /** Updates the page's deadbands from a read. Ignores an answer without any. */
  ingestDeadband(answer: unknown): void;
}

export function createDeadband(studio: Studio): Deadband {
  const { state, dom, page } = studio;
  const allKeys = () => layoutTargetKeys(state).map((key) => toSdkKey(page.core.sdkExports(), key));
  /** Deadbands that are being written, by key. Earlier reads and resets must not replace them on the page. */
  const unwritten = new Map<number, SdkDeadband>();
  /** Deadbands that the keyboard is known to have. */
  let confirmed: readonly SdkDeadband[] = [];
  const touched = new Set<Field>();
  let shownKeys = "";

  function subject(): { keys: readonly LayoutKey[]; isAll: boolean } {
    const selected = getSelectedKeys(state);
    const all = layoutTargetKeys(state);
    const isAll = selected.length === 0 || selected.length === all.length;
    return { keys: isAll ? all : selected, isAll };
  }

  /** Shows these deadbands and those that are being written. */
  function show(entries: readonly SdkDeadband[]): void {
    state.deadband = normalizeDeadbandList(state, [...entries, ...unwritten.values()]);
    renderDeadband();
  }

  /** Returns the deadbands that these keys have or are getting. Keys that the keyboard hasn't reported are left out. */
  function storedFor(keys: readonly LayoutKey[]): readonly SdkDeadband[] {
    const byIndex = new Map(state.deadband.map((entry) => [entry.index, entry]));
    return keys.flatMap(({ index }) => byIndex.get(index) ?? []);
  }

  const isMixed = (stored: readonly SdkDeadband[], field: Field) =>
    !touched.has(field) && stored.some((entry) => entry[field] !== stored[0]?.[field]);

  function renderDeadband(): void {
    const { keys, isAll } = subject();
    const selection = [state.layoutName, ...keys.map(({ index }) => index)].join();
    // Keep the user's values while another section is open.
    if (state.activeTab === "performance" && selection !== shownKeys) {
      touched.clear();
      shownKeys = selection;
    }
    const [first, ...others] = keys;
    const name = others.length > 0 ? `${keys.length} keys` : first?.name || first?.code || "";
    setText(dom.deadbandSubject, isAll ? "All keys" : name);
    const apply = isAll ? "Apply All" : "Apply Selected";
    setText(dom.applyDeadbandButton, apply);
    dom.applyDeadbandButton.ariaLabel = `${apply}: deadband`;
    const stored = storedFor(keys);
    const [one] = stored;
    for (const field of FIELDS) {
      if (one && !touched.has(field)) page.ranges.setRangeValue(dom[field], one[field]);
      showSlider(page, dom[field], true, isMixed(stored, field));
    }
  }

  /** Shows deadbands at once and writes them. If the keyboard refuses them, the page shows what it has. */
  async function write(
    label: string,
    entries: readonly SdkDeadband[],
    send: (manager: HeSdkManager) => Promise<unknown>,
  ): Promise<void> {
    for (const entry of entries) unwritten.set(entry.index, entry);
    show(state.deadband);
    const { taken, refused, held } = await writeSetting(studio, label, {
      groups: ["deadband"],
      write: send,
      read: async (manager) => normalizeDeadbandList(state, unwrapped(await manager.readDeadBand(allKeys()))),
      refusal: (held) => refusal(entries, held),
    });
    const latest = new Set(
      entries.filter((entry) => unwritten.get(entry.index) === entry).map(({ index }) => index),
    );
    for (const index of latest) unwritten.delete(index);
    if (taken || refused) {
      confirmed = held ?? normalizeDeadbandList(state, [...confirmed, ...(taken ? entries : [])]);
      // Other keys keep the page's values if it has any, because the keyboard may have just lost an earlier change of
      // them.
      show([...confirmed, ...state.deadband.filter(({ index }) => taken || !latest.has(index))]);
    }
    page.profiles?.saveActiveProfile();
  }

  function refusal(wanted: readonly SdkDeadband[], held: readonly SdkDeadband[]): string {
    const byIndex = new Map(held.map((entry) => [entry.index, entry]));
    const refused = wanted
      .filter((entry) => FIELDS.some((field) => entry[field] !== byIndex.get(entry.index)?.[field]))
      .map(({ index }) => index);
    return refused.length > 0 ? `Not changed: ${keyNames(state, refused)}. Try again.` : "";
  }

  function ingestDeadband(answer: unknown): void {
    const deadband = normalizeDeadbandList(state, unwrapped(answer));
    if (deadband.length === 0) return;
    confirmed = deadband;
    show(deadband);
  }

  return {
    renderDeadband,
    ingestDeadband,
    clearDeadbandDraft: () => touched.clear(),

    touchDeadband(field) {
      touched.add(field);
      page.ranges.updateRangeProgress(dom[field]);
      renderDeadband();
    },

    async applyDeadband(values) {
      const { keys } = subject();
      const stored = storedFor(keys);
      const own = new Map(stored.map((entry) => [entry.index, entry]));
      const valueFor = (index: number, field: Field) =>
        values?.[field] ??
        (isMixed(stored, field) ? (own.get(index)?.[field] ?? 0) : Number(dom[field].value));
      const entries = keys.map(({ index }) => ({
        index,
        deadbandTop: valueFor(index, "deadbandTop"),
        deadbandBottom: valueFor(index, "deadbandBottom"),
      }));
      touched.clear();
      await write("Deadband", entries, (manager) => manager.setDeadBand(entries, allKeys()));
    },

    async readDeadband() {
      touched.clear();
      if (!(await page.readIn.changesChecked())) return;
      ingestDeadband(
        await page.core.writeHardware("Deadband read", (manager) => manager.readDeadBand(allKeys())),
      );
    },

    async resetDeadband() {
      const entries = layoutTargetKeys(state).map(({ index }) => ({ index, ...NONE }));
      touched.clear();
      await write("Deadband reset", entries, (manager) => manager.resetDeadBand(allKeys()));
    },
  };
}
