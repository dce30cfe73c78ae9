/*
 * Holds the printed shortcuts of one keyboard model as data and returns them for a matching model
 * name. Each row gives the key to hold with Fn and what it does, and the factory reset row adds a
 * warning. The lookup accepts two layout names, since the board has two firmwares, and both get
 * the same guide.
 */
import { ADDRESSES } from "../../addresses";
import { VO61_PRO_FACTORY_LAYOUT, VO61_PRO_LAYOUT } from "../../registry/usb-identities";
import { fnShortcuts, guideKey, type PhysicalGuide } from "../physical-guide";

/**
 * One object serves every call, so callers must not change it. The empty lists mean that the guide
 * describes no indicators.
 */
const VO61_PRO_GUIDE: PhysicalGuide = {
  sourceUrl: ADDRESSES.proManual,
  groups: [
    fnShortcuts("Connection & system", [
      ["Q", "Bluetooth channel 1"],
      ["W", "Bluetooth channel 2"],
      ["E", "Bluetooth channel 3"],
      ["R", "2.4 GHz wireless mode"],
      ["A", "Windows layout"],
      ["S", "macOS layout"],
      ["Win", "Lock or unlock the Windows key"],
      ["R-Shift", "Show battery status"],
      ["Backspace", "Factory reset", "Use only when you want to erase the on-board configuration"],
    ]),
    fnShortcuts("Keyboard RGB", [
      ["Space", "Turn keyboard RGB on or off"],
      ["[", "Decrease effect speed"],
      ["]", "Increase effect speed"],
      [";", "Decrease hue"],
      ["'", "Increase hue"],
      ["C", "Decrease saturation"],
      ["V", "Increase saturation"],
      [",", "Decrease brightness"],
      [".", "Increase brightness"],
    ]),
    fnShortcuts("Edge Light", [
      ["Z", "Next Edge Light effect"],
      ["X", "Change Edge Light hue"],
    ]),
  ],
  indicators: [],
  batteryIndicators: [],
};

/** Returns the guide for both firmwares of the 61-size PRO board, or null for any other model. */
export function vo61PhysicalGuide(model: string | null | undefined): PhysicalGuide | null {
  // The model goes through guideKey before it is compared, so the two layout constants have to be
  // in the form that guideKey returns.
  return [VO61_PRO_LAYOUT, VO61_PRO_FACTORY_LAYOUT].includes(guideKey(model)) ? VO61_PRO_GUIDE : null;
}
