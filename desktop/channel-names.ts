/** Requests from the page that the shell answers. */
export const REQUESTS = Object.freeze({
  appVersion: "app:get-version",
  publicAuthConfig: "auth:get-public-config",
  openExternalAuth: "auth:open-external",
  checkForUpdates: "updates:check",
  updateStatus: "updates:get-status",
  installUpdate: "updates:install",
  audioState: "headset:audio:get-state",
  applyAudioState: "headset:audio:apply-state",
  setVolume: "headset:audio:set-volume",
  setMute: "headset:audio:set-mute",
  equalizerState: "headset:eq:get-state",
  setEqualizerEnabled: "headset:eq:set-enabled",
  setEqualizerBand: "headset:eq:set-band",
  setEqualizerState: "headset:eq:set-state",
  installDriver: "headset:driver:install",
  queryHeadset: "headset:hid:query",
  setHeadsetFeature: "headset:hid:set-feature",
  readMouseShort: "mouse:tormak-v2:read-short",
});

/** Messages that the shell sends to the page. */
export const PUSHES = Object.freeze({
  authCallback: "auth:callback",
  updateStatus: "updates:status",
  prepareBackground: "app:prepare-background",
  backgroundState: "app:background-state",
});

/** Name of the page's answer to `prepareBackground`. */
export const BACKGROUND_RESPONSE = "app:background-response";
