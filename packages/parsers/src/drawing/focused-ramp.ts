// Gradients of older drawings run from a first colour to a second one, perhaps through
// others, and back again from their focus on.

export interface RampStop<Color> {
  readonly position: number;
  readonly color: Color;
}

type Ramp<Color> = readonly RampStop<Color>[];

/** `focus` is a share of the way, and may count from the other end; `angle` is in degrees. */
export function focusedRamp<Color>(ramp: Ramp<Color>, focus: number, angle: number): Ramp<Color> {
  const middle = Math.min(1, Math.abs(focus));
  // The signs of both tell which colour lies between two ends.
  const isInverted = middle % 1 !== 0 && focus > 0 !== angle >= 0;
  const outward = isInverted ? fromBehind(ramp) : ramp;
  return [
    ...(middle > 0 ? within(outward, 0, middle) : []),
    ...(middle < 1 ? within(fromBehind(outward), middle, 1) : []),
  ];
}

function fromBehind<Color>(ramp: Ramp<Color>): Ramp<Color> {
  return ramp.toReversed().map(({ position, color }) => ({ position: 1 - position, color }));
}

function within<Color>(ramp: Ramp<Color>, from: number, to: number): Ramp<Color> {
  return ramp.map(({ position, color }) => ({ position: from + position * (to - from), color }));
}
