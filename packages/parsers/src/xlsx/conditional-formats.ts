// Looks that depend on what stands in the cells. Rules that would need a formula to be
// calculated are left out.

import type {
  CellRange,
  CellTest,
  ConditionalFormat,
  ConditionalRule,
  ScalePoint,
} from "@orvane/core/models/workbook";
import {
  attribute,
  booleanAttribute,
  child,
  childrenOf,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";
import type { CellColors } from "./cell-colors.ts";
import { readCellRange } from "./cell-places.ts";

export function readConditionalFormats(root: XmlElement, colors: CellColors): ConditionalFormat[] {
  const formats = childrenOf(root, "x:conditionalFormatting").flatMap((formatting) => {
    const ranges = (attribute(formatting, "sqref") ?? "")
      .split(/\s+/)
      .map(readCellRange)
      .filter((range): range is CellRange => range !== undefined);
    return childrenOf(formatting, "x:cfRule").flatMap((element) => {
      const rule = readRule(element, colors);
      const priority = numberAttribute(element, "priority") ?? 0;
      const stops = booleanAttribute(element, "stopIfTrue") && { stopsIfTrue: true };
      return rule ? [{ priority, format: { ranges, rule, ...stops } }] : [];
    });
  });
  return formats.sort((one, other) => one.priority - other.priority).map(({ format }) => format);
}

const NO_LOOK = -1;

function readRule(element: XmlElement, colors: CellColors): ConditionalRule | undefined {
  const scale =
    child(element, "x:colorScale") ?? child(element, "x:dataBar") ?? child(element, "x:iconSet");
  if (scale) return readScale(scale, colors);
  const test = readTest(element);
  // Rules without a look are there to keep others away.
  return test && { dxfId: numberAttribute(element, "dxfId") ?? NO_LOOK, ...test };
}

/** Of an `x:colorScale`, `x:dataBar` or `x:iconSet`. */
export function readScale(scale: XmlElement, colors: CellColors): ConditionalRule | undefined {
  const stated = childrenOf(scale, "x:cfvo");
  const points = stated.map(readPoint).filter((point) => point !== undefined);
  if (points.length < stated.length) return undefined;
  const hidesValue = booleanAttribute(scale, "showValue") === false;
  if (scale.name === "x:iconSet") {
    return {
      kind: "icons",
      points,
      set: attribute(scale, "iconSet") ?? "3TrafficLights1",
      ...(booleanAttribute(scale, "reverse") && { isReversed: true }),
      ...(hidesValue && { hidesValue }),
    };
  }
  const shades = childrenOf(scale, "x:color").map((color) => colors.read(color) ?? "000000");
  if (scale.name === "x:dataBar") {
    const [from, to] = points;
    if (!from || !to) return undefined;
    const color = shades[0] ?? "638EC6";
    return { kind: "bar", from, to, color, ...(hidesValue && { hidesValue }) };
  }
  const stops = points.flatMap((point, at) => {
    const color = shades[at];
    return color ? [{ ...point, color }] : [];
  });
  return stops.length > 1 ? { kind: "scale", stops } : undefined;
}

function readPoint(element: XmlElement): (ScalePoint & { isBeyond?: true }) | undefined {
  const type = attribute(element, "type");
  const value = numberAttribute(element, "val") ?? 0;
  const isBeyond = booleanAttribute(element, "gte") === false;
  switch (type) {
    case "min":
    case "max":
    case "num":
    case "percent":
    case "percentile":
      return { type, value, ...(isBeyond && { isBeyond }) };
    default:
      return undefined;
  }
}

function readTest(element: XmlElement): CellTest | undefined {
  const type = attribute(element, "type");
  const operator = attribute(element, "operator") ?? type ?? "";
  switch (type) {
    case "cellIs": {
      const operands = childrenOf(element, "x:formula").map(({ text }) => readConstant(text));
      const known = operands.filter((operand) => operand !== undefined);
      const isKnown = known.length > 0 && known.length === operands.length;
      return isKnown ? { kind: "compare", operator, operands: known } : undefined;
    }
    case "containsText":
    case "notContainsText":
    case "beginsWith":
    case "endsWith":
      return { kind: "text", operator: type, text: attribute(element, "text") ?? "" };
    case "top10":
      return {
        kind: "top",
        rank: numberAttribute(element, "rank") ?? 10,
        percent: booleanAttribute(element, "percent") ?? false,
        bottom: booleanAttribute(element, "bottom") ?? false,
      };
    case "aboveAverage":
      return {
        kind: "average",
        above: booleanAttribute(element, "aboveAverage") ?? true,
        equal: booleanAttribute(element, "equalAverage") ?? false,
      };
    case "duplicateValues":
    case "uniqueValues":
      return { kind: "duplicates", unique: type === "uniqueValues" };
    default:
      return undefined;
  }
}

function readConstant(formula: string): number | string | undefined {
  const text = formula.trim();
  const [, quoted] = /^"((?:[^"]|"")*)"$/.exec(text) ?? [];
  if (quoted !== undefined) return quoted.replaceAll('""', '"');
  const number = Number(text);
  return text !== "" && Number.isFinite(number) ? number : undefined;
}
