import type { KeyboardManager } from "../../devices/keyboard-manager";

export interface SessionEnd {
  handleHeKeyboardDisconnect(options?: { navigate?: boolean }): void;
  handleMechanicalKeyboardDisconnect(
    manager: KeyboardManager,
    modelName: string,
    options?: { navigate?: boolean },
  ): void;
  /** False when there was nothing that could be trusted to be the profile's settings. */
  persistActiveKeyboardProfileBeforeDisconnect(): boolean;
  /** Why the keyboard can't be left right now; empty when it can. */
  keyboardSwitchBlockedReason(): string;
  /** Ends the studio's session; the keyboard stays plugged in and types on. Whether none is connected now. */
  disconnectCurrentKeyboard(): Promise<boolean>;
  switchKeyboardTo(family: string, modelKey: string, skin?: string): Promise<boolean>;
}
