import type { Studio } from "../../core/page";
import type { SocdRule } from "../../core/state/he-settings";
import { errorMessage } from "../../core/texts";
import type { HeSdkManager } from "../../devices/he-keyboard/sdk-types";
import type { SocdEditor } from "./editor";
import { socdRuleMatchesDraft } from "./editor-view";
import { readSocdMemory, type SocdMemory, sendSocdList } from "./memory";
import { normalizeSocdList, normalizeSocdRule } from "./stored-rules";

/** What a write changes. */
interface Change {
  readonly power?: true;
  /** The changed slot, or "all". */
  readonly slot?: number | "all";
}

/** Set `renderShortcuts` to false if the caller redraws the strip under the keyboard itself. */
interface SocdOptions {
  renderShortcuts?: boolean;
}

/** Reads and changes the SOCD rules on the keyboard. Each function returns whether it succeeded, and logs why not. */
export interface SocdRules {
  readSocd(): Promise<boolean>;
  applySocdPower(enabled: boolean, options?: SocdOptions): Promise<boolean>;
  /** Saves the rule in the editor. */
  applySocd(options?: SocdOptions): Promise<boolean>;
  readSocdSlot(index: number): Promise<boolean>;
  deleteSocd(index: number): Promise<boolean>;
  /** Switches SOCD off and deletes all rules. */
  clearSocd(options?: SocdOptions): Promise<boolean>;
}

export function createSocdRules(
  { state, dom, page }: Studio,
  editor: Pick<
    SocdEditor,
    | "socdDraft"
    | "holdSocdSlot"
    | "selectSocdRule"
    | "reloadSocdEditor"
    | "leaveSocdSlot"
    | "renderSocdSummary"
  >,
): SocdRules {
  /** Shows what the keyboard has after a write. It may have just lost an earlier change of something else. */
  function takeOver({ socdPower, socdList }: SocdMemory, { power, slot }: Change): void {
    const isChanged = ({ index }: SocdRule) => slot === "all" || slot === index;
    if (power) state.socdPower = socdPower;
    state.socdList = normalizeSocdList([
      ...state.socdList.filter((rule) => !isChanged(rule)),
      ...socdList.filter(isChanged),
    ]);
  }

  /**
   * Changes the rules and reads them back. What was read decides whether the change succeeded, even if the answer to
   * the write was lost.
   */
  async function change(
    label: string,
    changed: Change,
    write: (manager: HeSdkManager) => Promise<void>,
    refusal: () => string,
    { renderShortcuts = true }: SocdOptions = {},
  ): Promise<boolean> {
    const done = await page.core.writeHardware(label, () =>
      page.keymap.inDeviceTurn(async (manager) => {
        const failure = await write(manager).then(() => null, errorMessage);
        // If this answer is lost too, ask again: the page would show the old rules.
        takeOver(await readSocdMemory(manager).catch(() => readSocdMemory(manager)), changed);
        const reason = refusal();
        if (reason) throw new Error(failure ?? reason);
        return true;
      }),
    );
    editor.renderSocdSummary();
    if (renderShortcuts) page.sidePanel.renderAxisBars();
    if (done) {
      page.profiles?.saveActiveProfile();
      page.readIn.checkLater("socd");
    }
    return done ?? false;
  }

  const ruleAt = (slot: number) => state.socdList.find(({ index }) => index === slot);
  const powerRefusal = (wanted: boolean) =>
    state.socdPower === wanted ? "" : "SOCD power did not pass firmware read-back.";

  return {
    async readSocd() {
      if (!(await page.readIn.changesChecked())) return false;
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
        { power: true },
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
      const release = editor.holdSocdSlot(rule);
      const saved = await change(
        "SOCD",
        { power: true, slot: rule.index },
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
      release();
      return saved;
    },

    async readSocdSlot(index) {
      if (!(await page.readIn.changesChecked())) return false;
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
        { slot: index },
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
        { power: true, slot: "all" },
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
