/*
 * Runs a typing test of ten words with a simulated keyboard plugged in. Depth comes from the
 * simulator's press and release, characters from the browser's keyboard, so the meter and the
 * count are checked independently. The test is left once and resumed.
 */
import { expect, it } from "vitest";
import { plugInstead } from "./desk";
import { useStudio } from "./studio";

const studio = useStudio();

it("typing ten words: the meter shows the keyboard's depth, a paste doesn't count, and the results appear", async () => {
  const page = await studio.open({
    prepare: (context) => context.grantPermissions(["clipboard-read", "clipboard-write"]),
  });
  await plugInstead(page, "VE75VIRADU");
  await page.locator("#activityLog", { hasText: "Live depth ready" }).waitFor();
  await page.getByRole("button", { name: "Typing test" }).click();
  await page.getByRole("button", { name: "words", exact: true }).click();
  await page.getByRole("button", { name: "10", exact: true }).click();
  const prompt = page.getByRole("group", { name: "Typing prompt" });
  const text = (await prompt.textContent()) ?? "";
  expect(text.split(" ")).toHaveLength(10);

  // The clipboard holds the right text, so a paste that got through would raise the count of 8
  // below.
  await page.evaluate((text) => navigator.clipboard.writeText(text), text);
  await page.keyboard.press("Control+V");
  await page.evaluate(() => simulator.devices()[0]?.press("KeyA", 2));
  await page.keyboard.type(text.slice(0, 8), { delay: 30 });
  await expect.poll(() => page.locator("#typingPressureValue").textContent()).toBe("50%");
  expect(await page.locator("#typingChars").textContent()).toBe("8");

  // Meanwhile the user opens other sections to read and set up the keyboard.
  await page.getByRole("button", { name: "Rapid Trigger" }).click();
  await page.evaluate(() => simulator.devices()[0]?.release("KeyA"));
  await page.getByRole("button", { name: "Typing test" }).click();
  // Goes on from the ninth character and puts a wrong one in place of the last: a prompt of 50
  // characters gives 49/1/0/0 and one marked bar.
  await page.keyboard.type(`${text.slice(8, -1)}#`, { delay: 30 });
  const results = page.getByRole("group", { name: "Typing results" });
  await results.waitFor();
  expect(await results.textContent()).toContain(`${text.length - 1}/1/0/0`);
  expect(await results.locator(".typing-chart-bar.has-error").count()).toBe(1);
});
