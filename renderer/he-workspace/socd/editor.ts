import type { Studio } from "../../core/page";
import type { SocdRule } from "../../core/state/he-settings";
import { clamp, setText } from "../../core/texts";
import { hidCodeOf } from "../../devices/he-keyboard/numbers";
import { isHeSdkManager } from "../../devices/he-keyboard/sdk-types";
import { SOCD_MAX_SLOTS, SOCD_MODES } from "../../devices/he-keyboard/socd-protocol";
import { showSegments } from "../../ui/segments";
import { setKeySelectValue } from "../keys/key-select";
import { findKeyByCode, keyCodeByHidCode } from "../keys/library";
import { readSlotInput } from "../keys/number-inputs";
import { availableSocdIndex, slotForPair, socdEditorView, socdRuleForPair } from "./editor-view";
import { drawSocdMode } from "./preview";
import { createSlotList } from "./slot-list";

export interface SocdEditor {
  /** Returns the rule in the controls, or the reason why it can't be saved. */
  socdDraft(): { rule: SocdRule | null; refusal: string };
  /** Returns the slot of the rule in the editor, or null if none is being edited. */
  editedSocdSlot(): number | null;
  /**
   * Returns the slot for a ready-made rule: the one that has this pair already, else the usual one, else a free one. If
   * all are in use, logs that and returns null.
   */
  slotForSocdPair(key1: string, key2: string, usual: number): number | null;
  /** Puts a rule into the editor. `applySocd` then writes it. */
  stageSocdRule(rule?: { key1?: string; key2?: string; slot?: number; mode?: number }): void;
  /** Begins a new rule. Returns false if all slots are in use. */
  startNewSocdRule(): boolean;
  /** Puts a saved rule into the editor. Returns false if the slot is empty. */
  selectSocdRule(index: number): boolean;
  /** Notes that the user has changed the rule in the editor. */
  editSocdRule(): void;
  /** Discards the rule in the editor. Call this when other rules replace the saved ones. */
  clearSocdDraft(): void;
  /** Shows the saved rule in the editor again, after all rules were read. */
  reloadSocdEditor(): void;
  /** Shows the lowest free slot if the editor shows this one, which was emptied. Without `index`, always does so. */
  leaveSocdSlot(index?: number): void;
  renderSocdModes(): void;
  renderSocdSummary(): void;
}

/** Opposing keys that players use, the most common first. */
const PAIRS = [
  ["KeyA", "KeyD"],
  ["KeyW", "KeyS"],
  ["ArrowLeft", "ArrowRight"],
  ["ArrowUp", "ArrowDown"],
] as const;

