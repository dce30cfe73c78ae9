/**
 * The functions that the desktop app offers to the page, and the only link between the two. Browsers don't
 * have them, so check before use. Values are copied on the way. If the desktop app fails, only the error's
 * message arrives.
 */
export interface DesktopBridge {
  /** "win32", "darwin" or "linux". */
  readonly platform: string;
  readonly authRedirectUrl: string;
  readonly versions: { readonly chrome: string; readonly electron: string };
  getAppVersion(): Promise<string>;
  /** Returns the account server's address and key. */
  getPublicAuthConfig(): Promise<{ supabaseUrl: string; supabasePublishableKey: string }>;
  readonly lifecycle: DesktopLifecycle;

  readonly headsetAudio: {
    getState(): Promise<AudioState>;
    applyState(targets: { output?: AudioTarget; input?: AudioTarget }): Promise<AudioState>;
    setVolume(flow: AudioFlow, value: number): Promise<AudioEndpoint>;
    setMute(flow: AudioFlow, muted: boolean): Promise<AudioEndpoint>;
  };
  readonly headsetEqualizer: {
    getState(): Promise<EqualizerState>;
    setEnabled(enabled: boolean): Promise<EqualizerState>;
    setBand(band: number, value: number): Promise<EqualizerState>;
    setState(enabled: boolean, bands: Iterable<number>): Promise<EqualizerState>;
  };
  readonly headsetDriver: { install(): Promise<DriverInstallation> };
  /** Headset access for Windows, like `mouseHid`. On other systems the page uses WebHID. */
  readonly headsetHid: {
    query(command: number): Promise<{ supported: boolean; transport: string; bytes: number[] }>;
    setFeature(payload: Iterable<number>): Promise<{ success: boolean; transport: string }>;
  } | null;
  readonly mouseHid: {
    /** Returns six bytes for each command, in the same order. */
    tormakV2ReadShort(commands: Iterable<number>): Promise<number[][]>;
  } | null;

  openExternalAuth(url: string): Promise<true>;
  onAuthCallback(listener: (url: string) => void): Unsubscribe;
  checkForUpdates(): Promise<UpdateStatus>;
  getUpdateStatus(): Promise<UpdateStatus>;
  installUpdate(): Promise<UpdateStatus>;
  onUpdateStatus(listener: (status: UpdateStatus) => void): Unsubscribe;
}

export type Unsubscribe = () => void;

export interface DesktopLifecycle {
  /**
   * Sets the handler that is asked before the window is hidden in the tray. The app waits four seconds for
   * its answer.
   */
  onPrepareBackground(handler: () => Promise<BackgroundPermission>): Unsubscribe;
  onBackgroundState(listener: (state: BackgroundState) => void): Unsubscribe;
}

export interface BackgroundPermission {
  allowed: boolean;
  /** The message for the user; "" if allowed. */
  reason: string;
}

export interface BackgroundState {
  readonly backgrounded: boolean;
  readonly reason: "window" | "minimize" | "tray";
}

/** Direction of the sound: playback or microphone. */
export type AudioFlow = "render" | "capture";

export interface AudioTarget {
  readonly volume: number;
  readonly muted: boolean;
}

/** One of the headset's audio endpoints, as Windows reports it. */
export interface AudioEndpoint {
  readonly id: string;
  readonly name: string;
  readonly isDefault: boolean;
  /** In percent. */
  readonly volume: number;
  readonly muted: boolean;
}

export interface EndpointStatus {
  /** The headset's own endpoint. */
  readonly selected?: AudioEndpoint | null;
  /** Why there is no endpoint. */
  readonly reason?: string;
  readonly endpoints?: readonly AudioEndpoint[];
}

export interface AudioState {
  readonly supported: boolean;
  readonly output: AudioEndpoint | null;
  readonly input: AudioEndpoint | null;
  readonly outputStatus?: EndpointStatus;
  readonly inputStatus?: EndpointStatus;
}

export interface EqualizerState {
  /** True if the equalizer can be reached. */
  readonly supported: boolean;
  readonly writable: boolean;
  /** Why it isn't supported or writable. */
  readonly reason: string;
  readonly enabled: boolean;
  /** Ten values from -20 to 20. */
  readonly bands: readonly number[];
  readonly backend?: string;
  readonly diagnostic?: string;
  readonly errorCode?: number;
  readonly windowsBuild?: number;
  readonly minimumWindowsBuild?: number;
  readonly endpoints?: EndpointStatus["endpoints"];
}

export interface DriverInstallation {
  /** "cancelled", "verified", or one of three "unsupported-…". Any other value means installed. */
  readonly status: string;
  readonly version?: string;
  /** True if Windows has to restart before the driver works. */
  readonly restartRequired?: boolean;
  /** True if the package was only verified. */
  readonly dryRun?: boolean;
  readonly source?: string;
  readonly windowsBuild?: number;
  readonly minimumWindowsBuild?: number;
}

export interface UpdateStatus {
  readonly type:
    | "idle"
    | "checking"
    | "available"
    | "downloading"
    | "downloaded"
    | "error"
    | "disabled"
    | "store-available"
    | "store-opening"
    | "installing";
  readonly message?: string;
  readonly version?: string;
  readonly percent?: number;
  readonly source?: "microsoft-store";
  /** Increases with each logged status, so that a late answer can't hide a newer one. */
  readonly sequence?: number;
}

declare global {
  interface Window {
    readonly ovDesktop?: Partial<DesktopBridge>;
  }
}
