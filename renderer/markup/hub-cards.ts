import { peripheralModel } from "../registry/lookups";
import { MICE } from "../registry/mice";
import { MODELS, type ModelRecord } from "../registry/models";
import { productPicture } from "../registry/product-picture";

type Badge = "Available" | "Not added";

interface Product {
  readonly modelKey: string;
  /** Name in the shop, if it differs from the registry's. */
  readonly name?: string;
  /** Finish whose card comes first. */
  readonly first?: string;
}

interface Grid {
  readonly category: "keyboards" | "headsets" | "mouse";
  readonly badge: Badge;
  readonly products: readonly Product[];
}

/** Grids of the device list, with their products in order. Each product has a card for every finish. */
const HUB_GRIDS: Readonly<Record<string, Grid>> = {
  "hub-he": {
    category: "keyboards",
    badge: "Not added",
    products: [
      { modelKey: "DT61USQMHMHEARGB" },
      { modelKey: "DT61USQMHMHEPLRGB", first: "white" },
      { modelKey: "VE75VIRADU", first: "calvane" },
    ],
  },
  "hub-r-pro": {
    category: "keyboards",
    badge: "Available",
    products: [{ modelKey: "OV87RPRO" }, { modelKey: "OV100RPRO" }, { modelKey: "VO61RPRO" }],
  },
  "hub-r": {
    category: "keyboards",
    badge: "Not added",
    products: [
      { modelKey: "OVR61", first: "white" },
      { modelKey: "OVR87", first: "white" },
      { modelKey: "OVR100", first: "white" },
    ],
  },
  "hub-pro": {
    category: "keyboards",
    badge: "Not added",
    products: [{ modelKey: "OV75PROV2" }, { modelKey: "VO61PRO" }],
  },
  "hub-headsets": {
    category: "headsets",
    badge: "Available",
    products: [{ modelKey: "OVCORDA" }],
  },
  "hub-mice": {
    category: "mouse",
    badge: "Available",
    products: MICE.map(({ modelKey, displayName }) => ({
      modelKey,
      name: displayName.replace(/^OV /, ""),
    })),
  },
};

/** Functions that return the grids, by the names in the page's fragment. */
export const hubGrids: Readonly<Record<string, () => string>> = Object.fromEntries(
  Object.entries(HUB_GRIDS).map(([name, grid]) => [
    name,
    () => {
      checkCompleteness();
      return grid.products
        .flatMap(finishCards)
        .map((card) => cardMarkup(grid, card))
        .join("\n");
    },
  ]),
);

export interface FinishCard {
  readonly model: ModelRecord;
  readonly product: string;
  readonly finish: string;
  readonly finishName: string;
}

/** Returns the cards of the Hall-effect keyboards. The landing page shows them in the same order. */
export const heCards = (): FinishCard[] => HUB_GRIDS["hub-he"]?.products.flatMap(finishCards) ?? [];

function finishCards({ modelKey, name, first }: Product): FinishCard[] {
  const model = peripheralModel(modelKey);
  if (!model || (first && !model.skins.some(([id]) => id === first)))
    throw new Error(`The hub has a card for an unknown product: ${modelKey}, ${first}.`);
  const inOrder = model.skins.toSorted(([left], [right]) => Number(right === first) - Number(left === first));
  return inOrder.map(([finish, label]) => ({
    model,
    product: name ?? model.displayName,
    finish,
    finishName: withoutShouting(label),
  }));
}

/** Returns a name without all capitals: "DUSMERE" becomes "Dusmere". */
function withoutShouting(label: string): string {
  return label === label.toUpperCase() ? label.slice(0, 1) + label.slice(1).toLowerCase() : label;
}

/** Throws if a product has no card, because users couldn't open it. */
function checkCompleteness(): void {
  const listed = Object.values(HUB_GRIDS).flatMap(({ products }) => products.map(({ modelKey }) => modelKey));
  const forgotten = MODELS.find(
    ({ modelKey, catalogModelKey = modelKey }) => !listed.includes(catalogModelKey),
  );
  if (forgotten) throw new Error(`The hub has no card for ${forgotten.modelKey}.`);
}

function cardMarkup(
  { category, badge }: Grid,
  { model: { modelKey, family }, product, finish, finishName }: FinishCard,
): string {
  return `<button type="button" class="device-card" data-device-category-card="${category}" data-device-family="${family}" data-device-model="${modelKey}" data-device-skin="${finish}">
  <span class="device-card-visual">
    <img src="${productPicture(modelKey, finish)}" alt="" loading="lazy" decoding="async" />
    <span class="device-card-state" data-device-state>${badge}</span>
  </span>
  <span class="device-card-copy"><strong>${product} ${finishName}</strong></span>
</button>`;
}
