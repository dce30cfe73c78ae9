/*
 * Connects the parts of the desktop app: window, tray, menus, background mode, sign-in, updates
 * and headset services. Parts and listeners are set up first, and the rest of the start waits
 * until Electron is ready. The parts share the loaded preferences and a quitting flag, which
 * together decide whether closing the window hides it or really closes it. Sign-in addresses from
 * start arguments, a second start, a system event or a link in the page all pass through one queue
 * that waits for the page. Menus are snapshots, so a change to a fact they show has to build them
 * again.
 */
import { join, resolve } from "node:path";
import type { BrowserWindow } from "electron";
import { ADDRESSES, APP_ID } from "../renderer/addresses";
import { createAppUpdates, type UpdatePorts } from "./app-updates";
import { AUTH_CALLBACK_SCHEME, authCallbackFromArgv } from "./auth-contract";
import { createBoxes } from "./boxes";
import { BACKGROUND_RESPONSE, PUSHES } from "./channel-names";
import { registerChannels } from "./channels";
import {
  DEFAULT_DESKTOP_PREFERENCES,
  DESKTOP_PREFERENCES_FILENAME,
  loadDesktopPreferences,
  saveDesktopPreferences,
} from "./desktop-preferences";
import type { ElectronApi } from "./electron-api";
import { createHeadsetAudio } from "./headset-audio";
import { createOvCordaDriverService } from "./headset-driver";
import { createHeadsetEqualizer } from "./headset-equalizer";
import { createHidGrants, HID_GRANTS_FILENAME } from "./hid/grants";
import { createHidAccess } from "./hid/hid-access";
import type { Host } from "./host";
import { launchOptions } from "./launch-options";
import { createFetch } from "./network";
import { createAuthCallbacks } from "./sign-in/auth-callbacks";
import { guardLinks } from "./sign-in/links";
import { usesMicrosoftStoreUpdates } from "./store-updates";
import { isTrustedRenderer } from "./trusted-page";
import { createBackgroundMode } from "./window/background-mode";
import { applicationMenu, type MenuActions, type MenuFacts, trayMenu } from "./window/menus";
import { createStudioWindow } from "./window/studio-window";
import { createStudioTray } from "./window/tray";

const AUTOMATIC_UPDATE_CHECK_DELAY_MS = 5000;

