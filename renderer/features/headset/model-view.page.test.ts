/*
 * Tests how the page and the 3D model work together, with a viewer that records what it is told.
 * `TestViewer` writes into the shared `view`, and the options kept there let a test act as the
 * model, for example by reporting a click. `openModel` shows the headset and waits until the
 * viewer has loaded. The tests then compare the recorded state with the guide's card, the view
 * buttons, the finish menu and the saved profile.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { HeadsetViewerOptions } from "../../device-3d/headset-viewer";
import "../../styles.css";
import "../../styles-device-pages.css";
import { openHeadset } from "./test/open-headset";

/** The options and state passed to the 3D view, which draws nothing here. */
const view = { options: {} as HeadsetViewerOptions, state: {} as Record<string, unknown> };

class TestViewer {
  constructor(options: HeadsetViewerOptions) {
    view.options = options;
  }
  setView(id: string) {
    view.state.view = id;
    // Once there is a viewer, the page updates its buttons and `state.view` only through this
    // callback, so a viewer has to report the view back.
    view.options.onViewChange?.(id);
    return true;
  }
  highlightControl(control: string | null) {
    view.state.lit = control;
  }
  resize() {}
  controlClientPoint() {
    // A test sets the place of the control. With null, the guide stays at the point it has.
    return view.state.place ?? null;
  }
  setSkin(skin: string) {
    view.state.skin = skin;
  }
  setSuspended(suspended: boolean) {
    view.state.suspended = suspended;
  }
  setVisible(visible: boolean) {
    view.state.visible = visible;
  }
}
const loadViewer = async () => ({ OvCordaViewer: TestViewer }) as never;

beforeEach(() => {
  view.state = {};
});

async function openModel(options = {}) {
  const headset = await openHeadset("microphone", { loadViewer, ...options });
  const { controller, dom } = headset;
  controller.setVisible(true);
  // The viewer loads asynchronously. Its visibility is the last thing the page sets, so by then it
  // also has its view, highlight and finish.
  await expect.poll(() => view.state.visible).toBe(true);
  const stage = dom.ovCordaViewer.getBoundingClientRect();
  return {
    ...headset,
    card: dom.ovCordaControlGuide,
    tryOut: dom.ovCordaControlGuideAction,
    /** Clicks a control at a point of the stage. */
    clickControl: (control: string, x = 100, y = 200) =>
      view.options.onControlActivate?.(control, { x: stage.left + x, y: stage.top + y }),
    shownPanel: () =>
      document.querySelector<HTMLElement>("[data-corda-panel].is-visible")?.dataset.cordaPanel,
  };
}

test("programs that drive a local test page reach the model itself", async () => {
  const { controller } = await openModel();
  expect(controller).toHaveProperty("viewer", expect.any(TestViewer));
});

test("clicking a control opens its guide next to it, its section, and a button to try it", async () => {
  const { card, tryOut, status, clickControl, shownPanel } = await openModel();
  clickControl("volume");
  expect(card.textContent).toContain("Volume wheel");
  expect(status()).toBe("Volume wheel · Slide up — raise volume · Slide down — lower volume");
  // The click was 100 pixels from the stage's left edge, and the gap of 16 makes 116.
  expect([shownPanel(), card.style.left, view.state.lit]).toEqual(["sound", "116px", "volume"]);
  // Browsers play no sound before the user clicks.
  vi.stubGlobal("AudioContext", undefined);
  // The message comes from the test tone, which shows that the guide's button reached it.
  tryOut.click();
  expect(status()).toBe("This browser does not expose Web Audio output testing");

  // This guide has no action, so the button of the previous one must disappear.
  clickControl("power");
  expect([card.hidden, card.querySelectorAll("li").length, tryOut.hidden]).toEqual([false, 3, true]);
  // There is no guide for "cable", so the open one stays as it is.
  clickControl("cable");
  expect(card.textContent).toContain("Power button");
});

