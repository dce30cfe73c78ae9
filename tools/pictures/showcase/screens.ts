import type { Locator } from "playwright";
import type { FeaturePicture } from "../../../renderer/markup/feature-cards";
import { composeProfiles } from "./compositions";
import { KEYBOARD, type Studio } from "./studio";

/** The part of the page that a picture shows, by its left and bottom edges. */
export interface Frame {
  readonly left: number;
  readonly bottom: number;
}

export interface Screen {
  readonly zoom: number;
  /** Brings the studio into the state for the picture. */
  show(studio: Studio): Promise<Frame>;
}

/** Distance of a card's text from its edge. */
const CARD_PADDING = 32;

export const SCREENS: Readonly<Record<FeaturePicture, Screen>> = {
  "live-depth": {
    zoom: 2,
    async show(studio) {
      await darken(studio);
      await studio.choose("Rapid Trigger");
      await tune(studio, ["W", "A", "S", "D"], 8, 2);
      await tune(studio, ["Q", "E", "R", "F"], 12, 4);
      await tune(studio, ["L-Shift"], 10, 3);
      await studio.deselect();
      await studio.page.evaluate(() => {
        const [keyboard] = simulator.devices();
        const depths = { KeyW: 2.6, KeyD: 1.2, KeyS: 0.4, ShiftLeft: 0.8 };
        for (const [code, depth] of Object.entries(depths)) keyboard?.press(code, depth);
      });
      await studio.page.locator(".keycap.is-depth-active").nth(3).waitFor();
      return letterRows(studio);
    },
  },

  "per-key-lighting": {
    zoom: 2,
    async show(studio) {
      await darken(studio);
      const colors = {
        "#ffe66d": ["1!", "2@", "3#", "4$", "5%"],
        "#f5f1eb": ["T", "Y", "U", "I", "O", "P", "G", "H", "J", "K", "L", ";:"],
        "#4aa3ff": ["Z", "X", "C", "V", "B", "N", "M", ",<", ".>"],
        "#a4ffcb": ["Q", "E", "R", "F"],
        "#7c3cff": ["Tab", "Caps", "L-Shift"],
        "#ff5a1f": ["W", "A", "S", "D"],
      };
      for (const [color, keys] of Object.entries(colors)) {
        await studio.select(...keys);
        await studio.choose(`Use ${color}`);
        await studio.choose("Apply keys");
      }
      await studio.deselect();
      return letterRows(studio);
    },
  },

  gamepad: {
    zoom: 2,
    async show(studio) {
      const { page } = studio;
      await darken(studio);
      await studio.choose("Gamepad");
      await page.getByText("Controller mode", { exact: true }).first().click();
      await page.getByRole("radio", { name: "Xbox" }).click();
      const approve = page.getByRole("button", { name: "Approve USB device" });
      await approve.waitFor();
      await page.evaluate((model) => simulator.choose(model), KEYBOARD);
      await approve.click();
      const done = page.getByRole("heading", { name: "Xbox preset installed" });
      await done.waitFor();
      await done.waitFor({ state: "hidden" });
      return letterRows(studio);
    },
  },

  "typing-test": {
    zoom: 1.35,
    async show(studio) {
      const { page } = studio;
      // Low enough that the text fills its surface.
      await page.setViewportSize({ width: 1440, height: 620 });
      await studio.choose("Typing test");
      const text = "steady reach, trigger press foam release travel; layer quiet spring magnet sensor clean";
      await page.getByLabel("Custom text").fill(`${text}, keycap rapid legend`);
      await studio.choose("custom");
      // Two errors while a key is pressed.
      await page.keyboard.type("steady reacg, trigger press foam relesse travel; ");
      await page.evaluate(() => simulator.devices()[0]?.press("KeyL", 2.6));
      return wholeSurface(studio, ".typing-surface");
    },
  },

  profiles: {
    zoom: 1.75,
    async show(studio) {
      await composeProfiles(studio);
      return wholeSurface(studio, "#profileSelectMenu");
    },
  },

  "cleanup-mode": {
    zoom: 2,
    async show(studio) {
      await darken(studio);
      await studio.page.locator("#cleanupModeToggle").click();
      await studio.page.locator("#cleanupModeToggle[aria-pressed=true]").waitFor();
      // The corner with the switch below it.
      const { x, y, width, height } = await boxOf(studio.board);
      return { left: x + width - 556, bottom: y + height + 36 };
    },
  },

  keymap: {
    zoom: 2,
    async show(studio) {
      const { page } = studio;
      await darken(studio);
      await studio.choose("Key mapping");
      await studio.select("Tab");
      await page.locator('[data-remap-layer="fn"]').click();
      const actions = {
        Q: "Home",
        E: "End",
        R: "PgUp",
        Caps: "L-Ctrl",
        A: "Left",
        S: "Down",
        D: "Right",
        F: "PgDn",
        W: "Up",
      };
      for (const [key, action] of Object.entries(actions)) {
        await studio.deselect();
        await studio.key(key).click();
        await page.keyboard.type(action);
        await page.keyboard.press("Enter");
        await page.keyboard.press("Enter");
      }
      return letterRows(studio);
    },
  },
};

/** Turns the lights off. A new keyboard shows all colors, which would distract from the picture's subject. */
async function darken(studio: Studio): Promise<void> {
  await studio.choose("Lighting");
  await studio.choose("Select All");
  await studio.choose("Clear");
  await studio.deselect();
}

/** Sets triggers. Both distances are in tenths of a millimeter. */
async function tune(studio: Studio, keys: string[], actuation: number, rapid: number): Promise<void> {
  await studio.select(...keys);
  await studio.page.locator("#triggerTravel").fill(String(actuation));
  await studio.page.locator("#triggerReset").fill(String(rapid));
  await studio.page.locator("#applyTriggerButton").click();
}

/** Returns the frame from Q down to the row of Z, with the lower part of the number row. */
async function letterRows({ board }: Studio): Promise<Frame> {
  const { x, y } = await boxOf(board);
  return { left: x + 56, bottom: y + 319.5 };
}

/**
 * Returns the frame of an element with an outline. Its left edge is aligned with the card's text, and it is visible
 * down to its lower edge.
 */
async function wholeSurface({ page, zoom }: Studio, selector: string): Promise<Frame> {
  const { x, y, height } = await boxOf(page.locator(selector));
  return { left: x - CARD_PADDING / zoom, bottom: y + height + 4 };
}

async function boxOf(element: Locator) {
  const box = await element.boundingBox();
  if (!box) throw new Error(`${element} is not on screen.`);
  return box;
}
