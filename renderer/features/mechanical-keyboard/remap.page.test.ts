/*
 * Remaps keys through the page and compares what the simulated keyboard holds with what the
 * keycaps and the log say. The tests start with `open`, which connects a board on the keymap tab
 * and adds helpers for the bar and the action list. A click returns before its write has been read
 * back, so the tests wait, by polling or through the profile driver, before they check the result.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { MechanicalController } from "../../core/controllers";
import type { ProfileData } from "../../core/state/profiles";
import { nextTask } from "../../devices/hid/next-task";
import { buttonIn, connectedKeyboard, type } from "./test/connected-keyboard";

afterEach(() => void vi.restoreAllMocks());

/**
 * One layer of the simulated board: the numbers of each key's action, by key code.
 */
type Layer = Record<string, number[]>;

async function open(modelKey: string) {
  const opened = await connectedKeyboard(modelKey, "keymap");
  const { dom, keyboard } = opened;
  const palette = dom.mechanicalRemapPalette;
  const search = palette.querySelector("input") as HTMLInputElement;
  return {
    ...opened,
    palette,
    search,
    /** Returns what a key does on each of the board's layers. */
    held(code: string, board = keyboard): (string | undefined)[] {
      // Pass `board` after a reconnect, because the default is still the keyboard from the first
      // connection.
      const { layers } = board.memory() as { layers: Layer[] | Layer[][] };
      // Some boards hold a plain list of layers, others a list of profiles with layers in each.
      // For those, only the first profile is read.
      const profile = (Array.isArray(layers[0]) ? layers[0] : layers) as Layer[];
      return profile.map((layer) => layer[code]?.join());
    },
    // `buttonIn` throws if there is no such button. Some tests use that to show that an action
    // isn't offered.
    chooseAction: (name: string) => buttonIn(dom.mechanicalKeymapActions, name).click(),
    press: (key: string) => search.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true })),
    // Only real options count. The note for an empty result isn't one, so a search without matches
    // gives an empty array.
    suggestions: () =>
      [...palette.querySelectorAll("[role=option] > b")].map(({ textContent }) => textContent),
    reset: () => buttonIn(palette, "Reset"),
  };
}

// Each row has the model, KeyA's factory action on the first layer, the same key with Mute, and
// the words of the log entry. The number formats differ by model, so they are compared as joined
// text.
test.each([
  ["OVR61", "32,0,4,0", "48,226,0,0", "OVR61 key"],
  ["OVR87", "32,0,4,0", "48,226,0,0", "OVR87 key"],
  ["OVR100", "32,0,4,0", "48,226,0,0", "OVR100 key"],
  ["OV75PROV2", "16,0,4", "48,226,0", "OV75 Pro V2 key"],
  ["VO61PROFACTORY", "16,0,4", "48,226,0", "VO61 Pro key"],
  ["VO61PRO", "0,4", "0,168", "VO61 Pro key · Windows and macOS layers"],
  ["VO61RPRO", "16,0,4", "48,226,0", "VO61R PRO key"],
  ["OV87RPRO", "16,0,4", "48,226,0", "OV87R PRO key"],
  ["OV100RPRO", "16,0,4", "48,226,0", "OV100R PRO key"],
])("a key of %s gets an action and then its factory one again", async (modelKey, factory, mute, words) => {
  const { keyboard, held, cap, chooseAction, reset, told } = await open(modelKey);
  const [, second, ...others] = held("KeyA");
  const isVia = modelKey === "VO61PRO";
  expect(held("KeyA")[0]).toBe(factory);

  cap("KeyA").click();
  chooseAction("Mute");
  await expect.poll(told).toBe(`Key mapping applied: 1 ${words} verified.`);
  // VO61PRO writes the action to two layers at once, so its second layer must have Mute too. On
  // the other models the second layer keeps what it had, and further layers must never change.
  expect(held("KeyA")).toEqual([mute, isVia ? mute : second, ...others]);
  expect([cap("KeyA").textContent, cap("KeyA").classList.contains("is-remapped")]).toEqual(["Mute", true]);

  reset().click();
  await expect.poll(told).toContain("Key mapping reset: 1 key");
  expect(held("KeyA")).toEqual([factory, second, ...others]);
  // Reset hides itself once the selected keys have their factory actions on the layer on screen.
  expect([cap("KeyA").textContent, reset().hidden]).toEqual(["A", true]);
  expect(keyboard.violations()).toEqual([]);
});

