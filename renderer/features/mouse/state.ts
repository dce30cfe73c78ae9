import type { MouseSettings } from "../../devices/mouse/mouse-settings";
import { defaultSettings } from "./default-settings";
import type { MouseProduct } from "./products";

export type ActionKind = "shortcut" | "macro" | "raw";

/** What the workspace shows, with or without a mouse. */
export interface MouseWorkspaceState {
  visible: boolean;
  /** The window is in the tray or minimised. */
  backgrounded: boolean;
  section: string;
  /** The mouse is being read or written. */
  busy: boolean;
  connecting: boolean;
  lastConnectionError: string;
  /** Nothing was chosen; only then the page stays on the list of devices. */
  lastConnectionCancelled: boolean;
  lastConnectionAsleep: boolean;
  /** A mouse that still sleeps is being let go, which is no news. */
  probing: boolean;
  actionEditor: ActionEditorState;
  /** The status line. */
  actionMessage: string;
  /** Why the last change or reading failed; empty when it didn't. */
  problem: string;
  /** As last read, or the model's factory settings. Replaced as a whole by every read. */
  settings: MouseSettings;
  /** The finish of the 3D model; empty when it has none. */
  skin: string;
  popover: { control: string; buttonIndex: number } | null;
  /** The view to turn back to after a hidden one. */
  returnView: string | null;
}

export interface ActionEditorState {
  buttonIndex: number;
  kind: ActionKind;
  /** The user has opened the editor for this button, or changed something in it: only then it writes. */
  chosen?: boolean;
  /** The user has changed the card since it was filled. */
  dirty?: boolean;
  /** What it was filled for: model, button and kind. */
  renderedTarget?: string;
}

/** What another model begins with. */
export function modelState(
  product: MouseProduct,
): Pick<
  MouseWorkspaceState,
  "actionEditor" | "actionMessage" | "problem" | "returnView" | "section" | "settings"
> {
  return {
    section: "overview",
    actionEditor: { buttonIndex: 0, kind: "shortcut" },
    actionMessage: product.connectionHint ?? `${product.spec.displayName} ready`,
    problem: "",
    settings: defaultSettings(product),
    returnView: null,
  };
}

export function createMouseState(product: MouseProduct): MouseWorkspaceState {
  return {
    visible: false,
    backgrounded: false,
    busy: false,
    connecting: false,
    lastConnectionError: "",
    lastConnectionCancelled: false,
    lastConnectionAsleep: false,
    probing: false,
    skin: "",
    popover: null,
    ...modelState(product),
  };
}
