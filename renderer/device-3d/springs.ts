/** A value that moves towards a target. */
export interface Spring {
  value: number;
  target: number;
  velocity: number;
}

export interface Force {
  readonly stiffness: number;
  readonly damping: number;
}

const SETTLE_DISTANCE = 1e-5;
const SETTLE_VELOCITY = 1e-4;

export function restingAt(value: number): Spring {
  return { value, target: value, velocity: 0 };
}

/**
 * The new velocity moves the value in the same step. From 0 towards 1 with stiffness 100 and
 * damping 10, a step of 0.01 s gives a velocity of e^-0.1 = 0.905 and a value of 0.00905.
 */
export function advance(spring: Spring, { stiffness, damping }: Force, seconds: number): void {
  const pull = (spring.target - spring.value) * stiffness * seconds;
  spring.velocity = (spring.velocity + pull) * Math.exp(-damping * seconds);
  spring.value += spring.velocity * seconds;
}

export function settle(spring: Spring): void {
  spring.value = spring.target;
  spring.velocity = 0;
}

/**
 * Distance alone isn't enough, because a spring that swings through its target is briefly at it.
 */
export function isMoving({ value, target, velocity }: Spring): boolean {
  return Math.abs(target - value) > SETTLE_DISTANCE || Math.abs(velocity) > SETTLE_VELOCITY;
}
