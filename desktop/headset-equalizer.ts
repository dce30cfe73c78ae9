/*
 * Reads and changes the headset's ten-band equalizer through PowerShell scripts for two
 * alternative drivers. A call is checked first, then the platform, the Windows build and the
 * playback device are examined, and only then does a script run. On newer builds a read decides
 * which driver is usable before any change is sent to it. Reads mostly describe a problem in the
 * returned state, while changes without a usable driver or device are rejected.
 */
import type { EqualizerState } from "../renderer/core/desktop-bridge";
import type { HeadsetAudio } from "./headset-audio";
import { loadBundledRelease } from "./headset-driver/bundled-release";
import { failureLine, KIB, runJsonScript, type Script, type ScriptHost } from "./script-runner";
import { WINDOWS_EQUALIZER_MIN_BUILD, windowsBuild, windowsEqualizerSupported } from "./windows-version";

/** Lowest Windows build whose own sound effects may include the equalizer. */
export const WINDOWS_CAPX_EQUALIZER_MIN_BUILD = 22_000;
export const EQUALIZER_BAND_COUNT = 10;
export const EQUALIZER_MIN = -20;
export const EQUALIZER_MAX = 20;
/**
 * The list is the gate for incoming actions: a name outside it is refused before anything else
 * happens.
 */
export const EQUALIZER_ACTIONS: readonly string[] = Object.freeze([
  "get",
  "set-enabled",
  "set-band",
  "set-state",
]);

/**
 * The second name is the key for the script. The function that picks by Windows build calls the
 * same choice "legacy", so the two values can't be exchanged.
 */
type Backend = "capx" | "vendor-legacy";

/**
 * This runs while the module loads. It may call the function below because function declarations
 * are hoisted.
 */
const SCRIPTS: Readonly<Record<Backend, Script>> = {
  capx: equalizerScript("ov-corda-equalizer"),
  "vendor-legacy": equalizerScript("ov-corda-equalizer-legacy"),
};

function equalizerScript(name: string): Script {
  return {
    name,
    timeout: 10_000,
    maxBytes: 256 * KIB,
    code: "OV_CORDA_EQUALIZER_ERROR",
    failure: "OV Corda equalizer control failed.",
    empty: "OV Corda equalizer returned no state.",
  };
}

/**
 * The fields are unknown because callers' values are checked at run time. An action reads just the
 * fields it needs and ignores the others.
 */
export interface EqualizerOptions {
  readonly enabled?: unknown;
  readonly band?: unknown;
  readonly value?: unknown;
  readonly bands?: unknown;
}

export type RunEqualizer = (action: string, options?: EqualizerOptions) => Promise<EqualizerState>;

/**
 * Creates the functions for the equalizer. Each call asks Windows again, since a driver may have been installed or
 * removed.
 */
export function createHeadsetEqualizer(host: ScriptHost, audio: Pick<HeadsetAudio, "inspect">): RunEqualizer {
  // The release belongs to the host and is read once, unlike the driver state, which is asked for
  // on each call.
  const build = windowsBuild(host.release);

  async function runEqualizerScript(
    backend: Backend,
    action: string,
    endpointId: string,
    changes: readonly string[],
  ): Promise<EqualizerState> {
    const args = ["-Action", action, "-EndpointId", endpointId];
    if (backend === "vendor-legacy") {
      // Answers before the package is loaded, so on other architectures neither the archive nor
      // the script is touched.
      if (host.arch !== "x64") return unavailable("unsupported-architecture", { windowsBuild: build });
      // The older driver's script also needs the path of the bundled archive. If loading fails,
      // the error goes to the caller, which treats reads and changes differently.
      const { archivePath } = await loadBundledRelease(host.folders.driverRelease);
      args.push("-ArchivePath", archivePath);
    }
    // The answer is converted inside the callback, so invalid bands reject the call instead of
    // reaching the page.
    return runJsonScript(host, SCRIPTS[backend], [...args, ...changes], (answer) =>
      equalizerState(answer, backend, build),
    );
  }

  return async function runOvCordaEqualizer(action, options = {}) {
    if (!EQUALIZER_ACTIONS.includes(action)) throw new TypeError(`Unsupported equalizer action: ${action}`);
    // Done before the platform check, so a malformed request fails in the same way on every
    // system.
    const changes = changeArguments(action, options);
    if (host.platform !== "win32") return unavailable("windows-required");
    if (!windowsEqualizerSupported(host.release)) {
      return unavailable("windows-update-required", {
        windowsBuild: build,
        minimumWindowsBuild: WINDOWS_EQUALIZER_MIN_BUILD,
      });
    }

    const { selected, reason = "", endpoints } = await audio.inspect("render");
    if (!selected) {
      // A read can report the reason as a state, but a change must not appear to have succeeded,
      // so it throws.
      if (action !== "get") throw new Error(`OV Corda playback is unavailable (${reason}).`);
      return unavailable(reason, { endpoints, windowsBuild: build });
    }
    // The action can be replaced by "get" to look at a driver before changing it. The change
    // arguments are then left out.
    const run = (backend: Backend, what = action) =>
      runEqualizerScript(backend, what, selected.id, what === "get" ? [] : changes);
    // Before build 22000 there is no choice of driver, so the requested action runs directly
    // without a read first.
    if (windowsEqualizerBackend(host.release) === "legacy") return run("vendor-legacy");

    const capx = await run("capx", "get");
    // A read is finished here with one script run. A change needs a second run, whose answer is
    // the state after writing.
    if (isUsable(capx)) return action === "get" ? capx : run("capx");
    let legacy: EqualizerState | null = null;
    // A usable driver has already returned, so "supported" here means read-only. The older driver
    // is tried in that case or when the newer one reports "driver-required", and only on x64.
    if (host.arch === "x64" && (capx.reason === "driver-required" || capx.supported)) {
      try {
        legacy = await run("vendor-legacy", "get");
      } catch (error) {
        // A failed look at the older driver doesn't spoil a read: the first state is kept and the
        // error is added to its diagnostic, as in "first; second". A change has no driver left to
        // use and passes the error on.
        if (action !== "get") throw error;
        const diagnostic = [capx.diagnostic, failureLine(error, ["message"])].filter(Boolean).join("; ");
        return { ...capx, diagnostic };
      }
      // A change that ends here has run three scripts: a read of each driver and then the write.
      if (isUsable(legacy)) return action === "get" ? legacy : run("vendor-legacy");
    }
    if (action !== "get") {
      throw new Error(
        "OV Corda equalizer is unavailable or read-only. Repair the audio driver and try again.",
      );
    }
    if (capx.supported) return { ...capx, reason: "driver-read-only" };
    // The older driver answered but isn't usable. Its diagnostic is preferred, while the rest of
    // the state stays that of the newer driver.
    if (legacy) return { ...capx, diagnostic: legacy.diagnostic || capx.diagnostic || "" };
    // On x64 this leaves reasons other than "driver-required", which are passed on unchanged.
    return host.arch === "x64" ? capx : { ...capx, reason: "unsupported-architecture" };
  };
}

