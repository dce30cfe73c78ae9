/*
 * Tests the audio control of the headset against a simulated Windows. Each script that is started
 * reaches one callback, which answers a single action at once from `endpoints`, or serves a
 * lasting process line by line and records its requests in `lines`. Tests exchange `serve` to make
 * that process misbehave, and count `windows.runs` to see what was started instead. Everything is
 * built anew before each test; the simulation must start before the audio control is created,
 * because the host takes its environment from it.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { PROGRAMS_START, type ScriptRun, SimulatedWindows } from "../simulator/windows/powershell";
import { createHeadsetAudio, type HeadsetAudio } from "./headset-audio";
import { testHost } from "./test/host";

/**
 * One request to the lasting process, sent as a line of JSON. Its answer carries the same id, as
 * answers may come in another order.
 */
interface Line {
  id: number;
  action: string;
  flow: "render" | "capture";
  value: number;
}

let windows: SimulatedWindows;
let audio: HeadsetAudio;
let lines: Line[];
/** Audio endpoints in the simulated Windows. */
let endpoints: Record<string, { id: string; name: string; volume: number; muted: boolean }>;
/** Answers a line like the running process. A test may replace it with a faulty one. */
let serve: (run: ScriptRun, line: Line) => void;

/**
 * A function, because `windows` is only set once the simulation has started.
 */
const host = () => testHost({ platform: "win32", env: windows.env });
const reply = (run: ScriptRun, answer: object) => run.print(`${JSON.stringify(answer)}\n`);

/**
 * Only "inspect" accepts a missing endpoint and gives a reason; the other actions throw.
 */
function act({ action, flow, value }: Omit<Line, "id">): unknown {
  const endpoint = endpoints[flow];
  if (action === "inspect") return { selected: endpoint ?? null, reason: endpoint ? "" : "endpoint-missing" };
  if (!endpoint) throw new Error("No endpoint.");
  // Rounds down to a multiple of 4: 50 becomes 48. The result thus differs from the request, which
  // shows whether the code reads the value back.
  if (action === "set-volume") endpoint.volume = Math.floor(value / 4) * 4; // the headset has coarse steps
  if (action === "set-mute") endpoint.muted = value === 1;
  // A copy, so later writes don't change an answer that was already given.
  return { ...endpoint };
}

// Registered first, so the hook below starts nothing where the simulated programs can't run.
beforeEach(({ skip }) => skip(!PROGRAMS_START));
beforeEach(async () => {
  lines = [];
  endpoints = {
    render: { id: "r", name: "Kopfhörer", volume: 40.3, muted: false },
    capture: { id: "c", name: "Mikrofon", volume: 80, muted: true },
  };
  // The id returns as text here but as a number in other tests, so both forms must match the
  // request.
  serve = (run, line) => reply(run, { id: String(line.id), ok: true, result: act(line) });
  windows = await SimulatedWindows.start((run) => {
    const { Action: action = "", Flow: flow = "", Value: value } = run.parameters;
    if (action !== "serve") return act({ action, flow: flow as Line["flow"], value: Number(value) });
    run.onLine((text) => {
      const line = JSON.parse(text) as Line;
      lines.push(line);
      // `serve` is looked up for each line, so a test can exchange it while the process is
      // running.
      serve(run, line);
    });
    run.onInputEnd(() => run.exit(0));
    return undefined;
  });
  audio = createHeadsetAudio(host());
});

afterEach(async () => {
  audio.stopOvCordaAudioWorker();
  await windows.stop();
});

const oneShots = () => windows.runs.filter(({ parameters }) => parameters.Action !== "serve");

// Each state takes one request per flow, so two states give the ids 1 to 4. Stopping the process
// isn't final: the next request starts a second one.
it("answers all requests with one process until the window is closed", async () => {
  const state = await audio.getOvCordaAudioState();
  expect(state).toMatchObject({ supported: true, output: { name: "Kopfhörer" }, input: { id: "c" } });
  await audio.getOvCordaAudioState();
  expect(lines.map(({ id, flow }) => `${id} ${flow}`)).toEqual([
    "1 render",
    "2 capture",
    "3 render",
    "4 capture",
  ]);
  expect(windows.runs).toHaveLength(1);

  audio.stopOvCordaAudioWorker();
  await audio.inspect("render");
  expect(windows.runs).toHaveLength(2);
});

it("writes only the differences of a profile, and returns what Windows has then", async () => {
  const state = await audio.applyOvCordaAudioState({
    output: { volume: 40, muted: false },
    input: { volume: 50, muted: false },
  });
  const writes = lines.filter(({ action }) => action !== "inspect").map(({ id: _id, ...line }) => line);
  // The output gets no writes: it isn't muted, and 40.3 counts as the wanted 40. The input goes
  // from 80 to 50 and from muted to not muted, which takes two.
  expect(writes).toEqual([
    { action: "set-volume", flow: "capture", value: 50 },
    { action: "set-mute", flow: "capture", value: 0 },
  ]);
  expect(state.output).toMatchObject({ volume: 40.3 });
  expect(state.input).toMatchObject({ volume: 48, muted: false });
});

