import { expect, test } from "vitest";
import { pause } from "../devices/hid/pause";
import { openTestBench } from "../studio/test/bench";

const MODEL = "VE75VIRADU";

test.each([
  ["itself", (toggle: HTMLElement) => toggle],
  ["its label", (toggle: HTMLElement) => toggle.closest("label")],
])(
  "a switch that the user turns off with a click on %s while a profile loads is off, whatever the profile has",
  async (_where, find) => {
    const { bench, state, dom, page } = await openTestBench();
    await bench.plug(MODEL);
    bench.choose(MODEL);
    expect(await page.connection.connectDevice(false, null, MODEL)).toBe(true);
    page.navigation.setTab("lighting");
    const { lightingPower: toggle } = dom;
    const isOn = () => state.lighting.power === 0;
    expect([toggle.checked, isOn()]).toEqual([true, true]);
    state.profileBusy = true;
    find(toggle)?.click();
    // The profile has the light off too.
    state.lighting = { ...state.lighting, power: 1 };
    page.lighting.renderLightingControls();
    state.profileBusy = false;
    await pause(200);
    expect([toggle.checked, isOn()]).toEqual([false, false]);
  },
);
