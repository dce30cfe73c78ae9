/*
 * Reads and switches the headset's own features, and keeps the page's two toggles in line with
 * them. Reads and writes go through `operate`, which runs them in the shared `operations` queue,
 * puts progress in the status line and turns errors into false. Results land in
 * `protocol.featureStates`, from which the toggles are rendered. A capability read has to come
 * first, because a toggle stays disabled, and a write is refused, until the feature's value has
 * been read.
 */
import { errorMessage } from "../../core/texts";
import { CONTROL_REPORT } from "../../devices/headset/control-messages";
import { OV_CORDA_FEATURES, ovCordaFeatureById } from "../../devices/headset/features";
import { bytesToHex } from "../../devices/headset/report-log";
import type { HeadsetContext } from "./context";
import { oneAtATime } from "./one-at-a-time";
import type { HeadsetProfile } from "./profile";
import { hexId } from "./texts";

/** The settings that the headset itself stores: surround sound and AI noise reduction. */
export interface HeadsetFeatures {
  /** Reads the dongle's features and their settings. */
  readCapabilities(): Promise<boolean>;
  /** Reads one feature. */
  probeFeature(featureId?: number): Promise<boolean>;
  /** Switches a feature after the operations before it, and reads it back. */
  setFeatureEnabled(featureId: number, enabled: boolean): Promise<boolean>;
  /** Returns the parameter bytes that were last read. */
  featureState(featureId: number): readonly number[] | null;
  resetProtocolState(): void;
  renderProtocolState(): void;
}

const { surround, aiNoiseReduction } = OV_CORDA_FEATURES;

/** The features that the page can switch, with their names in a profile. */
const SWITCHES = new Map<number, keyof HeadsetProfile["features"]>([
  [surround.id, "surround"],
  [aiNoiseReduction.id, "aiNoiseReduction"],
]);

