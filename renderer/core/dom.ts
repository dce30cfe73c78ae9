import { FIRMWARE_ELEMENTS } from "./dom/firmware";
import { FRAME_ELEMENTS } from "./dom/frame";
import { GATE_ELEMENTS } from "./dom/gate";
import { HE_KEYBOARD_ELEMENTS } from "./dom/he-keyboard";
import { HE_SETTINGS_ELEMENTS } from "./dom/he-settings";
import { MECHANICAL_ELEMENTS } from "./dom/mechanical";
import { PERIPHERALS_ELEMENTS } from "./dom/peripherals";
import { PROFILES_ELEMENTS } from "./dom/profiles";
import { TYPING_ELEMENTS } from "./dom/typing";

/**
 * Maps element ids to the tag that the code expects ("any" if the tag doesn't matter). A question mark means
 * that the page may lack the element: code that uses it checks, and the feature isn't visible. The build
 * fails if the page breaks this table.
 */
export const ELEMENTS_BY_ID = {
  ...GATE_ELEMENTS,
  ...FRAME_ELEMENTS,
  ...HE_KEYBOARD_ELEMENTS,
  ...HE_SETTINGS_ELEMENTS,
  ...MECHANICAL_ELEMENTS,
  ...PERIPHERALS_ELEMENTS,
  ...PROFILES_ELEMENTS,
  ...FIRMWARE_ELEMENTS,
  ...TYPING_ELEMENTS,
} as const;

/** The first element of a class in the document. */
export const ELEMENTS_BY_CLASS = {
  workspace: "workspace",
  inspector: "inspector",
  keyboardWrap: "keyboard-wrap",
  profileAuthIntro: "profile-auth-intro",
  profileAuthBenefits: "profile-auth-benefits",
  profileAuthActions: "profile-auth-actions",
} as const;

/** Elements that have a data attribute at start-up. */
export const ELEMENT_LISTS = {
  tormakMousePanels: { attribute: "data-mouse-panel", tag: "any" },
  ovCordaViewButtons: { attribute: "data-corda-view", tag: "button" },
  ovCordaPanels: { attribute: "data-corda-panel", tag: "any" },
  ovCordaSkinButtons: { attribute: "data-corda-skin", tag: "button" },
  ovCordaChannelButtons: { attribute: "data-corda-channel", tag: "button" },
  ovCordaEqBands: { attribute: "data-corda-eq-band", tag: "input" },
  ovCordaEqPresets: { attribute: "data-corda-eq-preset", tag: "button" },
  accountTriggers: { attribute: "data-account-trigger", tag: "button" },
} as const;

type ElementOf<Tag> = Tag extends `${infer Plain}?`
  ? ElementOf<Plain> | null
  : Tag extends keyof HTMLElementTagNameMap
    ? HTMLElementTagNameMap[Tag]
    : HTMLElement;

type ById = typeof ELEMENTS_BY_ID;
type Lists = typeof ELEMENT_LISTS;

/** The page's elements, looked up once. They stay valid when elements move. */
export type StudioDom = { readonly [Id in keyof ById]: ElementOf<ById[Id]> } & {
  readonly [Name in keyof typeof ELEMENTS_BY_CLASS]: HTMLElement;
} & { readonly [Name in keyof Lists]: readonly ElementOf<Lists[Name]["tag"]>[] };

export function createDom(root: Document = document): StudioDom {
  const handles: Record<string, unknown> = {};
  for (const id of Object.keys(ELEMENTS_BY_ID)) handles[id] = root.getElementById(id);
  for (const [name, className] of Object.entries(ELEMENTS_BY_CLASS)) handles[name] = $(`.${className}`, root);
  for (const [name, { attribute }] of Object.entries(ELEMENT_LISTS))
    handles[name] = $$(`[${attribute}]`, root);
  return Object.freeze(handles) as StudioDom;
}

export function $<E extends Element = HTMLElement>(selector: string, root: ParentNode = document): E | null {
  return root.querySelector<E>(selector);
}

/** Returns the matching elements as an array. Elements that are added later are not in it. */
export function $$<E extends Element = HTMLElement>(selector: string, root: ParentNode = document): E[] {
  return [...root.querySelectorAll<E>(selector)];
}
