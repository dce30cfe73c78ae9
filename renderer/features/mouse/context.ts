import type { PeripheralPorts } from "../../core/controllers";
import type { DesktopBridge } from "../../core/desktop-bridge";
import type { StudioDom } from "../../core/dom";
import type { ProfileRecord } from "../../core/state/profiles";
import type { MouseSession } from "../../devices/mouse/mouse-session";
import type { ActionEditor } from "./buttons/action-editor";
import type { ButtonAssignments } from "./buttons/assignments";
import type { MacroRecorder } from "./buttons/recorder";
import type { ButtonSummary } from "./buttons/summary";
import type { MouseConnection } from "./connection";
import type { DpiStages } from "./dpi";
import type { LightingPreview } from "./lighting-preview";
import type { ModelView } from "./model-view";
import type { ControlPopover } from "./popover";
import type { MouseProduct } from "./products";
import type { ProfileSlot } from "./profile-slot";
import type { MouseControls } from "./screen/controls";
import type { MouseScreen } from "./screen/screen";
import type { SettingsPanels } from "./settings/panels";
import type { MouseWorkspaceState } from "./state";
import type { WriteQueue } from "./write-queue";

/** The parts of the page that mice use. */
export interface MouseWiring {
  readonly dom: StudioDom;
  readonly texts: { errorMessage(error: unknown): string };
  readonly ports: MousePorts;
}

interface MousePorts extends PeripheralPorts {
  /** Saves the profile that the page shows, even if the user has left it. */
  saveActiveProfile(): void;
  destroySelects(root: Element): void;
  enhanceSelects(root?: ParentNode): void;
  refreshSelect(select: HTMLSelectElement): void;
  /** Returns the model's active profile, or null while a profile is being written. */
  activeProfile(modelKey: string): ProfileRecord | null;
  onSkinChange(): void;
  /** Shows how to wake the mouse on the gate, the only screen that the user sees during the first connection. */
  onWaking(message: string): void;
  /** Lets the user choose the mouse, and reconciles it with its profile. */
  connect(): Promise<unknown>;
  /** The desktop app's access to a mouse family that the browser can't open. */
  readonly nativeHid: DesktopBridge["mouseHid"];
}

/** Everything that the parts of the mice's workspace share. */
export interface MouseContext extends MouseWiring {
  readonly state: MouseWorkspaceState;
  /** Returns the model on the page. It and the session can change, so don't keep them. */
  product(): MouseProduct;
  session(): MouseSession;
  /** Returns true if a mouse is connected, and nothing is being read or written. */
  ready(): boolean;
  /**
   * The functions of all parts. Each part calls the others through this. Parts bind their own controls when they are
   * created, and are drawn once all of them exist.
   */
  readonly parts: MouseParts;
}

export interface MouseParts
  extends MouseConnection,
    WriteQueue,
    ProfileSlot,
    LightingPreview,
    MouseScreen,
    MouseControls,
    SettingsPanels,
    DpiStages,
    ButtonAssignments,
    ButtonSummary,
    ActionEditor,
    MacroRecorder,
    ModelView,
    ControlPopover {}
