import type { AudioEndpoint, EndpointStatus } from "../../core/desktop-bridge";
import type { CapabilityManifest } from "../../devices/headset/control-messages";
import { type HeadsetProfile, neutralHeadsetProfile } from "./profile";

export type HeadsetSection = "sound" | "microphone" | "equalizer";
export type HeadsetSkin = "black" | "white";
export type HeadsetView = "profile" | "controls";

/** The state of the workspace, with or without a headset. */
export interface HeadsetWorkspaceState {
  visible: boolean;
  /** The window is minimized or in the tray. */
  backgrounded: boolean;
  skin: HeadsetSkin;
  view: HeadsetView;
  section: HeadsetSection;
  /** The control whose guide is open. */
  guide: string | null;
  connecting: boolean;
  /** The page is being closed or reloaded. */
  closing: boolean;
  /** The reason why no headset is connected. */
  connectionProblem: string;
  /** Studio is connecting without the user. */
  reconnecting: boolean;
  /** The text of the status line. */
  actionMessage: string;
  /** The settings in the active profile. The controls only show what was read back. */
  profile: HeadsetProfile;
  protocol: ProtocolState;
  windowsAudio: WindowsAudioState;
  equalizer: EqualizerPanelState;
  microphone: MicrophoneState;
}

/** The dongle's state. */
export interface ProtocolState {
  busy: boolean;
  capabilityResponse: CapabilityManifest | null;
  /** Parameter bytes that were last read, by feature id. */
  featureStates: Map<number, readonly number[]>;
  probeErrors: Map<number, string>;
}

export interface WindowsAudioState {
  /** Endpoints are being read, or one is being muted. */
  busy: boolean;
  output: AudioEndpoint | null;
  input: AudioEndpoint | null;
  outputStatus: EndpointStatus | null;
  inputStatus: EndpointStatus | null;
  error: string;
}

export interface EqualizerPanelState {
  busy: boolean;
  installing: boolean;
  supported: boolean;
  writable: boolean;
  enabled: boolean;
  bands: readonly number[];
  /** The driver has reported all bands. */
  isRead: boolean;
  /** The reason why the equalizer is unavailable. */
  reason: string;
  installStatus: string;
  awaitingActivation: boolean;
  restartRequired: boolean;
  error: string;
}

export interface MicrophoneState {
  stream: MediaStream | null;
  context: AudioContext | null;
  analyser: AnalyserNode | null;
  /** The id of the next animation frame. */
  frame: number;
  label: string;
}

export function createHeadsetState(): HeadsetWorkspaceState {
  return {
    visible: false,
    backgrounded: false,
    skin: "black",
    view: "profile",
    section: "sound",
    guide: null,
    connecting: false,
    closing: false,
    connectionProblem: "",
    reconnecting: false,
    actionMessage: "OV Corda ready",
    profile: neutralHeadsetProfile(),
    protocol: { busy: false, capabilityResponse: null, featureStates: new Map(), probeErrors: new Map() },
    windowsAudio: {
      busy: false,
      output: null,
      input: null,
      outputStatus: null,
      inputStatus: null,
      error: "",
    },
    equalizer: {
      busy: false,
      installing: false,
      supported: false,
      writable: false,
      enabled: false,
      bands: new Array(10).fill(0),
      isRead: false,
      reason: "",
      installStatus: "",
      awaitingActivation: false,
      restartRequired: false,
      error: "",
    },
    microphone: { stream: null, context: null, analyser: null, frame: 0, label: "Not tested" },
  };
}
