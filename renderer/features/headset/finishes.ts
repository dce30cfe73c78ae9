import { setText } from "../../core/texts";
import { OV_CORDA_MODELS } from "../../devices/headset/model";
import { createDropDown } from "../../ui/drop-down";
import type { HeadsetContext } from "./context";

export interface FinishMenu {
  /** Shows a finish, or black if the headset doesn't come in it. Doesn't save it in the profile. */
  setSkin(skin: string): void;
  /** Returns the name with the finish, for example "OV Corda Black". */
  displayName(): string;
}

/** Creates the menu of the headset's finishes, in the header. */
export function createFinishMenu({ dom, ports, state, parts }: HeadsetContext): FinishMenu {
  const setOpen = createDropDown(dom.ovCordaSkinSelect, dom.ovCordaSkinSelectButton);

  for (const option of dom.ovCordaSkinButtons) {
    option.addEventListener("click", () => {
      setOpen(false);
      setSkin(option.dataset.cordaSkin ?? "");
      parts.saveWhenProfileIdle({ part: "skin", value: state.skin });
    });
  }

  function setSkin(skin: string): void {
    state.skin = skin === "white" ? "white" : "black";
    parts.syncViewer();
    for (const option of dom.ovCordaSkinButtons) {
      const isCurrent = option.dataset.cordaSkin === state.skin;
      option.classList.toggle("is-active", isCurrent);
      option.ariaSelected = String(isCurrent);
    }
    setText(dom.ovCordaSkinSelectLabel, OV_CORDA_MODELS[state.skin].label);
    if (parts.connected()) ports.onConnectionChange();
  }

  return { setSkin, displayName: () => `OV Corda ${OV_CORDA_MODELS[state.skin].label}` };
}
