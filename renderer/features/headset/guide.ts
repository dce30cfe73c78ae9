/*
 * Explains a control of the 3D model in a card beside the click, and keeps the card in place when
 * the stage changes its size. Showing a guide stores its control in `state.guide` and the point in
 * `clicked`, fills the card and then places it. A resize asks the viewer for the control's new
 * point and places the card again. Hiding clears `state.guide`, which also makes later resizes do
 * nothing.
 */
import { setText } from "../../core/texts";
import type { HeadsetContext } from "./context";
import { type Guide, type GuideAction, OV_CORDA_CONTROL_GUIDES } from "./control-guides";
import { guidePlace } from "./guide-place";

/** A point in the window, in pixels. */
interface Point {
  readonly x: number;
  readonly y: number;
}

export interface ControlGuide {
  /** Explains a control of the model, next to the click. Returns false if there is no explanation. */
  showControlGuide(control: string, point?: Point | null): boolean;
  hideControlGuide(): void;
}

export function createControlGuide({ dom, state, parts }: HeadsetContext): ControlGuide {
  const { ovCordaViewer: stage, ovCordaControlGuide: card, ovCordaControlGuideAction: button } = dom;
  let clicked: Point | null = null;

  const actions: Readonly<Record<GuideAction, () => Promise<boolean>>> = {
    "microphone-test": () => parts.startMicrophone(),
    "left-tone": () => parts.playChannel("left"),
  };

  dom.ovCordaControlGuideClose.addEventListener("click", hide);
  button.addEventListener("click", () => {
    // Looked up at the click, so one listener serves whichever guide is open.
    const { action } = guideOf(state.guide) ?? {};
    if (action) void actions[action.id]();
  });
  new ResizeObserver(follow).observe(stage);

  function show(control: string, point: Point | null = null): boolean {
    const guide = guideOf(control);
    if (!guide) return false;
    const { section, title, items, action } = guide;
    state.guide = control;
    clicked = point;
    // Choosing a section otherwise closes the guide, which is just being opened here.
    parts.setSection(section, { preserveGuide: true });
    setText(dom.ovCordaControlGuideTitle, title);
    dom.ovCordaControlGuideList.replaceChildren(...items.map(listItem));
    button.hidden = !action;
    button.textContent = action?.label ?? "";
    card.hidden = false;
    // The card must be filled and visible by now, because `place` skips a hidden card and measures
    // its size.
    place();
    parts.markControl(control);
    parts.setActionMessage([title, ...items].join(" · "));
    return true;
  }

  /** Places the card. Without a click, the style sheet places it. */
  function place(): void {
    card.removeAttribute("style");
    if (!clicked || card.hidden) return;
    const { left: stageLeft, top: stageTop, width, height } = stage.getBoundingClientRect();
    // The click is in window coordinates, the card's place in those of the stage: x 500 on a stage
    // that begins at 100 becomes 400.
    const { left, top } = guidePlace(
      { width, height },
      { width: card.offsetWidth, height: card.offsetHeight },
      { x: clicked.x - stageLeft, y: clicked.y - stageTop },
    );
    card.style.left = `${left}px`;
    card.style.top = `${top}px`;
  }

  /** Moves the guide along with its control when the stage changes its size. */
  function follow(): void {
    const viewer = parts.viewer();
    if (!state.guide || !clicked || !viewer) return;
    // The viewer needs its new size before it can tell where the control is now.
    viewer.resize();
    clicked = viewer.controlClientPoint(state.guide) ?? clicked;
    place();
  }

  function hide(): void {
    state.guide = null;
    // The model itself can't be used by keyboard, but its views can.
    const view = dom.ovCordaViewButtons.find(({ ariaPressed }) => ariaPressed === "true");
    // This comes before hiding, because a hidden element loses the focus and keyboard users would
    // start again at the top of the page.
    if (card.contains(document.activeElement)) view?.focus({ preventScroll: true });
    card.hidden = true;
    card.removeAttribute("style");
    parts.markControl(null);
  }

  return { showControlGuide: show, hideControlGuide: hide };
}

function guideOf(control: string | null): Guide | undefined {
  const guides: Readonly<Record<string, Guide>> = OV_CORDA_CONTROL_GUIDES;
  // Only own keys count, so a name such as "toString" isn't found on the prototype.
  return control !== null && Object.hasOwn(guides, control) ? guides[control] : undefined;
}

function listItem(text: string): HTMLLIElement {
  const item = document.createElement("li");
  item.textContent = text;
  return item;
}
