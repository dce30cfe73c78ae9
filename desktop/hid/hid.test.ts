/*
 * Checks how devices are recognized, which texts the chooser shows, and how choices and
 * permissions are remembered and enforced. The first tests call the functions directly with
 * made-up devices. The last group connects the access code to a simulated session, a scripted
 * message box and a grants file in a folder of its own, so a choice can be followed through to the
 * later permission check.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { deviceRequestFilters, peripheralTypes } from "../../renderer/registry";
import { Computer } from "../../simulator/electron/computer";
import { SimulatedSession } from "../../simulator/electron/session";
import { chooserTexts } from "./chooser";
import { createHidGrants, deviceGrantKey, type HidGrants } from "./grants";
import { createHidAccess } from "./hid-access";
import { deviceLabel, isOvHidDevice, type OfferedDevice, SUPPORTED_OV_HID_IDENTITIES } from "./identities";

/**
 * The id contains the name, so devices with equal numbers can still be told apart. Additional
 * fields come last and may replace the basic ones.
 */
const device = (vendorId: number, productId: number, name = "", more = {}): OfferedDevice => ({
  deviceId: `${vendorId}-${productId}-${name}`,
  vendorId,
  productId,
  name,
  ...more,
});
const keyboard = device(0x2e3c, 0xc365, "OV75HE");
const bootloader = device(0x2e3c, 0x2f00);
const headset = device(0x291d, 0x385d, "OV Corda");
const mouse = device(0x3554, 0xf5f7, "2.4G 8K Receiver");
const foreign = device(0x1234, 0x0001, "Something");

it("accepts every device that the page's own filters request", () => {
  const shared = "garrow tormak selka"; // other makers sell the same receivers, so these need the name
  for (const type of peripheralTypes()) {
    // A filter may name only a vendor and a usage. The device then gets product id 1 and has to be
    // accepted for another reason, such as its collection.
    for (const { vendorId, productId = 1, usagePage, usage } of deviceRequestFilters(type)) {
      const found = device(vendorId, productId, shared, { collections: [{ usagePage, usage }] });
      expect(isOvHidDevice(found), deviceLabel(found)).toBe(true);
    }
  }
  // Identities are kept in a set, so duplicates count once. Adding or removing a supported device
  // means changing this number.
  expect(SUPPORTED_OV_HID_IDENTITIES.size).toBe(20);
});

it("the Linux rule includes all our keyboards", () => {
  const rule = readFileSync("renderer/public/linux/50-orvanta-he.rules", "utf8");
  for (const identity of SUPPORTED_OV_HID_IDENTITIES) {
    const [vendor, product] = identity.split(":");
    if (vendor === "291d") continue; // the headset needs no rule
    // Takes the vendor's first line. If that line names no product, it covers the whole vendor. If
    // it does, each product of the vendor needs its own entry.
    const line = rule.split("\n").find((text) => text.includes(`idVendor}=="${vendor}"`));
    expect(line, identity).toBeDefined();
    if (line?.includes("idProduct")) expect(rule).toContain(`"${vendor}", ATTRS{idProduct}=="${product}"`);
  }
});

// These cases separate the ways to be accepted: by ids, by name and by usage. A usage page on the
// device itself decides before its collections are looked at, so usage 1 there isn't rescued by a
// matching collection. The maker's name still helps, but only together with the right vendor id.
it.each([
  ["a shared receiver without its name", device(0x3554, 0xf517, "2.4G Receiver"), false],
  ["a shared receiver with its name", device(0x3554, 0xf517, "GARROW receiver"), true],
  ["a word that only contains it", device(0x1d57, 0xfa60, "Selkan"), false],
  ["the vendor's configuration page", device(0x2e3c, 1, "x", { collections: [{ usagePage: 0xff1b }] }), true],
  [
    "another usage on that page, whatever its collections say",
    device(0x2e3c, 1, "x", { usagePage: 0xff1b, usage: 1, collections: [{ usagePage: 0xff1b }] }),
    false,
  ],
  ["the same with the maker's name", device(0x2e3c, 1, "Orvanta", { usagePage: 0xff1b, usage: 1 }), true],
  ["another maker's name alone", device(0x1234, 1, "Orvanta"), false],
])("%s", (_name, found, supported) => {
  expect(isOvHidDevice(found)).toBe(supported);
});

// Each list matches a different case. A keyboard with a mouse is neither all mice nor contains a
// headset, so it falls through to the last one.
it.each([
  ["Select firmware updater", [bootloader, bootloader]],
  ["Select OV Corda", [headset, headset]],
  ["Select mouse", [mouse, mouse]],
  ["Select a device", [keyboard, headset]],
  ["Select keyboard", [keyboard, mouse]],
])("%s", (title, choices) => {
  expect(chooserTexts(choices).title).toBe(title);
});

