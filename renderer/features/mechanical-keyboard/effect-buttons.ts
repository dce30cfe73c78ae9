/*
 * Draws the effect choices as buttons and reports clicks on them. Each call of `show` replaces the
 * list of effects that the single click listener searches, rebuilds the buttons only if the groups
 * differ from the last ones, and then updates the state of the buttons in place. A click only
 * calls `choose`; the highlight moves when the caller passes the new mode to `show`.
 */
import type { LightingEffect } from "../../devices/lighting-effect";
import { followArrows } from "../../he-workspace/keymap/arrow-focus";
import { span } from "../../ui/span";

export interface EffectGroup {
  readonly label: string;
  readonly effects: readonly LightingEffect[];
}

export interface EffectButtons {
  /** Shows the effects by group. Empty groups are left out, and a single group gets no label. */
  show(groups: readonly EffectGroup[], chosen: number, enabled: boolean): void;
}

/** Creates a button for each effect. Together they are one stop of the Tab key. */
export function createEffectButtons(
  container: HTMLElement,
  choose: (effect: LightingEffect) => void,
): EffectButtons {
  const settleFocus = followArrows(container);
  // JSON of the groups last drawn. Even an empty list gives "[]", so the first call of `show`
  // differs from "" and draws.
  let drawn = "";
  let offered: readonly LightingEffect[] = [];

  container.addEventListener("click", ({ target }) => {
    const button = target instanceof Element ? target.closest("button") : null;
    // A click between the buttons leaves the right side undefined, which equals no string, so
    // nothing is chosen.
    const effect = offered.find(({ mode }) => String(mode) === button?.dataset.mode);
    if (effect) choose(effect);
  });

  return {
    show(groups, chosen, enabled) {
      offered = groups.flatMap(({ effects }) => effects);
      // Keep the buttons while the effects are the same, so that they keep the focus.
      const wanted = JSON.stringify(groups);
      if (drawn !== wanted) container.replaceChildren(...content(groups));
      drawn = wanted;
      for (const button of container.querySelectorAll("button")) {
        const active = button.dataset.mode === String(chosen);
        button.classList.toggle("is-active", active);
        button.ariaPressed = String(active);
        button.disabled = !enabled;
      }
      // Comes last, when the buttons are in place and their disabled state is set.
      settleFocus();
    },
  };
}

function content(groups: readonly EffectGroup[]): HTMLElement[] {
  const shown = groups.filter(({ effects }) => effects.length > 0);
  // Counts the groups before the empty ones are dropped: two groups, one of them empty, still give
  // one section with a heading.
  if (groups.length === 1) return shown.flatMap(({ effects }) => effects.map(effectButton));
  return shown.map(({ label, effects }) => {
    const section = document.createElement("section");
    const heading = document.createElement("h4");
    heading.append(`${label} `, span("effect-count", String(effects.length)));
    const grid = document.createElement("div");
    grid.className = "segments is-grid";
    grid.role = "group";
    grid.ariaLabel = label;
    grid.append(...effects.map(effectButton));
    section.append(heading, grid);
    return section;
  });
}

function effectButton({ mode, label }: LightingEffect): HTMLButtonElement {
  const button = document.createElement("button");
  button.type = "button";
  button.dataset.mode = String(mode);
  button.textContent = label;
  return button;
}