const isUsable = ({ supported, writable }: EqualizerState) => supported && writable;

/**
 * Builds a complete state, so the page finds ten bands even when nothing was read. The extra
 * fields come last and win over the defaults.
 */
function unavailable(reason: string, more: Partial<EqualizerState> = {}): EqualizerState {
  const bands = new Array<number>(EQUALIZER_BAND_COUNT).fill(0);
  return { supported: false, writable: false, reason, enabled: false, bands, ...more };
}

export function windowsEqualizerBackend(release: string): "unsupported" | "legacy" | "capx" {
  if (!windowsEqualizerSupported(release)) return "unsupported";
  const build = windowsBuild(release);
  // A build of 0 is excluded from the older range, although it is below 22000, and so selects the
  // newer driver.
  return build !== 0 && build < WINDOWS_CAPX_EQUALIZER_MIN_BUILD ? "legacy" : "capx";
}

/** Returns the checked arguments for the script, except the action. */
function changeArguments(action: string, { enabled, band, value, bands }: EqualizerOptions): string[] {
  if (action === "set-enabled") return ["-Enabled", validateEnabled(enabled) ? "1" : "0"];
  if (action === "set-band") {
    return ["-Band", String(validateBand(band)), "-Value", String(validateBandValue(value))];
  }
  if (action === "set-state") {
    const switched = validateEnabled(enabled) ? "1" : "0";
    return ["-Enabled", switched, "-Bands", validateBands(bands).join(",")];
  }
  // The action was checked earlier, so only "get" arrives here.
  return [];
}

/** Returns the script's answer. It is checked as strictly as a request, because the page gets it unchanged. */
function equalizerState(answer: unknown, backend: Backend, build: number): EqualizerState {
  // A null answer becomes an object without fields. Its bands then fail the length check, so it is
  // rejected rather than shown as a flat equalizer.
  const state = (answer ?? {}) as Record<string, unknown>;
  // An absent code gives NaN, which is stored as 0 below.
  const errorCode = Number(state.errorCode);
  return {
    supported: Boolean(state.supported),
    writable: Boolean(state.writable),
    reason: String(state.reason ?? ""),
    enabled: Boolean(state.enabled),
    bands: validateBands(state.bands ?? []),
    backend: String(state.backend || backend),
    diagnostic: String(state.diagnostic ?? ""),
    errorCode: Number.isInteger(errorCode) ? errorCode : 0,
    windowsBuild: build,
  };
}

/**
 * Accepts real booleans only. Unlike the numbers, the texts "1" and "true" aren't converted.
 */
export function validateEnabled(enabled: unknown): boolean {
  if (typeof enabled === "boolean") return enabled;
  throw new TypeError("The equalizer is either on or off.");
}

export function validateBand(band: unknown): number {
  return integer(
    band,
    0,
    EQUALIZER_BAND_COUNT - 1,
    `Equalizer band must be between 0 and ${EQUALIZER_BAND_COUNT - 1}.`,
  );
}

export function validateBandValue(value: unknown): number {
  return integer(
    value,
    EQUALIZER_MIN,
    EQUALIZER_MAX,
    `Equalizer values must be integers between ${EQUALIZER_MIN} and ${EQUALIZER_MAX}.`,
  );
}

/**
 * The list must be complete, and one value out of range rejects all of it, so no partial list
 * reaches a script.
 */
export function validateBands(bands: unknown): number[] {
  if (!Array.isArray(bands) || bands.length !== EQUALIZER_BAND_COUNT) {
    throw new TypeError(`Exactly ${EQUALIZER_BAND_COUNT} equalizer bands are required.`);
  }
  return bands.map(validateBandValue);
}

/**
 * Numeric text is converted, so "3" gives 3. Fractions such as 2.5 and values that become NaN fail
 * the integer test.
 */
function integer(value: unknown, min: number, max: number, message: string): number {
  const number = Number(value);
  if (Number.isInteger(number) && number >= min && number <= max) return number;
  throw new RangeError(message);
}
