/** The update client. It is in a separate file, so that it isn't loaded at every start. */
export { autoUpdater } from "electron-updater";
