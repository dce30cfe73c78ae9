import type { Studio } from "../../core/page";
import { errorMessage } from "../../core/texts";
import { isVo61Layout } from "../../devices/he-keyboard/layout-detection";
import { pause } from "../../devices/hid/pause";
import { SerialQueue } from "../../devices/hid/serial-queue";
import { createProfileOwner } from "../workspaces/profile-owner";
import { createDeviceChoice } from "./choose-device";
import { reportConnectionFailure } from "./connection-failure";
import { openHeKeyboard } from "./he-session";
import { enterHeWorkspace } from "./he-workspace-entry";
import { enterMechanicalWorkspace, openMechanicalKeyboard } from "./mechanical-session";
import { missesWebHid } from "./missing-web-hid";
import { refusesModel } from "./refuses-model";
import { giveUpSession, type Session, sessionIsOpen, showSavedSettings } from "./session";
import type { MechanicalDisconnect } from "./session-end";

export interface Connection {
  /**
   * Connects a keyboard through the browser's chooser, or with `auto` one that was approved before.
   * `physicalLayout` names the 61-size board whose card the user opened. With `requestedModel` only that
   * model is accepted. Errors are shown on the gate and in the log.
   */
  connectDevice(
    auto?: boolean,
    preferredDevice?: HIDDevice | null,
    physicalLayout?: string,
    requestedModel?: string,
  ): Promise<boolean>;
  /** Returns how many connections are in progress, from the chooser to the end of reading the keyboard. */
  keyboardConnectionsInFlight(): number;
  /** Resolves when the connections in progress have succeeded or failed. */
  keyboardConnectionsSettled(): Promise<unknown>;
}

const OTHER_TAB_GOES_FIRST_MS = 1000;

export function createConnection(studio: Studio, mechanicalKeyboardLeft: MechanicalDisconnect): Connection {
  const { state, page } = studio;
  const choice = createDeviceChoice(studio);
  const owner = createProfileOwner(studio);
  const openings = new SerialQueue();
  let inFlight = 0;
  let attempts = 0;
  let settled: Promise<unknown> = Promise.resolve();

  function refuse(status: string, title: string, detail = ""): false {
    page.gate.setGateState("error", status);
    page.core.log(title, detail);
    return false;
  }

  /** Connects the wanted keyboard once the other tab has been closed, unless the user has tried again since. */
  async function connectAfterOtherTab(physicalLayout: string, requestedModel: string): Promise<void> {
    const thisAttempt = attempts;
    await page.connection.hidTabLockIsFree();
    // The other tab may be switching to another keyboard. Let it connect that one first.
    await pause(OTHER_TAB_GOES_FIRST_MS);
    if (document.hidden)
      await new Promise((shown) => addEventListener("visibilitychange", shown, { once: true }));
    if (thisAttempt !== attempts) return;
    if (await page.connection.autoConnectApprovedDevice(null, physicalLayout, requestedModel)) return;
    if (thisAttempt === attempts) page.gate.setGateState("idle", "Ready for WebHID");
  }

  async function openKeyboard(device: HIDDevice, auto: boolean, physicalLayout: string): Promise<boolean> {
    if (state.connected) {
      // Another keyboard connected in the meantime. Replace it only if the user chose this one.
      if (auto) return true;
      if (!(await page.connection.disconnectCurrentKeyboard())) return false;
    }
    page.gate.setGateState("connecting", `Opening ${page.identity.describeDevices([device])}`);
    // The saved profiles must be loaded before one of them is reconciled with the keyboard.
    await page.startUp.waitForLocalProfiles();
    // If a mouse's or headset's profiles are in use, switch to the keyboard's own.
    const giveBack = owner.handOver(state.layoutName, owner.isPeripheral());

    const mechanicalModel = page.identity.mechanicalModelForConfigDevice(device);
    const session: Session = { device, manager: null, opened: false };
    try {
      if (mechanicalModel) {
        const manager = await openMechanicalKeyboard(
          studio,
          session,
          mechanicalModel,
          mechanicalKeyboardLeft,
        );
        await enterMechanicalWorkspace(studio, session, manager, mechanicalModel);
      } else {
        // The user may have picked a keyboard of another size from the browser's list.
        const isChosen =
          isVo61Layout(physicalLayout) &&
          page.identity.studioConfigDeviceMatchesModel(device, physicalLayout);
        state.connectedPhysicalLayout = isChosen ? physicalLayout : "";
        const manager = await openHeKeyboard(studio, session);
        if (!manager) return refuse("No keyboard selected", "No keyboard selected");
        await enterHeWorkspace(studio, session, manager);
      }
      // The last step of the Linux setup is to plug the keyboard in again, which connected it.
      page.linuxSetup.closeLinuxSetup({ restoreFocus: false });
      return true;
    } catch (error) {
      // If the keyboard was unplugged, its disconnect has already informed the user and changed the page.
      const left = session.opened && !sessionIsOpen(studio, session);
      if (!left) await giveUpSession(studio, session);
      await showSavedSettings(studio);
      giveBack();
      if (owner.isPeripheral()) {
        await page.profiles?.activateProfileForLayout(state.deviceLibrary.profileModelKey, { apply: false });
      }
      if (!left) await reportConnectionFailure(studio, error, device);
      return false;
    }
  }

  async function connect(
    auto: boolean,
    preferredDevice: HIDDevice | null,
    physicalLayout: string,
    requestedModel: string,
  ): Promise<boolean> {
    if (page.modes.rProPreviewEnabled()) {
      return page.modes.openRProPreview(requestedModel || state.layoutName, state.riloSkin);
    }
    if (refusesModel(page, requestedModel)) return false;
    if (missesWebHid(page)) return false;
    attempts += 1;
    // Count this connection at once. Otherwise, another one that ends now would release the devices.
    inFlight += 1;
    // This disables the Connect button at once, so that a double-click doesn't open two choosers.
    if (!auto) page.gate.setGateState("connecting", "Opening device chooser", true);
    try {
      if (!(await page.connection.acquireHidTabLock("keyboard"))) {
        connectAfterOtherTab(physicalLayout, requestedModel).catch((error) =>
          page.core.log("Device lock failed", errorMessage(error)),
        );
        return refuse(
          "Close the other Orvanta Studio tab first",
          "Connection blocked",
          "Another Orvanta Studio tab owns the WebHID session.",
        );
      }
      const chosen = auto
        ? await choice.chooseApprovedDevice(preferredDevice)
        : await choice.chooseDevice(requestedModel);
      // Don't await the result: a mouse or headset reports errors itself.
      if ("result" in chosen) return chosen.result;
      return await openings.run(() => openKeyboard(chosen.keyboard, auto, physicalLayout));
    } catch (error) {
      await reportConnectionFailure(studio, error);
      return false;
    } finally {
      inFlight -= 1;
      if (inFlight === 0 && !state.connected) page.connection.releaseHidTabLock("keyboard");
    }
  }

  return {
    connectDevice(auto = false, preferredDevice = null, physicalLayout = "", requestedModel = "") {
      const outcome = connect(auto, preferredDevice, physicalLayout, requestedModel);
      settled = Promise.allSettled([settled, outcome]);
      return outcome;
    },
    keyboardConnectionsInFlight: () => inFlight,
    keyboardConnectionsSettled: () => settled,
  };
}
