import { OV75_RILO_LAYOUT } from "../../registry";
import type { KeyGroup, LayoutRecord, RawLayout } from "../../registry/key-records";
import { readStored } from "../stored";

export const RECENT_REMAP_STORAGE_KEY = "ov-he-studio-recent-remaps-v1";
export const RECENT_REMAP_LIMIT = 6;

/** The action of a key, from the key library, the controller targets or the keyboard itself. */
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

/** A new action for a key. A layout key stands for its factory action. */
export interface KeyMapUpdate {
  readonly index: number;
  readonly mapping: Partial<MappedKey>;
}

/**
 * The layout on screen, its selected keys and the actions chosen for them. Keys are identified by layout
 * index.
 */
export interface KeysState {
  /** Model key of the keyboard in use, connected or browsed. */
  layoutName: string;
  /** The 61-size board that the user said is connected, because its twin looks the same on USB. */
  connectedPhysicalLayout: string;
  /** Layout files by model key. */
  rawLayouts: Map<string, RawLayout>;
  layout: LayoutRecord | null;
  fixedGroups: KeyGroup[];
  selected: Set<number>;
  selectionAnchorIndex: number | null;
  /**
   * True if the keys were selected in another section and not used in this one. The color of an effect then doesn't change
   * them.
   */
  selectedElsewhere: boolean;
  fixedFnIndexes: Set<number>;

  /** The action chosen in the palette and not applied yet. */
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
