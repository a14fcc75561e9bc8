/*
 * Runs smallerPicture on pictures drawn here, in a browser's real canvas. Each is 400 by 200 dots
 * with a red left half, written as a JPEG or a PNG, and the copy's size, type and two opposite
 * corners are compared.
 */
import { expect, test } from "vitest";
import { smallerPicture } from "./smaller-copy.ts";

async function picture(type: string, draw: (context: OffscreenCanvasRenderingContext2D) => void) {
  const canvas = new OffscreenCanvas(400, 200);
  draw(canvas.getContext("2d")!);
  return canvas.convertToBlob({ type });
}

/** As a camera writes it that was held upright. */
async function heldUpright(photo: Blob): Promise<Blob> {
  const exif = "ffe100224578696600004d4d002a00000008000101120003000000010008000000000000";
  const bytes = Uint8Array.from(exif.match(/../g) ?? [], (pair) => Number.parseInt(pair, 16));
  // A JPEG's first two bytes mark its start, and the facts about the camera have to follow them
  // directly.
  return new Blob([photo.slice(0, 2), bytes, photo.slice(2)], { type: photo.type });
}

test("a copy has the photo's way up, and the clear parts of a drawing", async () => {
  const leftIsRed = (context: OffscreenCanvasRenderingContext2D) => {
    context.fillStyle = "red";
    context.fillRect(0, 0, 200, 200);
  };
  const dots = async (file: Blob) => {
    const { canvas, type } = await smallerPicture(file, 100);
    const { width, height } = canvas;
    // Both formats may lose a little colour, so each channel counts only as more or less than
    // half.
    const dot = (x: number, y: number) =>
      [...canvas.getContext("2d")!.getImageData(x, y, 1, 1).data].map((part) => part > 127);
    return [type, width, height, dot(5, height - 5), dot(width - 5, 5)];
  };
  const [red, black, clear] = [
    [true, false, false, true],
    [false, false, false, true],
    [false, false, false, false],
  ];
  // A quarter turn to the left brings what was on its left to the bottom.
  const photo = await heldUpright(await picture("image/jpeg", leftIsRed));
  // Upright, the photo measures 200 by 400, which a width of 100 halves to 100 by 200.
  expect(await dots(photo)).toEqual(["image/jpeg", 100, 200, red, black]);
  const drawing = await picture("image/png", leftIsRed);
  expect(await dots(drawing)).toEqual(["image/webp", 100, 50, red, clear]);
});
