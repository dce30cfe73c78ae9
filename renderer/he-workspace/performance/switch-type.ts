/*
 * Keeps the list of switch types and the type of each key in the shared state, and offers the
 * types in a select. A read goes through the page's hardware queue into `ingestSwitchTypes`, and
 * the select is then drawn from the state. Applying a type writes it for the selected keys,
 * updates the state, saves the profile and asks for a later check.
 */
import type { Studio } from "../../core/page";
import { finiteNumber } from "../../devices/he-keyboard/numbers";
import {
  type HeSdkManager,
  type KeySwitch,
  recordsIn,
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
  // The default list is only asked for if the first answer is null or undefined. An empty list
  // stays empty.
  const types = (await manager.getAxisList()) ?? (await manager.getDefaultAxisList?.());
  return { types: recordsIn(types), keys: switchesFrom(await manager.initKeyAxis()) };
}

/** Returns the switch type of each key, from a profile or a read. */
export function switchesFrom(answer: unknown): KeySwitch[] {
  // The sum is NaN as soon as one of the two numbers is, so an entry without a usable index or
  // switch is dropped. A switch of 0 is kept, as `??` only skips null and undefined.
  return recordsIn(answer)
    .map((entry) => ({
      index: finiteNumber(entry.index),
      switch: finiteNumber(entry.switch ?? entry.switchIndex ?? entry.value),
    }))
    .filter((entry) => !Number.isNaN(entry.index + entry.switch));
}

export function createSwitchTypes({ state, dom, page }: Studio): SwitchTypes {
  const select = dom.axisSwitchSelect;

  function ingestSwitchTypes(answer: SwitchReading | null): void {
    // After a failed read, the state keeps what it had.
    if (!answer) return;
    state.axisList = answer.types;
    state.keyAxis = answer.keys;
  }

  function renderAxisControls(): void {
    if (!select) return;
    // Read before the options are replaced, because that resets the select's value.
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
      // Some keyboards answer with all keys, others only confirm the write.
      const all = switchesFrom(answer);
      // The new entries come last, so they win. If key 5 had switch 1 and is now written with 3,
      // the map ends with 3, and keys that weren't selected keep theirs.
      const known = new Map([...state.keyAxis, ...entries].map((entry) => [entry.index, entry]));
      state.keyAxis = all.length > 0 ? all : [...known.values()];
      page.profiles?.saveActiveProfile();
      page.readIn.checkLater("switches");
    },
  };
}

function switchOption({ index, value = 0, title, name }: SwitchType): HTMLOptionElement {
  // `index` goes before `value`, and this number is what is written to the keys.
  const number = String(index ?? value);
  return new Option(title ?? name ?? `Switch ${number}`, number);
}
