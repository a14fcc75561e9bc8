// Paints a shape with its text.

import { type Context2d, clipToRect } from "@orvane/core/canvas/context-2d";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { presetTextRect } from "@orvane/core/drawingml/preset-geometry";
import { centreOf } from "@orvane/core/drawingml/rect-bounds";
import {
  type EffectPlacement,
  paintInnerShadow,
  paintWithEffects,
  textSharesEffects,
} from "@orvane/core/drawingml/shape-effects";
import { shownImage } from "@orvane/core/image/shown-pictures";
import { paintUnavailableImage } from "@orvane/core/image/unavailable-picture";
import type { ShapeElement, TextBody } from "@orvane/core/models/slide";
import { radians } from "@orvane/core/radians";
import { paintTextBody } from "../text/text-body.ts";
import { type ElementOutline, effectPlacement, shapeOutline } from "./element-outline.ts";
import { turnTextBox } from "./element-text-run.ts";
import { paintFace, paintOnFace, seenFace, seenPlacement } from "./face.ts";
import { inkBounds } from "./ink-bounds.ts";
import { paintShapeGeometry, picturesForFills } from "./shape-geometry.ts";
import { enterElement, frameOf, type SlidePainting } from "./slide-painting.ts";

/**
 * The text goes one of two ways. If it shares the effects of the shape, it is painted within the
 * same layer and helps to form the shadow; if not, it follows once the effects are done and takes
 * no part in them.
 */
export function paintShape(context: Context2d, shape: ShapeElement, painting: SlidePainting): void {
  const { scale, depthAllowance: allowance } = painting;
  const { stroke, innerShadow, textBody } = shape;
  const frame = frameOf(shape, scale);
  // This leaves before the context is saved or turned, so nothing has to be restored.
  if (shape.isUnavailable) {
    paintUnavailableImage(context, "picture", frame);
    return;
  }
  const outline = shapeOutline(shape);
  // The listener passed here replaces the one in the painting even when it is left out, so a call
  // without one paints the text and reports nothing.
  const paintText = (face: Context2d, onTextRun?: SlidePainting["onTextRun"]) => {
    if (textBody) paintShapeText(face, shape, textBody, outline, frame, { ...painting, onTextRun });
  };
  const writing: EffectPlacement = {
    frame,
    scale,
    // A getter, so that the text is measured only when someone asks. Each reading paints it on a
    // probe again, without a listener, and text that leaves no ink counts as the frame.
    get ink() {
      return inkBounds(context, paintText) ?? frame;
    },
  };
  const paintWriting = (target: Context2d) =>
    paintOnFace(target, { element: shape, placement: writing, allowance }, (face) =>
      paintText(face, painting.onTextRun),
    );
  const textHasEffects = textBody !== undefined && textSharesEffects(shape, shape.fill);
  const placement = effectPlacement(outline, frame, stroke, scale, () =>
    textHasEffects ? writing.ink : undefined,
  );
  context.save();
  enterElement(context, shape, frame);
  const paintAll = (layer: Context2d) => {
    paintFace(layer, { element: shape, placement, allowance }, (face) =>
      paintShapeGeometry(face, shape, outline, frame, painting, (filled, paintFilled) => {
        // The shadow goes in between the fill and what the geometry paints after it, so that the
        // line stays clear of it.
        if (innerShadow) paintInnerShadow(filled, innerShadow, placement, paintFilled);
      }),
    );
    if (textHasEffects) paintWriting(layer);
  };
  const fillPictures = picturesForFills(painting);
  paintWithEffects(context, shape, seenPlacement(shape, placement), paintAll, fillPictures);
  if (!textHasEffects) paintWriting(context);
  context.restore();
}

/** Text is never mirrored: in a shape that stands on its head it does so too. */
function textRotationOf({ rotation, flipV }: Pick<ShapeElement, "rotation" | "flipV">): number {
  // With flipV, a rotation of 30 becomes 210.
  return flipV ? rotation + 180 : rotation;
}

