// Where a shape of older vector markup stands. Its style tells it in the words of style
// sheets; how text runs around it stands in an element of its own.

import { entryOf } from "@orvane/core/entry-of";
import type { AnchorAcquisition, AnchorAxis } from "@orvane/core/models/word-drawings";
import { oneOf } from "../../drawing/measures.ts";
import { lengthOf, type StyleText } from "../../vml/style-text.ts";
import { isTrue } from "../../vml/vml-look.ts";
import { attribute, child, type XmlElement } from "../../xml/xml-element.ts";
import type { DrawingSize } from "../drawings/shape.ts";

/** In newer markup the same order counts from 0, and says apart what lies behind the text. */
const ORDER_BEHIND_TEXT = 503_316_480;

/**
 * Joins the shape's own attributes, its parsed style and its `w10:wrap` child into one anchor
 * record. The wrap child may be absent: each value read from it then falls back to a default,
 * which gives wrap kind "none" and axes that follow the style alone. `size` is passed through as
 * the extent and also decides the relative size.
 */
export function readVmlAnchor(
  shape: XmlElement,
  style: StyleText,
  size: DrawingSize,
  occurrenceId: string,
): AnchorAcquisition {
  const wrap = child(shape, "w10:wrap");
  // A missing or non-numeric z-index becomes 0, which counts as in front of the text. Negative
  // orders are moved up by `ORDER_BEHIND_TEXT` and held at 0 or more, so -1 becomes 503,316,479
  // and still stands above -2, which becomes 503,316,478.
  const order = Number(style.get("z-index")) || 0;
  // An attribute that is not stated leaves the permission on; only a stated value that does not
  // read as true turns it off.
  const flag = (name: string) => isTrue(attribute(shape, name)) ?? true;
  // Negative distances are raised to 0. The fallback serves for missing and unreadable lengths
  // alike: 0 above and below, 9 points left and right.
  const distance = (side: string, missing: number) =>
    Math.max(0, lengthOf(style.get(`mso-wrap-distance-${side}`)) ?? missing);
  const kind = oneOf(attribute(wrap, "type"), ["square", "tight", "through", "topAndBottom"]);
  const side = attribute(wrap, "side");
  const points = readWrapPoints(attribute(shape, "wrapcoords"));
  const needsPolygon = kind === "tight" || kind === "through";
  // Fewer than three points enclose no area, so a tight or through wrap without them is handed on
  // as "square" with a null polygon. Points on a shape with another wrap kind are ignored.
  const hasPolygon = needsPolygon && points.length >= 3;
  return {
    occurrenceId,
    group: null,
    behavior: {
      behindDoc: order < 0,
      relativeHeight: order < 0 ? Math.max(0, ORDER_BEHIND_TEXT + order) : order,
      allowOverlap: flag("o:allowoverlap"),
      layoutInCell: flag("o:allowincell"),
    },
    horizontal: readAxis(style, "horizontal", attribute(wrap, "anchorx")),
    vertical: readAxis(style, "vertical", attribute(wrap, "anchory")),
    simplePosition: { enabled: false },
    wrap: {
      kind: needsPolygon && !hasPolygon ? "square" : (kind ?? "none"),
      side: side === "both" ? "bothSides" : oneOf(side, ["left", "right", "largest"]),
      distances: {
        topPt: distance("top", 0),
        rightPt: distance("right", 9),
        bottomPt: distance("bottom", 0),
        leftPt: distance("left", 9),
      },
      polygon: hasPolygon
        ? {
            invalidPointCount: 0,
            coordinateSpace: { width: 21600, height: 21600 },
            points,
          }
        : null,
    },
    extent: size,
    relativeSize: readRelativeSize(style, size),
    parentEffectExtent: {
      leftPt: 0,
      topPt: 0,
      rightPt: 0,
      bottomPt: 0,
      leftStatus: "missing",
      topStatus: "missing",
      rightStatus: "missing",
      bottomStatus: "missing",
    },
    vml: true,
  };
}

/**
 * Style words on the left, model names on the right. "text" has no entry on purpose of the lookup
 * in `readAxis`, which then picks the column or the paragraph by axis.
 */
const frames: Readonly<Record<string, string>> = {
  page: "page",
  margin: "margin",
  char: "character",
  line: "line",
  "left-margin-area": "leftMargin",
  "right-margin-area": "rightMargin",
  "top-margin-area": "topMargin",
  "bottom-margin-area": "bottomMargin",
  "inner-margin-area": "insideMargin",
  "outer-margin-area": "outsideMargin",
};

