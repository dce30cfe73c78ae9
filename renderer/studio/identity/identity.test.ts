/*
 * Checks how a device is told apart by its HID record alone, without opening it. Fake devices from
 * face go either straight to the functions of config-interfaces or to a DeviceIdentity made by
 * identity, whose state holds the model on screen. The last test puts firmware names into that
 * state instead. Models and filters come from the real registry, so a change to the catalogue can
 * change the results expected here.
 */
import { describe, expect, it, test } from "vitest";
import type { PageFunctions, Studio } from "../../core/page";
import { type PageParts, testStudio } from "../../core/test/studio";
import { stateWithLayout } from "../../he-workspace/keys/test/state";
import {
  DT61_AL_LAYOUT,
  DT61_PL_LAYOUT,
  ILLUMI_VENDOR_ID,
  modelDeviceFilters,
  OV75_PRODUCT_ID,
  OV75_RILO_LAYOUT,
  peripheralModels,
} from "../../registry";
import { cabledMechanicalModel, isIllumiConfigDevice } from "./config-interfaces";
import { createDeviceIdentity } from "./device-identity";

type Face = Pick<HIDDevice, "vendorId" | "productId" | "productName" | "collections">;

/**
 * Without ids, this is the configuration interface of a Hall-effect keyboard. The usage page and
 * usage are taken out of ids because they belong in a collection, not on the device itself. The
 * first collection is that of an ordinary keyboard, so a check has to look past it.
 */
function face(
  productName: string,
  ids: Partial<Face> & { usagePage?: number; usage?: number } = {},
): HIDDevice {
  const { usagePage = 0xff1b, usage = 0x91, ...rest } = ids;
  const device = { vendorId: ILLUMI_VENDOR_ID, productId: 0xc365, productName, ...rest };
  return {
    ...device,
    collections: [
      { usagePage: 1, usage: 6 },
      { usagePage, usage },
    ],
  } as HIDDevice;
}

const R_PRO = { vendorId: 0x36b0, usagePage: 0xff60, usage: 0x61 };
const receiver = face("2.4G Receiver", { ...R_PRO, productId: 0x5002 });

/**
 * Returns the state too: the functions read it at each call, so a test can still change it
 * afterwards.
 */
function identity(parts: PageParts = {}, modelKey: string = OV75_RILO_LAYOUT) {
  const studio: Studio = { ...testStudio({ page: parts }), state: stateWithLayout(modelKey) };
  return { state: studio.state, ...createDeviceIdentity(studio) };
}

test("every mechanical board is identified by the interface that its SDK asks for, and by no other", () => {
  for (const { modelKey, family } of peripheralModels()) {
    for (const filter of modelDeviceFilters(modelKey)) {
      const { vendorId, productId = 0, usagePage = 0, usage = 0 } = filter;
      const known = cabledMechanicalModel(face("", { vendorId, productId, usagePage, usage }));
      const expected = family === "he-keyboard" || productId === 0x5002 ? "" : modelKey;
      expect(known, `${modelKey} ${productId.toString(16)}`).toBe(expected);
      // Here face falls back to the Hall-effect usage page, so this fails if the ids alone are
      // enough to identify a board.
      expect(cabledMechanicalModel(face("", { vendorId, productId }))).toBe("");
    }
  }
});

test("a Hall-effect keyboard is identified by its collection, whatever its product id", () => {
  expect(isIllumiConfigDevice(face("", { productId: 0x1234 }))).toBe(true);
  expect(isIllumiConfigDevice(face("", { usagePage: 0xff00 }))).toBe(false);
});

describe("which model a device can be", () => {
  const { studioConfigDeviceMatchesModel: matches } = identity();

  // A recognised name beats the product id. Without a name the id decides, and an id that no board
  // claims falls back to the 61-size boards.
  it.each([
    [
      "a 61-size board with the 75-size board's product id",
      face("VO61HE", { productId: OV75_PRODUCT_ID }),
      [DT61_AL_LAYOUT, DT61_PL_LAYOUT],
    ],
    ["a nameless one with that id", face("", { productId: OV75_PRODUCT_ID }), [OV75_RILO_LAYOUT]],
    ["a nameless one with another id", face("", { productId: 0xc366 }), [DT61_AL_LAYOUT, DT61_PL_LAYOUT]],
    [
      "the 61-size PRO on its factory firmware",
      face("", { ...R_PRO, productId: 0x304d }),
      ["VO61PRO", "VO61PROFACTORY"],
    ],
    ["a receiver that wasn't asked yet", receiver, []],
  ])("%s", (_case, device, models) => {
    // Goes through the whole list of models, so a row also fails if a model matches that it
    // doesn't name.
    const matching = peripheralModels().filter(({ modelKey }) => matches(device, modelKey));
    expect(matching.map(({ modelKey }) => modelKey)).toEqual(models);
  });
});

test("the model on screen is preferred, and a receiver counts as its keyboard once that is known", () => {
  const ov75 = face("OV75HE");
  const ovr87 = face("", { vendorId: 0x36ae, productId: 0x0265, usagePage: 0xff1c, usage: 0x92 });
  const { pickConfigDevice, hidDeviceMatchesEntry } = identity();
  // A Hall-effect board has no mechanical model, so ov75 isn't found as the preferred one. It wins
  // as the first configuration interface in the list. OVR87 is found by its model, although it
  // comes after ov75.
  expect(pickConfigDevice([receiver, ov75, ovr87])).toBe(ov75);
  expect(pickConfigDevice([receiver, ov75, ovr87], "OVR87")).toBe(ovr87);
  expect(pickConfigDevice([receiver])).toBeNull();
  expect(hidDeviceMatchesEntry(receiver, { family: "r-pro-keyboard", modelKey: "OV87RPRO", skin: "" })).toBe(
    true,
  );

  // With a known keyboard behind it, the receiver counts as a configuration interface, so it is
  // picked even though another model is on screen.
  const rProReceivers = { rProReceiverModel: () => "OV87RPRO" } as unknown as PageFunctions["rProReceivers"];
  expect(identity({ rProReceivers } as PageParts).pickConfigDevice([receiver])).toBe(receiver);
});

test("devices get their own names, never that of the model on screen", () => {
  const { describeDevices } = identity({}, "OVR87");
  const devices = [
    face("OV75HE ARGB"),
    face("OV75HE ARGB"),
    face("VO61HE"),
    face("", { ...R_PRO, productId: 0x5005 }),
    face("Some Mouse", { vendorId: 0x1234 }),
    face("", { vendorId: 0x1234 }),
  ];
  // Six devices give five names, because the two equal ones merge. The nameless board is found by
  // its ids, and a device from another vendor keeps its own product name.
  expect(describeDevices(devices)).toBe("RI75 RO | VO61 HE | OV87R PRO | Some Mouse | Unknown device");
});

test("the firmware that decides the slots is found in the keyboard's device data", () => {
  const { state, connectedFirmwareAddressModel } = identity();
  expect(connectedFirmwareAddressModel()).toBe("");
  state.deviceData = {
    infos: new Map([
      [0, "VO61HE"],
      [4, " dt61usqmhmhearGB "],
    ]),
  };
  // Case and outer spaces are ignored only for the comparison. The text comes back as the keyboard
  // reported it.
  expect(connectedFirmwareAddressModel()).toBe(" dt61usqmhmhearGB ");
  // The protocol identity is looked at before the device data, so it wins when both name such a
  // firmware.
  state.firmwareProtocolIdentity = { bModel: "VO61USQMJDLHEARGB", version: "" };
  expect(connectedFirmwareAddressModel()).toBe("VO61USQMJDLHEARGB");
});
