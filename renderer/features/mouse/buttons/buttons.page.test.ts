/*
 * Drives the buttons page as a user would and checks the result in the memory of a simulated
 * mouse. Each test opens the page with openButtons, changes fields through choose, type and click,
 * waits for the status line to report the write, and then compares bytes that ON_BOARD locates for
 * the model. Some tests also change the mouse behind the page's back, unplug it or replay a
 * profile, to check that the page and the memory still agree.
 */
import { expect, test } from "vitest";
import type { ProfileData } from "../../../core/state/profiles";
import { PRIMARY_CLICK_LOCKED_MESSAGE } from "../left-click-lock";
import { connectedMouse } from "../test/connected-mouse";

/** Places in the mouse's memory for a button's action, and for its macro or shortcut if that is stored separately. */
const ON_BOARD: Readonly<Record<string, { action: Place; macro: Place; shortcut?: Place }>> = {
  PB318: {
    // Actions are four bytes apart, but three are compared. Button 3 starts at 0x60 + 12 = 0x6C.
    action: ({ stores }, index) => slice(stores?.[0], 0x60 + 4 * index, 3),
    // A count comes first, then three bytes for each press or release.
    shortcut: ({ stores }, index) => slice(stores?.[0], 0x100 + 32 * index, 14),
    // The name's length is at 0, the name fills 1 to 30, the number of events is at 31, and five
    // bytes follow for each event.
    macro: ({ stores }, index) => slice(stores?.[0], 0x300 + 384 * index, 43),
  },
  TORMAK_V2: {
    action: ({ profiles }, index) => slice(profiles?.[0]?.buttons, 4 * index, 4),
    // Macros are numbered from 1, so button 2 has macro 3. The action's second byte holds the same
    // number.
    macro: ({ macros }, index) => slice(macros?.[index + 1], 0, 10),
  },
  SELKA: {
    // Three bytes precede the first action, so button 1 starts at 3 + 3 = 6.
    action: ({ tables }, index) => slice(tables?.[8], 3 + 3 * index, 3),
    macro: ({ macros }, index) => slice(macros?.[index + 1], 0, 34),
  },
};

/**
 * Each model fills only some of these parts, which is why all are optional.
 */
interface Memory {
  stores?: Uint8Array[];
  profiles?: { buttons: Uint8Array }[];
  tables?: Record<number, Uint8Array>;
  macros?: Record<number, Uint8Array>;
}
type Place = (memory: Memory, index: number) => number[];

/**
 * Copies the bytes, so a result taken before a write can be compared with one taken afterwards. A
 * missing part gives an empty array.
 */
function slice(bytes: Uint8Array | undefined, start: number, length: number): number[] {
  return Array.from(bytes?.slice(start, start + length) ?? []);
}

/**
 * Opens the page for a model and returns what connectedMouse gives, together with helpers to use
 * the page and read the memory. The helpers query the document on each call, so they also work
 * after the page has replaced its rows.
 */
async function openButtons(modelKey: string) {
  const opened = await connectedMouse(modelKey, "buttons");
  const { workspace, mouse, status } = opened;
  const byId = <Kind extends HTMLElement>(id: string) => workspace.querySelector(`#tormakMouse${id}`) as Kind;
  const places = ON_BOARD[modelKey];
  return {
    ...opened,
    byId,
    // The status may still be that of an earlier write. Tests with overlapping writes therefore
    // poll the bytes too.
    saved: () => expect.poll(status).toMatch(/saved and read back$/),
    onBoard: (what: "action" | "macro" | "shortcut", index: number) =>
      places?.[what]?.(mouse.memory() as Memory, index),
    /** Returns a button's list in the grid. */
    list: (index: number) => byId("Assignments").querySelectorAll("select")[index] as HTMLSelectElement,
    /** Clicks a button once the mouse is idle. */
    async click(text: string) {
      // Several editors can contain a button with the same text, so hidden ones are skipped. Of
      // the visible ones the first is used, which for "×" is the first row's.
      const shown = () =>
        [...workspace.querySelectorAll("button")].find(
          (button) => button.textContent === text && button.checkVisibility(),
        );
      // A button that isn't there yet gives undefined, not false, so this waits for it to appear
      // as well as for it to be enabled.
      await expect.poll(() => shown()?.disabled, { message: text }).toBe(false);
      shown()?.click();
    },
    /** Returns the card's rows with the values of their fields. */
    rows: () =>
      [...workspace.querySelectorAll(".tormak-context-row")]
        .filter((row) => row.checkVisibility())
        .map((row) =>
          [...row.querySelectorAll<HTMLInputElement>("input, select")].map(({ value }) => Number(value)),
        ),
    // Counts the same visible rows as rows(), so both use the same indices.
    field: (row: number, place: number) =>
      [...workspace.querySelectorAll(".tormak-context-row")]
        .filter((each) => each.checkVisibility())
        [row]?.querySelectorAll("input, select")[place] as HTMLInputElement,
  };
}

