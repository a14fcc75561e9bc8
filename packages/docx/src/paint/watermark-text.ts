// Paints text that fills a shape: stretched over its frame, or bent into its outline.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import {
  type Bend,
  type BentPlane,
  bentEdges,
  paintBySlices,
} from "@orvane/core/drawingml/bent-plane";
import { colorToCss } from "@orvane/core/drawingml/colours";
import { applyShapeTransform } from "@orvane/core/drawingml/draw-shape";
import type { Fill, Rect } from "@orvane/core/drawingml/drawing-records";
import {
  boundsUnder,
  type LayerPainter,
  paintAsOne,
  paintMasked,
} from "@orvane/core/drawingml/effect-layer";
import { fillBrush } from "@orvane/core/drawingml/fill-brush";
import { strokeGlyphContours } from "@orvane/core/drawingml/glyph-contours";
import { boundsOf, grownRect } from "@orvane/core/drawingml/rect-bounds";
import { shapeTransform } from "@orvane/core/drawingml/shape-geometry";
import { applyResolvedStroke, lineColor, resolveStroke } from "@orvane/core/drawingml/stroke";
import { bendAlongPath, bendIntoBand } from "@orvane/core/drawingml/warp-bends";
import { hasRtlText } from "@orvane/core/text/bidi/bidi-engine";
import { graphemeClusters } from "@orvane/core/text/grapheme-clusters";
import type { WatermarkTextCommand } from "../anchors/drawing-command.ts";
import { rectOf } from "../text/rects.ts";
import { routeCanvasFont } from "../text/shaping/font-routes.ts";
import type { ResourcePainter } from "./resource-painter.ts";

/**
 * Both ways of drawing give the left end of the text on the baseline, and would be off with
 * another alignment.
 */
const plainText = { textAlign: "left", textBaseline: "alphabetic" } as const;

/**
 * Paints the fill first and the outline over it. Straight letters in one colour are drawn
 * directly; bent letters, and other fills, serve as a mask through which the brush is seen.
 */
export function paintWatermarkText(
  context: Context2d,
  command: WatermarkTextCommand,
  { pictureOf }: Pick<ResourcePainter, "pictureOf">,
): void {
  const { fill, outline, turn, warp } = command;
  const host = rectOf(command.rect);
  const room = roomOf(command);
  const fillLetters = (layer: Context2d) => drawLetters(layer, command);
  const strokeLetters = (layer: Context2d) => {
    applyResolvedStroke(layer, resolveStroke(outline, 1));
    strokeGlyphContours(layer, room, fillLetters);
  };
  /** Colours stay where they are when letters are stretched or bent. */
  const paintThrough = (draw: LayerPainter, brush: Fill) =>
    paintMasked(
      context,
      room,
      (layer) => paintAsOne(layer, room, draw),
      (layer) => {
        if (brush.fillType === "image") {
          pictureOf(brush)?.(layer, host, turn);
          return;
        }
        // The brush is measured on the shape's frame, while the larger room is filled, so that
        // letters leaning out of the frame get their colour too.
        const place = { rect: host, rotation: turn.rotationDeg, patternScale: 1 };
        layer.fillStyle = fillBrush(brush, layer, place) ?? "transparent";
        layer.fillRect(room.x, room.y, room.w, room.h);
      },
    );
  applyShapeTransform(context, { rect: host, transform: turn }, () => {
    if (fill?.fillType === "solid" && !warp) {
      context.fillStyle = colorToCss(fill.color);
      fillLetters(context);
    } else if (fill) {
      paintThrough(fillLetters, fill);
    }
    if (outline?.fill) {
      paintThrough(strokeLetters, outline.fill);
    } else if (outline) {
      context.strokeStyle = lineColor(outline);
      strokeLetters(context);
    }
  });
}

/** Holds all that is painted. */
export function watermarkInk(command: WatermarkTextCommand): Rect {
  // Uses the same frame and turn as the painting, so the bounds fit what is drawn.
  const toPage = shapeTransform({ rect: rectOf(command.rect), transform: command.turn });
  return boundsUnder(toPage, roomOf(command));
}

