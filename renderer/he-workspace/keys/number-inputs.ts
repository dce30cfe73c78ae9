import { clamp } from "../../core/texts";

/** Reads the slot that the user typed. `index` is null if the field is blank or holds no slot. */
export function readSlotInput(
  input: { value: string },
  { required = false, max = 31 } = {},
): { ok: boolean; index: number | null } {
  const text = input.value.trim();
  if (!text) return { ok: !required, index: null };
  const index = Number(text);
  const ok = Number.isInteger(index) && index >= 0 && index <= max;
  return { ok, index: ok ? index : null };
}

/** Reads the number that the user typed, rounded and within the field's limits, and shows it in the field. */
export function readNumberInput(input: HTMLInputElement): number {
  const number = clamp(Math.round(Number(input.value)), Number(input.min), Number(input.max));
  input.value = String(number);
  return number;
}
