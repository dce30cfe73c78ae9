/*
 * Writes the SOCD and Game Lock parts of a profile to the keyboard. Each writer works out which
 * settings the profile really chose, lets `writeVerified` write what differs, and copies what the
 * keyboard then holds into the page state. If the profile chose nothing, there is no difference,
 * so the keyboard is only read and the writer returns false.
 */
import type { SocdRule } from "../../../core/state/he-settings";
import { supportedWinLockSettings, winLockSettingsMismatch } from "../../../devices/he-keyboard/game-lock";
import { writeWinLockPayload } from "../../../he-workspace/game-lock/rules";
import { readSocdMemory, sendSocdList } from "../../../he-workspace/socd/memory";
import { normalizeSocdList } from "../../../he-workspace/socd/stored-rules";
import type { ProfileContext } from "../context";
import type { SavedHeProfile } from "../he-profile";
import { DEFAULT_PROFILE_WIN_LOCK } from "../he-profile";
import { profileFieldIsAuthoritative } from "./saved-fields";
import { writeVerified } from "./write-verified";

export async function writeSocd(context: ProfileContext, data: SavedHeProfile): Promise<boolean> {
  const { state, page } = context;
  // Only an explicit false means that SOCD is unsupported. Unknown device information lets the
  // write go ahead.
  if (state.deviceInfo?.isSocd === false) return false;
  const members = ["socdList", "socdPower"] as const;
  const isSaved = members.some((member) => profileFieldIsAuthoritative(data, member));
  // Null stands for "not chosen" and matches whatever the keyboard holds. An empty list is a
  // choice and clears the rules.
  const rules = isSaved && data.socdList !== undefined ? normalizeSocdList(data.socdList) : null;
  const power = isSaved && data.socdPower !== undefined ? Boolean(data.socdPower) : null;
  const hasRules = (held: readonly SocdRule[]) => !rules || sameRules(rules, held);
  const hasPower = (held: boolean) => power === null || power === held;

  const held = await page.keymap.inDeviceTurn((manager) =>
    writeVerified(context, manager, {
      name: "SOCD",
      read: readSocdMemory,
      difference: ({ socdPower, socdList }) =>
        hasPower(socdPower) && hasRules(socdList) ? "" : "SOCD settings did not pass firmware read-back.",
      async write(_manager, { socdPower, socdList }) {
        // Writes only the half that differs, so a retry after a partly successful write sends just
        // the rest.
        if (!hasPower(socdPower)) await manager.setSocdPower(Boolean(power));
        if (!hasRules(socdList)) await sendSocdList(manager, rules ?? []);
      },
    }),
  );
  Object.assign(state, held);
  page.socd.renderSocdSummary();
  return isSaved;
}

/**
 * Order counts: the same rules in different places are unequal. Fields are compared as numbers, so
 * "4" equals 4.
 */
function sameRules(wanted: readonly SocdRule[], held: readonly SocdRule[]): boolean {
  const fields = ["index", "model", "keyCode1", "keyCode2"] as const;
  return (
    wanted.length === held.length &&
    wanted.every((rule, place) =>
      fields.every((field) => Number(rule[field]) === Number(held[place]?.[field])),
    )
  );
}

export async function writeGameLock(context: ProfileContext, data: SavedHeProfile): Promise<boolean> {
  const { state, page } = context;
  // Members missing from a saved Game Lock count as off, but without a saved one nothing is wanted
  // at all.
  const saved = profileFieldIsAuthoritative(data, "winLock")
    ? { ...DEFAULT_PROFILE_WIN_LOCK, ...supportedWinLockSettings(data.winLock) }
    : {};
  const { is6Key, ...shortcuts } = saved as Partial<typeof DEFAULT_PROFILE_WIN_LOCK>;
  // Not every keyboard supports the six-key limit.
  const wanted = state.deviceInfo?.isAllAnd6KeySwitch === false ? shortcuts : saved;

  const held = await page.keymap.inDeviceTurn((manager) =>
    writeVerified(context, manager, {
      name: "Game Lock",
      read: async () => supportedWinLockSettings(await manager.getWinLock()),
      difference(rules) {
        const [refused] = winLockSettingsMismatch(wanted, rules) ?? [];
        return refused ? `${refused} did not pass firmware read-back.` : "";
      },
      // The payload starts from what the keyboard holds. If it has `is6Key` on and `wanted` leaves
      // that out, it is sent as on and stays unchanged.
      write: (_manager, rules) => writeWinLockPayload(state, manager, { ...rules, ...wanted }),
    }),
  );
  state.winLock = { ...state.winLock, ...held };
  page.gameLock.renderWinLockControls();
  // Nothing wanted means that the profile has no Game Lock settings to write.
  return Object.keys(wanted).length > 0;
}
