/*
 * Tests the order and the fate of changes that wait to be written to the mouse. Each test queues
 * changes through mutate, changeLighting or the page's own controls, then waits until the queue
 * has settled and checks the simulated mouse, the settings, the log or the saved profiles. Several
 * tests deliberately start a write or a read without awaiting it, because the case under test only
 * exists while that work is still going on. Adding an await there would remove the overlap.
 */
import { expect, test } from "vitest";
import type { ProfileData } from "../../core/state/profiles";
import { SelkaProtocolError } from "../../devices/mouse/errors";
import type { MouseSettings } from "../../devices/mouse/mouse-settings";
import type { MouseParts } from "./context";
import { connectedMouse } from "./test/connected-mouse";

async function openQueue(modelKey: string) {
  const opened = await connectedMouse(modelKey, "overview");
  const { controller } = opened;
  // The cast reaches functions that the controller's public type doesn't offer. They are taken off
  // the object here and called without it.
  const { mutate, changeLighting, writesSettled, refresh } = controller as unknown as MouseParts;
  const done: string[] = [];
  return {
    ...opened,
    changeLighting,
    writesSettled,
    refresh,
    mutate,
    done,
    // Sends nothing to the mouse. It only records its label when its turn comes, so done shows
    // which writes ran and in what order.
    write: (label: string) => mutate(label, () => done.push(label)),
    lighting: () =>
      (controller.profileDriver.snapshot() as unknown as { tormakMouse: MouseSettings }).tormakMouse.lighting,
  };
}

test("only the last waiting change of each setting is written, in the order of the changes", async () => {
  const { write, writesSettled, done, mutate, changeLighting, lighting, mouse, bench, controller } =
    await openQueue("SELKA");
  // The second A replaces the waiting one and moves behind B, so four changes give three writes:
  // First, B, A.
  for (const label of ["First", "A", "B", "A"]) void write(label);
  await writesSettled();
  expect(done).toEqual(["First", "B", "A"]);

  const { mode } = lighting();
  // The mouse disappears during this write, so the two changes behind it are dropped. The lighting
  // must show its former mode again, not mode + 1.
  void mutate("Last", () => mouse.unplug());
  void write("Never");
  void changeLighting({ mode: mode + 1 });
  await writesSettled();
  expect(lighting().mode).toBe(mode);
  await bench.plug("SELKA", { granted: true });
  expect(await controller.connect({ request: false })).toBe(true);
  await writesSettled();
  // Checked again after the reconnection, since a dropped change must not be written late to the
  // mouse that comes back.
  expect(done).not.toContain("Never");
});

test("quick changes of the lighting don't undo one another", async () => {
  const { changeLighting, writesSettled, lighting, mouse, mutate } = await openQueue("TORMAK_V2");
  // An empty write goes first, so that the next two lighting changes line up behind it.
  void mutate("Other", () => {});
  const reading = mouse.exchanges;
  void changeLighting({ mode: 3 });
  void changeLighting({ extended: { breathingSpeed: 4 } });
  // The first change is being written now.
  await expect.poll(() => mouse.exchanges > reading + 4).toBe(true);
  // This one arrives during the write of the earlier changes. Built on outdated settings, it would
  // put the old mode or breathing speed back.
  void changeLighting({ extended: { breathingColorCount: 5 } });
  await writesSettled();
  expect(lighting()).toMatchObject({ mode: 3, extended: { breathingSpeed: 4, breathingColorCount: 5 } });
});

test("changes made while another onboard profile is being read don't bring the former one's settings", async () => {
  const { mouse, controller, status, workspace } = await connectedMouse("TORMAK_V2", "dpi");
  // Reads the memory anew on each call, so that a check after the write doesn't see an older
  // state.
  const lighting = () => (mouse.memory() as { profiles: { lighting: Uint8Array }[] }).profiles[1]?.lighting;
  const memory = mouse.memory() as { profiles: { lighting: Uint8Array }[] };
  // The other profile has another DPI in stage 2, and another effect.
  for (const [byte, value] of [
    [6, 49],
    [14, 49],
    [45, 9],
  ] as const)
    memory.profiles[1]?.lighting.set([value], byte);
  mouse.firmware.restore(memory);
  mouse.press("profile");
  // Polls without a pause, because the reading state is short and the changes below have to fall
  // into it.
  await expect.poll(status, { interval: 0 }).toMatch(/^Reading/);
  for (const [selector, value] of [
    ["#tormakMouseDpiStages .tormak-dpi-row:nth-child(2) [type=color]", "#123456"],
    ["#tormakMouseLightingColor", "#00ff00"],
  ] as const) {
    const field = workspace.querySelector(selector) as HTMLInputElement;
    field.value = value;
    field.dispatchEvent(new Event("change", { bubbles: true }));
  }
  await controller.profileDriver.settled?.();
  const held = lighting();
  // Bytes 6, 14 and 45 must keep the values set above, while #123456 arrives in bytes 24 to 26. A
  // write built from the former profile's settings would overwrite those three as well.
  expect([held?.[6], held?.[14], held?.[45], held?.slice(24, 27)]).toEqual([
    49,
    49,
    9,
    Uint8Array.of(0x12, 0x34, 0x56),
  ]);
});

test("a failed change is reported, and the next ones are still written", async () => {
  const { mutate, write, writesSettled, state, done } = await openQueue("PB318");
  // The rejection has to stay inside the queue: it becomes a log entry made from the label and the
  // error's message, and Next still runs.
  void mutate("Left click", () => Promise.reject(new Error("Not that one.")));
  void write("Next");
  await writesSettled();
  expect(done).toEqual(["Next"]);
  expect(state.log.find(({ message }) => message === "Left click failed")?.detail).toBe("Not that one.");
});

