import { PERIPHERAL_KEYBOARD } from "../registry/families";
import { peripheralModel } from "../registry/lookups";
import { MODELS } from "../registry/models";
import { OV75_RILO_LAYOUT } from "../registry/usb-identities";

/**
 * Returns the options for the finishes of all keyboards. The page shows those of the current model, with its own names.
 */
export function finishOptions(): string {
  const keyboards = MODELS.filter(({ peripheralType }) => peripheralType === PERIPHERAL_KEYBOARD);
  const finishes = new Map(keyboards.flatMap(({ skins }) => skins));
  const shown = peripheralModel(OV75_RILO_LAYOUT)?.defaultSkin;
  return [...finishes]
    .map(([id, label]) => {
      const [mark, rest] = id === shown ? [" is-active", ""] : ["", " hidden"];
      return `<button type="button" class="select-option skin-option${mark}" role="option" data-value="${id}" aria-selected="${id === shown}"${rest}>${label}</button>`;
    })
    .join("\n");
}
