import type { Studio } from "../../core/page";
import { errorMessage, setText } from "../../core/texts";
import { missesWebHid } from "../connection/missing-web-hid";
import { DEVICE_DISCOVERY_MESSAGE } from "../discovery/discovery";
import { DEVICES_ROUTE } from "../navigation/routes";
import { fetchJson, loadDataFiles, type ReadJson } from "./data-files";
import type { StartUpProgress } from "./gates";
import type { LateFirmware } from "./late-firmware";
import { openLocal3dWorkspace } from "./local-3d-workspace";

/** Steps that only the start itself takes. */
export type StartUpSteps = StartUpProgress & LateFirmware;

/**
 * Loads what the page needs, connects devices that are plugged in, and shows the right page. Never throws.
 */
export async function startStudio(
  studio: Studio,
  start: StartUpSteps,
  readJson: ReadJson = fetchJson,
): Promise<void> {
  try {
    await loadWorkspace(studio, start, readJson);
    if (!(await openLocal3dWorkspace(studio))) await connectAndRoute(studio);
  } catch (error) {
    endFailedStart(studio, start, error);
  }
}

async function loadWorkspace(studio: Studio, start: StartUpSteps, readJson: ReadJson): Promise<void> {
  const { state, dom, page } = studio;
  const { profiles } = page;
  // Both run in parallel to the rest. If the configuration fails to load, later calls request it again.
  profiles?.prefetchPublicAuthConfig().catch(() => {});
  void page.discovery.startDeviceDiscovery();
  await showAppVersion(dom.desktopTitlebarVersion);

  const sdk = page.core.ensureSdkForModel();
  // Errors are handled where the result is awaited below.
  sdk.catch(() => {});
  const missing = await loadDataFiles(state, readJson);
  // Load this after the files that the page needs to be drawn.
  const firmware = start.loadFirmware();
  await sdk;
  await page.readIn.setLayout(state.layoutName);
  if (missing.length > 0) throw new Error(`${missing.join(", ")} could not be read.`);

  // Load the account before the profiles, because some of them belong to only one user.
  const account = Promise.resolve(profiles?.initializeProfileAuth());
  await page.startUp.waitForAccount(account);
  await profiles?.loadStoredProfiles();
  // A keyboard that waits to be connected may be in the middle of an update.
  await firmware;
  start.settleLocalProfiles(true);
  await page.discovery.showLaunchDeviceList();
  await page.startUp.waitForAccount(account.then(() => welcomeAccount(studio, start)));
  await page.modes.applyLocalFirmwareValidationLayout();
  await page.firmware?.restorePendingFirmwareSession();

  drawKeyboardPanels(studio);
  page.gate.updateConnectionStatus();
  page.linuxSetup.syncLinuxSupport();
  document.body.dataset.activeTab = state.activeTab;
  page.trigger.updateTriggerReadout();
  page.ranges.syncRangeProgress();
  page.core.log("SDK ready", "hid-manager 1.0.11 build 20260429");
}

async function welcomeAccount({ state: { auth }, page }: Studio, start: StartUpSteps): Promise<void> {
  if (auth.ready) await page.profiles?.handleProfileAuthSession(auth.session);
  start.settleAccountStartup();
}

function drawKeyboardPanels({ page }: Studio): void {
  page.keymap.refreshKeySelects();
  page.keymap.renderKeyGroups();
  page.advanced.renderMacroModes();
  page.socd.renderSocdModes();
  page.advanced.renderAdvancedSummary();
  page.advanced.renderAdvancedRemapAvailability();
  page.lighting.renderLightingLayerControls();
  page.lighting.renderLightingPresets();
  page.lighting.renderLightingControls();
  page.performance.renderPerformanceControls();
  page.advanced.renderMacroSummary();
  page.socd.renderSocdSummary();
  page.gameLock.renderWinLockControls();
  page.performance.renderAxisControls();
  page.performance.renderCalibrationStatus();
}

async function showAppVersion(label: HTMLElement): Promise<void> {
  try {
    const version = String((await window.ovDesktop?.getAppVersion?.()) ?? "")
      .trim()
      .replace(/^v/i, "");
    if (!version) return;
    setText(label, `v${version}`);
    label.hidden = false;
  } catch {
    // The title bar then shows no version.
  }
}

async function connectAndRoute({ state, dom, page }: Studio): Promise<void> {
  const automated = page.discovery.automationSkipsAutoConnect();
  const connected = !automated && (await page.connection.autoConnectApprovedDevice());
  page.discovery.finishLaunchKeyboardDiscovery();
  if (!automated && !page.modes.hasLocalRilo3dTestUnlock())
    page.connection.startRProReceiverReconnectMonitoring();
  // A connection in progress shows its own page.
  if (connected || page.connection.keyboardConnectionsInFlight() > 0) return;

  await page.discovery.startDeviceDiscovery();
  while (state.deviceLibrary.switching) await page.navigation.familySwitchSettled();
  // Users who opened a page during the start stay there.
  if (document.body.classList.contains("is-studio-open")) return;
  if (
    !state.auth.user &&
    page.discovery.deviceDiscovery.peripheralsFound &&
    page.navigation.appRoutePath() !== DEVICES_ROUTE &&
    page.hub.deviceHubIsAccessible()
  ) {
    await page.hub.openDeviceHub(undefined, { historyMode: "replace", promptAuth: false });
    return;
  }
  // Showing the gate replaces its status. Keep errors about a refused keyboard or an unsupported browser.
  const refusal = document.body.dataset.gatePhase === "error" ? dom.gateStatus.textContent : "";
  const routed = await page.navigation.syncAppRoute({ replace: true });
  if (!routed && !missesWebHid(page) && refusal) page.gate.setGateState("error", refusal);
}

/**
 * Ends a failed start. The page stays usable: its events are bound, and devices that don't need the missing
 * parts connect.
 */
function endFailedStart({ state, dom, page }: Studio, start: StartUpSteps, error: unknown): void {
  start.settleLocalProfiles(false);
  start.settleAccountStartup();
  page.discovery.finishLaunchKeyboardDiscovery();
  page.core.log("Startup failed", errorMessage(error));
  const gateIsFree =
    dom.gateStatus.textContent === DEVICE_DISCOVERY_MESSAGE ||
    page.connection.keyboardConnectionsInFlight() === 0;
  if (gateIsFree && !state.connected) {
    page.gate.setGateState("error", "Orvanta Studio didn't load completely. Reload the page.");
  }
}
