import {
  migrateTormakAssignment,
  TORMAK_BUTTON_ASSIGNMENTS,
  TORMAK_MOUSE_KEY_FUNCTIONS,
} from "../../devices/mouse/garrow-protocol/button-actions";
import { createTormakMouseSession } from "../../devices/mouse/garrow-protocol/session";
import type { MouseSession } from "../../devices/mouse/mouse-session";
import type {
  ButtonAction,
  ButtonAssignment,
  ButtonPreset,
  MouseLighting,
  MouseSettings,
} from "../../devices/mouse/mouse-settings";
import type { MouseSpec } from "../../devices/mouse/mouse-spec";
import { PB318_SPEC } from "../../devices/mouse/pb318";
import { SELKA_SPEC } from "../../devices/mouse/selka";
import { createSelkaMouseSession } from "../../devices/mouse/selka-protocol/session";
import {
  describeSelkaAction,
  SELKA_ACTIONS,
  SELKA_BUTTON_ASSIGNMENTS,
} from "../../devices/mouse/selka-protocol/vocabulary";
import { TORMAK_V2_SPEC } from "../../devices/mouse/tormak-v2";
import {
  TORMAK_V2_BUTTON_ASSIGNMENTS,
  TORMAK_V2_BUTTON_TYPES,
} from "../../devices/mouse/tormak-v2-protocol/button-table";
import { TORMAK_V2_LIGHTING_MODES } from "../../devices/mouse/tormak-v2-protocol/lighting-table";
import { createTormakV2MouseSession } from "../../devices/mouse/tormak-v2-protocol/session";
import type { MouseLightingPreview } from "../../devices/mouse/viewer-config";
import type { MouseModelKey } from "../../registry/mice";
import { GARROW_STEPS, SELKA_STEPS, type StepFields, TORMAK_V2_STEPS } from "./buttons/step-fields";
import type { MouseWiring } from "./context";
import { pb318LightingPreview, tormakV2LightingGroup, tormakV2LightingPreview } from "./lighting-preview";
import { macroStorage } from "./macro-storage";

/** Facts about a model that the workspace needs in addition to its declaration. */
export interface MouseProduct {
  readonly spec: MouseSpec;
  createSession(ports: Pick<MouseWiring["ports"], "nativeHid">): MouseSession;
  /** The actions that the model's buttons can have. */
  readonly assignments: readonly ButtonPreset[];
  /** Types of action. */
  readonly functions: {
    readonly shortcut: number;
    readonly macro: number;
    readonly disabled: number;
    /** Four bytes that the user enters. */
    readonly raw?: number;
  };
  /** The buttons' factory actions, as ids of `assignments`. */
  readonly defaultAssignmentIds: readonly string[];
  /** The lighting modes. By default, the seven basic ones. */
  readonly lightingModes?: readonly (readonly [mode: number, name: string])[];
  /**
   * Returns the group of settings for the mode, or an empty text for none. Without this function, all settings are
   * shown.
   */
  lightingGroup?(lighting: MouseLighting): string;
  lightingPreview?(settings: MouseSettings): MouseLightingPreview | null;
  /** Updates an action from an older profile. */
  migrateAssignment?(assignment: ButtonAssignment): ButtonAssignment;
  /** Returns true if an action from a profile needs a feature that the mouse lacks. */
  lacksAction?(action: ButtonAction): boolean;
  describeAction?(bytes: ButtonAssignment["bytes"]): string;
  /** Shortcuts and macros use named keys instead of the mouse's own numbers. */
  readonly namedKeys?: boolean;
  /** The fields for the steps of shortcuts and macros. */
  readonly stepFields: StepFields;
  /** The first status line. */
  readonly connectionHint?: string;
  /** Replacements for the panels' descriptions. An empty text hides one. */
  readonly panelCopy?: Readonly<Record<string, string>>;
}

const MAIN_BUTTONS = ["left", "right", "middle", "back", "forward"] as const;

export const MOUSE_PRODUCTS = Object.freeze({
  PB318: Object.freeze({
    spec: PB318_SPEC,
    createSession: () => createTormakMouseSession({ spec: PB318_SPEC }),
    assignments: TORMAK_BUTTON_ASSIGNMENTS,
    functions: {
      shortcut: TORMAK_MOUSE_KEY_FUNCTIONS.shortcut,
      macro: TORMAK_MOUSE_KEY_FUNCTIONS.macro,
      disabled: TORMAK_MOUSE_KEY_FUNCTIONS.disabled,
    },
    stepFields: GARROW_STEPS,
    defaultAssignmentIds: [...MAIN_BUTTONS, "dpi"],
    lightingPreview: pb318LightingPreview,
    migrateAssignment: migrateTormakAssignment,
    lacksAction: ({ type }) =>
      (type === TORMAK_MOUSE_KEY_FUNCTIONS.lightingSwitch && !PB318_SPEC.capabilities.decorationLighting) ||
      (type === TORMAK_MOUSE_KEY_FUNCTIONS.profileSwitch && !PB318_SPEC.capabilities.hardwareProfiles),
  } satisfies MouseProduct),

  TORMAK_V2: Object.freeze({
    spec: TORMAK_V2_SPEC,
    createSession: ({ nativeHid }) =>
      createTormakV2MouseSession({
        spec: TORMAK_V2_SPEC,
        shortFeatureReader: nativeHid && ((commands) => nativeHid.tormakV2ReadShort(commands)),
        ...macroStorage(TORMAK_V2_SPEC.modelKey),
      }),
    assignments: TORMAK_V2_BUTTON_ASSIGNMENTS,
    functions: {
      shortcut: TORMAK_V2_BUTTON_TYPES.keyboard,
      macro: TORMAK_V2_BUTTON_TYPES.macro,
      disabled: TORMAK_V2_BUTTON_TYPES.control,
      raw: 0,
    },
    stepFields: TORMAK_V2_STEPS,
    defaultAssignmentIds: [...MAIN_BUTTONS, "dpi-up", "dpi-down"],
    lightingModes: TORMAK_V2_LIGHTING_MODES,
    lightingGroup: tormakV2LightingGroup,
    lightingPreview: tormakV2LightingPreview,
  } satisfies MouseProduct),

  SELKA: Object.freeze({
    spec: SELKA_SPEC,
    createSession: () => createSelkaMouseSession({ spec: SELKA_SPEC }),
    assignments: SELKA_BUTTON_ASSIGNMENTS,
    functions: {
      shortcut: SELKA_ACTIONS.keyboard,
      macro: SELKA_ACTIONS.macro,
      disabled: SELKA_ACTIONS.disabled,
    },
    defaultAssignmentIds: [...MAIN_BUTTONS, "dpi", "scroll-up", "scroll-down"],
    describeAction: (bytes) => describeSelkaAction(bytes ?? []),
    namedKeys: true,
    stepFields: SELKA_STEPS,
    connectionHint:
      "Plug in the OV SELKA 2.4 GHz receiver and switch the mouse on. Move the mouse if it has gone to sleep.",
    panelCopy: { dpi: "" },
  } satisfies MouseProduct),
} satisfies Record<MouseModelKey, MouseProduct>);

export function mouseProduct(modelKey: string): MouseProduct | undefined {
  return Object.hasOwn(MOUSE_PRODUCTS, modelKey)
    ? MOUSE_PRODUCTS[modelKey as keyof typeof MOUSE_PRODUCTS]
    : undefined;
}
