/*
 * Plays each ear's test tone into an offline audio context and measures the samples. The recorder
 * replaces the browser's AudioContext before the page opens, the click builds the graph in it, and
 * rendering then yields one sample array per ear.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { openHeadset } from "./test/open-headset";

const RATE = 44_100;

/** Records what each ear would hear. */
function recordSound() {
  const contexts: OfflineAudioContext[] = [];
  class Recorder extends OfflineAudioContext {
    constructor() {
      // Two channels of 44,100 frames hold one second, longer than the 0.55-second tone.
      super(2, RATE, RATE);
      contexts.push(this);
    }

    /**
     * An offline context rejects resume until rendering has started, which would make the player
     * report a failure.
     */
    override async resume(): Promise<void> {}

    async close(): Promise<void> {}
  }
  vi.stubGlobal("AudioContext", Recorder);
  onTestFinished(() => {
    vi.unstubAllGlobals();
  });
  // Rendering waits for this call, because the click must build the graph first.
  return async () => {
    const sound = await contexts[0]?.startRendering();
    return [0, 1].map((ear) => sound?.getChannelData(ear) ?? new Float32Array());
  };
}

/** Returns the frequency of a pure tone. */
function pitch(samples: Float32Array): number {
  // A sine rises through zero once per period, so 440 Hz over 0.55 seconds gives about 242 rises.
  const rises = samples.reduce((count, sample, at) => {
    return at > 0 && sample > 0 && (samples[at - 1] ?? 0) <= 0 ? count + 1 : count;
  }, 0);
  return rises / seconds(samples);
}

function seconds(samples: Float32Array): number {
  return (samples.findLastIndex((sample) => sample !== 0) + 1) / RATE;
}

test.each([
  ["left", 0, 440],
  ["right", 1, 554.37],
])("the %s test is heard in that ear alone, at its own pitch", async (side, ear, hertz) => {
  const heard = recordSound();
  const { dom, status } = await openHeadset("sound");
  const button = dom.ovCordaWorkspace.querySelector<HTMLElement>(`[data-corda-channel="${side}"]`);
  button?.click();
  await expect.poll(status).toContain("channel tone sent to the current system output");
  expect(button?.classList.contains("is-playing")).toBe(true);
  // Rendering also ends the oscillator, which clears the highlight checked next.
  const ears = await heard();
  await expect.poll(() => button?.classList.contains("is-playing")).toBe(false);
  const tone = ears[ear] ?? new Float32Array();
  expect(ears[1 - ear]?.every((sample) => sample === 0)).toBe(true);
  expect(seconds(tone)).toBeCloseTo(0.55, 2);
  expect(Math.abs(pitch(tone) - hertz)).toBeLessThan(3);
  expect(Math.max(...tone)).toBeCloseTo(0.045, 2);
});
