import { expect, onTestFinished } from "vitest";
import { timerClock } from "../../../../simulator/clock";
import type { PlugOptions } from "../../../../simulator/firmware";
import type { MouseController } from "../../../core/controllers";
import type { MouseSettings } from "../../../devices/mouse/mouse-settings";
import { skipWaiting } from "../../../devices/mouse/test/desk";
import { openTestBench } from "../../../studio/test/bench";
import { wireMouse } from "../../../studio/wiring/peripherals";
import { createTormakMouseController } from "..";

/** Options for mice that Studio can only read without the desktop app if their firmware allows it. */
const READABLE: Readonly<Partial<Record<string, PlugOptions>>> = { TORMAK_V2: { firmware: "readable" } };

/** Opens the workspace of a mouse that was just connected, and skips its waiting times. For page tests. */
export async function connectedMouse(modelKey: string, section: string, options?: PlugOptions) {
  skipWaiting();
  const savedProfiles: MouseSettings[] = [];
  const profiles = {
    saveActiveProfile: () =>
      savedProfiles.push(controller.profileDriver.snapshot()?.tormakMouse as MouseSettings) > 0,
  };
  let opened: MouseController | undefined;
  const parts = () => ({
    profiles,
    get mouse() {
      return opened;
    },
  });
  const studio = await openTestBench(parts, { clock: timerClock() });
  const { bench, dom, state } = studio;
  const workspace = dom.tormakMouseWorkspace;
  document.body.replaceChildren(workspace);
  workspace.hidden = false;
  const controller = createTormakMouseController(wireMouse(studio));
  opened = controller;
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
    /** The mouse's settings at each save of the profile. */
    savedProfiles,
    status: () => document.getElementById("tormakMouseActionStatus")?.textContent,
    /** Returns the newest entry of the log. */
    told: () => [state.log[0]?.message, state.log[0]?.detail].join(": "),
  };
}
