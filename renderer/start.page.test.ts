/*
 * Starts the shipped page in a browser that refuses storage and reports Linux, then opens and
 * closes the set-up dialog.
 */
import html from "virtual:studio-page";
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";

const byId = (id: string) => document.getElementById(id);

test("the page starts even if the browser refuses storage, and the Linux set-up opens and closes", async () => {
  vi.spyOn(window, "localStorage", "get").mockImplementation(() => {
    throw new DOMException("refused", "SecurityError");
  });
  vi.spyOn(navigator, "platform", "get").mockReturnValue("Linux x86_64");
  const shipped = new DOMParser().parseFromString(html, "text/html").body;
  // Scripts inserted through `innerHTML` don't run, so only the import below starts the page.
  document.body.innerHTML = shipped.innerHTML;

  // The module starts its work as soon as it is loaded, so the spies and the markup must be in
  // place before.
  await import("./start");
  await vi.waitFor(() => expect(performance.getEntriesByName("usable")).toHaveLength(1));
  expect(byId("deviceRailNav")?.children).toHaveLength(7);
  expect(document.querySelectorAll("select.control:not(.is-enhanced-native)")).toHaveLength(0);
  for (const overlay of document.querySelectorAll<HTMLElement>(".modal-overlay")) {
    expect(overlay.hidden, overlay.id).toBe(true);
  }

  byId("linuxSetupButton")?.click();
  expect(byId("linuxSetupOverlay")?.hidden).toBe(false);
  await userEvent.keyboard("{Escape}");
  expect(byId("linuxSetupOverlay")?.hidden).toBe(true);
});
