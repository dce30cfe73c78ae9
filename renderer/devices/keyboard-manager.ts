import type { RawLayout } from "../registry/key-records";

/** The layout that a keyboard's manager gets: the layout file with the board's own name. */
export type SdkLayout = RawLayout & { readonly product: string };

/** The members that the page uses in the manager of any open keyboard. */
export interface KeyboardManager {
  readonly hidDevice: HIDDevice | null;
  /** True for a preview, which has no keyboard and keeps its settings in memory. */
  readonly isPreview?: boolean;
  on(name: string, handler: (value?: unknown) => void): unknown;
  setLayout(layout: SdkLayout): void;
  openDevice(device: HIDDevice): Promise<HIDDevice | null | undefined>;
  close?(): unknown;
  getSDKVersion?(): string;
  /** Starts to check if the receiver loses its keyboard. Only keyboards with a receiver have this. */
  startReceiverMonitoring?(): void;
  /**
   * True if the receiver lost the keyboard, because it sleeps, is too far away or uses another connection.
   */
  readonly isOutOfReach?: boolean;
}

/** Functions that a family adds to its SDK's managers. */
export interface SdkAdapter {
  /** Called once, right after the page has created the manager. */
  prepareManager(
    manager: KeyboardManager,
    page: { getLayoutName: () => string; getFirmwareModel: () => string },
  ): void;
  /** Called after connecting and before each hardware access. */
  syncDeviceIdentity(manager: KeyboardManager): void;
}
