import type { PageFunctions } from "../../core/page";

/** Chooses an action if the select offers it. */
export function setKeySelectValue(
  { selects }: Pick<PageFunctions, "selects">,
  select: HTMLSelectElement,
  code: string,
): void {
  if (![...select.options].some(({ value }) => value === code)) return;
  select.value = code;
  selects.refresh(select);
}
