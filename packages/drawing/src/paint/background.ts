// What lies behind everything on a slide. Where it is missing or lets light through, the
// slide is white.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { Fill, Rect } from "@orvane/core/drawingml/drawing-records";
import { paintUnavailableImage } from "@orvane/core/image/unavailable-picture";
import { fillBox } from "./box-fill.ts";
import type { SlidePainting } from "./slide-painting.ts";

export function paintBackground(
  context: Context2d,
  background: Fill | undefined,
  sheet: Rect,
  painting: Pick<SlidePainting, "scale" | "pictures">,
): void {
  context.fillStyle = "#FFFFFF";
  context.fillRect(sheet.x, sheet.y, sheet.w, sheet.h);
  const picture = background && painting.pictures.get(background);
  // Whatever is damaged there must not stand behind the whole slide.
  if (picture && "unavailable" in picture && picture.unavailable !== "picture") {
    paintUnavailableImage(context, picture.unavailable, sheet);
  } else {
    fillBox(context, background, { rotationDeg: 0, flipH: false, flipV: false }, sheet, painting);
  }
}
