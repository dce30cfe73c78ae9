/*
 * Puts the current model's names, panel descriptions and list entries on the screen. The returned
 * function reads the product anew on each call, so it can run again after the model changes.
 */
import type { MouseContext } from "../context";
import { MOUSE_IDS } from "../control-ids";
import { showText } from "../elements";

const BASIC_LIGHTING_MODES = [
  [0, "Off"],
  [1, "Rainbow flow"],
  [2, "Single breath"],
  [3, "Static"],
  [4, "Neon"],
  [5, "Rainbow breath"],
  [6, "Fixed rainbow"],
] as const;

/** Returns a function that shows the model's names on the screen and fills its lists. */
export function createProductTexts({ dom, product, parts }: MouseContext): () => void {
  const { tormakMouseWorkspace: workspace, tormakMousePanels: panels } = dom;
  // The descriptions that the page came with. Without them, a model that has no text of its own
  // would keep the previous model's.
  const ownDescriptions = new Map<HTMLElement, string>();

  const accessibleNames: readonly (readonly [element: string, ending: string])[] = [
    [workspace.id, "workspace"],
    [MOUSE_IDS.stage, "live overview"],
    ["tormakMousePanelStack", "settings"],
    ["tormakMouseConnectionBadge", "connection status"],
    ["tormakMouseActivityLogMount", "activity"],
  ];

  function renderPanelCopy(): void {
    const { panelCopy = {} } = product();
    for (const panel of panels) {
      const line = panel.querySelector<HTMLElement>(".panel-head > p:not(.eyebrow, [id])");
      if (!line) continue;
      // Only the first call reads the text from the page. Later it may already be a model's.
      const own = ownDescriptions.get(line) ?? line.textContent ?? "";
      ownDescriptions.set(line, own);
      // A model can hide a line with an empty text, whereas a missing entry brings back the page's
      // own.
      const text = panelCopy[panel.dataset.mousePanel ?? ""] ?? own;
      line.hidden = text === "";
      if (text) showText(line, text);
    }
  }

  return () => {
    const { spec, lightingModes = BASIC_LIGHTING_MODES } = product();
    const { displayName, modelKey, hardwareProfiles } = spec;
    showText(MOUSE_IDS.productName, displayName);
    showText(MOUSE_IDS.deviceName, displayName);
    showText(workspace.querySelector("[data-mouse-product-name]"), displayName.replace(/^OV\s+/, ""));
    for (const [id, ending] of accessibleNames) {
      document.getElementById(id)?.setAttribute("aria-label", `${displayName} ${ending}`);
    }
    renderPanelCopy();

    // Values count from 0 and labels from 1, so two slots give 0 as "Profile 1" and 1 as "Profile
    // 2".
    const slots = Array.from(
      { length: hardwareProfiles },
      (_, slot) => [slot, `Profile ${slot + 1}`] as const,
    );
    // The key includes the model, so the list is refilled only when the model changes.
    parts.configureSelect(MOUSE_IDS.hardwareProfile, slots, `${modelKey}:profiles`);
    parts.configureSelect(MOUSE_IDS.lightingMode, lightingModes, `${modelKey}:lighting`);
  };
}
