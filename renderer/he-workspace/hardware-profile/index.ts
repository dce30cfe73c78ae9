import type { Studio } from "../../studio/core/page";
import { createFieldDiagnostics, type FieldDiagnostics } from "./field-diagnostics";
import { createHardwareProfileFile, type HardwareProfileFile } from "./profile-file";

export interface HardwareProfile extends HardwareProfileFile, FieldDiagnostics {}

/** What a keyboard has in its memory, as a whole and slot by slot. */
export function createHardwareProfile(studio: Studio): HardwareProfile {
  return { ...createHardwareProfileFile(studio), ...createFieldDiagnostics(studio) };
}
