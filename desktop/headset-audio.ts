/*
 * Reads and changes the volume and mute of the render and capture endpoints on Windows. A request
 * is validated here and sent to a long-lived worker process, which is started by the first
 * request, not at creation. If that process itself fails, the same request runs once more as a
 * separate script. Applying a wanted state first reads the current one, then writes the
 * differences, with both flows handled side by side.
 */
import type {
  AudioEndpoint,
  AudioFlow,
  AudioState,
  AudioTarget,
  EndpointStatus,
} from "../renderer/core/desktop-bridge";
import { type AudioWorker, createAudioWorker, WORKER_ERROR_CODE } from "./headset-audio/worker";
import { KIB, ModuleError, runJsonScript, type Script, type ScriptHost } from "./script-runner";

export const AUDIO_FLOWS: readonly string[] = Object.freeze(["render", "capture"]);
export const AUDIO_ACTIONS: readonly string[] = Object.freeze(["inspect", "get", "set-volume", "set-mute"]);

const SCRIPT: Script = {
  name: "ov-corda-audio",
  timeout: 10_000,
  maxBytes: 256 * KIB,
  code: "OV_CORDA_AUDIO_ERROR",
  failure: "Windows audio control failed.",
  empty: "Windows audio control returned no endpoint state.",
};

export interface HeadsetAudio {
  runOvCordaAudio(action: string, flow: unknown, value?: unknown): Promise<unknown>;
  inspect(flow: AudioFlow): Promise<EndpointStatus>;
  getOvCordaAudioState(): Promise<AudioState>;
  applyOvCordaAudioState(targets: unknown): Promise<AudioState>;
  /** Ends the process. The next request starts a new one, which sees the current endpoints. */
  stopOvCordaAudioWorker(): void;
}

/**
 * Reads and sets the headset's volume and mute. One process answers all requests. If it fails, a separate one is
 * started for the request.
 */
export function createHeadsetAudio(host: ScriptHost): HeadsetAudio {
  const worker: AudioWorker = createAudioWorker(host, SCRIPT);

  async function runOvCordaAudio(action: string, flow: unknown, value?: unknown): Promise<unknown> {
    if (host.platform !== "win32") {
      throw new ModuleError(
        "OV Corda endpoint controls are available only on Windows.",
        "OV_CORDA_AUDIO_UNSUPPORTED",
      );
    }
    if (!AUDIO_ACTIONS.includes(action)) throw new TypeError(`Unsupported audio action: ${action}`);
    // Requests to the worker need a number, so "inspect" and "get" carry 0. A value passed with
    // them is ignored, not checked.
    const request = { action, flow: validateFlow(flow), value: 0 };
    const changes = action.startsWith("set-");
    if (changes) request.value = validateValue(action, value);
    try {
      // The `await` matters: without it, a rejection would bypass the `catch` below and the
      // separate script would not be tried.
      return await worker.request(request);
    } catch (error) {
      // An error with another code is passed on unchanged. A timeout, a crash, unreadable output
      // or a stop leads to the separate script. A "set-" request may thereby run twice, but it
      // carries an absolute value, so the second run sets the same state.
      if (!(error instanceof ModuleError) || error.code !== WORKER_ERROR_CODE) throw error;
      const args = ["-Action", action, "-Flow", request.flow];
      return runJsonScript(host, SCRIPT, changes ? [...args, "-Value", String(request.value)] : args);
    }
  }

  const inspect = async (flow: AudioFlow) =>
    ((await runOvCordaAudio("inspect", flow)) ?? {}) as EndpointStatus;

  async function getOvCordaAudioState(): Promise<AudioState> {
    if (host.platform !== "win32") return { supported: false, output: null, input: null };
    const [outputStatus, inputStatus] = await Promise.all([inspect("render"), inspect("capture")]);
    return {
      supported: true,
      output: outputStatus.selected ?? null,
      input: inputStatus.selected ?? null,
      outputStatus,
      inputStatus,
    };
  }

  /** Writes only what differs, because the user hears each write or sees it on screen. */
  async function apply(
    flow: AudioFlow,
    current: AudioEndpoint | null,
    target: Partial<AudioTarget> | undefined,
  ): Promise<AudioEndpoint | null> {
    if (!current || !target) return current;
    let endpoint = current;
    const volume = validateValue("set-volume", target.volume);
    // Compares whole percentages, so 39.6 and 40 count as equal and nothing is written. The value
    // that is sent keeps its fraction.
    if (Math.round(current.volume) !== Math.round(volume)) {
      endpoint = (await runOvCordaAudio("set-volume", flow, volume)) as AudioEndpoint;
    }
    // Looks at `endpoint`, not `current`: after a volume write it holds that write's answer, so a
    // mute state that changed along with the volume is noticed.
    if (endpoint.muted !== Boolean(target.muted)) {
      endpoint = (await runOvCordaAudio("set-mute", flow, target.muted ? 1 : 0)) as AudioEndpoint;
    }
    return endpoint;
  }

  return {
    runOvCordaAudio,
    inspect,
    getOvCordaAudioState,

    async applyOvCordaAudioState(targets) {
      const state = await getOvCordaAudioState();
      // Returns the unsupported state here, because `runOvCordaAudio` would throw on this
      // platform.
      if (!state.supported) return state;
      const wanted = (targets ?? {}) as { output?: AudioTarget; input?: AudioTarget };
      const [output, input] = await Promise.all([
        apply("render", state.output, wanted.output),
        apply("capture", state.input, wanted.input),
      ]);
      return { ...state, output, input };
    },

    stopOvCordaAudioWorker: () => worker.stop(),
  };
}

export function validateFlow(flow: unknown): string {
  if (typeof flow === "string" && AUDIO_FLOWS.includes(flow)) return flow;
  throw new TypeError(`Unsupported audio flow: ${String(flow)}`);
}

/** Returns a valid value: a percentage for a volume, 0 or 1 for mute. */
export function validateValue(action: string, value: unknown): number {
  // Numeric strings and booleans are accepted too: "40" gives 40 and true gives 1. Undefined gives
  // NaN and is refused.
  const number = Number(value);
  if (!Number.isFinite(number)) throw new TypeError("Audio value must be numeric.");
  if (action === "set-volume" && (number < 0 || number > 100)) {
    throw new RangeError("Volume must be between 0 and 100.");
  }
  if (action === "set-mute" && number !== 0 && number !== 1) {
    throw new RangeError("Mute must be 0 or 1.");
  }
  return number;
}
