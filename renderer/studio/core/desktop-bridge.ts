/**
 * What the desktop shell gives the page, and the only way from one to the other. A browser has none of it, so every
 * user looks first. Values are copied on the way; when the shell fails, only the message of its error arrives.
 */
export interface DesktopBridge {
  /** "win32", "darwin" or "linux". */
  readonly platform: string;
  readonly authRedirectUrl: string;
  readonly versions: { readonly chrome: string; readonly electron: string };
  getAppVersion(): Promise<string>;
  /** Its presence tells the desktop app from a browser. */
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
  /** Windows only, like `mouseHid`: elsewhere the page does the same over WebHID. */
  readonly headsetHid: {
    query(command: number): Promise<{ supported: boolean; transport: string; bytes: number[] }>;
    setFeature(payload: Iterable<number>): Promise<{ success: boolean; transport: string }>;
  } | null;
  readonly mouseHid: {
    /** Six bytes for each command, in the same order. */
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
  /** The shell asks this before it hides the window in the tray, and waits four seconds for the answer. */
  onPrepareBackground(handler: () => Promise<BackgroundPermission>): Unsubscribe;
  onBackgroundState(listener: (state: BackgroundState) => void): Unsubscribe;
}

export interface BackgroundPermission {
  allowed: boolean;
  /** For the person; empty when allowed. */
  reason: string;
}

export interface BackgroundState {
  readonly backgrounded: boolean;
  readonly reason: "window" | "minimize" | "tray";
}

/** Playback or microphone. */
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
  /** Percent. */
  readonly volume: number;
  readonly muted: boolean;
}

export interface EndpointStatus {
  /** The headset's own endpoint. */
  readonly selected?: AudioEndpoint | null;
  /** Why there is none. */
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
  /** The equalizer can be reached. */
  readonly supported: boolean;
  readonly writable: boolean;
  /** Why not. */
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
  /** "cancelled", "verified", one of three "unsupported-…", or anything else for installed. */
  readonly status: string;
  readonly version?: string;
  /** Windows has to start again before the driver works. */
  readonly restartRequired?: boolean;
  /** The package was only verified. */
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
  /** Rises with each status that is logged, so that a late answer can't hide a newer one. */
  readonly sequence?: number;
}

declare global {
  interface Window {
    readonly ovDesktop?: Partial<DesktopBridge>;
  }
}
