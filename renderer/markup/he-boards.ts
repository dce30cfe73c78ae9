import { HE_BOARDS } from "../devices/he-keyboard/boards";

/** Returns the list of models in the workspace's header. */
export function headerModels(): string {
  return HE_BOARDS.map(({ modelKey, names: { header } }, place) => {
    const active = place === 0;
    return `<button type="button" class="select-option${active ? " is-active" : ""}" role="option" aria-selected="${active}" data-value="${modelKey}" data-label="${header}">${header}</button>`;
  }).join("\n");
}

/** Returns the boards whose firmware can be recovered. */
export function recoveryBoards(): string {
  return HE_BOARDS.map(
    ({ names, firmware }) => `<option value="${firmware.id}">${names.firmware}</option>`,
  ).join("\n");
}
