import type { Studio } from "../../core/page";
import {
  advancedRemapForMode,
  advancedRemapUnavailableMessage,
} from "../../devices/he-keyboard/advanced-remaps";
import {
  type AdvancedKeyPayload,
  type AdvancedKeySlot,
  type HeSdkManager,
  isHeSdkManager,
  type Placed,
} from "../../devices/he-keyboard/sdk-types";
import { getDisplayKey } from "../keys/display";
import { setKeySelectValue } from "../keys/key-select";
import { codeForSdkKeyLike } from "../keys/library";
import { readSlotInput } from "../keys/number-inputs";
import { getSelectedKeys, selectedPrimaryKey } from "../keys/roles";
import { type SdkKeySource, toSdkKey } from "../keys/sdk-keys";
import type { AdvancedRemapAvailability } from "./availability";
import {
  ADVANCED,
  actionName,
  advancedIndexFromKey,
  advancedKeyByIndex,
  advancedTypeOf,
  keysOfSlot,
} from "./bindings";
import { emptySlot } from "./empty-slot";
import {
  ADVANCED_KEY_DEFAULTS,
  type AdvancedForm,
  type AdvancedMode,
  advancedPayload,
  collectAdvancedForms,
} from "./forms";
import { showSlots } from "./slot-rows";
import { canBeReplaced, readAdvancedPool, rewriteSlot, saveSlot } from "./stored-slots";
import { bindingTarget } from "./target";

const POOL_SLOTS = 40;

/** The advanced key that the user wants, and where to store it. */
interface Wish {
  readonly mode: AdvancedMode;
  readonly payload: AdvancedKeyPayload;
  /** The slot number in the form, or null for Auto. */
  readonly named: number | null;
  /** True if the user typed the slot number, false if the studio filled it in. */
  readonly typed: boolean;
  readonly isOnlyUser: (slot: number) => boolean;
}

/** Advanced keys. The keyboard stores them in a pool of slots, and keys are bound to a slot. */
export interface AdvancedSlots {
  /**
   * Saves the form's settings in a slot and binds the selected key to it. Returns whether the key has these settings
   * now. If the user typed a slot that is in use, the key gets its current content instead.
   */
  applyAdvancedKey(mode: AdvancedMode): Promise<boolean>;
  readAdvancedKeys(): Promise<boolean>;
  deleteAdvancedKey(mode: AdvancedMode): Promise<boolean>;
  /** Shows the settings of the slot that the user typed, in the form of the slot's type. */
  showNamedSlot(mode: AdvancedMode): void;
  /** Shows the slot that the selected key is bound to. */
  syncAdvancedControlsFromSelection(): void;
  refreshAdvancedKeySelects(): void;
  renderAdvancedSummary(): void;
}

