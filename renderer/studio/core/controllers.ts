import type { FirmwareIdentity, FirmwareTarget } from "../../devices/he-keyboard/firmware-manifest";
import type { KeyboardManager } from "../../devices/keyboard-manager";
import type { SelectionOptions } from "./panels";
import type { FirmwareSession, FirmwareStage, FirmwareUpdateState } from "./state/firmware";
import type { GamepadMode, GamepadOverlayPhase, GamepadTransition } from "./state/gamepad";
import type { KeyMapUpdate, MappedKey } from "./state/keys";
import type { ProfileData, ProfileRecord } from "./state/profiles";

/**
 * What the page asks of its feature controllers. A controller that the page is built without leaves its slot
 * empty, and whoever calls it goes on without it.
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

/** Freeing graphics memory costs a reload when the view returns, so only a window in the tray asks for it. */
export interface SuspendOptions {
  releaseResources?: boolean;
}

export interface ProfileController {
  /** Makes the model's last profile the active one; a new model gets a Default profile. */
  activateProfileForLayout(modelKey: string, options?: { apply?: boolean }): Promise<ProfileRecord>;
  /** A device was read: its settings fill a placeholder profile, or the profile is written to it. */
  reconcileActiveProfileAfterHydration(profile: ProfileRecord): Promise<unknown>;
  /** False when the device wasn't read. */
  readDeviceIntoProfile(): Promise<boolean>;
  /** True when the settings differ from what the profile held. */
  saveActiveProfile(options?: { persist?: boolean }): boolean;
  persistProfiles(options?: { syncCloud?: boolean }): void;
  loadStoredProfiles(): Promise<unknown>;
  /** Of the settings that `page.readIn.readSettings()` names; the others still have to be verified. */
  rememberVerifiedHardwareProfile(): void;
  forgetVerifiedHardwareProfile(): void;
  synchronizeCloudProfiles(): Promise<boolean>;
  handleExternalProfileStoreChange(event: StorageEvent): void;
  setProfileSelectOpen(open: boolean): void;
  closeProfileIconPicker(options?: { restoreFocus?: boolean }): void;
  closeProfileManager(): void;
  requestNewProfile(options: { keepManagerOpen: boolean }): Promise<unknown>;
  /** The active profile, as a file. */
  exportProfile(): void;
  importProfile(file: File): Promise<unknown>;
  /** The profile that the keyboard had before its firmware update. */
  downloadFirmwareProfileBackup(): void;
  dismissProfileStorageNotice(): void;
  dismissSignedOutNotice(): void;
  scheduleAccountSettingsSave(): void;
  factoryResetKeyboard(): Promise<unknown>;

  // For a firmware update, which leaves the keyboard with factory settings
  currentProfile(): ProfileRecord | null;
  /** The settings on the page. */
  snapshotProfileState(): ProfileData;
  /** These bring one part of a profile onto the keyboard, and fail when it doesn't hold it then. */
  writeProfileKeyMapSnapshot(data: ProfileData): Promise<unknown>;
  writeProfileTriggerSnapshot(data: ProfileData): Promise<unknown>;
  writeProfileLightingSnapshot(data: ProfileData): Promise<unknown>;
  writeProfilePollRateSnapshot(data: ProfileData): Promise<unknown>;
  writeProfileWinLockSnapshot(data: ProfileData): Promise<unknown>;
  /** Asks nobody. `hydrated`: the Default profile holds the factory settings; else it does after the next connection. */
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
  /** False when the sign-in form isn't on the gate. */
  focusGateAuthPanel(): boolean;
  continueProfileAuthWithGoogle(): Promise<unknown>;
  sendProfileEmailOtp(): Promise<unknown>;
  verifyProfileEmailOtp(): Promise<unknown>;
  /** Draws the sign-in form too. */
  setProfileAuthMessage(message: string): void;
  openAccountManager(): void;
  closeAccountManager(): void;
  toggleAccountEmailVisibility(): void;
  requestAccountAvatarUpload(): void;
  signOutProfileAccount(): Promise<unknown>;
  /** Asks twice; `final` deletes. */
  requestDeleteProfileAccount(options?: { final: boolean }): Promise<unknown>;
  /** The last button works once the confirmation is typed. */
  syncDeleteAccountConfirmation(): void;
  closeDeleteAccountFinalConfirmation(): void;
  rememberPeripheral(record: PeripheralRecord): Promise<boolean> | boolean;
  rememberConnectedPeripheral(): Promise<boolean> | boolean;
}

