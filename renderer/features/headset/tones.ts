/*
 * Plays a short sine tone in one ear so that the user can check left and right. A click creates an
 * audio context of its own, highlights the matching button and side of the model, and closes the
 * context when the tone ends. Tones from quick clicks can overlap, so the newest context alone
 * decides when the highlight goes.
 */
import { errorMessage } from "../../core/texts";
import type { HeadsetContext } from "./context";

export interface TestTones {
  /** Plays a short tone in one ear, and highlights that side of the model. */
  playChannel(channel: string): Promise<boolean>;
}

const LEFT = { side: "Left", hertz: 440, input: 0 };
const RIGHT = { side: "Right", hertz: 554.37, input: 1 };
/**
 * Exponential ramps can't start from or reach zero, so this small gain stands in for it.
 */
const SILENCE = 0.0001;

export function createTestTones({ ports, state, parts }: HeadsetContext): TestTones {
  const buttons = [...document.querySelectorAll<HTMLElement>("[data-corda-channel]")];
  let latest: AudioContext | null = null;

  /** Marks the button of the channel that is playing, and its side of the model. */
  function mark(channel: string): void {
    // An empty channel matches neither side, which clears the highlight and gives the model back
    // its guide.
    for (const button of buttons)
      button.classList.toggle("is-playing", button.dataset.cordaChannel === channel);
    parts.markControl(channel || state.guide);
  }

  function fail(reason: string): false {
    parts.setActionMessage(reason);
    ports.log("Test tone not played", reason);
    return false;
  }

  async function playChannel(channel: string): Promise<boolean> {
    if (typeof AudioContext === "undefined") {
      return fail("This browser does not expose Web Audio output testing");
    }
    const ear = channel === "left" ? LEFT : RIGHT;
    let context: AudioContext | undefined;
    try {
      const output = new AudioContext();
      // Kept outside the try block's scope so that the catch can close the context if resuming or
      // building the graph fails.
      context = output;
      await output.resume();
      latest = output;
      mark(channel);
      playTone(output, ear).onended = () => {
        void output.close();
        // An older tone that ends during a newer one must not clear the newer one's highlight.
        if (latest === output) mark("");
      };
    } catch (error) {
      void context?.close();
      return fail(errorMessage(error));
    }
    parts.setActionMessage(`${ear.side} channel tone sent to the current system output`);
    return true;
  }

  for (const button of buttons) {
    button.addEventListener("click", () => playChannel(button.dataset.cordaChannel ?? ""));
  }

  return { playChannel };
}

function playTone(context: AudioContext, { hertz, input }: typeof LEFT): OscillatorNode {
  const now = context.currentTime;
  const tone = new OscillatorNode(context, { type: "sine", frequency: hertz });
  const loudness = new GainNode(context);
  const ears = new ChannelMergerNode(context, { numberOfInputs: 2 });
  // The gain peaks after 35 ms and is back at the floor by 520 ms, before the stop at 550 ms, so
  // the tone has no hard edges.
  loudness.gain.setValueAtTime(SILENCE, now);
  loudness.gain.exponentialRampToValueAtTime(0.045, now + 0.035);
  loudness.gain.exponentialRampToValueAtTime(SILENCE, now + 0.52);
  // The merger input selects the ear. The other input stays unconnected and therefore silent.
  tone.connect(loudness).connect(ears, 0, input).connect(context.destination);
  tone.start();
  tone.stop(now + 0.55);
  return tone;
}
