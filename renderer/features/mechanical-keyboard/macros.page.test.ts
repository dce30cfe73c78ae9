/*
 * Uses the macro page like a user, on simulated keyboards, and checks what ends up in their memory
 * as well as what the page shows. `open` connects a model and returns helpers that click and read.
 * `played` decodes the keyboard's macro memory, so a test has to pass the decoder that belongs to
 * its model. Saving goes on after a click returns, so the tests poll the status or the memory
 * instead of reading them once.
 */
import { afterEach, expect, test, vi } from "vitest";
import { decodeRSeriesMacros } from "../../devices/mechanical-keyboard/r-series-macros";
import type { MacroEvent } from "../../devices/mechanical-manager";
import { decodeProSeriesMacros } from "../../devices/pro-keyboard/pro-series-macros";
import { decodeVo61ViaMacros } from "../../devices/pro-keyboard/vo61-via-macros";
import { decodeRProMacros } from "../../devices/r-pro-keyboard/r-pro-macros";
import { buttonIn, connectedKeyboard, type } from "./test/connected-keyboard";

afterEach(() => void vi.restoreAllMocks());

async function open(modelKey: string, decode: (image: Uint8Array) => MacroEvent[][]) {
  const opened = await connectedKeyboard(modelKey, "macros");
  const { dom, keyboard } = opened;
  return {
    ...opened,
    /** Returns what the board would play: action, code and delay of each event. */
    played: (slot = 0) => {
      // Read again on each call, so that a poll sees new writes.
      const { macros } = keyboard.memory() as { macros: Uint8Array };
      return decode(macros)[slot]?.map(({ action, code, delay }) => [action, code, delay]);
    },
    add(name: string, how = "tap") {
      const option = [...dom.mechanicalMacroAction.options].find(({ text }) => text === name);
      dom.mechanicalMacroAction.value = option?.value ?? "";
      dom.mechanicalMacroPress.value = how;
      dom.mechanicalAddMacroAction.click();
    },
    status: () => dom.mechanicalMacroStatus.textContent,
    /** Resolves as soon as a write begins. Looking for its status now and then could miss it. */
    writing: () =>
      new Promise<void>((resolve) => {
        // Call this before the write begins: the observer reports changes only, so a state that is
        // already "saving" wouldn't resolve the promise.
        const status = dom.mechanicalMacroStatus;
        const observer = new MutationObserver(() => {
          if (status.dataset.state !== "saving") return;
          observer.disconnect();
          resolve();
        });
        observer.observe(status, { attributeFilter: ["data-state"] });
      }),
    summary: () => dom.mechanicalMacroSummary.textContent,
    delays: () => [...dom.mechanicalMacroTimeline.querySelectorAll("input")],
    offered: () => [...dom.mechanicalMacroAction.options].map(({ text }) => text),
  };
}

// After the decoder come the first slot's label, the delay stored after a press, the delay stored
// when 5 is typed, and the last name and the number of the offered actions. The two delays can
// differ: on VO61PRO a press keeps 0, but a typed 5 becomes 10.
test.each([
  ["OVR61", decodeRSeriesMacros, "M0", 0, "5", "Wheel Down", 77],
  ["OV75PROV2", decodeProSeriesMacros, "M1", 10, "10", "Mouse Forward", 75],
  ["VO61PRO", decodeVo61ViaMacros, "M0", 0, "10", "Right Win", 70],
  ["OV100RPRO", decodeRProMacros, "M1", 10, "10", "Mouse Forward", 75],
])(
  "%s keeps a macro, with delays that it can hold",
  async (modelKey, decode, label, shortest, delay, last, count) => {
    const { keyboard, played, add, status, summary, delays, offered, told, dom, page } = await open(
      modelKey,
      decode,
    );
    expect([offered().length, offered().at(-1)]).toEqual([count, last]);
    add("A");
    await expect.poll(status).toBe("Saved");
    expect(played()).toEqual([
      [1, 4, shortest],
      [2, 4, 50],
    ]);
    expect(summary()).toBe(`${label} · 1 step`);
    expect(told()).toContain(`Macro saved: ${label} verified in`);

    const [field] = delays();
    if (!field) throw new Error("The step has no delay.");
    type(field, "5");
    // Entry 1 is the release, which carries the delay of a tap.
    await expect.poll(() => played()?.[1]).toEqual([2, 4, Number(delay)]);
    await expect.poll(status).toBe("Saved");
    // The typed number stays until the field loses the focus.
    expect([document.activeElement, field.value]).toEqual([field, "5"]);
    field.blur();
    expect(field.value).toBe(delay);

    page.mechanical?.setTab("keymap");
    expect(dom.mechanicalKeymapActions.querySelector(".has-steps")?.textContent).toBe(label);
    page.mechanical?.setTab("macros");

    dom.mechanicalClearMacro.click();
    await expect.poll(() => played()).toEqual([]);
    expect(keyboard.violations()).toEqual([]);
  },
);

