import type { CapabilityManifest } from "../../devices/headset/control-messages";
import type { AudioEndpoint, EndpointStatus } from "../../studio/core/desktop-bridge";
import { type HeadsetProfile, neutralHeadsetProfile } from "./profile";

export type HeadsetSection = "sound" | "microphone" | "equalizer";
export type HeadsetSkin = "black" | "white";
export type HeadsetView = "profile" | "controls";

/** What the workspace shows, with or without a headset. */
export interface HeadsetWorkspaceState {
  visible: boolean;
  /** The window is in the tray or minimised. */
  backgrounded: boolean;
  skin: HeadsetSkin;
  view: HeadsetView;
  section: HeadsetSection;
  /** The control whose guide is open. */
  guide: string | null;
  connecting: boolean;
  /** The page is being closed or loaded anew. */
  closing: boolean;
  /** The studio connects on its own. */
  reconnecting: boolean;
  /** The status line. */
  actionMessage: string;
  /** What the active profile holds; the controls show only what was read back. */
  profile: HeadsetProfile;
  protocol: ProtocolState;
  windowsAudio: WindowsAudioState;
  equalizer: EqualizerPanelState;
  microphone: MicrophoneState;
}

/** What the dongle holds. */
export interface ProtocolState {
  busy: boolean;
  capabilityResponse: CapabilityManifest | null;
  /** Parameter bytes as they were read last, by feature id. */
  featureStates: Map<number, readonly number[]>;
  probeErrors: Map<number, string>;
}

export interface WindowsAudioState {
  /** Endpoints are being read, or one is muted. */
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
  /** The driver has told all bands. */
  isRead: boolean;
  /** Why it is unavailable. */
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
  /** The next animation frame. */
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
