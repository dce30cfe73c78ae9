import { OV75_RILO_LAYOUT, peripheralModel } from "../../registry";

type Finish = readonly [id: string, label: string];

/** Returns a model's finishes. One without finishes of its own takes those of the 75-size board. */
export function riloSkinsForLayout(modelKey: string): readonly Finish[] {
  const own = peripheralModel(modelKey)?.skins ?? [];
  return own.length ? own : (peripheralModel(OV75_RILO_LAYOUT)?.skins ?? []);
}

/** Returns the finish, or the model's default one when it doesn't come in this. */
export function normalizeRiloSkin(skin: string, modelKey: string): string {
  const finishes = riloSkinsForLayout(modelKey);
  if (finishes.some(([id]) => id === skin)) return skin;
  return peripheralModel(modelKey)?.defaultSkin || (finishes[0]?.[0] ?? "");
}

/** Returns the name of a finish on screen. */
export function riloSkinLabel(skin: string, modelKey: string): string {
  const finishes = riloSkinsForLayout(modelKey);
  return (finishes.find(([id]) => id === skin) ?? finishes[0])?.[1] ?? "";
}