describe("devices that the user has chosen", () => {
  let computer: Computer;
  let grants: HidGrants;
  let session: SimulatedSession;
  /** Electron answers Escape with the box's own number for it. */
  let answers: (number | "Escape" | null)[];
  // The page is recognized by object identity, so the tests must pass this very object and not one
  // with the same address.
  const studio = { isDestroyed: () => false, webContents: { getURL: () => "file:///studio" } };

  // The file lies in a subfolder so that saving has to create the folder as well.
  const file = () => join(computer.folder, "below", "hid-grants.json");
  // Acts as a restart when called again within a test: the grants are read anew from the same file
  // and the session is new, so only what was saved survives.
  const start = () => {
    grants = createHidGrants(file);
    grants.loadHidGrants();
    session = new SimulatedSession();
    const boxes = {
      // Takes the prepared answers in order. Once they are used up it returns null, as for a
      // closed window.
      async ask({ cancelId = null }: { cancelId?: number | null }) {
        const answer = answers.shift() ?? null;
        return answer === "Escape" ? cancelId : answer;
      },
    };
    createHidAccess({ window: () => studio as never, boxes, grants }).wire(session as never);
  };
  const choose = (...offered: OfferedDevice[]) => session.selectHidDevice(offered as never);
  const allows = (found: OfferedDevice) => session.allowsDevice(found as never);

  beforeEach(() => {
    computer = new Computer();
    answers = [];
    start();
  });
  afterEach(() => computer.throwAway());

  it("lists our devices first, and chooses a single one without asking", async () => {
    // No answer is prepared, so this would fail if a box were asked. The foreign device is
    // filtered out and the keyboard is the single choice left.
    expect(await choose(foreign, keyboard)).toBe(keyboard.deviceId);
    // Used by the next three calls in this order. With two devices, Escape becomes 2, which is the
    // Cancel button and no device.
    answers = [1, "Escape", null];
    expect(await choose(keyboard, mouse)).toBe(mouse.deviceId);
    expect(await choose(keyboard, mouse)).toBe("");
    expect(await choose(keyboard, mouse)).toBe(""); // the window closed
    expect(await choose()).toBe("");
  });

  it("can be opened again after a restart, but no others", async () => {
    expect(allows(foreign)).toBe(false);
    // With none of our devices on offer, the foreign one stays in the list and is picked as the
    // only choice.
    await choose(foreign);
    start();
    expect(allows(foreign)).toBe(true);
    // The serial number is part of the key, so a second unit of the same model needs its own
    // choice.
    expect(allows({ ...foreign, serialNumber: "2" })).toBe(false);
    // Ids are stored in decimal: 0x2e3c is 11836 and 0x2f00 is 12032. Saved files contain these
    // keys, so another format would make earlier choices unrecognizable.
    expect(deviceGrantKey(bootloader)).toBe("11836|12032|no-serial|unknown|no-page:no-usage");
  });

  it("a damaged file allows nothing, and if it can't be written, devices are allowed until the app ends", async () => {
    await choose(foreign);
    // This is valid JSON but not a list, so it passes parsing and is turned away by the array
    // check.
    writeFileSync(file(), "{}");
    start();
    expect(allows(foreign)).toBe(false);

    vi.spyOn(console, "warn").mockReturnValue();
    // Creates a plain file where the grants' folder should be, so creating the folder fails.
    writeFileSync(join(computer.folder, "no-folder"), "");
    grants = createHidGrants(() => join(computer.folder, "no-folder", "grants.json"));
    grants.rememberHidDevice(foreign);
    // The key is added in memory before saving, so the failed write costs only the memory after a
    // restart.
    expect(grants.isGranted(foreign)).toBe(true);
    expect(console.warn).toHaveBeenCalledWith("Could not persist HID grants:", expect.anything());
    vi.restoreAllMocks();
  });

  it.each([
    ["hid", {}, true],
    ["screen-wake-lock", {}, true],
    ["clipboard-sanitized-write", {}, true],
    ["clipboard-read", {}, false],
    ["geolocation", {}, false],
    ["media", { mediaTypes: ["audio"], mediaType: "audio" }, true],
    ["media", { mediaTypes: ["audio", "video"], mediaType: "video" }, false],
  ])("the page's permission %s %j: %s", async (permission, details, allowed) => {
    const page = studio.webContents;
    // The check and the request go through separate handlers, which have to agree for the studio's
    // own page.
    expect(session.check(page, permission, "file:///", details)).toBe(allowed);
    expect(await session.request(page, permission, "file:///studio", details)).toBe(allowed);
    // Being the studio's page isn't enough, since the origin must fit as well. The next line tests
    // the reverse, a local address on a different page.
    expect(session.check(page, permission, "https://elsewhere.example", details)).toBe(false);
    expect(await session.request({ getURL: () => "file:///other" }, permission, "", details)).toBe(false);
  });
});
