/*
 * Holds the help shown for the headset's physical controls: a title, short instructions, the
 * workspace section each belongs to and sometimes a button to try the control. The keys come from
 * the type of the model's control table, so a control added there without a guide here doesn't
 * compile.
 */
import { frozen } from "../../devices/frozen";
import type { OV_CORDA_CONTROLS } from "../../devices/headset/model";
import type { HeadsetSection } from "./state";

export interface Guide {
  readonly section: HeadsetSection;
  readonly title: string;
  readonly items: readonly string[];
  /** A button to try the control. */
  readonly action?: { readonly id: GuideAction; readonly label: string };
}

/**
 * A new id here also needs code that carries it out, since a guide holds just the id and the
 * label.
 */
export type GuideAction = "microphone-test" | "left-tone";

/**
 * Shared by both microphone guides. `as const` keeps the id a literal, as a plain string wouldn't
 * fit `GuideAction`.
 */
const MICROPHONE_TEST = { id: "microphone-test", label: "Test mic" } as const;

/** Explanations of the headset's physical controls. */
export const OV_CORDA_CONTROL_GUIDES: Readonly<Record<keyof typeof OV_CORDA_CONTROLS, Guide>> = frozen({
  microphone: {
    section: "microphone",
    title: "Detachable microphone",
    items: [
      "Plug in the detachable boom",
      "Keep it 2–3 cm from your mouth",
      "Use the live meter to check input",
    ],
    action: MICROPHONE_TEST,
  },
  "mic-switch": {
    section: "microphone",
    title: "Mic switch",
    items: [
      "Press once — mute or unmute",
      "Double-press — answer or end a call",
      "Hold 1.5 sec — reject a call",
    ],
    action: MICROPHONE_TEST,
  },
  volume: {
    section: "sound",
    title: "Volume wheel",
    items: ["Slide up — raise volume", "Slide down — lower volume"],
    action: { id: "left-tone", label: "Play test" },
  },
  power: {
    section: "sound",
    title: "Power button",
    items: [
      "Hold 3 sec — power on or off",
      "Press once — change lighting",
      "Double-press — turn lighting off",
    ],
  },
  "g-button": {
    section: "sound",
    title: "G button",
    items: ["Double-press — switch 2.4G / Bluetooth", "Hold 2 sec — switch Game / Music mode"],
  },
});
