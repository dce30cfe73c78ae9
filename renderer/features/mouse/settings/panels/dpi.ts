/*
 * Connects the sensor's settings with the session. Most of them are entries in `SETTINGS`, but the
 * sensor mode has its own listener and fill, because `sensorModeView` decides both the mode to
 * show and whether it is forced. Each render first sets the lift-off choices for the current
 * sensor, then fills the controls, and handles the sensor mode last.
 */
import type { SensorSettingName } from "../../../../devices/mouse/mouse-session";
import type { SensorSettings } from "../../../../devices/mouse/mouse-settings";
import { tormakSensorSpec } from "../../../../devices/mouse/sensors";
import type { MouseContext } from "../../context";
import { MOUSE_IDS } from "../../control-ids";
import { element } from "../../elements";
import { sensorModeView } from "../sensor-mode";
import { bindSettings, type Setting, setting } from "../setting";

/**
 * Each name serves as the key of the control's id, the capability, the optional flag, the sensor
 * field and the session's setting, so it must match in all five.
 */
type SwitchName = "motionSync" | "angleSnapping" | "rippleControl";

const SETTINGS: readonly Setting[] = [
  setting({
    label: "Lift-off distance",
    controls: [[MOUSE_IDS.lod, ({ sensor }) => sensor.lod]],
    // The model and the mouse can each rule this out, and a missing flag counts as a yes from
    // either.
    offered: ({ optional }, { capabilities }) => capabilities.lod !== false && optional.lod !== false,
    write: (session, [level]) => session.setSensorSetting("lod", level),
    keep: ({ sensor }, [level]) => Object.assign(sensor, { lod: level }),
  }),
  sensorSwitch("Motion Sync", "motionSync"),
  sensorSwitch("Angle snapping", "angleSnapping"),
  sensorSwitch("Ripple control", "rippleControl"),
  setting({
    label: "20K sensor FPS",
    controls: [[MOUSE_IDS.fps20k, ({ sensor }) => sensor.fps20k]],
    // Here the model must opt in: a missing capability hides the switch.
    offered: ({ optional }, { capabilities }) =>
      capabilities.sensorFps20k === true && optional.fps20k !== false,
    // The checkbox gives a boolean but the session takes a number, so on is sent as 1.
    write: (session, [on]) => session.setSensorSetting("fps20k", Number(on)),
  }),
  setting({
    label: "Angle tune",
    controls: [
      [MOUSE_IDS.angleOffset, ({ sensor }) => sensor.angleTune.value],
      [MOUSE_IDS.angleTune, ({ sensor }) => sensor.angleTune.enabled],
    ],
    offered: ({ sensor }, { capabilities }) => capabilities.angleTune === true && sensor.angleTune.supported,
    write: (session, [offset, enabled]) => session.setAngleTune(offset, enabled),
  }),
];

function sensorSwitch(label: string, name: SwitchName & SensorSettingName & keyof SensorSettings): Setting {
  return setting({
    label,
    controls: [[MOUSE_IDS[name], ({ sensor }) => sensor[name]]],
    offered: ({ optional }, { capabilities }) => capabilities[name] !== false && optional[name] !== false,
    write: (session, [on]) => session.setSensorSetting(name, Number(on)),
    // Keeps the boolean, not the number that was sent, since the checkbox is filled from this
    // field.
    keep: ({ sensor }, [on]) => Object.assign(sensor, { [name]: on }),
  });
}

export function bindPanel(context: MouseContext): () => void {
  const { state, ports, product, session, parts } = context;
  const render = bindSettings(context, SETTINGS);
  const mode = element(MOUSE_IDS.sensorMode, HTMLSelectElement);
  mode?.addEventListener("change", () => {
    // Read before the write is queued, so a render in between can't change what is sent.
    const value = Number(mode.value);
    void parts.mutate("Sensor mode", () => session().setSensorSetting("sensorMode", value));
  });

  return () => {
    const { settings } = state;
    // An empty or zero id falls back to the sensor in the model's spec.
    const sensorId = settings.sensor.id || product().spec.sensor;
    // Must come before `render`, since a select can't take a value for which it has no option.
    parts.configureSelect(MOUSE_IDS.lod, tormakSensorSpec(sensorId).lod, sensorId);
    render();
    parts.setFeature("sensor-mode", settings.optional.sensorMode !== false);
    if (!mode) return;
    const view = sensorModeView(settings);
    mode.value = String(view.mode);
    mode.disabled = view.isForced || !session().connected;
    ports.refreshSelect(mode);
  };
}
