import type { FirmwareTarget } from "../../devices/he-keyboard/firmware-manifest";
import type { FirmwareContext } from "./context";

/**
 * The two 61-size boards look alike on USB, and either runs the other's firmware. Only the user can read which one it
 * is, and gets it the firmware that is right for it.
 */
export interface FirmwareBoard {
  /** What the connected keyboard may be instead, if the studio has the firmware for that. */
  otherFirmwareBoard(): FirmwareTarget | null;
  /** Asks first. */
  nameOtherFirmwareBoard(): Promise<void>;
  /** Opens the connected keyboard once more, as this model. */
  openAsFirmwareBoard(layout: string): Promise<boolean>;
}

export function createFirmwareBoard({ state, page, manifest, parts }: FirmwareContext): FirmwareBoard {
  function otherFirmwareBoard(): FirmwareTarget | null {
    const { appModel, currentVersion, target } = parts.firmwareIdentityForConnectedDevice();
    const mayBe = ({ id, sha256, layout }: FirmwareTarget) =>
      id !== target?.id &&
      sha256 !== "" &&
      !manifest.resolveFirmwareIdentity({ layout, appModel, currentVersion }).blocked;
    return (target && manifest.targets.find(mayBe)) ?? null;
  }

  async function openAsFirmwareBoard(layout: string): Promise<boolean> {
    const device = state.manager?.hidDevice;
    if (!device || !(await page.connection.disconnectCurrentKeyboard())) return false;
    return page.connection.connectDevice(true, device, layout);
  }

  return {
    otherFirmwareBoard,
    openAsFirmwareBoard,

    async nameOtherFirmwareBoard() {
      const board = otherFirmwareBoard();
      if (!board) return;
      const name = `${page.identity.layoutDisplayName(board.layout)} (${board.displayName})`;
      const question = `Does the label on this keyboard say ${name}? If so, Studio will show it as that model, with its profiles and its firmware.`;
      if (window.confirm(question)) await openAsFirmwareBoard(board.layout);
    },
  };
}
