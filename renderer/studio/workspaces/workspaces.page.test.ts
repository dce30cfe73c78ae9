/*
 * Checks what happens when a device's page is opened: whose profile is saved and loaded, which
 * device gets connected, which finish wins, and what stays unchanged when opening is refused or
 * fails. openWith builds a test page with fake controllers, into which a test merges its own
 * parts. The tests then call a method of page.workspaces or click a card, and compare the calls
 * that the fakes recorded with the page's state. Many fakes change that state as a side effect, as
 * the real step would, so the order of steps shows in the final values.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { HeadsetController, MouseController, ProfileController } from "../../core/controllers";
import type { ProfileRecord } from "../../core/state/profiles";
import { addParts, type PageParts } from "../../core/test/studio";
import { deviceCards } from "../hub/device-cards";
import { openDeviceCard, openMouseCard } from "../hub/open-card";
import { openTestPage } from "../test/page";

/** Records which device's profile each save would change. */
function openWith(parts: PageParts = {}) {
  const saved: string[] = [];
  const activated: string[] = [];
  // The callbacks below use studio before it has a value. This works because they run only after
  // openTestPage has returned; a call while the page is being built would throw.
  const studio = openTestPage(
    addParts(
      {
        profiles: {
          // push returns the new length, so the comparison is true from the first save on and each
          // save reports success. The key is read at the time of the save, which shows whose
          // profile was current then.
          saveActiveProfile: () => saved.push(studio.state.deviceLibrary.profileModelKey) > 0,
          persistProfiles: () => {},
          activateProfileForLayout: async (modelKey: string) => {
            activated.push(modelKey);
            studio.state.activeProfileId = `default:${modelKey}`;
            // A saved profile can change the finish that was just clicked.
            studio.state.riloSkin = "saved";
            return { id: "", name: "", data: { layout: modelKey } };
          },
          reconcileActiveProfileAfterHydration: async () => {},
          syncProfileAuthPlacement: () => {},
        } as Partial<ProfileController> as ProfileController,
        view: {
          setRiloSkin: (skin) => {
            studio.state.riloSkin = skin;
          },
        },
        readIn: { whileSettingsAreMixed: (task) => task() },
        core: { hasDevice: () => false },
      },
      parts,
    ),
  );
  // Nothing in these fakes loads profiles, so they are marked as ready by hand before a workspace
  // is opened.
  studio.state.auth.localProfilesReady = true;
  return { ...studio, saved, activated };
}

describe("whose profile the page saves", () => {
  test("coming from a mouse, its settings are kept once and the keyboard's profile returns first", async () => {
    const { state, page, saved, activated, route } = openWith();
    Object.assign(state, { connected: true, riloSkin: "rilo" });
    Object.assign(state.deviceLibrary, { profileModelKey: "SELKA", lastHeTab: "lighting" });
    // Starts from the library's address, so that "/" at the end shows that opening the keyboard
    // has changed the route.
    page.navigation.writeAppRoute("/devices");
    expect(await page.workspaces.openHeKeyboardWorkspace("VE75VIRADU", "rilo")).toBe(true);
    // SELKA in the first list means that the save ran before profileModelKey moved on to the
    // keyboard. Saved any later, the mouse's settings would have been recorded under VE75VIRADU.
    expect([saved, activated]).toEqual([["SELKA"], ["VE75VIRADU"]]);
    expect([state.deviceLibrary.profileModelKey, state.activeTab, route()]).toEqual([
      "VE75VIRADU",
      "lighting",
      "/",
    ]);
    // Activating the profile has set the finish to "saved" in between, so the clicked finish must
    // be applied after it.
    expect(state.riloSkin).toBe("rilo");
  });

  test("a page that can't open yet changes nothing", async () => {
    const { state, page } = openWith();
    Object.assign(state, { connected: true, activeProfileId: "mouse profile", riloSkin: "rilo" });
    state.deviceLibrary.profileModelKey = "SELKA";
    // Not awaited, so this page change is still running when the two calls below are made. Both
    // have to give up with false instead of mixing their profile into it.
    const running = page.navigation.openDevicePage({ family: "tormak-mouse", view: "mouse", message: "" });
    expect(await page.workspaces.openHeKeyboardWorkspace("VE75VIRADU", "rilo")).toBe(false);
    expect(await page.workspaces.showStudioWorkspace()).toBe(false);
    expect([state.deviceLibrary.profileModelKey, state.activeProfileId]).toEqual(["SELKA", "mouse profile"]);
    // Lets the page change end within this test, so that nothing of it runs on into the next one.
    await running;
  });

  test("a locked model changes nothing", async () => {
    const { state, page, saved } = openWith();
    Object.assign(state, { connected: true, riloSkin: "rilo" });
    state.deviceLibrary.profileModelKey = "SELKA";
    expect(await page.workspaces.openHeKeyboardWorkspace("DT61USQMHMHEARGB")).toBe(false);
    // The refusal has to come before the first step that changes something: no save was made and
    // the profile still belongs to the mouse.
    expect([state.deviceLibrary.profileModelKey, saved]).toEqual(["SELKA", []]);
    expect(state.log[0]).toMatchObject({
      message: "Keyboard model locked",
      detail: "RI75 RO is the keyboard connected in this session.",
    });
  });
});

