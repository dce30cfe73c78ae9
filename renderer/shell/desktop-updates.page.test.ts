/*
 * Checks the badge's view for single statuses, then leads one controller through an update: a late
 * answer, a click that comes too early, a failed installation and `destroy`. The fake desktop
 * hands out its listener as `push` and its pending answer as `answer`, so the test decides in
 * which order statuses arrive.
 */
import { expect, it, vi } from "vitest";
import type { UpdateStatus } from "../core/desktop-bridge";
import { createDesktopUpdateController, desktopUpdateBadgeView } from "./desktop-updates";

// A percentage of 0 is left out of the title, 150 is capped at 100, and spaces around a version
// are trimmed.
it.each([
  [{}, false, "Orvanta Studio update available"],
  [{ type: "error", version: "2.0.0" }, false, "Orvanta Studio 2.0.0 update available"],
  [{ type: "available", version: " 2.0.0 " }, true, "Orvanta Studio 2.0.0 update available"],
  [{ type: "downloading", percent: 0 }, true, "Downloading Orvanta Studio update"],
  [{ type: "downloading", percent: 150 }, true, "Downloading Orvanta Studio update — 100%"],
  [{ type: "downloaded", version: "2.0.0" }, true, "Install Orvanta Studio 2.0.0"],
  [{ type: "store-available" }, true, "Open Orvanta Studio in Microsoft Store"],
] as const)("%j shows %s: %s", (status, visible, title) => {
  expect(desktopUpdateBadgeView(status)).toMatchObject({ visible, title });
});

it("never goes back to an older status, and installs only what is ready", async () => {
  const button = document.createElement("button");
  button.hidden = true;
  let push: (status: UpdateStatus) => void = () => {};
  let answer: (status: UpdateStatus) => void = () => {};
  const installUpdate = vi.fn(() => Promise.reject(new Error("no")));
  const log = vi.fn();
  const controller = createDesktopUpdateController({
    button,
    log,
    desktop: {
      onUpdateStatus: (listener) => {
        push = listener;
        return () => {};
      },
      // Stays pending until the test calls `answer`, so that a pushed status can overtake it.
      getUpdateStatus: () => new Promise((resolve) => (answer = resolve)),
      installUpdate,
    },
  });

  push({ type: "downloading", percent: 40, sequence: 7 });
  answer({ type: "idle", sequence: 5 });
  // Lets the controller handle the answer first. Its sequence 5 is below the 7 already shown, so
  // the badge must stay at 40%.
  await Promise.resolve();
  expect(button.hidden).toBe(false);
  expect(button.style.getPropertyValue("--desktop-update-progress")).toBe("40%");
  button.click();
  expect(installUpdate).not.toHaveBeenCalled();

  push({ type: "downloaded", version: "2.0.0", sequence: 8 });
  button.click();
  // The click handler disables the button before its first `await`, so this holds right after the
  // click.
  expect(button.disabled).toBe(true);
  await vi.waitFor(() => expect(button.disabled).toBe(false));
  expect(log).toHaveBeenCalledWith("Update not installed", "no");
  controller.destroy();
  button.click();
  expect(installUpdate).toHaveBeenCalledTimes(1);
});
