import type { Studio } from "../core/page";

/** A button whose feature this version doesn't have says so. */
export function turnOffMissingFeatures({ dom, page }: Studio): void {
  const { gateFirmwareRecoveryButton: button } = dom;
  if (page.firmware || !button) return;
  button.disabled = true;
  button.title = "Not available in this version";
}
