import type { PeripheralPorts } from "../../core/controllers";
import type { DesktopBridge } from "../../core/desktop-bridge";
import type { StudioDom } from "../../core/dom";
import type { ProfileData } from "../../core/state/profiles";
import type { OvCordaHidSession } from "../../devices/headset/session";
import type { HeadsetChanges } from "./changes";
import type { HeadsetConnection } from "./connection";
import type { DriverInstall } from "./driver-install";
import type { HeadsetEqualizer } from "./equalizer";
import type { FinishMenu } from "./finishes";
import type { ControlGuide } from "./guide";
import type { MicrophoneMeter } from "./microphone-meter";
import type { HeadsetModelView } from "./model-view";
import type { CurrentProfile } from "./profile-driver";
import type { HeadsetSections } from "./sections";
import type { HeadsetWorkspaceState } from "./state";
import type { HeadsetFeatures } from "./surround-and-noise";
import type { TestTones } from "./tones";
import type { WindowsAudio } from "./windows-audio";

/** The parts of the page that the headset uses. */
export interface HeadsetWiring {
  readonly dom: StudioDom;
  /** Loads the 3D viewer. Its library is large, so this waits until there is a headset to show. */
  loadViewer(): Promise<Pick<typeof import("../../device-3d/headset-viewer"), "OvCordaViewer">>;
  readonly ports: HeadsetPorts;
}

interface HeadsetPorts extends PeripheralPorts {
  profileBusy(): boolean;
  /** Lets the user choose the headset, and brings it together with its profile. */
  connect(): Promise<unknown>;
  /** Returns the finish that the headset had at its last connection. */
  rememberedSkin(): string;
  /** Saves the active profile. Returns false if another device's profiles are in use. */
  saveActiveProfile(): boolean;
  /**
   * Changes the headset's own profile, whichever device is on the page. Returns false if there is none or
   * nothing to change.
   */
  changeProfile(change: (data: ProfileData) => ProfileData): boolean;
}

/** Everything that the parts of the headset's workspace share. */
export interface HeadsetContext extends HeadsetWiring {
  readonly state: HeadsetWorkspaceState;
  readonly session: OvCordaHidSession;
  /** Functions of the desktop app. Empty in a browser. */
  readonly desktop: Partial<Pick<DesktopBridge, "headsetAudio" | "headsetEqualizer" | "headsetDriver">>;
  /**
   * The functions of all parts. Each part calls the others through this. Parts bind their own controls when they are
   * created, and are drawn once all of them exist.
   */
  readonly parts: HeadsetParts;
}

export interface HeadsetParts
  extends HeadsetConnection,
    HeadsetSections,
    HeadsetFeatures,
    HeadsetChanges,
    CurrentProfile,
    WindowsAudio,
    HeadsetEqualizer,
    DriverInstall,
    TestTones,
    MicrophoneMeter,
    HeadsetModelView,
    FinishMenu,
    ControlGuide {}
