import { expect, onTestFinished, vi } from "vitest";
import { steadyClock } from "../../../../simulator/clock";
import type { PlugOptions } from "../../../../simulator/firmware";
import { openTestBench } from "../../../studio/test/bench";
import { wireHeadset } from "../../../studio/wiring/peripherals";
import { createOvCordaController } from "..";
import type { TestWindows } from "./windows";

interface HeadsetOptions {
  /** The computer with Windows. Without one, the page runs in a browser. */
  windows?: TestWindows;
  /** The dongle to connect. */
  dongle?: boolean | PlugOptions;
  /** A replacement for the live 3D view. */
  loadViewer?: ReturnType<typeof wireHeadset>["loadViewer"];
}

/** Opens the headset's workspace at one of its sections, with everything read. For page tests. */
export async function openHeadset(section: string, { windows, dongle, loadViewer }: HeadsetOptions = {}) {
  if (windows) vi.stubGlobal("ovDesktop", windows.bridge);
  onTestFinished(() => {
    vi.unstubAllGlobals();
  });
  const saveActiveProfile = vi.fn(() => true);
  const studio = await openTestBench(() => ({}), { clock: steadyClock() });
  const { bench, dom, state } = studio;
  document.body.replaceChildren(dom.ovCordaWorkspace);
  dom.ovCordaWorkspace.hidden = false;
  const wiring = wireHeadset(studio);
  const profiles = { busy: false };
  const ports = { ...wiring.ports, saveActiveProfile, profileBusy: () => profiles.busy };
  const controller = createOvCordaController({ ...wiring, ports, ...(loadViewer && { loadViewer }) });
  const { profileDriver: driver } = controller;
  const settled = async () => driver.settled?.();
  let headset = null;
  if (dongle) {
    headset = await bench.plug("OVCORDA", dongle === true ? {} : dongle);
    bench.choose("OVCORDA");
    expect(await controller.connect(), state.log[0]?.detail).toBe(true);
  }
  controller.setSection(section);
  await settled();
  return {
    ...studio,
    controller,
    driver,
    headset,
    settled,
    profiles,
    saveActiveProfile,
    status: () => dom.ovCordaActionStatus.textContent,
    /** Moves a slider as the user's pointer or keys do. `release` ends the drag. */
    move(slider: HTMLInputElement, level: number, release = true) {
      slider.value = String(level);
      slider.dispatchEvent(new Event("input", { bubbles: true }));
      if (release) slider.dispatchEvent(new Event("change", { bubbles: true }));
    },
  };
}
