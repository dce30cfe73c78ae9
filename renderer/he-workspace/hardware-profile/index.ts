import type { Studio } from "../../studio/core/page";
import { bindHardwareProfile } from "./controls";
import { createFieldDiagnostics, type FieldDiagnostics } from "./field-diagnostics";
import { createHardwareProfileFile } from "./profile-file";

export type HardwareProfile = FieldDiagnostics;

/** What a keyboard has in its memory, as a whole and slot by slot. */
export function createHardwareProfile(studio: Studio): HardwareProfile {
  bindHardwareProfile(studio, createHardwareProfileFile(studio));
  return createFieldDiagnostics(studio);
}