/**
 * Chooses an option by its text. Disabled options count as missing, because a user couldn't choose
 * them. Setting a value from a script fires no events, so both are dispatched here, and they
 * bubble to reach listeners on parent elements.
 */
function choose(select: HTMLSelectElement, label: string): void {
  const option = [...select.options].find(({ text, disabled }) => text === label && !disabled);
  if (!option) throw new Error(`The list has no "${label}".`);
  select.value = option.value;
  select.dispatchEvent(new Event("input", { bubbles: true }));
  select.dispatchEvent(new Event("change", { bubbles: true }));
}

function type(field: HTMLInputElement, text: string | number): void {
  field.value = String(text);
  field.dispatchEvent(new Event("input", { bubbles: true }));
  field.dispatchEvent(new Event("change", { bubbles: true }));
}

test.each([
  ["PB318", "Polling switch", [7, 1, 0]],
  ["TORMAK_V2", "Wheel down", [0x12, 0xff, 0, 0]],
  ["SELKA", "Paste", [0x11, 1, 0x19]],
])("%s gives its buttons other actions, and keeps Left click", async (modelKey, label, bytes) => {
  const { list, onBoard, saved, byId } = await openButtons(modelKey);
  // The second choice is made while the first is being written.
  choose(list(3), label);
  choose(list(4), label);
  // Both buttons must end up with the action: the second write must neither replace the first nor
  // be dropped.
  await expect.poll(() => [onBoard("action", 3), onBoard("action", 4)]).toEqual([bytes, bytes]);
  await saved();
  expect(byId("ButtonSummary").textContent).toContain(`Back side button${label}`);
  expect([list(0).disabled, list(0).title]).toEqual([true, PRIMARY_CLICK_LOCKED_MESSAGE]);
});

test("if another program has replaced Left click, the user can restore it", async () => {
  const { list, mouse, onBoard, saved, controller } = await openButtons("PB318");
  const { stores } = mouse.firmware.memory() as Memory;
  // Writes Right click over button 0's action directly in the memory. The page learns of it only
  // when the driver reads the mouse again.
  stores?.[0]?.set([1, 2, 0, 0x52], 0x60);
  await controller.profileDriver.hydrate();
  const offered = [...list(0).options].map(({ text, disabled }) => [text, disabled]);
  // The current action is listed but can't be chosen, which leaves Left click as the one way out.
  expect(offered).toEqual([
    ["Right click", true],
    ["Left click", false],
  ]);
  expect([list(0).value, list(0).disabled]).toEqual(["right", false]);
  choose(list(0), "Left click");
  await saved();
  expect(onBoard("action", 0)).toEqual([1, 1, 0]);
  expect(list(0).disabled).toBe(true);
});

// For PB318, the contexts (1, 4) and (2, 6) become four steps: press 0x81 and 0x82, then release
// in reverse order, 0x42 and 0x41. TORMAK_V2 keeps its single context in the action itself and has
// no separate place, so its keys are undefined.
test.each([
  ["PB318", [1, 4], [5, 0, 0], [4, 0x81, 4, 0, 0x82, 6, 0, 0x42, 6, 0, 0x41, 4, 0]],
  ["TORMAK_V2", [0, 4], [0x21, 2, 6, 0], undefined],
])("%s gets a shortcut that is entered as numbers", async (modelKey, first, action, keys) => {
  const { click, rows, field, onBoard, saved, byId, status } = await openButtons(modelKey);
  choose(byId("ActionKind"), "Shortcut");
  await click("Save to mouse");
  // An empty shortcut is refused before anything is written.
  await expect.poll(status).toBe("Add at least one shortcut context. Setting was not kept.");
  await click("Add context");
  expect(rows()).toEqual([first]);
  if (modelKey === "TORMAK_V2") {
    await click("Add context");
    expect(status()).toBe("Shortcuts support up to 1 contexts.");
  } else await click("Add context");
  // The row to edit is the second for PB318 and the first for TORMAK_V2, which refused another
  // context.
  const last = rows().length - 1;
  type(field(last, 0), 2);
  type(field(last, 1), 6);
  await click("Save to mouse");
  await saved();
  expect(onBoard("action", 1)).toEqual(action);
  expect(onBoard("shortcut", 1)?.slice(0, 13)).toEqual(keys);
  expect(byId<HTMLSelectElement>("ActionButton").value).toBe("1");
});

