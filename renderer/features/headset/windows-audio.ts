import type { AudioEndpoint, AudioFlow, AudioState, DesktopBridge } from "../../core/desktop-bridge";
import { errorMessage, setText } from "../../core/texts";
import { drawRange } from "../../ui/range-fields";
import type { HeadsetContext } from "./context";
import { endpointHelp } from "./endpoint-help";
import { oneAtATime } from "./one-at-a-time";
import { endpointProfile } from "./profile";
import type { WindowsAudioState } from "./state";
import { createVolumeWrites, type VolumeWrites } from "./volume-writes";

export interface WindowsAudio extends VolumeWrites {
  /**
   * Reads the endpoints. Returns true if Windows has at least one for the headset. Does nothing while another read
   * runs.
   */
  refreshWindowsAudio(options?: { announce?: boolean }): Promise<boolean>;
  setWindowsEnabled(flow: AudioFlow, enabled: boolean): Promise<boolean>;
  /**
   * Changes several settings at once, after the operations before. `targets` returns them then. Returns the state that
   * Windows has afterwards.
   */
  applyWindowsAudio(targets: () => Parameters<AudioBridge["applyState"]>[0]): Promise<AudioState>;
  audioEndpoint(flow: AudioFlow): AudioEndpoint | null;
  /** Returns true if the headset isn't connected to Windows, and false if Windows couldn't say that. */
  endpointIsAway(flow: AudioFlow): boolean;
  renderWindowsAudio(): void;
}

type AudioBridge = DesktopBridge["headsetAudio"];

const DESKTOP_ONLY = "Open this page in the Orvanta Studio Windows app.";
const FLOWS = ["render", "capture"] as const satisfies AudioFlow[];
const MEMBERS = {
  render: { endpoint: "output", status: "outputStatus" },
  capture: { endpoint: "input", status: "inputStatus" },
} as const satisfies Record<AudioFlow, Record<string, keyof WindowsAudioState>>;

