import type {
  ButtonTrigger,
  DongleLighting,
  FlywheelSettings,
  MotorSettings,
  VirtualCenterSettings,
} from "./mouse-settings";

// Settings records of features that a mouse lacks, made anew on each call.

export function absentTrigger(): ButtonTrigger {
  return {
    supported: false,
    point: 0,
    fastEnabled: false,
    fastPower: 0,
    sound: false,
    tactilePower: 0,
    route: 0,
  };
}

export function absentFlywheel(): FlywheelSettings {
  return { supported: false, state: false, maxSpeed: 0, maxSpeedTime: 0, reduceSpeed: 0 };
}

export function absentVirtualCenter(): VirtualCenterSettings {
  return { supported: false, state: false, location: 0 };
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
