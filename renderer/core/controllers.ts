import type { GamepadMode } from "../devices/he-keyboard/controller-modes";
import type { FirmwareIdentity, FirmwareTarget } from "../devices/he-keyboard/firmware-manifest";
import type { KeyboardManager } from "../devices/keyboard-manager";
import type { FirmwareSession, FirmwareStage, FirmwareUpdateState } from "./state/firmware";
import type { GamepadOverlayPhase, GamepadTransition } from "./state/gamepad";
import type { KeyMapUpdate, MappedKey } from "./state/keys";
import type { ProfileData, ProfileRecord } from "./state/profiles";

/**
 * The functions that the page calls on its feature controllers. If the page is built without a controller,
 * its slot is empty and callers continue without it.
 */
export interface FeatureControllers {
  readonly profiles: ProfileController;
  readonly firmware: FirmwareController;
  readonly gamepad: GamepadController;
  readonly cleanup: CleanupController;
  readonly mechanical: MechanicalController;
  readonly rProReceivers: RProReceivers;
  readonly headset: HeadsetController;
  readonly mouse: MouseController;
  readonly typingTest: TypingTestController;
}

/**
 * Options for pausing a 3D view. Set `releaseResources` only for a window in the tray, because the view then has to
 * load its model again.
 */
export interface SuspendOptions {
  releaseResources?: boolean;
}

export interface ProfileController {
  /** Activates the model's last profile. A new model gets a Default profile. */
  activateProfileForLayout(
    modelKey: string,
    options?: { apply?: boolean; isRead?: boolean },
  ): Promise<ProfileRecord>;
  /**
   * Call this after reading a device. Its settings fill a placeholder profile; any other profile is written
   * to it.
   */
  reconcileActiveProfileAfterHydration(
    profile: ProfileRecord,
    complete?: (profile: ProfileRecord) => void,
  ): Promise<unknown>;
  /** Resolves when no profile is being written to a device. */
  profileWorkEnded(): Promise<unknown>;
  /** Returns false if the device wasn't read. */
  readDeviceIntoProfile(): Promise<boolean>;
  /** Saves what was just read from the keyboard in its active profile. Call this only if the user asked for it. */
  saveDeviceSettings(): void;
  /**
   * Saves the settings on each device's screens in the profile that they show, wherever the user is. Returns true if
   * they differ from what the profile held.
   */
  saveActiveProfile(options?: { persist?: boolean }): boolean;
  persistProfiles(options?: { syncCloud?: boolean }): void;
  loadStoredProfiles(): Promise<unknown>;
  /** Remembers that the keyboard has the settings on the page, except those that weren't read. */
  rememberVerifiedHardwareProfile(): void;
  synchronizeCloudProfiles(): Promise<boolean>;
  handleExternalProfileStoreChange(event: StorageEvent): void;
  setProfileSelectOpen(open: boolean): void;
  closeProfileIconPicker(options?: { restoreFocus?: boolean }): void;
  closeProfileManager(): void;
  /** Downloads the profile that the keyboard had before its firmware update. */
  downloadFirmwareProfileBackup(): void;
  scheduleAccountSettingsSave(): void;
  factoryResetKeyboard(): Promise<unknown>;

  // Used by firmware updates, which leave the keyboard with factory settings
  currentProfile(): ProfileRecord | null;
  /** Waits until earlier edits have reached the device and the page shows what it has accepted. */
  waitForLastEdits(): Promise<void>;
  /** Returns the settings on the page. */
  snapshotProfileState(): ProfileData;
  /**
   * Shows what the keyboard has after it has lost a part of its profile. The profile keeps its own settings, and only gets
   * what the user changes from now on.
   */
  showLostSettings(show: () => void): void;
  /**
   * Each of these writes one part of a profile to the keyboard, and throws if the keyboard doesn't have it
   * afterwards.
   */
  writeProfileKeyMapSnapshot(data: ProfileData): Promise<unknown>;
  writeProfileTriggerSnapshot(data: ProfileData): Promise<unknown>;
  writeProfileLightingSnapshot(data: ProfileData): Promise<unknown>;
  writeProfilePollRateSnapshot(data: ProfileData): Promise<unknown>;
  writeProfileWinLockSnapshot(data: ProfileData): Promise<unknown>;
  /**
   * Resets without asking. If `hydrated` is true, the Default profile holds the factory settings. Otherwise
   * it gets them at the next connection.
   */
  resetDefaultProfileAfterFirmware(): Promise<{
    readonly hydrated: boolean;
    readonly profile: ProfileRecord;
  }>;

