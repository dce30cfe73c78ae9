import type { LayoutKey } from "../../registry/key-records";
import type { StudioDom } from "../../studio/core/dom";
import type { TypingState } from "../../studio/core/state/typing";

/** What the typing test is given of the page. */
export interface TypingTestContext {
  readonly typing: TypingState;
  readonly dom: StudioDom;
  setText(node: Node | null, value: unknown): void;
  /** The test is on screen, with nothing over it. */
  isActive(): boolean;
  /** The keyboard's keys, and how deep they are pressed, by index; depths in steps up to the full travel. */
  getLayout(): { readonly keys: readonly LayoutKey[] } | null;
  getLiveDepths(): ReadonlyMap<number, number>;
  getTravelMax(): number;
  /** Its files couldn't be fetched. The browser asks for them once a page. */
  reportMissing(): void;
}
