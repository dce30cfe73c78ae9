/*
 * Connects the page's request channels to the shell's services. Two tables map channels to
 * handlers: those for the app, sign-in and updates answer without a check of the sender, those for
 * devices only after `assertTrustedRenderer` has accepted the event. Handlers never see the event,
 * just the arguments, and what they return or throw goes back to the page. Electron accepts one
 * handler per channel, so registering twice would throw.
 */
import type { IpcMainInvokeEvent, WebContents } from "electron";
import type { AppUpdates } from "./app-updates";
import { isAllowedAuthStartUrl } from "./auth-contract";
import { REQUESTS } from "./channel-names";
import type { ElectronApi } from "./electron-api";
import type { HeadsetAudio } from "./headset-audio";
import type { DriverService } from "./headset-driver";
import type { RunEqualizer } from "./headset-equalizer";
import { queryOvCordaHid, setOvCordaFeature } from "./headset-hid";
import { readTormakV2Short } from "./mouse-hid";
import type { Fetch } from "./network";
import type { ScriptHost } from "./script-runner";
import { getPublicAuthConfig } from "./sign-in/public-auth-config";
import { assertTrustedRenderer } from "./trusted-page";

export interface ChannelServices {
  readonly host: ScriptHost;
  readonly fetch: Fetch;
  readonly updates: AppUpdates;
  readonly audio: HeadsetAudio;
  readonly equalizer: RunEqualizer;
  readonly driver: DriverService;
  /** Returns the page in the studio's window. */
  page(): WebContents | undefined;
}

type Handler = (...args: unknown[]) => unknown;
type Api = Pick<ElectronApi, "app" | "ipcMain" | "shell">;

/** Answers the page's requests. They are untrusted, so each service checks its own arguments. */
export function registerChannels(electron: Api, services: ChannelServices): void {
  const handle = (
    channels: Readonly<Record<string, Handler>>,
    check: (event: IpcMainInvokeEvent) => void,
  ) => {
    for (const [channel, handler] of Object.entries(channels)) {
      electron.ipcMain.handle(channel, (event, ...args) => {
        // Runs before the handler, so if it throws, the request is rejected and no service is
        // touched.
        check(event);
        return handler(...args);
      });
    }
  };
  handle(openChannels(electron, services), () => {});
  // The page is looked up for each request, because there may be none at registration and the
  // window's page can change.
  handle(deviceChannels(services), (event) => assertTrustedRenderer(event, services.page()));
}

function openChannels(
  { app, shell }: Pick<Api, "app" | "shell">,
  { fetch, updates }: ChannelServices,
): Record<string, Handler> {
  return {
    [REQUESTS.appVersion]: () => app.getVersion(),
    [REQUESTS.publicAuthConfig]: () => getPublicAuthConfig(fetch),
    [REQUESTS.openExternalAuth]: async (url) => {
      // `openExternal` hands an address to whatever program the system has for it, so only the
      // sign-in address of the expected host gets through.
      if (!isAllowedAuthStartUrl(url)) throw new Error("Refusing to open an unexpected sign-in URL.");
      await shell.openExternal(String(url));
      return true;
    },
    // `true` marks a check that the user asked for, so its outcome may open the Store or show a
    // box.
    [REQUESTS.checkForUpdates]: () => updates.checkForUpdates(true),
    [REQUESTS.updateStatus]: () => updates.latestUpdateStatus(),
    [REQUESTS.installUpdate]: () => updates.installUpdate(),
  };
}

function deviceChannels({ host, audio, equalizer, driver }: ChannelServices): Record<string, Handler> {
  return {
    [REQUESTS.audioState]: () => audio.getOvCordaAudioState(),
    [REQUESTS.applyAudioState]: (targets) => audio.applyOvCordaAudioState(targets),
    [REQUESTS.setVolume]: (flow, value) => audio.runOvCordaAudio("set-volume", flow, value),
    // The audio service takes a number for each action, here 1 for muted and 0 for not muted.
    [REQUESTS.setMute]: (flow, muted) => audio.runOvCordaAudio("set-mute", flow, muted ? 1 : 0),
    [REQUESTS.equalizerState]: () => equalizer("get"),
    [REQUESTS.setEqualizerEnabled]: (enabled) => equalizer("set-enabled", { enabled: Boolean(enabled) }),
    [REQUESTS.setEqualizerBand]: (band, value) => equalizer("set-band", { band, value }),
    [REQUESTS.setEqualizerState]: (enabled, bands) =>
      equalizer("set-state", { enabled: Boolean(enabled), bands: bands ?? [] }),
    [REQUESTS.installDriver]: async () => {
      audio.stopOvCordaAudioWorker(); // it keeps the endpoints open that the driver replaces
      try {
        // The `await` matters: without it, `finally` would run while the driver is still being
        // installed.
        return await driver.acquire();
      } finally {
        // A request during the installation may have started a new process, which would still hold
        // the old endpoints. It is stopped after a failure too.
        audio.stopOvCordaAudioWorker();
      }
    },
    [REQUESTS.queryHeadset]: (command) => queryOvCordaHid(host, command),
    [REQUESTS.setHeadsetFeature]: (payload) => setOvCordaFeature(host, payload),
    [REQUESTS.readMouseShort]: (commands) => readTormakV2Short(host, commands),
  };
}
