/*
 * Checks where planPictureTiles puts the first tile in a fixed box and how large it is.
 */
import { expect, test } from "vitest";
import { planPictureTiles, type TiledPicture } from "./picture-tiles.ts";

const picture = { width: 96, height: 48 };
const box = { width: 100, height: 100 };

// At 96 dpi a pixel is 0.75 points, so tiles are 72 × 36; centred, half of the free 28 × 64 gives
// 14, 32.
test.each<[string, TiledPicture, number[]]>([
  ["from the corner", {}, [72, 36, 0, 0]],
  ["at the picture's resolution", { dpi: 192 }, [36, 18, 0, 0]],
  ["around the middle", { tile: { algn: "ctr" } }, [72, 36, 14, 32]],
  ["with an offset", { tile: { tx: 127_000, ty: -127_000 } }, [72, 36, 10, -10]],
  [
    "of what a crop leaves, scaled",
    { tile: { sx: 2, algn: "br" }, srcRect: { l: 0.5, t: 0, r: 0, b: -1 } },
    [72, 72, 28, 28],
  ],
])("tiles lie in a box %s", (_name, fill, expected) => {
  const { tileWidth, tileHeight, originX, originY } = planPictureTiles(fill, picture, box, 1)!;
  expect([tileWidth, tileHeight, originX, originY]).toEqual(expected);
});
