import { expect, test, vi } from "vitest";
import { testStudio } from "../../core/test/studio";
import { wireMechanicalKeyboard } from "./mechanical-keyboard";
import { wireMouse } from "./peripherals";

const ports = (parts: object = {}) => {
  const page = { core: { log: vi.fn() }, identity: { layoutDisplayName: () => "OVR87" }, ...parts };
  return testStudio({ page });
};

test("changes that a mouse accepts after its page was left are saved in its own profile", () => {
  vi.stubGlobal("window", {});
  const profiles = { saveActiveProfile: vi.fn(), persistProfiles: vi.fn() };
  const profileDriver = { snapshot: () => ({ layout: "SELKA", tormakMouse: "new" }) };
  const studio = ports({ mouse: { modelKey: () => "SELKA", profileDriver }, profiles, selects: {} });
  const record = (layout: string) => ({ id: layout, name: "", data: { layout, tormakMouse: "former" } });
  studio.state.profiles = [record("VE75VIRADU"), record("SELKA")];
  studio.state.activeProfileIds = { SELKA: "SELKA", VE75VIRADU: "VE75VIRADU" };
  const { saveActiveProfile } = wireMouse(studio).ports;
  const held = () => studio.state.profiles.map(({ data }) => data.tormakMouse);

  studio.state.deviceLibrary.profileModelKey = "SELKA";
  saveActiveProfile("SELKA");
  expect([profiles.saveActiveProfile.mock.calls.length, held()]).toEqual([1, ["former", "former"]]);
  studio.state.deviceLibrary.profileModelKey = "VE75VIRADU";
  saveActiveProfile("SELKA");
  expect([profiles.saveActiveProfile.mock.calls.length, held()]).toEqual([1, ["former", "new"]]);
  expect(profiles.persistProfiles).toHaveBeenCalledOnce();
});

test("a failed action is reported, and its control can be used again", async () => {
  const studio = ports();
  const { runAction } = wireMechanicalKeyboard(studio).ports;
  const control = { disabled: false };
  const failing = runAction(control, () => Promise.reject(new Error("no answer")));
  expect(control.disabled).toBe(true);
  expect(await failing).toBe(false);
  expect(control.disabled).toBe(false);
  expect(studio.page.core.log).toHaveBeenCalledWith("OVR87 action failed", "no answer");
  expect(await runAction(null, () => "done")).toBe("done");
});
