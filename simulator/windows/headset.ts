/*
 * Answers the desktop app's headset scripts from state in memory. `play` chooses a handler by the
 * script's name: audio and equalizer requests read or change plain fields, while HID requests go
 * to a simulated dongle. The state outlasts a single run, so a later script sees what an earlier
 * one changed.
 */
import { HeadsetDongle } from "../headset/dongle";
import type { ScriptRun } from "./powershell";

type Flow = "render" | "capture";

const CONTROL = 0xed;

/** The headset on Windows: two audio endpoints, a driver with an equalizer, and the dongle itself. */
export class HeadsetOnWindows {
  readonly endpoints = {
    render: { id: "{0.0.0}.{1}", name: "Speakers (OV Corda)", isDefault: true, volume: 64, muted: false },
    capture: { id: "{0.0.1}.{1}", name: "Microphone (OV Corda)", isDefault: true, volume: 80, muted: false },
  };
  readonly equalizer = { enabled: false, bands: new Array<number>(10).fill(0) };
  /** The reason why there is no equalizer, or "". */
  noEqualizer = "";
  readonly violations: string[] = [];
  readonly #dongle = new HeadsetDongle(
    {
      powered: true,
      input() {},
      // Runs delayed work at once, so there is no clock to advance between a command and reading
      // its answer.
      after: (_milliseconds, task) => task(),
      replug() {},
      violation: (text) => this.violations.push(text),
    },
    {},
  );

  /** Settings that the dongle itself stores. */
  get settings() {
    return this.#dongle.memory();
  }

  /** Answers the scripts that the desktop app runs. */
  readonly play = (run: ScriptRun): unknown => {
    const { script, parameters } = run;
    // Must come before the general audio case. It returns undefined, which keeps the script
    // running until its input ends.
    if (script === "ov-corda-audio" && parameters.Action === "serve") return this.#serveAudio(run);
    if (script === "ov-corda-audio") return this.#audio(parameters);
    if (script === "ov-corda-hid") return this.#control(parameters);
    if (script.startsWith("ov-corda-equalizer")) return this.#driver(parameters);
    throw new Error(`This Windows has no ${script}.`);
  };

  #serveAudio({ onLine, onInputEnd, print, exit }: ScriptRun): void {
    onLine((line) => {
      const { id, action, flow, value } = JSON.parse(line);
      // Script parameters are text, so a volume of 40 is passed as "40". The `id` goes back with
      // the result to show which request it answers.
      const result = this.#audio({ Action: action, Flow: flow, Value: String(value) });
      print(`${JSON.stringify({ id, ok: true, result })}\n`);
    });
    onInputEnd(() => exit(0));
  }

  #audio({ Action, Flow, Value }: ScriptRun["parameters"]): object {
    const endpoint = this.endpoints[Flow as Flow];
    if (Action === "inspect") return { selected: endpoint, reason: "", endpoints: [endpoint] };
    if (Action === "set-volume") endpoint.volume = Number(Value);
    if (Action === "set-mute") endpoint.muted = Value === "1";
    return endpoint;
  }

  #driver({ Action, Enabled, Band, Value, Bands }: ScriptRun["parameters"]): object {
    const { equalizer, noEqualizer: reason } = this;
    // While there is a reason, changes are ignored too, and the answer still contains the current
    // state.
    if (reason) return { supported: false, writable: false, reason, ...equalizer };
    // Without `Enabled`, the switch stays as it is, even if the same request changes bands.
    if (Action !== "get" && Enabled) equalizer.enabled = Enabled === "1";
    if (Action === "set-band") equalizer.bands[Number(Band)] = Number(Value);
    // Replaces all bands at once: "0,3,-2" becomes [0, 3, -2].
    if (Action === "set-state") equalizer.bands = (Bands ?? "").split(",").map(Number);
    return { supported: true, writable: true, reason: "", ...equalizer };
  }

  #control({ Action, Command, PayloadHex = "" }: ScriptRun["parameters"]): object {
    if (Action === "set-feature") {
      this.#dongle.setFeature("dongle", CONTROL, Uint8Array.from(Buffer.from(PayloadHex, "hex")));
      return { success: true };
    }
    // Reading takes two steps: the command is sent first, then the feature report is fetched. The
    // report id is put in front of the bytes, and stands alone if the dongle returns null.
    this.#dongle.output("dongle", CONTROL, Uint8Array.of(Number(Command)));
    return { report: [CONTROL, ...(this.#dongle.getFeature("dongle", CONTROL) ?? [])] };
  }
}
