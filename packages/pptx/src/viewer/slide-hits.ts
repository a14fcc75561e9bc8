// What of a slide lies under the pointer. Nobody points at anything before there is a picture, so
// this comes after it, with all that knows the outlines of shapes. Places are EMU from the corner
// of the slide.

import type { Point } from "@orvane/core/canvas/affine";
import type { SelectionContextOptions } from "@orvane/core/viewer/document-format";
import type { OutlineRect } from "@orvane/core/viewer/element-layer";
import {
  elementContainsPoint,
  seenFrame,
  type TableExtents,
} from "@orvane/drawing/paint/element-hit";
import type { PptxPresentation } from "../deck/pptx-presentation.ts";
import { elementText, type SlideElementContext } from "./slide-context.ts";

export { clickedElement, isCoveredAt } from "@orvane/drawing/paint/element-hit";

/** The uppermost element at the point. The tolerance is EMU too. */
export function hitTestSlideElement(
  presentation: PptxPresentation,
  slideIndex: number,
  point: Point,
  { tolerance = 0, maxTextCharacters }: SelectionContextOptions & { readonly tolerance?: number },
  tableExtents?: TableExtents,
): SlideElementContext | undefined {
  const slide = presentation.slideAt(slideIndex);
  if (!slide) return undefined;
  const elementIndex = slide.elements.findLastIndex((element, index) =>
    elementContainsPoint(element, point, tolerance, tableExtents?.get(index)),
  );
  const element = slide.elements[elementIndex];
  if (!element) return undefined;
  const { type, id, x, y, width, height, rotation } = element;
  return {
    kind: "element",
    slideIndex,
    elementIndex,
    elementId: id,
    elementType: type,
    origin: slide.elementSources[elementIndex]?.origin ?? "slide",
    bounds: { x, y, width, height, rotation },
    text: elementText(element).slice(0, maxTextCharacters),
  };
}

/** Nothing when the element lies on another slide. */
export function elementOutlineOn(
  presentation: PptxPresentation,
  slideIndex: number,
  { slideIndex: ownSlide, elementIndex = -1 }: SlideElementContext,
): OutlineRect | undefined {
  const { slideWidth, slideHeight } = presentation;
  const element = presentation.slideAt(ownSlide)?.elements[elementIndex];
  if (slideIndex !== ownSlide || !element) return undefined;
  const { x, y, w, h } = seenFrame(element);
  return {
    x: x / slideWidth,
    y: y / slideHeight,
    width: w / slideWidth,
    height: h / slideHeight,
    rotation: element.rotation,
  };
}
