/*
 * Stands in for the desktop around the app's windows: message boxes, menus, the tray,
 * notifications and opened addresses. The object from `api` is the app's side and writes into the
 * fields of one `Desk`. A test reads the same fields, or acts as the user through `box`, `item`
 * and `click`. A message box links both sides, because the app's promise stays pending until the
 * test presses a button, closes the box or the box's window closes.
 */
import { existsSync } from "node:fs";
import { EventEmitter } from "./events";

interface BoxOptions {
  title?: string;
  message: string;
  detail?: string;
  buttons?: string[];
  cancelId?: number;
}

/** An open message box. */
export interface OpenBox extends BoxOptions {
  press(button: string): void;
  close(): void;
}

interface MenuItem {
  id?: string;
  label?: string;
  role?: string;
  type?: string;
  enabled?: boolean;
  checked?: boolean;
  submenu?: MenuItem[];
  click?(item: MenuItem): void;
}

/** Everything outside the app's window that the user can see and click. */
export class Desk {
  readonly openBoxes: OpenBox[] = [];
  readonly openedAddresses: string[] = [];
  readonly notifications: string[] = [];
  applicationMenu: MenuItem[] = [];
  tray: (EventEmitter & { menu: MenuItem[]; image: unknown }) | null = null;
  /** A scheme whose addresses no program on this computer can open. */
  refusedScheme = "";

  /** Waits for the box with this title. */
  async box(title: string): Promise<OpenBox> {
    // 2000 tries with pauses of 10 milliseconds give the app at least 20 seconds before this
    // fails.
    for (let tries = 0; tries < 2000; tries += 1) {
      const box = this.openBoxes.find((open) => open.title === title);
      if (box) return box;
      await new Promise((resolve) => setTimeout(resolve, 10));
    }
    throw new Error(`No box "${title}" appeared. Open: ${this.openBoxes.map((box) => box.title)}`);
  }

  /** Clicks an item in the tray's menu or the menu bar. As in Electron, the check mark changes first. */
  click(where: "tray" | "menu", label: string): void {
    const item = this.item(where, label);
    if (item.enabled === false) throw new Error(`"${label}" can't be clicked.`);
    if (item.type === "checkbox") item.checked = !item.checked;
    item.click?.(item);
  }

  item(where: "tray" | "menu", label: string): MenuItem {
    const items = where === "tray" ? (this.tray?.menu ?? []) : this.applicationMenu;
    // Searches the top items and one level of submenus; deeper items aren't found. If a label
    // occurs twice, the first in menu order wins.
    const found = items
      .flatMap((item) => [item, ...(item.submenu ?? [])])
      .find((item) => item.label === label);
    if (!found) throw new Error(`There is no "${label}" in the ${where}.`);
    return found;
  }

  /**
   * Returns replacements for Electron's `dialog`, `Menu`, `Tray`, `nativeImage`, `Notification` and `shell`.
   */
  api() {
    const desk = this;
    return {
      dialog: {
        showMessageBox: (...args: unknown[]) =>
          new Promise((resolve, reject) => {
            // The window is optional. With options alone, both the first and the last argument are
            // the options, which have no `once`, so nothing is registered below.
            const [window] = args as { once?(event: string, listener: () => void): void }[];
            const options = args.at(-1) as BoxOptions;
            const end = (response: number) => {
              desk.openBoxes.splice(desk.openBoxes.indexOf(box), 1);
              resolve({ response, checkboxChecked: false });
            };
            const box: OpenBox = {
              ...options,
              press(button) {
                // The answer is the button's position: with `["Save", "Discard"]`, pressing
                // "Discard" responds 1. An unknown label throws and leaves the box open.
                const index = (options.buttons ?? []).indexOf(button);
                if (index < 0) throw new Error(`"${options.title}" has no button "${button}".`);
                end(index);
              },
              // Closing without a choice still resolves the promise, with `cancelId`, or 0 if the
              // app gave none.
              close: () => end(options.cancelId ?? 0),
            };
            desk.openBoxes.push(box);
            window?.once?.("closed", () => {
              desk.openBoxes.splice(desk.openBoxes.indexOf(box), 1);
              reject(new Error("The window of the box was closed."));
            });
          }),
      },
      Menu: {
        // Copies the top items only, so checking one of them leaves the template unchanged. Items
        // in submenus are still the template's own objects.
        buildFromTemplate: (template: MenuItem[]) => template.map((item) => ({ ...item })),
        setApplicationMenu: (menu: MenuItem[]) => {
          desk.applicationMenu = menu;
        },
      },
      Tray: class extends EventEmitter {
        menu: MenuItem[] = [];
        readonly image: unknown;
        constructor(image: unknown) {
          super();
          this.image = image;
          // The desk knows one tray at a time; a newer one takes the place of an older one.
          desk.tray = this;
        }
        setToolTip() {}
        setContextMenu(menu: MenuItem[]) {
          this.menu = menu;
        }
        destroy() {
          desk.tray = null;
        }
      },
      nativeImage: {
        createFromPath: (path: string) => picture(existsSync(path), path),
      },
      Notification: class {
        readonly text: string;
        constructor({ body }: { body: string }) {
          this.text = body;
        }
        show() {
          desk.notifications.push(this.text);
        }
      },
      shell: {
        async openExternal(address: string) {
          // Because the method is async, this error reaches the app as a rejected promise. The
          // refused address isn't recorded as opened.
          if (desk.refusedScheme && address.startsWith(desk.refusedScheme)) {
            throw new Error("No application is registered for it.");
          }
          desk.openedAddresses.push(address);
        },
      },
    };
  }
}

/** Returns a picture. If the file doesn't exist, it is empty, without an error. */
function picture(exists: boolean, path: string, size = 0) {
  const image = {
    path,
    size,
    template: false,
    isEmpty: () => !exists,
    // Gives a new picture and leaves this one as it was. The template mark isn't carried over, so
    // it has to be set after resizing.
    resize: ({ width }: { width: number }) => picture(exists, path, width),
    setTemplateImage: (template: boolean) => {
      image.template = template;
    },
  };
  return image;
}
