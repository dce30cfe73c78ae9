import { $, $$ } from "../../core/dom";

export type DeviceCard = HTMLButtonElement;

/**
 * Returns the cards in page order. A card moves between its own grid and the Connected one but stays the same
 * element.
 */
export function deviceCards(root: ParentNode = document): DeviceCard[] {
  return $$<DeviceCard>("[data-device-category-card]", root);
}

export function cardDevice({ dataset }: HTMLElement): { family: string; modelKey: string; skin: string } {
  const { deviceFamily = "", deviceModel = "", deviceSkin = "" } = dataset;
  return { family: deviceFamily, modelKey: deviceModel, skin: deviceSkin };
}

export function deviceCardDisplayName(card: HTMLElement): string {
  return $("strong", card)?.textContent?.trim() ?? "";
}
