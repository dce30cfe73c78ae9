import type { AudioEndpoint, AudioFlow, DesktopBridge } from "../../core/desktop-bridge";
import { errorMessage } from "../../core/texts";
import type { HeadsetContext } from "./context";

export interface VolumeWrites {
  /**
   * Sets the volume in Windows to the newest level requested, and skips those in between. `commit` saves it in the
   * profile. Returns true if Windows has exactly that level.
   */
  queueWindowsVolume(flow: AudioFlow, value: number, options?: { commit?: boolean }): Promise<boolean>;
  /** Returns true while a volume is being written, in this direction or in any. */
  volumeWriteActive(flow?: AudioFlow): boolean;
}

interface Endpoints {
  read(flow: AudioFlow): AudioEndpoint | null;
  /** Stores the endpoint that Windows has just returned. */
  store(flow: AudioFlow, endpoint: AudioEndpoint | null): void;
  /** Returns the operation that is writing a profile's volumes, or null. */
  applying(): Promise<unknown> | null;
}

interface Write {
  target: number;
  commit: boolean;
  active: boolean;
  running: Promise<boolean>;
}

function idle(): Write {
  return { target: 0, commit: false, active: false, running: Promise.resolve(false) };
}

const volumePart = (flow: AudioFlow) => (flow === "render" ? "output.volume" : "input.volume");

/** Creates the writer of volumes. `target` returns the level that a running write is heading for. */
export function createVolumeWrites(
  { parts, ports }: Pick<HeadsetContext, "parts" | "ports">,
  bridge: DesktopBridge["headsetAudio"] | undefined,
  endpoints: Endpoints,
): VolumeWrites & { target(flow: AudioFlow): number | null } {
  const volumeWrites: Readonly<Record<AudioFlow, Write>> = { render: idle(), capture: idle() };

  async function drainVolumeWrites(flow: AudioFlow): Promise<boolean> {
    const write = volumeWrites[flow];
    const part = volumePart(flow);
    let hasWritten = false;
    /** Windows has set the newest level as closely as it can. Some devices only have coarse steps. */
    let isSettled = false;
    let isMatched = false;
    let failure = "";
    while (!isSettled) {
      // Otherwise the profile's volume would replace the user's.
      while (endpoints.applying()) await endpoints.applying();
      const endpoint = endpoints.read(flow);
      if (!bridge || !endpoint) break;
      const { target } = write;
      isMatched = Math.round(endpoint.volume) === target;
      isSettled = isMatched;
      if (isSettled) break;
      hasWritten = true;
      try {
        const answer = (await bridge.setVolume(flow, target)) ?? null;
        endpoints.store(flow, answer);
        isSettled = answer !== null && write.target === target;
        isMatched = Math.round(answer?.volume ?? -1) === target;
      } catch (error) {
        failure = errorMessage(error);
        // Windows may have the level, although its answer came too late.
        await parts.refreshWindowsAudio();
        if (write.target === target && Math.round(endpoints.read(flow)?.volume ?? -1) !== target) break;
      }
    }
    if (isSettled) failure = "";
    // Nothing may run between the last look at the target and this line. Later requests start the next run.
    write.active = false;

    const { commit } = write;
    write.commit = false;
    const endpoint = endpoints.read(flow);
    if (failure) {
      parts.setActionMessage(failure);
      ports.log("Windows volume not changed", failure);
    } else if (hasWritten && isSettled && endpoint) {
      const volume = Math.round(endpoint.volume);
      parts.setActionMessage(
        isMatched
          ? `${endpoint.name}: volume ${volume}% · Windows readback matched`
          : `${endpoint.name}: Windows set volume to ${volume}%`,
      );
    }
    // If the headset was unplugged meanwhile, it gets the volume from the profile later.
    if (commit && (isSettled || parts.endpointIsAway(flow)))
      parts.saveWhenProfileIdle({ part, value: endpoint?.volume ?? write.target });
    parts.renderWindowsAudio();
    return isMatched;
  }

  return {
    volumeWriteActive: (flow) =>
      (flow ? [volumeWrites[flow]] : Object.values(volumeWrites)).some(({ active }) => active),
    target: (flow) => (volumeWrites[flow].active ? volumeWrites[flow].target : null),

    async queueWindowsVolume(flow, value, { commit = false } = {}) {
      const write = volumeWrites[flow];
      write.target = Math.min(100, Math.max(0, Math.round(value) || 0));
      write.commit ||= commit;
      if (!write.active) {
        write.active = true;
        write.running = drainVolumeWrites(flow);
      }
      return parts.track(write.running, { part: volumePart(flow), value: write.target });
    },
  };
}
