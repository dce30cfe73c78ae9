import type { Studio } from "../../core/page";
import type { SocdRule } from "../../core/state/he-settings";
import { pick } from "../../core/stored";
import { writeSetting } from "../setting-write";
import type { SocdEditor } from "./editor";
import { socdRuleMatchesDraft } from "./editor-view";
import { readSocdMemory, type SocdMemory, sendSocdList } from "./memory";
import { normalizeSocdList, normalizeSocdRule } from "./stored-rules";

type Edit = (memory: SocdMemory) => SocdMemory;

interface Change {
  readonly device: HIDDevice | null | undefined;
  readonly edit: Edit;
  /** True if the edit changes whether SOCD is on. */
  readonly power?: boolean;
  /** The changed slot, or "all". */
  readonly slot?: number | "all";
}

/** Set `renderShortcuts` to false if the caller redraws the strip under the keyboard itself. */
interface SocdOptions {
  renderShortcuts?: boolean;
}

/** Reads and changes the SOCD rules on the keyboard. Each function returns whether it succeeded, and logs why not. */
export interface SocdRules {
  /** Shows what was read, with the changes that are still being written. Null, from a failed read, changes nothing. */
  ingestSocd(memory: SocdMemory | null): void;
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
    "socdDraft" | "selectSocdRule" | "reloadSocdEditor" | "leaveSocdSlot" | "renderSocdSummary"
  >,
): SocdRules {
  const { state, dom, page } = studio;

  /** Changes since no write was running. */
  const changes: Change[] = [];
  let running = 0;
  /** What the page showed before them, and the rules that it has shown since. */
  let former: SocdMemory = state;
  let latest = state.socdList;
  const openDevice = () => state.manager?.hidDevice;

  function ingestSocd(memory: SocdMemory | null): void {
    if (!memory) return;
    const unwritten = changes.filter(({ device }) => device === openDevice());
    const { socdPower, socdList } = unwritten.reduce((memory, { edit }) => edit(memory), memory);
    latest = normalizeSocdList(socdList);
    Object.assign(state, { socdPower, socdList: latest });
  }

  /** Shows what the keyboard has after a write. It may have just lost an earlier change of something else. */
  function takeOver({ socdPower, socdList }: SocdMemory): void {
    const isChanged = ({ index }: SocdRule) => changes.some(({ slot }) => slot === "all" || slot === index);
    if (changes.some(({ power }) => power)) state.socdPower = socdPower;
    state.socdList = normalizeSocdList([
      ...state.socdList.filter((rule) => !isChanged(rule)),
      ...socdList.filter(isChanged),
    ]);
  }

  /**
   * Changes the rules on the page and on the keyboard. If the keyboard refuses a part of the change, the page and the
   * profile get what it has. If it was disconnected, it gets the change when it is back.
   */
  async function change(
    label: string,
    { power, slot }: Pick<Change, "power" | "slot">,
    edit: Edit,
    refusal: (held: SocdMemory) => string,
    { renderShortcuts = true }: SocdOptions = {},
  ): Promise<boolean> {
    if (running === 0) former = { ...pick(state, "socdPower", "socdList") };
    running += 1;
    changes.push({ device: openDevice(), edit, power, slot });
    ingestSocd(state);
    const { taken, refused, held } = await writeSetting<SocdMemory>(studio, label, {
      groups: ["socd"],
      async write(manager) {
        const before = typeof slot === "number" ? await readSocdMemory(manager) : former;
        const { socdPower, socdList } = edit(before);
        if (power) await manager.setSocdPower(socdPower);
        if (slot !== undefined) await sendSocdList(manager, socdList);
      },
      read: readSocdMemory,
      refusal,
    });
    running -= 1;
    if (running === 0) {
      // If another profile or keyboard is on the page now, it has its own rules.
      if (state.socdList === latest) {
        if (held && (taken || refused)) takeOver(held);
        else if (refused) Object.assign(state, former);
      }
      changes.length = 0;
    }
    editor.renderSocdSummary();
    if (renderShortcuts) page.sidePanel.renderAxisBars();
    page.profiles?.saveActiveProfile();
    return taken;
  }

  const ruleAt = ({ socdList }: SocdMemory, slot: number) => socdList.find(({ index }) => index === slot);
  const powerRefusal = ({ socdPower }: SocdMemory, wanted: boolean) =>
    socdPower === wanted ? "" : "SOCD power did not pass firmware read-back.";

  return {
    ingestSocd,

    async readSocd() {
      if (!(await page.readIn.changesChecked())) return false;
      const memory = await page.core.writeHardware("SOCD read", () =>
        page.keymap.inDeviceTurn(readSocdMemory),
      );
      if (!memory) return false;
      ingestSocd(memory);
      editor.reloadSocdEditor();
      return true;
    },

    applySocdPower: (enabled, options) =>
      change(
        enabled ? "SOCD enabled" : "SOCD disabled",
        { power: true },
        ({ socdList }) => ({ socdPower: enabled, socdList }),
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
      return change(
        "SOCD",
        { power: true, slot: rule.index },
        ({ socdList }) => ({ socdPower: power, socdList: [...socdList, rule] }),
        (held) =>
          socdRuleMatchesDraft(ruleAt(held, rule.index), rule)
            ? powerRefusal(held, power)
            : `SOCD slot #${rule.index} did not pass firmware read-back.`,
        options,
      );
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
      ingestSocd({ socdPower: state.socdPower, socdList: read.rule ? [...others, read.rule] : others });
      if (read.rule) editor.selectSocdRule(index);
      else editor.leaveSocdSlot(index);
      return read.rule !== null;
    },

    async deleteSocd(index) {
      const deleted = await change(
        "SOCD delete",
        { slot: index },
        ({ socdPower, socdList }) => ({
          socdPower,
          socdList: socdList.filter((rule) => rule.index !== index),
        }),
        (held) => (ruleAt(held, index) ? `SOCD slot #${index} was still present after deletion.` : ""),
      );
      if (!ruleAt(state, index)) editor.leaveSocdSlot(index);
      return deleted;
    },

    async clearSocd(options) {
      const cleared = await change(
        "SOCD clear",
        { power: true, slot: "all" },
        () => ({ socdPower: false, socdList: [] }),
        ({ socdPower, socdList }) =>
          socdPower || socdList.length > 0 ? "SOCD disable and clear did not pass firmware read-back." : "",
        options,
      );
      if (state.socdList.length === 0) editor.leaveSocdSlot();
      return cleared;
    },
  };
}
