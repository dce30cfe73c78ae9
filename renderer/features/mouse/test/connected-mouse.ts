import { expect, onTestFinished } from "vitest";
import { timerClock } from "../../../../simulator/clock";
import type { PlugOptions } from "../../../../simulator/firmware";
import type { MouseSettings } from "../../../devices/mouse/mouse-settings";
import { skipWaiting } from "../../../devices/mouse/test/desk";
import { openTestBench } from "../../../studio/test/bench";
import { wireMouse } from "../../../studio/wiring/peripherals";
import { createTormakMouseController } from "..";

/** Without the desktop app, the studio can read only some. */
const READABLE: Readonly<Partial<Record<string, PlugOptions>>> = { TORMAK_V2: { firmware: "readable" } };

/** For page tests: a mouse that was just connected, and its workspace. What the mouse waits for takes no time. */
export async function connectedMouse(modelKey: string, section: string, options?: PlugOptions) {
  skipWaiting();
  const savedProfiles: MouseSettings[] = [];
  const profiles = {
    saveActiveProfile: () =>
      savedProfiles.push(controller.profileDriver.snapshot()?.tormakMouse as MouseSettings) > 0,
  };
  const studio = await openTestBench(() => ({ profiles }), { clock: timerClock() });
  const { bench, dom, state } = studio;
  const workspace = dom.tormakMouseWorkspace;
  document.body.replaceChildren(workspace);
  workspace.hidden = false;
  const controller = createTormakMouseController(wireMouse(studio));
  const mouse = await bench.plug(modelKey, { ...READABLE[modelKey], ...options });
  onTestFinished(() => expect(mouse.violations()).toEqual([]));
  await controller.selectModel(modelKey);
  bench.choose(modelKey);
  expect(await controller.connect(), state.log[0]?.detail).toBe(true);
  controller.setSection(section);
  studio.page.selects.enhanceAll(workspace);
  return {
    ...studio,
    controller,
    workspace,
    mouse,
    /** Of each save, while the mouse's profiles are in use. */
    savedProfiles,
    status: () => document.getElementById("tormakMouseActionStatus")?.textContent,
    /** The newest entry of the log. */
    told: () => [state.log[0]?.message, state.log[0]?.detail].join(": "),
  };
}
