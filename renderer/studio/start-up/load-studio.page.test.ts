import { expect, onTestFinished, test, vi } from "vitest";
import { loadStudio } from "./load-studio";

test("a button that is clicked before the page's script has loaded does its work afterwards, once", async () => {
  const button = document.body.appendChild(document.createElement("button"));
  const work = vi.fn();
  const loaded = loadStudio(async () => ({
    async openStudio(buttonsWork) {
      button.addEventListener("click", work);
      buttonsWork();
    },
  }));
  button.click();
  await loaded;
  expect(work).toHaveBeenCalledOnce();
  button.click();
  expect(work).toHaveBeenCalledTimes(2);
});

test("a script that doesn't load is reported on the page", async () => {
  const status = document.body.appendChild(document.createElement("p"));
  status.id = "gateStatus";
  const report = vi.spyOn(window, "reportError").mockImplementation(() => {});
  onTestFinished(() => {
    report.mockRestore();
    delete document.body.dataset.gatePhase;
    document.body.replaceChildren();
  });
  await loadStudio(() => Promise.reject(new TypeError("Failed to fetch dynamically imported module")));
  expect(status.textContent).toBe("Orvanta Studio didn't load completely. Reload the page.");
  expect(report).toHaveBeenCalledOnce();
});
