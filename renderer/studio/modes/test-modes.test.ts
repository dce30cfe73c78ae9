/*
 * Builds the switches from each address in the table and expects exactly the named ones, and the
 * host check where listed, to return true.
 */
import { expect, test } from "vitest";
import { createTestModes, isLocalPreviewHost, type TestModes } from "./test-modes";

// The host must match as a whole: localhost.studio.test only begins like a local name, so its row
// expects nothing.
test.each<[address: string, on: (keyof TestModes | "isLocalPreviewHost")[]]>([
  ["https://studio.test/?ovhe_3d_test&ov_corda_test&ov_mouse_test&ov_r_pro_preview=1", []],
  ["https://localhost.studio.test/?ovhe_3d_test", []],
  [
    "file:///index.html?ovhe_3d_test=&ov_r_pro_preview=1",
    ["isLocalPreviewHost", "hasLocalRilo3dTestUnlock", "rProPreviewEnabled"],
  ],
  [
    "http://[::1]:4173/?ov_corda_test=0&ov_r_pro_preview=yes",
    ["isLocalPreviewHost", "hasLocalOvCordaTestUnlock"],
  ],
  ["http://127.0.0.1/?ov_mouse_test=1", ["isLocalPreviewHost", "hasLocalTormakMouseTestUnlock"]],
])("%s", (address, on) => {
  const modes = createTestModes(() => new URL(address));
  const names = Object.keys(modes) as (keyof TestModes)[];
  const local = isLocalPreviewHost(new URL(address)) ? ["isLocalPreviewHost"] : [];
  // toEqual also compares the order, so a row lists the host check first.
  expect([...local, ...names.filter((name) => modes[name]())]).toEqual(on);
});
