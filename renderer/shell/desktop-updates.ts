/*
 * Turns update statuses from the desktop app into the look of one button, and starts the
 * installation when it is clicked. Statuses come from a subscription and from one initial query,
 * and both end in `render`. It stores the latest view, which `install` reads to decide whether a
 * click counts.
 */
import type { DesktopBridge, UpdateStatus } from "../core/desktop-bridge";
import { errorMessage } from "../core/texts";

export interface UpdateBadgeView {
  readonly type: string;
  readonly visible: boolean;
  /** True if a click starts the update. */
  readonly ready: boolean;
  /**
   * From 0 to 100. A missing or unreadable number also gives 0.
   */
  readonly percent: number;
  readonly title: string;
}

/**
 * Other types, such as "idle" and "error", hide the badge, although they still get a title.
 */
const VISIBLE = new Set(["available", "downloading", "downloaded", "store-available"]);
const READY = new Set(["downloaded", "store-available"]);

export function desktopUpdateBadgeView(status: Partial<UpdateStatus> = {}): UpdateBadgeView {
  const type = String(status.type ?? "idle");
  // `|| 0` catches NaN, which would otherwise pass through both limits. So 150 becomes 100, and -5
  // becomes 0.
  const percent = Math.min(100, Math.max(0, Number(status.percent) || 0));
  const version = String(status.version ?? "").trim();
  const name = version ? `Orvanta Studio ${version}` : "Orvanta Studio";
  const titles: Readonly<Record<string, string>> = {
    downloading: `Downloading Orvanta Studio update${percent ? ` — ${percent}%` : ""}`,
    downloaded: `Install ${name}`,
    "store-available": `Open ${name} in Microsoft Store`,
  };
  return {
    type,
    visible: VISIBLE.has(type),
    ready: READY.has(type),
    percent,
    title: titles[type] ?? `${name} update available`,
  };
}

type Updates = Pick<Partial<DesktopBridge>, "onUpdateStatus" | "getUpdateStatus" | "installUpdate">;

/** Controls the update badge in the title bar. In a browser it stays hidden. */
export function createDesktopUpdateController({
  button,
  desktop = window.ovDesktop,
  log = () => {},
}: {
  button: HTMLButtonElement | null;
  desktop?: Updates | undefined;
  /** Adds an entry to the activity log. */
  log?: (message: string, detail: string) => void;
}): { destroy(): void } {
  if (!button || !desktop) return { destroy() {} };
  // Lower than any sequence number from 0 up, so the first numbered status is accepted.
  let newest = -1;
  let view = desktopUpdateBadgeView();

  /** Shows a status. Older ones are ignored, because the first answer may arrive after newer statuses. */
  function render(status: UpdateStatus): void {
    if (!button) return;
    // A status without a sequence number is always shown and leaves `newest` as it is. An equal
    // number is drawn again.
    if (Number.isFinite(status?.sequence)) {
      if (Number(status.sequence) < newest) return;
      newest = Number(status.sequence);
    }
    view = desktopUpdateBadgeView(status);
    button.hidden = !view.visible;
    button.dataset.updateState = view.type;
    button.title = view.title;
    button.ariaLabel = view.title;
    button.ariaBusy = String(view.type === "downloading");
    button.style.setProperty("--desktop-update-progress", `${view.percent}%`);
  }

  async function install(): Promise<void> {
    if (!button || !view.ready || !desktop?.installUpdate) return;
    // Prevents a second installation while this one is pending. `finally` enables the button
    // again, so the user can retry after a failure.
    button.disabled = true;
    try {
      await desktop.installUpdate();
    } catch (error) {
      log("Update not installed", errorMessage(error));
    } finally {
      button.disabled = false;
    }
  }

  // Subscribes before asking, so that a status sent while the answer is pending isn't missed.
  const unsubscribe = desktop.onUpdateStatus?.(render);
  desktop.getUpdateStatus?.().then(render, () => {}); // the next status arrives on its own
  button.addEventListener("click", install);
  return {
    destroy() {
      unsubscribe?.();
      button.removeEventListener("click", install);
    },
  };
}
