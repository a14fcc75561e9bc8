// Diagrams, as the shapes that were last drawn of them.

import type { ShapeRun } from "@orvane/core/models/word-drawings";
import { opaqueHex, readColor } from "../../drawing/colours.ts";
import { diagramTextOffset, findDiagramDrawing, runsAcross } from "../../drawing/diagrams.ts";
import type { DrawingContext } from "../../drawing/drawing-context.ts";
import { type Frame, readFrame } from "../../drawing/frames.ts";
import { readLook } from "../../drawing/shape-look.ts";
import { attribute, child, childrenOf, type XmlElement } from "../../xml/xml-element.ts";
import type { Story } from "../story.ts";
import { readDrawnText } from "./drawing-text.ts";
// biome-ignore lint/suspicious/noImportCycles: a diagram is made of drawings, which can be diagrams
import { childFrame, type Member } from "./graphic.ts";
import { readGeometry, strokeFields } from "./shape.ts";

/** Reads a `dgm:relIds`. The list is empty when there is nothing to show. */
export function readDiagram(reference: XmlElement, whole: Frame, story: Story): Member[] {
  const { document, part } = story;
  const data = attribute(reference, "r:dm");
  const drawing = findDiagramDrawing(document.file, part.relationships, data, whole);
  // An empty list tells the caller that nothing could be found, which differs from a drawing with
  // unreadable members.
  if (!drawing) return [];
  // The shapes are read in the context of the part that holds them, not of the part that refers to
  // the diagram.
  const context = document.drawingContextOf(drawing.part);
  return childrenOf(drawing.shapes, "p:sp").flatMap((shape) => readDiagramShape(shape, context));
}

function readDiagramShape(shape: XmlElement, context: DrawingContext): Member[] {
  const properties = child(shape, "p:spPr");
  const own = readFrame(child(properties, "a:xfrm"));
  // A shape without a frame has no place among the others, so it is dropped and the rest are still
  // shown.
  if (!own) return [];
  const frame = childFrame(own);
  const style = child(shape, "p:style");
  const { fill, stroke } = readLook([
    { properties, context },
    { style, context },
  ]);
  // The style's font colour is handed to the text reader as a starting colour, or undefined if
  // there is none.
  const letters = readColor(child(style, "a:fontRef"), context);
  const text = readDrawnText(child(shape, "p:txBody"), context, letters && opaqueHex(letters));
  const textFrame = readFrame(child(shape, "p:txXfrm"));
  // The order of the spreads matters: the placement comes last and wins over fields of the same
  // name from the text. It is added only for a shape with a real width and height, because
  // `placeText` divides by both.
  const run: ShapeRun = {
    type: "shape",
    widthPt: frame.widthPt,
    heightPt: frame.heightPt,
    ...readGeometry(properties),
    fill: fill?.fillType === "none" ? undefined : fill,
    ...strokeFields(stroke),
    ...text,
    ...(text && textFrame && own.width > 0 && own.height > 0 && placeText(own, textFrame)),
  };
  return [{ run, frame }];
}

/** The text has a frame of its own, and is turned back where its shape is turned. */
function placeText(own: Frame, text: Frame): Partial<ShapeRun> {
  // A shape turned by 90 whose text is turned by 270 adds up to a full turn, so the letters stand
  // upright. An unturned shape is excluded, as nothing has to be turned back.
  const textUpright = own.rotation !== 0 && (own.rotation + text.rotation) % 360 === 0;
  const isAcross = !textUpright && runsAcross(text);
  // Text that runs across has its sides exchanged: a frame of 200 by 50 takes up 50 by 200.
  const [width, height] = isAcross ? [text.height, text.width] : [text.width, text.height];
  const { right, down } = diagramTextOffset(textUpright ? { ...own, rotation: 0 } : own, text);
  // The text is centred in the shape and then moved by the offset. In a shape 200 wide, text 100
  // wide with no offset begins at 50, which gives 0.25 and 0.75 as its left and right edges.
  const [left, top] = [(own.width - width) / 2 + right, (own.height - height) / 2 + down];
  return {
    textRect: {
      l: left / own.width,
      t: top / own.height,
      r: (left + width) / own.width,
      b: (top + height) / own.height,
    },
    ...(textUpright && { textUpright }),
    ...(isAcross && { textVert: text.rotation > 180 ? "vert270" : "vert" }),
  };
}
