/*
 * Finds the device for a connection attempt, either through the browser's chooser or among devices
 * approved earlier. Both ways end in a `Choice`: a keyboard that the caller still has to open, or
 * a result that ends the attempt. Chosen devices are routed first, and mice and headsets go to
 * their own workspaces. A bootloader is then offered to the firmware recovery before a normal
 * keyboard is looked for. Refusals set the gate's status and the log here, so the caller has
 * nothing to report for them. The count of choosers is shared between calls, so that an older call
 * notices a newer one.
 */
import type { Studio } from "../../core/page";
import { errorMessage } from "../../core/texts";
import { isOvCordaIdentity } from "../../devices/headset/identity";
import { familyForModel, modelDeviceFilters, OV_CORDA_MODEL_KEY, peripheralModel } from "../../registry";
import { BOOTLOADER_FILTER } from "../../registry/usb-identities";
import { GATE_DEVICE_FILTERS, isRProReceiver } from "../identity/config-interfaces";
import { routeDevices } from "./device-routing";
import { refusesModel } from "./refuses-model";

/** The keyboard to open, or the result if there is none. Mice and headsets are connected by their own workspaces. */
export type Choice = { readonly keyboard: HIDDevice } | { readonly result: Promise<boolean> | false };

/**
 * Carries no reason, so a message that the user needs must be shown before this is returned.
 */
const NONE: Choice = { result: false };

export interface DeviceChoice {
  /** Returns the approved devices. Receivers have been asked for their keyboard, where possible. */
  approvedDevices(): Promise<HIDDevice[]>;
  /** Shows the browser's device chooser. */
  chooseDevice(requestedModel: string): Promise<Choice>;
  /** Picks a device that was approved before, without a chooser. */
  chooseApprovedDevice(preferredDevice: HIDDevice | null): Promise<Choice>;
}

