import type { BackgroundPermission } from "../../renderer/core/desktop-bridge";

const BACKGROUND_RESPONSE_TIMEOUT_MS = 4000;
const LONGEST_REASON = 240;

export interface BackgroundPorts {
  /** Returns whether the page can answer. */
  pageIsReady(): boolean;
  askPage(request: { id: number }): void;
  /**
   * Called if the page hasn't answered in time. It may already have paused its work, but the window stays on screen.
   */
  pageStays(): void;
  isVisible(): boolean;
  /** Hides the window. Returns false if it has been closed. */
  hide(): boolean;
  explain(reason: string): Promise<unknown>;
}

export interface BackgroundMode {
  /** Asks the page and then hides the window. Returns whether it did. */
  hideMainWindow(): Promise<boolean>;
  /** Handles the page's answer, which hasn't been checked yet. */
  answer(id: unknown, decision: unknown): void;
  /** Ends a question that the page can no longer answer. */
  refuse(reason: string): void;
}

export function createBackgroundMode(ports: BackgroundPorts): BackgroundMode {
  let lastId = 0;
  let hiding = false;
  let pending: { id: number; settle(decision: BackgroundPermission): void } | null = null;

  function askPage(): Promise<BackgroundPermission> {
    if (!ports.pageIsReady()) return Promise.resolve({ allowed: true, reason: "" });
    lastId += 1;
    const id = lastId;
    return new Promise((resolve) => {
      const timer = setTimeout(() => {
        refuse("Orvanta Studio is still preparing its background state. Please try again.");
        ports.pageStays();
      }, BACKGROUND_RESPONSE_TIMEOUT_MS);
      pending = {
        id,
        settle(decision) {
          clearTimeout(timer);
          pending = null;
          resolve(decision);
        },
      };
      ports.askPage({ id });
    });
  }

  function refuse(reason: string): void {
    pending?.settle({ allowed: false, reason });
  }

  return {
    refuse,

    answer(id, decision) {
      if (!pending || Number(id) !== pending.id) return;
      const { allowed, reason } = (decision ?? {}) as Partial<BackgroundPermission>;
      pending.settle({ allowed: allowed === true, reason: String(reason ?? "").slice(0, LONGEST_REASON) });
    },

    async hideMainWindow() {
      if (hiding || !ports.isVisible()) return false;
      hiding = true;
      try {
        const { allowed, reason } = await askPage();
        if (allowed) return ports.hide();
        await ports.explain(reason || "Finish the current device operation before hiding Orvanta Studio.");
        return false;
      } finally {
        hiding = false;
      }
    },
  };
}
