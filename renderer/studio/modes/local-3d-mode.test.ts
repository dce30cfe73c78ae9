/*
 * Runs the host check and every switch of createLocal3dMode against a table of addresses and
 * compares the names of those that return true.
 */
import { expect, test } from "vitest";
import { createLocal3dMode, isLocalPreviewHost, type Local3dMode } from "./local-3d-mode";

// A parameter that is empty or 0 still counts as present, but ov_r_pro_preview must be exactly 1,
// so "yes" leaves it off.
test.each<[address: string, on: (keyof Local3dMode | "isLocalPreviewHost")[]]>([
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
  const modes = createLocal3dMode(() => new URL(address));
  const names = Object.keys(modes) as (keyof Local3dMode)[];
  const local = isLocalPreviewHost(new URL(address)) ? ["isLocalPreviewHost"] : [];
  expect([...local, ...names.filter((name) => modes[name]())]).toEqual(on);
});