/** The room counts from the corner of the shape's frame. */
function roomOf(command: WatermarkTextCommand): Rect {
  const host = rectOf(command.rect);
  const { fitShape, sourceBounds, outline, warp } = command;
  const { xPt, widthPt, heightPt } = sourceBounds;
  const plane = warp && planeOf(command, host);
  // For bent text the corner of the frame is joined by points on both bent edges. A warp without a
  // plane is measured like straight text.
  const corners = [{ x: host.x, y: host.y }];
  if (plane) {
    corners.push(...bentEdges(plane, xPt, widthPt));
  } else {
    const [w, h] = fitShape ? [host.w, host.h] : [widthPt, heightPt];
    corners.push({ x: host.x + w, y: host.y + h });
  }
  const bounds = boundsOf(corners);
  // Letters may lean out of their place.
  const reach = Math.max(bounds.w, bounds.h) / 8 + (outline?.width ?? 0);
  return grownRect(bounds, reach);
}

function drawLetters(context: Context2d, command: WatermarkTextCommand): void {
  const { fitShape, sourceBounds, warp } = command;
  const host = rectOf(command.rect);
  const { xPt: x, yPt: y, widthPt: w, heightPt: h } = sourceBounds;
  if (warp) {
    const plane = planeOf(command, host);
    // A warp without a band or path gives no plane, and nothing is drawn.
    if (!plane) return;
    // Along a path letters are turned, but stay as they are, unless they hang together.
    const isWhole = warp.kind === "paths" && !command.spans.some(({ text }) => hasRtlText(text));
    // Right-to-left text goes by slices, because drawing its characters one by one would break the
    // joins between letters.
    if (isWhole) drawCharacters(context, command, plane.bend);
    else paintBySlices(context, plane, x, w, (slice) => drawSpans(slice, command), true);
    return;
  }
  context.save();
  // The last call acts first on the text: its corner goes to zero, is stretched, then moved to the
  // frame. With ink from -5 to 195 and a frame 400 wide at 100, -5 lands on 100 and 195 on 500.
  context.translate(host.x, host.y);
  if (fitShape) context.scale(host.w / w, host.h / h);
  context.translate(-x, -y);
  drawSpans(context, command);
  context.restore();
}

/**
 * Asked for both the room and the letters, so the two agree. The first band or path is used, and
 * the edges come from the ink of the unbent text.
 */
function planeOf(
  { warp, fitPath, alignment = "ctr", sourceBounds }: WatermarkTextCommand,
  host: Rect,
): BentPlane | undefined {
  const ink = rectOf(sourceBounds);
  const edges = { top: ink.y, bottom: ink.y + ink.h };
  if (warp?.kind === "bands") {
    const [band] = warp.bands;
    return band && { ...edges, bend: bendIntoBand(band, ink, host) };
  }
  const [path] = warp?.paths ?? [];
  return path && { ...edges, bend: bendAlongPath(path, ink, ink, host, alignment, fitPath) };
}

function drawCharacters(
  context: Context2d,
  { fontSizePt, spans }: WatermarkTextCommand,
  bend: Bend,
): void {
  Object.assign(context, plainText);
  let spanX = 0;
  for (const { text, advancePt, fontRoute, fontWeight, fontStyle } of spans) {
    context.font = routeCanvasFont(fontRoute, fontSizePt, fontWeight, fontStyle);
    const characters = graphemeClusters(text);
    const widths = characters.map((character) => context.measureText(character).width);
    // Characters measured singly need not add up to the advance of the span. Widths of 10 and 20
    // with an advance of 36 give 1.2, so they take 12 and 24. The 1 keeps a span without width
    // from dividing by zero.
    const stretch = advancePt / (widths.reduce((sum, width) => sum + width, 0) || 1);
    let x = spanX;
    for (const [index, character] of characters.entries()) {
      const width = widths[index]! * stretch;
      // Bent at the middle of the character, so that a wide one leans evenly to both sides.
      const { a, b, c, d, e, f } = bend(x + width / 2);
      context.save();
      context.transform(a, b, c, d, e, f);
      context.fillText(character, x, 0);
      context.restore();
      x += width;
    }
    // The next span starts where the layout puts it, free of rounding in the sum of the
    // characters.
    spanX += advancePt;
  }
}

function drawSpans(context: Context2d, { fontSizePt, spans }: WatermarkTextCommand): void {
  Object.assign(context, plainText);
  let x = 0;
  for (const { text, advancePt, fontRoute, fontWeight, fontStyle } of spans) {
    context.font = routeCanvasFont(fontRoute, fontSizePt, fontWeight, fontStyle);
    context.fillText(text, x, 0);
    // Moves on by the advance from the layout, not by a width measured here.
    x += advancePt;
  }
}
