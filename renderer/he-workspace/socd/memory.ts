import type { StudioState } from "../../core/state";
import type { SocdRule } from "../../core/state/he-settings";
import { type HeSdkManager, unwrapped } from "../../devices/he-keyboard/sdk-types";
import { SOCD_PAGE_COUNT, socdReportForPage } from "../../devices/he-keyboard/socd-protocol";
import { normalizeSocdList, normalizeSocdPower } from "./stored-rules";

/** Call these functions inside a turn on the keyboard. */

export type SocdMemory = Pick<StudioState, "socdPower" | "socdList">;

/** Reads the switch and all rules. Throws if the answer isn't complete: the next write would erase missing rules. */
export async function readSocdMemory(manager: HeSdkManager): Promise<SocdMemory> {
  const power = await manager.initSocdPower();
  if (power === null || power === undefined) throw new Error("Couldn't read whether SOCD is on.");
  const rules = unwrapped(await manager.initSocdData());
  if (!Array.isArray(rules)) throw new Error("Couldn't read the SOCD rules.");
  return { socdPower: normalizeSocdPower(power), socdList: normalizeSocdList(rules) };
}

/** Replaces all rules on the keyboard. */
export async function sendSocdList(
  manager: HeSdkManager,
  list: readonly SocdRule[],
  deviceType = "us",
): Promise<void> {
  const rules = normalizeSocdList(list);
  if (!manager.hidProtocol.sendCommand) {
    await manager.setSocdData(rules, deviceType);
    return;
  }
  for (let page = 0; page < SOCD_PAGE_COUNT; page += 1) {
    await manager.hidProtocol.sendCommand("SOCD", "set", socdReportForPage(rules, page, deviceType));
  }
  manager.socdData = rules;
}
