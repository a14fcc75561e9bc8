// Makes an object over the cells ready to be painted, with the painter of slides. That is
// large, so this file is fetched with the first object that comes into sight.

import type { Point } from "@orvane/core/canvas/affine";
import { frameCanvas } from "@orvane/core/canvas/canvas-size";
import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { EMU_PER_PIXEL } from "@orvane/core/drawingml/emu";
import { liesOnSide } from "@orvane/core/drawingml/lies-on-side";
import { mathRenderer } from "@orvane/core/equations/math-renderer";
import type { TiffCodec } from "@orvane/core/image/decode-image";
import { decodedImageCacheOf, withImageLease } from "@orvane/core/image/decoded-image-cache";
import type { ImageLoader } from "@orvane/core/image/fetch-picture";
import type { Size } from "@orvane/core/image/image-limits";
import type { SvgDecoder } from "@orvane/core/image/svg-picture";
import type { DrawingLink, ShapeElement, SlideElement } from "@orvane/core/models/slide";
import type { SheetObject } from "@orvane/core/models/workbook";
import type { PaintedWords } from "@orvane/core/painted-words";
import { clickedElement, isCoveredAt } from "@orvane/drawing/paint/element-hit";
import { type SlideTextRunReport, toTextPlane } from "@orvane/drawing/paint/element-text-run";
import { inkBounds } from "@orvane/drawing/paint/ink-bounds";
import { prepareSlide } from "@orvane/drawing/paint/slide-content";
import type { SlideFontSources } from "@orvane/drawing/slide-paint-context";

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

/** Where an object over the cells leads: to its own link, or to that of all its text. */
function drawnLink(element: SlideElement): DrawingLink | undefined {
  if (element.hyperlink || element.type !== "shape") return element.hyperlink;
  const links = textRuns(element).flatMap(({ text, hyperlink }) =>
    text.trim() ? [hyperlink] : [],
  );
  const [first] = links;
  const isSame = (link: DrawingLink | undefined) => JSON.stringify(link) === JSON.stringify(first);
  return links.every(isSame) ? first : undefined;
}

const wordsOn = (element: SlideElement) =>
  textRuns(element)
    .map(({ text }) => text)
    .join("");

function textRuns(element: SlideElement) {
  const { paragraphs = [] } = (element.type === "shape" && element.textBody) || {};
  return paragraphs.flatMap(({ runs }) => runs).filter((run) => run.type === "text");
}

/**
 * Cells are not quite as wide here as where an object was drawn on them, and the author may have
 * changed them since. Its elements stretch with it; their text and lines do not. The size is that
 * of the cells that the object covers, in CSS pixels at zoom 1.
 */
function stretchedElements(object: SheetObject, size: Size): readonly SlideElement[] {
  const { elements, width, height } = object;
  const across = width ? (size.width * EMU_PER_PIXEL) / width : 1;
  const down = height ? (size.height * EMU_PER_PIXEL) / height : 1;
  return elements.map((element) => stretched(element, across, down));
}

function stretched<Element extends SlideElement>(
  element: Element,
  across: number,
  down: number,
): Element {
  const { x, y, width, height, rotation, mathFallback } = element;
  // One that lies on its side is as wide as it seems high.
  const isSideways = liesOnSide(rotation);
  const own = {
    width: width * (isSideways ? down : across),
    height: height * (isSideways ? across : down),
  };
  const frame = {
    x: (x + width / 2) * across - own.width / 2,
    y: (y + height / 2) * down - own.height / 2,
    ...own,
  };
  return {
    ...element,
    ...frame,
    ...(element.type === "shape" && stretchedText(element, frame)),
    ...(mathFallback && {
      mathFallback: {
        ...mathFallback,
        elements: mathFallback.elements.map((other) => stretched(other, across, down)),
      },
    }),
  };
}

function stretchedText(
  { x, y, width, height, textRect }: ShapeElement,
  frame: Size & { readonly x: number; readonly y: number },
): Pick<ShapeElement, "textRect"> {
  if (!textRect) return {};
  const [across, down] = [frame.width / (width || 1), frame.height / (height || 1)];
  return {
    textRect: {
      x: frame.x + (textRect.x - x) * across,
      y: frame.y + (textRect.y - y) * down,
      width: textRect.width * across,
      height: textRect.height * down,
    },
  };
}
