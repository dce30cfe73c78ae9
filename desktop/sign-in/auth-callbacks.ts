import { isAuthCallbackUrl } from "../auth-contract";

interface CallbackPorts {
  /** The page runs and listens. */
  pageIsReady(): boolean;
  deliver(url: string): void;
}

export interface AuthCallbacks {
  /** Keeps a callback until the page can take it; a newer one replaces it. False for any other address. */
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
