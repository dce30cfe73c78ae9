import type { ElectronApi } from "../../desktop/electron-api";
import { type AppOptions, SimulatedApp } from "./app";
import { Desk } from "./desk";
import { EventEmitter } from "./events";
import { SimulatedIpc } from "./ipc";
import { type Internet, simulatedNet } from "./net";
import { SimulatedSession } from "./session";
import { browserWindowClass, type SimulatedWindow, type WindowWorld } from "./window";

export interface ElectronOptions extends AppOptions {
  internet?: Internet;
  /** Opens a page. Without this function, windows only record what the app sends to their page. */
  openPage?: WindowWorld["openPage"];
}

/** One start of the app: the `electron` module for its code, and everything that the user sees. */
export interface SimulatedElectron {
  /** The simulated module. It has only what the app and its update client use, so it is cast here. */
  readonly module: ElectronApi;
  readonly app: SimulatedApp;
  readonly desk: Desk;
  readonly session: SimulatedSession;
  readonly ipc: SimulatedIpc;
  /** All windows that were opened, the latest last. */
  readonly windows: SimulatedWindow[];
}

export function simulateElectron(options: ElectronOptions): SimulatedElectron {
  const app = new SimulatedApp(options);
  const desk = new Desk();
  const session = new SimulatedSession();
  const ipc = new SimulatedIpc();
  const windows: SimulatedWindow[] = [];
  const world: WindowWorld = { app, ipc, session, openPage: options.openPage ?? (() => new SilentPage()) };
  const module = {
    app,
    ipcMain: ipc,
    BrowserWindow: browserWindowClass(world, (window) => windows.push(window)),
    net: simulatedNet(options.internet ?? {}),
    session: { defaultSession: session, fromPartition: () => new SimulatedSession() },
    autoUpdater: new EventEmitter(),
    ...desk.api(),
  };
  return { module: module as unknown as ElectronApi, app, desk, session, ipc, windows };
}

/** Records what the app has sent to the page. */
export class SilentPage {
  readonly heard: [channel: string, ...args: unknown[]][] = [];
  visible = false;
  async load(_address: string): Promise<void> {}
  push(channel: string, args: unknown[]): void {
    this.heard.push([channel, ...args]);
  }
  setVisible(visible: boolean): void {
    this.visible = visible;
  }
  close(): void {}
}
