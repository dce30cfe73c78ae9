/*
 * Sets up a connected keyboard that exists only as an object, so that a test can use the update
 * button and see whether the device gets opened. Seed the flow first, close the handle, start the
 * update, and then read the handle's state. The hooks look the device up again at each call.
 */
import type { KeyboardManager } from "../devices/keyboard-manager";
import type { TestHooksContext } from "../studio/wiring/test-hooks";

const ALUMINIUM_61 = "DT61USQMHMHEARGB";
const B_MODEL = "VO61USQMJDLHEARGB";
const OLDER_VERSION = "3.20.02";
const CURRENT_VERSION = "3.22.03";

/** A device that counts how often it was opened. */
interface ScriptedDevice {
  opened: boolean;
  openAttempts?: number;
}

/** Test hooks for starting a firmware update. The keyboard can be opened, but doesn't respond. */
export function firmwareHooks({ state, dom, setLayout, renderFirmwarePanel }: TestHooksContext) {
  const device = () => state.manager?.hidDevice as ScriptedDevice | null | undefined;
  return {
    async seedFirmwareUpdateButtonFlow({ plCorrection = false } = {}) {
      await setLayout(ALUMINIUM_61);
      const hidDevice = {
        opened: true,
        vendorId: 0x2e3c,
        productId: 0xc368,
        productName: "VO61HE",
        collections: [{ usagePage: 0xff1b, usage: 0x91 }],
        openAttempts: 0,
        // Reopening a closed handle sets `opened` to true and raises the count, from 0 to 1 the
        // first time.
        async open() {
          this.openAttempts += 1;
          this.opened = true;
        },
      };
      const version = plCorrection ? CURRENT_VERSION : OLDER_VERSION;
      state.manager = { hidDevice, setLayout() {} } as unknown as KeyboardManager;
      state.connected = true;
      // The same model and version go into the identity below, so both sources agree.
      state.deviceData = { infos: ["", "", "", "", B_MODEL, version] };
      state.firmwareProtocolIdentity = { bModel: B_MODEL, version };
      Object.assign(state.firmwareUpdate, { session: null, phase: "", busy: false });
      renderFirmwarePanel();
      const { disabled, textContent } = dom.firmwareUpdateButton;
      return { disabled, label: textContent?.trim() ?? "" };
    },

    // Returns whether the handle is still open, so false means that it is closed or that there is
    // no device.
    closeFirmwareUpdateTestHandle(): boolean {
      const handle = device();
      if (handle) handle.opened = false;
      return Boolean(handle?.opened);
    },

    firmwareUpdateTestHandleState: () => ({
      opened: Boolean(device()?.opened),
      openAttempts: device()?.openAttempts ?? 0,
      phase: state.firmwareUpdate.phase,
    }),
  };
}
