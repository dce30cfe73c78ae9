/*
 * Runs the view switching on a test page with a viewer that only records its calls. The tests
 * follow 3D from the first load through selection, tab changes and loss of the viewer, then cover
 * a failed load and a page without a loader. openWorkspace prepares the layout but doesn't connect
 * a keyboard, so each test decides with connect when loading may start.
 */
import { expect, test, vi } from "vitest";
import type { KeyboardViewerOptions } from "../../core/state/view";
import rawLayout from "../../public/data/layouts/VE75VIRADU.json";
import { OV75_RILO_LAYOUT } from "../../registry";
import { openTestPage } from "../../studio/test/page";
import { normalizeLayout } from "../keys/layout";
import type { LoadViewerModule } from "./viewer";

/** Remembers the last arguments of each call, by the function's name. */
class Viewer {
  static created: Viewer[] = [];
  readonly lastCalls: Record<string, unknown[]> = {};

  constructor(readonly options: KeyboardViewerOptions) {
    // Keeps the plain object, while the page gets the proxy. Calls through the proxy still land in
    // this object's lastCalls.
    Viewer.created.push(this);
    // biome-ignore lint/correctness/noConstructorReturn: replaces all functions of a viewer at once.
    return new Proxy(this, {
      // Anything with a "then" function counts as a promise.
      get: (viewer, name: string) =>
        name in viewer || name === "then"
          ? viewer[name as keyof Viewer]
          : (...values: unknown[]) => {
              viewer.lastCalls[name] = values;
            },
    });
  }
}

const loadViewer = vi.fn(async () => ({ OV75RiloViewer: Viewer })) as unknown as LoadViewerModule;

function openWorkspace(load: LoadViewerModule | null) {
  // The list is static, so viewers of an earlier test would otherwise be counted.
  Viewer.created = [];
  const studio = openTestPage({}, load);
  const { state, page } = studio;
  state.layout = normalizeLayout(rawLayout, OV75_RILO_LAYOUT);
  page.heWorkspace.renderKeyboard();
  const segment = (view: string) =>
    document.querySelector<HTMLButtonElement>(`#heToolbarLeft [data-keyboard-view="${view}"]`);
  return {
    ...studio,
    connect() {
      state.connected = true;
      page.heWorkspace.renderKeyboard();
    },
    shown: () => (studio.dom.keyboardRilo3d.hidden ? "2d" : "3d"),
    pressed: () => ["2d", "3d"].filter((view) => segment(view)?.ariaPressed === "true"),
    offers3d: () => segment("3d")?.disabled === false,
  };
}

test("3D is loaded once, when there is a keyboard to show, and follows the page", async () => {
  const { state, page, shown, pressed, connect } = openWorkspace(loadViewer);
  // The choice is kept, although there is nothing to show yet.
  expect([shown(), pressed()]).toEqual(["2d", ["3d"]]);
  expect(loadViewer).not.toHaveBeenCalled();
  connect();
  // startViewer returns early while its load promise is set, so rendering again during the load
  // creates no second viewer.
  page.heWorkspace.renderKeyboard();
  await vi.waitFor(() => expect(Viewer.created[0]?.lastCalls.setVisible).toEqual([true]));
  expect([shown(), Viewer.created.length]).toEqual(["3d", 1]);

  const [viewer] = Viewer.created;
  viewer?.options.onSelectKey(46, new MouseEvent("click"));
  expect(viewer?.lastCalls.setSelected).toEqual([new Set([46])]);
  // The typing tab hides the viewer but keeps it, so going back to the trigger tab needs no new
  // one.
  page.navigation.setTab("typing");
  expect([shown(), viewer?.lastCalls.setVisible]).toEqual(["2d", [false]]);
  page.navigation.setTab("trigger");
  expect([shown(), Viewer.created.length]).toEqual(["3d", 1]);

  // handleUnavailable syncs the view in a microtask, so 2D appears only after this call returns.
  viewer?.options.onUnavailable();
  await vi.waitFor(() => expect(shown()).toBe("2d"));
  // The model still has a 3D view, so the choice is stored, but riloViewerUnavailable keeps 2D on
  // screen and marked as pressed.
  page.view.setKeyboardView("3d");
  expect([shown(), pressed(), state.keyboardView]).toEqual(["2d", ["2d"], "3d"]);
});

test("if the viewer can't be loaded, that is shown, and it isn't tried again", async () => {
  const load = vi.fn(async () => {
    throw new Error("offline");
  });
  const { dom, page, connect } = openWorkspace(load);
  connect();
  await vi.waitFor(() => expect(dom.keyboardRilo3d.textContent).toContain("3D view failed to load"));
  page.view.setKeyboardView("2d");
  // Choosing 3D syncs the view again, which would start another load if the failure weren't
  // remembered.
  page.view.setKeyboardView("3d");
  expect(load).toHaveBeenCalledOnce();
});

test("without a viewer, the keyboard is always shown in 2D", () => {
  const { connect, shown, pressed, offers3d } = openWorkspace(null);
  connect();
  expect([shown(), pressed(), offers3d()]).toEqual(["2d", ["2d"], false]);
});
