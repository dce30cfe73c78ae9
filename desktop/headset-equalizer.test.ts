/*
 * Drives the equalizer module against simulated PowerShell scripts and checks both the returned
 * state and the list of scripts that ran. The simulation starts once and is shared by the tests.
 * Its answers depend on the mutable variables for drivers and headset, which are reset before each
 * test, so a test changes them first and then makes its calls.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import { PROGRAMS_START, SimulatedWindows } from "../simulator/windows/powershell";
import { createHeadsetEqualizer } from "./headset-equalizer";
import type { Host } from "./host";
import { testHost } from "./test/host";

const FLAT = Array(10).fill(0);

/**
 * One instance serves the whole file, so its record of runs has to be emptied between tests.
 */
let windows: SimulatedWindows;
/** Capabilities of the two equalizer drivers. */
let backends: Record<string, { supported: boolean; writable: boolean; reason?: string; diagnostic?: string }>;
let headset: { selected: { id: string } | null; reason?: string };

beforeEach(({ skip }) => skip(!PROGRAMS_START));
beforeAll(async () => {
  // Plays both drivers' scripts. A "set-state" run echoes its bands, so "1,-20" comes back as [1,
  // -20], and other actions answer with flat bands. The backend's entry is spread last and can
  // therefore override the bands, which the tests for bad answers use.
  windows = await SimulatedWindows.start(({ script, parameters }) => {
    const { Action, Bands, Enabled } = parameters;
    const bands = Action === "set-state" ? Bands?.split(",").map(Number) : FLAT;
    return { enabled: Enabled === "1", bands, ...backends[script] };
  });
});
beforeEach(() => {
  // Empties the existing array in place, because the simulation keeps adding to it.
  windows.runs.splice(0);
  headset = { selected: { id: "{0.0.0}.{1}" } };
  backends = {
    "ov-corda-equalizer": { supported: true, writable: true },
    "ov-corda-equalizer-legacy": { supported: true, writable: true },
  };
});
afterAll(() => windows.stop());

function equalizer(facts: Partial<Host> = {}) {
  const host = testHost({ platform: "win32", env: windows.env, ...facts });
  return createHeadsetEqualizer(host, { inspect: async () => headset as never });
}
const ran = () => windows.runs.map(({ script, parameters }) => `${script} ${parameters.Action}`);

it("reads first, then writes, and returns what Windows has then", async () => {
  const bands = [1, -20, 20, 0, 0, 0, 0, 0, 0, 3];
  const state = await equalizer()("set-state", { enabled: true, bands });
  expect(state).toMatchObject({ enabled: true, bands, backend: "capx", windowsBuild: 22631 });
  expect(windows.runs.at(-1)?.arguments).toEqual([
    "-Action",
    "set-state",
    "-EndpointId",
    "{0.0.0}.{1}",
    "-Enabled",
    "1",
    "-Bands",
    "1,-20,20,0,0,0,0,0,0,3",
  ]);
  expect(ran()).toEqual(["ov-corda-equalizer get", "ov-corda-equalizer set-state"]);
});

// The builds sit on both sides of each limit: 17762 is refused, 17763 and 21999 take the older
// driver's path, and 22000 takes the newer one. A release without a build number also takes the
// newer one.
it.each([
  ["10.0.17762", "windows-update-required"],
  ["10.0.17763", "The bundled OV Corda driver manifest"], // the older driver's script, which needs the driver's package
  ["10.0.21999", "The bundled OV Corda driver manifest"],
  ["10.0.22000", ""],
  ["10.0", ""],
])("Windows %s: %s", async (release, outcome) => {
  // A refusal may arrive as a resolved state or as a rejection, so both are reduced to one text.
  const asked = equalizer({ release })("get").then(
    ({ reason }) => reason,
    (error) => error.message,
  );
  const expected = outcome.startsWith("The bundled") ? /ENOENT|driver manifest/ : new RegExp(`^${outcome}$`);
  expect(await asked).toMatch(expected);
});

describe("without a driver that can write", () => {
  it.each([
    [{ supported: true, writable: false }, "arm64", "driver-read-only"],
    [{ supported: false, writable: false, reason: "driver-required" }, "arm64", "unsupported-architecture"],
    [{ supported: false, writable: false, reason: "driver-required" }, "x64", "driver-required"],
  ])("%j on %s reads as %s and refuses a change", async (capx, arch, reason) => {
    backends["ov-corda-equalizer"] = capx;
    const run = equalizer({ arch });
    await expect(run("get")).resolves.toMatchObject({ reason, bands: FLAT });
    // On arm64 the older driver isn't tried, so the general repair message appears. On x64 it is
    // tried, and the failure to load its package is thrown instead.
    await expect(run("set-band", { band: 0, value: 1 })).rejects.toThrow(/Repair the audio driver|ENOENT/);
    // Reading is allowed here, but no changing action may have reached a script.
    expect(ran().filter((line) => !line.endsWith("get"))).toEqual([]);
  });
});

it("reports why there is no headset", async () => {
  headset = { selected: null, reason: "endpoint-disabled" };
  await expect(equalizer()("get")).resolves.toMatchObject({ supported: false, reason: "endpoint-disabled" });
  await expect(equalizer()("set-enabled", { enabled: true })).rejects.toThrow("(endpoint-disabled)");
  expect(ran()).toEqual([]);
});

it.each([
  ["set-band", { band: 10, value: 0 }, "Equalizer band must be between 0 and 9."],
  ["set-band", { band: 0, value: 2.5 }, "integers between -20 and 20"],
  ["set-state", { enabled: true, bands: FLAT.slice(1) }, "Exactly 10 equalizer bands"],
  ["set-state", { bands: FLAT }, "either on or off"],
  ["erase", {}, "Unsupported equalizer action: erase"],
])("refuses %s with %j, on every system", async (action, options, message) => {
  // Linux shows that requests are checked before the platform. Otherwise these calls would resolve
  // with "windows-required".
  await expect(equalizer({ platform: "linux" })(action, options)).rejects.toThrow(message);
});

it.each([
  [{ bands: undefined }, "Exactly 10 equalizer bands"],
  [{ bands: [21, ...FLAT.slice(1)] }, "integers between"],
])("rejects an answer with %j", async (answer, message) => {
  backends["ov-corda-equalizer"] = { supported: true, writable: true, ...answer };
  // The check fails while the script's answer is being converted, and the rejection carries the
  // code from the script's definition.
  await expect(equalizer()("get")).rejects.toMatchObject({
    message: expect.stringContaining(message),
    code: "OV_CORDA_EQUALIZER_ERROR",
  });
});
