import type { ButtonSettings, DongleLighting, MotorSettings, MouseSettings } from "./mouse-settings";

// Settings records for features that a mouse lacks. Each call creates new ones.

/** Returns the records for mice without a configurable receiver and the Garrow PRO's additional features. */
export function absentFeatures(): Pick<MouseSettings, "flywheel" | "virtualCenter" | "motor" | "dongle"> {
  return {
    flywheel: { supported: false, state: false, maxSpeed: 0, maxSpeedTime: 0, reduceSpeed: 0 },
    virtualCenter: { supported: false, state: false, location: 0 },
    motor: absentMotor(),
    dongle: absentDongleLighting(),
  };
}

/** Returns the record for main buttons that are ordinary switches. */
export function absentTriggers(): ButtonSettings["trigger"] {
  const trigger = {
    supported: false,
    point: 0,
    fastEnabled: false,
    fastPower: 0,
    sound: false,
    tactilePower: 0,
    route: 0,
  };
  return { left: trigger, right: { ...trigger } };
}

export function absentMotor(): MotorSettings {
  return { supported: false, mode: 0, levels: [0, 0, 0], buttons: [0, 0, 0, 0, 0, 0], switches: 0 };
}

export function absentDongleLighting(): DongleLighting {
  const color = "#000000";
  return {
    fourK: { supported: false, mode: 0, colors: [color, color, color] },
    bar: { supported: false, mode: 0, color, speed: 0, brightness: 0, time: 0 },
    threeLed: { supported: false, modes: [0, 0, 0] },
  };
}