test("an action can be found without a mouse and assigned to several keys", async () => {
  const { held, cap, search, press, suggestions, told, dom, chooseAction } = await open("OV75PROV2");
  expect([search.disabled, search.placeholder]).toEqual([true, "Select a key first"]);
  // No action with this name is offered.
  cap("Minus").click();
  // The search box then falls back to the action text from the key's legend. It does so for a
  // single key only, while several keys with different actions show "Mixed mappings".
  expect(search.value).toBe("-_");
  cap("KeyA").click();
  cap("KeyS").dispatchEvent(new MouseEvent("click", { bubbles: true, detail: 1, shiftKey: true }));
  expect([search.value, dom.mechanicalKeymapTitle.textContent]).toEqual(["Mixed mappings", "2 keys"]);

  // The search ignores case and outer spaces and also looks at group names. Seven matches stay
  // below the limit of 12 suggestions, so none is cut off.
  type(search, " Mouse ");
  expect(suggestions()).toHaveLength(7);
  type(search, "no such thing");
  expect(suggestions()).toEqual([]);
  type(search, "volume");
  // Typing has already marked the first match, place 0. The arrow moves the mark to place 1, so
  // Enter chooses the second match, Volume Down.
  press("ArrowDown");
  press("Enter");
  await expect.poll(told).toContain("2 OV75 Pro V2 keys verified.");
  expect([held("KeyA")[0], held("KeyS")[0]]).toEqual(["48,234,0", "48,234,0"]);
  // The focus goes back to the anchor of the selection, which is KeyS after the click with Shift.
  expect([search.value, document.activeElement]).toEqual(["Volume Down", cap("KeyS")]);

  // Choosing a group next to the keyboard also filters the list in the bar.
  buttonIn(dom.mechanicalKeymapCategories, "Media").click();
  // The focus opens the list with an empty query. The chosen group filters only then, because
  // typed text searches all groups.
  search.focus();
  expect(suggestions()).toHaveLength(8);
  // Enter has nothing to choose yet.
  press("Enter");
  press("Escape");
  expect(search.value).toBe("Volume Down");
  // The panel shows only the Media group now, so it has no button for Escape.
  expect(() => chooseAction("Escape")).toThrow();
});

test("quick changes are written one after the other, each on its own layer", async () => {
  const { held, cap, palette, chooseAction, told, state, dom } = await open("OV87RPRO");
  cap("KeyA").click();
  chooseAction("Mute");
  // Nothing waits for Mute here, so both writes to KeyA are queued. The later choice has to win.
  chooseAction("Escape");
  buttonIn(palette, "Layer 3").click();
  expect(dom.mechanicalSeriesLabel.textContent).toBe("R PRO SERIES · LAYER 3 LAYER");
  cap("KeyS").click();
  chooseAction("Home");
  // A write keeps the layer and keys of the moment it was chosen. Home must reach layer 3, and the
  // waiting changes to KeyA must still go to layer 0.
  await expect.poll(() => held("KeyS")[3]).toBe("16,0,74");
  await expect.poll(told).toContain("Key mapping applied");
  expect(held("KeyA")[0]).toBe("16,0,41");
  expect(state.log.map(({ message }) => message).join()).not.toContain("failed");
});

test("switching profiles waits for all quick changes, which belong to the previous one", async () => {
  const { held, cap, chooseAction, page } = await open("OV87RPRO");
  const { profileDriver } = page.mechanical as MechanicalController;
  for (const code of ["KeyA", "KeyS", "KeyD"]) {
    cap(code).click();
    chooseAction("Mute");
  }
  await nextTask();
  // The memory is checked right after this without polling, so the test fails if `settled`
  // resolves before the last queued write is done.
  await profileDriver.settled?.();
  expect(["KeyA", "KeyS", "KeyD"].map((code) => held(code)[0])).toEqual(Array(3).fill("48,226,0"));
});

test("a refused action is reported, and the page shows the real one", async () => {
  const { keyboard, held, cap, chooseAction, told } = await open("OVR61");
  cap("KeyA").click();
  keyboard.fail("ignore-write");
  chooseAction("Mute");
  // This text appears only if the write itself raised no error and the key still differed after
  // two reads. A failed write would report its own error instead.
  await expect.poll(told).toContain("OVR61 layer 0 key 29 did not verify after remapping.");
  expect(cap("KeyA").textContent).toBe("A");
  expect(held("KeyA")[0]).toBe("32,0,4,0");
});

