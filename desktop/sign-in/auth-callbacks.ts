import { isAuthCallbackUrl } from "../auth-contract";

interface CallbackPorts {
  /** Returns whether the page has loaded and can receive messages. */
  pageIsReady(): boolean;
  deliver(url: string): void;
}

export interface AuthCallbacks {
  /**
   * Keeps a sign-in address until the page can receive it. A newer one replaces it. Returns false for any other
   * address.
   */
  queueAuthCallback(url: unknown): boolean;
  flushAuthCallback(): void;
}

export function createAuthCallbacks({ pageIsReady, deliver }: CallbackPorts): AuthCallbacks {
  let pending = "";

  function flushAuthCallback(): void {
    if (!pending || !pageIsReady()) return;
    const url = pending;
    pending = "";
    deliver(url);
  }

  return {
    flushAuthCallback,
    queueAuthCallback(url) {
      if (!isAuthCallbackUrl(url)) return false;
      pending = String(url);
      flushAuthCallback();
      return true;
    },
  };
}
