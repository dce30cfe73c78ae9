import type { ActivityLog } from "../../core/activity-log";
import type { StudioDom } from "../../core/dom";
import type { TypingState } from "../../core/state/typing";
import type { LayoutKey } from "../../registry/key-records";

/** The parts of the page that the typing test uses. */
export interface TypingTestContext {
  readonly typing: TypingState;
  readonly dom: StudioDom;
  readonly page: { readonly core: Pick<ActivityLog, "log"> };
  setText(node: Node | null, value: unknown): void;
  /** Returns true if the test is on screen and nothing covers it. */
  isActive(): boolean;
  /**
   * The keyboard's keys, and the depths of the pressed ones by index. Depths are in steps, up to the full
   * travel.
   */
  getLayout(): { readonly keys: readonly LayoutKey[] } | null;
  getLiveDepths(): ReadonlyMap<number, number>;
  getTravelMax(): number;
}
