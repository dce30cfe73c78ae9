import type {
  ButtonAction,
  ButtonAssignment,
  ButtonPreset,
  MouseMacro,
  MouseSettings,
  MouseShortcut,
} from "../../../devices/mouse/mouse-settings";
import type { MouseButton } from "../../../devices/mouse/mouse-spec";
import { isPrimaryButton, PRIMARY_BUTTON_ID } from "../left-click-lock";
import type { MouseProduct } from "../products";
import type { ActionKind } from "../state";

const MIN_ACTION_BYTES = 3;

/** Returns the presets, without those for features that the mouse lacks. */
function offeredPresets({ spec, assignments }: MouseProduct, settings: MouseSettings): ButtonPreset[] {
  const { decorationLighting, hardwareProfiles } = spec.capabilities;
  const lacking: Readonly<Partial<Record<string, boolean>>> = {
    lighting: decorationLighting !== true,
    profile: hardwareProfiles === false || settings.hardwareProfile === null,
  };
  return assignments.filter(({ id }) => !lacking[id]);
}

export function presetsForButton(
  product: MouseProduct,
  settings: MouseSettings,
  index: number,
): ButtonPreset[] {
  const presets = offeredPresets(product, settings);
  return isPrimaryButton(product.spec, index)
    ? presets.filter(({ id }) => id === PRIMARY_BUTTON_ID)
    : presets;
}

/** Returns the preset for an action, or the most general one if no other matches. */
export function presetIdOf(
  product: MouseProduct,
  settings: MouseSettings,
  { type, param, bytes = [] }: Partial<ButtonAssignment>,
): string {
  const presets = offeredPresets(product, settings);
  if (bytes.length >= MIN_ACTION_BYTES) {
    const same = presets.find(
      (preset) => preset.id !== "advanced" && preset.bytes?.every((byte, place) => byte === bytes[place]),
    );
    if (same) return same.id;
  }
  if (type === product.functions.shortcut) return "shortcut";
  if (type === product.functions.macro) return "macro";
  const same = presets.find((preset) => preset.type === type && preset.param === param);
  return same?.id ?? (presets.some(({ id }) => id === "advanced") ? "advanced" : "disabled");
}

export function actionLabel(product: MouseProduct, settings: MouseSettings, index: number): string {
  const { assignments, macros } = settings.buttons;
  const assignment = assignments[index];
  if (!assignment) return "—";
  if (product.describeAction) {
    if (assignment.type !== product.functions.macro) return product.describeAction(assignment.bytes);
    const name = macros[index]?.name;
    return name ? `Macro · ${name}` : "Macro";
  }
  const id = presetIdOf(product, settings, assignment);
  const preset = offeredPresets(product, settings).find((preset) => preset.id === id);
  return preset ? withoutPlace(preset.label) : "Custom action";
}

/** The shortcut or macro that an action plays. */
export interface ActionContent {
  readonly shortcut?: MouseShortcut;
  readonly macro?: MouseMacro;
}

/** Returns the settings with another action for a button. */
export function withAction(
  settings: MouseSettings,
  button: number,
  { type = 0, param = 0, bytes }: ButtonAction,
  { shortcut, macro }: ActionContent = {},
): MouseSettings {
  const { assignments, shortcuts, macros } = settings.buttons;
  return {
    ...settings,
    buttons: {
      ...settings.buttons,
      assignments: assignments.map((former) =>
        former.index === button
          ? { index: button, type, param, ...(bytes && { bytes: [...bytes] }), supported: former.supported }
          : former,
      ),
      shortcuts: shortcuts.with(button, shortcut ?? null),
      macros: macros.with(button, macro ?? null),
    },
  };
}

/** Returns a preset's name without "(edit below)", which is only true in the list above the editor. */
export function withoutPlace(label: string): string {
  return label.replace(/\s*\(edit below\)$/i, "");
}

/** Returns the kind of editor for an action. */
export function editorKind({ functions }: MouseProduct, type: number | undefined): ActionKind {
  if (type === functions.macro) return "macro";
  if (type === functions.shortcut || functions.raw === undefined) return "shortcut";
  return "raw";
}

/** Returns the buttons of a control on the 3D model, which can have several. */
export function buttonsOfControl({ spec }: MouseProduct, control: string): MouseButton[] {
  return spec.buttons.filter(({ id, control: own = id }) => own === control);
}

/** Returns the buttons that can be more than Left click. */
export function editableButtons({ spec }: MouseProduct): MouseButton[] {
  return spec.buttons.filter(({ index }) => !isPrimaryButton(spec, index));
}
