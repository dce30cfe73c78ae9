/*
 * Runs `loadStudio` with small substitutes for the page's script, one that opens and one that
 * can't be fetched.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { loadStudio } from "./load-studio";

test("a button that is clicked before the page's script has loaded does its work afterwards, once", async () => {
  const button = document.body.appendChild(document.createElement("button"));
  const work = vi.fn();
  // `buttonsWork` is called after the listener is added, because the held click is repeated at
  // that moment.
  const loaded = loadStudio(async () => ({
    async openStudio(buttonsWork) {
      button.addEventListener("click", work);
      buttonsWork();
    },
  }));
  // `loadStudio` starts holding clicks before its first `await`, so a click right after the call
  // is already caught.
  button.click();
  await loaded;
  expect(work).toHaveBeenCalledOnce();
  button.click();
  expect(work).toHaveBeenCalledTimes(2);
});

test("without the page's script, the whole landing page is shown and reports it", async () => {
  const gate = document.body.appendChild(document.createElement("main"));
  gate.className = "connect-gate";
  gate.innerHTML = '<p id="gateStatus"></p><section hidden></section><footer hidden></footer>';
  const report = vi.spyOn(window, "reportError").mockImplementation(() => {});
  onTestFinished(() => {
    report.mockRestore();
    delete document.body.dataset.gatePhase;
    document.body.replaceChildren();
  });
  await loadStudio(() => Promise.reject(new TypeError("Failed to fetch dynamically imported module")));
  expect(document.getElementById("gateStatus")?.textContent).toBe(
    "Orvanta Studio didn't load completely. Reload the page.",
  );
  expect(report).toHaveBeenCalledOnce();
  // `loadStudio` doesn't wait for the lower sections, which appear one by one with a drawing
  // between them, so this has to be polled.
  await vi.waitFor(() => expect(gate.querySelector("[hidden]")).toBeNull());
});
