import type { PlugOptions } from "../../../simulator/firmware";
import type { DeviceHandle } from "../../../simulator/handle";
import type { Deed } from "./deeds";
import { Impossible } from "./hands";

/** A firmware for which the studio has an update. */
const OLD = "3.21.08";
const UPDATES = "random-use:updates:";
const SECTION = "#deviceRailNav [aria-label^=Performance]";
const PAUSED = "#cleanupModeToggle:is([aria-pressed=true], [aria-busy=true])";
/** The main button of the update's dialog. */
const NEXT = "#firmwareUpdatePrimaryButton:enabled";
const LONGEST_MS = 300_000;

/** Keyboards with the USB identity of another model. Only the keyboard itself knows which it is. */
const TWINS: Readonly<Record<string, string>> = { DT61USQMHMHEPLRGB: "DT61USQMHMHEARGB" };

const updatesOf = (model: string) => Number(localStorage.getItem(UPDATES + model));

/**
 * Returns the options to plug in the keyboard that was updated last. With others, it would be another one: a keyboard
 * keeps its update, so the next update needs one with a different old firmware.
 */
export const optionsAfterUpdate = (model: string): PlugOptions =>
  updatesOf(model) === 0 ? {} : { firmware: `3.21.${10 + updatesOf(model)}` };

/**
 * Updates the firmware of a keyboard with factory settings. Some users plug in another keyboard meanwhile, and restart
 * that one by mistake.
 */
export const UPDATE_FIRMWARE: Deed = {
  weight: 1,
  interrupts: true,
  choices: { which: [0, 1, 1] },
  async act({ look, hands, clock }, { which }) {
    const { tap, seen, until } = hands;
    const { model, plugged } = look();
    if (!model || seen(SECTION).length === 0 || plugged.length !== 1)
      throw new Impossible("there isn't just one Hall-effect keyboard");
    const plug = async (modelKey: string) => {
      const plugged = simulator.plug(modelKey, {
        granted: true,
        firmware: OLD,
        ...optionsAfterUpdate(modelKey),
      });
      await clock.pass(1);
      return plugged;
    };
    simulator.devices()[0]?.unplug();
    localStorage.setItem(UPDATES + model, String(updatesOf(model) + 1));
    const keyboard = await plug(model);
    // Users can't leave the key map until Clean up mode has restored the keyboard's keys.
    const isPaused = () => document.querySelector(PAUSED) !== null;
    await until(() => look().model === model && seen(SECTION).length > 0 && !isPaused(), 20_000);
    tap(SECTION);
    await until(() => seen("#firmwareUpdateButton:enabled").length > 0, 20_000).catch(() => {
      throw new Error("The keyboard has old firmware, but its update isn't offered.");
    });
    tap("#firmwareUpdateButton");

    const twin = which ? TWINS[model] : undefined;
    let other: DeviceHandle | undefined;
    let own = "";
    // The page notes on the console that it has refused the other keyboard. That is no fault.
    const { error } = console;
    console.error = console.warn;
    try {
      for (let pressed = ""; pressed !== "Done"; await clock.pass(1000)) {
        await until(() => seen(NEXT).length > 0, LONGEST_MS);
        if (other && JSON.stringify(other.memory()) !== own)
          throw new Error("The update has changed another keyboard's settings.");
        pressed = seen(NEXT)[0]?.textContent?.trim() ?? "";
        if (pressed === "Choose unknown device") {
          if (twin && !own) {
            other = await plug(twin);
            own = JSON.stringify(other.memory());
            // The update goes on by itself if the browser already knows the keyboard in update mode.
            await until(() => seen(NEXT, "Restart").length > 0, 20_000).catch(() => {});
            continue;
          }
          other?.unplug();
          other = undefined;
          simulator.choose(keyboard);
        }
        tap(NEXT);
      }
    } finally {
      console.error = error;
      other?.unplug();
    }
    return { profile: look().profile?.id ?? "", reset: keyboard.id };
  },
};
