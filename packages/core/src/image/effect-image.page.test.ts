/*
 * Applies picture effects in a real browser and compares the results by pixels, frames and errors.
 * The helpers paint a gradient, encode it and read bitmaps back, so the tests need no picture
 * files. The first tests build an EffectJob by hand and give it to applyEffects or post it to a
 * worker; the later ones go through acquirePictureImage, with a callback that supplies the encoded
 * picture for a path.
 */
import { expect, test } from "vitest";
import type { ImageFill } from "../drawingml/drawing-records.ts";
import type { PictureEffect } from "../drawingml/effect-records.ts";
import { contentFrameOf } from "./content-frame.ts";
import { acquirePictureImage } from "./effect-image.ts";
import { applyEffects } from "./effects/apply-effects.ts";
import type { EffectJob } from "./effects/effect-job.ts";

function surface(width: number, height: number) {
  const context = new OffscreenCanvas(width, height).getContext("2d", { willReadFrequently: true });
  if (!context) throw new Error("No 2D context");
  return context;
}

/**
 * The colour changes along the diagonal, so a shifted result would differ in its pixels. Without a
 * type, convertToBlob writes PNG, which loses nothing.
 */
function picture(width: number, height: number): Promise<Blob> {
  const context = surface(width, height);
  const gradient = context.createLinearGradient(0, 0, width, height);
  gradient.addColorStop(0, "red");
  gradient.addColorStop(1, "blue");
  context.fillStyle = gradient;
  context.fillRect(0, 0, width, height);
  return context.canvas.convertToBlob();
}

/**
 * A bitmap gives no access to its pixels, so it is drawn unscaled on a canvas of its own size.
 */
function pixelsOf(image: ImageBitmap): ImageData {
  const context = surface(image.width, image.height);
  context.drawImage(image, 0, 0);
  return context.getImageData(0, 0, image.width, image.height);
}

const pixel = 9525;
/**
 * This very object is also the key in the job's map of fills. A Map compares objects by identity,
 * so an equal copy would not be found there.
 */
const overlay: ImageFill = {
  fillType: "image",
  imagePath: "overlay.png",
  mimeType: "image/png",
  tile: {},
  blipEffects: [{ type: "blur", radius: 2 * pixel, grow: true }],
};
const everyKindOfWork: readonly PictureEffect[] = [
  { type: "fillOverlay", blend: "screen", fill: overlay },
  {
    type: "fillOverlay",
    blend: "mult",
    fill: { fillType: "pattern", preset: "pct50", fg: "FF8000", bg: "FFFFFF" },
  },
  { type: "blur", radius: 3 * pixel, grow: true },
];

test("a worker comes to the same result as the page", async () => {
  const part = await picture(60, 40);
  // Every run gets a new bitmap, because one that was closed or transferred can't be drawn again.
  // Its frame leaves 2 pixels on each side of 5, which makes the 9 of the bitmap.
  const job = async (): Promise<EffectJob> => ({
    recipe: { effects: everyKindOfWork },
    source: { picture: part, width: 60, height: 40 },
    size: { width: 60, height: 40 },
    fills: new Map([
      [
        overlay,
        {
          bitmap: await createImageBitmap(await picture(9, 9)),
          frame: { x: 2, y: 2, width: 5, height: 5 },
        },
      ],
    ]),
    target: {},
  });
  const onPage = await applyEffects(await job(), 0);
  const inWorker = await Promise.all([
    applyEffects(await job(), 2 ** 27),
    applyEffects(await job(), 2 ** 27),
  ]);
  for (const image of inWorker) {
    // The last effect is a blur of 3 * pixel that may grow, so the picture begins 3 pixels in and
    // keeps its 60 by 40.
    expect(contentFrameOf(image)).toEqual({ x: 3, y: 3, width: 60, height: 40 });
    expect(pixelsOf(image)).toEqual(pixelsOf(onPage));
  }
});

