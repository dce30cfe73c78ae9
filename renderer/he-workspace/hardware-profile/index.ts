import type { Studio } from "../../core/page";
import { bindHardwareProfile } from "./controls";
import { createFieldDiagnostics, type FieldDiagnostics } from "./field-diagnostics";
import { createHardwareProfileFile, type HardwareProfileFile } from "./profile-file";

export interface HardwareProfile
  extends FieldDiagnostics,
    Pick<HardwareProfileFile, "reportUnfinishedImport"> {}

/** The hardware profile file, and console functions that show a keyboard's memory slot by slot. */
export function createHardwareProfile(studio: Studio): HardwareProfile {
  const file = createHardwareProfileFile(studio);
  bindHardwareProfile(studio, file);
  return { ...createFieldDiagnostics(studio), reportUnfinishedImport: file.reportUnfinishedImport };
}
