// Cells are not quite as wide here as where an object was drawn on them, and the author may
// have changed them since. Its elements stretch with it; their text and lines do not.

import { EMU_PER_PIXEL } from "@orvane/core/drawingml/emu";
import { liesOnSide } from "@orvane/core/drawingml/lies-on-side";
import type { Size } from "@orvane/core/image/image-limits";
import type { ShapeElement, SlideElement } from "@orvane/core/models/slide";
import type { SheetObject } from "@orvane/core/models/workbook";

/** The size is that of the cells that the object covers, in CSS pixels at zoom 1. */
export function stretchedElements(object: SheetObject, size: Size): readonly SlideElement[] {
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
