/** Settings that all rows of a mouse's DPI stages share. */
export interface StageLayout {
  /**
   * Decides whether a row gets a checkbox. Without one, `enabled` of the row is null.
   */
  readonly hasSwitch: boolean;
  /**
   * If true, a row has only the `x` field, and `y` is null.
   */
  readonly isSingleAxis: boolean;
  readonly min: number;
  readonly max: number;
  readonly step: number;
}

/**
 * The controls of one row, kept so that they can be filled and listened to without searching the
 * page again.
 */
export interface StageRow {
  /** Number of the stage, from 0. */
  readonly index: number;
  readonly element: HTMLElement;
  readonly button: HTMLButtonElement;
  readonly enabled: HTMLInputElement | null;
  readonly x: HTMLInputElement;
  readonly y: HTMLInputElement | null;
  readonly color: HTMLInputElement;
}

/**
 * The row is neither on the page nor has listeners yet; the caller adds both. Labels count from 1
 * and data attributes from 0, so index 0 gives "DPI stage 1 X axis" and a `data-stage` of "0".
 */
export function createStageRow(index: number, layout: StageLayout): StageRow {
  const { hasSwitch, isSingleAxis, min, max, step } = layout;
  const name = `DPI stage ${index + 1}`;
  const dpi = (axis: string) =>
    input("number", "text-input", `${name}${axis}`, {
      min: String(min),
      max: String(max),
      step: String(step),
      inputMode: "numeric",
    });

  const button = document.createElement("button");
  button.type = "button";
  button.className = "tormak-dpi-stage-button";
  button.dataset.stage = String(index);
  button.append(document.createElement("span"), String(index + 1));

  const enabled = hasSwitch ? input("checkbox", "switch tormak-dpi-enabled", `${name} enabled`) : null;
  if (enabled) enabled.role = "switch";
  const x = dpi(isSingleAxis ? "" : " X axis");
  const y = isSingleAxis ? null : dpi(" Y axis");
  const color = input("color", "", `${name} color`);

  const element = document.createElement("div");
  element.className = "tormak-dpi-row";
  element.dataset.stage = String(index);
  element.classList.toggle("has-stage-enable", hasSwitch);
  element.classList.toggle("is-single-axis", isSingleAxis);
  // Controls that this layout lacks are null, which `append` would turn into the text "null".
  element.append(button, ...[enabled, x, y, color].filter((control) => control !== null));
  return { index, element, button, enabled, x, y, color };
}

function input(
  type: string,
  className: string,
  label: string,
  properties: Partial<Record<"min" | "max" | "step" | "inputMode", string>> = {},
): HTMLInputElement {
  const control = Object.assign(document.createElement("input"), { type, className, ...properties });
  // The field has no label element, so this is its accessible name. The page tests also find the
  // fields by it.
  control.ariaLabel = label;
  return control;
}