test("an R-Pro macro can hold keys, and the page warns about keys that are never released", async () => {
  const { add, summary, played, dom } = await open("OV87RPRO", decodeRProMacros);
  // Numbers start at 1 on this model, so M3 is slot 2, which `played(2)` reads below.
  buttonIn(dom.mechanicalMacroSlots, "M3").click();
  add("Left Shift", "hold");
  add("A");
  expect(summary()).toBe("M3 · 2 steps · Left Shift still held: add Let go");
  add("Left Shift", "release");
  expect(summary()).toBe("M3 · 3 steps");
  await expect
    .poll(() => played(2)?.map(([action, code]) => [action, code]))
    .toEqual([
      [1, 0xe1],
      [1, 4],
      [2, 4],
      [2, 0xe1],
    ]);
});

test("an edit made during a write is written right after it, even if that write fails", async () => {
  const { keyboard, add, status, writing, played, dom } = await open("OV75PROV2", decodeProSeriesMacros);
  const codes = () => played()?.map(([, code]) => code);
  keyboard.fail("ignore-write");
  add("A");
  await writing();
  expect(status()).toBe("Saving…");
  // Comes while the write of A is under way. Both taps have to arrive, so the failed write must
  // not lose A either.
  add("B");
  await expect.poll(codes).toEqual([4, 4, 5, 5]);
  await expect.poll(status).toBe("Saved");
  expect(dom.mechanicalMacroTimeline.children).toHaveLength(2);
});

test("a macro whose write was interrupted by a pulled cable is still in the profile", async () => {
  const { keyboard, add, status, page, state } = await open("OV75PROV2", decodeProSeriesMacros);
  // Decodes the macro image in the profile's snapshot, not the keyboard's memory.
  const saved = () => {
    const mechanical = page.mechanical?.profileDriver.snapshot()?.mechanical as { macroData?: number[] };
    return decodeProSeriesMacros(Uint8Array.from(mechanical.macroData ?? []))[0]?.map(({ code }) => code);
  };
  keyboard.fail("refuse-write", { times: 9 });
  add("A");
  await expect.poll(status).toContain("Not saved");
  expect(saved()).toEqual([4, 4]);
  keyboard.unplug();
  await expect.poll(() => state.connected).toBe(false);
  expect(saved()).toEqual([4, 4]);
});

test("macros that don't fit are reported, and the keyboard keeps its old ones", async () => {
  const { add, status, played, told, dom } = await open("VO61PRO", decodeVo61ViaMacros);
  add("A");
  await expect.poll(status).toBe("Saved");
  // With A, this makes 41 taps or 82 events on the page.
  for (let step = 0; step < 40; step += 1) add("B");
  await expect.poll(status).toBe("Not saved. VO61 Pro macro data exceeds 338 bytes.");
  expect(told()).toContain("VO61 Pro macro data exceeds 338 bytes.");
  // The keyboard still has just the press and the release of A.
  expect(played()).toHaveLength(2);
  // Each click renders the rows anew, so the button is looked up again. Of 40 taps of B, 10
  // remain; with A that makes 11 taps, which are the 22 events below.
  for (let step = 0; step < 30; step += 1) {
    dom.mechanicalMacroTimeline.querySelector<HTMLElement>("[aria-label='Remove B']")?.click();
  }
  await expect.poll(played).toHaveLength(22);
});
