/*
 * Replaces the button operations of a mouse session with guarded ones. A guard looks at the
 * button's index first: other buttons pass straight on, while the primary button accepts only an
 * assignment that equals the product's Left click. A refused call rejects before the original
 * operation runs.
 */
import type { MouseSession } from "../../devices/mouse/mouse-session";
import type { ButtonAction, ButtonPreset } from "../../devices/mouse/mouse-settings";
import type { MouseSpec } from "../../devices/mouse/mouse-spec";
import type { MouseProduct } from "./products";

export const PRIMARY_BUTTON_ID = "left";

export const PRIMARY_CLICK_LOCKED_MESSAGE =
  "Left click can't be changed, so the mouse always keeps a working click.";

/** Operations that give a button more than a plain action. */
const GUARDED = ["setRawButtonAction", "setShortcut", "setMacro", "clearMacro"] as const;

/**
 * Prevents a second layer of guards on the same session. Being weak, the set doesn't keep old
 * sessions in memory.
 */
const locked = new WeakSet<MouseSession>();

export function isPrimaryButton(spec: MouseSpec, index: unknown): boolean {
  // A numeric string such as "0" matches as well.
  return spec.buttons.some((button) => button.id === PRIMARY_BUTTON_ID && button.index === Number(index));
}

export function primaryClickAssignment({ assignments }: MouseProduct): ButtonPreset | null {
  return assignments.find(({ id }) => id === PRIMARY_BUTTON_ID) ?? null;
}

export function isPrimaryClick(product: MouseProduct, action: ButtonAction | null | undefined): boolean {
  const click = primaryClickAssignment(product);
  // For a product without a Left click preset nothing counts as Left click, so the lock refuses
  // every assignment to its primary button.
  if (!click || !action) return false;
  const { bytes } = action;
  // Bytes decide if both sides have them; otherwise type and param do. Bytes beyond the preset's
  // length are ignored.
  if (click.bytes && bytes) return click.bytes.every((byte, place) => byte === (bytes[place] ?? 0));
  return click.type === action.type && click.param === action.param;
}

/**
 * Keeps the primary button at Left click. Without a left click, the user couldn't even restore it. The checks are in
 * the session itself, because every write to a button goes through it.
 */
export function lockPrimaryClick(session: MouseSession, product: MouseProduct): MouseSession {
  if (locked.has(session)) return session;
  const guard = (name: "setButtonAssignment" | (typeof GUARDED)[number], allowed: typeof isPrimaryClick) => {
    const operation = session[name] as ((index: number, value?: unknown) => Promise<unknown>) | undefined;
    // An operation that the session lacks stays missing, so callers can still test for it.
    if (!operation) return;
    // Being async, it turns a refusal into a rejected promise instead of an error thrown at the
    // call.
    const guarded = async (index: number, ...rest: [unknown?]) => {
      if (isPrimaryButton(product.spec, index) && !allowed(product, rest[0] as ButtonAction)) {
        throw new Error(PRIMARY_CLICK_LOCKED_MESSAGE);
      }
      // The original expects the session as its `this`.
      return operation.call(session, index, ...rest);
    };
    Object.defineProperty(session, name, { value: guarded, configurable: true, writable: true });
  };
  guard("setButtonAssignment", isPrimaryClick);
  // These are refused for the primary button whatever their value, even clearing a macro.
  for (const name of GUARDED) guard(name, () => false);
  locked.add(session);
  return session;
}
