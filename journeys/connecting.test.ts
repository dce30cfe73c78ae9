/*
 * Checks how keyboards connect when something gets in the way: a pulled cable, a second tab or an
 * unusable layout file. status and shown return polling expectations, so their matchers have to be
 * awaited and retry until the page catches up. choose makes the first connection with a click;
 * reconnections are expected to happen without one.
 */
import type { Page } from "playwright";
import { expect, it } from "vitest";
import { useStudio } from "./studio";

const studio = useStudio();
const MODEL = "VE75VIRADU";

const status = (page: Page) => expect.poll(() => page.locator("#gateStatus").textContent());

/** Expects the gate, or the name of the keyboard in the open workspace. */
const shown = (page: Page) =>
  expect.poll(async () =>
    (await page.locator("#connectGate").isVisible()) ? "gate" : page.locator("#deviceName").innerText(),
  );

async function choose(page: Page): Promise<void> {
  await page.evaluate((model) => simulator.choose(model), MODEL);
  await page.locator("#gateConnectButton").click();
}

it("reconnects a keyboard after a reload and after its cable was pulled", async () => {
  const page = await studio.open();
  await status(page).toBe("Ready for WebHID");
  await choose(page);
  await shown(page).toBe("RI75 RO");
  await page.reload();
  await shown(page).toBe("RI75 RO");

  // The number of answers after which the keyboard is unplugged, so that the cable is pulled at
  // different points of connecting.
  for (const answers of [0, 1, 4, 11, 18]) {
    const unplugged = () => page.evaluate(() => simulator.devices().length === 0);
    await page.evaluate(() => simulator.devices()[0]?.unplug());
    await shown(page).toBe("gate");
    await page.evaluate(
      ([model, after]) => simulator.plug(model).then((keyboard) => keyboard.fail("unplug", { after })),
      [MODEL, answers] as const,
    );
    // Waits for the pull itself, because the status below could still be left from the unplugging
    // at the start of the round.
    await expect.poll(unplugged, { message: `pulled after ${answers} answers` }).toBe(true);
    await status(page).toBe("Keyboard disconnected");
    expect(await page.locator("#gateConnectButton").isEnabled()).toBe(true);

    await page.evaluate((model) => simulator.plug(model), MODEL);
    await shown(page).toBe("RI75 RO");
  }
});

it("leaves a keyboard to the tab that uses it, and connects it when that tab is closed", async () => {
  const first = await studio.open();
  await status(first).toBe("Ready for WebHID");
  await choose(first);
  await shown(first).toBe("RI75 RO");

  // A page of the same context shares its storage with the first, as tabs of one browser do.
  const second = await first.context().newPage();
  await second.goto(studio.url);
  await status(second).toBe("Close the other Orvanta Studio tab first");
  await expect.poll(() => second.getByText("Connection blocked").count()).toBe(1);
  await first.close();
  await shown(second).toBe("RI75 RO");
});

it.each([
  ["is missing", { status: 404 }],
  ["is broken", { status: 200, body: '{"type":"us"}' }],
])(
  "reports an incomplete studio if a layout %s, and still connects other keyboards",
  async (_case, answer) => {
    const page = await studio.open({
      expected: /404/,
      prepare: async (context) => {
        // Only this layout is replaced. The broken answer is valid JSON with status 200, so
        // neither the status nor the parsing gives it away.
        await context.route("**/OVR61.json", (route) => route.fulfill(answer));
      },
    });
    await status(page).toBe("Orvanta Studio didn't load completely. Reload the page.");
    await choose(page);
    await shown(page).toBe("RI75 RO");
  },
);
