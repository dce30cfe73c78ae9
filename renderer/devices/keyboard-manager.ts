import type { RawLayout } from "../registry/key-records";

/** The layout that a keyboard's manager is told to work with: the layout file under the board's own name. */
export type SdkLayout = RawLayout & { readonly product: string };

/** What the page relies on in the manager of any open keyboard, whatever its family. */
export interface KeyboardManager {
  readonly hidDevice: HIDDevice | null;
  /** Holds its settings in memory; there is no keyboard. */
  readonly isPreview?: boolean;
  on(name: string, handler: (value?: unknown) => void): unknown;
  setLayout(layout: SdkLayout): void;
  openDevice(device: HIDDevice): Promise<HIDDevice | null | undefined>;
  close?(): unknown;
  getSDKVersion?(): string;
  /** Keyboards behind a receiver: notices when the keyboard leaves it. */
  startReceiverMonitoring?(): void;
  /** Its receiver lost it, because it sleeps, is far away or was switched to another connection. */
  readonly isOutOfReach?: boolean;
}

/** What a family adds to its SDK's managers. */
export interface SdkAdapter {
  /** Once, right after the page has made the manager. */
  prepareManager(
    manager: KeyboardManager,
    page: { getLayoutName: () => string; getFirmwareModel: () => string },
  ): void;
  /** After connecting and before each hardware access. */
  syncDeviceIdentity(manager: KeyboardManager): void;
}
