// Diagrams, as the shapes that were last drawn of them.

import type { ShapeRun } from "@orvane/core/models/word-drawings";
import { opaqueHex, readColor } from "../../drawing/colours.ts";
import { findDiagramDrawing } from "../../drawing/diagrams.ts";
import type { DrawingContext } from "../../drawing/drawing-context.ts";
import { readFrame } from "../../drawing/frames.ts";
import { readLook } from "../../drawing/shape-look.ts";
import { attribute, child, childrenOf, type XmlElement } from "../../xml/xml-element.ts";
import type { Story } from "../story.ts";
import { emuPoints, pointsOfEmu } from "./anchor.ts";
import { readDrawingText } from "./drawing-text.ts";
import { childFrame, type Member } from "./graphic.ts";
import { readGeometry, strokeFields } from "./shape.ts";

/** Of a `dgm:relIds`; nothing when the file does not have the shapes. */
export function readDiagram(reference: XmlElement, story: Story): Member[] {
  const { document, part } = story;
  const drawing = findDiagramDrawing(
    document.file,
    part.relationships,
    attribute(reference, "r:dm"),
  );
  if (drawing === undefined) return [];
  const { root, drawing: context } = document.readStory(drawing);
  return childrenOf(child(root, "p:spTree"), "p:sp").flatMap((shape) =>
    readDiagramShape(shape, context),
  );
}

function readDiagramShape(shape: XmlElement, context: DrawingContext): Member[] {
  const properties = child(shape, "p:spPr");
  const own = readFrame(child(properties, "a:xfrm"));
  if (!own) return [];
  const frame = childFrame(own);
  const style = child(shape, "p:style");
  const { fill, stroke } = readLook([
    { properties, context },
    { style, context },
  ]);
  const body = child(shape, "p:txBody");
  const letters = readColor(child(style, "a:fontRef"), context);
  const text = body && readDrawingText(body, context, letters && opaqueHex(letters));
  const run: ShapeRun = {
    type: "shape",
    widthPt: frame.widthPt,
    heightPt: frame.heightPt,
    ...readGeometry(properties),
    fill: fill?.fillType === "none" ? undefined : fill,
    ...strokeFields(stroke),
    ...(text?.some(({ runs }) => runs.length > 0) && {
      textBoxContent: text,
      ...readTextPlace(shape),
    }),
  };
  return [{ run, frame }];
}

const defaultInsets = { top: 3.6, side: 7.2 };

/** Text may have a frame of its own within the shape. */
function readTextPlace(shape: XmlElement): Partial<ShapeRun> {
  const body = child(child(shape, "p:txBody"), "a:bodyPr");
  const outer = readFrame(child(child(shape, "p:spPr"), "a:xfrm"));
  const inner = readFrame(child(shape, "p:txXfrm")) ?? outer;
  const gap = (distance: number) => Math.max(0, pointsOfEmu(distance) ?? 0);
  const [left, top] = [
    gap((inner?.x ?? 0) - (outer?.x ?? 0)),
    gap((inner?.y ?? 0) - (outer?.y ?? 0)),
  ];
  const right = gap((outer?.width ?? 0) - (inner?.width ?? 0)) - left;
  const bottom = gap((outer?.height ?? 0) - (inner?.height ?? 0)) - top;
  const anchor = attribute(body, "anchor");
  return {
    textInsetL: left + (emuPoints(body, "lIns") ?? defaultInsets.side),
    textInsetT: top + (emuPoints(body, "tIns") ?? defaultInsets.top),
    textInsetR: Math.max(0, right) + (emuPoints(body, "rIns") ?? defaultInsets.side),
    textInsetB: Math.max(0, bottom) + (emuPoints(body, "bIns") ?? defaultInsets.top),
    textAnchor: anchor === "ctr" || anchor === "b" ? anchor : undefined,
  };
}
