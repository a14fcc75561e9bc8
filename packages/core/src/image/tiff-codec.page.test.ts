import { encodeImage } from "utif2";
import { expect, test } from "vitest";
import { tiffCodec } from "./tiff-codec.ts";

test("a TIFF picture comes in its colours, as large as it is shown", async () => {
  const half = (red: number, blue: number) =>
    Array(8 * 16)
      .fill([red, 0, blue, 255])
      .flat();
  const rgba = new Uint8Array([...half(255, 0), ...half(0, 255)]);
  const part = new Uint8Array(encodeImage(rgba, 16, 16));
  const limit = { maxRetainedPixels: 1000 };
  const bitmap = await tiffCodec.render(part, { ...limit, targetWidthPx: 8, targetHeightPx: 4 });
  expect([bitmap?.width, bitmap?.height]).toEqual([8, 4]);
  const context = new OffscreenCanvas(8, 4).getContext("2d")!;
  context.drawImage(bitmap!, 0, 0);
  const colourAt = (y: number) => [...context.getImageData(4, y, 1, 1).data];
  expect([colourAt(0), colourAt(3)]).toEqual([
    [255, 0, 0, 255],
    [0, 0, 255, 255],
  ]);
});