test("the editor writes to the button that it shows, once the user has opened it", async () => {
  const { byId, click, onBoard, saved, list, rows, field } = await openButtons("PB318");
  // Tells whether Save and Disable can be used, in this order.
  const writes = () =>
    [byId("SaveAction"), byId("DisableAction")].map((button) => !(button as HTMLButtonElement).disabled);
  const target = () => byId("ActionTarget").textContent;
  expect([target(), writes()]).toEqual(["Right click", [false, false]]);
  // An action that needs no further input is written straight from the list, without opening the
  // editor.
  choose(list(4), "Polling switch");
  await saved();
  expect(writes()).toEqual([false, false]);

  // The chosen action needs the editor. Nothing is written yet, and the list still shows the button's action.
  const before = onBoard("action", 3);
  choose(list(3), "Shortcut (edit below)");
  expect([target(), writes(), onBoard("action", 3)]).toEqual(["Back side button", [true, true], before]);
  expect(list(3).selectedOptions[0]?.text).toBe("Back");

  // If two buttons are saved while the mouse is busy, each gets the content of its own form.
  for (const [name, key] of [
    ["Back side button", 6],
    ["Wheel click", 7],
  ] as const) {
    choose(byId("ActionButton"), name);
    await click("Add context");
    type(field(0, 1), key);
    // This choice starts a write. SaveAction is then clicked directly, because click() would wait
    // in a poll first and the write might finish meanwhile.
    choose(list(4), key === 6 ? "Forward" : "Back");
    byId("SaveAction").click();
  }
  // The editor shows a third button before the saves are done, so a save that read the form too
  // late would find it empty.
  choose(byId("ActionButton"), "Right click");
  expect(rows()).toEqual([]);
  await saved();
  // Byte 2 is the key of the first press, after the count and the modifier. The status can come
  // from either save, so both places are polled.
  await expect.poll(() => [onBoard("shortcut", 3)?.[2], onBoard("shortcut", 2)?.[2]]).toEqual([6, 7]);
  expect(onBoard("action", 1)).toEqual([1, 2, 0]);
});

test("values that don't fit into a byte aren't written", async () => {
  const { byId, click, onBoard } = await openButtons("TORMAK_V2");
  const before = onBoard("action", 1);
  choose(byId("ActionKind"), "Advanced raw action");
  type(byId("RawByte1"), 300);
  await click("Save to mouse");
  // A byte ends at 255, so 300 makes the field invalid and the memory stays as it was.
  expect([byId("RawByte1").matches(":invalid"), onBoard("action", 1)]).toEqual([true, before]);
});

test("a Selka's shortcut is chosen by the key's name", async () => {
  const { byId, click, onBoard, saved, list } = await openButtons("SELKA");
  // Button 1 has no shortcut yet, so the editor starts with its default.
  expect(byId("ShortcutPreview").textContent).toBe("Ctrl + C");
  for (const chip of byId("ShortcutModifiers").querySelectorAll("input")) {
    // Clicks only the chips that are in the wrong state. A click also fires the change event that
    // updates the preview. The modifiers 4 and 8 give 0x0C in the saved action.
    if (chip.checked !== ["4", "8"].includes(chip.value)) chip.click();
  }
  choose(byId("ShortcutKey"), "F13");
  expect(byId("ShortcutPreview").textContent).toBe("Alt + Win + F13");
  await click("Save to mouse");
  await saved();
  expect(onBoard("action", 1)).toEqual([0x11, 0x0c, 0x68]);
  expect(list(1).selectedOptions[0]?.text).toBe("Alt + Win + F13");
});

