/*
 * Fills the drop-down of finishes and passes the user's choice to `parts.setSkin`. A render
 * rebuilds the options if the model has changed, and in any case updates the marks and the label
 * from `state.skin`. A click itself changes neither, so a new choice shows with the next render.
 */
import { createDropDown } from "../../ui/drop-down";
import type { MouseContext } from "./context";
import { control } from "./elements";

export interface FinishMenu {
  renderFinishMenu(): void;
}

/** Creates the menu of the 3D model's finishes, in the header. */
export function createFinishMenu({ state, product, parts }: MouseContext): FinishMenu {
  // `control` throws if an element is missing, so the menu can't be created on a page without it.
  const select = control("tormakMouseSkinSelect", HTMLElement);
  const button = control("tormakMouseSkinSelectButton", HTMLButtonElement);
  const label = control("tormakMouseSkinSelectLabel", HTMLElement);
  const menu = control("tormakMouseSkinSelectMenu", HTMLElement);
  const setOpen = createDropDown(select, button);
  // The model whose options are in the menu. It is empty at first, so the first render builds
  // them.
  let drawnModel = "";

  function createOption(id: string, text: string): HTMLButtonElement {
    const option = document.createElement("button");
    option.type = "button";
    option.className = "select-option";
    option.role = "option";
    option.dataset.mouseSkin = id;
    option.textContent = text;
    option.addEventListener("click", () => {
      setOpen(false);
      parts.setSkin(id);
    });
    return option;
  }

  return {
    renderFinishMenu() {
      const { modelKey, viewer } = product().spec;
      const finishes = Object.entries(viewer.models);
      // A single finish leaves nothing to choose.
      select.hidden = finishes.length < 2;
      if (drawnModel !== modelKey) {
        drawnModel = modelKey;
        menu.replaceChildren(...finishes.map(([id, finish]) => createOption(id, finish.label)));
      }
      // Runs on every render, because the finish can change while the model stays the same.
      for (const option of menu.querySelectorAll<HTMLElement>("[data-mouse-skin]")) {
        const isCurrent = option.dataset.mouseSkin === state.skin;
        option.classList.toggle("is-active", isCurrent);
        option.ariaSelected = String(isCurrent);
      }
      // A finish that this model doesn't have leaves the label empty.
      label.textContent = viewer.models[state.skin]?.label ?? "";
      button.ariaLabel = `Mouse finish: ${label.textContent}`;
    },
  };
}
