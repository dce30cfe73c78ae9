/*
 * Assembles the card in which a mouse button's action is edited, as one markup string. Four
 * editors sit side by side in it: named shortcut, shortcut contexts, macro and raw bytes, with the
 * choice of button and action type above them and the disable and save buttons below. Just the
 * shortcut context editor starts visible. The ids from MOUSE_IDS are the link to the controller,
 * which fills the empty lists and selects.
 */
import { MOUSE_IDS } from "../../features/mouse/control-ids";
import { attributes, button, element, gates, number, select } from "./controls";

/** Modifier keys with their bits in a stored shortcut. */
const MODIFIERS = [
  [1, "Ctrl"],
  [2, "Shift"],
  [4, "Alt"],
  [8, "Win"],
] as const;

/** Controls that also wait until the user has chosen what they change. */
const OWN_RULE = { "data-mouse-requires-device": false };

/** Returns the card for editing shortcuts, macros and raw actions. The controller shows one of its four editors. */
export function actionEditorCard(): string {
  // Both buttons at the end take OWN_RULE. Its false overrides the device attribute that button
  // would set, and attributes then drops it, while disabled stays. They therefore start disabled
  // without the mark that ties other controls to the connection.
  return element(
    "section",
    {
      class: "panel-section mouse-action-editor",
      id: MOUSE_IDS.actionEditor,
      "aria-labelledby": `${MOUSE_IDS.actionEditor}Title`,
      ...gates({ feature: "advanced-actions" }),
    },
    element(
      "header",
      { class: "mouse-card-head" },
      element("h3", { id: `${MOUSE_IDS.actionEditor}Title` }, "Shortcut and macro editor"),
      element("span", { id: MOUSE_IDS.actionTarget }, ""),
    ),
    element("p", { class: "mouse-note" }, "Build the raw HID sequence without editing JSON."),
    element(
      "div",
      { class: "field-grid" },
      select({ id: MOUSE_IDS.actionButton, caption: "Physical button", layout: "field" }),
      select({
        id: MOUSE_IDS.actionKind,
        caption: "Action type",
        options: [
          ["shortcut", "Shortcut"],
          ["macro", "Macro"],
        ],
        layout: "field",
      }),
    ),
    namedShortcutEditor(),
    shortcutEditor(),
    macroEditor(),
    rawActionEditor(),
    element(
      "div",
      { class: "mouse-note", ...gates({ feature: "raw-hid-note" }) },
      element("strong", {}, "Raw HID values"),
      element(
        "p",
        {},
        "The factory SDK does not include its key-name dictionary, so type and value stay numeric and are saved exactly.",
      ),
    ),
    element(
      "div",
      { class: "button-row mouse-editor-actions" },
      button(MOUSE_IDS.disableAction, "Disable action", "", OWN_RULE),
      button(MOUSE_IDS.saveAction, "Save to mouse", "is-primary", OWN_RULE),
    ),
  );
}

/**
 * A false hidden is left out of the markup, so it makes the editor visible from the start.
 */
function editor(id: string, hidden: boolean, ...children: string[]): string {
  return element("section", { class: "mouse-editor", id, hidden }, ...children);
}

/**
 * The title is one level below the card's h3, which keeps the heading order intact.
 */
function editorHead(title: string, summary: string): string {
  return element(
    "header",
    { class: "mouse-editor-head" },
    element("h4", {}, title),
    element("span", {}, summary),
  );
}

/**
 * Each modifier checkbox carries its bit as value, so a set of them adds up to one number: Ctrl
 * and Alt give 1 + 4 = 5. The checkboxes and the key select start disabled but lack the device
 * attribute, so whatever enables controls by that attribute passes them over.
 */
function namedShortcutEditor(): string {
  return editor(
    MOUSE_IDS.namedShortcutEditor,
    true,
    editorHead("Keyboard shortcut", "Modifiers and key"),
    element(
      "div",
      { class: "mouse-chips", id: MOUSE_IDS.shortcutModifiers, role: "group", "aria-label": "Modifiers" },
      ...MODIFIERS.map(([bit, name]) =>
        element(
          "label",
          { class: "mouse-chip" },
          `<input${attributes({ type: "checkbox", value: bit, disabled: true })} />`,
          element("span", {}, name),
        ),
      ),
    ),
    select({ id: MOUSE_IDS.shortcutKey, caption: "Key", selfGated: true }),
    element(
      "p",
      { class: "field-row" },
      element("span", {}, "Sends"),
      element("output", { id: MOUSE_IDS.shortcutPreview }, "No key"),
    ),
  );
}

/**
 * The container for the contexts starts empty, and the button to add one is bound to the device
 * like the other plain buttons.
 */
function shortcutEditor(): string {
  return editor(
    MOUSE_IDS.shortcutEditor,
    false,
    editorHead("Keyboard shortcut", "HID contexts"),
    button(MOUSE_IDS.addShortcutContext, "Add context"),
    element("div", { class: "tormak-context-list", id: MOUSE_IDS.shortcutContexts }),
  );
}

/**
 * The name is limited to 30 characters. Repeat runs from 1 to 255 and, as no value is given,
 * starts at 1. The playback select has no options yet. The status line starts hidden and is a
 * polite live region, so screen readers announce its text without interrupting. Recording and
 * playback carry feature gates of their own, so either can be absent while the timeline remains.
 */
function macroEditor(): string {
  return editor(
    MOUSE_IDS.macroEditor,
    true,
    element(
      "label",
      { class: "field" },
      element("span", {}, "Macro name"),
      `<input${attributes({
        type: "text",
        class: "text-input",
        id: MOUSE_IDS.macroName,
        maxlength: 30,
        placeholder: "Give this macro a name",
        autocomplete: "off",
        "data-mouse-requires-device": true,
        disabled: true,
      })} />`,
    ),
    element(
      "div",
      { class: "mouse-playback", ...gates({ feature: "macro-playback" }) },
      select({ id: MOUSE_IDS.macroMode, caption: "Playback", layout: "field" }),
      number({ id: MOUSE_IDS.macroRepeat, caption: "Repeat", min: 1, max: 255, layout: "field" }),
    ),
    editorHead("Macro timeline", "Press and release events"),
    element(
      "div",
      { class: "button-row" },
      button(MOUSE_IDS.macroRecord, "Record keys", "mouse-record", gates({ feature: "macro-record" })),
      button(MOUSE_IDS.addMacroEvent, "Add event"),
    ),
    element("p", {
      class: "mouse-note",
      id: MOUSE_IDS.macroRecordStatus,
      role: "status",
      "aria-live": "polite",
      hidden: true,
    }),
    element("div", { class: "tormak-context-list", id: MOUSE_IDS.macroContexts }),
  );
}

/**
 * Makes one number field per id in rawAction, in the order of the ids. The first is captioned
 * "Type" and the next ones "Byte 1", "Byte 2" and so on. The range of 0 to 255 is that of a single
 * byte.
 */
function rawActionEditor(): string {
  return editor(
    MOUSE_IDS.rawActionEditor,
    true,
    editorHead("Documented button record", "Four raw action bytes"),
    element(
      "p",
      { class: "mouse-note" },
      "Use the SDK type byte followed by its three parameter bytes. This covers mouse, wheel, keyboard, consumer, fire, DPI lock, control, and macro playback records.",
    ),
    element(
      "div",
      { class: "mouse-bytes" },
      ...MOUSE_IDS.rawAction.map((id, index) =>
        number({ id, caption: index === 0 ? "Type" : `Byte ${index}`, min: 0, max: 255, layout: "field" }),
      ),
    ),
  );
}
