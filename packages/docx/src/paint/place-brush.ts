// Where older vector markup lays the picture that fills a shape. It counts from middle to
// middle, so nothing stated means centred.

import type { ImageFill, Rect, VmlLength } from "@orvane/core/drawingml/drawing-records";
import { EMU_PER_POINT, POINTS_PER_PIXEL } from "@orvane/core/drawingml/emu";
import type { Size } from "@orvane/core/image/image-limits";

/** The same fill in the terms of other shapes. `pixels` is the picture's own size. */
export function placeBrush(
  fill: ImageFill,
  { w, h }: Pick<Rect, "w" | "h">,
  pixels: Size,
): ImageFill {
  const { vml: brush, tile, ...picture } = fill;
  if (!brush || !(w > 0 && h > 0)) return fill;
  const own = { width: pixels.width * POINTS_PER_PIXEL, height: pixels.height * POINTS_PER_PIXEL };
  const lengthOf = ({ value, fraction }: VmlLength, host: number) =>
    fraction ? value * host : value;
  let width = brush.size ? lengthOf(brush.size[0], w) : tile ? own.width : w;
  let height = brush.size ? lengthOf(brush.size[1], h) : tile ? own.height : h;
  if (brush.aspect === "atleast" || brush.aspect === "atmost") {
    const scales = [width / own.width, height / own.height];
    const scale = brush.aspect === "atleast" ? Math.max(...scales) : Math.min(...scales);
    [width, height] = [own.width * scale, own.height * scale];
  }
  if (!(width > 0 && height > 0)) return fill;
  const [positionX, positionY] = brush.position ?? [0, 0];
  const [originX, originY] = brush.origin ?? [0, 0];
  const [right, down] = [positionX * w - originX * width, positionY * h - originY * height];
  if (tile) {
    const [sx, sy] = [width / own.width, height / own.height];
    const [tx, ty] = [right * EMU_PER_POINT, down * EMU_PER_POINT];
    return { ...picture, dpi: 96, tile: { sx, sy, tx, ty, algn: "ctr" } };
  }
  const [l, t] = [(w - width) / 2 / w + right / w, (h - height) / 2 / h + down / h];
  return { ...picture, fillRect: { l, t, r: 1 - l - width / w, b: 1 - t - height / h } };
}
