import type { SuspendOptions } from "../../core/controllers";
import { lastingStorage } from "../../core/lasting-storage";
import type { MouseModelViewer } from "../../device-3d/mouse-viewer";
import type { MouseLightingPreview } from "../../devices/mouse/viewer-config";
import { productPicture } from "../../registry/product-picture";
import { buttonsOfControl } from "./buttons/button-actions";
import type { MouseContext } from "./context";
import { MOUSE_IDS } from "./control-ids";
import { control, showText } from "./elements";
import { createFinishMenu } from "./finish-menu";

/** The live 3D mouse. Its viewer loads when the workspace is first shown. */
export interface ModelView {
  /** Returns null until the viewer has loaded. */
  viewer(): MouseModelViewer | null;
  /** Returns the finish that was remembered for the model, or an empty text. */
  storedSkin(modelKey: string): string;
  /** Sets the finish and returns the one used. Remembers it, unless `persist` is false. */
  setSkin(skin: string, options?: { persist?: boolean }): string;
  /** Updates the viewer with the model, the finish, the settings and whether the workspace is shown. */
  syncViewer(): void;
  suspendViewer(suspended: boolean, options?: SuspendOptions): void;
  /** Shows the lights. Does nothing while there is no viewer. */
  showLighting(preview: MouseLightingPreview | null): void;
  /** Draws the menu of finishes and the names of the hotspots. Part of every full render. */
  renderModelView(): void;
  /** Turns the model to show the control best. Returns true if it had to turn. */
  revealControl(control: string): boolean;
  /** Returns from a view that is only used for one control. */
  leaveHiddenView(): void;
  controlLabel(control: string): string;
}

const SKIN_STORAGE_PREFIX = "ov-mouse-skin:";
/** Lists whose rows belong to controls of the model. */
const CONTROL_LISTS = [MOUSE_IDS.buttonSummary, MOUSE_IDS.assignments];

export function createModelView(context: MouseContext): ModelView {
  const { dom, state, product, parts, ports, texts } = context;
  const container = control("tormakMouseViewer", HTMLElement);
  const viewSwitch = control("tormakMouseViewSwitch", HTMLElement);
  const { renderFinishMenu } = createFinishMenu(context);
  let viewer: MouseModelViewer | null = null;
  let isRequested = false;
  let drawnModel = "";

  for (const id of CONTROL_LISTS) {
    const list = control(id, HTMLElement);
    list.addEventListener("pointerover", ({ target }) => {
      const row = (target as Element).closest<HTMLElement>("[data-mouse-control]");
      viewer?.highlightControl(row?.dataset.mouseControl ?? null);
    });
    list.addEventListener("pointerleave", () => viewer?.highlightControl(null));
  }

  function markHoveredControl(hovered: string | null): void {
    for (const row of dom.tormakMouseWorkspace.querySelectorAll<HTMLElement>("[data-mouse-control]")) {
      row.classList.toggle("is-model-hover", row.dataset.mouseControl === hovered);
    }
  }

  function controlLabel(part: string): string {
    return product().spec.viewer.controls[part]?.label ?? buttonsOfControl(product(), part)[0]?.label ?? part;
  }

  function describeControl(part: string): string {
    const [button] = buttonsOfControl(product(), part);
    return button ? `${controlLabel(part)} · ${parts.assignmentLabel(button.index)}` : controlLabel(part);
  }

  /** Loads the viewer. The 3D library is too large to load before there is a mouse to show. */
  async function loadViewer(): Promise<void> {
    isRequested = true;
    try {
      const { MouseModelViewer } = await import("../../device-3d/mouse-viewer");
      viewer = new MouseModelViewer({
        container,
        canvasHost: control("tormakMouseViewerCanvas", HTMLElement),
        status: document.getElementById("tormakMouseViewerStatus"),
        tooltip: document.getElementById("tormakMouseModelTooltip"),
        hotspotLayer: document.getElementById("tormakMouseHotspots"),
        config: product().spec.viewer,
        picture: (skin) => productPicture(product().spec.modelKey, skin),
        onViewChange: renderViewButtons,
        onControlActivate: (part, point) => parts.openControlPopover(part, { point }),
        onControlHover: markHoveredControl,
        onEmptyClick: () => parts.closeControlPopover(),
        describeControl,
      });
      if (state.backgrounded) viewer.setSuspended(true);
      syncViewer();
    } catch (error) {
      showText("tormakMouseViewerStatus", "3D view failed to load");
      ports.log("3D view failed", texts.errorMessage(error));
    }
  }

  function syncViewer(): void {
    if (state.visible && !isRequested) void loadViewer();
    viewer?.setConfig(product().spec.viewer);
    viewer?.setSkin(state.skin);
    viewer?.setVisible(state.visible);
    viewer?.setLighting(parts.lightingPreview());
    renderViewButtons();
  }

  function createViewButton(id: string, label: string): HTMLButtonElement {
    const button = document.createElement("button");
    button.type = "button";
    button.dataset.mouseView = id;
    button.textContent = label;
    button.addEventListener("click", () => {
      state.returnView = null;
      parts.closeControlPopover();
      viewer?.setView(id);
    });
    return button;
  }

  /** Draws the view buttons. During a view that is only used for one control, the previous one stays marked. */
  function renderViewButtons(view = viewer?.view ?? product().spec.viewer.defaultView): void {
    const { modelKey, viewer: config } = product().spec;
    if (drawnModel !== modelKey) {
      drawnModel = modelKey;
      const views = Object.entries(config.views).filter(([, { hidden }]) => !hidden);
      viewSwitch.replaceChildren(...views.map(([id, { label }]) => createViewButton(id, label)));
    }
    for (const button of viewSwitch.querySelectorAll("button")) {
      const isShown = button.dataset.mouseView === (state.returnView ?? view);
      button.classList.toggle("is-active", isShown);
      button.ariaPressed = String(isShown);
    }
  }

  return {
    viewer: () => viewer,
    syncViewer,
    controlLabel,

    storedSkin(modelKey) {
      try {
        return localStorage.getItem(SKIN_STORAGE_PREFIX + modelKey) ?? "";
      } catch {
        return ""; // the browser blocks storage
      }
    },

    setSkin(wanted, { persist = true } = {}) {
      const { modelKey, viewer: config } = product().spec;
      const skin = Object.hasOwn(config.models, wanted) ? wanted : config.defaultSkin;
      state.skin = skin;
      if (persist) {
        try {
          lastingStorage.setItem(SKIN_STORAGE_PREFIX + modelKey, skin);
        } catch (error) {
          ports.log("Mouse finish not saved", texts.errorMessage(error));
        }
      }
      renderFinishMenu();
      viewer?.setConfig(config);
      viewer?.setSkin(skin);
      ports.onSkinChange();
      return skin;
    },

    suspendViewer: (suspended, options) => viewer?.setSuspended(suspended, options),
    showLighting: (preview) => viewer?.setLighting(preview),

    renderModelView() {
      renderFinishMenu();
      viewer?.refreshHotspotLabels();
    },

    revealControl(part) {
      const view = viewer?.viewForControl(part);
      if (!viewer || !view || view === viewer.view) return false;
      if (!product().spec.viewer.views[view]?.hidden) state.returnView = null;
      else state.returnView ??= viewer.view;
      viewer.setView(view);
      return true;
    },

    leaveHiddenView() {
      const view = state.returnView;
      if (!view || !state.visible) return;
      state.returnView = null;
      viewer?.setView(view);
    },
  };
}
