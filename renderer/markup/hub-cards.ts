import { peripheralModel } from "../registry/lookups";
import { productPicture } from "./product-picture";

type Badge = "Available" | "Not added";
type Card = readonly [modelKey: string, finish: string, name: string];

interface Grid {
  readonly category: "keyboards" | "headsets" | "mouse";
  readonly badge: Badge;
  readonly cards: readonly Card[];
}

/** The hub's grids with their cards in order, one for each finish. Names are the shop's, not always the registry's. */
const HUB_GRIDS: Readonly<Record<string, Grid>> = {
  "hub-he": {
    category: "keyboards",
    badge: "Not added",
    cards: [
      ["DT61USQMHMHEARGB", "dusmere", "VO61HE-AL Dusmere"],
      ["DT61USQMHMHEARGB", "pellam", "VO61HE-AL Pellam"],
      ["DT61USQMHMHEPLRGB", "white", "VO61HE-PL Ostrel White"],
      ["DT61USQMHMHEPLRGB", "black", "VO61HE-PL Ostrel Black"],
      ["VE75VIRADU", "calvane", "RI75 RO Calvane"],
      ["VE75VIRADU", "rilo", "RI75 RO Rilo"],
    ],
  },
  "hub-r-pro": {
    category: "keyboards",
    badge: "Available",
    cards: [
      ["OV87RPRO", "black", "OV87R PRO Black"],
      ["OV87RPRO", "white", "OV87R PRO White"],
      ["OV100RPRO", "black", "OV100R PRO Black"],
      ["OV100RPRO", "white", "OV100R PRO White"],
      ["VO61RPRO", "black", "VO61R PRO Black"],
      ["VO61RPRO", "white", "VO61R PRO White"],
    ],
  },
  "hub-r": {
    category: "keyboards",
    badge: "Not added",
    cards: [
      ["OVR61", "white", "OVR61 White"],
      ["OVR61", "black", "OVR61 Black"],
      ["OVR87", "white", "OVR87 White"],
      ["OVR87", "black", "OVR87 Black"],
      ["OVR100", "white", "OVR100 White"],
      ["OVR100", "black", "OVR100 Black"],
    ],
  },
  "hub-pro": {
    category: "keyboards",
    badge: "Not added",
    cards: [
      ["OV75PROV2", "black", "OV75 Pro V2 Black"],
      ["OV75PROV2", "white", "OV75 Pro V2 White"],
      ["VO61PRO", "embrin", "VO61 Pro Embrin"],
      ["VO61PRO", "larkhen", "VO61 Pro Larkhen"],
    ],
  },
  "hub-headsets": {
    category: "headsets",
    badge: "Available",
    cards: [
      ["OVCORDA", "black", "OV Corda Black"],
      ["OVCORDA", "white", "OV Corda White"],
    ],
  },
  "hub-mice": {
    category: "mouse",
    badge: "Available",
    cards: [
      ["PB318", "black", "GARROW PRO Black"],
      ["PB318", "white", "GARROW PRO White"],
      ["TORMAK_V2", "black", "TORMAK V2 Black"],
      ["TORMAK_V2", "white", "TORMAK V2 White"],
      ["SELKA", "black", "SELKA Black"],
      ["SELKA", "white", "SELKA White"],
    ],
  },
};

/** A generator for each grid, by the name that the page's fragment uses. */
export const hubGrids: Readonly<Record<string, () => string>> = Object.fromEntries(
  Object.entries(HUB_GRIDS).map(([name, { category, badge, cards }]) => [
    name,
    () => cards.map((card) => cardMarkup(category, badge, card)).join("\n"),
  ]),
);

function cardMarkup(category: Grid["category"], badge: Badge, [modelKey, finish, name]: Card): string {
  const model = peripheralModel(modelKey);
  if (!model?.skins.some(([id]) => id === finish))
    throw new Error(`The hub has a card for an unknown product: ${modelKey}, ${finish}.`);
  return `<button type="button" class="device-card" data-device-category-card="${category}" data-device-family="${model.family}" data-device-model="${modelKey}" data-device-skin="${finish}">
  <span class="device-card-visual">
    <img src="${productPicture(modelKey, finish)}" alt="" loading="lazy" decoding="async" />
    <span class="device-card-state" data-device-state>${badge}</span>
  </span>
  <span class="device-card-copy"><strong>${name}</strong></span>
</button>`;
}
