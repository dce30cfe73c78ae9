import type { ProfileData } from "../../../core/state/profiles";
import {
  gamepadTargetForMapping,
  type KeyAction,
  normalizeGamepadMode,
} from "../../../devices/he-keyboard/controller-modes";
import { belongsToKeyboard } from "../../../he-workspace/advanced/bindings";
import type { ProfileContext } from "../context";
import { profileDriverForModel } from "../drivers";
import { HE_MEMBERS, HE_PARTS, type HePart, type HeProfile, membersOfPart } from "../he-profile";
import { stableProfileJson } from "../signatures";

type Signatures = Readonly<Record<string, string>>;

/**
 * Remembers the settings that are verified on the connected keyboard, so that they don't have to be read
 * again.
 */
export interface VerifiedHardware {
  /** Remembers these settings as verified, or without an argument, those from the last read. */
  rememberVerifiedHardwareProfile(data?: ProfileData): void;
  forgetVerifiedHardwareProfile(): void;
  /** Returns the signatures of the verified settings, by part. */
  verifiedHardwareSignatures(): Signatures | null;
  /**
   * Returns the settings without those that the last read lacks. When written to the keyboard, they leave the
   * missing ones unchanged.
   */
  withoutUnreadSettings(data: ProfileData): ProfileData;
}

export function partSignatures(data: ProfileData): Record<HePart, string> {
  const parts = Object.keys(HE_PARTS) as HePart[];
  const signature = (part: HePart) =>
    stableProfileJson(membersOfPart(part).map((member) => data[member] ?? null));
  return Object.fromEntries(parts.map((part) => [part, signature(part)])) as Record<HePart, string>;
}

export function createVerifiedHardware({ state, page, profiles }: ProfileContext): VerifiedHardware {
  /** Returns "" without a keyboard. */
  function connectedHardwareKey(): string {
    const device = state.manager?.hidDevice;
    if (!page.core.hasDevice() || !device) return "";
    const { vendorId, productId, productName } = device;
    return [state.layoutName, vendorId, productId, productName, state.gamepadMode].join("\\0");
  }

  /**
   * Returns true if a key has a control, a macro or something similar instead of a profile's remap. Its remap
   * can then only be found by reading.
   */
  function coversRemaps(): boolean {
    const actions = [...state.keyMaps.default.values(), ...state.keyMaps.fn.values()];
    const isCover = (action: KeyAction) => belongsToKeyboard(action) || gamepadTargetForMapping(action);
    return normalizeGamepadMode(state.gamepadMode) !== "disabled" || actions.some(isCover);
  }

  function wasRead(member: string): boolean {
    const { groups } = page.readIn.readSettings();
    return (HE_MEMBERS[member as keyof HeProfile]?.readWith ?? []).every(
      (group) => groups.has(group) || (group === "keyColors" && !state.deviceInfo?.isCustomLight),
    );
  }

  return {
    rememberVerifiedHardwareProfile(data) {
      const key = connectedHardwareKey();
      const signatures = Object.entries(partSignatures(data ?? profiles.snapshotProfileState())).filter(
        ([part]) =>
          (data || membersOfPart(part as HePart).every(wasRead)) && !(part === "keyMaps" && coversRemaps()),
      );
      state.hardwareProfile = { key, signatures: key ? Object.fromEntries(signatures) : null };
    },

    forgetVerifiedHardwareProfile() {
      state.hardwareProfile = { key: "", signatures: null };
    },

    verifiedHardwareSignatures() {
      const { key, signatures } = state.hardwareProfile;
      return key && key === connectedHardwareKey() ? signatures : null;
    },

    withoutUnreadSettings(data) {
      if (!page.core.hasDevice() || profileDriverForModel(page, data.layout)) return data;
      return Object.fromEntries(Object.entries(data).filter(([member]) => wasRead(member))) as ProfileData;
    },
  };
}
