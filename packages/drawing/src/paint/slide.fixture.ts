// Small slides for tests: 100 × 100 points, painted with a pixel to a point.

import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import type {
  ElementBase,
  MediaElement,
  PictureElement,
  ShapeElement,
  Slide,
  SlideElement,
  TableElement,
} from "@orvane/core/models/slide";
import type { RenderSlideOptions } from "./render-options.ts";
import { renderSlide } from "./render-slide.ts";

/**
 * 100 × 12700 = 1270000 EMU.
 */
export const slideSide = 100 * EMU_PER_POINT;

type Frame = readonly [x: number, y: number, width: number, height: number];

/**
 * Turns points into EMU, unturned and unmirrored: a frame of [10, 20, 30, 40] starts at x 127000
 * and is 381000 wide.
 */
function placed([x, y, width, height]: Frame): Omit<ElementBase, "type"> {
  const [left, top] = [x * EMU_PER_POINT, y * EMU_PER_POINT];
  const size = { width: width * EMU_PER_POINT, height: height * EMU_PER_POINT };
  return { x: left, y: top, ...size, rotation: 0, flipH: false, flipV: false };
}

/**
 * `look` is spread last and so can replace anything, the placement included; lengths given there
 * are EMU, not points.
 */
export function shapeAt(frame: Frame, look: Partial<ShapeElement> = {}): ShapeElement {
  return { type: "shape", geometry: "rect", ...placed(frame), ...look };
}

export function pictureAt(frame: Frame, look: Partial<PictureElement> = {}): PictureElement {
  return { type: "picture", imagePath: "a.png", mimeType: "image/png", ...placed(frame), ...look };
}

export function filmAt(frame: Frame, look: Partial<MediaElement> = {}): MediaElement {
  return { type: "media", mediaKind: "video", ...placed(frame), ...look };
}

/** Column widths and row heights are points. */
export function tableOf(
  frame: Frame,
  cols: readonly number[],
  rows: readonly { readonly height: number; readonly cells: TableElement["rows"][0]["cells"] }[],
  look: Partial<TableElement> = {},
): TableElement {
  // The columns and rows aren't fitted to the frame, so a test can let them differ from it.
  return {
    type: "table",
    ...placed(frame),
    cols: cols.map((width) => width * EMU_PER_POINT),
    rows: rows.map(({ height, cells }) => ({ height: height * EMU_PER_POINT, cells })),
    ...look,
  };
}

/**
 * There is one source for each element, in the same order, because sources are looked up by the
 * element's index. A test that replaces `elements` through `members` has to bring matching sources
 * along.
 */
export function slideOf(elements: readonly SlideElement[], members: Partial<Slide> = {}): Slide {
  return {
    index: 0,
    slideNumber: 1,
    elements,
    elementSources: elements.map(() => ({ origin: "slide" })),
    ...members,
  };
}

/**
 * Gives back a reader for the painted pixels, so that a test can ask for the colour at any point
 * after a single painting.
 */
export async function paintSlide(
  slide: Slide,
  options: RenderSlideOptions = {},
  onTextRun?: Parameters<typeof renderSlide>[5],
): Promise<(x: number, y: number) => string> {
  const canvas = new OffscreenCanvas(1, 1);
  // The first call settles the attributes of a canvas's context, and later calls get the same
  // context. It therefore has to come before renderSlide, which also sizes the canvas.
  canvas.getContext("2d", { willReadFrequently: true });
  // A width of 100 at a density of 1 makes points and pixels the same. Options that change either
  // also change what the reader's coordinates mean.
  await renderSlide(
    canvas,
    slide,
    slideSide,
    slideSide,
    { width: 100, dpr: 1, ...options },
    onTextRun,
  );
  return (x, y) => colourAt(canvas, x, y);
}

/** Its channels one digit each, so that "900" is red. */
export function colourAt(canvas: OffscreenCanvas | HTMLCanvasElement, x: number, y: number) {
  const context = canvas.getContext("2d") as OffscreenCanvasRenderingContext2D | null;
  // Alpha is left out, so a transparent pixel reads "000" just like a black one, and so does a
  // canvas without a context.
  const [r = 0, g = 0, b = 0] = context?.getImageData(x, y, 1, 1).data ?? [];
  return [r, g, b].map((value) => Math.round((value / 255) * 9)).join("");
}

/** Red on its left half, blue on its right. */
export async function twoColourPicture(): Promise<Blob> {
  const canvas = new OffscreenCanvas(40, 40);
  const context = canvas.getContext("2d");
  if (!context) throw new Error("No 2D context");
  for (const [x, color] of [
    [0, "#f00"],
    [20, "#00f"],
  ] as const) {
    context.fillStyle = color;
    context.fillRect(x, 0, 20, 40);
  }
  // PNG is the default type and loses nothing, so the two colours come back exactly.
  return canvas.convertToBlob();
}
