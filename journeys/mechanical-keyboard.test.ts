/*
 * Changes a key, colors, a macro and a setting on a simulated board and follows them through two
 * profiles and a factory reset. The state before the changes and the state after them are kept as
 * snapshots. Later steps must bring the board back to the second snapshot, first by choosing its
 * profile again, then by plugging in a board that has lost everything.
 */
import type { Page } from "playwright";
import { expect, it } from "vitest";
import { chooseOption, plug, unplugAll } from "./desk";
import { addSecondProfile, chooseProfile } from "./profile-menu";
import { useStudio } from "./studio";

const MODEL = "OV75PROV2";
const studio = useStudio();

interface Memory {
  layers: Record<string, number[]>[];
  colors: Record<string, number[]>[];
  functions: Record<number, number>;
  macros: Record<number, number>;
}

/** Positions in the board's function block. */
const EFFECT = 2;
const MAC_MODE = 39;
const PER_KEY = 253;

function hands(page: Page) {
  const panel = page.locator(".panel.is-visible");
  const logged = (text: string) => page.locator("#activityLog", { hasText: text }).waitFor();
  return {
    panel,
    logged,
    section: (name: string) => page.getByRole("button", { name, exact: true }).click(),
    cap: (name: string) => page.locator(`#mechanicalKeyboardCanvas .keycap[title^="${name}"]`).first(),
    choose: (field: string, option: string) => chooseOption(panel, field, option),
    plug: () => plug(page, MODEL),
    unplug: () => unplugAll(page),
    held: () => page.evaluate(() => simulator.devices().at(-1)?.memory() as Memory | undefined),
  };
}

/** Returns the settings that the test changes, without those that change on their own. */
const settings = (memory: Memory | undefined) => ({
  a: memory?.layers[0]?.KeyA,
  q: memory?.colors[0]?.KeyQ,
  effect: memory?.functions[EFFECT],
  macMode: memory?.functions[MAC_MODE],
  macros: memory?.macros,
});

it("keys, colors, macros and settings are on the keyboard at once, and in the profile that was active", async () => {
  const page = await studio.open();
  const { panel, logged, section, cap, choose, plug, unplug, held } = hands(page);
  // Waits for the device that is there at the start before removing it, so that the test goes on
  // with its own model.
  await page.waitForFunction(() => simulator.devices().length > 0);
  await unplug();
  await plug();
  await logged("Device profile seeded");
  // Taken after the log entry above and before the first change, so later differences come from
  // the test's own steps.
  const factory = settings(await held());

  await section("Key mapping");
  await cap("A").click();
  await panel.getByRole("button", { name: "Volume Up", exact: true }).click();
  await logged("Key mapping applied");

  await section("Lighting");
  await panel.getByRole("button", { name: "Per-key", exact: true }).click();
  await logged("Lighting applied");
  await cap("A").click();
  await cap("Q").click();
  await page.locator('#mechanicalLightingPalette [data-swatch="#ff2f55"]').click();
  await logged("Per-key");

  await section("Macros");
  await choose("Add key", "B");
  await panel.getByRole("button", { name: "Add to sequence" }).click();
  await logged("Macro saved");

  await section("Settings");
  await panel.getByRole("switch", { name: /^Mac mode/ }).click();
  await logged("Keyboard setting applied");

  const own = settings(await held());
  // The swatch #ff2f55 is 255, 47, 85 in decimal: 2f is 2 × 16 + 15 = 47.
  expect(own).toMatchObject({ q: [255, 47, 85], effect: PER_KEY, macMode: 1 });
  expect(own.a).not.toEqual(factory.a);
  expect(own.macros).not.toEqual(factory.macros);

  // The second profile starts as a copy of this one and is changed separately.
  await addSecondProfile(page);
  // Turns the setting back in the second profile and gives A another action, so the two profiles
  // differ when the first is chosen again.
  await section("Settings");
  await panel.getByRole("switch", { name: /^Mac mode/ }).click();
  await section("Key mapping");
  await page.locator("#mechanicalDeselect").click();
  await cap("A").click();
  await panel.getByRole("button", { name: "Mute", exact: true }).click();
  await expect.poll(async () => settings(await held()).a).not.toEqual(own.a);

  await chooseProfile(page, "Default profile");
  // All five values must match, also those the second profile didn't change.
  await expect.poll(async () => settings(await held())).toEqual(own);

  // The board returns with factory settings.
  await unplug();
  // The reset happens while the board is out, so the settings have to come back from the stored
  // profile.
  await page.evaluate(() => simulator.reset());
  await plug();
  await expect.poll(async () => settings(await held())).toEqual(own);
  expect(await page.evaluate(() => simulator.devices().at(-1)?.violations())).toEqual([]);
});
