/*
 * If `page.firmware` is absent, disables the firmware buttons and explains why in their titles and
 * in the update texts. Otherwise it changes nothing.
 */
import type { Studio } from "../core/page";
import { setText } from "../core/texts";

/** What this version doesn't have says so. */
export function turnOffMissingFeatures({ dom, page }: Studio): void {
  if (page.firmware) return;
  const text = "Not available in this version";
  for (const button of [dom.gateFirmwareRecoveryButton, dom.firmwareUpdateButton]) {
    if (!button) continue;
    button.disabled = true;
    button.title = text;
  }
  setText(dom.firmwareUpdateStatus, "Firmware updates");
  setText(dom.firmwareUpdateDescription, text);
}
