import { OV75_RILO_LAYOUT, peripheralModel } from "../../registry";

type Finish = readonly [id: string, label: string];

/** A model without finishes of its own takes those of the 75-size board. */
export function riloSkinsForLayout(modelKey: string): readonly Finish[] {
  const own = peripheralModel(modelKey)?.skins ?? [];
  return own.length ? own : (peripheralModel(OV75_RILO_LAYOUT)?.skins ?? []);
}

/** The finish, or the model's default one when it doesn't come in this. */
export function normalizeRiloSkin(skin: string, modelKey: string): string {
  const finishes = riloSkinsForLayout(modelKey);
  if (finishes.some(([id]) => id === skin)) return skin;
  return peripheralModel(modelKey)?.defaultSkin || (finishes[0]?.[0] ?? "");
}

export function riloSkinLabel(skin: string, modelKey: string): string {
  const finishes = riloSkinsForLayout(modelKey);
  return (finishes.find(([id]) => id === skin) ?? finishes[0])?.[1] ?? "";
}