test("the side that plays a test tone lights up, and only for that time", async () => {
  const { dom } = await openModel();
  const context = new AudioContext();
  onTestFinished(() => context.close());
  // A regular function, because an arrow function can't be called with `new`. The object it
  // returns takes the place of the new one.
  vi.stubGlobal("AudioContext", function SilentContext() {
    return Object.assign(context, { resume: async () => {}, close: async () => {} });
  });
  const tones: OscillatorNode[] = [];
  // The tone doesn't really start, so it ends exactly when the test sends "ended".
  vi.spyOn(OscillatorNode.prototype, "start").mockImplementation(function start(this: OscillatorNode) {
    tones.push(this);
  });
  vi.spyOn(OscillatorNode.prototype, "stop").mockImplementation(() => {});
  for (const side of ["left", "right"]) {
    dom.ovCordaWorkspace.querySelector<HTMLElement>(`[data-corda-channel="${side}"]`)?.click();
    await expect.poll(() => view.state.lit).toBe(side);
    tones.at(-1)?.dispatchEvent(new Event("ended"));
    expect(view.state.lit).toBe(null);
  }
});

test("a guide follows its control when the stage changes its size", async () => {
  const { card, dom, clickControl } = await openModel();
  clickControl("volume");
  // Set before the resize that makes the guide ask for it. The control is now 40 pixels from the
  // stage's left edge, and 40 + 16 = 56.
  view.state.place = { x: dom.ovCordaViewer.getBoundingClientRect().left + 40, y: 200 };
  dom.ovCordaWorkspace.style.width = "1000px";
  await expect.poll(() => card.style.left).toBe("56px");
});

test("a guide closes with its button, and when another view or section is chosen", async () => {
  const { card, dom, controller, clickControl } = await openModel();
  const [, controlsView] = dom.ovCordaViewButtons;
  for (const leave of [
    () => dom.ovCordaControlGuideClose.click(),
    () => controlsView?.click(),
    () => controller.setSection("equalizer"),
  ]) {
    clickControl("mic-switch");
    expect(card.hidden).toBe(false);
    leave();
    expect([card.hidden, view.state.lit]).toEqual([true, null]);
  }
  // Of the three ways to leave, only the second chose a view, and the third didn't undo it.
  expect([view.state.view, controlsView?.ariaPressed]).toEqual(["controls", "true"]);
  clickControl("mic-switch");
  // The focused button disappears with the card. The focus must go to the button of the current
  // view, which is "controls" since the loop above.
  dom.ovCordaControlGuideClose.focus();
  dom.ovCordaControlGuideClose.click();
  expect(document.activeElement).toBe(controlsView);
});

test("a chosen finish is shown on the model and saved in the profile", async () => {
  const { dom, controller, saveActiveProfile } = await openModel({ dongle: true });
  dom.ovCordaSkinSelectButton.click();
  // A finish that comes with a profile must neither close the menu that the user has opened nor
  // save anything.
  controller.setSkin("black"); // the headset gets its profile
  expect(dom.ovCordaSkinSelectButton.ariaExpanded).toBe("true");
  dom.ovCordaSkinSelectMenu.querySelector<HTMLElement>("[data-corda-skin=white]")?.click();
  expect([view.state.skin, dom.ovCordaSkinSelectLabel.textContent]).toEqual(["white", "White"]);
  expect(saveActiveProfile).toHaveBeenCalledOnce();
  expect(dom.ovCordaSkinSelectButton.ariaExpanded).toBe("false");
  expect(controller.matchesCard("OVCORDA", "black")).toBe(false);

  // An unknown finish falls back to black. The count of one save below shows that `setSkin` itself
  // doesn't save.
  controller.setSkin("pink");
  expect([view.state.skin, controller.skin()]).toEqual(["black", "black"]);
  expect(saveActiveProfile).toHaveBeenCalledOnce();
});
