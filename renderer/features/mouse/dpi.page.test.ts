/*
 * Runs the DPI page in a browser with a connected mouse from the test helper. `openStages` opens
 * the page for one model and adds helpers that click, type and wait; `stages()` sums up each row
 * in a short string that the tests compare. Changes are written in the background, so a test calls
 * `readBack` before it checks what the mouse has stored. Checks made without it concern what the
 * page shows at once.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import type { ProfileData } from "../../core/state/profiles";
import type { MouseSettings } from "../../devices/mouse/mouse-settings";
import { connectedMouse } from "./test/connected-mouse";

/**
 * `rows` and `field` search the page on each call, because rows can be replaced during a test.
 * `field` takes the end of a label, such as "2 X axis".
 */
async function openStages(modelKey: string) {
  const opened = await connectedMouse(modelKey, "dpi");
  const { workspace, controller, status } = opened;
  const rows = () => [...workspace.querySelectorAll<HTMLElement>(".tormak-dpi-row")];
  const field = (name: string) =>
    workspace.querySelector(`.tormak-dpi-row [aria-label="DPI stage ${name}"]`) as HTMLInputElement;
  return {
    ...opened,
    rows,
    field,
    // Counts from 1, so `activate(7)` clicks the button in `rows()[6]`. A missing row is skipped
    // without an error.
    activate: (stage: number) => rows()[stage - 1]?.querySelector("button")?.click(),
    // Setting a value from a script fires no events, so both are sent by hand.
    type(name: string, text: string) {
      field(name).value = text;
      field(name).dispatchEvent(new Event("input", { bubbles: true }));
      field(name).dispatchEvent(new Event("change", { bubbles: true }));
    },
    /** Waits for a change of the status line after which `holds` returns true. */
    byStatus: (holds: () => boolean) =>
      new Promise<void>((resolve) => {
        const observer = new MutationObserver(() => {
          if (!holds()) return;
          observer.disconnect();
          resolve();
        });
        observer.observe(workspace, { subtree: true, childList: true, characterData: true });
      }),
    /** Waits until everything is written, then reads the mouse again. */
    async readBack() {
      // The busy dot has to go first, as the status text and the mouse's memory aren't final
      // before that.
      await expect.poll(() => workspace.querySelector(".status-dot.is-busy")).toBeNull();
      expect(status()).toMatch(/saved and read back$/);
      expect(await controller.profileDriver.hydrate()).toBe(true);
    },
    /** Returns each stage: "*" if active, the values of its fields, "-" if not in use. */
    stages: () =>
      rows().map((row) =>
        [
          row.querySelector("button")?.ariaPressed === "true" ? "*" : "",
          [...row.querySelectorAll("input")]
            .map((input) => (input.type === "checkbox" ? (input.checked ? "on" : "off") : input.value))
            .join(" "),
          row.classList.contains("is-configured") ? "" : "-",
        ].join(""),
      ),
  };
}

// "off 12000 12000 #64d2ff-" means: switch off, both axes at 12000, the color, not in use. Models
// without switches have no "on" or "off", and models with a single axis show one number.
test("each model shows its own stages", async () => {
  expect((await openStages("PB318")).stages()).toEqual([
    "400 400 #ff0000",
    "*800 800 #00ffff",
    "1600 1600 #00ff00",
    "3200 3200 #ffffff",
    "6400 6400 #ffff00",
  ]);
  expect((await openStages("TORMAK_V2")).stages().slice(3, 6)).toEqual([
    "on 3200 3200 #bf5af2",
    "on 6400 6400 #ff9f0a",
    "off 12000 12000 #64d2ff-",
  ]);
  const { stages, field, type, readBack } = await openStages("SELKA");
  // Stage 2 is the active one, so its switch is locked.
  expect([field("2 enabled").disabled, field("2 enabled").title]).toEqual([
    true,
    "The active stage stays on",
  ]);
  field("3 enabled").click();
  await readBack();
  // The typed 2620 comes back from the mouse as 2600.
  type("3", "2620");
  await readBack();
  expect(stages().slice(0, 3)).toEqual(["on 800 #ff0000", "*on 1600 #00ff00", "off 2600 #0000ff-"]);
});

test("a stage that wasn't in use becomes the active one", async () => {
  const { mouse, stages, activate, readBack } = await openStages("TORMAK_V2");
  activate(2);
  activate(8);
  // This replaces the change that is still waiting.
  activate(7);
  // The page shows the choice at once, while the write may still be waiting.
  expect(stages()[6]).toMatch(/^\*/);
  await readBack();
  expect(stages().flatMap((stage, index) => (stage.startsWith("*") ? index + 1 : []))).toEqual([7]);
  const { profiles } = mouse.memory() as { profiles: { lighting: Uint8Array }[] };
  // The active stage and the number of stages, both from 1.
  expect(profiles[0]?.lighting[3]).toBe(0x77);
});

test("quick changes of one stage all reach the mouse", async () => {
  const { state, stages, type, readBack, byStatus } = await openStages("TORMAK_V2");
  // Both axes are changed in a row. The second write sends the whole stage, so it must contain the
  // 900 of the first.
  type("2 X axis", "900");
  type("2 Y axis", "1000");
  // The first change is on the mouse, the second is being written.
  await byStatus(() => state.log[0]?.message === "DPI stage 2");
  type("2 color", "#123456");
  type("3 X axis", "1700");
  // An emptied field causes no write. The stage keeps its 1600 for Y beside the new 1700 for X.
  type("3 Y axis", "");
  await readBack();
  expect(stages().slice(1, 3)).toEqual(["on 900 1000 #123456", "on 1700 1600 #0a84ff"]);
});

test("the mouse's DPI button changes the stage, but not the field that the user is typing in", async () => {
  const { mouse, stages, field } = await openStages("TORMAK_V2");
  const y = field("1 Y axis");
  y.focus();
  y.value = "12";
  y.dispatchEvent(new Event("input", { bubbles: true }));
  // This change comes from the mouse, so the page renders while the field has focus.
  mouse.press("dpi-up", 1);
  await expect.poll(() => stages()[1]).toMatch(/^\*/);
  // `isConnected` proves that the row itself was kept, not rebuilt with the same text.
  expect([y.isConnected, y.value, document.activeElement]).toEqual([true, "12", y]);
});

test("a profile that loads while the user types a number doesn't replace it", async () => {
  const { controller, stages, field, readBack } = await openStages("PB318");
  const { profileDriver: driver } = controller;
  const y = field("2 Y axis");
  y.focus();
  y.select();
  await userEvent.keyboard("80");
  const data = structuredClone(driver.snapshot()) as ProfileData;
  const profile = data.tormakMouse as MouseSettings;
  // The page goes from five rows to four, so the rows are matched anew while the user is typing in
  // the second.
  profile.dpiStageCount = 4;
  Object.assign(profile.dpiStages[1] ?? {}, { x: 1000, y: 1000 });
  expect(driver.apply(data, { silent: true })).toBe(true);
  await driver.sync({ name: "Other", data }, { logResult: true, isChosen: true });
  expect(stages()).toHaveLength(4);
  // The browser sees no change, because the field showed the same number before.
  await userEvent.keyboard("0{Tab}");
  await readBack();
  // X comes from the loaded profile, Y from the user, who completed 80 to 800.
  expect(stages()[1]).toBe("*1000 800 #00ffff");
});