  prefetchPublicAuthConfig(): Promise<unknown>;
  initializeProfileAuth(): Promise<unknown>;
  handleProfileAuthSession(session: unknown): Promise<unknown>;
  openProfileAuth(options: { createProfile: boolean }): void;
  closeProfileAuth(): void;
  syncProfileAuthPlacement(): void;
  closeAccountManager(): void;
  closeDeleteAccountFinalConfirmation(): void;
  rememberPeripheral(record: PeripheralRecord): Promise<boolean> | boolean;
  rememberConnectedPeripheral(): Promise<boolean> | boolean;
}

/** A device that was used, as the account stores it. */
export interface PeripheralRecord {
  peripheralType: string;
  modelKey: string;
  displayName: string;
}

export interface FirmwareController {
  /** Without an argument, checks this page's session. */
  firmwareSessionIsActive(session?: FirmwareSession | null): boolean;
  firmwareUpdateBusy(): boolean;
  /**
   * Returns true if the update needs this device for itself. Once its dialog is closed, it only needs its own keyboard.
   */
  firmwareUpdateClaims(device?: HIDDevice | null): boolean;
  firmwareStageNeedsBootloader(stage: FirmwareStage): boolean;
  firmwareStageNeedsApp(stage: FirmwareStage): boolean;
  isFirmwareBootloaderDevice(device: HIDDevice): boolean;
  isFirmwareAppDevice(device: HIDDevice): boolean;
  activeFirmwareAppDevice(): HIDDevice | null;
  connectFirmwareBootloader(auto: boolean): Promise<boolean>;
  resumeFirmwareAppFromConnectEvent(device: HIDDevice): Promise<boolean>;
  resumeFirmwareFromBootloader(device?: HIDDevice): Promise<boolean>;
  /**
   * Call this when the update's keyboard was disconnected. Keyboards that are running now are different ones.
   */
  ignoreRunningKeyboards(): Promise<void>;
  openFirmwareRecoveryForSelectedBootloader(devices: readonly HIDDevice[]): boolean;
  /** Call this when a keyboard was connected or disconnected. Only a connected keyboard's own model can be recovered. */
  recheckFirmwareRecoveryModel(): void;
  restorePendingFirmwareSession(): Promise<boolean>;
  probeConnectedFirmwareProtocolIdentity(device: HIDDevice): Promise<unknown>;
  /** Returns a saved update that this page doesn't know yet. Never throws. */
  unknownFirmwareSession(): Promise<FirmwareSession | null>;
  prepareFirmwareCompletionAfterAppConnect(
    unknown?: Promise<FirmwareSession | null>,
  ): Promise<{ pending: boolean }>;
  completeFirmwareUpdateAfterHydration(completion: {
    pending: boolean;
  }): Promise<false | { completed: boolean; gamepadTransitionStarted: boolean }>;
  setFirmwareRuntime(patch: Partial<FirmwareUpdateState>): void;
  updateFirmwareSession(patch: Partial<NonNullable<FirmwareUpdateState["session"]>>): Promise<unknown>;
  /** Returns true if newer features of the connected keyboard need a firmware update. */
  firmwareUpdateRequired(): boolean;
  /**
   * Finishes an update after its last step, which returns the keyboard to its controller mode, has succeeded or failed.
   */
  finalizeFirmwareUpdateAfterController(): Promise<unknown>;
  markFirmwareControllerSetupError(reason: string): Promise<unknown>;
  clearFirmwareReconnectTimer(): void;
  scheduleFirmwareAppReconnect(): void;
  scheduleFirmwareBootloaderReconnect(): void;
  acquireFirmwareWakeLock(): Promise<unknown>;
  releaseFirmwareWakeLock(): Promise<unknown>;
  hideFirmwareAvailableNotice(options?: { immediate?: boolean }): void;
  renderFirmwarePanel(): void;
  renderFirmwareOverlay(): void;
  closeFirmwareOverlay(): void;

  // Manifest of firmware images
  firmwareTargetById(id: string): FirmwareTarget | null;
  firmwareTargetForLayout(modelKey: string): FirmwareTarget | null;
  firmwareLocalValidationIsActionable(identity: FirmwareIdentity): boolean;
}

