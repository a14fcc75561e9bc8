// A tiled fill repeats a picture over a box. Tile (0, 0) sits where the fill's
// alignment and offset put it, and the others follow in all directions; mirrored
// fills turn every other one over. Tiles are as large as the picture is at its
// resolution, in whatever unit the caller paints.

import type { Crop, Rect, Tile, TileCorner } from "../drawingml/drawing-records.ts";
import { EMU_PER_POINT } from "../drawingml/emu.ts";
import type { Size } from "./image-limits.ts";
import { visibleFraction } from "./source-crop.ts";

export interface TiledPicture {
  readonly tile?: Tile;
  readonly srcRect?: Crop;
  /** Absent or not positive is 96. */
  readonly dpi?: number;
}

export interface PictureTiles {
  readonly tileWidth: number;
  readonly tileHeight: number;
  /** The top left corner of tile (0, 0), from that of the box. */
  readonly originX: number;
  readonly originY: number;
  /** Tiles with an odd column are mirrored when `flipX`, with an odd row when `flipY`. */
  readonly flipX: boolean;
  readonly flipY: boolean;
  readonly covered: Rect;
}

const POINTS_PER_INCH = 72;

/**
 * `picture` is the picture's own size in pixels, `covered` the area to fill, in the
 * coordinates of the box. Undefined when a tile has no area.
 */
export function planPictureTiles(
  { tile = {}, srcRect, dpi = 0 }: TiledPicture,
  picture: Size,
  box: Size,
  unitsPerPoint: number,
  covered: Rect = { x: 0, y: 0, w: box.width, h: box.height },
): PictureTiles | undefined {
  const visible = visibleFraction(srcRect);
  const unitsPerPixel = (POINTS_PER_INCH / (dpi > 0 ? dpi : 96)) * unitsPerPoint;
  const tileWidth = picture.width * visible.width * (tile.sx ?? 1) * unitsPerPixel;
  const tileHeight = picture.height * visible.height * (tile.sy ?? 1) * unitsPerPixel;
  if (!(tileWidth > 0 && tileHeight > 0)) return undefined;

  const [alongWidth, alongHeight] = cornerShares[tile.algn ?? "tl"];
  const unitsPerEmu = unitsPerPoint / EMU_PER_POINT;
  const originX = (box.width - tileWidth) * alongWidth + (tile.tx ?? 0) * unitsPerEmu;
  const originY = (box.height - tileHeight) * alongHeight + (tile.ty ?? 0) * unitsPerEmu;
  return {
    tileWidth,
    tileHeight,
    originX,
    originY,
    flipX: tile.flip === "x" || tile.flip === "xy",
    flipY: tile.flip === "y" || tile.flip === "xy",
    covered,
  };
}

/** How far along the free width and height something in that corner lies. */
export const cornerShares: Readonly<Record<TileCorner, readonly [number, number]>> = {
  tl: [0, 0],
  t: [0.5, 0],
  tr: [1, 0],
  l: [0, 0.5],
  ctr: [0.5, 0.5],
  r: [1, 0.5],
  bl: [0, 1],
  b: [0.5, 1],
  br: [1, 1],
};
