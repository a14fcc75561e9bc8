// The look of a shape or picture on a slide: its own, its style's, and then those of the
// placeholders that it stands for.

import type { Fill } from "@orvane/core/drawingml/drawing-records";
import type { Sourced } from "../drawing/drawing-context.ts";
import { type LookSource, readLook, type ShapeLook } from "../drawing/shape-look.ts";
import { child } from "../xml/xml-element.ts";

export function readShapeLook(layers: readonly Sourced[], groupFill?: Fill): ShapeLook {
  const looks = layers.flatMap(({ element, context }): LookSource[] => [
    { properties: child(element, "p:spPr"), context },
    { style: child(element, "p:style"), context },
  ]);
  return readLook(looks, groupFill);
}