export function createDeviceChoice({ page }: Studio): DeviceChoice {
  // Each call keeps the number it got. If a first call holds 1 and a second raises this to 2, the
  // first sees 2 !== 1 and ends without setting a status.
  let choosers = 0;

  function refuse(status: string, title: string, detail: string): Choice {
    page.gate.setGateState("error", status);
    page.core.log(title, detail);
    return NONE;
  }

  /** Passes the device to its own workspace, which reports the outcome itself. */
  function handOver(modelKey: string, connect: () => Promise<boolean>): Choice {
    // `connect` is a function so that nothing starts for a refused model. Its promise is wrapped
    // in an object, so awaiting the choice doesn't wait until the mouse or headset is connected.
    return refusesModel(page, modelKey) ? NONE : { result: connect() };
  }

  async function keyboardAmong(devices: readonly HIDDevice[], requestedModel: string): Promise<Choice> {
    await page.rProReceivers?.resolveRProReceivers(devices);
    // With a requested model, another supported keyboard is no substitute: it leads to the refusal
    // below. An empty string accepts what `pickConfigDevice` finds.
    const keyboard = requestedModel
      ? devices.find((device) => page.identity.studioConfigDeviceMatchesModel(device, requestedModel))
      : page.identity.pickConfigDevice(devices);
    if (keyboard) {
      page.core.log("Selected device", page.identity.describeDevices([keyboard]));
      return { keyboard };
    }

    // Only reached without a matching keyboard. A receiver's own error explains more than "was not
    // selected", so it goes first. An empty error text falls through to the general messages.
    const receiver = devices.find(isRProReceiver);
    const receiverError = receiver && errorMessage(page.rProReceivers?.rProReceiverError(receiver) ?? "");
    if (receiverError) return refuse(receiverError, "Receiver connection unavailable", receiverError);

    const name = peripheralModel(requestedModel)?.displayName ?? "requested keyboard";
    const chosen = page.identity.describeDevices(devices);
    return requestedModel
      ? refuse(`${name} was not selected`, "No config device selected", chosen || `Choose ${name}.`)
      : refuse(
          "No normal keyboard found — if RGB is off, use Recover firmware below",
          "No config device selected",
          chosen || "Choose OV HE USB/config, or use Recover firmware if RGB is off.",
        );
  }

  /** Opens the firmware recovery for a keyboard in its bootloader, which can't be connected. */
  function takenForRecovery(devices: readonly HIDDevice[]): boolean {
    // Without a firmware controller nothing is taken, and the search for a keyboard goes on.
    const taken = page.firmware?.openFirmwareRecoveryForSelectedBootloader(devices) ?? false;
    // The recovery has its own dialog. Enable the gate's controls behind it.
    if (taken && document.body.dataset.gatePhase === "connecting")
      page.gate.setGateState("idle", "Ready to connect");
    return taken;
  }

  async function approvedDevices(): Promise<HIDDevice[]> {
    const approved = await navigator.hid.getDevices();
    await page.rProReceivers?.resolveRProReceivers(approved);
    return approved;
  }

  return {
    approvedDevices,

    async chooseDevice(requestedModel) {
      choosers += 1;
      const thisChooser = choosers;
      const name = peripheralModel(requestedModel)?.displayName ?? "the requested keyboard";
      page.core.log("Opening chooser", requestedModel ? `Select ${name}.` : "Select your device.");
      // Also list keyboards that are stuck in their bootloader, so that their card can recover them.
      const mayRecover = !requestedModel || familyForModel(requestedModel) === "he-keyboard";
      const filters = requestedModel
        ? [...modelDeviceFilters(requestedModel), ...(mayRecover ? [BOOTLOADER_FILTER] : [])]
        : [...GATE_DEVICE_FILTERS];
      // The browser closes a chooser when another one opens. That isn't the user's answer.
      const overtaken = () => choosers !== thisChooser;
      // A chooser that was replaced may reject or return an empty list. The `catch` turns the
      // rejection into an empty list, so both reach the check below. Other errors go on to the
      // caller.
      const devices = await navigator.hid
        .requestDevice({ filters })
        .catch((error) => (overtaken() ? [] : Promise.reject(error)))
        .finally(() => page.gate.settleGamepadHidChooserBeacon());
      // This must come before the routing. Otherwise, the empty list would be refused as a wrong
      // choice, over the status of the newer chooser.
      if (overtaken()) return NONE;

      const route = routeDevices(devices, Boolean(requestedModel));
      switch (route.to) {
        case "headset":
          return handOver(OV_CORDA_MODEL_KEY, () => page.workspaces.connectSelectedOvCorda(route.device));
        case "mouse":
          return handOver(route.modelKey, () =>
            page.workspaces.connectSelectedTormakMouse(route.device, route.modelKey),
          );
        case "foreign-receiver":
          return refuse(
            "This 2.4 GHz receiver belongs to a different mouse. Select the OV SELKA receiver.",
            "Unsupported receiver",
            page.identity.describeDevices(devices),
          );
        case "keyboard":
          // For a requested model outside the "he-keyboard" family the recovery is skipped, as its
          // chooser didn't list bootloaders either.
          if (mayRecover && takenForRecovery(devices)) return NONE;
          return keyboardAmong(devices, requestedModel);
      }
    },

    async chooseApprovedDevice(preferredDevice) {
      page.gate.setGateState("connecting", "Checking approved devices");
      page.core.log("Auto connect", "Checking previously approved devices.");
      if (preferredDevice && isOvCordaIdentity(preferredDevice)) {
        return handOver(OV_CORDA_MODEL_KEY, () => page.workspaces.connectSelectedOvCorda(preferredDevice));
      }
      // A preferred device that is neither a headset nor a config device isn't an error. The
      // search then goes on among the approved devices.
      if (preferredDevice && page.identity.isStudioConfigDevice(preferredDevice)) {
        page.core.log("Reconnected device detected", page.identity.describeDevices([preferredDevice]));
        return { keyboard: preferredDevice };
      }

      const approved = await approvedDevices();
      // Runs before the pick, so a bootloader that the recovery takes wins over a normal keyboard
      // in the same list.
      if (takenForRecovery(approved)) return NONE;
      const keyboard = page.identity.pickConfigDevice(approved);
      if (!keyboard) {
        return refuse(
          "No approved keyboard yet. Choose a keyboard first",
          "No approved keyboard",
          page.identity.describeDevices(approved) || "Choose a keyboard from Devices to approve it.",
        );
      }
      page.core.log("Auto selected", page.identity.describeDevices([keyboard]));
      return { keyboard };
    },
  };
}
