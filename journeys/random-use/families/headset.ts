import type { Family, Setting } from "./family";

function feature(at: string, control: string, name: string, id: number): Setting {
  const isOn = () => document.querySelector<HTMLInputElement>(control)?.checked;
  return {
    at,
    options: { on: true, off: false },
    choose(hands, option) {
      hands.flip(control, option === "on");
    },
    shown: isOn,
    stored: ({ ovCorda }) => (ovCorda as { features: Record<string, unknown> } | undefined)?.features[name],
    held: (memory) => memory[id][0] === 1,
  };
}

export const HEADSETS: Family = {
  models: { OVCORDA: { title: "OV Corda" } },
  settings: () => ({
    "virtual 7.1": feature("Sound", "#ovCordaSurroundToggle", "surround", 2),
    "AI noise reduction": feature("Microphone", "#ovCordaAiNrToggle", "aiNoiseReduction", 14),
  }),
  faults: ["lose-reply", "lose-request", "late-reply", "double-reply", "refuse-write", "ignore-write"],
  presses: { "volume-up": [] },
  shownModel(hands) {
    const isOpen = hands.seen("#ovCordaWorkspace").length > 0;
    return isOpen && document.querySelector("#ovCordaConnectionBadge.is-connected") ? "OVCORDA" : "";
  },
};
