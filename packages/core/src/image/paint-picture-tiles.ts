// Paints a tiled picture in one stroke, with a repeating pattern: tiles that are
// drawn one by one show hairlines where they meet. A cropped, mirrored or outgrown
// picture is first drawn into a cell, the smallest piece that repeats.

import type { Context2d } from "../canvas/context-2d.ts";
import { createSurface, releaseSurface, type Surface } from "../canvas/surfaces.ts";
import type { Crop } from "../drawingml/drawing-records.ts";
import { OoxmlDecodedImageLimitError } from "../errors/coded-errors.ts";
import { contentFrameOf, type DrawableImage } from "./content-frame.ts";
import { drawCroppedImage } from "./draw-cropped-image.ts";
import { checkRetainedSize, type Size } from "./image-limits.ts";
import type { PictureTiles } from "./picture-tiles.ts";
import { isCropped, visibleFraction } from "./source-crop.ts";

interface TileCell {
  readonly surface: Surface;
  /** Pixels of the cell to one tile. */
  readonly tileWidth: number;
  readonly tileHeight: number;
}

/** Pixels that drawing a cell may touch. */
const MAX_CELL_WORK = 2 ** 27;

/** `x` and `y` are the top left corner of the box that the tiles were planned for. */
export function paintPictureTiles(
  context: Context2d,
  image: DrawableImage,
  srcRect: Crop | undefined,
  tiles: PictureTiles,
  x: number,
  y: number,
): boolean {
  const needsCell =
    tiles.flipX || tiles.flipY || isCropped(srcRect) || contentFrameOf(image) !== undefined;
  const cell = needsCell ? renderTileCell(image, srcRect, tiles) : undefined;
  if (needsCell && !cell) return false;
  const pattern = context.createPattern(cell?.surface.canvas ?? image, "repeat");
  if (cell) releaseSurface(cell.surface);
  if (!pattern) return false;

  const [left, top] = [x + tiles.originX, y + tiles.originY];
  const scaleX = tiles.tileWidth / (cell?.tileWidth ?? image.width);
  const scaleY = tiles.tileHeight / (cell?.tileHeight ?? image.height);
  pattern.setTransform({ a: scaleX, d: scaleY, e: left, f: top });
  const { covered } = tiles;
  context.save();
  context.imageSmoothingQuality = "medium";
  context.fillStyle = pattern;
  context.fillRect(x + covered.x, y + covered.y, covered.w, covered.h);
  context.restore();
  return true;
}

/** One tile, or two along an axis that mirrors them, at the picture's own resolution. */
function renderTileCell(
  image: DrawableImage,
  srcRect: Crop | undefined,
  { flipX, flipY }: Pick<PictureTiles, "flipX" | "flipY">,
): TileCell | undefined {
  const visible = visibleFraction(srcRect);
  const content: Size = contentFrameOf(image) ?? image;
  const tileWidth = Math.max(1, Math.round(content.width * visible.width));
  const tileHeight = Math.max(1, Math.round(content.height * visible.height));
  const [columns, rows] = [flipX ? 2 : 1, flipY ? 2 : 1];
  const size = { width: columns * tileWidth, height: rows * tileHeight };
  checkRetainedSize(size);
  const { padX, padY } = tilePadding(image, srcRect);
  const work = (columns + 2 * padX) * (rows + 2 * padY) * size.width * size.height;
  if (work > MAX_CELL_WORK) {
    throw new OoxmlDecodedImageLimitError("image-effect-work", MAX_CELL_WORK, work);
  }
  const surface = createSurface(size.width, size.height);
  if (!surface) return undefined;
  for (let row = -padY; row < rows + padY; row++) {
    for (let column = -padX; column < columns + padX; column++) {
      const transform = { flipH: flipX && column % 2 !== 0, flipV: flipY && row % 2 !== 0 };
      const [x, y] = [column * tileWidth, row * tileHeight];
      drawCroppedImage(surface.context, image, srcRect, x, y, tileWidth, tileHeight, { transform });
    }
  }
  return { surface, tileWidth, tileHeight };
}

/**
 * How many further tiles reach into an area, on each side, when effects make a picture larger. A
 * crop cuts off what they added.
 */
function tilePadding(image: DrawableImage, srcRect: Crop | undefined) {
  const frame = contentFrameOf(image);
  if (!frame || isCropped(srcRect)) return { padX: 0, padY: 0 };
  const across = Math.max(frame.x, image.width - frame.x - frame.width);
  const down = Math.max(frame.y, image.height - frame.y - frame.height);
  return { padX: Math.ceil(across / frame.width), padY: Math.ceil(down / frame.height) };
}
