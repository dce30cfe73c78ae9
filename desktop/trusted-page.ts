import type { IpcMainEvent, IpcMainInvokeEvent, WebContents } from "electron";

const UNTRUSTED_PAGE = "OV Corda native controls are available only to the local Studio renderer.";

/**
 * Returns whether an address is local. That is enough here, because the window can't open any local file except the
 * studio's page.
 */
export function isFileOrigin(address: unknown): boolean {
  return typeof address === "string" && address.startsWith("file://");
}

type Sender = Pick<IpcMainInvokeEvent | IpcMainEvent, "sender" | "senderFrame">;

/** Returns whether a message comes from the studio's own page. */
export function isTrustedRenderer({ sender, senderFrame }: Sender, page: WebContents | undefined): boolean {
  return page !== undefined && sender === page && isFileOrigin(senderFrame?.url || sender.getURL());
}

export function assertTrustedRenderer(event: Sender, page: WebContents | undefined): void {
  if (!isTrustedRenderer(event, page)) throw new Error(UNTRUSTED_PAGE);
}

/** Returns whether both addresses are the same document, with any query or fragment. */
export function isSameDocument(address: string, current: string): boolean {
  const documentOf = (text: string) => text.split(/[?#]/, 1)[0];
  return current !== "" && documentOf(address) === documentOf(current);
}
