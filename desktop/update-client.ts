/** In a separate file, so that the client isn't loaded at every start. */
export { autoUpdater } from "electron-updater";