export function createFeatures({ dom, ports, state, session, parts }: HeadsetContext): HeadsetFeatures {
  const { protocol } = state;
  // The queue works on `protocol` itself, so `protocol.busy` tells both the waiting loops and the
  // rendering whether an operation is running.
  const operations = oneAtATime(protocol, () => parts.renderConnection());
  /** The user's choices that the headset doesn't have yet. */
  const switched = new Map<number, boolean>();
  // The keys match the names in `SWITCHES`, so one name finds both the toggle and the profile
  // setting.
  const toggles = { surround: dom.ovCordaSurroundToggle, aiNoiseReduction: dom.ovCordaAiNrToggle };

  for (const [featureId, name] of SWITCHES) {
    const toggle = toggles[name];
    toggle.addEventListener("change", () => {
      // Taken now, because rendering may set `toggle.checked` again before the write ends.
      const enabled = toggle.checked;
      parts.keep({ part: `features.${name}`, value: enabled }, switchTo(featureId, enabled));
    });
  }

  // `Number` lets an id that arrives as a numeric string find its entry, since a Map doesn't treat
  // "5" and 5 as the same key.
  const featureState = (featureId: number) => protocol.featureStates.get(Number(featureId)) ?? null;

  /** Runs an operation and shows its progress. `failed` is the title for the activity log if it fails. */
  function operate(
    message: string,
    failed: string,
    operation: () => Promise<string>,
    afterwards = "",
  ): Promise<boolean> {
    return operations.run(async () => {
      parts.setActionMessage(message);
      try {
        parts.setActionMessage(await operation());
        return true;
      } catch (error) {
        const reason = errorMessage(error);
        parts.setActionMessage(`${reason}${afterwards}`);
        ports.log(failed, reason);
        return false;
      }
    });
  }

  async function probeNow(featureId: number): Promise<readonly number[]> {
    const { featureStates, probeErrors } = protocol;
    try {
      // Thrown inside the `try`, so that an unknown id is recorded in `probeErrors` like a failed
      // query.
      if (!ovCordaFeatureById(featureId)) throw new Error(`Unknown OV Corda feature ${featureId}.`);
      const { params } = await session.queryFeature(featureId);
      featureStates.set(featureId, [...params]);
      probeErrors.delete(featureId);
      return params;
    } catch (error) {
      // A value that can't be confirmed is dropped. The feature then counts as unread, which
      // disables its toggle and blocks writes until a later read succeeds.
      featureStates.delete(featureId);
      probeErrors.set(featureId, errorMessage(error));
      throw error;
    }
  }

  async function readManifest(): Promise<string> {
    const manifest = await session.readCapabilities();
    protocol.capabilityResponse = manifest;
    // Old values are cleared only once the new manifest has arrived. If that query fails, the
    // earlier values stay.
    protocol.featureStates.clear();
    protocol.probeErrors.clear();
    for (const featureId of SWITCHES.keys()) {
      // `probeNow` has already recorded the error, so one unreadable feature doesn't stop the
      // other from being read, and the capability read still succeeds.
      if (manifest.featureIds.includes(featureId)) await probeNow(featureId).catch(() => {});
    }
    const labels = manifest.features.map(({ id, label }) => `${id} (${label})`).join(", ") || "none";
    ports.log("OV Corda capabilities", `${manifest.features.length} found`);
    const outcome = protocol.probeErrors.size
      ? "parameter readback is unavailable on this transport"
      : "supported settings are ready";
    return `Capabilities: ${labels} · ${outcome}`;
  }

  async function setFeatureEnabled(featureId: number, enabled: boolean): Promise<boolean> {
    // Checks again after each wait, because another waiting caller may have started an operation
    // first. The value and the connection are read after this, as the earlier operation may have
    // changed them.
    while (protocol.busy) await operations.idle();
    const { featureStates, probeErrors } = protocol;
    const isOn = enabledState(featureState(featureId));
    if (!parts.connected() || isOn === null) return false;
    // The headset already has the setting, so nothing is written and the call counts as a success.
    if (isOn === enabled) return true;
    const label = ovCordaFeatureById(featureId)?.label ?? "feature";

    return operate(
      `${enabled ? "Enabling" : "Disabling"} ${label} with readback…`,
      "OV Corda verified feature write failed",
      async () => {
        try {
          const { params } = await session.setFeatureEnabled(featureId, enabled);
          featureStates.set(featureId, [...params]);
          probeErrors.delete(featureId);
        } catch (error) {
          probeErrors.set(featureId, errorMessage(error));
          // The headset may have the change, although its answer came too late.
          await session.queryFeature(featureId).catch(() => {});
          // The session's value decides the outcome. If the user wanted on and the write timed
          // out, but the session now holds 1, the change counts as made. If it holds 0 or nothing,
          // the first error is reported, not that of the query.
          const held = session.featureStates.get(featureId);
          if (held) featureStates.set(featureId, [...held]);
          if (!held || enabledState(held) !== enabled) throw error;
          probeErrors.delete(featureId);
        }
        const name = SWITCHES.get(featureId);
        // Reached only after the change has succeeded, so a failed write leaves the profile's
        // value alone.
        if (name) state.profile.features[name] = enabled;
        return `${label}: ${enabled ? "on" : "off"} · device readback matched`;
      },
      " Setting was not kept.",
    );
  }

  async function switchTo(featureId: number, enabled: boolean): Promise<boolean> {
    // Set before the wait, so that a render in the meantime shows the user's choice and not the
    // old value.
    switched.set(featureId, enabled);
    const isKept = await setFeatureEnabled(featureId, enabled);
    // A newer choice stays. If the user switches on and then off, the first call finds false here
    // and leaves it for the second.
    if (switched.get(featureId) === enabled) switched.delete(featureId);
    // With the choice gone, the toggle shows the value last read, so after a failed write it goes
    // back.
    renderProtocolState();
    return isKept;
  }

  function renderProtocolState(): void {
    for (const [featureId, name] of SWITCHES) {
      const toggle = toggles[name];
      const isOn = enabledState(featureState(featureId));
      const isAdvertised = protocol.capabilityResponse?.featureIds.includes(featureId) ?? false;
      // If a switch were disabled during its own change, it would lose the focus.
      const isWaiting = protocol.busy && document.activeElement !== toggle;
      toggle.disabled = !parts.connected() || isWaiting || !isAdvertised || isOn === null;
      // A pending choice comes first, even if it is false. Without one, an unread feature shows as
      // off.
      toggle.checked = switched.get(featureId) ?? isOn === true;
    }
  }

  return {
    featureState,
    renderProtocolState,
    setFeatureEnabled,

    async readCapabilities() {
      while (protocol.busy) await operations.idle();
      // Checked after the wait, during which the dongle may have been disconnected.
      if (!parts.connected()) return false;
      return operate(
        `Querying official control report ${hexId(CONTROL_REPORT)}…`,
        "OV Corda capability query failed",
        readManifest,
      );
    },

    async probeFeature(featureId = surround.id) {
      while (protocol.busy) await operations.idle();
      if (!parts.connected()) return false;
      const label = ovCordaFeatureById(featureId)?.label ?? `feature ${featureId}`;
      return operate(`Probing ${label} readback…`, "OV Corda feature probe failed", async () => {
        return `${label}: verified ${bytesToHex(await probeNow(featureId))}`;
      });
    },

    // Leaves `switched` alone, so choices still being written go on showing.
    resetProtocolState() {
      protocol.capabilityResponse = null;
      protocol.featureStates.clear();
      protocol.probeErrors.clear();
    },
  };
}

/** Returns null if the parameters don't begin with a plain on or off. */
function enabledState(params: readonly number[] | null): boolean | null {
  // [1, 7] gives true and [0] gives false, while [2], an empty list and null all give null.
  return params?.[0] === 0 || params?.[0] === 1 ? params[0] === 1 : null;
}
