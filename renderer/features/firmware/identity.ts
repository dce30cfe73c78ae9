/*
 * Works out which firmware the connected keyboard has and which target belongs to it. The probe
 * asks the keyboard itself and leaves the answer in the shared state. The other checks pass the
 * layout, the app model and the installed version to the manifest and judge the identity that it
 * resolves. They resolve it again at each call, so their answers follow the current state.
 */
import type { StudioState } from "../../core/state";
import { errorMessage } from "../../core/texts";
import {
  type FirmwareIdentity,
  type FirmwareTarget,
  firmwareUpdateIsActionable,
  formatFirmwareVersion,
  normalizeFirmwareModel,
} from "../../devices/he-keyboard/firmware-manifest";
import {
  handshakeFirmwareApp,
  isFirmwareAppDevice,
  type ProductInfo,
  queryFirmwareProductInfo,
} from "../../devices/he-keyboard/firmware-updater";
import { pause } from "../../devices/hid/pause";
import type { FirmwareContext } from "./context";

export type ProtocolIdentity = NonNullable<StudioState["firmwareProtocolIdentity"]>;

export interface FirmwareIdentities {
  /** Asks the keyboard's firmware for its identity. Never throws. */
  probeConnectedFirmwareProtocolIdentity(device?: HIDDevice | null): Promise<ProtocolIdentity | null>;
  /**
   * Returns null if the model is empty after normalizing. A version alone doesn't identify a
   * keyboard.
   */
  firmwareProtocolIdentityFromProductInfo(info: ProductInfo): ProtocolIdentity | null;
  firmwareIdentityForConnectedDevice(): FirmwareIdentity;
  /**
   * Returns a target only for a connected keyboard whose identity is exact and not blocked;
   * otherwise null.
   */
  verifiedConnectedFirmwareTarget(): FirmwareTarget | null;
  firmwareIdentityMatchesConnectedTarget(identity: FirmwareIdentity): boolean;
  /** Returns the connected keyboard's device. Its handle may claim to be open long after the keyboard has restarted. */
  connectedFirmwareAppDevice(): Promise<HIDDevice | null>;
  /** Returns the firmware that the dialog is about. */
  activeFirmwareTarget(): FirmwareTarget | null;
  /** Returns true if the connected keyboard needs an update for its newer features. */
  firmwareUpdateRequired(): boolean;
}

/** Pause that the firmware needs between two different commands. */
const AFTER_HANDSHAKE_MS = 80;
/**
 * Position of the version among the fields of the product info, counted from 0.
 */
const VERSION_FIELD = 5;

export function createFirmwareIdentities(context: FirmwareContext): FirmwareIdentities {
  const { state, dom, page, manifest, parts } = context;

  function firmwareProtocolIdentityFromProductInfo(info: ProductInfo): ProtocolIdentity | null {
    const bModel = normalizeFirmwareModel(info.bModel);
    return bModel ? { bModel, version: formatFirmwareVersion(info.fields[VERSION_FIELD]) } : null;
  }

  function firmwareIdentityForConnectedDevice(): FirmwareIdentity {
    // A layout chosen for local validation takes precedence over the one that Studio has loaded.
    return manifest.resolveFirmwareIdentity({
      layout: page.modes.localFirmwareValidationTarget()?.layout ?? state.layoutName,
      appModel: parts.firmwareAppModel(),
      currentVersion: parts.installedFirmwareVersion(),
    });
  }

  function verifiedConnectedFirmwareTarget(): FirmwareTarget | null {
    if (!page.core.hasDevice()) return null;
    const { target, status, blocked } = firmwareIdentityForConnectedDevice();
    return status === "exact" && !blocked ? target : null;
  }

  /** Returns true if the user has named the model. Only they know which 61-size board it is. */
  function isNamedBoard(identity: FirmwareIdentity): boolean {
    // An empty physical layout means that the user has named none, so it must not count as a
    // match.
    return (
      page.modes.localFirmwareValidationIsEnabled(identity) ||
      (state.connectedPhysicalLayout !== "" && state.connectedPhysicalLayout === identity.target?.layout)
    );
  }

  return {
    firmwareProtocolIdentityFromProductInfo,
    firmwareIdentityForConnectedDevice,
    verifiedConnectedFirmwareTarget,

    // The default applies only if the argument is left out. An explicit null means no device and
    // gives null.
    async probeConnectedFirmwareProtocolIdentity(device = state.manager?.hidDevice ?? null) {
      // Cleared before anything is awaited, so that the previous keyboard's identity can't be
      // taken for this one's while the probe runs or after it ends early.
      state.firmwareProtocolIdentity = null;
      if (!device || !isFirmwareAppDevice(device)) return null;
      try {
        await handshakeFirmwareApp(device);
        await pause(AFTER_HANDSHAKE_MS);
        const identity = firmwareProtocolIdentityFromProductInfo(await queryFirmwareProductInfo(device));
        state.firmwareProtocolIdentity = identity;
        if (identity) {
          page.core.log("Firmware identity verified", `${identity.bModel} ${identity.version}`.trim());
        }
        return identity;
      } catch (error) {
        // The identity may have been set before the error, so it is cleared again. The state and
        // the returned null then agree.
        state.firmwareProtocolIdentity = null;
        page.core.log("Firmware identity probe skipped", errorMessage(error));
        return null;
      }
    },

    firmwareIdentityMatchesConnectedTarget(identity) {
      if (identity.blocked || !identity.target) return false;
      // A migration changes the model, so the keyboard can't confirm the target by an exact match.
      // The user's own choice of board takes its place.
      if (identity.status === "model-migration") return page.core.hasDevice() && isNamedBoard(identity);
      // Compares with the target as resolved now, so an identity that was determined for another
      // keyboard no longer matches.
      return identity.status === "exact" && verifiedConnectedFirmwareTarget()?.id === identity.target.id;
    },

    async connectedFirmwareAppDevice() {
      const device = parts.activeFirmwareAppDevice();
      if (!device) return null;
      try {
        const approved = await navigator.hid.getDevices();
        // After a restart, the browser may list the same keyboard as a new object. The product ID
        // and name then decide, so two keyboards of the same model can't be told apart here.
        const isSame = (other: HIDDevice) =>
          other === device ||
          (isFirmwareAppDevice(other) &&
            other.productId === device.productId &&
            other.productName === device.productName);
        // Returns the handle that Studio already holds, not the listed one that matched it.
        return approved.some(isSame) ? device : null;
      } catch {
        // If the browser can't list its devices, there is nothing to disprove the handle, so it is
        // kept.
        return device;
      }
    },

    activeFirmwareTarget() {
      const { phase, session, identity } = state.firmwareUpdate;
      // While a model is being chosen for recovery, the choice in the list counts, even if a
      // session or an identity names another target.
      if (phase === "recovery-select") return manifest.firmwareTargetById(dom.firmwareRecoveryModel.value);
      // The saved session comes first, because an update in progress must keep its target. Then
      // come the dialog's identity and, last, the layout. Each step is used only if the one before
      // it gives nothing.
      return (
        (session && manifest.firmwareTargetById(session.targetId)) ??
        identity?.target ??
        manifest.firmwareTargetForLayout(state.layoutName)
      );
    },

    // Stays false until the keyboard's data has been loaded, even if it is connected.
    firmwareUpdateRequired: () =>
      page.core.hasDevice() &&
      Boolean(state.deviceData) &&
      firmwareUpdateIsActionable(firmwareIdentityForConnectedDevice()),
  };
}
