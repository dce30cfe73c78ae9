/*
 * Assembles the SOCD section. The editor is made first because the rules take the draft from it
 * and have it redraw, and the controls get both. Reading, deleting or choosing a single slot isn't
 * in the returned object, so those stay inside the section.
 */
import type { Studio } from "../../core/page";
import { bindSocdControls } from "./controls";
import { createSocdEditor, type SocdEditor } from "./editor";
import { createSocdRules, type SocdRules } from "./rules";

export interface Socd
  extends Pick<SocdRules, "ingestSocd" | "readSocd" | "applySocdPower" | "applySocd" | "clearSocd">,
    Pick<
      SocdEditor,
      | "editedSocdSlot"
      | "slotForSocdPair"
      | "stageSocdRule"
      | "clearSocdDraft"
      | "renderSocdModes"
      | "renderSocdSummary"
    > {}

/** Creates SOCD: pairs of opposing keys, and which of them counts while both are held. */
export function createSocd(studio: Studio): Socd {
  const editor = createSocdEditor(studio);
  const rules = createSocdRules(studio, editor);
  bindSocdControls(studio, editor, rules);
  // Taking the methods out of their objects works because they are closures that don't use `this`.
  const { ingestSocd, readSocd, applySocdPower, applySocd, clearSocd } = rules;
  const { editedSocdSlot, slotForSocdPair, stageSocdRule, clearSocdDraft } = editor;
  const { renderSocdModes, renderSocdSummary } = editor;
  return {
    readSocd,
    ingestSocd,
    applySocdPower,
    applySocd,
    clearSocd,
    editedSocdSlot,
    slotForSocdPair,
    stageSocdRule,
    clearSocdDraft,
    renderSocdModes,
    renderSocdSummary,
  };
}