// A row holds the method, the clicked model, the board that both connect calls must receive, and
// the layout that the keyboard turns out to have.
test.each<[open: "openHeKeyboardWorkspace" | "openMechanicalKeyboardWorkspace", string, string, string]>([
  ["openHeKeyboardWorkspace", "VE75VIRADU", "", "VE75VIRADU"],
  ["openHeKeyboardWorkspace", "DT61USQMHMHEPLRGB", "DT61USQMHMHEPLRGB", "DT61USQMHMHEPLRGB"],
  // The same product on another firmware
  ["openMechanicalKeyboardWorkspace", "VO61PRO", "", "VO61PROFACTORY"],
])("%s: a card connects its own model, %s, and finish", async (open, modelKey, board, found) => {
  const { state, page } = openWith({
    readIn: {
      setLayout: async (name) => {
        state.layoutName = name;
        return true;
      },
    },
    connection: {
      connectApprovedModel: vi.fn(async () => false),
      connectChosenModel: vi.fn(async () => {
        // Connecting brings the keyboard's own layout. In the last row a click on VO61PRO finds
        // VO61PROFACTORY, and opening must still succeed and keep that layout.
        state.layoutName = found;
        return true;
      }),
    },
  });
  expect(await page.workspaces[open](modelKey, "white")).toBe(true);
  // The approved keyboards are asked first. As that call returns false here, the chooser has to
  // follow with the same two arguments.
  expect(page.connection.connectApprovedModel).toHaveBeenCalledExactlyOnceWith(modelKey, board);
  expect(page.connection.connectChosenModel).toHaveBeenCalledExactlyOnceWith(modelKey, board);
  expect([state.layoutName, state.riloSkin]).toEqual([found, "white"]);
});