/** Press and release of one key, 30 ms apart. */
test.each([
  [
    "PB318",
    [6, 1, 0],
    [4, ...utf8("Heal"), ...new Array(26).fill(0xff), 2, 0x81, 4, 0, 0, 30, 0x41, 4, 0, 0, 20],
  ],
  ["TORMAK_V2", [0x70, 3, 2, 1], [3, 0, 2, 0x50, 30, 4, 0xd0, 20, 4, 0]],
  [
    "SELKA",
    [0x12, 0, 3],
    [0, 0, 0, 0, 1, ...utf8("Heal"), ...new Array(16).fill(0), 2, 3, 4, 0x83, 4, 0, 0, 0, 0],
  ],
])("%s gets a macro, which can be removed again", async (modelKey, action, bytes) => {
  const { byId, click, rows, field, onBoard, saved, list } = await openButtons(modelKey);
  choose(byId("ActionButton"), "Wheel click");
  choose(byId("ActionKind"), "Macro");
  type(byId("MacroName"), "Heal");
  await click("Add event");
  await click("Add event");
  // The delay is the last field: place 2 in a row of three, place 3 in a row of four. SELKA stores
  // it in steps of 10 ms, so 30 becomes 3.
  type(field(0, rows()[0]?.length === 3 ? 2 : 3), 30);
  await click("Save to mouse");
  await saved();
  expect(onBoard("action", 2)).toEqual(action);
  expect(onBoard("macro", 2)?.slice(0, bytes.length)).toEqual(bytes);
  expect(rows()).toHaveLength(2);
  expect(list(2).selectedOptions[0]?.text).toMatch(/^Macro/);

  await click("×");
  expect(rows()).toHaveLength(1);
  // Removing a row destroys the focused button, so the focus must move to the button of the row
  // that is left.
  expect(document.activeElement?.ariaLabel).toBe("Remove macro context 1");
  await click("×");
  expect(byId("MacroContexts").textContent).toContain("No events yet");

  await click("Disable action");
  await saved();
  expect(list(2).value).toBe("disabled");
});

test.each([
  ["PB318", "Macro"],
  ["PB318", "Shortcut"],
  ["TORMAK_V2", "Macro"],
  ["TORMAK_V2", "Shortcut"],
  ["TORMAK_V2", "Advanced raw action"],
  ["SELKA", "Macro"],
  ["SELKA", "Shortcut"],
])(
  "%s: if the page closes while a button is being saved, the profile has it (%s)",
  async (modelKey, kind) => {
    const { byId, click, onBoard, saved, mouse, controller } = await openButtons(modelKey);
    const { profileDriver: driver } = controller;
    // A model without a separate place gives undefined here, which compares equal before and
    // after.
    const stored = () => (["action", "macro", "shortcut"] as const).map((what) => onBoard(what, 1));
    const before = mouse.memory();
    const former = stored();
    choose(byId("ActionKind"), kind);
    // Adds the least input that can be saved. A Selka's shortcut needs none, since its editor
    // already shows a key.
    if (kind === "Macro") await click("Add event");
    else if (kind === "Shortcut" && modelKey !== "SELKA") await click("Add context");
    else if (kind !== "Shortcut") type(byId("RawType"), 0x22);
    byId("SaveAction").click();
    // Taken in the same turn as the click, so nothing has been read back from the mouse yet. The
    // snapshot must already contain the new action.
    const data = driver.snapshot() as ProfileData;
    await saved();
    const wanted = stored();
    expect(wanted).not.toEqual(former);

    // Puts the old memory back and lets the driver read it, so that only the snapshot can bring
    // the new action back.
    mouse.firmware.restore(before);
    await driver.hydrate();
    await driver.apply(data, { silent: true });
    await driver.sync({ name: "", data }, { logResult: true });
    expect(stored()).toEqual(wanted);
  },
);

function utf8(text: string): number[] {
  return [...new TextEncoder().encode(text)];
}

test("unsaved input is kept until the editor opens for another button", async () => {
  const { byId, click, rows, field, list, mouse, saved, onBoard, controller } = await openButtons("PB318");
  choose(byId("ActionKind"), "Macro");
  await click("Add event");
  type(field(0, 2), 77);
  // Other writes, changes on the mouse itself and a lost connection don't affect the input.
  choose(list(4), "Disabled");
  mouse.press("dpi");
  await saved();
  // Input made while the mouse was being written is kept too.
  await click("Save to mouse");
  type(field(0, 2), 78);
  await saved();
  // Offset 33 is the first event's key: 32 bytes of header, then the byte for press or release.
  // The save took 77, although 78 was typed right after the click.
  expect(onBoard("macro", 1)?.at(33)).toBe(77);
  mouse.unplug();
  await expect.poll(controller.connected).toBe(false);
  expect(rows()).toEqual([[0, 1, 78, 20]]);
  await expect.poll(() => field(0, 2).disabled).toBe(true);
  // Opening the editor for another button drops the unsaved 78, so the way back shows the stored
  // 77.
  choose(byId("ActionButton"), "Wheel click");
  expect(rows()).toEqual([]);
  choose(byId("ActionButton"), "Right click");
  expect(rows()).toEqual([[0, 1, 77, 20]]);
});

