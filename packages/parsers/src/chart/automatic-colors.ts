// The colours of what its author left to the chart. Series and points take the accents of
// the theme in order. When there are more of them than accents, each further round is
// lighter than the last, from darker than the accents themselves.

import type { Rgba } from "@orvane/core/drawingml/colours";
import type { Fill } from "@orvane/core/drawingml/drawing-records";
import { colorOf, opaqueHex, shadeColor, tintColor } from "../drawing/colours.ts";
import type { DrawingContext } from "../drawing/drawing-context.ts";
import { readThemeFill } from "../drawing/fills.ts";
import type { OfficeParts, Relationships } from "../package/office-package.ts";
import { element } from "../xml/build-element.ts";
import {
  attribute,
  child,
  childrenOf,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";

export interface AutomaticColors {
  /** The colour of one of `count` series or points, as six hexadecimal digits like the others. */
  readonly at: (index: number, count: number) => string;
  /** How a style fills an area that has one of these colours; nothing where it is plain. */
  readonly fill: (color: string) => Fill | undefined;
  readonly text: string;
  /** The colour of axes and gridlines. */
  readonly lines: string;
  /** The colour of a chart's area, where it has one. */
  readonly ground: string;
}

const accents = ["accent1", "accent2", "accent3", "accent4", "accent5", "accent6"];
/** Charts in gray take these shares of black. */
const grayTints = [0.885, 0.55, 0.78, 0.925, 0.7, 0.3];

export function automaticColors(
  file: OfficeParts,
  relationships: Relationships,
  root: XmlElement,
  context: DrawingContext,
): AutomaticColors {
  const listed = relationships.firstPart("chartColorStyle");
  const text = themeColor(context, "tx1");
  return {
    at:
      (listed === undefined ? undefined : listedColors(file.readXml(listed), context)) ??
      rounds(styleColors(styleNumber(root), context)),
    fill: (color) =>
      intenseRows.includes(styleRow(root)) ? intenseFill(color, context) : undefined,
    text: opaqueHex(text),
    lines: opaqueHex(tintColor(text, 0.75)),
    ground: opaqueHex(themeColor(context, "bg1")),
  };
}

function themeColor({ scheme, colorMap }: DrawingContext, role: string): Rgba {
  return scheme.get(colorMap.get(role) ?? role) ?? { r: 0, g: 0, b: 0, alpha: 1 };
}

/** Styles are numbered from 1 to 48; later editions add 100. */
function styleNumber(root: XmlElement): number {
  const later = numberAttribute(child(root, "c14:style"), "val");
  return later === undefined ? (numberAttribute(child(root, "c:style"), "val") ?? 2) : later - 100;
}

/** Eight styles, one for each choice of colours, look alike otherwise. */
function styleRow(root: XmlElement): number {
  return Math.floor((styleNumber(root) - 1) / 8);
}

/** The styles from 17 to 32 and from 41 on fill areas as the theme fills its strongest shapes. */
const intenseRows: readonly number[] = [2, 3, 5];
const INTENSE_FILL = 3;

function intenseFill(color: string, context: DrawingContext): Fill | undefined {
  const reference = element("a:fillRef", { idx: INTENSE_FILL }, [
    element("a:srgbClr", { val: color }),
  ]);
  return readThemeFill(reference, context);
}

/** Every eighth style is gray, the next has all accents, the others one accent each. */
function styleColors(style: number, context: DrawingContext): Rgba[] {
  const column = (style - 1) % 8;
  if (column === 0) return grayTints.map((tint) => tintColor(themeColor(context, "dk1"), tint));
  const accent = accents[column - 2];
  return (accent === undefined ? accents : [accent]).map((name) => themeColor(context, name));
}

function rounds(colors: readonly Rgba[]): AutomaticColors["at"] {
  return (index, count) => {
    const color = colors[index % colors.length]!;
    const round = Math.floor(index / colors.length) + 1;
    const roundCount = Math.ceil(Math.max(count, index + 1) / colors.length);
    const shift = (round / (roundCount + 1)) * 1.4 - 0.7;
    return opaqueHex(shift < 0 ? shadeColor(color, 1 + shift) : tintColor(color, 1 - shift));
  };
}

/** Files of later editions list their colours, and how each further round changes them. */
function listedColors(
  list: XmlElement,
  context: DrawingContext,
): AutomaticColors["at"] | undefined {
  const variations = childrenOf(list, "cs:variation");
  const elements = list.children.filter((element) => colorOf(element, context) !== undefined);
  if (elements.length === 0) return undefined;
  if (attribute(list, "meth") !== "cycle") {
    return rounds(elements.flatMap((element) => colorOf(element, context) ?? []));
  }
  return (index) => {
    const element = elements[index % elements.length]!;
    const round = Math.floor(index / elements.length);
    const variation = variations[round % variations.length]?.children ?? [];
    const varied = { ...element, children: [...element.children, ...variation] };
    return opaqueHex(colorOf(varied, context)!);
  };
}
