/*
 * Runs the headset session against a simulated dongle, from connecting to unplugging. Each test
 * gets its own bench and session from one helper, which also records the emitted events. Options
 * replace the firmware, split the interfaces or add the desktop app's access. The tests compare
 * what the session returns, what the dongle holds and what the report log shows.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { Bench } from "../../../simulator/bench";
import { timerClock } from "../../../simulator/clock";
import type { PlugOptions } from "../../../simulator/firmware";
import { MODELS } from "../../../simulator/models";
import { type HeadsetEvent, type HeadsetSessionOptions, OvCordaHidSession } from "./session";

const SURROUND = 0x02;
const AI_NOISE_REDUCTION = 0x0e;

/** Opens a session with a connected dongle, unless the options say otherwise. Waiting takes no time. */
async function dongle(plug: PlugOptions = {}, options: HeadsetSessionOptions = {}) {
  // The session pauses between reads. With this tick mode, pending fake timers fire by themselves,
  // so no test has to advance the clock.
  vi.useFakeTimers();
  vi.setTimerTickMode("nextTimerAsync");
  onTestFinished(() => void vi.useRealTimers());
  const bench = new Bench({ models: MODELS, clock: timerClock() });
  const device = await bench.plug("OVCORDA", { granted: true, ...plug });
  // A null `nativeHid` keeps the session on WebHID, unless a test passes its own access in the
  // options.
  const session = new OvCordaHidSession({ hid: bench.hid, nativeHid: null, ...options });
  const events: HeadsetEvent["type"][] = [];
  // Subscribing before connecting puts the connect event into the list.
  session.subscribe(({ type }) => events.push(type));
  await session.connect({ request: false });
  // Checked once the test is over, so every test that uses this helper also fails if the simulated
  // device recorded a violation.
  onTestFinished(() => expect(device.violations()).toEqual([]));
  return { session, device, events, held: () => device.memory() as Record<number, number[]> };
}

/**
 * The log is newest first, and so is this list. Reads are left out because their number depends on
 * how often the session had to poll.
 */
const directions = (session: OvCordaHidSession) =>
  session.reports.map(({ direction }) => direction).filter((direction) => direction !== "feature-read");

test("the list of features leaves out those that Studio doesn't know", async () => {
  const { session } = await dongle();
  const manifest = await session.readCapabilities();
  expect(manifest.featureIds).toEqual([0x01, 0x02, 0x08, 0x0b, 0x0c, 0x0e]);
  expect(session.capabilities).toEqual(manifest.featureIds);
});

test("switching a feature keeps its other parameters, and takes effect once the dongle confirms it", async () => {
  const { session, held, events } = await dongle();
  await session.readCapabilities();
  const { params } = await session.setFeatureEnabled(SURROUND, true);
  // The returned parameters, the dongle's memory and the session's state must agree. Only the
  // first byte is the switch; 2 and 5 are carried over from the read that precedes the write.
  expect([params, held()[SURROUND], session.featureStates.get(SURROUND)]).toEqual([
    [1, 2, 5],
    [1, 2, 5],
    [1, 2, 5],
  ]);
  // The first feature-state comes from the read before the write, the second from the readback
  // that confirms it.
  expect(events.filter((type) => type !== "report")).toEqual([
    "connect",
    "capabilities",
    "feature-state",
    "feature-state",
  ]);
});

test("a write that the dongle doesn't keep is undone", async () => {
  const { session } = await dongle({ firmware: "forgetful" });
  await session.readCapabilities();
  await expect(session.setFeatureEnabled(SURROUND, true)).rejects.toThrow(
    "Xear Surround Headphone readback did not match the requested values.",
  );
  // Read from the bottom up: the write, the query for its readback, the restored parameters, and
  // the query that checks those.
  expect(directions(session).slice(0, 4)).toEqual([
    "official-query",
    "feature-rollback",
    "official-query",
    "verified-feature-write",
  ]);
  // The state ends with the former parameters, not with the requested [1, 2, 5].
  expect(session.featureStates.get(SURROUND)).toEqual([0, 2, 5]);
});

test("operations run one after another, so that each gets its own answer", async () => {
  const { session } = await dongle();
  // All three start without waiting for each other. Each consists of a request and separate reads,
  // so interleaved operations could pick up each other's answers.
  const answers = await Promise.all([
    session.queryFeature(SURROUND),
    session.readCapabilities(),
    session.queryFeature(AI_NOISE_REDUCTION),
  ]);
  expect(answers.map(({ featureId }) => featureId)).toEqual([SURROUND, 0, AI_NOISE_REDUCTION]);
});

