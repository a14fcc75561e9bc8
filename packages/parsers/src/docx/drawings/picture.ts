// Pictures. One with an outline, a shadow or insets, or cut to a shape, is a shape that the
// picture fills.

import type { ImageRun, ShapeRun, UnavailableRun } from "@orvane/core/models/word-drawings";
import { readCrop, readFillRect, readImageFill } from "../../drawing/fills.ts";
import { readBlip } from "../../drawing/picture-effects.ts";
import { readLook } from "../../drawing/shape-look.ts";
import { attribute, child, type XmlElement } from "../../xml/xml-element.ts";
import type { DrawingPlace } from "./graphic.ts";
import { type DrawingSize, effectsOf, readGeometry, readTurn, strokeFields } from "./shape.ts";

/** Reads a `pic:pic`. */
export function readPicture(
  element: XmlElement,
  size: DrawingSize,
  { story }: DrawingPlace,
): ImageRun | ShapeRun | UnavailableRun {
  const context = story.part.drawing;
  const source = child(element, "pic:blipFill");
  const reference = child(source, "a:blip");
  const blip = readBlip(reference, context);
  // Without a `pic:blipFill` or a blip that can be read there is nothing to paint, so only the
  // size is kept, to hold the place. The kind "image" is added only where the blip names an
  // embedded or linked file.
  if (!source || !blip) {
    const isLost = attribute(reference, "r:embed") || attribute(reference, "r:link");
    return { type: "unavailableDrawing", ...(isLost && { resourceKind: "image" }), ...size };
  }
  const properties = child(element, "pic:spPr");
  const turn = readTurn(properties);
  const geometry = readGeometry(properties);
  const look = readLook([{ properties, context }]);
  const { stroke } = look;
  const effects = effectsOf(look);
  // `effectsOf` gives its seven keys even where they hold nothing, so the values have to be looked
  // at, not the keys.
  const isPlain = !stroke && Object.values(effects).every((effect) => effect === undefined);
  // A picture without `a:prstGeom` counts as "rect" as well. One with a usable outline of its own
  // has no `presetGeometry`, so it goes on and becomes a shape.
  if (isPlain && geometry.presetGeometry === "rect" && !readFillRect(source)) {
    return { type: "image", ...size, ...turn, ...blip, srcRect: readCrop(source) };
  }
  const fill = readImageFill(source, context);
  return {
    type: "shape",
    isPicture: true,
    ...size,
    ...turn,
    ...geometry,
    fill,
    ...strokeFields(stroke),
    ...effects,
  };
}
