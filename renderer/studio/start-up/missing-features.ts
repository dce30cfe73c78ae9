import type { Studio } from "../core/page";

/** A button whose feature this version doesn't have says so. */
export function turnOffMissingFeatures({ dom, page }: Studio): void {
  const missing = [
    ...(page.profiles
      ? []
      : [...dom.accountTriggers, dom.profileSelectButton, dom.exportProfileButton, dom.importProfileInput]),
    ...(page.firmware ? [] : [dom.gateFirmwareRecoveryButton]),
  ];
  for (const control of missing) {
    if (!control) continue;
    control.disabled = true;
    const shown = control instanceof HTMLInputElement ? control.parentElement : control;
    if (shown) shown.title = "Not available in this version";
  }
}
