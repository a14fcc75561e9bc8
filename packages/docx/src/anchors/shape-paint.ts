// How a shape of a document is painted: its shadow, its geometry with fill and outline, or
// the text that fills it. Points.

import type { Subpath } from "@orvane/core/drawingml/drawing-records";
import type { ShapeEffects } from "@orvane/core/drawingml/effect-records";
import { textSharesEffects } from "@orvane/core/drawingml/shape-effects";
import {
  type DrawingmlShape,
  MOST_SHAPE_WORK,
  resolveShapeGeometry,
} from "@orvane/core/drawingml/shape-geometry";
import type { ShapeEdge } from "@orvane/core/models/word-drawings";
import { rectOf } from "../text/rects.ts";
import type { ParagraphShapeRun } from "../text/runs/paragraph-run.ts";
import type { TextLayoutService } from "../text/shaping/shaping-records.ts";
import type { DrawingCommand, ShapeCommand, WatermarkTextCommand } from "./drawing-command.ts";
import type { SharedEffects } from "./drawing-node.ts";
import { shapeLine } from "./shape-line.ts";
import { projectionOf, type ShapePlace, shadowPasses, turnOfShape } from "./shape-place.ts";
import { bentTextOf, planBentText, planTextPath, showsTextPath } from "./text-path.ts";

/** What a shape casts together with its text. */
export function effectsWithText(
  shape: ParagraphShapeRun,
  place: ShapePlace,
): SharedEffects | undefined {
  const { shadow, glow, reflection, picture, fill } = shape;
  // Text that fills the shape is painted by the shape's own commands, so there is nothing to share
  // with it.
  if (showsTextPath(shape) || !textSharesEffects(shape, picture ?? fill)) return undefined;
  return { effects: { shadow, glow, reflection }, turn: turnOfShape(shape, place) };
}

/** `shared`: what the shape need not cast by itself. */
export function planShapePaint(
  shape: ParagraphShapeRun,
  place: ShapePlace,
  text: TextLayoutService,
  shared?: SharedEffects,
): readonly DrawingCommand[] {
  const commands = showsTextPath(shape)
    ? planTextPath(shape, place, text)
    : planOutline(shape, place, text, shared);
  if (!shape.vmlSkew) return commands;
  const skew = projectionOf(shape.vmlSkew);
  // The skew comes first, so a shadow in perspective keeps its own projection.
  return commands.map((command) => ({ projection: skew, ...command }));
}

/**
 * The list is in painting order: shadows, the fill that is set apart, the shape with its line,
 * single edges, and bent text on top.
 */
function planOutline(
  shape: ParagraphShapeRun,
  place: ShapePlace,
  text: TextLayoutService,
  shared: SharedEffects | undefined,
): readonly (ShapeCommand | WatermarkTextCommand)[] {
  const { fill, fillOpacity: opacity = 1, picture, edges = [], vmlShadow } = shape;
  const stroke = shapeLine(shape);
  const bare: DrawingmlShape = {
    rect: rectOf(place.rect),
    transform: turnOfShape(shape, place),
    geometry: geometryOf(shape),
  };
  const outline: DrawingmlShape = { ...bare, stroke };
  // A fill or a picture makes the shadow solid. An empty shape casts a solid one too, unless it is
  // obscured; then just its line does.
  const isSolid = fill ?? picture ?? !vmlShadow?.obscured;
  const shadows = shadowPasses(shape, place.rect).map(
    ({ rect, color, opacity, projection }): ShapeCommand => ({
      kind: "drawingml-shape",
      plan: resolved({
        ...outline,
        rect: rectOf(rect),
        ...(stroke && { stroke: { ...stroke, color, fill: undefined } }),
        ...(isSolid && { fill: { fillType: "solid", color } }),
      }),
      opacity,
      projection,
    }),
  );
  const { fillOverlay, blur, shadow, innerShadow, glow, softEdge, reflection } = shape;
  // Shadow, glow and reflection are left out where `shared` holds them, or they would be cast
  // twice.
  const effects: ShapeEffects = shared
    ? { innerShadow }
    : { fillOverlay, blur, shadow, innerShadow, glow, softEdge, reflection };
  // The keys are there even when their values are undefined, so the values are looked at.
  const hasEffects = Object.values(effects).some((effect) => effect !== undefined);
  const drawn = (plan: DrawingmlShape): ShapeCommand => ({
    kind: "drawingml-shape",
    plan: resolved(plan),
    ...(hasEffects && { effects }),
  });
  // What is behind a picture, or seen through, takes no part in the line about it.
  const isApart = fill && (picture || opacity !== 1);
  // The opacity goes to this command alone: a picture above it and the line around it stay as they
  // are. It is built from `bare`, so it has no line.
  const behind = isApart
    ? [{ ...drawn({ ...bare, fill }), ...(opacity !== 1 && { opacity }) }]
    : [];
  // With a translucent fill and no picture, nothing is left inside, and the second command draws
  // the line alone.
  const inside = isApart ? picture : (picture ?? fill);
  // A translucent fill without line or picture needs no second command. A shape with neither fill,
  // picture nor line still gets one.
  const isSeen = inside ?? stroke ?? !isApart;
  const bent = bentTextOf(shape);
  return [
    ...shadows,
    ...behind,
    ...(isSeen ? [drawn({ ...outline, ...(inside && { fill: inside }) })] : []),
    ...edges.map((edge) => drawn({ ...bare, ...lineAlong(edge) })),
    ...(bent ? planBentText(shape, place, bent, text) : []),
  ];
}

/**
 * Start and end of each side as fractions of the box, y counting downwards: the bottom runs from
 * 0, 1 to 1, 1.
 */
const corners = {
  left: [0, 0, 0, 1],
  top: [0, 0, 1, 0],
  right: [1, 0, 1, 1],
  bottom: [0, 1, 1, 1],
} as const;

/**
 * A side is drawn as an open path of its own, so its pen can differ from that of the outline.
 */
function lineAlong({ side, ...pen }: ShapeEdge): Pick<DrawingmlShape, "geometry" | "stroke"> {
  const [x, y, endX, endY] = corners[side];
  const line: Subpath = [
    { cmd: "moveTo", x, y },
    { cmd: "lineTo", x: endX, y: endY },
  ];
  return { geometry: { kind: "custom", subpaths: [line] }, stroke: shapeLine(pen) };
}

/** Once and for all. What takes too much work fails when it is painted, which costs only itself. */
function resolved(plan: DrawingmlShape): DrawingmlShape {
  // The geometry is worked out here and kept with the plan. If that throws, the plan goes on
  // without it and the other commands are not lost.
  try {
    return { ...plan, resolvedGeometry: resolveShapeGeometry(plan, 1, MOST_SHAPE_WORK) };
  } catch {
    return plan;
  }
}

function geometryOf(shape: ParagraphShapeRun): DrawingmlShape["geometry"] {
  const { subpaths, subpathPaint: paint, presetGeometry, adjValues = [] } = shape;
  // Paths of the shape's own go before a preset, and an empty list counts as none.
  if (subpaths?.length) return { kind: "custom", subpaths, paint };
  // An adjustment that is null becomes undefined and isn't dropped, so those after it keep their
  // positions.
  return {
    kind: "preset",
    name: presetGeometry ?? "rect",
    adjustments: adjValues.map((value) => value ?? undefined),
  };
}