/** A device that was used, as the account remembers it. */
export interface PeripheralRecord {
  peripheralType: string;
  modelKey: string;
  displayName: string;
}

export interface FirmwareController {
  /** Without one: the session of this page. */
  firmwareSessionIsActive(session?: FirmwareSession | null): boolean;
  /** As it was stored, for a page that was closed during an update. */
  savedFirmwareSession(): Promise<FirmwareSession | null>;
  firmwareUpdateBusy(): boolean;
  /** The update goes first: before any device, or only with its own keyboard once its dialog was closed. */
  firmwareUpdateClaims(device?: HIDDevice | null): boolean;
  firmwareStageNeedsBootloader(stage: FirmwareStage): boolean;
  firmwareStageNeedsApp(stage: FirmwareStage): boolean;
  isFirmwareBootloaderDevice(device: HIDDevice): boolean;
  isFirmwareAppDevice(device: HIDDevice): boolean;
  activeFirmwareAppDevice(): HIDDevice | null;
  connectFirmwareBootloader(auto: boolean): Promise<boolean>;
  resumeFirmwareAppFromConnectEvent(device: HIDDevice): Promise<boolean>;
  resumeFirmwareFromBootloader(device?: HIDDevice): Promise<boolean>;
  /** The keyboard of the update has left: those that run now are others. */
  ignoreRunningKeyboards(): Promise<void>;
  openFirmwareRecoveryForSelectedBootloader(devices: readonly HIDDevice[]): boolean;
  restorePendingFirmwareSession(): Promise<boolean>;
  probeConnectedFirmwareProtocolIdentity(device: HIDDevice): Promise<unknown>;
  /** An update that was saved and that this page doesn't know yet. Never fails. */
  unknownFirmwareSession(): Promise<FirmwareSession | null>;
  prepareFirmwareCompletionAfterAppConnect(
    unknown?: Promise<FirmwareSession | null>,
  ): Promise<{ pending: boolean }>;
  completeFirmwareUpdateAfterHydration(completion: {
    pending: boolean;
  }): Promise<false | { completed: boolean; gamepadTransitionStarted: boolean }>;
  setFirmwareRuntime(patch: Partial<FirmwareUpdateState>): void;
  updateFirmwareSession(patch: Partial<NonNullable<FirmwareUpdateState["session"]>>): Promise<unknown>;
  /** The connected keyboard needs an update before its newer features work. */
  firmwareUpdateRequired(): boolean;
  /** An update that had to put the keyboard back into its controller mode: that is done, or it failed. */
  finalizeFirmwareUpdateAfterController(): Promise<unknown>;
  markFirmwareControllerSetupError(reason: string): Promise<unknown>;
  clearFirmwareReconnectTimer(): void;
  scheduleFirmwareAppReconnect(): void;
  scheduleFirmwareBootloaderReconnect(): void;
  acquireFirmwareWakeLock(): Promise<unknown>;
  releaseFirmwareWakeLock(): Promise<unknown>;
  hideFirmwareAvailableNotice(options?: { immediate?: boolean }): void;
  /** Until a newer version is there. */
  dismissFirmwareAvailableNotice(): void;
  openFirmwarePanelFromNotice(): void;
  renderFirmwarePanel(): void;
  openFirmwareUpdateDialog(): Promise<unknown>;
  openFirmwareRecoveryDialog(): void;
  renderFirmwareOverlay(): void;
  closeFirmwareOverlay(): void;
  /** The person reads another model on the keyboard than its firmware names. */
  nameOtherFirmwareBoard(): Promise<unknown>;
  /** Asks first. */
  discardFirmwareUpdate(): Promise<unknown>;
  /** What the dialog's buttons do depends on how far the update is. */
  handleFirmwarePrimaryAction(): Promise<unknown>;
  handleFirmwareSecondaryAction(): Promise<unknown>;
  downloadFirmwareBackup(): void;

  // The manifest of firmware images
  firmwareTargetById(id: string): FirmwareTarget | null;
  firmwareTargetForLayout(modelKey: string): FirmwareTarget | null;
  firmwareLocalValidationIsActionable(identity: FirmwareIdentity): boolean;
}

