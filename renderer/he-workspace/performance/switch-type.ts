import type { Studio } from "../../core/page";
import {
  type HeSdkManager,
  type KeySwitch,
  listed,
  type SwitchType,
} from "../../devices/he-keyboard/sdk-types";
import { getSelectedKeys } from "../keys/roles";

/** The type of switch under each key. The page may be built without these controls. */
export interface SwitchTypes {
  ingestSwitchTypes(answer: SwitchReading | null): void;
  renderAxisControls(): void;
  readAxisData(): Promise<void>;
  applyAxisToSelected(): Promise<void>;
}

interface SwitchReading {
  readonly types: SwitchType[];
  readonly keys: KeySwitch[];
}

/** Reads the switch types that the keyboard offers, and the type of each key. */
export async function readSwitchTypes(manager: HeSdkManager): Promise<SwitchReading> {
  const types = (await manager.getAxisList()) ?? (await manager.getDefaultAxisList?.()) ?? [];
  return { types, keys: listed(await manager.initKeyAxis()) };
}

export function createSwitchTypes({ state, dom, page }: Studio): SwitchTypes {
  const select = dom.axisSwitchSelect;

  function ingestSwitchTypes(answer: SwitchReading | null): void {
    if (!answer) return;
    state.axisList = answer.types;
    state.keyAxis = answer.keys;
  }

  function renderAxisControls(): void {
    if (!select) return;
    const { value: chosen } = select;
    const types = state.axisList.length > 0 ? state.axisList : [{ value: 0, title: "Default" }];
    select.replaceChildren(...types.map(switchOption));
    if ([...select.options].some(({ value }) => value === chosen)) select.value = chosen;
    page.selects.refresh(select);
  }

  return {
    ingestSwitchTypes,
    renderAxisControls,

    async readAxisData() {
      ingestSwitchTypes(await page.core.writeHardware("Switch list read", readSwitchTypes));
      renderAxisControls();
    },

    async applyAxisToSelected() {
      const type = Number(select?.value) || 0;
      const entries = getSelectedKeys(state).map(({ index }) => ({ index, switch: type }));
      if (entries.length === 0) {
        page.core.log("Switch axis skipped", "Select one or more keys.");
        return;
      }
      const answer = await page.core.writeHardware("Switch axis", (manager) => manager.setKeyAxis(entries));
      if (!answer) return;
      state.keyAxis = keysAfterWrite(state.keyAxis, entries, answer);
      page.profiles?.saveActiveProfile();
      page.readIn.checkLater("switches");
    },
  };
}

/** Returns the keys' switches after a write. Some keyboards answer with all keys, others only confirm the write. */
function keysAfterWrite(
  before: readonly KeySwitch[],
  written: readonly KeySwitch[],
  answer: Awaited<ReturnType<HeSdkManager["setKeyAxis"]>>,
): KeySwitch[] {
  const all = "success" in answer ? [] : listed(answer);
  if (all.length > 0) return all;
  return [...new Map([...before, ...written].map((entry) => [entry.index, entry])).values()];
}

function switchOption({ index, value = 0, title, name }: SwitchType): HTMLOptionElement {
  const number = String(index ?? value);
  return new Option(title ?? name ?? `Switch ${number}`, number);
}
