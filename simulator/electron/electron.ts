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
  /** Without it windows only write down what the shell tells their page. */
  openPage?: WindowWorld["openPage"];
}

/** One start of the app: what its code sees as the `electron` module, and what a person at the computer sees. */
export interface SimulatedElectron {
  /** Cast once, here: the stand-in has only what the shell and its update client use. */
  readonly module: ElectronApi;
  readonly app: SimulatedApp;
  readonly desk: Desk;
  readonly session: SimulatedSession;
  readonly ipc: SimulatedIpc;
  /** Every window ever opened, the newest last. */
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

/** Keeps what the shell told the page. */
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
