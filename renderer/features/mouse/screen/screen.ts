import type { MouseController } from "../../../core/controllers";
import { familyRailItems } from "../../../registry/lookups";
import type { MouseContext } from "../context";
import { MOUSE_IDS } from "../control-ids";
import { showText } from "../elements";
import { batteryView } from "./battery";
import { hasFocus } from "./focus";
import { createNotice } from "./notice";
import { createProductTexts } from "./product-texts";

export interface MouseScreen extends Pick<MouseController, "setSection"> {
  /** Draws everything: the connection, all panels and the status line. */
  render(): void;
  /** Draws the badge, and enables the controls that can be used. */
  renderConnection(): void;
  /** Draws all panels from the workspace's settings. */
  renderSettings(): void;
  renderBattery(): void;
  /** Shows how far the main buttons are pressed, if the mouse reports it. */
  renderTriggerRoutes(): void;
  /** Sets the status line. */
  setActionMessage(message: string): void;
}

export function createMouseScreen(context: MouseContext): MouseScreen {
  const { dom, state, ports, product, session, ready, parts } = context;
  const renderProduct = createProductTexts(context);
  const renderNotice = createNotice(context);
  const grid = dom.tormakMouseWorkspace.querySelector(".tormak-stat-grid");

  const hasSection = (section: string) =>
    familyRailItems("tormak-mouse", product().spec.modelKey).some(({ id }) => id === section);

  function setActionMessage(message: string): void {
    state.actionMessage = message;
    showText("tormakMouseActionStatus", message);
    showText("tormakMouseInlineStatus", message);
    renderNotice();
  }

  function renderConnection(): void {
    const { connected } = session();
    const badge = document.getElementById("tormakMouseConnectionBadge");
    badge?.classList.toggle("is-connected", connected);
    badge?.classList.toggle("is-busy", state.busy || state.connecting);
    const text = connected ? "Mouse connected" : "Mouse not connected";
    showText("tormakMouseConnectionLabel", state.connecting ? "Connecting…" : text);
    const isIdle = ready() && !state.connecting;
    const isWriting = connected && state.busy;
    for (const control of document.querySelectorAll<HTMLInputElement>("[data-mouse-requires-device]")) {
      control.disabled = !isIdle && !(isWriting && staysUsable(control));
    }
  }

  function renderBattery(): void {
    const view = batteryView(state.settings);
    showText("tormakMouseBattery", view.text);
    const battery = document.getElementById(MOUSE_IDS.batteryStatus);
    if (!battery) return;
    battery.ariaLabel = view.name;
    battery.style.setProperty("--battery-ratio", String(view.fill));
    battery.classList.toggle("is-low", view.isLow);
    battery.classList.toggle("is-charging", view.isCharging);
    battery.classList.toggle("is-wired", view.isWired);
  }

  function renderTriggerRoutes(): void {
    const { left, right } = state.settings.buttons.trigger;
    showText(MOUSE_IDS.leftHallClick.route, `${left.route}/255`);
    showText(MOUSE_IDS.rightHallClick.route, `${right.route}/255`);
  }

  function renderFacts(): void {
    const { sensor, identity, version } = state.settings;
    showText("tormakMouseSensorName", sensor.name || `PAW${sensor.id}`);
    showText("tormakMouseTransport", identity.wired ? "Wired" : "Wireless");
    showText(MOUSE_IDS.deviceFirmware, version.device);
    showText(MOUSE_IDS.dongleFirmware, version.dongle);
    showText(MOUSE_IDS.factoryIdentity, `CID ${identity.cid} · MID ${identity.mid}`);
  }

  /** Widens the last tile if their number is odd, so that it fills its row. */
  function balanceStatGrid(): void {
    const tiles = [...(grid?.children ?? [])] as HTMLElement[];
    const shown = tiles.filter(({ hidden }) => !hidden);
    const wide = shown.length % 2 === 1 ? shown.at(-1) : null;
    for (const tile of tiles) tile.classList.toggle("is-wide", tile === wide);
  }

  function renderSettings(): void {
    renderProduct();
    renderFacts();
    renderBattery();
    renderTriggerRoutes();
    parts.renderSettingsPanels();
    parts.renderAssignments();
    parts.renderDpiStages();
    parts.renderAdvancedActions();
    parts.renderButtonSummary();
    balanceStatGrid();
    parts.renderModelView();
    parts.renderControlPopover();
  }

  return {
    renderConnection,
    renderSettings,
    renderBattery,
    renderTriggerRoutes,
    setActionMessage,

    render() {
      renderConnection();
      renderSettings();
      setActionMessage(state.actionMessage);
    },

    setSection(section) {
      state.section = hasSection(section) ? section : "overview";
      for (const panel of dom.tormakMousePanels) panel.hidden = panel.dataset.mousePanel !== state.section;
      // The rail and the page may belong to another device.
      if (!state.visible) return;
      for (const item of document.querySelectorAll<HTMLElement>("[data-rail-item]")) {
        item.classList.toggle("is-active", item.dataset.railItem === state.section);
      }
      ports.onSectionChange(state.section);
    },
  };
}

/**
 * Returns true if a control stays enabled during a write: the one that the user is in, which would lose the focus at
 * every step, and the settings of effects that aren't shown yet.
 */
function staysUsable(control: HTMLElement): boolean {
  return hasFocus(control) || control.closest("[data-light-group][hidden]") !== null;
}