/** Creates the controls for the volume and mute of the headset and its microphone, which Windows stores. */
export function createWindowsAudio(context: HeadsetContext): WindowsAudio {
  const { dom, ports, state, desktop, parts } = context;
  const audio = state.windowsAudio;
  const bridge = desktop.headsetAudio;
  /** Number of stored answers. If a write was answered during a refresh, the refresh's result may be older. */
  const answers: Record<AudioFlow, number> = { render: 0, capture: 0 };
  /** The user's choices that Windows doesn't have yet. */
  const switched: Partial<Record<AudioFlow, boolean>> = {};
  const operations = oneAtATime(audio, renderWindowsAudio);
  let applying: Promise<unknown> | null = null;
  const controls = {
    render: {
      name: dom.ovCordaOutputEndpoint,
      slider: dom.ovCordaOutputVolume,
      toggle: dom.ovCordaOutputMute,
    },
    capture: { name: dom.ovCordaInputEndpoint, slider: dom.ovCordaInputVolume, toggle: dom.ovCordaInputMute },
  };

  const audioEndpoint = (flow: AudioFlow) => audio[MEMBERS[flow].endpoint];

  function setAudioEndpoint(flow: AudioFlow, endpoint: AudioEndpoint | null): void {
    const { endpoint: name } = MEMBERS[flow];
    answers[flow] += 1;
    audio[name] = endpoint;
    // A profile without a volume gets the one in Windows, even if the headset is unplugged before the next save.
    state.profile[name] ??= endpointProfile(endpoint);
  }

  const { target, ...volumeWrites } = createVolumeWrites(context, bridge, {
    read: audioEndpoint,
    store: setAudioEndpoint,
    applying: () => applying,
  });

  function endpointText(flow: AudioFlow): string {
    if (!bridge) return DESKTOP_ONLY;
    const endpoint = audioEndpoint(flow);
    if (endpoint) return endpoint.isDefault ? `${endpoint.name} · default` : endpoint.name;
    const { reason } = audio[MEMBERS[flow].status] ?? {};
    return endpointHelp(reason, flow) || audio.error || "Checking OV Corda audio…";
  }

  function renderWindowsAudio(): void {
    for (const flow of FLOWS) {
      const { name, slider, toggle } = controls[flow];
      const endpoint = audioEndpoint(flow);
      setText(name, endpointText(flow));
      syncRangeControl(slider, endpoint && (target(flow) ?? endpoint.volume), endpoint !== null);
      // If a switch were disabled during its own change, it would lose the focus.
      toggle.disabled = !endpoint || (audio.busy && document.activeElement !== toggle);
      toggle.checked = switched[flow] ?? endpoint?.muted === false;
    }
  }

  function store(flow: AudioFlow, found: Partial<WindowsAudioState>): void {
    const { endpoint, status } = MEMBERS[flow];
    setAudioEndpoint(flow, found[endpoint] ?? null);
    audio[status] = found[status] ?? null;
  }

  /**
   * Returns true if the volume was changed on the headset's wheel or in Windows since the last read. After a new driver
   * or another USB port, the comparison starts over.
   */
  function wasTurned(flow: AudioFlow, found: Partial<WindowsAudioState>): boolean {
    const { awaitingActivation, restartRequired } = state.equalizer;
    const before = audioEndpoint(flow);
    const now = found[MEMBERS[flow].endpoint];
    if (!before || before.id !== now?.id || awaitingActivation || restartRequired) return false;
    return Math.round(before.volume) !== Math.round(now.volume) || before.muted !== now.muted;
  }

  async function read({ getState }: AudioBridge, announce: boolean): Promise<boolean> {
    const before = { ...answers };
    const storeAll = (found: Partial<WindowsAudioState>) => {
      for (const flow of FLOWS) {
        if (answers[flow] !== before[flow]) continue;
        const isTurned = wasTurned(flow, found);
        store(flow, found);
        // Otherwise the profile would restore the old volume.
        if (isTurned && flow === "capture")
          parts.saveWhenProfileIdle({ part: "input", value: endpointProfile(audio.input) });
      }
    };
    try {
      const found = await getState();
      storeAll(found);
      if (found.supported === false) audio.error = DESKTOP_ONLY;
      if (announce) parts.setActionMessage("Windows OV Corda audio endpoints refreshed");
      return found.supported && FLOWS.some(audioEndpoint);
    } catch (error) {
      storeAll({});
      audio.error = errorMessage(error);
      if (announce) parts.setActionMessage(audio.error);
      return false;
    }
  }

  const setWindowsEnabled: WindowsAudio["setWindowsEnabled"] = async (flow, enabled) => {
    if (!bridge || audio.busy || !audioEndpoint(flow)) {
      renderWindowsAudio();
      return false;
    }
    return operations.run(async () => {
      let failure = "";
      try {
        setAudioEndpoint(flow, await bridge.setMute(flow, !enabled));
      } catch (error) {
        failure = errorMessage(error);
        // Windows may have the change, although its answer came too late.
        await read(bridge, false);
      }
      const endpoint = audioEndpoint(flow);
      const isKept = endpoint?.muted === !enabled;
      if (failure && !isKept) {
        parts.setActionMessage(failure);
        ports.log("Windows mute not changed", failure);
      } else if (endpoint) {
        parts.setActionMessage(`${endpoint.name}: ${endpoint.muted ? "muted" : "active"}`);
      }
      return isKept;
    });
  };

  async function switchTo(flow: AudioFlow, enabled: boolean): Promise<boolean> {
    switched[flow] = enabled;
    const isKept = await operations.change(() => setWindowsEnabled(flow, enabled));
    delete switched[flow];
    renderWindowsAudio();
    return isKept;
  }

  for (const flow of FLOWS) {
    const { slider, toggle } = controls[flow];
    const changeVolume = (commit: boolean) => {
      const level = Number(slider.value);
      syncRangeControl(slider, level, true);
      if (audioEndpoint(flow)) void volumeWrites.queueWindowsVolume(flow, level, { commit });
    };
    slider.addEventListener("input", () => changeVolume(false));
    slider.addEventListener("change", () => changeVolume(true));
    toggle.addEventListener("change", () => {
      const part = `${MEMBERS[flow].endpoint}.enabled` as const;
      parts.keep({ part, value: toggle.checked }, switchTo(flow, toggle.checked));
    });
  }

  return {
    ...volumeWrites,
    audioEndpoint,
    endpointIsAway: (flow) => !audioEndpoint(flow) && !audio.error,
    renderWindowsAudio,

    setWindowsEnabled,

    async applyWindowsAudio(targets) {
      while (audio.busy) await operations.idle();
      const operation = operations.run(async () => {
        if (!bridge) throw new Error(DESKTOP_ONLY);
        const found = await bridge.applyState(targets());
        for (const flow of FLOWS) store(flow, found);
        return found;
      });
      applying = operations.idle();
      return operation.finally(() => {
        applying = null;
      });
    },

    async refreshWindowsAudio({ announce = false } = {}) {
      if (!bridge || audio.busy) {
        renderWindowsAudio();
        return false;
      }
      audio.error = "";
      return parts.track(operations.run(() => read(bridge, announce)));
    },
  };
}

/** Updates a slider. A null level is unknown. */
function syncRangeControl(slider: HTMLInputElement, level: number | null, enabled: boolean): void {
  const value = level === null ? slider.min : String(Math.round(level));
  // Setting the same value again would move the thumb away from the pointer.
  if (slider.value !== value) slider.value = value;
  slider.disabled = !enabled;
  slider.closest(".range-field")?.classList.toggle("is-disabled", !enabled);
  drawRange(slider, () => (level === null ? "--" : `${value}%`));
  if (level === null) slider.setAttribute("aria-valuetext", "Unavailable");
}
