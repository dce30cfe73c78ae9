import type { MouseSettings } from "../../devices/mouse/mouse-settings";
import { defaultSettings } from "./default-settings";
import type { MouseProduct } from "./products";

export type ActionKind = "shortcut" | "macro" | "raw";

/** The state of the workspace, with or without a mouse. */
export interface MouseWorkspaceState {
  visible: boolean;
  /** The window is minimized or in the tray. */
  backgrounded: boolean;
  section: string;
  /** The mouse is being read or written. */
  busy: boolean;
  connecting: boolean;
  lastConnectionError: string;
  /** The user chose no device. Only then does the page stay on the list of devices. */
  lastConnectionCancelled: boolean;
  lastConnectionAsleep: boolean;
  /** A mouse that is still asleep is being disconnected, which isn't worth a message. */
  probing: boolean;
  actionEditor: ActionEditorState;
  /** The text of the status line. */
  actionMessage: string;
  /** The reason why the last change or read failed. Empty if it didn't. */
  problem: string;
  /** The last settings read, or the model's factory settings. Every read replaces the whole record. */
  settings: MouseSettings;
  /** The finish of the 3D model. Empty if it has none. */
  skin: string;
  popover: { control: string; buttonIndex: number } | null;
  /** The view to return to after a hidden one. */
  returnView: string | null;
}

export interface ActionEditorState {
  buttonIndex: number;
  kind: ActionKind;
  /** The user has opened the editor for this button, or changed something in it. Otherwise, it writes nothing. */
  chosen?: boolean;
  /** The user has changed the card since it was filled. */
  dirty?: boolean;
  /** The model, button and kind that the card was filled for. */
  renderedTarget?: string;
}

/** Returns the initial state for another model. */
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
