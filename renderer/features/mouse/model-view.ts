import type { MouseModelViewer } from "../../device-3d/mouse-viewer";
import type { MouseLightingPreview } from "../../devices/mouse/viewer-config";
import { productPicture } from "../../registry/product-picture";
import type { SuspendOptions } from "../../studio/core/controllers";
import { buttonsOfControl } from "./buttons/button-actions";
import type { MouseContext } from "./context";
import { MOUSE_IDS } from "./control-ids";
import { control, showText } from "./elements";
import { createFinishMenu } from "./finish-menu";

/** The live 3D mouse. Its view is loaded and made when the workspace is shown first. */
export interface ModelView {
  /** Null until it has been loaded. */
  viewer(): MouseModelViewer | null;
  /** The finish that was remembered for the model; empty for none. */
  storedSkin(modelKey: string): string;
  /** Gives the finish that it became; remembered unless `persist` says no. */
  setSkin(skin: string, options?: { persist?: boolean }): string;
  /** Brings the view in line with the model, the finish, the settings and whether the workspace is shown. */
  syncViewer(): void;
  suspendViewer(suspended: boolean, options?: SuspendOptions): void;
  /** Nothing while there is no view. */
  showLighting(preview: MouseLightingPreview | null): void;
  /** Part of every full render: the menu of finishes and the names of the hotspots. */
  renderModelView(): void;
  /** Turns the model to where the control is best seen. True when it had to. */
  revealControl(control: string): boolean;
  /** Turns back from a view that only one control has. */
  leaveHiddenView(): void;
  controlLabel(control: string): string;
}

const SKIN_STORAGE_PREFIX = "ov-mouse-skin:";
/** Lists whose rows stand for controls of the model. */
const CONTROL_LISTS = [MOUSE_IDS.buttonSummary, MOUSE_IDS.assignments];

export function createModelView(context: MouseContext): ModelView {
  const { dom, state, product, parts, ports, texts } = context;
  const container = control("tormakMouseViewer", HTMLElement);
  const viewSwitch = control("tormakMouseViewSwitch", HTMLElement);
  const { renderFinishMenu, closeFinishMenu } = createFinishMenu(context);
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
    return product().viewer.controls[part]?.label ?? buttonsOfControl(product(), part)[0]?.label ?? part;
  }

  function describeControl(part: string): string {
    const [button] = buttonsOfControl(product(), part);
    return button ? `${controlLabel(part)} · ${parts.assignmentLabel(button.index)}` : controlLabel(part);
  }

  /** The 3D library is too large to load before there is a mouse to see. */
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
        config: product().viewer,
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
    viewer?.setConfig(product().viewer);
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

  /** A view that only one control has leaves the one before it marked. */
  function renderViewButtons(view = viewer?.view ?? product().viewer.defaultView): void {
    const { spec, viewer: config } = product();
    if (drawnModel !== spec.modelKey) {
      drawnModel = spec.modelKey;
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
        return ""; // a browser that keeps nothing
      }
    },

    setSkin(wanted, { persist = true } = {}) {
      const { spec, viewer: config } = product();
      const skin = Object.hasOwn(config.models, wanted) ? wanted : config.defaultSkin;
      state.skin = skin;
      if (persist) {
        try {
          localStorage.setItem(SKIN_STORAGE_PREFIX + spec.modelKey, skin);
        } catch (error) {
          ports.log("Mouse finish not remembered", texts.errorMessage(error));
        }
      }
      renderFinishMenu();
      closeFinishMenu();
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
      if (!product().viewer.views[view]?.hidden) state.returnView = null;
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
