/*
 * Opens the studio in three window sizes with a keyboard plugged in. It first measures the legends
 * on the keycaps, then goes from a key through its trigger preset to the typing test, and finally
 * checks where the top bar is.
 */
import { expect, it } from "vitest";
import { plugInstead } from "./desk";
import { useStudio } from "./studio";

const studio = useStudio();

it.each([
  [400, 800],
  [820, 1000],
  [1280, 600],
])("at %i x %i legends are complete, and a key's settings can be reached", async (width, height) => {
  const page = await studio.open({ size: { width, height } });
  await plugInstead(page, "VE75VIRADU");
  await page.locator("#activityLog", { hasText: "Live depth ready" }).waitFor();

  // Returns legends that have several lines or extend beyond their cap.
  const spoiled = () =>
    page.locator(".keycap-label").evaluateAll((labels) =>
      labels
        .filter((label) => {
          // A range measures the text itself, with one rectangle per line, where the label's own
          // box could hide that the text wraps or sticks out.
          const range = document.createRange();
          range.selectNodeContents(label);
          const cap = label.parentElement?.getBoundingClientRect();
          const lines = [...range.getClientRects()];
          // Two rectangles mean two lines. A single line that ends at 52 in a cap that ends at 50
          // is returned too.
          return lines.length > 1 || lines.some(({ right }) => right > (cap?.right ?? 0));
        })
        .map((label) => label.textContent),
    );
  await expect.poll(spoiled).toEqual([]);

  // Clicks fail if anything covers the button.
  await page.locator('.keycap[title^="W ("]').click();
  await page.locator("#triggerPalette").getByRole("button", { name: "Hairline" }).click();
  await page.getByRole("button", { name: "Apply Selected: Rapid Trigger" }).click();
  await page.getByRole("button", { name: "Typing test" }).click();
  // A negative top would mean that the bar has moved above the window's edge, for example by
  // scrolling.
  expect(
    await page.locator("main .topbar:visible").evaluate((bar) => bar.getBoundingClientRect().top),
  ).toBeGreaterThanOrEqual(0);
});
