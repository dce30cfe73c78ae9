/*
 * Checks what may cross the border of the desktop window: where it may navigate, what it may
 * download, and which frames get the bridge to Electron. Each test starts an app of its own
 * through useDesktop, which also ends it afterwards.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { expect, it } from "vitest";
import { useDesktop } from "./desktop";

const desktop = useDesktop();

it("a dropped file doesn't replace the studio, and a foreign link opens in the browser", async () => {
  const computer = desktop.computer();
  const { page, windows, desk } = await desktop.start({ computer });
  const home = page.url();
  const file = join(computer.folder, "dropped.html");
  writeFileSync(file, "<script>ovDesktop.headsetDriver.install()</script>");
  // The start has already waited for exactly one window. Without one, the optional call would be
  // skipped and the next check would pass for nothing.
  await windows[0]?.host.navigate(pathToFileURL(file).href);
  expect(page.url()).toBe(home);

  await page.getByRole("link", { name: "Privacy Policy" }).first().click();
  // The exact list also shows that the file address from before was not handed to the browser.
  await expect.poll(() => desk.openedAddresses).toEqual(["https://orvanta.example/privacy"]);
  expect(page.url()).toBe(home);
});

it("the page's own files can still be saved", async () => {
  const { page } = await desktop.start();
  await page.locator("#linuxSetupButton").click();
  // The wait begins before the click, so that a quick download isn't missed.
  const [download] = await Promise.all([
    page.waitForEvent("download"),
    page.getByRole("link", { name: "Download the rule instead" }).click(),
  ]);
  expect(download.suggestedFilename()).toBe("50-orvanta-he.rules");
  expect(readFileSync(await download.path(), "utf8")).toMatch(/^# Orvanta Studio HID access.*\nKERNEL==/);
});

it("a frame inside the page has no bridge and can't use the device controls", async () => {
  const { page } = await desktop.start();
  await page.evaluate(() => {
    const frame = document.createElement("iframe");
    frame.name = "foreign";
    document.body.append(frame);
  });
  const frame = page.frame("foreign");
  const answer = await frame?.evaluate(async () => {
    const call = { ask: "invoke", channel: "headset:audio:get-state", args: [] } as const;
    // A refused call becomes its message here. A call that succeeds would return the state instead
    // and fail the comparison.
    return [typeof window.ovDesktop, await toElectron(call).catch((error) => error.message)];
  });
  expect(answer).toEqual([
    "undefined",
    expect.stringContaining("available only to the local Studio renderer"),
  ]);
});
