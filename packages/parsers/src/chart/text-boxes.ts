// Text boxes, lines and other shapes that an author drew on a chart. They lie in a part of
// their own, and their places are fractions of the chart.

import type { ChartTextBox, TextStyle } from "@orvane/core/chart/look-model";
import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import { opaqueHex, readColor } from "../drawing/colours.ts";
import { coveredBy, type Frame, groupPlacement, readFrame } from "../drawing/frames.ts";
import { readCustomGeometry, readPreset } from "../drawing/geometry.ts";
import { emuAttribute } from "../drawing/measures.ts";
import { readLook } from "../drawing/shape-look.ts";
import {
  attribute,
  booleanAttribute,
  child,
  childrenOf,
  descendant,
  type XmlElement,
} from "../xml/xml-element.ts";
import type { ChartScope } from "./chart-scope.ts";
import { readRichRuns } from "./chart-text.ts";
import { readNumber } from "./chart-values.ts";
import { readLabelRotation } from "./titles.ts";

/**
 * Each anchor places what it holds by two corners in fractions of the chart. A chart without a
 * `c:userShapes` relationship that leads to a part has no boxes.
 */
export function readTextBoxes(scope: ChartScope): ChartTextBox[] {
  const { file, relationships, root } = scope;
  const part = relationships.partOf(attribute(child(root, "c:userShapes"), "r:id"));
  if (part === undefined) return [];
  return childrenOf(file.readXml(part), "p:relSizeAnchor").flatMap((anchor) => {
    // A corner or coordinate that is missing or no number counts as 0.
    const place = (corner: string, axis: string) =>
      readNumber(child(child(anchor, corner), axis)?.text) ?? 0;
    const [x, y] = [place("p:from", "p:x"), place("p:from", "p:y")];
    // The second corner is a position, not a size: from 0.25 to 0.75 gives a width of 0.5.
    const width = place("p:to", "p:x") - x;
    const height = place("p:to", "p:y") - y;
    // The corners are children of the anchor too. They pass through here and yield nothing,
    // because readDrawn goes by the element's name.
    return anchor.children.flatMap((drawn) => {
      // The transform of the shape contributes its rotation and flips, while its position and size
      // give way to those of the anchor.
      const own = readFrame(transformOf(drawn)) ?? level;
      const covered = { ...own, x, y, width, height };
      return readDrawn(drawn, { ...covered, ...coveredBy(covered) }, scope);
    });
  });
}

/**
 * Used where a shape has no readable transform. It needs no position or size, as the anchor
 * supplies them.
 */
const level = { rotation: 0, flipH: false, flipV: false };

/**
 * Shapes and connectors keep their transform in `p:spPr`, groups in `p:grpSpPr`.
 */
function transformOf(drawn: XmlElement): XmlElement | undefined {
  return child(child(drawn, "p:spPr") ?? child(drawn, "p:grpSpPr"), "a:xfrm");
}

/** `place` is told in fractions of the chart. */
function readDrawn(drawn: XmlElement, place: Frame, scope: ChartScope): ChartTextBox[] {
  if (drawn.name === "p:grpSp") {
    // Members are placed in the coordinates of their group, and `within` carries each frame over
    // into the place of the group, itself in fractions of the chart. Groups inside groups go the
    // same way by recursion. A member without a frame is dropped, since no anchor of its own could
    // place it.
    const within = groupPlacement(transformOf(drawn), () => place);
    return drawn.children.flatMap((member) => {
      const frame = readFrame(transformOf(member));
      return frame ? readDrawn(member, within(frame), scope) : [];
    });
  }
  // Other kinds of elements, pictures for example, are left out.
  if (drawn.name !== "p:sp" && drawn.name !== "p:cxnSp") return [];
  const box = readTextBox(drawn, { ...place, ...coveredBy(place) }, scope);
  // A box stays if it has something to paint or at least one run of text, so an unfilled box
  // without a border survives through its text alone.
  return box.shape || box.paragraphs.some(({ runs }) => runs.length > 0) ? [box] : [];
}

/**
 * Gives undefined when there is neither fill nor stroke, which readDrawn relies on to drop empty
 * boxes.
 */
function readShape(drawn: XmlElement, { context }: ChartScope): ChartTextBox["shape"] {
  const properties = child(drawn, "p:spPr");
  const style = child(drawn, "p:style");
  const { fill, stroke } = readLook([
    { properties, context },
    { style, context },
  ]);
  if (!fill && !stroke) return undefined;
  const frame = readFrame(transformOf(drawn));
  const custom = child(properties, "a:custGeom");
  const preset = child(properties, "a:prstGeom");
  // The path is read against the size in the shape's own transform, not against the fractions of
  // the anchor. If no custom geometry results, the preset is taken, and failing that a plain
  // rectangle.
  const own = custom && readCustomGeometry(custom, frame?.width ?? 0, frame?.height ?? 0);
  return {
    geometry: own
      ? { kind: "custom", subpaths: own.custGeom, paint: own.custGeomPaint }
      : { kind: "preset", ...(preset ? readPreset(preset) : { name: "rect", adjustments: [] }) },
    ...(fill && { fill }),
    ...(stroke && { stroke: { ...stroke, width: stroke.width / EMU_PER_POINT } }),
  };
}

/**
 * `place` must already be in fractions of the chart, as it is copied into the record unchanged.
 * Rotation and flips are written only where they differ from none.
 */
function readTextBox(drawn: XmlElement, place: Frame, scope: ChartScope): ChartTextBox {
  const body = child(drawn, "p:txBody");
  const frame = child(body, "a:bodyPr");
  const anchorSide = attribute(frame, "anchor");
  const letters = readColor(descendant(drawn, "p:style", "a:fontRef"), scope.context);
  // The look that runs start from. Its colour comes from the font reference of the shape's style,
  // or else is the text colour of the chart.
  const look: TextStyle = {
    fontSizeHpt: 1100,
    color: letters ? opaqueHex(letters) : scope.colors.text,
    fontFace: scope.text.fontFace,
  };
  const textRotation = readLabelRotation(frame);
  return {
    shape: readShape(drawn, scope),
    ...(place.rotation !== 0 && { rotation: place.rotation }),
    ...(place.flipH && { flipH: true }),
    ...(place.flipV && { flipV: true }),
    ...(booleanAttribute(frame, "upright") && { isTextUpright: true }),
    ...(textRotation && { textRotation }),
    x: place.x,
    y: place.y,
    w: place.width,
    h: place.height,
    lIns: emuAttribute(frame, "lIns"),
    rIns: emuAttribute(frame, "rIns"),
    tIns: emuAttribute(frame, "tIns"),
    bIns: emuAttribute(frame, "bIns"),
    wrap: attribute(frame, "wrap") === "none" ? "none" : "square",
    verticalAnchor: anchorSide === "ctr" || anchorSide === "b" ? anchorSide : "t",
    paragraphs: childrenOf(body, "a:p").map((paragraph) => {
      // Only centred and right alignment are kept; any other value, such as justified, becomes
      // left. The paragraph is then handed on as the sole child of a copy of itself, so that each
      // call reads the runs of one paragraph.
      const align = attribute(child(paragraph, "a:pPr"), "algn");
      return {
        align: align === "ctr" || align === "r" ? align : "l",
        runs: readRichRuns({ ...paragraph, children: [paragraph] }, look, scope.context),
      };
    }),
  };
}