describe("headset", () => {
  // A headset that keeps its finish and connection in local variables. isChanged decides whether
  // it reports that the user has changed the finish since the page began to watch.
  const headset = (isChanged = false) => {
    let skin = "black";
    let open = false;
    return {
      connect: async () => {
        open = true;
        return open;
      },
      connected: () => open,
      open: async (options: { skin: string }) => {
        skin = options.skin;
      },
      skin: () => skin,
      setSkin: (next: string) => {
        skin = next;
      },
      setVisible: () => {},
      matchesCard: () => false,
      profileDriver: {},
      withUnsavedChanges: (data: object) => data,
      // Has two steps: watching returns a function, and calling that function later lists the
      // changes made up to then.
      watchChanges: () => () => (isChanged ? [{ part: "skin" }] : []),
    };
  };

  test.each([
    ["a card", "white", "white"],
    ["a card, after which the user has chosen another finish", "white", "black"],
    ["the chooser", "", "black"],
  ])("opened from %s, it ends in the finish %s", async (_way, clicked, finish) => {
    // The row with white and white gives false, the one with white and black gives true: a
    // different finish at the end stands for a change by the user.
    const device = headset(clicked !== finish);
    const { page, saved } = openWith({
      headset: device as unknown as HeadsetController,
    });
    // The profile turns the headset black after it is connected. If no change is reported, the
    // clicked white has to be set again afterwards; if one is, black must stay.
    const { profiles } = page;
    if (profiles)
      vi.spyOn(profiles, "reconcileActiveProfileAfterHydration").mockImplementation(async () =>
        device.setSkin("black"),
      );
    const opened = clicked
      ? page.workspaces.openOvCordaWorkspace("OVCORDA", clicked)
      : page.workspaces.connectSelectedOvCorda({} as HIDDevice);
    expect(await opened).toBe(true);
    expect(device.skin()).toBe(finish);
    // The first save is for the keyboard whose page is left. The second is made only when the
    // clicked finish was put back, since the headset's profile then has to store it.
    expect(saved).toEqual(clicked === finish ? ["VE75VIRADU", "OVCORDA"] : ["VE75VIRADU"]);
  });

  test("a headset that connects after its page was left doesn't switch to its profile", async () => {
    const device = headset();
    const { state, page, activated } = openWith({ headset: device as unknown as HeadsetController });
    vi.spyOn(device, "connect").mockImplementation(async () => {
      // The profile menu belongs to the headset before it is connected.
      expect(activated.splice(0)).toEqual(["OVCORDA"]);
      // Stands for the user moving on to the mouse while the headset is still connecting.
      state.deviceLibrary.profileModelKey = "SELKA";
      return true;
    });
    expect(await page.workspaces.openOvCordaWorkspace("OVCORDA")).toBe(true);
    // The list was emptied during the connection, so an entry here could only come from a profile
    // that was activated afterwards, over the mouse's.
    expect(activated).toEqual([]);
  });
});

test.each([
  ["without a mouse its page shows the profile", false, ["shown"]],
  ["a connected mouse gets the profile", true, ["written"]],
])("%s", async (_case, connected, expected) => {
  const done: string[] = [];
  const mouse = {
    selectModel: async () => true,
    modelKey: () => "SELKA",
    open: async () => true,
    setVisible: () => {},
    profileDriver: { connected: () => connected },
    withOwnDpiStage: ({ data }: ProfileRecord) => data,
    returnToProfileSlot: async () => true,
    keepProfileSlot() {},
  };
  const { state, page } = openWith({
    mouse: mouse as unknown as MouseController,
    profiles: {
      activateProfileForLayout: async (layout, { apply = true } = {}) => {
        // apply counts as true when it is left out, so only a caller that passes false avoids
        // "shown". The connected mouse needs this: its profile is written by the reconciling step
        // and must not be shown first.
        if (apply) done.push("shown");
        return { id: "", name: "", data: { layout } };
      },
      reconcileActiveProfileAfterHydration: async () => done.push("written"),
      saveActiveProfile: () => false,
      persistProfiles: () => {},
      syncProfileAuthPlacement: () => {},
    } as Partial<ProfileController> as ProfileController,
  });
  state.deviceLibrary.profileModelKey = "SELKA";
  expect(await page.workspaces.openTormakMouseWorkspace("SELKA")).toBe(true);
  // The lists are compared as a whole, so a profile that is both shown and written fails in either
  // case.
  expect(done).toEqual(expected);
});

