import { setText } from "../../core/texts";
import type { HeadsetContext } from "./context";
import type { HeadsetSection } from "./state";

export interface HeadsetSections {
  /**
   * Shows a section, or the sound section if there is none with that name. `preserveGuide` keeps a guide open that has
   * chosen the section.
   */
  setSection(section: string, options?: { preserveGuide?: boolean }): void;
  /** Sets the status line, which screen readers read out. */
  setActionMessage(message: string): void;
}

export function createSections({ dom, ports, state, parts }: HeadsetContext): HeadsetSections {
  return {
    setSection(wanted, { preserveGuide = false } = {}) {
      const section = sectionNamed(wanted);
      state.section = section;
      if (!preserveGuide) parts.hideControlGuide();
      if (section !== "microphone") parts.stopMicrophone();
      for (const panel of document.querySelectorAll<HTMLElement>("[data-corda-panel]")) {
        panel.classList.toggle("is-visible", panel.dataset.cordaPanel === section);
      }
      for (const button of document.querySelectorAll<HTMLElement>("[data-rail-item]")) {
        button.classList.toggle("is-active", button.dataset.railItem === section);
      }
      ports.onSectionChange(section);
      void (section === "equalizer" ? parts.refreshEqualizer() : parts.refreshWindowsAudio());
    },

    setActionMessage(message) {
      state.actionMessage = message;
      setText(dom.ovCordaActionStatus, message);
    },
  };
}

function sectionNamed(name: string): HeadsetSection {
  return name === "microphone" || name === "equalizer" ? name : "sound";
}
