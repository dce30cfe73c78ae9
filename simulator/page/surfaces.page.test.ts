/*
 * Drives the device chooser and the panel through the documents of their frames, against a bench
 * of simulated lamps. The helpers find a frame by its title and click an element in it, and throw
 * when it is missing, so that a test stops where the surface failed to appear. The tests then
 * compare what the page was granted or what the firmware received.
 */
import { afterEach, expect, test } from "vitest";
import { Bench } from "../bench";
import { LAMP, LAMPS } from "../test/lamp";
import { openChooser } from "./chooser";
import { showPanel } from "./panel";

const anyLamp = { filters: [{ vendorId: LAMP.vendorId }] };

afterEach(() => {
  // A frame left behind would be found first by the next test, because surface() takes the first
  // one with the title.
  for (const element of document.querySelectorAll(".simulated-panel, .simulated-chooser")) element.remove();
});

function surface(title: string): Document {
  const frame = document.querySelector<HTMLIFrameElement>(`iframe[title="${title}"]`);
  if (!frame?.contentDocument) throw new Error(`There is no "${title}".`);
  return frame.contentDocument;
}

function click(owner: Document, selector: string): void {
  const element = owner.querySelector<HTMLElement>(selector);
  if (!element) throw new Error(`There is no ${selector}.`);
  element.click();
}

test("the chooser also lists devices that are plugged in while it is open", async () => {
  // The type is written out because the initializer refers to bench itself; the callback runs only
  // once a device is requested.
  const bench: Bench = new Bench({
    models: LAMPS,
    openChooser: (passes, closed) => openChooser(bench, passes, closed),
  });
  // Not awaited yet, because the answer comes only when the chooser closes.
  const request = bench.hid.requestDevice(anyLamp);
  const chooser = surface("Device chooser");
  expect(chooser.body.textContent).toContain("No compatible devices found.");
  const lamp = await bench.plug("LAMP");
  await bench.plug("LAMP");
  click(chooser, "input");
  lamp.unplug();
  expect(chooser.querySelector("[type=submit]")).toHaveProperty("disabled", true);
  click(chooser, "input");
  click(chooser, "[type=submit]");
  // One chosen lamp gives the page two devices.
  expect(await request).toMatchObject([{ opened: false }, { productName: "Desk lamp" }]);
  expect(document.querySelector(".simulated-chooser")).toBeNull();
});

test.each<[string, (bench: Bench) => void]>([
  [
    "Escape",
    () =>
      surface("Device chooser").body.dispatchEvent(
        new KeyboardEvent("keydown", { key: "Escape", bubbles: true }),
      ),
  ],
  ["a click beside it", () => document.body.dispatchEvent(new PointerEvent("pointerdown"))],
  ["an answer from the console", (bench) => bench.choose(null)],
])("%s closes the chooser", async (_way, close) => {
  const bench: Bench = new Bench({
    models: LAMPS,
    openChooser: (passes, closed) => openChooser(bench, passes, closed),
  });
  const request = bench.hid.requestDevice(anyLamp);
  close(bench);
  expect(await request).toEqual([]);
  expect(document.querySelector(".simulated-chooser")).toBeNull();
});

test("the panel plugs in a device, presses its keys and unplugs it", async () => {
  const bench = new Bench({ models: LAMPS });
  showPanel(bench, LAMPS);
  const panel = surface("Simulated devices");
  const [plugIn] = panel.querySelectorAll("select");
  const depth = panel.querySelector("input");
  if (!plugIn || !depth) throw new Error("The panel lacks its controls.");
  plugIn.value = "0";
  plugIn.dispatchEvent(new Event("change"));
  const [lamp] = bench.devices();
  if (!lamp) throw new Error("Nothing was plugged in.");
  // The panel redraws 100 ms after the change, so wait for it.
  await expect.poll(() => panel.querySelector("li")?.textContent).toContain("Desk lamp");
  const presses: unknown[] = [];
  // Records the presses in place of the lamp's own reaction; a release arrives as depth 0.
  lamp.firmware.press = (...press) => presses.push(press);
  depth.value = "1.5";
  depth.dispatchEvent(new Event("input"));
  depth.dispatchEvent(new Event("pointerup"));
  expect(presses).toEqual([
    ["dial", 1.5],
    ["dial", 0],
  ]);
  expect(depth.value).toBe("0");
  click(panel, "[type=checkbox]");
  depth.value = "2";
  depth.dispatchEvent(new Event("input"));
  depth.dispatchEvent(new Event("pointerup"));
  // Taking out the new entries leaves the first two, so the next splice(2) again sees only what
  // came after.
  expect(presses.splice(2)).toEqual([["dial", 2]]);
  click(panel, "[type=checkbox]");
  expect(presses.splice(2)).toEqual([["dial", 0]]);
  click(panel, 'button[aria-label="Unplug Desk lamp"]');
  expect(bench.devices()).toEqual([]);
});
