// Bars in cells. The newer ones begin at zero, and negative numbers have bars of their own.

import type { BarRule, ScalePoint } from "@orvane/core/models/workbook";
import {
  attribute,
  booleanAttribute,
  child,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";
import type { CellColors } from "./cell-colors.ts";

const USUAL_COLOR = "638EC6";

/**
 * Uses the first two points as the ends of the bar and ignores others. With fewer than two there
 * is no bar.
 */
export function readDataBar(
  bar: XmlElement,
  [from, to]: readonly ScalePoint[],
  colors: CellColors,
): BarRule | undefined {
  if (!from || !to) return undefined;
  // The first element found decides. If its colour can't be read, later names aren't tried.
  const colorOf = (...names: readonly string[]) => {
    const found = names.map((name) => child(bar, name)).find((color) => color);
    return colors.read(found) ?? undefined;
  };
  const color = colorOf("x:fillColor", "x:color") ?? USUAL_COLOR;
  const border = booleanAttribute(bar, "border") ? colorOf("x:borderColor") : undefined;
  const direction = attribute(bar, "direction");
  const isStated = direction === "leftToRight" || direction === "rightToLeft";
  // Lengths are written in percent and returned as shares of 1: 10 becomes 0.1, 90 becomes 0.9.
  const length = (name: string, usual: number) => (numberAttribute(bar, name) ?? usual) / 100;
  return {
    kind: "bar",
    from,
    to,
    color,
    shortest: length("minLength", 10),
    longest: length("maxLength", 90),
    ...(border && { border }),
    ...(booleanAttribute(bar, "gradient") === false && { isPlain: true }),
    ...(isStated && { isFromRight: direction === "rightToLeft" }),
    ...(booleanAttribute(bar, "showValue") === false && { hidesValue: true }),
    ...(child(bar, "x:axisColor") && readNegativeSide(bar, color, border, colorOf)),
  };
}

/**
 * Called only for bars with an x:axisColor element; others get neither an axis nor colours for
 * negative numbers.
 */
function readNegativeSide(
  bar: XmlElement,
  color: string,
  border: string | undefined,
  colorOf: (name: string) => string | undefined,
): Pick<BarRule, "axis" | "negative"> {
  const place = attribute(bar, "axisPosition");
  const hasSameColor = booleanAttribute(bar, "negativeBarColorSameAsPositive") ?? false;
  const hasSameBorder = booleanAttribute(bar, "negativeBarBorderColorSameAsPositive") ?? true;
  // Negative bars have a border only if positive ones do, even when they state a colour of their
  // own.
  const itsBorder = hasSameBorder ? border : border && colorOf("x:negativeBorderColor");
  // A missing position still gives an axis, just not one fixed in the middle; "none" leaves it
  // out. Without a fill of its own, the negative bar takes the positive colour.
  return {
    ...(place !== "none" && {
      axis: { isInMiddle: place === "middle", color: colorOf("x:axisColor") ?? null },
    }),
    negative: {
      color: (hasSameColor ? undefined : colorOf("x:negativeFillColor")) ?? color,
      ...(itsBorder && { border: itsBorder }),
    },
  };
}