test("a worker that paints pages applies effects itself", async () => {
  // Written as one expression, it is bundled as a worker, and may fetch further modules.
  const worker = new Worker(
    new URL("./effects/effects-within.worker.fixture.ts", import.meta.url),
    { type: "module" },
  );
  const job: EffectJob = {
    recipe: { effects: [{ type: "grayscale" }] },
    source: { picture: await picture(60, 40), width: 60, height: 40 },
    size: { width: 60, height: 40 },
    fills: new Map(),
    target: {},
  };
  // Only a message settles this promise: without an answer, the test ends at its time limit.
  const answer = new Promise((resolve) => {
    worker.onmessage = ({ data }) => resolve(data);
  });
  worker.postMessage(job);
  expect(await answer).toBeInstanceOf(ImageBitmap);
  worker.terminate();
});

test("a worker's failures arrive as what they are", async () => {
  // The effect needs the overlay, but the map of fills is empty, which brings about the failure.
  const job: EffectJob = {
    recipe: { effects: [{ type: "fill", fill: overlay }] },
    source: { picture: await picture(4, 4), width: 4, height: 4 },
    size: { width: 4, height: 4 },
    fills: new Map(),
    target: {},
  };
  // Structured cloning keeps an error's message and drops added properties such as code, so the
  // code has to be checked as well.
  await expect(applyEffects(job, 2 ** 27)).rejects.toMatchObject({
    code: "unsupported-image-effect",
    message: "Image fill source unavailable",
  });
});

test("effects are as large as the page shows them, whatever the picture's resolution", async () => {
  const part = picture(96, 48);
  const load = () => part;
  const effects: PictureEffect[] = [{ type: "blur", radius: 12_700, grow: true }];
  const shown = { widthPt: 24, heightPt: 24 };
  const image = await acquirePictureImage("a.png", "image/png", { effects }, load, shown);
  // The picture has 96 / 24 = 4 pixels to a point across and 48 / 24 = 2 down, so the same radius
  // takes up 4 and 2 pixels.
  expect(contentFrameOf(image!)).toEqual({ x: 4, y: 2, width: 96, height: 48 });
  // Asking again with equal values must give the same bitmap, not just an equal one, even though
  // the object around the effects is new.
  expect(await acquirePictureImage("a.png", "image/png", { effects }, load, shown)).toBe(image);
});

test("a photo with changed colours is shown, reduced to what the page needs", async () => {
  const part = picture(3000, 2900);
  // With green at both ends, every shade becomes green, and one pixel is enough to check.
  const duotone = { clr1: "00FF00", clr2: "00FF00" };
  const options = { widthPt: 400, heightPt: 300, targetWidthPx: 40, targetHeightPx: 30 };
  const image = await acquirePictureImage("a.png", "image/png", duotone, () => part, options);
  expect(image!.width).toBeLessThan(80);
  expect([...pixelsOf(image!).data.subarray(0, 4)]).toEqual([0, 255, 0, 255]);
});

test("pictures in fills are fetched, with effects of their own", async () => {
  const fetched: string[] = [];
  const load = (path: string) => {
    fetched.push(path);
    return picture(8, 8);
  };
  const green: PictureEffect = { type: "colorReplace", color: "00FF00" };
  // The copy has the colour change in place of the blur. The first pixel is green only if the
  // fill's picture was changed before it covered the other.
  const effects: PictureEffect[] = [{ type: "fill", fill: { ...overlay, blipEffects: [green] } }];
  const image = await acquirePictureImage("a.png", "image/png", { effects }, load);
  expect([...pixelsOf(image!).data.subarray(0, 4)]).toEqual([0, 255, 0, 255]);
  // Sorting leaves the order of the fetches open, while the full list still shows that each path
  // was fetched once.
  expect(fetched.toSorted()).toEqual(["a.png", "overlay.png"]);
});

test("a malformed size is refused", async () => {
  const change = { effects: [], duotone: { clr1: "000000", clr2: "FFFFFF" } };
  const load = () => picture(1, 1);
  await expect(
    acquirePictureImage("a.png", "image/png", change, load, { heightPt: -1 }),
  ).rejects.toThrow("Invalid physical image effect dimensions");
});