export interface GamepadController {
  /** Returns the change of the USB mode that is in progress. */
  activeGamepadTransition(): GamepadTransition | null;
  /**
   * Starts a change of the USB mode and replaces one in progress. `updates` are written when the keyboard is
   * back.
   */
  armGamepadTransition(
    mode: GamepadMode,
    options?: Partial<Pick<GamepadTransition, "applyPreset" | "updates" | "layer" | "persist" | "standard">>,
  ): void;
  clearGamepadTransition(): void;
  scheduleGamepadReconnect(): void;
  /** Requests another USB mode from the keyboard. Returns false if it refused. */
  writeGamepadHardwareMode(mode: GamepadMode): Promise<boolean>;
  /** Remembers that the browser lets the page use the keyboard in this mode. */
  rememberApprovedMode(mode: GamepadMode): void;
  gamepadModeFromDevice(device?: HIDDevice | null): GamepadMode | "";
  gamepadModeLabel(mode: string): string;
  /** Saves changes of the Main layer in the preset of a mode. The keyboard's own mode has none. */
  recordGamepadPresetEntries(mode: GamepadMode, updates: readonly KeyMapUpdate[]): void;
  /**
   * Returns the changes that bring the Main layer into a mode. The keyboard's own mode removes all controls.
   */
  gamepadPresetUpdates(mode: GamepadMode, options?: { standard?: boolean }): KeyMapUpdate[];
  mappedGamepadEntries(layer: "default" | "fn"): { index: number; target: MappedKey }[];
  clearLingeringGamepadMappings(): Promise<boolean>;
  restoreGamepadMappingsAfterReconnect(mode: GamepadMode): Promise<boolean>;
  finishGamepadTransition(transition: GamepadTransition): Promise<boolean>;
  setGamepadOverlayPhase(phase: GamepadOverlayPhase, options?: { mode?: GamepadMode; detail?: string }): void;
  renderGamepadControls(): void;
  renderGamepadSurface(): void;
  supportsGamepad(): boolean;
  /**
   * Changes the mode. `forceModeCommand` and `forcePreset` repeat these steps even if the mode is already
   * active.
   */
  setGamepadMode(
    mode: GamepadMode,
    options?: { forceModeCommand?: boolean; forcePreset?: boolean; persist?: boolean; standard?: boolean },
  ): Promise<boolean>;
  readGamepadMappings(): Promise<boolean>;
  /**
   * Gives the selected keys of the current layer the mode's standard controls, or their factory action if
   * there are none.
   */
  restoreGamepadKeyDefault(): Promise<boolean>;
  /** Lets the user choose the keyboard that has come back as another USB device. */
  approveReturnedKeyboard(): Promise<void>;
  /** Returns a drawing of the control as trusted markup. */
  gamepadGlyphMarkup(target: MappedKey): string;
}

/**
 * Clean up mode. When it ends, `page.navigation.resumeHeldRoute()` follows the back and forward clicks made
 * during it.
 */
export interface CleanupController {
  syncCleanupMode(): void;
  toggleCleanupMode(): Promise<unknown>;
  /**
   * Returns false while the key map of an interrupted session still has to be written back to the keyboard.
   */
  recoverCleanupModeIfNeeded(): Promise<boolean>;
  handleDisconnect(): void;
  /** Handles another window pausing or restoring a keyboard's keys. */
  handleStorageChange(): void;
}

/** Options for writing a profile to a device. */
export interface SyncOptions {
  readonly logResult: boolean;
  /** False if the user didn't choose the profile: its device was opened, or the account brought newer settings. */
  readonly isChosen?: boolean;
}

/** Connects profiles with a device family: takes settings from its page and device, and writes them there. */
export interface ProfileDriver {
  /** Resolves when the device has accepted or refused the last change. */
  settled?(): Promise<void>;
  /** Returns the settings on the page, or nothing if there are none. */
  snapshot(): ProfileData | null | undefined;
  /** Returns settings for a device that was never read. */
  neutral(): ProfileData | null | undefined;
  /** Changes only the page. */
  apply(data: ProfileData, options: { silent: boolean }): unknown;
  /**
   * Writes the profile to the device and verifies it. Also returns true without a device. Throws an error
   * that names what the device refused. The page then shows what the device has.
   */
  sync(profile: Pick<ProfileRecord, "name" | "data">, options: SyncOptions): Promise<unknown>;
  /**
   * Returns the settings that were last read from the device. If this is missing, the page shows them, even while
   * changes are being written.
   */
  held?(): ProfileData;
  /** Reads the device again. */
  hydrate(): Promise<unknown>;
  /** If this is missing, the device counts as connected while the family's keyboard is open. */
  connected?(): boolean;
  /** False for devices that profiles can't reset. */
  readonly factoryReset?: boolean;
}

/** The action of a mechanical keyboard's key on the current layer. */
export interface MechanicalLegend {
  readonly text: string;
  readonly action: string;
  readonly title: string;
  /** True if the key has no action on this layer and uses the one on Base. */
  readonly isInherited: boolean;
}

/**
 * Options of a key gesture or click. `anchorIndex` is the key from which the next range or palette starts.
 */
export interface SelectionOptions {
  anchorIndex?: number | null;
  /** True while the pointer is down. Marks change, but nothing is redrawn. */
  preview?: boolean;
}

export interface MechanicalController {
  readonly profileDriver: ProfileDriver;
  /** Discards all settings on the page. Call this when the page changes to another model. */
  forgetFormerModel(): void;
  attachManager(manager: KeyboardManager): void;
  detachManager(): void;
  hydrate(): Promise<boolean>;
  setTab(tab: string): void;
  setBackgrounded(backgrounded: boolean): void;

