import { type FamilyName, OV75_RILO_LAYOUT } from "../../registry";

/** A device that the signed-in account has used. */
export interface AccountPeripheral {
  peripheral_type: string;
  model_key: string;
  display_name: string;
  first_connected_at: string;
  last_connected_at: string;
}

/** The device that the page shows, and how it shows it. */
export interface DeviceLibraryState {
  category: "keyboards" | "mouse" | "headsets";
  /** "library" while the device library is on screen. */
  family: FamilyName | "library";
  modelKey: string;
  /** The model whose profiles the profile menu lists. */
  profileModelKey: string;
  lastHeTab: string;
  /** Section of the mouse or headset workspace. */
  previewFeature: string;
  /** The surface on screen. */
  view: "studio" | "hub" | "headset" | "mouse";
  records: AccountPeripheral[];
  loadedFor: string;
  switching: boolean;
  /**
   * The latest click on a card, until the card's device has been opened and read. Each click has its own object, because
   * the same card may be clicked again before the earlier click has ended.
   */
  opening: { readonly card: HTMLElement } | null;
}

export function deviceLibraryState(): DeviceLibraryState {
  return {
    category: "keyboards",
    family: "he-keyboard",
    modelKey: OV75_RILO_LAYOUT,
    profileModelKey: OV75_RILO_LAYOUT,
    lastHeTab: "trigger",
    previewFeature: "overview",
    view: "studio",
    records: [],
    loadedFor: "",
    switching: false,
    opening: null,
  };
}
