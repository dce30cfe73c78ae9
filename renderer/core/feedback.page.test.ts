import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { nextTask } from "../devices/hid/next-task";
import { openTestPage } from "../studio/test/page";
import "../styles.css";
import { createActivityLog } from "./activity-log";
import { createButtonFeedback } from "./button-feedback";
import { testStudio } from "./test/studio";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("the log keeps five entries, and updates the time of a repeated one", async () => {
  const activityLog = document.createElement("div");
  const studio = testStudio({ dom: { activityLog } });
  const { log } = createActivityLog(studio);
  const shown = () =>
    [...activityLog.children].map((entry) => entry.textContent?.replace(/^\S+( [AP]M)? /, ""));

  vi.setSystemTime(new Date(2030, 0, 1, 14, 5));
  log("Trigger <b>synced</b>", "VE75VIRADU");
  await nextTask();
  vi.setSystemTime(new Date(2030, 0, 1, 14, 6));
  log("Trigger <b>synced</b>", "VE75VIRADU");
  expect(shown()).toEqual(["Trigger <b>synced</b> RI75 RO"]);
  expect(activityLog.querySelector("b")?.textContent).toMatch(/06/);

  for (const message of ["B", "A", "B", "C", "D"]) log(message);
  await nextTask();
  expect(shown()).toEqual(["D", "C", "B", "A", "B"]);
  expect(studio.state.log.map(({ message }) => message)).toEqual(["D", "C", "B", "A", "B"]);
});

test("a button shows that it is busy, then done, and then its own state", async () => {
  const log = vi.fn();
  const sync = vi.fn();
  const { runButtonFeedback } = createButtonFeedback(testStudio({ page: { core: { log } } }));
  const button = document.createElement("button");

  const run = runButtonFeedback(button, () => true, sync);
  expect([button.className, button.disabled, button.ariaBusy]).toEqual(["is-busy", true, "true"]);
  expect(await run).toBe(true);
  expect([button.className, button.disabled, button.ariaBusy]).toEqual(["is-done", true, null]);

  // The first run's timer must not end a second run that starts while "done" is still shown.
  vi.advanceTimersByTime(800);
  let finish = (_result: boolean) => {};
  const second = runButtonFeedback(button, () => new Promise((resolve) => (finish = resolve)), sync);
  vi.advanceTimersByTime(800);
  expect(button.className).toBe("is-busy");
  expect(sync).not.toHaveBeenCalled();
  finish(false);
  expect(await second).toBe(false);
  expect(sync).toHaveBeenCalledTimes(1);

  const refused = vi.fn();
  expect(await runButtonFeedback(button, refused)).toBe(false);
  expect(refused).not.toHaveBeenCalled();

  button.disabled = false;
  expect(await runButtonFeedback(button, () => Promise.reject(new Error("gone")))).toBe(false);
  expect(log).toHaveBeenCalledExactlyOnceWith("Action failed", "gone");
});

test("the newest entry is readable in full, and all entries while the log has the focus", async () => {
  const { dom } = openTestPage();
  const log = dom.activityLog;
  log.style.width = "300px";
  const { log: report } = createActivityLog({ ...testStudio(), dom });
  const reason = "The previous settings were restored. Reconnect the keyboard and choose the profile again.";
  report("Profile switch canceled", reason);
  report("Profile import failed", reason);
  await nextTask();
  document.body.replaceChildren(log);
  const isCut = () => [...log.children].map(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth);
  expect(isCut()).toEqual([false, true]);
  log.focus();
  expect(isCut()).toEqual([false, false]);
});