  // Functions that the 3D view uses to show and change the keyboard
  selectedIndexes(): Iterable<number>;
  selectKey(index: number, additive: boolean): void;
  setSelection(indices: Iterable<number>, options?: SelectionOptions): void;
  clearSelection(): void;
  shownLayer(): number;
  showLayer(layer: number): void;
  keyLegends(): Iterable<readonly [index: number, legend: MechanicalLegend]>;
  lightingPreview(): {
    lighting: object;
    keyColors: ReadonlyMap<number, unknown>;
    knobLighting: object | null;
  };
  /** Call this when the keyboard's page is shown, hidden or switched to another view. */
  syncLightingPreview(): void;
  /** Shows a pressed key of the computer's keyboard. Returns false if the board doesn't have it. */
  previewPhysicalKey(index: number, pressed: boolean): boolean;
}

/** Finds out which keyboard is behind a 2.4 GHz receiver. The receiver has to be asked first. */
export interface RProReceivers {
  resolveRProReceivers(devices: readonly HIDDevice[]): Promise<void>;
  /** Returns "" until the receiver was asked, or if it named no keyboard. */
  rProReceiverModel(device: HIDDevice): string;
  rProReceiverError(device: HIDDevice): string;
}

/** The workspace of a device that isn't a keyboard. */
interface PeripheralController {
  readonly profileDriver: ProfileDriver;
  connected(): boolean;
  setSkin(skin: string): unknown;
  /** Returns true if the card belongs to the open device. */
  matchesCard(modelKey: string, skin?: string): boolean;
  skin(): string;
  setVisible(visible: boolean): void;
  setSection(section: string): void;
  setBackgrounded(backgrounded: boolean, options?: SuspendOptions): void;
}

/** The parts of the page that a mouse's or headset's workspace uses. */
export interface PeripheralPorts {
  log(message: string, detail?: string): void;
  /** Prevents other browser tabs from writing to the device. Returns false if one of them is doing so now. */
  acquireHidTabLock(): Promise<boolean>;
  releaseHidTabLock(): void;
  rememberPeripheral(record: PeripheralRecord): void;
  onConnectionChange(): void;
  /**
   * Call this when the page gets settings that aren't the profile's. Nothing is saved until the device and its profile
   * agree.
   */
  forgetShownProfile(): void;
  onSectionChange(section: string): void;
}

export interface HeadsetController extends PeripheralController {
  connect(options?: { request?: boolean; device?: HIDDevice }): Promise<boolean>;
  open(options: { skin: string }): Promise<unknown>;
  /** Call this when the headset has come back while its page is open. */
  reconnect(): Promise<boolean>;
  /**
   * Returns the profile's data with the changes that the headset has accepted and the profile doesn't have
   * yet.
   */
  withUnsavedChanges(data: ProfileData): ProfileData;
  /** Returns a function that returns what the user has changed since this call. The finish has the part "skin". */
  watchChanges(): () => readonly { readonly part: string }[];
  /** Returns why the window must stay on screen, or "". */
  backgroundBlocker(): string;
}

export interface MouseController extends PeripheralController {
  /** Connects the mouse. `quick` only checks if a sleeping mouse is awake. */
  connect(options?: { request?: boolean; device?: HIDDevice; quick?: boolean }): Promise<boolean>;
  connectionError(): string;
  /** Returns true if the user closed the chooser without a choice. */
  connectionCancelled(): boolean;
  connectionAsleep(): boolean;
  /**
   * Returns true if the open interface can't reach the mouse because it sleeps or is now connected by cable.
   */
  lostItsMouse(): Promise<boolean>;
  /** Returns the profile's data with the DPI stage that the user selected on the mouse itself. */
  withOwnDpiStage(profile: ProfileRecord): ProfileData;
  /**
   * Call this before writing the profile to a mouse with several onboard slots. Returns false if the slot
   * can't be selected.
   */
  returnToProfileSlot(): Promise<boolean>;
  /** Remembers that the mouse holds the profile. */
  keepProfileSlot(): void;
  modelKey(): string;
  selectModel(modelKey: string): Promise<boolean>;
  open(options: { modelKey: string; skin: string }): Promise<boolean>;
  /** Opens the actions of a mouse button, as a click on it does. The local test mode uses this. */
  openControl(control: string, options?: { buttonIndex?: number }): boolean;
  closeControl(): void;
}

export interface TypingTestController {
  /** Call this when the test's section has opened. */
  show(): void;
  /** Returns true if the test used the key. */
  handleKeydown(event: KeyboardEvent): boolean;
  /** Call this when a key of a Hall-effect keyboard has moved. `depth` is in steps. */
  updatePressureFromDepth(index: number, depth: number): void;
}
