// Lines that are several lines side by side: where each of them begins and how wide it
// is, as parts of the whole. Around a shape they are counted from the outside in.

import type { Line } from "./drawing-records.ts";

type Compound = NonNullable<Line["cmpd"]>;

export const compoundLines: Readonly<
  Record<Compound, readonly (readonly [start: number, share: number])[]>
> = {
  sng: [[0, 1]],
  dbl: [
    [0, 1 / 3],
    [2 / 3, 1 / 3],
  ],
  thickThin: [
    [0, 1 / 2],
    [3 / 4, 1 / 4],
  ],
  thinThick: [
    [0, 1 / 4],
    [1 / 2, 1 / 2],
  ],
  tri: [
    [0, 1 / 6],
    [1 / 3, 1 / 3],
    [5 / 6, 1 / 6],
  ],
};
