import { OV75_RILO_LAYOUT, peripheralModel } from "../../registry";

type Finish = readonly [id: string, label: string];

/** Returns a model's finishes, or those of the 75-size board if it has none of its own. */
export function riloSkinsForLayout(modelKey: string): readonly Finish[] {
  const own = peripheralModel(modelKey)?.skins ?? [];
  return own.length ? own : (peripheralModel(OV75_RILO_LAYOUT)?.skins ?? []);
}

/** Returns the finish, or the model's default one if it isn't available in this one. */
export function normalizeRiloSkin(skin: string, modelKey: string): string {
  const finishes = riloSkinsForLayout(modelKey);
  if (finishes.some(([id]) => id === skin)) return skin;
  return peripheralModel(modelKey)?.defaultSkin || (finishes[0]?.[0] ?? "");
}

/** Returns the name that the page shows for a finish. */
export function riloSkinLabel(skin: string, modelKey: string): string {
  const finishes = riloSkinsForLayout(modelKey);
  return (finishes.find(([id]) => id === skin) ?? finishes[0])?.[1] ?? "";
}