test("a remap is kept though one answer came twice and another one got lost while it was read back", async () => {
  const { keyboard, held, cap, chooseAction, told } = await open("OVR87");
  cap("KeyW").click();
  keyboard.fail("double-reply", { after: 1 });
  keyboard.fail("lose-request", { after: 4 });
  // A failed read is asked again by `readHeld`, and `writeLayer` looks a second time before it
  // calls a key missing. The remap must get through both faults with that.
  chooseAction("Mute");
  await expect.poll(told).toContain("Key mapping applied");
  expect(cap("KeyW").textContent).toContain("Mute");
  expect(held("KeyW")[0]).toBe("48,226,0,0");
});

test.each([
  ["OV75PROV2", "Base"],
  ["VO61PRO", "Base"],
  ["OV75PROV2", "Fn"],
  ["OVR87", "Fn"],
])(
  "%s, %s: a key that was remapped before the keyboard was connected gets its factory action back",
  async (modelKey, layer) => {
    const { keyboard, connect, held, cap, chooseAction, reset, told, state, palette } = await open(modelKey);
    const before = held("KeyA");
    buttonIn(palette, layer).click();
    cap("KeyA").click();
    chooseAction("Mute");
    await expect.poll(told).toContain("Key mapping applied");
    keyboard.unplug();
    await expect.poll(() => state.connected).toBe(false);

    // The key already has Mute when this connection starts. What is read now therefore can't serve
    // as the factory action for the reset.
    const again = await connect();
    expect(cap("KeyA").classList).toContain("is-remapped");
    cap("KeyA").click();
    reset().click();
    await expect.poll(told).toContain("Key mapping reset");
    expect(held("KeyA", again)).toEqual(before);
  },
);

test.each(["OVR61", "OV75PROV2", "VO61PRO"])(
  "%s: keys of the Fn layer show what they do on Base, until they have an action of their own",
  async (modelKey) => {
    const { cap, chooseAction, told, palette, page, dom } = await open(modelKey);
    // Text, tooltip and inherited state of the keycap. The polls below join them, so one string
    // covers all three.
    const shown = () => [cap("KeyA").textContent, cap("KeyA").title, cap("KeyA").matches(".is-inherited")];
    cap("KeyA").click();
    // The Base layer has nothing to inherit from, so the action isn't offered there.
    expect(() => buttonIn(dom.mechanicalKeymapActions, "Same as Base")).toThrow();
    chooseAction("Escape");
    await expect.poll(told).toContain("Key mapping applied");
    buttonIn(palette, "Fn").click();
    expect(shown()).toEqual(["Escape", "A → Same as Base", true]);
    chooseAction("Mute");
    await expect.poll(() => shown().join()).toBe("Mute,A → Mute,false");
    page.mechanical?.setTab("settings");
    // Outside the keymap tab the keycap describes the Base action, although Fn was the layer
    // chosen last.
    expect(shown()[1]).toBe("A → Escape");
    page.mechanical?.setTab("keymap");
    chooseAction("Same as Base");
    await expect.poll(() => shown().join()).toBe("Escape,A → Same as Base,true");
  },
);

test("a key that is remapped while a profile is written keeps its new action", async () => {
  const { held, cap, chooseAction, reset, told, page } = await open("OV75PROV2");
  const { profileDriver } = page.mechanical as MechanicalController;
  cap("KeyS").click();
  chooseAction("Mute");
  await expect.poll(told).toContain("Key mapping applied");
  // The copy holds Mute for KeyS. The reset below then makes the keyboard differ from it, so the
  // sync has something to write.
  const data = structuredClone(profileDriver.snapshot()) as ProfileData;
  reset().click();
  await expect.poll(told).toContain("Key mapping reset");

  await profileDriver.apply(data, { silent: true });
  // Not awaited, so that the remap of KeyA below comes while the profile is still being written.
  const synced = profileDriver.sync({ name: "Other", data }, { logResult: false });
  cap("KeyA").click();
  chooseAction("Escape");
  expect(await synced).toBe(true);
  await expect.poll(told).toContain("Key mapping applied");
  // KeyA's Escape isn't in the profile data and KeyS's Mute comes only from there. Both must
  // arrive, so neither write may undo the other.
  expect([held("KeyA")[0], held("KeyS")[0]]).toEqual(["16,0,41", "48,226,0"]);
  expect([cap("KeyA").textContent, cap("KeyS").textContent]).toEqual(["Escape", "Mute"]);
});