function readAxis(
  style: StyleText,
  axis: "horizontal" | "vertical",
  wrapAnchor: string | undefined,
): AnchorAxis {
  const isHorizontal = axis === "horizontal";
  // The style wins over the anchor named on the wrap element. With neither, "text" finds no entry
  // in `frames` and ends as "column" across and "paragraph" down.
  const frame = style.get(`mso-position-${axis}-relative`) ?? wrapAnchor ?? "text";
  const place = style.get(`mso-position-${axis}`);
  const relativeFrom = entryOf(frames, frame) ?? (isHorizontal ? "column" : "paragraph");
  // A missing percentage becomes NaN, which fails the `share > 0` test in `readChoice` and so lets
  // the offset be used.
  const share = Number(style.get(isHorizontal ? "mso-left-percent" : "mso-top-percent"));
  return {
    relativeFrom,
    relativeFromStatus: "valid",
    choice: readChoice(style, isHorizontal, place, share),
  };
}

/**
 * Tries three ways of placing in a fixed order: a named alignment, then a share of the frame, then
 * an offset. The first that applies wins, so a margin that stands beside an alignment has no
 * effect.
 */
function readChoice(
  style: StyleText,
  isHorizontal: boolean,
  place: string | undefined,
  share: number,
): AnchorAxis["choice"] {
  // Only the words that fit the axis are accepted: "top" on the horizontal axis is no alignment
  // and falls through to the next way.
  const places = isHorizontal
    ? (["left", "center", "right", "inside", "outside"] as const)
    : (["top", "center", "bottom", "inside", "outside"] as const);
  const value = oneOf<(typeof places)[number]>(place, places);
  if (value) return { kind: "align", value };
  // Thousandths; ten below zero stands for "not used".
  if (share > 0) return { kind: "percent", fraction: share / 1000 };
  const side = isHorizontal ? "left" : "top";
  // Both properties move the shape, so they add up: `margin-left:36pt;left:12pt` gives 48 points.
  // A missing one counts as 0.
  const offset = (lengthOf(style.get(`margin-${side}`)) ?? 0) + (lengthOf(style.get(side)) ?? 0);
  return { kind: "offset", valuePt: offset };
}

/** Beside the text, "margin" means the strip that the shape stands in. */
function readRelativeSize(
  style: StyleText,
  { lineShare }: DrawingSize,
): AnchorAcquisition["relativeSize"] {
  // A shape sized as a share of the line takes that share as its width, and any percentages in the
  // style are not looked at.
  if (lineShare !== undefined) return { width: { relativeFrom: "column", fraction: lineShare } };
  const share = (name: string, axis: string) => {
    // Thousandths again: 500 gives 0.5. A missing value turns into NaN and, like zero and negative
    // ones, fails the `fraction > 0` test below, so that side gets no relative size.
    const fraction = Number(style.get(`mso-${name}-percent`)) / 1000;
    const stated = style.get(`mso-${name}-relative`) ?? "page";
    const place = style.get(`mso-position-${axis}-relative`) ?? "";
    // With "margin" stated and "left-margin-area" as the position's frame, the share is measured
    // against `leftMargin` and not the area between the margins.
    const frame = stated === "margin" && place.endsWith("-margin-area") ? place : stated;
    return fraction > 0 ? { relativeFrom: entryOf(frames, frame) ?? frame, fraction } : undefined;
  };
  const [width, height] = [share("width", "horizontal"), share("height", "vertical")];
  // Only a side that has a share gets a key; with neither, the whole field is undefined.
  return width || height ? { ...(width && { width }), ...(height && { height }) } : undefined;
}

function readWrapPoints(text: string | undefined): { x: number; y: number }[] {
  // Trimming matters: a leading blank would split off an empty string, which `Number` turns into
  // 0, and every later pair would shift by one.
  const values = (text ?? "")
    .trim()
    .split(/[\s,]+/)
    .map(Number);
  const points: { x: number; y: number }[] = [];
  // Stops before a last value without a partner. Missing text yields a single value here and
  // therefore no points.
  for (let at = 0; at + 1 < values.length; at += 2) {
    const [x = Number.NaN, y = Number.NaN] = values.slice(at, at + 2);
    // A pair is dropped whole when either half is not a number, so the pairs after it keep their x
    // and y in place.
    if (Number.isFinite(x) && Number.isFinite(y)) points.push({ x, y });
  }
  return points;
}
