import type { ButtonAction, KeyContext, MouseSettings } from "../../../devices/mouse/mouse-settings";
import type { MouseContext } from "../context";
import { MOUSE_IDS } from "../control-ids";
import { control } from "../elements";
import type { ActionKind } from "../state";
import { type ActionContent, editableButtons, editorKind, withAction } from "./button-actions";
import { createMacroForm } from "./macro-form";
import { createNamedShortcut } from "./named-shortcut";
import { createStepList, type StepList } from "./step-list";

export interface ActionEditor {
  renderAdvancedActions(): void;
  /** Opens the editor for a button and scrolls to it. Unsaved input is kept if it was for the same button and kind. */
  openActionEditor(buttonIndex: number, kind: ActionKind): void;
  /** Resets an editor that the user hasn't changed, because the button was given an action elsewhere. */
  leaveActionEditor(): void;
}

/** What a button gets from the form. */
interface EditedAction extends ActionContent {
  /** The button's action afterwards. Undefined if the form has no valid one. */
  readonly action?: ButtonAction;
  write(): Promise<unknown>;
}

const RAW_OPTION = "raw";
const FOCUSED_CARD_MS = 1400;

/** Creates the editor for shortcuts, macros and raw actions, which also writes them to the mouse. */
export function createActionEditor(context: MouseContext): ActionEditor {
  const { state, product, session, parts } = context;
  const { refreshSelect } = context.ports;
  const card = control(MOUSE_IDS.actionEditor, HTMLElement);
  const buttonSelect = control(MOUSE_IDS.actionButton, HTMLSelectElement);
  const kindSelect = control(MOUSE_IDS.actionKind, HTMLSelectElement);
  const targetName = control(MOUSE_IDS.actionTarget, HTMLElement);
  const writeButtons = [MOUSE_IDS.saveAction, MOUSE_IDS.disableAction].map((id) =>
    control(id, HTMLButtonElement),
  );
  const rawBytes = MOUSE_IDS.rawAction.map((id) => control(id, HTMLInputElement));
  const shortcut = createStepList(context, "shortcut");
  const timeline = createStepList(context, "macro");
  const namedShortcut = createNamedShortcut(context);
  const macro = createMacroForm(context, timeline);
  /** Number of the user's changes. Shows whether any were made while the mouse was being written. */
  let edits = 0;
  /** The content that the card was filled with. Empty if it was changed since. */
  let shown = "";

  function markChanged(): void {
    edits += 1;
    state.actionEditor.dirty = true;
    state.actionEditor.chosen = true;
    shown = "";
    enable();
  }

  /** Returns the button and the kind of action that the card can show. */
  function settleTarget(): { buttonIndex: number; kind: ActionKind } {
    const { actionEditor } = state;
    const buttons = editableButtons(product());
    const known = buttons.find(({ index }) => index === actionEditor.buttonIndex) ?? buttons[0];
    actionEditor.buttonIndex = known?.index ?? 0;
    const isRaw = actionEditor.kind === "raw" && product().functions.raw !== undefined;
    const kind = isRaw || actionEditor.kind === "macro" ? actionEditor.kind : "shortcut";
    return { buttonIndex: actionEditor.buttonIndex, kind };
  }

  function showTarget({ buttonIndex, kind }: ReturnType<typeof settleTarget>): void {
    const buttons = editableButtons(product());
    parts.configureSelect(
      MOUSE_IDS.actionButton,
      buttons.map(({ index, label }) => [index, label]),
    );
    const rawOption = [...kindSelect.options].find(({ value }) => value === RAW_OPTION);
    if (product().functions.raw === undefined) rawOption?.remove();
    else if (!rawOption) kindSelect.add(new Option("Advanced raw action", RAW_OPTION));
    targetName.textContent = buttons.find(({ index }) => index === buttonIndex)?.label ?? "";
    buttonSelect.value = String(buttonIndex);
    kindSelect.value = kind;
    refreshSelect(buttonSelect);
    refreshSelect(kindSelect);

    const hasNames = product().namedKeys === true;
    parts.setFeature("advanced-actions", product().spec.capabilities.advancedActions !== false);
    parts.setFeature("raw-hid-note", !hasNames);
    parts.setFeature("macro-playback", hasNames);
    parts.setFeature("macro-record", hasNames);
    const editors: readonly (readonly [id: string, isShown: boolean])[] = [
      [MOUSE_IDS.namedShortcutEditor, kind === "shortcut" && hasNames],
      [MOUSE_IDS.shortcutEditor, kind === "shortcut" && !hasNames],
      [MOUSE_IDS.macroEditor, kind === "macro"],
      [MOUSE_IDS.rawActionEditor, kind === "raw"],
    ];
    for (const [id, isShown] of editors) control(id, HTMLElement).hidden = !isShown;
  }

  function enable(): void {
    shortcut.enable();
    timeline.enable();
    namedShortcut.enable();
    const isUsable = session().connected && state.actionEditor.chosen === true;
    for (const button of writeButtons) button.disabled = !isUsable;
  }

  function renderAdvancedActions(): void {
    const target = settleTarget();
    const { buttonIndex, kind } = target;
    showTarget(target);
    const { actionEditor, settings } = state;
    const renderedTarget = [product().spec.modelKey, buttonIndex, kind].join(":");
    if (actionEditor.dirty && actionEditor.renderedTarget === renderedTarget) {
      enable();
      return;
    }
    const { shortcuts, macros, assignments } = settings.buttons;
    const stored = {
      shortcut: shortcuts[buttonIndex],
      macro: macros[buttonIndex],
      bytes: assignments[buttonIndex]?.bytes,
    };
    const content = JSON.stringify([renderedTarget, stored]);
    enable();
    // Most renders change nothing here, and the user keeps the focus in the field.
    if (content === shown) return;
    parts.stopMacroRecording();
    actionEditor.dirty = false;
    actionEditor.renderedTarget = renderedTarget;
    shown = content;
    macro.show(stored.macro);
    namedShortcut.show(stored.shortcut);
    shortcut.show(Array.isArray(stored.shortcut) ? stored.shortcut : []);
    for (const [place, input] of rawBytes.entries()) input.value = String(stored.bytes?.[place] ?? 0);
  }

  function editAction(buttonIndex: number, kind: ActionKind): void {
    Object.assign(state.actionEditor, { buttonIndex, kind, chosen: true });
    renderAdvancedActions();
    releaseHeight();
  }

  function releaseHeight(): void {
    shortcut.releaseHeight();
    timeline.releaseHeight();
  }

  /** Reads the form. By the time that its content is written, the form may show another button. */
  function saveAction(buttonIndex: number, kind: ActionKind): EditedAction {
    const mouse = session();
    const { functions, namedKeys } = product();
    if (kind === "raw") {
      const bytes = rawBytes.map(({ value }) => Number(value));
      return {
        action: { type: bytes[0], param: 0, bytes },
        write: async () => mouse.setRawButtonAction?.(buttonIndex, bytes),
      };
    }
    if (kind === "macro") {
      const typed = macro.read();
      parts.stopMacroRecording();
      const action = { type: functions.macro, param: namedKeys ? 0 : 1 };
      return {
        action,
        macro: typed,
        async write() {
          await mouse.setMacro(buttonIndex, typed);
          await mouse.setButtonAssignment(buttonIndex, action);
        },
      };
    }
    if (namedKeys) {
      const typed = namedShortcut.read();
      return {
        action: {
          type: functions.shortcut,
          param: 0,
          bytes: [functions.shortcut, typed.modifiers, typed.key],
        },
        shortcut: typed,
        write: () => mouse.setShortcut(buttonIndex, typed),
      };
    }
    const keys: KeyContext[] = shortcut.read().map(({ type, value }) => ({ type, value }));
    // If the mouse supports raw actions, the shortcut itself is the button's action.
    const isAction = functions.raw !== undefined;
    const bytes = [functions.shortcut, keys[0]?.type ?? 0, keys[0]?.value ?? 0, 0];
    const action = { type: functions.shortcut, param: 0, ...(isAction && { bytes }) };
    return {
      action,
      shortcut: keys,
      async write() {
        await mouse.setShortcut(buttonIndex, keys);
        if (!isAction) await mouse.setButtonAssignment(buttonIndex, action);
      },
    };
  }

  function disableAction(buttonIndex: number, kind: ActionKind): EditedAction {
    const mouse = session();
    const preset = parts.buttonOptions(buttonIndex).find(({ id }) => id === "disabled");
    const action = preset ?? { type: product().functions.disabled, param: 0 };
    return {
      action,
      async write() {
        if (kind === "macro") await mouse.clearMacro(buttonIndex);
        await mouse.setButtonAssignment(buttonIndex, action);
      },
    };
  }

  function write(label: string, prepare: typeof saveAction): void {
    const { buttonIndex, kind } = settleTarget();
    const written = edits;
    const edited = prepared(() => prepare(buttonIndex, kind));
    const save = async () => {
      await edited.write();
      if (edits === written) state.actionEditor.dirty = false;
    };
    const { action } = edited;
    const shows = (settings: MouseSettings) => withAction(settings, buttonIndex, action ?? {}, edited);
    // Name the button, so that this write doesn't replace a waiting one for another button.
    void parts.mutate(label, save, { replaces: `${label} ${buttonIndex}`, ...(action && { shows }) });
  }

  /** Checks the fields. Otherwise, the mouse would store the nearest possible value without telling the user. */
  function isValid(): boolean {
    const inputs = [...card.querySelectorAll("input")].filter((input) => input.checkVisibility());
    return inputs.every((input) => input.reportValidity());
  }

  function add(list: StepList, kinds: string): void {
    const limit = list.limit();
    if (list.count() < limit) {
      list.appendNext();
      return;
    }
    const message = `${kinds} support up to ${limit} contexts.`;
    parts.setActionMessage(message);
    // The status line is only visible on the overview.
    context.ports.log(message);
  }

  /** Leaves room below the editor's controls for its steps. */
  function scrollToEditor(): void {
    card.scrollIntoView({ block: "start", behavior: "smooth" });
  }

  buttonSelect.addEventListener("change", () => {
    const index = Number(buttonSelect.value);
    editAction(index, editorKind(product(), state.settings.buttons.assignments[index]?.type));
    scrollToEditor();
  });
  kindSelect.addEventListener("change", () => {
    editAction(state.actionEditor.buttonIndex, kindSelect.value as ActionKind);
    scrollToEditor();
  });

  for (const type of ["input", "change"]) {
    card.addEventListener(type, ({ target }) => {
      if (target !== buttonSelect && target !== kindSelect) markChanged();
    });
  }
  control(MOUSE_IDS.macroRecord, HTMLButtonElement).addEventListener("click", markChanged);
  for (const [list, addId, kinds] of [
    [shortcut, MOUSE_IDS.addShortcutContext, "Shortcuts"],
    [timeline, MOUSE_IDS.addMacroEvent, "Macros"],
  ] as const) {
    const addButton = control(addId, HTMLButtonElement);
    addButton.addEventListener("click", () => {
      markChanged();
      add(list, kinds);
    });
    list.element.addEventListener("click", ({ target }) => {
      const button = target instanceof Element ? target.closest(".tormak-context-row > button") : null;
      if (!button?.parentElement) return;
      markChanged();
      const next = list.remove(button.parentElement);
      (next ?? addButton).focus();
    });
  }
  card.addEventListener("pointerleave", releaseHeight);
  control(MOUSE_IDS.saveAction, HTMLButtonElement).addEventListener("click", () => {
    if (isValid()) write("Advanced button action", saveAction);
  });
  control(MOUSE_IDS.disableAction, HTMLButtonElement).addEventListener("click", () =>
    write("Advanced button action cleared", disableAction),
  );

  return {
    renderAdvancedActions,

    openActionEditor(buttonIndex, kind) {
      parts.setSection("buttons");
      editAction(buttonIndex, kind);
      scrollToEditor();
      card.classList.add("is-focused");
      window.setTimeout(() => card.classList.remove("is-focused"), FOCUSED_CARD_MS);
    },

    leaveActionEditor() {
      if (!state.actionEditor.dirty) state.actionEditor.chosen = false;
      enable();
    },
  };
}

/** Delays an error until the action is written, so that it is shown like any other failed write. */
function prepared(prepare: () => EditedAction): EditedAction {
  try {
    return prepare();
  } catch (error) {
    return { write: () => Promise.reject(error) };
  }
}
