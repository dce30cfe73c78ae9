import type { WebContents } from "electron";
import { type LinkAction, navigationAction, newWindowAction } from "./external-links";

interface LinkPorts {
  signIn(url: string): void;
  openExternal(url: string): Promise<void>;
}

/** Makes sure that the studio never opens a second window and that its window never leaves the studio's page. */
export function guardLinks(page: WebContents, { signIn, openExternal }: LinkPorts): void {
  const follow = (url: string, action: LinkAction) => {
    if (action === "sign-in") signIn(url);
    if (action === "system-browser") {
      openExternal(url).catch((error) => console.warn(`${url} could not be opened:`, error));
    }
  };
  page.setWindowOpenHandler(({ url }) => {
    follow(url, newWindowAction(url));
    return { action: "deny" };
  });
  page.on("will-frame-navigate", (event) => {
    const action = event.isMainFrame ? navigationAction(event.url, page.getURL()) : "nothing";
    if (action === "stay") return;
    event.preventDefault();
    follow(event.url, action);
  });
}
