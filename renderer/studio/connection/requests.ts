import type { Studio } from "../../core/page";

/**
 * Shortcuts for `connectDevice`. `board` is the model that the user has confirmed, if another model looks the
 * same on USB.
 */
export interface ConnectionRequests {
  /** Lets the user choose a keyboard of this model. */
  connectChosenModel(modelKey: string, board?: string): Promise<boolean>;
  /** Connects a keyboard of this model that was approved before, without a chooser. */
  connectApprovedModel(modelKey: string, board?: string): Promise<boolean>;
  /** Lets the user choose the keyboard that has come back in another USB mode. */
  connectReturnedBoard(board: string): Promise<boolean>;
  /** Opens this device, which was approved before. */
  openApprovedDevice(device: HIDDevice, board?: string): Promise<boolean>;
}

export function createConnectionRequests({ page }: Studio): ConnectionRequests {
  return {
    connectChosenModel: (modelKey, board) => page.connection.connectDevice(false, null, board, modelKey),
    connectApprovedModel: (modelKey, board) =>
      page.connection.autoConnectApprovedDevice(null, board, modelKey),
    connectReturnedBoard: (board) => page.connection.connectDevice(false, null, board),
    openApprovedDevice: (device, board) => page.connection.connectDevice(true, device, board),
  };
}