function paintShapeText(
  context: Context2d,
  shape: ShapeElement,
  body: TextBody,
  outline: ElementOutline,
  frame: Rect,
  { scale, paint, textColor, slideNumber, pictures, onTextRun }: SlidePainting,
): void {
  const { id, flipH, flipV } = shape;
  const seen = onTextRun && seenFace(shape, frame, scale);
  // When a seen face goes along with the report, the shape's own rotation is left out of the angle
  // reported; otherwise it is included.
  const rotation = textRotationOf(seen ? { ...shape, rotation: 0 } : shape);
  const centre = centreOf(frame);
  // Upright text undoes the turn of its shape. In a shape turned by 90, with no turn of the body's
  // own, this is 90 and the text is turned by -90, so that it reads level on the slide.
  const against = body.upright ? textRotationOf(shape) : 0;
  const ownTurn = (body.rotation ?? 0) - against;
  // Diagrams state the room of their text as the text sees it.
  const turnInShape = shape.textRect ? against : ownTurn;
  const box = boxAcross(textBox(shape, outline, frame, scale), turnInShape);
  context.save();
  // The context is mirrored already, as the shape is. Mirroring it the same way once more cancels
  // that, and the half turn then stands in for flipV.
  enterElement(context, { flipH, flipV, rotation: flipV ? 180 : 0 }, frame);
  enterElement(context, { rotation: ownTurn }, box);
  if (body.isCut) {
    // The clip comes after both turns, so it follows the box as the text lies in it. The restore
    // at the end lifts it again.
    clipToRect(context, box.x, box.y, box.w, box.h);
  }
  paintTextBody(context, body, box, {
    scale,
    paint,
    color: textColor,
    slideNumber,
    bulletImage: (path) => shownImage(pictures, path),
    ...picturesForFills({ scale, pictures }),
    onTextRun:
      onTextRun &&
      ((run) => onTextRun({ ...turnTextBox(run, centre, rotation, ownTurn), shapeId: id, seen })),
  });
  context.restore();
}

/** Text that lies across its shape has that shape's height for its width. */
function boxAcross(box: Rect, turnInShape: number): Rect {
  // True for turns nearer to a quarter than to none or a half: 90 and -60 count, 30 and 180 do
  // not.
  const isOnSide = Math.abs(Math.sin(radians(turnInShape))) > Math.SQRT1_2;
  if (!isOnSide) return box;
  const { x, y, w, h } = box;
  // Width and height change places about the same centre. A box at 0, 0 of 100 by 40 becomes one
  // at 30, -30 of 40 by 100, and its centre stays at 50, 20.
  return { x: x + (w - h) / 2, y: y + (h - w) / 2, w: h, h: w };
}

/** Where the text stands in the shape, which may be mirrored. */
function textBox(
  { textRect, flipH, flipV }: ShapeElement,
  outline: ElementOutline,
  frame: Rect,
  scale: number,
): Rect {
  const own =
    outline.kind === "preset" ? presetTextRect(outline.name, frame, outline.adjustments) : frame;
  // A stated rectangle goes before that of the preset. It is only scaled, and the corner of the
  // frame is not added, so it has to count from the same origin as the frame. A preset without a
  // text rectangle uses the whole frame.
  const box = textRect
    ? {
        x: textRect.x * scale,
        y: textRect.y * scale,
        w: textRect.width * scale,
        h: textRect.height * scale,
      }
    : (own ?? frame);
  // Turned by half, the text of a shape on its head is mirrored both ways already.
  if (flipH === flipV) return box;
  // Mirrors the box within the frame. In a frame at 10 that is 100 wide, a box at 20 that is 30
  // wide moves to 20 + 100 - 20 - 30 = 70, and its gap of 10 passes from the left to the right.
  return { ...box, x: 2 * frame.x + frame.w - box.x - box.w };
}
