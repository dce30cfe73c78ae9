/*
 * Drives the live depth stream against a fake keyboard that records each request and leaves it
 * pending until the test answers it. That makes the order of overlapping opens and closes visible
 * in `steps`, and a request can be left unanswered on purpose. `setUp` connects one such keyboard
 * to a test studio and collects the depths that reach the page, and `plug` swaps in another
 * keyboard.
 */
import { expect, test, vi } from "vitest";
import { testStudio } from "../../core/test/studio";
import type { HeSdkManager, HeSdkModule, LiveDepthSample } from "../../devices/he-keyboard/sdk-types";
import { createLiveStream } from "./stream";

/**
 * Index 46 is where the stream looks for row 2, column 2: 2 * 22 + 2 = 46.
 */
const key = { index: 46, name: "W", code: "KeyW", width: 40, height: 40, x: 0, y: 0 };

/** Answers only when the test lets it. */
class Keyboard {
  readonly steps: string[] = [];
  /**
   * Resolvers of the unanswered requests, oldest first, so requests are answered in the order they
   * were sent.
   */
  readonly answers: (() => void)[] = [];
  /**
   * Sessions are told apart by the identity of their device, so each keyboard needs an object of
   * its own. `manager` reads this field while it is built, so the field must stay above it.
   */
  readonly device = {} as HIDDevice;
  hear: (sample: Record<keyof LiveDepthSample, unknown>) => void = () => {};

  readonly manager = {
    hidProtocol: {},
    hidDevice: this.device,
    openTriggerTest: (_keys: unknown, hear: Keyboard["hear"]) => {
      this.hear = hear;
      return this.#step("open");
    },
    closeTriggerTest: () => this.#step("close"),
  } as unknown as HeSdkManager;

  #step(name: string): Promise<void> {
    this.steps.push(name);
    return new Promise((resolve) => this.answers.push(resolve));
  }

  /**
   * Polls first, because a queued request may not have been sent yet. The timeout afterwards lets
   * the code that awaited the answer run on before the test continues.
   */
  async answer(): Promise<void> {
    await expect.poll(() => this.answers.length).toBeGreaterThan(0);
    this.answers.shift()?.();
    await new Promise((resolve) => setTimeout(resolve));
  }
}

function setUp() {
  const log = vi.fn();
  const depths: [index: number, depth: number][] = [];
  const studio = testStudio({
    page: {
      core: {
        hasDevice: () => studio.state.connected,
        sdkExports: () => ({ Key: class {} }) as unknown as HeSdkModule,
        log,
      },
      background: { desktopBackgrounded: () => false },
      identity: { connectedFirmwareAddressModel: () => "" },
      live: { clearLiveDepths: () => {} },
    },
  });
  const { state } = studio;
  const keys = [key];
  state.layout = { name: state.layoutName, keys } as never;
  const plug = (keyboard: Keyboard) => Object.assign(state, { connected: true, manager: keyboard.manager });
  const keyboard = new Keyboard();
  plug(keyboard);
  return {
    state,
    keys,
    plug,
    depths,
    log,
    keyboard,
    ...createLiveStream(studio, (...depth) => depths.push(depth)),
  };
}

test("stopping the stream while it opens still closes it", async () => {
  const { keyboard, syncLiveTriggerTest, stopLiveTriggerTest } = setUp();
  const opened = syncLiveTriggerTest();
  // The open is still unanswered here, so the session has no target yet. A close that ran now
  // would find nothing to do. It has to wait for its turn behind the open.
  const stopped = stopLiveTriggerTest();
  await keyboard.answer();
  await keyboard.answer();
  await Promise.all([opened, stopped]);
  expect(keyboard.steps).toEqual(["open", "close"]);
});

test("the stream is opened once and again for other keys, but not for a game controller", async () => {
  const { state, keys, keyboard, syncLiveTriggerTest } = setUp();
  // The second call finds the target already set when its turn comes and sends nothing, so one
  // answer settles both.
  const both = Promise.all([syncLiveTriggerTest(), syncLiveTriggerTest()]);
  await keyboard.answer();
  await both;
  expect(keyboard.steps).toEqual(["open"]);

  // `keys` is the very array in `state.layout`, so this changes the target. The stream is then
  // closed and opened again, which takes two answers.
  keys.push({ ...key, index: 47 });
  const reopened = syncLiveTriggerTest();
  await keyboard.answer();
  await keyboard.answer();
  await reopened;
  state.gamepadMode = "xbox";
  const closed = syncLiveTriggerTest();
  await keyboard.answer();
  await closed;
  expect(keyboard.steps).toEqual(["open", "close", "open", "close"]);
});

test("the next keyboard doesn't wait for unanswered requests of the previous one or get its keys", async () => {
  const { state, plug, depths, keyboard, syncLiveTriggerTest, stopLiveTriggerTest } = setUp();
  const opened = syncLiveTriggerTest();
  await keyboard.answer();
  await opened;
  // Not awaited, because this close never gets its answer and blocks the old session's queue for
  // good.
  void stopLiveTriggerTest();
  await expect.poll(() => keyboard.steps).toEqual(["open", "close"]);

  state.connected = false;
  // While disconnected there is no current session, so this returns without queueing behind the
  // blocked close.
  await stopLiveTriggerTest();
  const next = new Keyboard();
  plug(next);
  const reopened = syncLiveTriggerTest();
  await next.answer();
  await reopened;

  const pressed = { row: 2, col: 2, travel: 12 };
  // The old keyboard's callback still works, but its session is no longer the latest, so the depth
  // is dropped.
  keyboard.hear(pressed);
  expect(depths).toEqual([]);
  next.hear(pressed);
  // This is sensor 5 * 22 + 21 = 131, which no key of the layout has, so no depth may come of it.
  next.hear({ row: 5, col: 21, travel: 12 });
  // Some SDKs answer in texts.
  next.hear({ row: "2", col: "2", travel: "13" });
  expect(depths).toEqual([
    [46, 12],
    [46, 13],
  ]);
});

test("an SDK without a stream isn't reported as a fault", async () => {
  const { keyboard, log, syncLiveTriggerTest } = setUp();
  Object.assign(keyboard.manager, { openTriggerTest: undefined });
  await syncLiveTriggerTest();
  expect(log).not.toHaveBeenCalled();
});
