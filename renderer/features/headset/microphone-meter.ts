/*
 * Shows how loud the headset's microphone is, in percent, until the test is stopped or the
 * microphone goes away. `startMicrophone` opens a stream, and `listen` connects it to an analyser
 * and measures once per animation frame. The stream, audio context, analyser and frame are kept in
 * the shared `state.microphone`, where a stream means that a test is running. `stopMicrophone`
 * releases them all, and failures go through it too.
 */
import { errorMessage, setText } from "../../core/texts";
import { showRangeText } from "../../ui/range-fields";
import type { HeadsetContext } from "./context";

export interface MicrophoneMeter {
  /** Starts the test. Stops a running one instead, and returns false. */
  startMicrophone(): Promise<boolean>;
  stopMicrophone(): void;
}

/** Settings for unprocessed sound. */
const RAW: MediaTrackConstraints = {
  echoCancellation: false,
  noiseSuppression: false,
  autoGainControl: false,
};
const HEADSET = /ov corda|c-media|usb advanced audio/i;
/**
 * Factor from the root mean square to percent. The meter is full from about 0.26.
 */
const LOUDEST = 380;

/** Creates the meter that shows whether the microphone hears anything. Nothing is recorded or played back. */
export function createMicrophoneMeter({ dom, ports, state, parts }: HeadsetContext): MicrophoneMeter {
  const { microphone } = state;
  const button = dom.ovCordaMicButton;
  /**
   * False if the user stopped the test while the browser was asking for permission. The microphone must then stay
   * closed.
   */
  let isWanted = false;

  function showLevel(level: number): void {
    dom.ovCordaMicMeter.style.setProperty("--mic-level", `${level}%`);
    showRangeText(dom.ovCordaMicLevel, `${level}%`);
  }

  function stopMicrophone(): void {
    // Also reaches a start that is still waiting for the browser, whose stream isn't in the state
    // yet.
    isWanted = false;
    cancelAnimationFrame(microphone.frame);
    if (microphone.stream) stopTracks(microphone.stream);
    void microphone.context?.close();
    // With the fields cleared, a second call finds nothing to stop. The label stays.
    Object.assign(microphone, { stream: null, context: null, analyser: null, frame: 0 });
    showLevel(0);
    setText(button, "Test microphone");
  }

  function listen(stream: MediaStream): void {
    const context = new AudioContext();
    const analyser = new AnalyserNode(context, { fftSize: 1024, smoothingTimeConstant: 0.72 });
    Object.assign(microphone, { context, analyser });
    // The analyser isn't connected to the context's destination, so users don't hear themselves.
    new MediaStreamAudioSourceNode(context, { mediaStream: stream }).connect(analyser);
    const samples = new Float32Array(analyser.fftSize);
    const measure = () => {
      // Ends the loop of a test that was stopped, even if a newer one already has its own
      // analyser.
      if (microphone.analyser !== analyser) return;
      analyser.getFloatTimeDomainData(samples);
      showLevel(loudness(samples));
      microphone.frame = requestAnimationFrame(measure);
    };
    measure();
  }

  function finish(message: string): false {
    stopMicrophone();
    parts.setActionMessage(message);
    return false;
  }

  function fail(reason: string): false {
    ports.log("Microphone not tested", reason);
    finish(reason);
    setText(dom.ovCordaMicDevice, reason);
    return false;
  }

  async function startMicrophone(): Promise<boolean> {
    if (microphone.stream) return finish("Microphone test stopped");
    // An earlier start is still waiting for the browser. The button itself can't be clicked then,
    // but a guide can call this too.
    if (button.disabled) return false;
    if (!navigator.mediaDevices?.getUserMedia) {
      return fail("Microphone testing is unavailable in this browser");
    }
    isWanted = true;
    // Must be read before the button is disabled, because a disabled button can lose the focus.
    const hadFocus = document.activeElement === button;
    button.disabled = true;
    try {
      const { stream, label } = await openHeadset();
      if (!isWanted) {
        stopTracks(stream);
        return false;
      }
      // Stored before `listen`, so that `fail` also closes the microphone if the audio context
      // can't be created.
      microphone.stream = stream;
      listen(stream);
      for (const track of stream.getAudioTracks()) {
        // Browsers don't send this event when the page itself stops a track, so `stopMicrophone`
        // doesn't lead back here.
        track.onended = () => finish("Microphone test stopped"); // it was unplugged
      }
      microphone.label = label;
      setText(dom.ovCordaMicDevice, label);
      setText(button, "Stop test");
      parts.setActionMessage(`Live microphone meter · ${label}`);
      return true;
    } catch (error) {
      const isRefused = error instanceof DOMException && error.name === "NotAllowedError";
      return fail(isRefused ? "Microphone permission was not granted" : errorMessage(error));
    } finally {
      button.disabled = false;
      // Gives the focus back only if it fell to the body, not if the user has moved it elsewhere
      // meanwhile.
      if (hadFocus && document.activeElement === document.body) button.focus();
    }
  }

  button.addEventListener("click", startMicrophone);

  return { startMicrophone, stopMicrophone };
}

/**
 * Opens the headset's microphone, or the browser's default one. The browser only reveals names after one was opened.
 */
async function openHeadset(): Promise<{ stream: MediaStream; label: string }> {
  const devices = navigator.mediaDevices;
  let stream = await devices.getUserMedia({ audio: RAW });
  try {
    const headset = (await devices.enumerateDevices()).find(
      ({ kind, label }) => kind === "audioinput" && HEADSET.test(label),
    );
    const { deviceId } = stream.getAudioTracks()[0]?.getSettings() ?? {};
    // If the default microphone already is the headset's, its stream is kept. Otherwise it is
    // closed before the headset's is requested by its exact id.
    if (headset && headset.deviceId !== deviceId) {
      stopTracks(stream);
      stream = await devices.getUserMedia({ audio: { ...RAW, deviceId: { exact: headset.deviceId } } });
    }
    return { stream, label: stream.getAudioTracks()[0]?.label || headset?.label || "Browser microphone" };
  } catch (error) {
    // If the second request failed, this is still the first stream. Stopping its tracks again has
    // no effect.
    stopTracks(stream);
    throw error;
  }
}

function stopTracks(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}

/** Returns the loudness in percent. */
function loudness(samples: Float32Array): number {
  let squares = 0;
  for (const sample of samples) squares += sample * sample;
  // Samples of 0.1 have a mean square of 0.01 and a root of 0.1, which gives 38. Samples of 0.5
  // would give 190 and are cut to 100.
  return Math.min(100, Math.round(Math.sqrt(squares / samples.length) * LOUDEST));
}
