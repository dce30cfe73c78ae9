import type { AudioFlow, DesktopBridge, DriverInstallation } from "../../../core/desktop-bridge";

type Bridge = Pick<DesktopBridge, "headsetAudio" | "headsetEqualizer" | "headsetDriver">;

/** A computer with Windows and the headset, as the desktop app sees it. For page tests. */
export class TestWindows {
  endpoints = {
    render: { id: "out", name: "Speakers (OV Corda)", isDefault: true, volume: 64, muted: false },
    capture: { id: "in", name: "Microphone (OV Corda)", isDefault: false, volume: 80, muted: false },
  };
  /** The reason why Windows has no endpoints. */
  away = "";
  /** The step between possible volumes, in percent. */
  coarseness = 1;
  equalizer = { enabled: true, bands: [0, 0, 0, 0, 0, 0, 0, 0, 0, 0] };
  /** The reason why there is no equalizer. */
  noEqualizer = "";
  installation: DriverInstallation | Error = { status: "installed" };
  /** The calls that changed something. */
  readonly changes: string[] = [];
  failure = "";
  /** A change still takes effect if it fails, because only Windows' answer came too late. */
  isLate = false;
  #answers: (() => void)[] | null = null;

  /** Delays all answers until `answer` is called. The calls still take effect. */
  holdAnswers(): void {
    this.#answers = [];
  }

  get isAsked(): boolean {
    return Boolean(this.#answers?.length);
  }

  /** Takes the oldest delayed answer, to send it later. */
  takeAnswer(): (() => void) | undefined {
    return this.#answers?.shift();
  }

  /** Sends all delayed answers, and delays no more. */
  answerAll(): void {
    for (const answer of this.#answers ?? []) answer();
    this.#answers = null;
  }

  async answer(): Promise<void> {
    this.takeAnswer()?.();
    await new Promise((resolve) => setTimeout(resolve));
  }

  readonly bridge: Bridge = {
    headsetAudio: {
      getState: () => this.#reply(() => this.#audio()),
      setVolume: (flow, value) =>
        this.#changeEndpoint(`volume ${flow} ${value}`, () => this.#setVolume(flow, value)),
      setMute: (flow, muted) =>
        this.#changeEndpoint(`mute ${flow} ${muted}`, () => Object.assign(this.endpoints[flow], { muted })),
      applyState: async ({ output, input }) => {
        // The desktop app first compares them with what Windows has.
        await this.#reply(() => this.#audio());
        return this.#change("apply", () => {
          for (const [flow, target] of [
            ["render", output],
            ["capture", input],
          ] as const) {
            if (!target || this.away) continue;
            this.#setVolume(flow, target.volume);
            this.endpoints[flow].muted = target.muted;
          }
          return this.#audio();
        });
      },
    },
    headsetEqualizer: {
      getState: () => this.#reply(() => this.#driver()),
      setEnabled: (enabled) => this.#set(`equalizer ${enabled}`, { enabled }),
      setBand: (band, level) =>
        this.#set(`band ${band} ${level}`, { bands: this.equalizer.bands.with(band, level) }),
      setState: (enabled, bands) =>
        this.#set(`equalizer ${enabled} ${[...bands]}`, { enabled, bands: [...bands] }),
    },
    headsetDriver: {
      install: () =>
        this.#change("install", () => {
          if (this.installation instanceof Error) throw this.installation;
          return this.installation;
        }),
    },
  };

  #setVolume(flow: AudioFlow, value: number) {
    const volume = Math.round(value / this.coarseness) * this.coarseness;
    return Object.assign(this.endpoints[flow], { volume });
  }

  #audio() {
    const { away } = this;
    const endpoint = (flow: AudioFlow) => (away ? null : this.endpoints[flow]);
    const status = { reason: away };
    return {
      supported: true,
      output: endpoint("render"),
      input: endpoint("capture"),
      outputStatus: status,
      inputStatus: status,
    };
  }

  #driver() {
    const reason = this.away || this.noEqualizer;
    const supported = !reason || reason === "driver-read-only";
    return { supported, writable: !reason, reason, ...this.equalizer };
  }

  #set(change: string, settings: Partial<TestWindows["equalizer"]>) {
    return this.#change(change, () => {
      if (!this.away) Object.assign(this.equalizer, settings);
      return this.#driver();
    });
  }

  async #changeEndpoint<Result>(change: string, make: () => Result): Promise<Result> {
    if (this.away) throw new Error("Error invoking remote method 'headset': Error: No endpoint.");
    return this.#change(change, make);
  }

  #change<Result>(change: string, make: () => Result): Promise<Result> {
    this.changes.push(change);
    return this.#reply(make);
  }

  async #reply<Result>(make: () => Result): Promise<Result> {
    const { failure } = this;
    // The page gets a copy of the state at this moment.
    const answer = failure && !this.isLate ? null : structuredClone(make());
    if (this.#answers) await new Promise<void>((resolve) => this.#answers?.push(resolve));
    if (failure) throw new Error(`Error invoking remote method 'headset': Error: ${failure}`);
    return answer as Result;
  }
}
