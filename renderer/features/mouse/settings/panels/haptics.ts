/*
 * Connects the flywheel, the virtual center, the motor and the OLED picture with the session. Each
 * of the first three is written as a whole, so a change to one control also sends the current
 * values of the others in its group. The motor's controls form one flat list, which
 * `motorSettings` cuts back into groups, so both must use the same order. The OLED controls aren't
 * settings and call `mutate` themselves.
 */
import type { MouseSettings } from "../../../../devices/mouse/mouse-settings";
import type { MouseContext } from "../../context";
import { MOUSE_IDS } from "../../control-ids";
import { element } from "../../elements";
import { bindSettings, type Setting, setting } from "../setting";

const { motorLevels, motorButtons, motorSwitches } = MOUSE_IDS;

const SETTINGS: readonly Setting[] = [
  setting({
    label: "Flywheel",
    controls: [
      [MOUSE_IDS.flywheelState, ({ flywheel }) => flywheel.state],
      [MOUSE_IDS.flywheelSpeed, ({ flywheel }) => flywheel.maxSpeed],
      [MOUSE_IDS.flywheelInertia, ({ flywheel }) => flywheel.maxSpeedTime],
      [MOUSE_IDS.flywheelResistance, ({ flywheel }) => flywheel.reduceSpeed],
    ],
    offered: ({ flywheel }) => flywheel.supported,
    write: (session, [state, maxSpeed, maxSpeedTime, reduceSpeed]) =>
      session.setFlywheel({ state, maxSpeed, maxSpeedTime, reduceSpeed }),
  }),
  setting({
    label: "Virtual center",
    controls: [
      [MOUSE_IDS.centerState, ({ virtualCenter }) => virtualCenter.state],
      [MOUSE_IDS.centerLocation, ({ virtualCenter }) => virtualCenter.location],
    ],
    offered: ({ virtualCenter }) => virtualCenter.supported,
    write: (session, [state, location]) => session.setVirtualCenter({ state, location }),
  }),
  setting({
    label: "Motor feedback",
    controls: [
      [MOUSE_IDS.motorMode, ({ motor }) => motor.mode],
      ...motorLevels.map(
        (id, place) => [id, ({ motor }: MouseSettings) => motor.levels[place] ?? 0] as const,
      ),
      ...motorButtons.map(
        (id, place) => [id, ({ motor }: MouseSettings) => motor.buttons[place] ?? 0] as const,
      ),
      ...motorSwitches.map(
        (id, bit) => [id, ({ motor }: MouseSettings) => Boolean(motor.switches & (1 << bit))] as const,
      ),
    ],
    offered: ({ motor }) => motor.supported,
    // The mode is split off first. The rest stays in the order levels, buttons, switches.
    write: (session, [mode, ...rest]) => session.setMotor(motorSettings(Number(mode), rest)),
  }),
];

/** Returns the motor's settings from the controls after the mode, in their order. */
function motorSettings(mode: number, values: readonly (number | boolean)[]) {
  // With three levels and six buttons, the buttons start at 3 and the switches at 9. Each switch
  // sets the bit of its own place: if only the second is on, the result is 1 << 1 = 2.
  const buttonsAt = motorLevels.length;
  const switchesAt = buttonsAt + motorButtons.length;
  return {
    mode,
    levels: values.slice(0, buttonsAt).map(Number),
    buttons: values.slice(buttonsAt, switchesAt).map(Number),
    switches: values.slice(switchesAt).reduce<number>((bits, on, bit) => bits | (Number(on) << bit), 0),
  };
}

export function bindPanel(context: MouseContext): () => void {
  const { session, parts } = context;
  const upload = element(MOUSE_IDS.oledUpload, HTMLInputElement);
  upload?.addEventListener("change", () => {
    // Taken before the input is cleared, because clearing also empties its file list. Without the
    // clearing, choosing the same file again would fire no change event.
    const file = upload.files?.[0];
    upload.value = "";
    if (!file) return;
    // The file is read inside the task, so a failed read rejects there, like a failed write.
    const send = async () => session().setOledPicture(new Uint8Array(await file.arrayBuffer()));
    void parts.mutate("OLED picture", send, { refreshAfter: false });
  });
  document.getElementById(MOUSE_IDS.oledDefault)?.addEventListener("click", () => {
    void parts.mutate("OLED default", () => session().restoreOledPicture(), { refreshAfter: false });
  });
  // This panel has nothing else to update, so the function that fills the settings is returned as
  // it is.
  return bindSettings(context, SETTINGS);
}
