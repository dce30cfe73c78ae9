/*
 * Lists the DPI stages and turns clicks and edits into writes to the mouse. Rendering picks the
 * stages, derives a layout from the product and settings, matches the rows to both and then fills
 * them from `state.settings`. A listener calls `activate` or `edit`, which hand `parts.mutate` a
 * write and a function that gives the settings to show, then render again. The rows outlive a
 * render, so `rows` and `shownLayout` must change together, which happens in `matchRows`.
 */
import type { StageChange } from "../../devices/mouse/mouse-session";
import type { DpiStage, MouseSettings } from "../../devices/mouse/mouse-settings";
import { tormakSensorSpec } from "../../devices/mouse/sensors";
import type { MouseContext } from "./context";
import { MOUSE_IDS } from "./control-ids";
import { createStageRow, type StageLayout, type StageRow } from "./dpi-row";

export interface DpiStages {
  renderDpiStages(): void;
}

const OTHER_SLOT = "The mouse is in another onboard profile now. Check its stages, then try again.";

export function createDpiStages({ state, product, session, parts }: MouseContext): DpiStages {
  const toolbar = document.getElementById(MOUSE_IDS.dpiToolbar);
  const list = document.getElementById(MOUSE_IDS.dpiStages);
  const rows: StageRow[] = [];
  // The model and layout that the present rows were built for, as JSON.
  let shownLayout = "";

  /** Returns the stages to list. If the mouse's number of stages can be changed, these are only the ones in use. */
  function listedStages({ dpiStages, dpiStageCount }: MouseSettings): DpiStage[] {
    // Models with a fixed number of stages list them all. Those not in use only lack the class
    // `is-configured`.
    if (product().spec.capabilities.configurableDpiStages !== true) return dpiStages;
    return dpiStages.filter(({ index, supported }) => supported && index < dpiStageCount);
  }

  function layout(): StageLayout {
    const { spec } = product();
    const { sensor, optional } = state.settings;
    // The sensor that the settings name comes first; the spec's sensor stands in if that id is 0
    // or empty.
    const { ranges } = tormakSensorSpec(sensor.id || spec.sensor);
    // One number field covers all ranges: the minimum and step come from the first range, the
    // maximum from the last. The ranges must therefore be in ascending order.
    return {
      hasSwitch: optional.dpiStageEnable === true,
      isSingleAxis: spec.capabilities.independentDpiAxes === false,
      min: ranges[0].min,
      max: ranges.at(-1)?.max ?? ranges[0].max,
      step: ranges[0].step,
    };
  }

  function renderToolbar({ hasSwitch, isSingleAxis }: StageLayout): void {
    parts.setFeature("dpi-stage-enable", hasSwitch);
    parts.setFeature("dpi-x-label", !isSingleAxis);
    parts.setFeature("dpi-y-axis", !isSingleAxis);
    parts.setFeature("dpi-single-label", isSingleAxis);
    toolbar?.classList.toggle("has-stage-enable", hasSwitch);
    toolbar?.classList.toggle("is-single-axis", isSingleAxis);
  }

  /**
   * Throws if the mouse has switched to another onboard profile. A stage is written as a whole, so its other values
   * must come from the same profile.
   */
  async function checkSlot(): Promise<void> {
    // A session without this method passes the check.
    if (await session().hasOtherProfile?.()) throw new Error(OTHER_SLOT);
  }

  function activate(index: number): void {
    const write = async () => {
      await checkSlot();
      // The count is raised first, so that the stage is within it when it becomes current. With 5
      // stages in use, index 6 sets the count to 7 and then selects 6. The count is read when the
      // write runs, not at the click.
      if (index >= state.settings.dpiStageCount) await session().setDpiStageCount(index + 1);
      await session().setCurrentDpiStage(index);
    };
    const shows = (settings: MouseSettings): MouseSettings => ({
      ...settings,
      currentDpiStage: index,
      dpiStages: settings.dpiStages.map((stage) =>
        stage.index === index ? { ...stage, enabled: true } : stage,
      ),
    });
    void parts.mutate("Active DPI stage", write, { shows });
    // Shows the new choice without waiting for the mouse.
    renderDpiStages();
  }

  function edit(index: number, change: StageChange): void {
    const shows = (settings: MouseSettings): MouseSettings => ({
      ...settings,
      dpiStages: settings.dpiStages.map((stage) => (stage.index === index ? { ...stage, ...change } : stage)),
    });
    const write = async () => {
      await checkSlot();
      // Read when the write runs, so changes made in the meantime are included. If X is set to 900
      // and then Y to 1000, the second write sends both. A stage without an `enabled` flag counts
      // as on.
      const { x, y, color, enabled = true } = state.settings.dpiStages[index] as DpiStage;
      await session().setDpiStage(index, { x, y, color, enabled });
    };
    const label = `DPI stage ${index + 1}`;
    // The key names the stage and the changed field, such as "DPI stage 2 x". A newer X can thus
    // replace a waiting X, but never a waiting Y or color.
    void parts.mutate(label, write, { replaces: `${label} ${Object.keys(change)}`, shows });
    renderDpiStages();
  }

  // The listeners keep this index for as long as the row exists, so a row can't be reused for
  // another stage.
  function addRow(index: number, layout: StageLayout): StageRow {
    const row = createStageRow(index, layout);
    const { button, x, y, color, enabled } = row;
    button.addEventListener("click", () => activate(index));
    // The names `x` and `y` double as the keys of the change. `y` is null on a single axis, hence
    // the optional calls.
    for (const [axis, field] of Object.entries({ x, y })) {
      field?.addEventListener("click", () => {
        const { dpiStages, currentDpiStage } = state.settings;
        // Clicking a stage's field doesn't switch on a stage that is off.
        if (index !== currentDpiStage && dpiStages[index]?.enabled !== false) activate(index);
      });
      // An emptied field gets its value back.
      field?.addEventListener("change", () => {
        // The value is a string, so "0" counts as a number and only "" restores the field. A
        // number field also reports "" for text that isn't a number.
        if (field.value) edit(index, { [axis]: Number(field.value) });
        else renderDpiStages();
      });
    }
    color.addEventListener("change", () => edit(index, { color: color.value }));
    enabled?.addEventListener("change", () => edit(index, { enabled: enabled.checked }));
    return row;
  }

  /** Keeps the rows that fit, because the user may be typing in one. */
  function matchRows(stages: readonly DpiStage[], layout: StageLayout): void {
    // The model is included because two models can share a layout and still need new rows.
    const wanted = JSON.stringify([product().spec.modelKey, layout]);
    const fits = ({ index }: StageRow, place: number) =>
      wanted === shownLayout && index === stages[place]?.index;
    // Everything from the first misfit on is removed, so the rows stay in order. If five rows meet
    // four stages, only the fifth goes; if the layout has changed, row 0 already fails and all go.
    const misfit = rows.findIndex((row, place) => !fits(row, place));
    if (misfit >= 0) for (const { element } of rows.splice(misfit)) element.remove();
    // Must come after the search above, which compares with the old layout. Set earlier, it would
    // make outdated rows seem to fit.
    shownLayout = wanted;
    for (const { index } of stages.slice(rows.length)) {
      const row = addRow(index, layout);
      rows.push(row);
      list?.append(row.element);
    }
  }

  function renderRow(row: StageRow, stage: DpiStage): void {
    const { dpiStageCount, currentDpiStage } = state.settings;
    const { capabilities } = product().spec;
    const isActive = stage.index === currentDpiStage;
    const isOn = stage.enabled !== false;
    row.element.classList.toggle("is-active", isActive);
    row.element.classList.toggle("is-configured", isOn && stage.index < dpiStageCount);
    row.button.style.setProperty("--dpi-color", stage.color);
    row.button.ariaPressed = String(isActive);
    // A plain assignment would overwrite a number that the user is still typing.
    parts.fillControl(row.x, stage.x);
    if (row.y) parts.fillControl(row.y, stage.y);
    parts.fillControl(row.color, stage.color);
    if (row.enabled) parts.fillControl(row.enabled, isOn, "checked");

    // Changes made during another write wait for it.
    const isUsable = session().connected;
    for (const control of [row.button, row.x, row.y]) if (control) control.disabled = !isUsable;
    row.color.disabled = !isUsable || capabilities.dpiColors === false;
    if (!row.enabled) return;
    // Some models need their active stage on. The user has to activate another stage before
    // switching this one off.
    const staysOn = isActive && capabilities.activeDpiStageRequired === true;
    row.enabled.disabled = !isUsable || staysOn;
    row.enabled.title = staysOn ? "The active stage stays on" : "";
  }

  function renderDpiStages(): void {
    const stages = listedStages(state.settings);
    const now = layout();
    renderToolbar(now);
    // Has to run before the loop, which relies on `rows[place]` belonging to `stages[place]`.
    matchRows(stages, now);
    for (const [place, stage] of stages.entries()) {
      const row = rows[place];
      if (row) renderRow(row, stage);
    }
  }

  return { renderDpiStages };
}
