/*
 * Checks the battery display by joining its text, name, fill and marks into one string per case.
 * The rows cover the cable, the low limit, rounding, charging, clamping and an unknown level.
 */
import { expect, test } from "vitest";
import { batteryView } from "./battery";

test.each([
  ["on the cable", true, 12, true, "USB · Mouse connected over USB · 1 · wired"],
  ["low", false, 20, false, "20% · Mouse battery 20 percent · 0.2 · low"],
  ["not low any more", false, 20.6, false, "21% · Mouse battery 21 percent · 0.21 · "],
  ["charging", false, 8, true, "8% · Mouse battery 8 percent, charging · 0.08 · low charging"],
  ["beyond its scale", false, 130, null, "100% · Mouse battery 100 percent · 1 · "],
  ["unknown", false, null, false, "— · Mouse battery unavailable · 0 · "],
])("%s", (_name, wired, level, charging, shown) => {
  const view = batteryView({
    battery: { level, charging, voltage: null },
    identity: { cid: 0, mid: 0, type: 0, wired, maxReportRate: 1000 },
  });
  // Marks that aren't set are dropped, so a row without any ends right after the last separator.
  const marks = [view.isWired && "wired", view.isLow && "low", view.isCharging && "charging"].filter(Boolean);
  expect([view.text, view.name, view.fill, marks.join(" ")].join(" · ")).toBe(shown);
});
