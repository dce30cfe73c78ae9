import { clamp } from "../../studio/core/texts";

/** The slot that a person typed. `index` is null when the field is blank or holds no slot. */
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

/** The whole number that the field's own limits leave of what a person typed. The field shows it from now on. */
export function readNumberInput(input: HTMLInputElement): number {
  const number = clamp(Math.round(Number(input.value)), Number(input.min), Number(input.max));
  input.value = String(number);
  return number;
}