test.each([
  ["mouse", "connectSelectedTormakMouse"],
  ["headset", "connectSelectedOvCorda"],
] as const)(
  "if the part of the studio for a %s can't be loaded, the gate stays usable",
  async (_device, open) => {
    // Rejects as a failed dynamic import does. Both places that load a device's part get it, so
    // the same setup serves the mouse and the headset.
    const missing = () => Promise.reject(new Error("Failed to fetch dynamically imported module: x.js"));
    const { page, dom } = openWith({
      discovery: { selectMouseModel: missing },
      workspaces: { ensureControllerForModel: missing },
    });
    // Puts the gate into its busy state first; otherwise the enabled button at the end would show
    // nothing.
    page.gate.setGateState("connecting", "Opening device chooser");
    // The failed import has to end as false. If it were passed on as a rejection, the gate would
    // stay in its connecting state.
    expect(await page.workspaces[open]({} as HIDDevice)).toBe(false);
    expect(dom.gateStatus.textContent).toBe("Part of Orvanta Studio didn't load. Reload the page.");
    expect(dom.gateConnectButton?.disabled).toBe(false);
  },
);

describe("a mouse that sleeps", () => {
  // Fake timers also move Date.now, which the gap between two attempts is measured with, so the
  // seconds below pass without real waiting.
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  // awake is asked again at each connect call, so a test can wake the mouse between two attempts
  // by changing its own variable.
  function sleeper(awake: () => boolean) {
    let connected = false;
    return {
      connect: vi.fn(async () => {
        connected = awake();
        return connected;
      }),
      connected: () => connected,
      connectionAsleep: () => !connected,
      connectionError: () => "The mouse is asleep",
      selectModel: async () => true,
      modelKey: () => "SELKA",
      profileDriver: { connected: () => connected },
      withOwnDpiStage: ({ data }: ProfileRecord) => data,
      returnToProfileSlot: async () => true,
      keepProfileSlot() {},
      skin: () => "black",
      setVisible: () => {},
      open: async () => true,
      matchesCard: () => false,
    };
  }

  test("is asked again when it moves, at most every three seconds, and then opens the page that the user waits for", async () => {
    let awake = false;
    const mouse = sleeper(() => awake);
    const { state, page } = openWith({
      mouse: mouse as unknown as MouseController,
      discovery: {
        selectMouseModel: async () => true,
        // Runs the task immediately and waits for its result, so an attempt is over before the
        // next one and doesn't block it as still running.
        connectPeripheralInBackground: async (entry, task) => Boolean(await task(entry)),
      },
    });
    // This is the first of the counted attempts. It also leaves the wish for the mouse's page
    // open, which the last attempt has to fulfil.
    expect(await page.workspaces.connectSelectedTormakMouse({} as HIDDevice, "SELKA")).toBe(false);
    expect(document.querySelector("#gateStatus")?.textContent).toBe("The mouse is asleep");
    await vi.advanceTimersByTimeAsync(5000);

    page.workspaces.retrySleepingMouse();
    // The retry before this line was the second attempt. 2900 ms later the gap of 3000 ms isn't
    // over, so the next retry does nothing and the count stays at 2.
    await vi.advanceTimersByTimeAsync(2900);
    page.workspaces.retrySleepingMouse();
    expect(mouse.connect).toHaveBeenCalledTimes(2);

    awake = true;
    // 2900 and 200 make 3100 ms since the last attempt, so the following retry is allowed and
    // becomes the third.
    await vi.advanceTimersByTimeAsync(200);
    page.workspaces.retrySleepingMouse();
    await vi.advanceTimersByTimeAsync(1000);
    expect([mouse.connect.mock.calls.length, state.deviceLibrary.view]).toEqual([3, "mouse"]);
  });
});

