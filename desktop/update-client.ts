/** Apart from the rest, so that a start doesn't read it. */
export { autoUpdater } from "electron-updater";