export interface GamepadController {
  /** A change of the USB mode that is still under way. */
  activeGamepadTransition(): GamepadTransition | null;
  /** Begins such a change, in place of one that runs. What is given is written when the keyboard is back. */
  armGamepadTransition(
    mode: GamepadMode,
    options?: Partial<Pick<GamepadTransition, "applyPreset" | "updates" | "layer" | "persist" | "standard">>,
  ): void;
  clearGamepadTransition(): void;
  scheduleGamepadReconnect(): void;
  /** Tells the keyboard to change its USB mode. False when it refused. */
  writeGamepadHardwareMode(mode: GamepadMode): Promise<boolean>;
  /** The browser lets the page use the keyboard in this mode. */
  rememberApprovedMode(mode: GamepadMode): void;
  gamepadModeFromDevice(device?: HIDDevice | null): GamepadMode | "";
  gamepadModeLabel(mode: string): string;
  /** Keeps changes of the Main layer in the preset of a mode; the keyboard's own mode has none. */
  recordGamepadPresetEntries(mode: GamepadMode, updates: readonly KeyMapUpdate[]): void;
  /** What brings the Main layer into a mode; none of its controls stays for the keyboard's own mode. */
  gamepadPresetUpdates(mode: GamepadMode, options?: { standard?: boolean }): KeyMapUpdate[];
  mappedGamepadEntries(layer: "default" | "fn"): { index: number; target: MappedKey }[];
  clearLingeringGamepadMappings(): Promise<boolean>;
  restoreGamepadMappingsAfterReconnect(mode: GamepadMode): Promise<boolean>;
  finishGamepadTransition(transition: GamepadTransition): Promise<boolean>;
  closeGamepadOverlay(): void;
  setGamepadOverlayPhase(phase: GamepadOverlayPhase, options?: { mode?: GamepadMode; detail?: string }): void;
  renderGamepadControls(): void;
  renderGamepadSurface(): void;
  supportsGamepad(): boolean;
  /** `forceModeCommand` and `forcePreset` repeat them for the mode that is on already. */
  setGamepadMode(
    mode: GamepadMode,
    options?: { forceModeCommand?: boolean; forcePreset?: boolean; persist?: boolean; standard?: boolean },
  ): Promise<boolean>;
  readGamepadMappings(): Promise<boolean>;
  /** Gives the selected keys of the shown layer the mode's standard controls, else their factory action. */
  restoreGamepadKeyDefault(): Promise<boolean>;
  /** Stages the control, and gives it to the selected keys. */
  chooseGamepadTarget(code: string): Promise<unknown>;
  /** Lets the person choose the keyboard that has come back as another USB device. */
  approveReturnedKeyboard(): Promise<void>;
  /** A drawing of the control, as markup of the studio's own. */
  gamepadGlyphMarkup(target: MappedKey): string;
}

/** When the mode ends, `page.navigation.resumeHeldRoute()` follows where the person went meanwhile. */
export interface CleanupController {
  syncCleanupMode(): void;
  toggleCleanupMode(): Promise<unknown>;
  /** False while the key map of an interrupted session still has to go back to the keyboard. */
  recoverCleanupModeIfNeeded(): Promise<boolean>;
  handleDisconnect(): void;
  /** Another window has paused a keyboard's keys or given them back. */
  handleStorageChange(): void;
}

/** How the profiles of a device family are taken from its page and its device, and written to them. */
export interface ProfileDriver {
  /** Resolves when the device has taken or refused what was changed last. */
  settled?(): Promise<void>;
  /** The settings on the page; nothing when there are none. */
  snapshot(): ProfileData | null | undefined;
  /** For a device that was never read. */
  neutral(): ProfileData | null | undefined;
  /** Onto the page only. */
  apply(data: ProfileData, options: { silent: boolean }): unknown;
  /** Onto the device, and proves it. True too when there is none. Fails with what the device didn't take. */
  sync(profile: Pick<ProfileRecord, "name" | "data">, options: { logResult: boolean }): Promise<unknown>;
  /** Reads the device again. */
  hydrate(): Promise<unknown>;
  /** Without it: as long as the family's keyboard is open. */
  connected?(): boolean;
  /** False for a device that profiles can't reset. */
  readonly factoryReset?: boolean;
}