export function createSocdEditor(studio: Studio): SocdEditor {
  const { state, dom, page } = studio;
  const slots = createSlotList(studio);
  /** True once the user has begun or chosen a rule. Until then, the editor only shows the rule in its slot. */
  let started = false;
  /** Model of the keyboard whose rules the editor shows. */
  let model = "";

  /** Keyboards may have fewer slots than the reports have room for. */
  function capacity(): number {
    const { manager } = state;
    const offered = isHeSdkManager(manager) ? manager.maxSocdSlots : undefined;
    return clamp(offered ?? SOCD_MAX_SLOTS, 1, SOCD_MAX_SLOTS);
  }

  const editorSlot = () => readSlotInput(dom.socdIndexInput, { required: true, max: capacity() - 1 }).index;
  const ruleAt = (slot: number | null) => state.socdList.find(({ index }) => index === slot) ?? null;

  function socdDraft(): ReturnType<SocdEditor["socdDraft"]> {
    const index = editorSlot();
    const [keyCode1, keyCode2] = [dom.socdKey1, dom.socdKey2].map(({ value }) => usageOf(value));
    if (!keyCode1 || !keyCode2) return { rule: null, refusal: "Choose two keys." };
    if (keyCode1 === keyCode2) return { rule: null, refusal: "Choose two different keys." };
    if (index === null) return { rule: null, refusal: `Use slot 0-${capacity() - 1}.` };
    return { rule: { index, keyCode1, keyCode2, model: state.socdMode }, refusal: "" };
  }

  function show({ index, keyCode1, keyCode2, model }: SocdRule): void {
    dom.socdIndexInput.value = String(index);
    setKeySelectValue(page, dom.socdKey1, keyCodeByHidCode(state, keyCode1));
    setKeySelectValue(page, dom.socdKey2, keyCodeByHidCode(state, keyCode2));
    state.socdMode = Number(model) || 0;
  }

  function renderSocdModes(): void {
    const { socdModeGroup: group } = dom;
    const labels = SOCD_MODES.map(({ label }) => label);
    showSegments(group, labels, state.socdMode, chooseSocdMode);
    for (const button of group.querySelectorAll("button")) button.disabled = !dom.socdPowerToggle.checked;
  }

  function disable(button: HTMLButtonElement, disabled: boolean): void {
    if (!page.core.buttonFeedbackActive(button)) button.disabled = disabled;
  }

  /** Updates the editor's controls and texts. */
  function showEditor(): void {
    const enabled = dom.socdPowerToggle.checked;
    const selects = [dom.socdKey1, dom.socdKey2];
    const [first = "", second = ""] = selects.map(({ value }) => value);
    const view = socdEditorView({
      enabled,
      rules: state.socdList,
      capacity: capacity(),
      slot: editorSlot(),
      started,
      draft: socdDraft().rule,
      sameKey: first !== "" && first === second,
    });
    dom.socdWorkspace.classList.toggle("is-disabled", !enabled);
    dom.socdWorkspace.setAttribute("aria-disabled", String(!enabled));
    for (const select of selects) {
      select.disabled = !enabled;
      page.selects.refresh(select);
    }
    renderSocdModes();
    disable(dom.applySocdButton, !view.canSave);
    disable(dom.newSocdButton, !view.canAdd);
    if (!page.core.buttonFeedbackActive(dom.applySocdButton)) setText(dom.applySocdButton, view.action);
    setText(dom.socdSlotCount, view.count);
    setText(dom.socdEditorEyebrow, view.eyebrow);
    setText(dom.socdEditorTitle, view.title);
    setText(dom.socdEditorHint, view.hint);
    dom.socdEditorHint.hidden = !view.hint;
    dom.socdEditorHint.dataset.tone = view.tone;
    drawSocdMode(dom.socdWorkspace.querySelector("[data-socd-sends]") as HTMLElement, state.socdMode);
    for (const [place, select] of selects.entries()) {
      const name = select.selectedOptions[0]?.label || String(place + 1);
      for (const mark of dom.socdWorkspace.querySelectorAll(`[data-socd-key="${place + 1}"]`))
        setText(mark, name);
    }
  }

  function renderSocdSummary(): void {
    dom.socdPowerToggle.checked = state.socdPower;
    if (model !== state.layoutName) forget();
    const saved = ruleAt(editorSlot());
    if (!started && saved) show(saved);
    slots.show(state.socdList.slice(0, capacity()), started ? editorSlot() : null);
    showEditor();
    page.canvas.drawKeys();
  }

  function edit(): void {
    started = true;
    page.core.clearButtonFeedback(dom.applySocdButton);
    renderSocdSummary();
  }

  function chooseSocdMode(mode: number): void {
    state.socdMode = mode;
    edit();
  }

  function selectSocdRule(index: number): boolean {
    const rule = ruleAt(index);
    if (!rule) return false;
    show(rule);
    edit();
    return true;
  }

  function leave(): void {
    started = false;
    dom.socdIndexInput.value = String(availableSocdIndex(state.socdList, capacity()) ?? 0);
    renderSocdSummary();
  }

  /** Resets the editor for another keyboard. */
  function forget(): void {
    model = state.layoutName;
    started = false;
    dom.socdIndexInput.value = String(state.socdList[0]?.index ?? 0);
    const [key1, key2] = unusedPair();
    setKeySelectValue(page, dom.socdKey1, key1);
    setKeySelectValue(page, dom.socdKey2, key2);
    state.socdMode = 0;
  }

  const usageOf = (code: string) => hidCodeOf(findKeyByCode(state, code));

  /** Returns the first of the usual pairs that has no rule yet. */
  function unusedPair(): readonly [string, string] {
    const hasRule = ([key1, key2]: (typeof PAIRS)[number]) =>
      socdRuleForPair(state.socdList, [usageOf(key1), usageOf(key2)]);
    return PAIRS.find((pair) => !hasRule(pair)) ?? PAIRS[0];
  }

  function tellFull(): void {
    page.core.log("SOCD slots full", `All ${capacity()} slots are in use.`);
  }

  function stageSocdRule({ key1 = "KeyA", key2 = "KeyD", slot = 0, mode = state.socdMode } = {}): void {
    dom.socdIndexInput.value = String(clamp(slot, 0, capacity() - 1));
    setKeySelectValue(page, dom.socdKey1, key1);
    setKeySelectValue(page, dom.socdKey2, key2);
    state.socdMode = mode;
    edit();
    page.core.log("SOCD staged", `${dom.socdKey1.value} / ${dom.socdKey2.value}`);
  }

  return {
    socdDraft,
    editedSocdSlot: () => (started ? editorSlot() : null),
    slotForSocdPair(key1, key2, usual) {
      const slot = slotForPair(state.socdList, capacity(), [usageOf(key1), usageOf(key2)], usual);
      if (slot === null) tellFull();
      return slot;
    },

    stageSocdRule,
    selectSocdRule,
    editSocdRule: edit,
    renderSocdModes,
    renderSocdSummary,
    // The same as for another keyboard.
    clearSocdDraft() {
      model = "";
    },

    startNewSocdRule() {
      const slot = availableSocdIndex(state.socdList, capacity());
      if (slot === null) {
        tellFull();
        return false;
      }
      const [key1, key2] = unusedPair();
      stageSocdRule({ key1, key2, slot, mode: 0 });
      dom.socdKey1.focus();
      return true;
    },

    reloadSocdEditor() {
      const [first] = state.socdList;
      if (started && selectSocdRule(editorSlot() ?? -1)) return;
      if (first) selectSocdRule(first.index);
      else leave();
    },

    leaveSocdSlot(index) {
      if (index === undefined || index === editorSlot()) leave();
      else renderSocdSummary();
    },
  };
}