test("a Selka's macro is recorded from the keyboard, with its pauses", async () => {
  const { byId, click, rows, onBoard, saved, mouse, controller } = await openButtons("SELKA");
  const told = () => byId("MacroRecordStatus").textContent;
  let reached = 0;
  // Counts the pressed keys that get past the recorder, which stops them in the capture phase.
  window.addEventListener("keydown", () => {
    reached += 1;
  });
  const key = (kind: "keydown" | "keyup", code: string, at: number, repeat = false) => {
    const event = new KeyboardEvent(kind, { code, repeat, bubbles: true, cancelable: true });
    // An event's timeStamp is read-only, so an own property hides it and gives the test exact
    // times.
    Object.defineProperty(event, "timeStamp", { value: at });
    document.body.dispatchEvent(event);
  };
  choose(byId("ActionKind"), "Macro");
  await click("Record keys");
  // Ignored, because no press was recorded for it. The repeated KeyA and the media key, which has
  // no code here, are left out too.
  key("keyup", "Enter", 900);
  key("keydown", "KeyA", 1000);
  key("keydown", "KeyA", 1100, true);
  key("keydown", "MediaPlayPause", 1150);
  key("keyup", "KeyA", 1234);
  key("keydown", "Space", 1237);
  key("keyup", "Space", 200_000);
  expect(reached).toBe(0);
  expect(told()).toBe("Recording · 4 events. Click Stop when done.");
  await click("Stop");
  expect(told()).toBe("Recording saved to the timeline. Review it, then save to the mouse.");
  // A delay is the time until the next event: 234 ms rounds to 230, 3 ms is raised to 10, and
  // 198,763 ms is cut to 50,000. The last event keeps the default of 10.
  expect(rows()).toEqual([
    [0, 0x04, 230],
    [1, 0x04, 10],
    [0, 0x2c, 50_000],
    [1, 0x2c, 10],
  ]);
  key("keydown", "KeyB", 200_100);
  expect([reached, rows().length]).toEqual([1, 4]);
  await click("Save to mouse");
  await saved();
  expect(byId("MacroRecordStatus").hidden).toBe(true);
  // Skips the header of 26 bytes. The first byte of a pair is the delay in steps of 10 ms, with
  // the top bit set for a release: 23 is 230 ms, and 0x81 is a release with 10 ms.
  expect(onBoard("macro", 1)?.slice(26)).toEqual([23, 4, 0x81, 4, 0, 0x2c, 250, 3]);

  // The recording ends when the user goes elsewhere or the mouse is disconnected.
  await click("Record keys");
  byId("DeviceButton").focus();
  key("keydown", "KeyC", 300_000);
  await click("Record keys");
  mouse.unplug();
  await expect.poll(controller.connected).toBe(false);
  key("keydown", "KeyC", 300_000);
  // KeyB and both KeyC presses got through, as no recording was running or the mouse was gone.
  expect(reached).toBe(3);
});

test("a recording stops when the macro is full", async () => {
  const { byId, click, rows } = await openButtons("SELKA");
  choose(byId("ActionKind"), "Macro");
  await click("Record keys");
  for (let count = 0; count < 60; count += 1) {
    // Gives A down, A up, B down, B up and so on. Each release follows its own press, because the
    // recorder would ignore it otherwise.
    const code = ["KeyA", "KeyB"][Math.floor(count / 2) % 2];
    const kind = count % 2 === 0 ? "keydown" : "keyup";
    window.dispatchEvent(new KeyboardEvent(kind, { code }));
  }
  expect(rows()).toHaveLength(50);
  expect(byId("MacroRecordStatus").textContent).toBe("Stopped at the 50-event limit.");
  // The limit holds for events added by hand as well.
  await click("Add event");
  expect(rows()).toHaveLength(50);
});
