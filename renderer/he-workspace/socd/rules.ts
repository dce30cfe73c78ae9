import type { Studio } from "../../core/page";
import type { SocdRule } from "../../core/state/he-settings";
import type { HeSdkManager } from "../../devices/he-keyboard/sdk-types";
import { writeSetting } from "../setting-write";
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
  studio: Studio,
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
  const { state, dom, page } = studio;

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
   * Changes the rules. `write` returns what the keyboard then has to have. If the keyboard refuses a part of the change, the
   * page and the profile get what it has.
   */
  async function change(
    label: string,
    changed: Change,
    write: (manager: HeSdkManager) => Promise<SocdMemory>,
    refusal: (held: SocdMemory) => string,
    { renderShortcuts = true }: SocdOptions = {},
  ): Promise<boolean> {
    let wanted: SocdMemory | null = null;
    const { taken, held } = await writeSetting<SocdMemory>(studio, label, {
      groups: ["socd"],
      async write(manager) {
        wanted = await write(manager);
      },
      read: readSocdMemory,
      refusal,
    });
    const memory = held ?? (taken ? wanted : null);
    if (memory) takeOver(memory, changed);
    editor.renderSocdSummary();
    if (renderShortcuts) page.sidePanel.renderAxisBars();
    if (memory) page.profiles?.saveActiveProfile();
    return taken;
  }

  const ruleAt = ({ socdList }: SocdMemory, slot: number) => socdList.find(({ index }) => index === slot);
  const powerRefusal = ({ socdPower }: SocdMemory, wanted: boolean) =>
    socdPower === wanted ? "" : "SOCD power did not pass firmware read-back.";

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
          return { socdPower: enabled, socdList: state.socdList };
        },
        (held) => powerRefusal(held, enabled),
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
          return { socdPower: power, socdList: await sendSocdList(manager, [...socdList, rule]) };
        },
        (held) =>
          socdRuleMatchesDraft(ruleAt(held, rule.index), rule)
            ? powerRefusal(held, power)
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
          const { socdPower, socdList } = await readSocdMemory(manager);
          const others = socdList.filter((rule) => rule.index !== index);
          return { socdPower, socdList: await sendSocdList(manager, others) };
        },
        (held) => (ruleAt(held, index) ? `SOCD slot #${index} was still present after deletion.` : ""),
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
          return { socdPower: false, socdList: await sendSocdList(manager, []) };
        },
        ({ socdPower, socdList }) =>
          socdPower || socdList.length > 0 ? "SOCD disable and clear did not pass firmware read-back." : "",
        options,
      );
      if (cleared) editor.leaveSocdSlot();
      return cleared;
    },
  };
}
