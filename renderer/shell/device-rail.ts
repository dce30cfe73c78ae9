/*
 * Draws the buttons for a device's sections. `render` takes the items from the registry and splits
 * them by placement between the navigation and the utility area. The buttons get no click handler
 * here. Their `data-rail-item` is what `button` finds them by and what `render` uses to remove old
 * ones. Callers must call `render` after the state changes.
 */
import { familyRailItems, familyWorkspace, type RailItem } from "../registry";
import { railGlyph } from "./rail-glyphs";

export interface DeviceRail {
  /** Returns the button of a section, or null if the rail doesn't show it. */
  button(id: string): HTMLButtonElement | null;
  /** Draws the sections of the device on screen. */
  render(): void;
}

interface RailPage {
  readonly state: {
    readonly activeTab: string;
    readonly layoutName: string;
    readonly deviceLibrary: {
      readonly family: string;
      readonly modelKey: string;
      readonly previewFeature: string;
    };
  };
  readonly dom: { readonly deviceRailNav: HTMLElement | null; readonly railUtility: HTMLElement | null };
}

export function createDeviceRail({ state, dom }: RailPage): DeviceRail {
  return Object.freeze({
    button(id: string) {
      // Searches the whole document, because the buttons are spread over two containers. Escaping
      // keeps a quote in an id from breaking the selector.
      return document.querySelector<HTMLButtonElement>(`.rail-button[data-rail-item="${CSS.escape(id)}"]`);
    },

    render() {
      if (!dom.deviceRailNav) return;
      const { family, modelKey, previewFeature } = state.deviceLibrary;
      // A keyboard workspace shows the connected keyboard's sections. The others show those of the device
      // chosen in the library.
      const keyboard = familyWorkspace(family) === "studio";
      const activeId = keyboard ? state.activeTab : previewFeature;
      // With the family "tormak-mouse", for example, the model key selects the items and
      // `previewFeature` marks the active one. `layoutName` and `activeTab` then have no effect.
      const items = familyRailItems(family, keyboard ? state.layoutName : modelKey);
      const buttons = (placement: RailItem["placement"]) =>
        items.filter((item) => item.placement === placement).map((item) => sectionButton(item, activeId));

      dom.deviceRailNav.replaceChildren(...buttons("feature"));
      // This container also holds other elements, so only section buttons are removed, and the new
      // ones go before the rest.
      for (const old of dom.railUtility?.querySelectorAll("[data-rail-item]") ?? []) old.remove();
      dom.railUtility?.prepend(...buttons("utility"));
    },
  });
}

function sectionButton(item: RailItem, activeId: string): HTMLButtonElement {
  const button = document.createElement("button");
  button.type = "button";
  button.className = "rail-button";
  button.classList.toggle("is-active", item.id === activeId);
  button.dataset.railItem = item.id;
  button.dataset.label = item.label;
  button.ariaLabel = item.ariaLabel;
  if (item.icon.src) {
    const picture = document.createElement("img");
    picture.src = item.icon.src;
    // The button's label already names the section, so screen readers should skip the picture.
    picture.alt = "";
    button.append(picture);
  } else {
    button.append(railGlyph(item.icon.glyph));
  }
  if (item.badge) {
    const badge = document.createElement("span");
    badge.className = "rail-status-badge";
    badge.ariaHidden = "true";
    button.append(badge);
  }
  return button;
}