/** Creates all parts of the shell and starts it. */
export function startShell(
  electron: ElectronApi,
  host: Host,
  loadUpdateClient: UpdatePorts["loadClient"],
): void {
  const { app, ipcMain, Menu, shell } = electron;
  const options = launchOptions(host);
  if (options.rProPreview) {
    // Do this before anything reads the folder: the preview has its own device permissions, preferences and page
    // storage.
    app.setPath("userData", join(app.getPath("appData"), "Orvanta Studio R PRO Preview"));
  }
  // Electron ties this lock to the userData folder, so it has to be requested after the preview
  // has moved that folder. The preview can then run beside the normal studio.
  if (!app.requestSingleInstanceLock()) {
    app.quit(); // the system informs the running studio about this start
    return;
  }

  const userFile = (name: string) => join(app.getPath("userData"), name);
  // The defaults hold until the ready handler loads the saved file. Saving replaces the whole
  // object, so read this variable at the time of use and don't keep a copy.
  let preferences = DEFAULT_DESKTOP_PREFERENCES;
  let quitting = false;

  const fetch = createFetch(electron.net);
  const audio = createHeadsetAudio(host);
  const grants = createHidGrants(() => userFile(HID_GRANTS_FILENAME));
  const tray = createStudioTray(electron, host);

  // The callbacks use authCallbacks and background, constants that are declared further down. They
  // must not run before those lines have been reached, so create() can't be called here.
  const studioWindow = createStudioWindow(electron, {
    folders: host.folders,
    pageQuery: options.pageQuery,
    hidden: options.hidden,
    wire: wireWindow,
    pageLoaded() {
      authCallbacks.flushAuthCallback();
      tellPage(false, "window");
    },
    closed() {
      // Otherwise a question to the closed page would stay open until its time limit of four
      // seconds, and requests to hide a new window would be ignored meanwhile.
      background.refuse("The Studio window closed.");
      buildTrayMenu();
    },
  });
  const boxes = createBoxes(electron, studioWindow.visible);
  const hidAccess = createHidAccess({ window: studioWindow.current, boxes, grants });

  const background = createBackgroundMode({
    pageIsReady: studioWindow.pageIsReady,
    askPage: (request) => studioWindow.send(PUSHES.prepareBackground, request),
    pageStays: () => tellPage(false, "window"),
    isVisible: () => studioWindow.visible() !== null,
    hide() {
      const window = studioWindow.current();
      if (!window) return false;
      window.hide();
      audio.stopOvCordaAudioWorker();
      // The window's own "hide" listener reports the reason "window". This message tells the page
      // that it went to the tray.
      tellPage(true, "tray");
      buildTrayMenu();
      return true;
    },
    async explain(message) {
      if (quitting) return; // the window won't be hidden anymore
      await boxes.ask({ type: "info", title: "Orvanta Studio must stay open", message, buttons: ["OK"] });
    },
  });

  const authCallbacks = createAuthCallbacks({
    pageIsReady: studioWindow.pageIsReady,
    deliver(url) {
      studioWindow.send(PUSHES.authCallback, url);
      focusMainWindow();
    },
  });

  const updates = createAppUpdates(host, {
    loadClient: loadUpdateClient,
    send: (status) => studioWindow.send(PUSHES.updateStatus, status),
    openStore: () => shell.openExternal(ADDRESSES.storePage),
    ask: boxes.ask,
    tell: boxes.tell,
    downloaded: buildMenus,
    // While the flag is true, the "close" listener lets the window close instead of hiding it.
    // Passing false brings back the normal behavior.
    quitting(now) {
      quitting = now;
    },
  });

  // Drops the message if the page isn't ready. Nothing is lost at a page load, because pageLoaded
  // sends the state again.
  function tellPage(backgrounded: boolean, reason: "window" | "minimize" | "tray"): void {
    if (studioWindow.pageIsReady()) studioWindow.send(PUSHES.backgroundState, { backgrounded, reason });
  }

  function wireWindow(window: BrowserWindow): void {
    hidAccess.wire(window.webContents.session);
    guardLinks(window.webContents, {
      signIn: authCallbacks.queueAuthCallback,
      openExternal: (url) => shell.openExternal(url),
    });
    window.on("close", (event) => {
      if (quitting || !preferences.keepRunningInBackground) return;
      // This must happen before any waiting, because Electron reads the result as soon as the
      // listener returns. The page is asked afterwards, and if it refuses, the window simply stays
      // open.
      event.preventDefault();
      void background.hideMainWindow();
    });
    window.on("show", () => {
      tellPage(false, "window");
      buildTrayMenu();
    });
    window.on("hide", () => {
      audio.stopOvCordaAudioWorker();
      tellPage(true, "window");
      buildTrayMenu();
    });
    window.on("minimize", () => {
      audio.stopOvCordaAudioWorker();
      tellPage(true, "minimize");
    });
    window.on("restore", () => tellPage(false, "window"));
  }

  function focusMainWindow(): void {
    const window = studioWindow.current();
    if (!window) {
      studioWindow.create();
      return;
    }
    if (window.isMinimized()) window.restore();
    window.show();
    window.focus();
    tellPage(false, "window");
    buildTrayMenu();
  }

  function setKeepRunningInBackground(keepRunningInBackground: boolean): void {
    try {
      // If saving throws, the assignment doesn't happen and the old preferences stay in force, as
      // the message below says.
      preferences = saveDesktopPreferences(userFile(DESKTOP_PREFERENCES_FILENAME), {
        keepRunningInBackground,
      });
    } catch (error) {
      console.warn("Could not save the desktop preferences:", error);
      boxes.tell({
        type: "error",
        title: "Setting not saved",
        message: "Orvanta Studio could not save this setting, so it stays as it was.",
        buttons: ["OK"],
      });
    }
    // Also needed after a failure: Electron has already switched the clicked check mark, and only
    // new menus show the real setting again. It also keeps the application menu and the tray menu
    // in step.
    buildMenus(); // update the check marks
  }

  const menuActions: MenuActions = {
    checkForUpdates: () => void updates.checkForUpdates(true),
    installUpdate: () => void updates.installDownloadedUpdate(),
    setKeepRunning: setKeepRunningInBackground,
    hide: () => void background.hideMainWindow(),
    open: focusMainWindow,
    quit: () => app.quit(),
  };

  // Collects the current values at each build. Only the tray menu uses windowVisible, so showing
  // or hiding the window needs just buildTrayMenu, while a changed preference or a downloaded
  // update needs buildMenus.
  function menuFacts(): MenuFacts {
    return {
      mac: host.platform === "darwin",
      appName: app.name,
      storeBuild: usesMicrosoftStoreUpdates(host),
      updateDownloaded: updates.updateDownloaded(),
      keepRunning: preferences.keepRunningInBackground,
      developerMenu: !host.packaged && host.env.OV_DESKTOP_DEVELOPER_MENU === "1",
      windowVisible: studioWindow.visible() !== null,
    };
  }

  function buildTrayMenu(): void {
    tray.setMenu(trayMenu(menuFacts(), menuActions));
  }

  function buildMenus(): void {
    Menu.setApplicationMenu(Menu.buildFromTemplate(applicationMenu(menuFacts(), menuActions)));
    buildTrayMenu();
  }

  // Chromium reads its switches while it starts, so this can't wait for the ready handler.
  if (host.env.OV_DISABLE_HID_BLOCKLIST === "1") app.commandLine.appendSwitch("disable-hid-blocklist");
  app.on("web-contents-created", (_event, contents) => {
    contents.on("will-attach-webview", (event) => event.preventDefault());
  });

  // Carries the page's answer back to the question that background mode asked. Messages from other
  // senders are dropped here, and answer() ignores an id that isn't the pending one.
  ipcMain.on(BACKGROUND_RESPONSE, (event, id, decision) => {
    if (isTrustedRenderer(event, studioWindow.current()?.webContents)) background.answer(id, decision);
  });
  registerChannels(electron, {
    host,
    fetch,
    updates,
    audio,
    equalizer: createHeadsetEqualizer(host, audio),
    driver: createOvCordaDriverService(host, {
      fetchImpl: fetch,
      localPackagePath: host.packaged ? "" : (host.env.OV_CORDA_DRIVER_PACKAGE ?? "").trim(),
      bundledPackageDirectory: host.folders.driverRelease,
      dryRun: !host.packaged && host.env.OV_CORDA_DRIVER_DRY_RUN === "1",
    }),
    // A function and not a value, because the window can be closed and created again while these
    // handlers stay registered.
    page: () => studioWindow.current()?.webContents,
  });

  // Having this listener turns off Electron's default of quitting with the last window. With the
  // background setting on, the app therefore lives on in the tray.
  app.on("window-all-closed", () => {
    if (host.platform !== "darwin" && !preferences.keepRunningInBackground) app.quit();
  });
  app.on("before-quit", () => {
    // Electron sends this event before it closes the windows, so the "close" listener already sees
    // the flag and doesn't hold up the quit. The flag also keeps explain() from showing a message
    // about the refusal below.
    quitting = true;
    background.refuse("Orvanta Studio is quitting.");
    audio.stopOvCordaAudioWorker();
  });
  app.on("quit", tray.destroy);

  app.on("second-instance", (_event, argv) => {
    // On Windows and Linux, the browser hands over the sign-in address by starting the app again
    // with it as an argument. A start without such an address leaves the queue as it was and just
    // brings the window forward.
    authCallbacks.queueAuthCallback(authCallbackFromArgv(argv));
    focusMainWindow();
  });
  // macOS sends addresses as this event, possibly before the app is ready, so the listener is
  // registered early. The queue keeps the address until the page has loaded.
  app.on("open-url", (event, url) => {
    if (authCallbacks.queueAuthCallback(url)) event.preventDefault();
  });

  void app.whenReady().then(() => {
    app.setName("Orvanta Studio");
    // Windows only shows notifications of apps with a known id. Apps from the Store have their own.
    if (host.platform === "win32" && host.packaged && !host.storeBuild) app.setAppUserModelId(APP_ID);
    registerAuthProtocol();
    grants.loadHidGrants();
    // Must come before buildMenus, which takes the check marks from it, and before the window
    // exists, whose "close" listener reads it.
    preferences = loadDesktopPreferences(userFile(DESKTOP_PREFERENCES_FILENAME));
    tray.create(focusMainWindow);
    buildMenus();
    // No page is loaded yet, so the address waits in the queue and pageLoaded delivers it.
    authCallbacks.queueAuthCallback(authCallbackFromArgv(host.argv));
    studioWindow.create();
    // Check later, because loading the update client takes a while and the window should appear first.
    setTimeout(() => void updates.checkForUpdates(), AUTOMATIC_UPDATE_CHECK_DELAY_MS);
    // Registered only now because focusMainWindow may create a window, which Electron allows only
    // after it is ready.
    app.on("activate", focusMainWindow);
  });

  /** Registers the studio for the address that the browser opens after a sign-in. */
  function registerAuthProtocol(): void {
    // A bare runtime needs the app's folder as an argument. With argv ["electron", "."], the
    // system is told to run execPath with the absolute path of ".", since it may start the command
    // from a different working folder.
    const [, appFolder] = host.argv;
    if (host.bareRuntime && appFolder) {
      app.setAsDefaultProtocolClient(AUTH_CALLBACK_SCHEME, host.execPath, [resolve(appFolder)]);
    } else {
      app.setAsDefaultProtocolClient(AUTH_CALLBACK_SCHEME);
    }
  }
}
