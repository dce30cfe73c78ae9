/*
 * Holds the reference card of one keyboard layout, with its Fn shortcuts, indicator letters and
 * battery colors, and hands it out by model. The data is a constant built once when the module
 * loads, and the lookup at the end is the only way to reach it from outside.
 */
import { ADDRESSES } from "../../addresses";
import { OVR100_LAYOUT } from "../../registry/usb-identities";
import { fnShortcuts, guideKey, type PhysicalGuide } from "../physical-guide";

/**
 * Shortcut rows are key, label and an optional note. The power group mixes Fn combinations with an
 * entry of a different form, so it takes only the items from `fnShortcuts`; the empty title passed
 * there is dropped in favor of the group's own.
 */
const OVR100_PHYSICAL_GUIDE: PhysicalGuide = {
  sourceUrl: ADDRESSES.rSeriesManual,
  groups: [
    fnShortcuts("Connection & system", [
      ["Q", "2.4 GHz wireless mode"],
      ["E", "Bluetooth channel 1"],
      ["R", "Bluetooth channel 2"],
      ["T", "Bluetooth channel 3"],
      ["Y", "Wired mode"],
      ["W", "Swap WASD and arrow keys"],
      ["Win", "Lock or unlock the Windows key"],
      [",", "Windows mode"],
      [".", "Mac mode"],
      ["Esc", "Factory reset", "Hold for 5 seconds"],
    ]),
    fnShortcuts("RGB lighting", [
      ["\\", "Next RGB effect"],
      ["Tab", "Next solid color"],
      ["↓", "Increase brightness"],
      ["↑", "Decrease brightness"],
      ["→", "Increase effect speed"],
      ["←", "Decrease effect speed"],
      ["Pause", "Turn RGB lighting on or off"],
      ["L-Alt", "Cycle status-light color", "Red, green, then blue"],
      [
        "L-Shift",
        "Enter or finish per-key DIY mode",
        "Left Shift flashes white while editing; press a key to change its color",
      ],
    ]),
    {
      title: "Power & battery",
      items: [
        ...fnShortcuts("", [
          ["Space", "Cycle auto-sleep time", "5 min, 10 min, 30 min, never, then 50 sec"],
          ["L", "Turn off the low-battery or charging indicator"],
        ]).items,
        {
          keys: ["Hold Fn"],
          label: "Show battery level on the number row",
          note: "6 = 20%, 7 = 40%, 8 = 60%, 9 = 80%, 0 = 100%",
        },
      ],
    },
  ],
  indicators: [
    { name: "N", meaning: "Number Pad" },
    { name: "C", meaning: "Caps Lock" },
    { name: "S", meaning: "Scroll Lock" },
    { name: "M", meaning: "Mac mode" },
  ],
  batteryIndicators: [
    { color: "red", meaning: "Low battery — flashes rapidly" },
    { color: "blue", meaning: "Charging — blinks slowly" },
    { color: "green", meaning: "Fully charged — stays on" },
  ],
};

/** Returns the guide of the 100-size board, or null for any other model. */
export function rSeriesPhysicalGuide(model: string | null | undefined): PhysicalGuide | null {
  // Both sides must be in the form that `guideKey` produces. Each match returns the same object,
  // so a caller that modified it would change the guide for everyone else.
  return guideKey(model) === OVR100_LAYOUT ? OVR100_PHYSICAL_GUIDE : null;
}
