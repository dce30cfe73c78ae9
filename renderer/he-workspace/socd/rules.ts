import type { HeSdkManager } from "../../devices/he-keyboard/sdk-types";
import type { Studio } from "../../studio/core/page";
import { errorMessage } from "../../studio/core/texts";
import { normalizeSocdList, normalizeSocdRule } from "../keys/setting-lists";
import type { SocdEditor } from "./editor";
import { socdRuleMatchesDraft } from "./editor-view";
import { readSocdMemory, sendSocdList } from "./memory";

/** `renderShortcuts` is off where the caller draws the strip under the keyboard itself. */
interface SocdOptions {
  renderShortcuts?: boolean;
}

/** The keyboard's pairs of opposing keys. True when what was asked for is there; the log tells why it isn't. */
export interface SocdRules {
  readSocd(): Promise<boolean>;
  applySocdPower(enabled: boolean, options?: SocdOptions): Promise<boolean>;
  /** Saves the pair in the editor. */
  applySocd(options?: SocdOptions): Promise<boolean>;
  readSocdSlot(index: number): Promise<boolean>;
  deleteSocd(index: number): Promise<boolean>;
  /** Switches off, and deletes all pairs. */
  clearSocd(options?: SocdOptions): Promise<boolean>;
}

export function createSocdRules(
  { state, dom, page }: Studio,
  editor: Pick<
    SocdEditor,
    "socdDraft" | "selectSocdRule" | "reloadSocdEditor" | "leaveSocdSlot" | "renderSocdSummary"
  >,
): SocdRules {
  /**
   * Judged by what the keyboard gives back, also when the answer to the write got lost. That is what the page shows
   * then, whatever came of the change.
   */
  async function change(
    label: string,
    write: (manager: HeSdkManager) => Promise<void>,
    refusal: () => string,
    { renderShortcuts = true }: SocdOptions = {},
  ): Promise<boolean> {
    const done = await page.core.writeHardware(label, () =>
      page.keymap.inDeviceTurn(async (manager) => {
        const failure = await write(manager).then(() => null, errorMessage);
        // A lost answer would leave the page with what was there before.
        const memory = await readSocdMemory(manager).catch(() => readSocdMemory(manager));
        Object.assign(state, memory);
        const reason = refusal();
        if (reason) throw new Error(failure ?? reason);
        return true;
      }),
    );
    editor.renderSocdSummary();
    if (renderShortcuts) page.sidePanel.renderAxisBars();
    if (done) page.profiles?.saveActiveProfile();
    return done ?? false;
  }

  const ruleAt = (slot: number) => state.socdList.find(({ index }) => index === slot);
  const powerRefusal = (wanted: boolean) =>
    state.socdPower === wanted ? "" : "SOCD power did not pass firmware read-back.";

  return {
    async readSocd() {
      const memory = await page.core.writeHardware("SOCD read", () =>
        page.keymap.inDeviceTurn(readSocdMemory),
      );
      if (!memory) return false;
      Object.assign(state, memory);
      editor.reloadSocdEditor();
      return true;
    },

    applySocdPower: (enabled, options) =>
      change(
        enabled ? "SOCD enabled" : "SOCD disabled",
        async (manager) => {
          await manager.setSocdPower(enabled);
        },
        () => powerRefusal(enabled),
        options,
      ),

    async applySocd(options) {
      const { rule, refusal } = editor.socdDraft();
      if (!rule) {
        page.core.log("SOCD skipped", refusal);
        editor.renderSocdSummary();
        return false;
      }
      const power = dom.socdPowerToggle.checked;
      return change(
        "SOCD",
        async (manager) => {
          const { socdList } = await readSocdMemory(manager);
          await manager.setSocdPower(power);
          await sendSocdList(manager, [...socdList, rule]);
        },
        () =>
          socdRuleMatchesDraft(ruleAt(rule.index), rule)
            ? powerRefusal(power)
            : `SOCD slot #${rule.index} did not pass firmware read-back.`,
        options,
      );
    },

    async readSocdSlot(index) {
      const read = await page.core.writeHardware("SOCD slot read", () =>
        page.keymap.inDeviceTurn(async (manager) => ({
          rule: normalizeSocdRule(await manager.getSocdByIndex(index)),
        })),
      );
      if (!read) return false;
      const others = state.socdList.filter((rule) => rule.index !== index);
      state.socdList = normalizeSocdList([...others, read.rule]);
      if (read.rule) editor.selectSocdRule(index);
      else editor.leaveSocdSlot(index);
      return read.rule !== null;
    },

    async deleteSocd(index) {
      const deleted = await change(
        "SOCD delete",
        async (manager) => {
          const { socdList } = await readSocdMemory(manager);
          await sendSocdList(
            manager,
            socdList.filter((rule) => rule.index !== index),
          );
        },
        () => (ruleAt(index) ? `SOCD slot #${index} was still present after deletion.` : ""),
      );
      if (deleted) editor.leaveSocdSlot(index);
      return deleted;
    },

    async clearSocd(options) {
      const cleared = await change(
        "SOCD clear",
        async (manager) => {
          await manager.setSocdPower(false);
          await sendSocdList(manager, []);
        },
        () =>
          state.socdPower || state.socdList.length > 0
            ? "SOCD disable and clear did not pass firmware read-back."
            : "",
        options,
      );
      if (cleared) editor.leaveSocdSlot();
      return cleared;
    },
  };
}
