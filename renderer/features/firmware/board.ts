import type { FirmwareTarget } from "../../devices/he-keyboard/firmware-manifest";
import type { FirmwareContext } from "./context";

/**
 * Lets the user name the model of a 61-size board. The two models look alike on USB, and each runs the other's
 * firmware, so only the label on the keyboard shows which firmware is right.
 */
export interface FirmwareBoard {
  /** Returns the other model that the connected keyboard may be, if Studio has firmware for it. */
  otherFirmwareBoard(): FirmwareTarget | null;
  /** Asks the user whether the keyboard is the other model, then opens it as that. */
  nameOtherFirmwareBoard(): Promise<void>;
  /** Opens the connected keyboard again, as this model. */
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
