/*
 * Shows key legends as HTML elements in a layer over the canvas. Content and place are updated
 * separately: new labels are compared with the old ones and rewrite just the nodes that differ,
 * while positions are projected from the keycaps through the camera. Records without a label node
 * are skipped in both.
 */
import { Vector3 } from "three";
import type { KeyLegend } from "../core/state/view";
import { requestRender } from "./frames";
import { recordsOf } from "./records";
import type { KeycapRecord, ViewerState } from "./viewer-state";

/** Height above the keycap's own node, which is at its base. */
const LABEL_LIFT = 0.01;
/** Distance outside the view at which a legend is still partly visible, in pixels. */
const MARGIN_X = 40;
const MARGIN_Y = 24;
/**
 * A text must be longer than this to be shortened. "ArrowLeft" has exactly 9 characters and stays
 * whole, while "ArrowRight" becomes "Right".
 */
const LONG_TEXT = 9;
/**
 * The classes that a legend may switch on. Others in its className are ignored.
 */
const STYLES = [
  ...["is-gamepad", "is-compact", "is-wide-key", "is-extra-wide-key"],
  ...["has-trigger-points", "is-inherited"],
];

export function createLabelNode({ labelLayer }: ViewerState, index: number): HTMLElement | null {
  if (!labelLayer) return null;
  const node = document.createElement("div");
  node.className = "keyboard-3d-legend";
  node.dataset.index = String(index);
  labelLayer.append(node);
  return node;
}

export function setKeyLabels(
  viewer: ViewerState,
  labels: Iterable<readonly [number, KeyLegend | string]>,
): void {
  const before = viewer.keyLabels;
  // If an index occurs twice, the last legend wins.
  viewer.keyLabels = new Map(labels);
  // Includes the old indices, so that a key whose legend was removed returns to its fallback.
  const indices = new Set([...before.keys(), ...viewer.keyLabels.keys()]);
  const changed = [...indices].filter(
    (index) => !isSameLegend(before.get(index), viewer.keyLabels.get(index)),
  );
  for (const record of recordsOf(viewer, changed)) updateRecordLabel(viewer, record);
  if (changed.length) requestRender(viewer);
}

/**
 * Legend objects are compared by content, so an equal object that was built anew doesn't rewrite
 * its node. A text never equals an object.
 */
function isSameLegend(one?: KeyLegend | string, other?: KeyLegend | string): boolean {
  if (typeof one !== "object" || typeof other !== "object") return one === other;
  const fields = ["className", "html", "label", "title"] as const;
  return fields.every((field) => one[field] === other[field]);
}

export function updateRecordLabel(viewer: ViewerState, record: KeycapRecord): void {
  const node = record.labelNode;
  if (!node) return;
  // An empty text also leads to the fallback, not to a blank key.
  const legend = viewer.keyLabels.get(record.index) || record.fallbackLabel;
  const styles = typeof legend === "string" ? [] : (legend.className ?? "").split(" ");
  // The node is reused, so styles of the previous legend have to be switched off too.
  for (const style of STYLES) node.classList.toggle(style, styles.includes(style));
  if (typeof legend === "string") {
    const text = legend.length > LONG_TEXT ? legend.replace("Arrow", "") : legend;
    node.textContent = text;
    node.title = text;
    // Removes the label that an earlier legend object may have left.
    node.ariaLabel = null;
    return;
  }
  node.innerHTML = legend.html ?? "";
  // Title and label stand in for each other when one is missing or empty.
  node.title = legend.title || legend.label || "";
  node.ariaLabel = legend.label || legend.title || "Gamepad control";
}

/**
 * Reused for all records to avoid new vectors in frequent updates. Its value holds for one turn of
 * the loop.
 */
const anchor = new Vector3();

/** Places legends over their keycaps. While a key goes down, its legend stays in place. */
export function updateLabelPositions(
  viewer: ViewerState,
  records: Iterable<KeycapRecord> = viewer.keyRecords.values(),
): void {
  const { labelLayer, camera, canvasHost } = viewer;
  const { clientWidth: width, clientHeight: height } = canvasHost;
  if (!labelLayer || !camera || !width || !height) return;
  for (const { root, currentPress, pressPulse, shineThroughLabelNode, labelNode } of records) {
    // Adds back what the press took from the height: a cap pressed from 0.01 to 0.0058 gives
    // 0.0058 + 0.01 + 0.0042 = 0.02, the same as at rest.
    root.getWorldPosition(anchor).y += LABEL_LIFT + Math.max(currentPress, 0.0015 * pressPulse);
    anchor.project(camera);
    // Projection gives -1 to 1 across the view, so 0.2 on a width of 800 is 480. For y the sign is
    // turned, because page coordinates grow downward.
    const x = (anchor.x / 2 + 0.5) * width;
    const y = (-anchor.y / 2 + 0.5) * height;
    // A z outside -1 to 1 is beyond the camera's near or far plane.
    const isSeen =
      Math.abs(anchor.z) < 1 &&
      x >= -MARGIN_X &&
      y >= -MARGIN_Y &&
      x <= width + MARGIN_X &&
      y <= height + MARGIN_Y;
    const transform = `translate(-50%, -50%) translate(${x.toFixed(1)}px, ${y.toFixed(1)}px)`;
    for (const node of [shineThroughLabelNode, labelNode]) {
      if (!node) continue;
      // The page is written to only on a change. A legend out of view keeps its old transform
      // until it is seen again.
      if (node.hidden === isSeen) node.hidden = !isSeen;
      if (isSeen && node.style.transform !== transform) node.style.transform = transform;
    }
  }
}

export function setLegendsVisible(viewer: ViewerState, visible: boolean): void {
  if (viewer.legendsVisible === visible) return;
  viewer.legendsVisible = visible;
  syncLegendLayerVisibility(viewer);
  requestRender(viewer);
}

/** Shows or hides the legends. Texts that replace printed legends always stay visible. */
export function syncLegendLayerVisibility({ labelLayer, legendsVisible, modelConfig }: ViewerState): void {
  // At most one of the two classes is set, so that the layer isn't hidden as a whole where it
  // holds replacement texts.
  const hasPrintedTexts = Boolean(modelConfig?.authoredLegends?.screenSpacePrimaryLabels);
  labelLayer?.classList.toggle("is-overlay-hidden", !legendsVisible && hasPrintedTexts);
  labelLayer?.classList.toggle("is-hidden", !legendsVisible && !hasPrintedTexts);
}
