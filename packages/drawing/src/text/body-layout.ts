// Lays a text body out in its box: as large as autofit leaves it, in its columns, with
// every line in its place.

import type { Rect } from "@orvane/core/drawingml/drawing-records";
import type { TextBody } from "@orvane/core/models/slide";
import type { SlidePaintContext } from "../slide-paint-context.ts";
import { type LayOut, layOutFitting } from "./autofit.ts";
import {
  availableHeight,
  type ColumnFrame,
  distributeLines,
  frameColumns,
} from "./body-columns.ts";
import { type BodyLayout, type BodyLine, buildTextBodyLines } from "./body-lines.ts";
import { freeRoom, type PlacedLine, placeLine } from "./line-placement.ts";
import { ParagraphLayouts, type SharedParagraphLayouts } from "./paragraph-layouts.ts";
import type { TextRuler } from "./text-ruler.ts";
import type { TextSetting } from "./text-setting.ts";

export interface BodyOptions {
  /** Pixels to an EMU. */
  readonly scale: number;
  readonly paint: SlidePaintContext;
  /** CSS; for text that has no colour of its own. */
  readonly color?: string | undefined;
  /** The number that fields show. */
  readonly slideNumber?: number | undefined;
  /** The picture of a bullet; without it there are none. */
  readonly bulletImage?: TextSetting["bulletImage"];
  /** Where lines are kept that several calls need. */
  readonly layouts?: SharedParagraphLayouts | undefined;
  /** Lines keep to the heights with which the body was measured. */
  readonly paintedLineBox?: boolean | undefined;
  /** When measuring: lines count with the size of their text, without the room between them. */
  readonly sizeOnly?: boolean | undefined;
}

export const defaultColor = "#000000";

/** Lines go by the metrics of their faces for as long as those of all faces are known. */
export function layOutBody(
  body: TextBody,
  { width }: ColumnFrame,
  ruler: TextRuler,
  options: BodyOptions,
): LayOut {
  const { scale, paint, slideNumber, bulletImage } = options;
  const { paintedLineBox = false, sizeOnly = false } = options;
  const layout: BodyLayout = {
    body,
    columnWidth: width,
    wraps: body.wrap !== "none",
    color: options.color ?? defaultColor,
    setting: { ruler, paint, scale, slideNumber, bulletImage },
    layouts: new ParagraphLayouts(options.layouts),
    sizeOnly,
    paintedLineBox,
  };
  let usesMetrics = true;
  return (fontScale, lineSpacingFactor) => {
    const pass = { fontScale, lineSpacingFactor };
    const laidOut = usesMetrics
      ? buildTextBodyLines(layout, { ...pass, usesMetrics: true })
      : undefined;
    usesMetrics = laidOut !== undefined;
    return laidOut ?? buildTextBodyLines(layout, { ...pass, usesMetrics: false })!;
  };
}

export function placeBody(
  body: TextBody,
  box: Rect,
  ruler: TextRuler,
  options: BodyOptions,
): PlacedLine[] {
  const { scale, paintedLineBox = false } = options;
  const frame = frameColumns(body, box.w, scale);
  const layOut = layOutBody(body, frame, ruler, options);
  const laidOut = layOutFitting(body, layOut, availableHeight(box.h, frame));
  const isAnchoredAtTop = (body.verticalAnchor ?? "t") === "t";
  const free = body.anchorCtr ? freeBeside(laidOut.lines) : 0;
  return distributeLines(body, box, frame, laidOut).map(({ line, top, columnLeft }) =>
    placeLine(free === 0 ? line : narrowLine(line, free), top, {
      ruler,
      scale,
      columnLeft: columnLeft + free / 2,
      columnWidth: frame.width - free,
      isAnchoredAtTop,
      paintedLineBox,
    }),
  );
}

/** Some text stands in the middle as a whole. Its column is too wide by so much. */
function freeBeside(lines: readonly BodyLine[]): number {
  const hasTabs = lines.some(({ line }) => line.segments.some(({ kind }) => kind === "tab"));
  if (hasTabs || lines.length === 0) return 0;
  return lines.reduce((least, line) => Math.min(least, freeRoom(line)), Number.POSITIVE_INFINITY);
}

function narrowLine(line: BodyLine, free: number): BodyLine {
  const { bullet, paragraph, width } = line;
  const isOnRight = bullet && paragraph.rtl;
  return {
    ...line,
    width: width - free,
    ...(isOnRight && { bullet: { ...bullet, edge: bullet.edge - free } }),
  };
}