it.each([
  ["set-volume", "render", 100.1, "Volume must be between 0 and 100."],
  ["set-volume", "render", "loud", "Audio value must be numeric."],
  ["set-mute", "capture", 2, "Mute must be 0 or 1."],
  ["set-volume", "both", 1, "Unsupported audio flow: both"],
  ["restart", "render", 1, "Unsupported audio action: restart"],
])("refuses %s of %s to %s before anything runs", async (action, flow, value, message) => {
  await expect(audio.runOvCordaAudio(action, flow, value)).rejects.toThrow(message);
  expect(windows.runs).toHaveLength(0);
});

describe("if the process fails, a separate one is started for each request", () => {
  const bad: [string, typeof serve][] = [
    [
      "it ends with a message",
      (run) => {
        run.complain("The audio service stopped.");
        run.exit(3);
      },
    ],
    ["it prints no JSON", (run) => run.print("WARNING: something\n")],
  ];
  it.each(bad)("%s", async (_name, misbehave) => {
    serve = misbehave;
    const { output, input } = await audio.getOvCordaAudioState();
    expect([output?.id, input?.id]).toEqual(["r", "c"]);
    // One per flow, since the state needs both endpoints and the lasting process delivered
    // neither.
    expect(oneShots()).toHaveLength(2);
    await audio.runOvCordaAudio("set-volume", "render", 42.5);
    // The fraction must arrive unrounded, with a point as its decimal sign.
    expect(oneShots().at(-1)?.arguments).toEqual([
      "-Action",
      "set-volume",
      "-Flow",
      "render",
      "-Value",
      "42.5",
    ]);
  });

  it("a request that Windows refuses isn't sent again", async () => {
    // This is a complete answer, so the process itself works and a separate one would only repeat
    // the refused request. It has no message, so the general one is expected.
    serve = (run, { id }) => reply(run, { id, ok: false });
    await expect(audio.inspect("render")).rejects.toThrow("Windows audio control failed.");
    expect(oneShots()).toHaveLength(0);
  });
});

it("reads answers that arrive out of order, in pieces, twice, too late or between blank lines", async () => {
  const late: Line[] = [];
  serve = (run, line) => {
    late.push(line);
    if (late.length < 2) return;
    const [first, second] = late.map((each) => JSON.stringify({ id: each.id, ok: true, result: act(each) }));
    // The second request is answered first, then come an unknown id, the same answer again and the
    // first 40 characters of the other answer. Its rest follows 20 ms later, so lines must be
    // joined across pieces.
    run.print(`\r\n${second}\r\n{"id":99,"ok":true}\n${second}\n${first?.slice(0, 40)}`);
    setTimeout(() => run.print(`${first?.slice(40)}\n`), 20);
  };
  const { output, input } = await audio.getOvCordaAudioState();
  expect([output?.name, input?.name]).toEqual(["Kopfhörer", "Mikrofon"]);
  expect(oneShots()).toHaveLength(0);
});

it("ends a process that stops answering", async () => {
  // Only these two are simulated; `setImmediate` stays real, so the loop below can wait for the
  // process.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  serve = () => {};
  const unanswered = audio.inspect("render");
  // The clock may only advance once the request has arrived, or its time limit might not be
  // running yet.
  while (lines.length === 0) await new Promise(setImmediate);
  vi.advanceTimersByTime(10_000);
  // Real timers are needed again before waiting, because the separate process that now answers
  // runs in real time.
  vi.useRealTimers();
  await expect(unanswered).resolves.toMatchObject({ selected: { id: "r" } });

  serve = (run, line) => reply(run, { id: line.id, ok: true, result: act(line) });
  await audio.inspect("render");
  // The silent process is followed by a separate one for the open request, and the next request
  // starts a lasting process again.
  expect(windows.runs.map(({ parameters }) => parameters.Action)).toEqual(["serve", "inspect", "serve"]);
});

// Reading gives an empty state that the page can show, while writing is rejected with a code that
// callers can recognise.
it("is unsupported on other systems", async () => {
  const elsewhere = createHeadsetAudio(testHost());
  await expect(elsewhere.getOvCordaAudioState()).resolves.toEqual({
    supported: false,
    output: null,
    input: null,
  });
  await expect(elsewhere.runOvCordaAudio("set-volume", "render", 1)).rejects.toMatchObject({
    code: "OV_CORDA_AUDIO_UNSUPPORTED",
  });
});
