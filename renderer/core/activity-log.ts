import { nextTask } from "../devices/hid/next-task";
import type { Studio } from "./page";
import type { LogEntry } from "./state";
import { sanitizeUiText, setText } from "./texts";

const LOG_LIMIT = 5;

export interface ActivityLog {
  /** Shows the user what happened. If the latest event repeats, only its time is updated. */
  log(message: string, detail?: string): void;
  /**
   * Removes the entries from the pages of other devices. Entries from before this device's page was open are about its
   * connection, and are kept with its own.
   */
  keepLogOf(modelKey: string): void;
  clearLog(): void;
}

export function createActivityLog({ state, dom }: Studio): ActivityLog {
  const clock = createClock();
  /** Number of entries that are not on the page yet. */
  let fresh = 0;

  function draw(): void {
    const entries = state.log.slice(0, fresh);
    fresh = 0;
    // Only new entries are added, so that a screen reader doesn't read the old ones again.
    dom.activityLog.prepend(...entries.map(entryElement));
    while (dom.activityLog.childElementCount > LOG_LIMIT) dom.activityLog.lastElementChild?.remove();
  }

  /** Returns the model whose page is open, or "" in the device library and at the gate. */
  function openModel(): string {
    const isOpen = document.body.classList.contains("is-studio-open") && state.deviceLibrary.view !== "hub";
    return isOpen ? state.deviceLibrary.profileModelKey : "";
  }

  function keep(isKept: (entry: LogEntry) => boolean): void {
    draw();
    const blocks = [...dom.activityLog.children];
    state.log.forEach((entry, place) => {
      if (!isKept(entry)) blocks[place]?.remove();
    });
    state.log = state.log.filter(isKept);
  }

  return {
    keepLogOf(modelKey) {
      keep((entry) => entry.modelKey === "" || entry.modelKey === modelKey);
      for (const entry of state.log) entry.modelKey = modelKey;
    },

    clearLog: () => keep(() => false),

    log(message, detail = "") {
      const entry: LogEntry = {
        message: sanitizeUiText(message),
        detail: sanitizeUiText(detail),
        time: clock(),
        modelKey: openModel(),
      };
      const latest = state.log[0];
      if (latest?.message === entry.message && latest.detail === entry.detail) {
        Object.assign(latest, entry);
        if (fresh === 0) setText(dom.activityLog.querySelector("b"), entry.time);
        return;
      }
      state.log = [entry, ...state.log].slice(0, LOG_LIMIT);
      // Draw later: drawing takes longer than the pause between two requests to a keyboard.
      if (fresh === 0) void nextTask().then(draw);
      fresh = Math.min(fresh + 1, LOG_LIMIT);
    },
  };
}

/**
 * Returns the time as text, formatted once a minute. Formatting is slow, and reading a keyboard logs two
 * dozen entries.
 */
function createClock(): () => string {
  /** Created with the first entry, because this is slow and would delay the start of the page. */
  let format: Intl.DateTimeFormat | undefined;
  let minute = Number.NaN;
  let text = "";
  return () => {
    const now = Math.floor(Date.now() / 60_000);
    if (now !== minute) {
      minute = now;
      format ??= new Intl.DateTimeFormat(undefined, { hour: "2-digit", minute: "2-digit" });
      text = format.format(now * 60_000);
    }
    return text;
  };
}

function entryElement({ message, detail, time }: LogEntry): HTMLElement {
  const block = document.createElement("div");
  const bold = document.createElement("b");
  bold.textContent = time;
  block.append(bold, ` ${message}`);
  if (detail) {
    const dim = document.createElement("span");
    dim.textContent = detail;
    block.append(" ", dim);
    // Older entries are cut off at the end of their line.
    block.title = detail;
  }
  return block;
}
