/*
 * Connects the hardware slot, the device access code and the factory reset with the session. The
 * slot is a normal setting, while the other two have click listeners that start their own writes
 * through `parts.mutate`. A render shows or hides what the model and the mouse offer, and then
 * fills the slot.
 */
import { pause } from "../../../../devices/hid/pause";
import { isSecondClick } from "../../../../ui/second-click";
import type { MouseContext } from "../../context";
import { MOUSE_IDS } from "../../control-ids";
import { element } from "../../elements";
import { differs, profileSettings } from "../../profile-data";
import { bindSettings, setting, unsupported } from "../setting";

/** Time for the mouse to reconnect after a reset. */
const RESET_MS = 800;
const QUESTION = "Reset the mouse and this profile?";

const HARDWARE_SLOT = setting({
  label: "Hardware profile",
  controls: [[MOUSE_IDS.hardwareProfile, ({ hardwareProfile }) => hardwareProfile ?? ""]],
  // A slot of null withdraws the control even if the model has hardware profiles.
  offered: ({ hardwareProfile }, { capabilities }) =>
    capabilities.hardwareProfiles !== false && hardwareProfile !== null,
  write: (session, [slot]) => session.setProfile(Number(slot)),
});

export function bindPanel(context: MouseContext): () => void {
  const { state, product, session, parts } = context;
  const renderSlot = bindSettings(context, [HARDWARE_SLOT]);

  element(MOUSE_IDS.savePassword, HTMLButtonElement)?.addEventListener("click", () => {
    // Ids without an input on the page are dropped.
    const fields = MOUSE_IDS.password.flatMap((id) => element(id, HTMLInputElement) ?? []);
    // Otherwise the numbers would be cut to a byte, and the mouse locked with another code than the user typed.
    if (!fields.every((field) => field.reportValidity())) return;
    const bytes = fields.map(({ value }) => Number(value));
    // A session may lack `setPassword`, in which case `unsupported` runs in its place. Choosing
    // between the two detaches the method, so `call` gives it the session as `this` again.
    void parts.mutate("Device access code", () =>
      (session().setPassword ?? unsupported).call(session(), bytes),
    );
  });

  const reset = element(MOUSE_IDS.factoryReset, HTMLButtonElement);
  reset?.addEventListener("click", (event) => {
    if (!isSecondClick(reset, QUESTION, event)) return;
    // Held once, so that both attempts and the reads after them use the same session.
    const mouse = session();
    const resetNow = async () => {
      await mouse.factoryReset();
      await pause(RESET_MS);
      return profileSettings(await mouse.readSettings());
    };
    void parts.mutate("Factory reset", async () => {
      // Taken before the first reset, as there is nothing to compare with afterwards. The command
      // is sent twice at most, because the second result isn't compared.
      const before = profileSettings(parts.heldSettings() ?? state.settings);
      // The mouse doesn't answer this command. If nothing has changed, it may not have received it.
      if (!differs(before, await resetNow())) await resetNow();
    });
  });

  return () => {
    const { deviceFacts, factoryReset } = product().spec.capabilities;
    // These three facts share one capability, so they appear or disappear together.
    for (const feature of ["device-firmware", "dongle-firmware", "factory-identity"]) {
      parts.setFeature(feature, deviceFacts === true);
    }
    parts.setFeature("factory-reset", factoryReset === true);
    parts.setFeature("password", state.settings.optional.password === true);
    renderSlot();
  };
}
