import type { Studio } from "./page";
import type { LogEntry } from "./state";
import { sanitizeUiText, setText } from "./texts";

const LOG_LIMIT = 5;

export interface ActivityLog {
  /** Tells the person what happened. An event that repeats at once only takes the new time. */
  log(message: string, detail?: string): void;
}

export function createActivityLog({ state, dom }: Studio): ActivityLog {
  // Made once: a read-in logs two dozen entries, and making a format takes longer than all else here.
  const clock = new Intl.DateTimeFormat(undefined, { hour: "2-digit", minute: "2-digit" });

  return {
    log(message, detail = "") {
      const entry: LogEntry = {
        message: sanitizeUiText(message),
        detail: sanitizeUiText(detail),
        time: clock.format(new Date()),
      };
      const latest = state.log[0];
      if (latest?.message === entry.message && latest.detail === entry.detail) {
        latest.time = entry.time;
        setText(dom.activityLog.querySelector("b"), entry.time);
        return;
      }
      state.log = [entry, ...state.log].slice(0, LOG_LIMIT);
      // Only the new entry is added, so that a screen reader doesn't read the old ones again.
      dom.activityLog.prepend(entryElement(entry));
      while (dom.activityLog.childElementCount > LOG_LIMIT) dom.activityLog.lastElementChild?.remove();
    },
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
    // The panel cuts off what is longer than its line.
    block.title = detail;
  }
  return block;
}