/** What a key of a mechanical keyboard does, on the layer on screen. */
export interface MechanicalLegend {
  readonly text: string;
  readonly action: string;
  readonly title: string;
  /** The key has nothing of its own there and does what it does on Base. */
  readonly isInherited: boolean;
}

export interface MechanicalController {
  readonly profileDriver: ProfileDriver;
  attachManager(manager: KeyboardManager): void;
  detachManager(): void;
  hydrate(): Promise<boolean>;
  setTab(tab: string): void;
  setBackgrounded(backgrounded: boolean): void;

  // What the 3D view shows of the keyboard, and what is done there
  selectedIndexes(): Iterable<number>;
  selectKey(index: number, additive: boolean): void;
  setSelection(indices: Iterable<number>, options?: SelectionOptions): void;
  clearSelection(): void;
  keyLegends(): Iterable<readonly [index: number, legend: MechanicalLegend]>;
  lightingPreview(): {
    lighting: object;
    keyColors: ReadonlyMap<number, unknown>;
    knobLighting: object | null;
  };
  /** The keyboard's page came on screen or left it, or shows it another way. */
  syncLightingPreview(): void;
  /** Shows a key of this computer's keyboard pressed. False when the board doesn't have it. */
  previewPhysicalKey(index: number, pressed: boolean): boolean;
}

/** A 2.4 GHz receiver names the keyboard behind it only once it was asked. */
export interface RProReceivers {
  resolveRProReceivers(devices: readonly HIDDevice[]): Promise<void>;
  /** Empty until the receiver was asked, and when it named no keyboard. */
  rProReceiverModel(device: HIDDevice): string;
  rProReceiverError(device: HIDDevice): string;
}

/** The workspace of a device that isn't a keyboard. */
interface PeripheralController {
  readonly profileDriver: ProfileDriver;
  connected(): boolean;
  setSkin(skin: string): unknown;
  /** The card stands for the device that is open. */
  matchesCard(modelKey: string, skin?: string): boolean;
  skin(): string;
  setVisible(visible: boolean): void;
  setSection(section: string): void;
  setBackgrounded(backgrounded: boolean, options?: SuspendOptions): void;
}

export interface HeadsetController extends PeripheralController {
  connect(options?: { request?: boolean; device?: HIDDevice }): Promise<boolean>;
  open(options: { skin: string }): Promise<unknown>;
  /** The headset has come back while its page is open. */
  reconnect(): Promise<boolean>;
  /** The profile's data with the changes that the headset took and the profile doesn't have yet. */
  withUnsavedChanges(data: ProfileData): ProfileData;
  /** Why the window must stay on screen, or nothing. */
  backgroundBlocker(): string;
}

export interface MouseController extends PeripheralController {
  /** `quick` only asks a mouse that slept whether it is awake by now. */
  connect(options?: { request?: boolean; device?: HIDDevice; quick?: boolean }): Promise<boolean>;
  connectionError(): string;
  /** The chooser was closed without a choice. */
  connectionCancelled(): boolean;
  connectionAsleep(): boolean;
  /** The profile's data with the DPI stage that the person has chosen on the mouse itself. */
  withOwnDpiStage(data: ProfileData): ProfileData;
  /** Before the profile is brought onto a mouse with several onboard slots. False when it can't be. */
  returnToProfileSlot(): Promise<boolean>;
  /** The mouse holds the profile. */
  keepProfileSlot(): void;
  modelKey(): string;
  selectModel(modelKey: string): Promise<boolean>;
  open(options: { modelKey: string; skin: string }): Promise<boolean>;
  /** What a button of the mouse can do, as a click on it shows it; for the local test mode. */
  openControl(control: string, options?: { buttonIndex?: number }): boolean;
  closeControl(): void;
}

export interface TypingTestController {
  /** Its section has opened. */
  show(): void;
  focusInput(): void;
  /** True when the test took the key. */
  handleKeydown(event: KeyboardEvent): boolean;
  /** Text arrives in the test's field, or has been composed there. */
  handleText(event: InputEvent | CompositionEvent): void;
  /** With the same text, unless `regenerate` asks for a new one. */
  restart(options?: { regenerate?: boolean; focus?: boolean }): void;
  /** A key of a Hall-effect keyboard has moved; depth in steps. */
  updatePressureFromDepth(index: number, depth: number): void;
}
