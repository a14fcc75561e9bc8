// The outline of a shape or picture: a preset that goes by its name, or paths that the
// file draws itself.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { emitCustomSubpaths } from "@orvane/core/drawingml/custom-geometry";
import { silhouetteRule } from "@orvane/core/drawingml/draw-shape";
import type { Line, Rect } from "@orvane/core/drawingml/drawing-records";
import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import { customGeometryBounds, presetGeometryBounds } from "@orvane/core/drawingml/geometry-bounds";
import { lineEndExtent } from "@orvane/core/drawingml/line-ends";
import {
  type Adjustments,
  addPresetSilhouette,
  isKnownPreset,
} from "@orvane/core/drawingml/preset-geometry";
import { grownRect, rectAround } from "@orvane/core/drawingml/rect-bounds";
import type { PathSink } from "@orvane/core/drawingml/retained-path";
import type { EffectPlacement } from "@orvane/core/drawingml/shape-effects";
import type { DrawingmlShape } from "@orvane/core/drawingml/shape-geometry";
import { resolveStroke } from "@orvane/core/drawingml/stroke";
import type { PictureElement, ShapeElement } from "@orvane/core/models/slide";

export type ElementOutline = DrawingmlShape["geometry"];

function presetOutline(name: string | undefined, adjustments: Adjustments): ElementOutline {
  const isKnown = name !== undefined && isKnownPreset(name.toLowerCase());
  return { kind: "preset", name: isKnown ? name.toLowerCase() : "rect", adjustments };
}

export function shapeOutline(shape: ShapeElement): ElementOutline {
  const { custGeom, custGeomPaint, geometry, adj, adj2, adj3, adj4, adj5, adj6, adj7, adj8 } =
    shape;
  if (custGeom?.length)
    return { kind: "custom", subpaths: custGeom, ...(custGeomPaint && { paint: custGeomPaint }) };
  return presetOutline(geometry, [adj, adj2, adj3, adj4, adj5, adj6, adj7, adj8]);
}

export function pictureOutline(picture: PictureElement): ElementOutline {
  const { custGeom, prstGeom, prstAdjust = [] } = picture;
  if (custGeom?.length) return { kind: "custom", subpaths: custGeom };
  return presetOutline(prstGeom, prstAdjust);
}

/** All that is filled, in one path, to be filled by `silhouetteRule`. */
export function addSilhouette(sink: PathSink, outline: ElementOutline, { x, y, w, h }: Rect): void {
  if (outline.kind === "preset") {
    addPresetSilhouette(sink, outline.name, x, y, w, h, outline.adjustments);
    return;
  }
  const { subpaths, paint = [] } = outline;
  const filled = subpaths.filter((_, index) => paint[index]?.fill !== "none");
  emitCustomSubpaths(sink, filled, x, y, w, h);
}

export function fillSilhouette(context: Context2d, outline: ElementOutline, frame: Rect): void {
  context.beginPath();
  addSilhouette(context, outline, frame);
  context.fill(silhouetteRule(outline));
}

/**
 * The effects of the element are placed by this. `scale` is pixels to an EMU, and
 * `measureMore` tells how far reaches what is painted beside the outline.
 */
export function effectPlacement(
  outline: ElementOutline,
  frame: Rect,
  line: Line | null | undefined,
  scale: number,
  measureMore: () => Rect | undefined,
): EffectPlacement {
  return {
    frame,
    scale,
    // Most elements have no effects, and measuring all outlines takes its time.
    get ink() {
      const ink = inkOf(outline, frame, line, scale);
      return rectAround(ink, measureMore() ?? ink);
    },
  };
}

/** How far the outline reaches with its line and arrowheads. */
function inkOf(
  outline: ElementOutline,
  frame: Rect,
  line: Line | null | undefined,
  scale: number,
): Rect {
  const { x, y, w, h } = frame;
  const stroke = line ? resolveStroke(line, scale) : undefined;
  const ink =
    (outline.kind === "preset"
      ? presetGeometryBounds(outline.name, x, y, w, h, outline.adjustments, stroke)
      : customGeometryBounds(outline.subpaths, x, y, w, h, stroke)) ?? frame;
  const reach = Math.max(
    ...[line?.headEnd, line?.tailEnd].map((end) =>
      line && end ? lineEndExtent(end, line, scale, EMU_PER_POINT) : 0,
    ),
  );
  return grownRect(ink, reach);
}
