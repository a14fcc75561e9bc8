// Whether the machine has a family, as the browser tells by the widths of its letters.

import { createSurface } from "../canvas/surfaces.ts";
import { cssString } from "./css-family.ts";
import { MEASURING_SIZE_PX } from "./measuring-size.ts";

const installed = new Map<string, boolean>();

/** A missing family has the widths of whatever stands behind it. */
export function isFamilyInstalled(family: string): boolean {
  const known = installed.get(family);
  if (known !== undefined) return known;
  const context = createSurface(1, 1)?.context;
  const [one, other] = ["monospace", "serif"].map((generic) => {
    if (!context) return 0;
    context.font = `${MEASURING_SIZE_PX}px ${cssString(family)}, ${generic}`;
    return context.measureText("Will it mix?").width;
  });
  const answer = one === other;
  installed.set(family, answer);
  return answer;
}
