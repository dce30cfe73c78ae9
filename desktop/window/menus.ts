/*
 * Builds the templates for the application menu and the tray menu from a set of facts and a set of
 * actions. The functions keep no state and don't touch Electron, so a menu shows the facts of the
 * moment it was built. Both menus share the helpers for the update items and the background check
 * box.
 */
import type { MenuItemConstructorOptions } from "electron";

export interface MenuFacts {
  readonly mac: boolean;
  readonly appName: string;
  /** True if the Microsoft Store updates the app. The menus then have no items for updates. */
  readonly storeBuild: boolean;
  readonly updateDownloaded: boolean;
  readonly keepRunning: boolean;
  readonly developerMenu: boolean;
  readonly windowVisible: boolean;
}

export interface MenuActions {
  checkForUpdates(): void;
  installUpdate(): void;
  setKeepRunning(enabled: boolean): void;
  hide(): void;
  open(): void;
  quit(): void;
}

type Item = MenuItemConstructorOptions;
const SEPARATOR: Item = { type: "separator" };

export function applicationMenu(facts: MenuFacts, actions: MenuActions): Item[] {
  const menus: Item[] = [];
  // There is no check for storeBuild here, because Store builds exist only on Windows.
  if (facts.mac) {
    menus.push({
      label: facts.appName,
      submenu: [{ role: "about" }, SEPARATOR, ...updateItems(facts, actions), SEPARATOR, { role: "quit" }],
    });
  }
  // On macOS the update items and "quit" are in the app's own menu, so File leaves them out and
  // ends with "close".
  menus.push({
    label: "File",
    submenu: [
      ...(facts.mac || facts.storeBuild ? [] : updateItems(facts, actions)),
      { id: "keep-running-background", ...keepRunningItem("Keep Running in Background", facts, actions) },
      { id: "hide-to-tray", label: "Hide to Tray", click: actions.hide },
      SEPARATOR,
      { role: facts.mac ? "close" : "quit" },
    ],
  });
  // On macOS, copying and pasting only works if a menu contains these commands.
  if (facts.mac) menus.push({ role: "editMenu" });
  if (facts.developerMenu) menus.push({ label: "View", submenu: DEVELOPER_ITEMS });
  return menus;
}

/**
 * Exactly one of the first two items is enabled, depending on windowVisible.
 */
export function trayMenu(facts: MenuFacts, actions: MenuActions): Item[] {
  return [
    { label: "Open Orvanta Studio", enabled: !facts.windowVisible, click: actions.open },
    { label: "Hide Orvanta Studio", enabled: facts.windowVisible, click: actions.hide },
    SEPARATOR,
    keepRunningItem("Keep running in background", facts, actions),
    ...(facts.storeBuild ? [] : updateItems(facts, actions)),
    SEPARATOR,
    { label: "Quit Orvanta Studio", click: actions.quit },
  ];
}

const DEVELOPER_ITEMS: Item[] = [
  { role: "reload" },
  { role: "toggleDevTools" },
  SEPARATOR,
  { role: "resetZoom" },
  { role: "zoomIn" },
  { role: "zoomOut" },
  SEPARATOR,
  { role: "togglefullscreen" },
];

function updateItems({ updateDownloaded }: MenuFacts, actions: MenuActions): Item[] {
  return [
    { label: "Check for Updates...", click: actions.checkForUpdates },
    { label: "Install Downloaded Update", enabled: updateDownloaded, click: actions.installUpdate },
  ];
}

/**
 * Electron switches the check mark before it calls click, so "checked" is already the wanted
 * value: with keepRunning false, a click calls setKeepRunning(true).
 */
function keepRunningItem(label: string, { keepRunning }: MenuFacts, { setKeepRunning }: MenuActions): Item {
  return { label, type: "checkbox", checked: keepRunning, click: ({ checked }) => setKeepRunning(checked) };
}
