// Fills, borders and lines of a chart's parts, put into the members that the record has
// for them. Plain colours have six digits there; what lets something through is a fill.

import type { BoxStyle, ChartexStyle, ChartLine, ShapeStyle } from "@orvane/core/chart/look-model";
import type { ChartSeries } from "@orvane/core/chart/series-model";
import type { Fill, Line } from "@orvane/core/drawingml/drawing-records";
import type { DrawingContext } from "../drawing/drawing-context.ts";
import { readEffects } from "../drawing/effects.ts";
import { readFill } from "../drawing/fills.ts";
import { readLine } from "../drawing/lines.ts";
import { element, solidFill } from "../xml/build-element.ts";
import { child, type XmlElement } from "../xml/xml-element.ts";

/** Markup of a plain line, for what is drawn although nobody asked for it. */
export function plainLine(color: string, widthEmu: number): XmlElement {
  return element("a:ln", { w: widthEmu }, [solidFill(color)]);
}

/**
 * Reads the line of a `c:spPr`; `automatic` settles what it leaves open. Nothing when none
 * is drawn.
 */
export function readOutline(
  properties: XmlElement | undefined,
  context: DrawingContext,
  automatic?: XmlElement,
): Line | undefined {
  const elements = [child(properties, "a:ln"), automatic];
  return readLine(elements.flatMap((element) => (element ? [{ element, context }] : [])));
}

interface Paint {
  readonly color?: string;
  readonly fill?: Fill;
}

function paintOf(fill: Fill | undefined): Paint {
  switch (fill?.fillType) {
    case undefined:
      return {};
    case "solid":
      return fill.color.length === 6
        ? { color: fill.color }
        : { color: fill.color.slice(0, 6), fill };
    case "gradient":
      return { color: fill.stops[0]?.color.slice(0, 6), fill };
    case "pattern":
      return { color: fill.fg.slice(0, 6), fill };
    default:
      return { fill };
  }
}

function linePaint({ color, fill }: Line): Paint {
  return paintOf(fill ?? (color === undefined ? undefined : { fillType: "solid", color }));
}

const caps = { butt: "flat", round: "rnd", square: "sq" } as const;

function capOf({ lineCap }: Line): ChartLine["cap"] {
  return lineCap && caps[lineCap];
}

export function chartLine(line: Line | undefined): ChartLine {
  if (!line) return { hidden: true };
  return {
    ...linePaint(line),
    widthEmu: line.width,
    dash: line.dashStyle,
    customDash: line.customDash,
    cap: capOf(line),
    join: line.lineJoin,
  };
}

type LineMembers = Pick<ChartSeries, "lineColor" | "lineHidden" | "lineWidthEmu" | "chartexStyle">;

/** The line as series and points have it. */
export function seriesLine(line: Line | undefined): LineMembers {
  if (!line) return { lineHidden: true };
  const { color, fill } = linePaint(line);
  const rest: ChartexStyle = {
    ...(fill && { linePaints: [fill] }),
    lineDash: line.dashStyle === "solid" ? undefined : line.dashStyle,
    lineCustomDash: line.customDash,
    lineCap: capOf(line),
    lineJoin: line.lineJoin === "round" ? undefined : line.lineJoin,
  };
  const isPlain = Object.values(rest).every((member) => member === undefined);
  return {
    lineColor: color,
    lineWidthEmu: line.width,
    chartexStyle: isPlain ? undefined : rest,
  };
}

/** Absent if the file lacks the picture, so that the part keeps its automatic colour. */
export function readPartFill(
  properties: XmlElement | undefined,
  context: DrawingContext,
): Fill | undefined {
  const fill = readFill(properties, context);
  return fill?.fillType === "none" && child(properties, "a:blipFill") ? undefined : fill;
}

/** What series and points look like that are filled. They have a border if they ask for it. */
export function readAreaLook(owner: XmlElement, context: DrawingContext) {
  const properties = child(owner, "c:spPr") ?? child(owner, "cx:spPr");
  const hasBorder = child(properties, "a:ln") !== undefined;
  return {
    ...paintOf(readPartFill(properties, context)),
    ...(hasBorder && seriesLine(readOutline(properties, context))),
    ...readShapeStyle(properties, context),
  };
}

export function readShapeStyle(
  properties: XmlElement | undefined,
  context: DrawingContext,
): ShapeStyle | undefined {
  const effects = readEffects(child(properties, "a:effectLst"), context);
  return Object.keys(effects).length === 0 ? undefined : { effects };
}

/** Reads the fill and border of a `c:spPr`. Most boxes have neither unless they say so. */
export function readBoxStyle(
  properties: XmlElement | undefined,
  context: DrawingContext,
  automaticBorder?: XmlElement,
): BoxStyle | undefined {
  const fill = readFill(properties, context);
  const border = readOutline(properties, context, automaticBorder);
  const style = readShapeStyle(properties, context);
  const hasFill = fill !== undefined && fill.fillType !== "none";
  if (!hasFill && !border && !style) return undefined;
  const { color, fill: borderFill } = border ? linePaint(border) : {};
  return {
    style,
    fillPaint: hasFill ? fill : undefined,
    borderFill,
    borderColor: color,
    borderWidthEmu: border?.width,
    borderDash: border?.dashStyle,
    borderCustomDash: border?.customDash,
    borderCap: border && capOf(border),
    borderJoin: border?.lineJoin,
  };
}
