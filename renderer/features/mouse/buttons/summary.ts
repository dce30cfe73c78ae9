/*
 * Shows what each button of the mouse does, along with the active DPI and the report rate. The
 * rows are built once per model and afterwards only their text changes, so `renderButtonSummary`
 * can be called after any change of state. A click on a row hands its control and button index to
 * the part that opens the control.
 */
import type { MouseButton } from "../../../devices/mouse/mouse-spec";
import { span } from "../../../ui/span";
import type { MouseContext } from "../context";
import { MOUSE_IDS } from "../control-ids";
import { control } from "../elements";

export interface ButtonSummary {
  /** Draws the overview's list of buttons, and the two numbers next to it. */
  renderButtonSummary(): void;
}

const figures = new Intl.NumberFormat("en-US");

export function createButtonSummary(context: MouseContext): ButtonSummary {
  const { state, product, parts } = context;
  const list = control(MOUSE_IDS.buttonSummary, HTMLElement);
  const activeDpi = control(MOUSE_IDS.activeDpi, HTMLElement);
  const reportRate = control(MOUSE_IDS.activeReportRate, HTMLElement);
  let drawnModel = "";

  function createRow({ index, id, control: part = id, label }: MouseButton): HTMLButtonElement {
    const row = document.createElement("button");
    row.type = "button";
    row.className = "mouse-button-summary-row";
    row.dataset.mouseControl = part;
    row.append(span("", label), document.createElement("strong"));
    row.addEventListener("click", () => parts.openControlFromList(part, index));
    return row;
  }

  return {
    renderButtonSummary() {
      const { buttons, modelKey } = product().spec;
      const { connected } = context.session();
      // `drawnModel` starts empty, so the first call builds the rows. Later calls keep them, and
      // their click listeners, until the model key differs.
      if (drawnModel !== modelKey) {
        drawnModel = modelKey;
        list.replaceChildren(...buttons.map(createRow));
      }
      // Labels are matched by position, so there must be exactly one `strong` per row, in the
      // order of the buttons.
      for (const [place, action] of [...list.querySelectorAll("strong")].entries()) {
        const button = buttons[place];
        action.textContent = connected && button ? parts.assignmentLabel(button.index) : "—";
      }

      const { dpiStages, currentDpiStage, reportRate: rate } = state.settings;
      // Stages count from 0 inside and from 1 on the page: index 2 with 1600 DPI reads "1,600 ·
      // stage 3". An index without a stage shows a dash.
      const stage = dpiStages[currentDpiStage];
      activeDpi.textContent = stage ? `${figures.format(stage.x)} · stage ${currentDpiStage + 1}` : "—";
      reportRate.textContent = `${figures.format(rate)} Hz`;
      parts.setFeature("quick-stats", connected);
    },
  };
}