// Each row passes the checks that come before the one it is meant to trip, since the session tests
// the parameter count, the list of features, the last read and the byte range in that order.
test.each<[what: string, run: (session: OvCordaHidSession) => Promise<unknown>, message: string]>([
  [
    "without the list of features",
    (session) => session.sendFeatureParams(SURROUND, [1, 2, 5], { rollbackParams: [0, 2, 5] }),
    "Xear Surround Headphone is not advertised by this dongle.",
  ],
  [
    "with other former parameters than those read",
    async (session) => {
      await session.readCapabilities();
      await session.queryFeature(SURROUND);
      // The last read gave [0, 2, 5], so a former value of [0, 2, 4] shows that the caller's
      // knowledge is out of date.
      return session.sendFeatureParams(SURROUND, [1, 2, 5], { rollbackParams: [0, 2, 4] });
    },
    "Xear Surround Headphone requires a fresh complete readback before writing.",
  ],
  [
    "of a value that isn't a byte",
    async (session) => {
      await session.readCapabilities();
      const { params } = await session.queryFeature(SURROUND);
      // 256 is the first value that doesn't fit a byte. The former parameters are right here, so
      // that only the range check can refuse.
      return session.sendFeatureParams(SURROUND, [1, 2, 256], { rollbackParams: params });
    },
    "OV Corda feature parameters must be bytes.",
  ],
  [
    "of a feature that isn't known in full",
    async (session) => {
      await session.readCapabilities();
      // The feature can be read, but it has no `parameterCount`, so the refusal comes from the
      // write that follows the read.
      return session.setFeatureEnabled(0x08, false);
    },
    "A confirmed OV Corda feature and complete parameter set are required.",
  ],
  [
    "of a feature that doesn't exist",
    (session) => session.setFeatureEnabled(0x1f, true),
    "Unknown OV Corda feature 0x1f.",
  ],
])("a write %s is refused before anything is sent", async (_what, run, message) => {
  const { session } = await dongle();
  await expect(run(session)).rejects.toThrow(message);
  // A write is logged right after it is sent, so a missing entry shows that none went out. Queries
  // may still be in the log.
  expect(directions(session)).not.toContain("verified-feature-write");
});

test("a transport that only returns the list of features can't read a single one", async () => {
  const { session } = await dongle({ firmware: "mute" });
  await expect(session.queryFeature(SURROUND)).rejects.toThrow(
    "Xear Surround Headphone is advertised, but this transport returned the capability manifest instead of feature readback.",
  );
});

test("unplugging the dongle clears everything that was read from it", async () => {
  const { session, device, events } = await dongle();
  await session.readCapabilities();
  // Deliberately not awaited, so that the dongle disappears while the operation is under way.
  const running = session.setFeatureEnabled(SURROUND, true);
  device.unplug();
  await expect(running).rejects.toThrow();
  // The disconnect event may arrive after the operation has failed, so the test waits for it.
  await vi.waitFor(() => expect(events.at(-1)).toBe("disconnect"));
  expect([session.descriptor(), session.capabilities, session.featureStates.size]).toEqual([null, [], 0]);
});

test("the settings interface is found if it is a separate device", async () => {
  const { session } = await dongle({ link: "split" });
  // 0xed among the ids shows that connecting chose the interface with the control report.
  expect(session.descriptor()?.featureReportIds).toEqual([0xaa, 0xed]);
  const [media] = (await session.authorizedDevices()).filter((device) => device !== session.device);
  if (!media) throw new Error("The dongle has no second interface.");
  // Opening the other interface still leads to the settings interface, because the session looks
  // for it among all authorized devices.
  await session.open(media);
  expect((await session.readCapabilities()).featureIds).toContain(SURROUND);
});

test("the desktop app reads and writes without WebHID, which reads again if the answer is for another feature", async () => {
  const sent: number[][] = [];
  // The first byte counts those that follow: 3 covers feature 0 and the two listed ids, 4 covers
  // the feature and its three parameters.
  const answers = [
    [3, 0, 2, 0x0e],
    [4, SURROUND, 0, 2, 5],
    [4, SURROUND, 1, 2, 5],
  ];
  const { session } = await dongle(
    {},
    {
      nativeHid: {
        // Each query takes the next answer, padded with zeros to the 15 bytes that the session
        // insists on.
        query: async () => ({
          supported: true,
          transport: "windows-hidd",
          bytes: Object.assign(new Array(15).fill(0), answers.shift()),
        }),
        async setFeature(payload) {
          sent.push([...payload]);
          return { success: true, transport: "windows-hidd" };
        },
      },
    },
  );
  await session.readCapabilities();
  await session.setFeatureEnabled(SURROUND, true);
  // One payload was sent: a length of 4, the feature, three parameters and ten zeros, 15 bytes in
  // all.
  expect(sent).toEqual([[4, SURROUND, 1, 2, 5, ...new Array(10).fill(0)]]);
  expect(session.diagnostics()).toMatchObject({
    controlTransport: "windows-hidd",
    featureStates: { "2": [1, 2, 5] },
  });
  session.clearReports();
  answers.push([3, 0, 2, 0x0e]);
  await expect(session.queryFeature(SURROUND)).rejects.toThrow("returned the capability manifest");
  // The first read uses up the desktop app's answer, which is the list. The other three attempts
  // ask the device itself, which makes four entries.
  expect(session.reports.filter(({ direction }) => direction === "feature-read")).toHaveLength(4);
});

test("the log keeps the last 250 reports", async () => {
  const { session, device } = await dongle();
  // 130 presses with their releases make 260 changes, more than the log can hold.
  for (let count = 0; count < 130; count += 1) {
    device.press("volume-up", 1);
    device.release("volume-up");
  }
  device.press("volume-down", 1);
  // Input reports arrive asynchronously. Once the last press is on top, the earlier ones have been
  // logged and the length can be checked.
  await vi.waitFor(() => expect(session.reports[0]).toMatchObject({ direction: "input", hex: "02 00" }));
  expect(session.reports).toHaveLength(250);
});
