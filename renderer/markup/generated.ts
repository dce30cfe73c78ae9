import { equalizerBands } from "./equalizer-bands";
import { featureCards } from "./feature-cards";
import { finishOptions } from "./finish-options";
import { shopCards } from "./gate-products";
import { headerModels, recoveryBoards } from "./he-boards";
import { hubGrids } from "./hub-cards";
import { landingKeyboard } from "./landing-keyboard";
import { mousePanels } from "./mouse/panels";
import { slotRemaps } from "./slot-remaps";
import { TRIGGER_CHOICES } from "./trigger-choices";

/** Markup that is generated from tables, by the name in `<!-- generate name -->`. Used only during the build. */
export const GENERATED_MARKUP: Readonly<Record<string, () => string>> = {
  "equalizer-bands": equalizerBands,
  "feature-cards": featureCards,
  "finish-options": finishOptions,
  "header-models": headerModels,
  "landing-keyboard": landingKeyboard,
  "recovery-boards": recoveryBoards,
  "shop-cards": shopCards,
  ...hubGrids,
  "mouse-panels": mousePanels,
  "slot-remaps": slotRemaps,
  ...TRIGGER_CHOICES,
};