test.each(["PB318", "SELKA", "TORMAK_V2"])(
  "if the connection fails after %s has got a change, the page shows the change",
  async (modelKey) => {
    const { mouse, controller, refresh, writesSettled, workspace } = await openQueue(modelKey);
    const field = workspace.querySelector("#tormakMouseMotionSync") as HTMLInputElement;
    // Lets the refusal come after 0 to 4 writes, so that the change breaks off at different
    // points. What the mouse holds then may differ from round to round.
    for (const after of [0, 1, 2, 3, 4]) {
      mouse.fail("refuse-write", { after });
      field.click();
      await writesSettled();
      // Noted before refresh, which fills the control with what the mouse really holds. The two
      // must agree, or the page was showing a wrong value.
      const shown = field.checked;
      expect([after, controller.connected(), await refresh()]).toEqual([after, true, true]);
      expect([after, shown]).toEqual([after, field.checked]);
    }
  },
);

test("changes made while the mouse is being read are written afterwards", async () => {
  const { refresh, write, writesSettled, done } = await openQueue("PB318");
  // Not awaited, so the read is still running when the next line starts.
  const reading = refresh();
  // A second read is turned down with false, but a change is accepted with true. Its write hasn't
  // run at that point, so done is still empty.
  expect([await refresh(), await write("Change"), done]).toEqual([false, true, []]);
  expect(await reading).toBe(true);
  await writesSettled();
  expect(done).toEqual(["Change"]);
});

test("if the user leaves the page before a change is written, it is still saved in the profile", async () => {
  const { controller, workspace } = await connectedMouse("SELKA", "buttons");
  const settings = () => controller.profileDriver.snapshot()?.tormakMouse as MouseSettings;
  const { motionSync } = settings().sensor;
  document.getElementById("tormakMouseMotionSync")?.click();
  // Checked right after the click, without waiting for the write. The snapshot must already
  // contain the change, as it is what would be saved if the user left now.
  expect(settings().sensor.motionSync).toBe(!motionSync);
  await controller.profileDriver.settled?.();

  const back = workspace.querySelector('select[aria-label="Back side button"]') as HTMLSelectElement;
  back.value = "forward";
  back.dispatchEvent(new Event("change", { bubbles: true }));
  expect(settings().buttons.assignments[3]).toMatchObject({ type: 6, bytes: [6, 0, 0] });
  await controller.profileDriver.settled?.();
});

test("a change that the mouse refused is removed from the profile", async () => {
  const { state, savedProfiles, mutate, write, writesSettled } = await openQueue("PB318");
  state.deviceLibrary.profileModelKey = "PB318";
  void write("First");
  // It waits behind First, and shows puts 8000 into the profile before the mouse has been asked.
  void mutate("Polling rate", () => Promise.reject(new Error("Not that one.")), {
    shows: (settings) => ({ ...settings, reportRate: 8000 }),
  });
  await writesSettled();
  // Two saves: the first holds the expected 8000, and the second returns to 1000 after the
  // refusal.
  expect(savedProfiles.map(({ reportRate }) => reportRate)).toEqual([8000, 1000]);
});

test("a mouse that fell asleep isn't asked again for every change that waits", async () => {
  const { mutate, write, writesSettled, mouse, state, done } = await openQueue("SELKA");
  const { exchanges } = mouse;
  // Unlike the ordinary error in the earlier test, one marked asleep also stops the changes behind
  // it.
  void mutate("Left click", () => Promise.reject(new SelkaProtocolError("Asleep.", { asleep: true })));
  void write("Next");
  await writesSettled();
  // The number of exchanges hasn't grown, so Next was given up without contacting the mouse.
  expect([done, mouse.exchanges]).toEqual([[], exchanges]);
  expect(state.log.map(({ message }) => message)).toContain("Next not saved");
  expect(document.getElementById("tormakMouseNotice")?.textContent).toContain(
    "Asleep. Setting was not kept.",
  );
});

test("a mouse that was switched off during a change is read again before the next one", async () => {
  const { controller, mouse, savedProfiles, state } = await connectedMouse("PB318", "polling", {
    link: "receiver",
  });
  state.deviceLibrary.profileModelKey = "PB318";
  const rate = () => (mouse.memory() as { stores: Uint8Array[] }).stores[0]?.[0];
  // Taken before the click, so this profile still holds the rate of 1000.
  const data = controller.profileDriver.snapshot() as ProfileData;
  // The change reaches the mouse, but its answer doesn't reach the page.
  mouse.fail("lose-reply");
  // The timer is started before the click, so that the mouse switches off while the change is
  // under way.
  setTimeout(() => mouse.press("power"), 5);
  document.querySelector<HTMLElement>('[data-mouse-poll-rate="2000"]')?.click();
  await controller.profileDriver.settled?.();
  // Mouse and profile now disagree: the mouse has stored 16 for the 2000 that was clicked, while
  // the profile is back at 1000.
  expect([rate(), savedProfiles.at(-1)?.reportRate]).toEqual([16, 1000]);
  expect(document.getElementById("tormakMouseNotice")?.textContent).toContain("Setting was not kept.");
  expect([controller.connected(), controller.connectionAsleep()]).toEqual([false, true]);

  mouse.press("power");
  expect(await controller.connect({ request: false, quick: true })).toBe(true);
  // The profile asks for 1000, which is also what the page last believed. Only a fresh read
  // reveals the 16 in the mouse, and the sync then has to turn it back into 1.
  await controller.profileDriver.sync({ name: "", data }, { logResult: true });
  expect(rate()).toBe(1);
});
