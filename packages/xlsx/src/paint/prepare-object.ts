// Makes an object over the cells ready to be painted, with the painter of slides. That is
// large, so this file is fetched with the first object that comes into sight.

import type { Point } from "@orvane/core/canvas/affine";
import { frameCanvas } from "@orvane/core/canvas/canvas-size";
import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { EMU_PER_PIXEL } from "@orvane/core/drawingml/emu";
import { mathRenderer } from "@orvane/core/equations/math-renderer";
import type { TiffCodec } from "@orvane/core/image/decode-image";
import { decodedImageCacheOf, withImageLease } from "@orvane/core/image/decoded-image-cache";
import type { ImageLoader } from "@orvane/core/image/fetch-picture";
import type { Size } from "@orvane/core/image/image-limits";
import type { SvgDecoder } from "@orvane/core/image/svg-picture";
import type { DrawingLink, SlideElement } from "@orvane/core/models/slide";
import type { SheetObject } from "@orvane/core/models/workbook";
import type { PaintedWords } from "@orvane/core/painted-words";
import { clickedElement, isCoveredAt } from "@orvane/drawing/paint/element-hit";
import { type SlideTextRunReport, toTextPlane } from "@orvane/drawing/paint/element-text-run";
import { inkBounds } from "@orvane/drawing/paint/ink-bounds";
import { prepareSlide } from "@orvane/drawing/paint/slide-content";
import type { SlideFontSources } from "@orvane/drawing/slide-paint-context";
import { drawnLink, wordsOn } from "../sheet/drawn-link.ts";
import { stretchedElements } from "./stretched-elements.ts";

export interface ObjectSources {
  readonly fetchImage: ImageLoader;
  readonly tiff?: TiffCodec | undefined;
  readonly svgDecoder?: SvgDecoder | undefined;
  readonly regionalFormat?: string | undefined;
  readonly words?: PaintedWords | undefined;
  readonly fontSources?: SlideFontSources | undefined;
  onError(error: unknown): void;
}

export interface Drawn {
  readonly link: DrawingLink | undefined;
  /** What is written on the link. */
  readonly words: string;
}

export interface PreparedObject extends Size {
  /** Pictures are as sharp as so many device pixels to a unit ask for. */
  readonly density: number;
  /** All that is painted. It counts from the corner of the object, as the painting does. */
  readonly ink: Rect;
  readonly bytes: number;
  /** Paints on a context that draws so many device pixels to a unit. */
  readonly paint: (context: Context2d, scale: number) => void;
  /** What is drawn at a point that counts from the object's corner, and where it leads. */
  readonly drawnAt: (x: number, y: number) => Drawn | undefined;
  readonly release: () => void;
}

/** A click this near to a line counts, since lines are hard to hit. */
const NEAR_LINES = 4;
/** The widest line that files can ask for. */
const WIDEST_LINE = 2112;

/** The size is in CSS pixels at zoom 1. */
export function prepareObject(
  target: Context2d,
  object: SheetObject,
  { width, height }: Size,
  density: number,
  { onError, ...sources }: ObjectSources,
): Promise<PreparedObject> {
  const { fetchImage } = sources;
  const size = { width, height };
  const frameFor = (scale: number) => frameCanvas({ x: 0, y: 0, ...size }, scale);
  const elements = stretchedElements(object, size);
  const slide = { index: 0, slideNumber: 1, elements, elementSources: [] };
  const sheet = { ...size, scale: 1 / EMU_PER_PIXEL, frame: frameFor(density) };
  const options = {
    ...sources,
    math: mathRenderer,
    skipBackground: true,
    onPictureFailure: onError,
  };
  const linkedTexts: SlideTextRunReport[] = [];
  const onText = (run: SlideTextRunReport) => {
    if (run.hyperlink) linkedTexts.push(run);
  };
  return withImageLease(fetchImage, undefined, async () => {
    const prepared = await prepareSlide(slide, sheet, options, fetchImage, () => true, onText);
    if (!prepared) throw new Error("An object of the sheet was given up");
    const images = [...prepared.pictures.values()].flatMap((one) =>
      "image" in one ? [one.image] : [],
    );
    const cache = decodedImageCacheOf(fetchImage);
    const holds = images.map((image) => cache.hold(image));
    const whole = { x: 0, y: 0, w: width, h: height };
    return {
      ...size,
      density,
      ink: elements.every(staysInFrame)
        ? whole
        : (inkBounds(target, prepared.paint, width + height + WIDEST_LINE) ?? whole),
      bytes: images.reduce((sum, image) => sum + image.width * image.height * 4, 0),
      paint: (context, scale) => {
        linkedTexts.length = 0;
        prepared.paint(context, frameFor(scale));
      },
      drawnAt: (x, y) => {
        const point = { x: x * EMU_PER_PIXEL, y: y * EMU_PER_PIXEL };
        const element = clickedElement(elements, point, NEAR_LINES * EMU_PER_PIXEL);
        const text = linkedTexts.findLast(
          (run) => isTextAt(run, { x, y }) && !isCoveredAt(elements, run.elementIndex ?? 0, point),
        );
        const link = element && drawnLink(element);
        if (link) return { link, words: wordsOn(element) };
        return element && { link: text?.hyperlink, words: text?.text ?? "" };
      },
      release: () => {
        for (const letGo of holds) letGo();
      },
    };
  });
}

function isTextAt(run: SlideTextRunReport, point: Point): boolean {
  const { shapeX, shapeY, inShapeX, inShapeY, w, h } = run;
  const upright = toTextPlane(run)(point);
  if (!upright) return false;
  const [x, y] = [upright.x - shapeX - inShapeX, upright.y - shapeY - inShapeY];
  return x >= 0 && x <= w && y >= 0 && y <= h;
}

/** Charts are large, and painting them without ink takes its time, too. */
function staysInFrame(element: SlideElement): boolean {
  if (element.type === "chart") return true;
  if (element.type !== "picture" || element.rotation !== 0) return false;
  const { stroke, blur, shadow, glow, reflection, scene3d, sp3d } = element;
  return !(stroke || blur || shadow || glow || reflection || scene3d || sp3d);
}
