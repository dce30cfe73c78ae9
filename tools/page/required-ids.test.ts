/*
 * Assembles the real page once and checks it against the element table, then checks that the
 * pictures and models it names exist on disk. The last tests damage a copy of the page to prove
 * that faults are noticed.
 */
import { existsSync, readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { expect, test } from "vitest";
import { OV_CORDA_MODELS } from "../../renderer/devices/headset/model";
import { MOUSE_PRODUCTS } from "../../renderer/features/mouse/products";
import { MODEL_CONFIGS } from "../../renderer/keyboard-3d/models/model-configs";
import { assemblePage } from "./assemble";
import { elementFaults } from "./required-ids";

const renderer = fileURLToPath(new URL("../../renderer/", import.meta.url));
const page = assemblePage(readFileSync(`${renderer}index.html`, "utf8"), `${renderer}markup`);

test("the page has every element that the studio expects", () => {
  expect(elementFaults(page)).toEqual([]);
});

test.each([
  ["picture on the page", page],
  ["file of a 3D model", JSON.stringify([MODEL_CONFIGS, MOUSE_PRODUCTS, OV_CORDA_MODELS])],
])("every %s exists", (_kind, text) => {
  // Captures the path without a leading dot or a query: "./assets/a.webp?v=1" gives
  // "/assets/a.webp".
  const files = [...text.matchAll(/"\.?(\/[^"\s?]+\.(?:webp|svg|png|glb))/g)].map(([, path]) => path);
  // Without this, a pattern that matches nothing would let the next check pass on an empty list.
  expect(files.length).toBeGreaterThan(0);
  expect(files.filter((path) => !existsSync(`${renderer}public${path}`))).toEqual([]);
});

test.each([
  [/ id="deviceHub"/, "", "#deviceHub is missing."],
  [/<select(?=[^>]* id="socdKey1")/, "<div", "#socdKey1 is a <div>, but must be a <select>."],
  [/<body/, '<body id="connectButton"', "#connectButton is in the page, but must not be."],
  [/class="inspector"/, "", ".inspector is missing."],
  [/ data-mouse-panel/g, " data-other", "[data-mouse-panel] is missing."],
])("a page changed at %s is refused", (part, replacement, fault) => {
  // If a pattern no longer matches the page, nothing changes, no fault is found and the test
  // fails.
  expect(elementFaults(page.replace(part, replacement))).toEqual([fault]);
});
