/*
 * Ties the keyboard model on screen to the firmware target whose id is in the page's address. The
 * id is read anew at each call, so the address is the only place that holds it. The link works
 * both ways: the target's layout can be shown, and a model chosen by the user can be written back
 * as its target's id.
 */
import type { Studio } from "../../core/page";
import type { FirmwareIdentity, FirmwareTarget } from "../../devices/he-keyboard/firmware-manifest";

/** A firmware image that the page's address names for a trial installation. */
export interface FirmwareValidation {
  localFirmwareValidationTarget(): FirmwareTarget | null;
  localFirmwareValidationIsEnabled(identity: FirmwareIdentity): boolean;
  /** Shows the image's keyboard model. Returns false if there is no image. */
  applyLocalFirmwareValidationLayout(): Promise<boolean>;
  /** Updates the address to the model that the user chose. */
  syncLocalFirmwareValidationTargetForLayout(modelKey: string): void;
}

const PARAMETER = "ovhe_firmware_validation";

export function createFirmwareValidation({ state, page }: Studio): FirmwareValidation {
  const targetId = () => new URL(location.href).searchParams.get(PARAMETER) ?? "";
  const target = () => page.firmware?.firmwareTargetById(targetId()) ?? null;

  return {
    localFirmwareValidationTarget: target,

    localFirmwareValidationIsEnabled(identity) {
      const id = targetId();
      // An identity without a target gives undefined, which equals no id. Only after a match does
      // page.firmware decide.
      if (!id || id !== identity.target?.id) return false;
      return page.firmware?.firmwareLocalValidationIsActionable(identity) ?? false;
    },

    async applyLocalFirmwareValidationLayout() {
      const modelKey = target()?.layout ?? "";
      if (!state.rawLayouts.has(modelKey)) return false;
      if (modelKey !== state.layoutName) await page.readIn.setLayout(modelKey);
      return true;
    },

    syncLocalFirmwareValidationTargetForLayout(modelKey) {
      const current = targetId();
      const chosen = current && page.firmware?.firmwareTargetForLayout(modelKey)?.id;
      // An address without the parameter stays without it, and a model without a target leaves the
      // current id in place.
      if (!chosen || chosen === current) return;
      const address = new URL(location.href);
      address.searchParams.set(PARAMETER, chosen);
      // Replacing the history entry means that choosing a model adds no step for the back button.
      history.replaceState(history.state, "", address);
    },
  };
}