export function createAdvancedSlots(studio: Studio, availability: AdvancedRemapAvailability): AdvancedSlots {
  const { state, dom, page } = studio;
  const forms = new Map<string, AdvancedForm>();
  /** Slot numbers in the forms that belong to the selected key. They are removed when the selection changes. */
  const shownSlots = new Map<AdvancedForm, { text: string; typed: boolean }>();

  function allForms(): AdvancedForm[] {
    if (forms.size === 0) {
      for (const form of collectAdvancedForms(dom.advancedRemaps)) forms.set(form.mode, form);
    }
    return [...forms.values()];
  }

  const formFor = (mode: string) => allForms().find((form) => form.mode === mode) ?? null;

  function highestSlot(): number {
    const { manager } = state;
    return Math.max(0, ((isHeSdkManager(manager) && manager.maxSlots) || POOL_SLOTS) - 1);
  }

  async function readPool(manager: HeSdkManager): Promise<AdvancedKeySlot[]> {
    state.advancedKeys = await readAdvancedPool(manager);
    page.keymap.renameBindings();
    renderAdvancedSummary();
    return state.advancedKeys;
  }

  function showSlotNumber(form: AdvancedForm, slot: number, { typed = false } = {}): void {
    form.slot.value = String(slot);
    shownSlots.set(form, { text: form.slot.value, typed });
  }

  function isTyped(form: AdvancedForm): boolean {
    const number = shownSlots.get(form);
    return !number || number.typed || number.text !== form.slot.value;
  }

  function load(entry: AdvancedKeySlot, { reveal = false } = {}): void {
    const form = formFor(advancedTypeOf(entry));
    if (!form) return;
    showSlotNumber(form, entry.index);
    if (reveal) form.drawer.open = true;
    if (form.duration && entry.duration) form.duration.value = String(entry.duration);
    for (const [place, range] of form.travel.entries()) {
      const point = entry.travelPoints?.[place];
      if (point !== undefined) page.ranges.setRangeValue(range, point);
    }
    for (const [place, select] of [form.keyA, form.keyB].entries()) {
      if (select) setKeySelectValue(page, select, codeForSdkKeyLike(state, entry.keys?.[place]));
    }
  }

  function contentOf({ keys = [], name }: AdvancedKeySlot): string {
    const names = keys.map((key) => actionName(state, key)).filter(Boolean);
    return names.join(" + ") || name || "Slot in use";
  }

  const slotLabel = (entry: AdvancedKeySlot) =>
    `${advancedTypeOf(entry)} #${entry.index} ${contentOf(entry)}`;

  function renderAdvancedSummary(): void {
    for (const { mode, label, summary } of allForms()) {
      const entries = state.advancedKeys.filter((entry) => advancedTypeOf(entry) === mode);
      const rows = entries.map((entry) => ({ index: entry.index, text: contentOf(entry) }));
      showSlots(summary, rows, `No ${label} keys read`);
    }
  }

  /** Runs one step of a longer turn on the keyboard. Throws if it fails, which ends the turn. */
  async function step<Result>(label: string, task: () => Promise<Result>): Promise<Result> {
    const result = await page.core.writeHardware(label, task);
    if (result === null) throw new Error(`${label} failed.`);
    return result;
  }

  const sdkKey = (source: SdkKeySource) => toSdkKey(page.core.sdkExports(), source);

  /** Returns the slot to bind. If the user typed a slot that is in use, its content isn't changed. */
  async function slotWith(
    manager: HeSdkManager,
    { mode, payload, named, typed, isOnlyUser }: Wish,
  ): Promise<Placed<AdvancedKeySlot> & { reused?: AdvancedKeySlot }> {
    const save = (task: () => Promise<Placed<AdvancedKeySlot>>) => step(`${mode} save`, task);
    // If other keys use the slot too, they keep it as it is.
    if (named === null || !(typed || isOnlyUser(named))) return save(() => saveSlot(manager, mode, payload));
    await step("Advanced keys read", () => readPool(manager));
    const inUse = advancedKeyByIndex(state, named);
    if (!inUse) return save(() => saveSlot(manager, mode, { ...payload, index: named }));
    if (typed) return { index: named, reused: inUse };
    return save(() =>
      canBeReplaced(inUse)
        ? rewriteSlot(manager, inUse, mode, payload, sdkKey)
        : saveSlot(manager, mode, payload),
    );
  }

  return {
    renderAdvancedSummary,

    async applyAdvancedKey(mode) {
      const form = formFor(mode);
      if (!form) return false;
      const source = `${mode} skipped`;
      if (availability.advancedRemapUnavailable(advancedRemapForMode(mode)?.id ?? "")) {
        page.core.log(source, advancedRemapUnavailableMessage(page.identity.deviceDisplayName()));
        return false;
      }
      const missing = "Select a key and configure the action.";
      const target = bindingTarget(studio, source, missing);
      if (!target) return false;
      const payload = advancedPayload(studio, form);
      const named = readSlotInput(form.slot, { max: highestSlot() });
      if (!payload || !named.ok) {
        page.core.log(source, payload ? `Use slot 0-${highestSlot()} or leave it empty for Auto.` : missing);
        return false;
      }

      const { key, layer } = target;
      // If the user has selected another key meanwhile, its form must not show this slot.
      const isChosen = () => selectedPrimaryKey(state) === key && state.layer === layer;
      const typed = isTyped(form);
      if (named.index !== null) showSlotNumber(form, named.index, { typed });
      const wish: Wish = {
        mode,
        payload,
        named: named.index,
        typed,
        isOnlyUser(slot) {
          const action = state.keyMaps[layer].get(key.index);
          const isUser = action !== undefined && advancedIndexFromKey(action) === slot;
          return isUser && keysOfSlot(state, ADVANCED, slot).length === 1;
        },
      };
      let reused = "";
      // All in one turn, so that the key's next change comes after this one.
      const bound = await page.keymap.bindKeysVerified("Advanced key bind", layer, async (manager) => {
        const place = await slotWith(manager, wish);
        const { index, replaced } = place;
        if (place.reused) {
          reused = `${advancedTypeOf(place.reused) || mode} #${index}`;
          if (isChosen()) load(place.reused, { reveal: true });
        } else if (isChosen()) showSlotNumber(form, index);
        if (replaced) page.core.log("Advanced key overwritten", `${slotLabel(replaced)}, which no key used`);
        await manager.setAdvancedKeys({ key: sdkKey(key), advKey: { index }, layer });
        // The key gets its name from the slot.
        await readPool(manager);
        return [{ index: key.index, mapping: { code1: ADVANCED, hidCode: index, code3: index, code4: 0 } }];
      });
      if (bound) page.profiles?.saveActiveProfile();
      else await page.keymap.readAgain("Advanced keys read", readPool);
      page.heWorkspace.renderKeyboard();
      if (bound && reused) {
        page.core.log(
          "Advanced slot reused",
          `${reused} already exists. Delete the slot first to overwrite it.`,
        );
      }
      return bound && !reused;
    },

    async readAdvancedKeys() {
      const pool = await page.core.writeHardware("Advanced keys read", () =>
        page.keymap.inDeviceTurn(readPool),
      );
      if (!pool) return false;
      page.advanced.syncAdvancedControlsFromSelection();
      page.heWorkspace.renderKeyboard();
      return true;
    },

    async deleteAdvancedKey(mode) {
      const form = formFor(mode);
      if (!form) return false;
      const { index } = readSlotInput(form.slot, { required: true, max: highestSlot() });
      if (index === null) {
        page.core.log(`${mode} delete skipped`, `Enter a slot between 0 and ${highestSlot()}.`);
        return false;
      }
      const deleted = await emptySlot(studio, {
        label: "Advanced key delete",
        name: `Advanced slot #${index}`,
        remove: (manager) => manager.delKey(index),
        read: readPool,
        isThere: () => advancedKeyByIndex(state, index) !== null,
        keys: () => keysOfSlot(state, ADVANCED, index),
      });
      page.heWorkspace.renderKeyboard();
      if (deleted) page.profiles?.saveActiveProfile();
      return deleted;
    },

    showNamedSlot(mode) {
      const form = formFor(mode);
      if (!form) return;
      // The user typed this number. If its slot is free, it stays when another key is selected.
      shownSlots.delete(form);
      const { index } = readSlotInput(form.slot, { max: highestSlot() });
      const entry = index === null ? null : advancedKeyByIndex(state, index);
      if (!entry) return;
      load(entry);
      showSlotNumber(form, entry.index, { typed: true });
    },

    syncAdvancedControlsFromSelection() {
      availability.endAdvancedTicks();
      availability.renderBindButtons();
      for (const [form, { text }] of shownSlots) if (form.slot.value === text) form.slot.value = "";
      shownSlots.clear();
      const [key, ...others] = getSelectedKeys(state);
      const slot = key && others.length === 0 ? advancedIndexFromKey(getDisplayKey(state, key)) : null;
      const entry = slot === null ? null : advancedKeyByIndex(state, slot);
      if (entry) load(entry);
    },

    refreshAdvancedKeySelects() {
      for (const { mode, keyA, keyB } of allForms()) {
        const [first, second] = ADVANCED_KEY_DEFAULTS[mode];
        page.keymap.populateKeySelect(keyA, keyA.value || first);
        if (keyB) page.keymap.populateKeySelect(keyB, keyB.value || second);
      }
    },
  };
}