describe("a click on a card", () => {
  // Finds a card by model and finish together, because a model can have cards in more than one
  // finish. The cast hides a missing card, which would reach the caller as undefined.
  const card = (model: string, skin: string) =>
    deviceCards().find(
      ({ dataset }) => dataset.deviceModel === model && dataset.deviceSkin === skin,
    ) as HTMLButtonElement;

  test("switches to another keyboard only if that can be distinguished from the connected one", async () => {
    const studio = openWith({ connection: { switchKeyboardTo: vi.fn(async () => true) } });
    Object.assign(studio.state, { connected: true, layoutName: "DT61USQMHMHEARGB", riloSkin: "pellam" });
    await openDeviceCard(studio, card("VE75VIRADU", "rilo"));
    expect(studio.page.connection.switchKeyboardTo).toHaveBeenCalledExactlyOnceWith(
      "he-keyboard",
      "VE75VIRADU",
      "rilo",
    );
    await openDeviceCard(studio, card("DT61USQMHMHEPLRGB", "white"));
    // Still the one call from the first card: the second model can't be told apart from the
    // connected one, so it is refused before a switch is tried.
    expect(studio.page.connection.switchKeyboardTo).toHaveBeenCalledOnce();
    expect(studio.state.log[0]?.message).toBe("Keyboard model locked");
  });

  test("doesn't disconnect a keyboard whose page is just opening", async () => {
    const studio = openWith({ connection: { switchKeyboardTo: vi.fn(async () => true) } });
    const { state, page } = studio;
    Object.assign(state, { connected: true, layoutName: "DT61USQMHMHEARGB", riloSkin: "pellam" });
    await page.hub.openDeviceHub();
    await page.navigation.familySwitchSettled();
    // Not awaited, so the card is clicked while the keyboard's page is still opening.
    const back = page.workspaces.showStudioWorkspace();
    card("VE75VIRADU", "rilo").click();
    await back;
    await page.navigation.familySwitchSettled();
    // Gives the promise callbacks of the click one more turn. Without it, a switch that starts
    // late would come after the check and go unnoticed.
    await new Promise((done) => setTimeout(done));
    expect(page.connection.switchKeyboardTo).not.toHaveBeenCalled();
  });

  test("closing the chooser reconnects the mouse that was disconnected for it", async () => {
    const mouse = {
      connect: async () => false,
      // Only PB318 counts as connected, so selecting SELKA also disconnects the mouse, as happens
      // before the chooser opens.
      connected: () => model === "PB318",
      connectionCancelled: () => true,
      modelKey: () => model,
      skin: () => "black",
      setSkin: () => {},
    };
    let model = "PB318";
    const connectMouseInBackground = vi.fn(async () => true);
    const { page } = openWith({
      mouse: mouse as unknown as MouseController,
      discovery: {
        selectMouseModel: async (next) => {
          model = next;
          return true;
        },
        connectMouseInBackground,
      },
    });
    expect(await openMouseCard(page, "SELKA", "white")).toBe(false);
    expect(connectMouseInBackground).toHaveBeenCalledExactlyOnceWith("PB318", "black");
    connectMouseInBackground.mockClear();
    // The model is still SELKA after the first attempt, so no mouse was connected before this one
    // and there is nothing to bring back.
    expect(await openMouseCard(page, "SELKA", "white")).toBe(false);
    expect(connectMouseInBackground).not.toHaveBeenCalled();
  });

  test("closing the chooser keeps the library open; a mouse that fails shows why on its own page", async () => {
    // Connecting fails in both attempts below; only this flag tells a closed chooser from a mouse
    // that didn't answer.
    let cancelled = true;
    const mouse = {
      connect: async () => false,
      connected: () => false,
      connectionCancelled: () => cancelled,
      selectModel: async () => true,
      modelKey: () => "SELKA",
      profileDriver: {},
      setSkin: () => {},
      setVisible: () => {},
      open: async () => true,
    };
    const studio = openWith({
      mouse: mouse as unknown as MouseController,
      discovery: { selectMouseModel: async () => true },
    });
    expect(await openMouseCard(studio.page, "SELKA", "white")).toBe(false);
    cancelled = false;
    // Returns true although the mouse isn't connected: the result says that its page has opened,
    // where the reason for the failure can be shown.
    expect(await openMouseCard(studio.page, "SELKA", "white")).toBe(true);
    expect(studio.state.deviceLibrary.view).toBe("mouse");
  });
});
