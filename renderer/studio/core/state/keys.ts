import { OV75_RILO_LAYOUT } from "../../../registry";
import type { KeyGroup, LayoutRecord, RawLayout } from "../../../registry/key-records";
import { readStored } from "../stored";

export const RECENT_REMAP_STORAGE_KEY = "ov-he-studio-recent-remaps-v1";
export const RECENT_REMAP_LIMIT = 6;

/** An action as it stands on a key: from the library, the controller targets or the keyboard itself. */
export interface MappedKey {
  name?: string;
  code?: string;
  code1: number | string;
  hidCode: number | string;
  code3: number | string;
  code4: number | string;
  groupName?: string;
  shortLabel?: string;
  meta?: string;
  gamepadMode?: "xbox" | "classical";
}

/** An action that a key is to have, by layout index. A layout key stands for its factory action. */
export interface KeyMapUpdate {
  readonly index: number;
  readonly mapping: Partial<MappedKey>;
}

/** The layout on screen, its selection and what is chosen for its keys. Keys are named by layout index. */
export interface KeysState {
  /** Model key of the keyboard in use, connected or browsed. */
  layoutName: string;
  /** The 61-size board that the person said is connected, since its twin looks the same on USB. */
  connectedPhysicalLayout: string;
  /** Model key to layout file. */
  rawLayouts: Map<string, RawLayout>;
  layout: LayoutRecord | null;
  fixedGroups: KeyGroup[];
  selected: Set<number>;
  selectionAnchorIndex: number | null;
  /** The selected keys were chosen in another section, and Lighting doesn't take them for the keys to color. */
  selectedElsewhere: boolean;
  fixedFnIndexes: Set<number>;

  /** Chosen in the palette, not applied yet. */
  pendingKey: MappedKey | null;
  /** Newest first. */
  recentRemapCodes: string[];
  remapPalette: { group: string; query: string };
  remapCommand: { query: string; open: boolean; activeIndex: number };
}

export function keysState(): KeysState {
  return {
    layoutName: OV75_RILO_LAYOUT,
    connectedPhysicalLayout: "",
    rawLayouts: new Map(),
    layout: null,
    fixedGroups: [],
    selected: new Set(),
    selectionAnchorIndex: null,
    selectedElsewhere: false,
    fixedFnIndexes: new Set(),
    pendingKey: null,
    recentRemapCodes: loadRecentRemapCodes(),
    remapPalette: { group: "all", query: "" },
    remapCommand: { query: "", open: false, activeIndex: 0 },
  };
}

function loadRecentRemapCodes(): string[] {
  const stored = readStored(RECENT_REMAP_STORAGE_KEY);
  if (!Array.isArray(stored)) return [];
  return stored.filter((code) => typeof code === "string").slice(0, RECENT_REMAP_LIMIT);
}
