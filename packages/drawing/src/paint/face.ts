// The face of a shape or picture, and what is written on it. Those that stand in a scene
// have a camera, light on bevelled edges, and depth.

import {
  type Affine,
  multiply,
  rotationAbout,
  scaling,
  translation,
} from "@orvane/core/canvas/affine";
import { applyTransform, type Context2d } from "@orvane/core/canvas/context-2d";
import { chain, flat as level, type Projection } from "@orvane/core/canvas/projection";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { boundsUnder, type LayerPainter } from "@orvane/core/drawingml/effect-layer";
import { projectedBounds } from "@orvane/core/drawingml/projected-image";
import { centreOf } from "@orvane/core/drawingml/rect-bounds";
import type { EffectPlacement } from "@orvane/core/drawingml/shape-effects";
import type { Effects3D, ElementBase } from "@orvane/core/models/slide";
import { radians } from "@orvane/core/radians";
import { litBevelOf } from "./depth/bevel-light.ts";
import { drawThroughCamera } from "./depth/draw-through-camera.ts";
import { drawWithBevels } from "./depth/draw-with-bevels.ts";
import type { PixelAllowance } from "./depth/pixel-allowance.ts";
import { sceneOf } from "./depth/scene.ts";
import type { SolidContent } from "./depth/solid-content.ts";
import { drawWireframe } from "./depth/wireframe.ts";

type Solid = ElementBase & Effects3D;

export interface Face {
  readonly element: Solid;
  /** Where it is painted flat, on a context that draws as the element is turned and mirrored. */
  readonly placement: EffectPlacement;
  readonly allowance: PixelAllowance;
}

const plainBodyColor = "404040";
/** In perspective, letters would be blurred more than faces. */
const LETTER_FINENESS = 1.5;

/** `paintEdges` draws over the light on the bevels. */
export function paintFace(
  context: Context2d,
  face: Face,
  paint: LayerPainter,
  paintEdges?: LayerPainter,
): void {
  const { element, placement } = face;
  const scene = sceneOf(element, placement.frame, placement.scale);
  const bevel = litBevelOf(element, scene);
  const isWire = element.sp3d?.prstMaterial === "legacyWireframe";
  const isDrawn =
    (scene || bevel || isWire) &&
    paintUpright(context, face, paint, (upright, flat, mirrored) => {
      const solid: SolidContent = {
        ...flat,
        paintEdges: paintEdges && mirrored(paintEdges),
        bodyColor: element.sp3d?.extrusionClr ?? plainBodyColor,
        bevel,
      };
      if (isWire) return drawWireframe(upright, scene, solid);
      return scene ? drawThroughCamera(upright, scene, solid) : drawWithBevels(upright, solid);
    });
  if (isDrawn) return;
  paint(context);
  paintEdges?.(context);
}

/** What is written on a face is turned with it, but no light falls on it. */
export function paintOnFace(context: Context2d, face: Face, paint: LayerPainter): void {
  const { frame, scale } = face.placement;
  const scene = sceneOf(face.element, frame, scale);
  const isDrawn =
    scene &&
    paintUpright(context, face, paint, (upright, flat) =>
      drawThroughCamera(upright, scene, { ...flat, fineness: LETTER_FINENESS }),
    );
  if (!isDrawn) paint(context);
}

/**
 * Leads from the face of an element as it stands upright to where its camera shows that on
 * the slide. An element that is seen from the front needs nothing of the kind.
 */
export function seenFace(element: Solid, frame: Rect, scale: number): Projection | undefined {
  const scene = sceneOf(element, frame, scale);
  const centre = centreOf(frame);
  const turn = rotationAbout(centre, radians(element.rotation));
  return scene && chain({ ...turn, ...level }, scene.near);
}

/** Where an element that is painted flat at a place is seen. */
export function seenPlacement(element: Solid, placement: EffectPlacement): EffectPlacement {
  const { frame, scale } = placement;
  const scene = sceneOf(element, frame, scale);
  if (!scene) return placement;
  const mirror = mirrorOf(element, frame);
  const seen = (box: Rect, ...sides: Parameters<typeof projectedBounds>[0]) =>
    boundsUnder(mirror, projectedBounds(sides, boundsUnder(mirror, box)));
  return {
    frame: seen(frame, scene.near),
    scale,
    get ink() {
      return seen(placement.ink, scene.near, scene.far);
    },
  };
}

/** Cameras and lights do not turn round for a mirrored element: only what is painted does. */
function paintUpright(
  context: Context2d,
  { element, placement, allowance }: Face,
  paint: LayerPainter,
  draw: (
    context: Context2d,
    content: SolidContent,
    mirrored: (paint: LayerPainter) => LayerPainter,
  ) => boolean,
): boolean {
  const mirror = mirrorOf(element, placement.frame);
  const mirrored =
    (painter: LayerPainter): LayerPainter =>
    (target) => {
      target.save();
      applyTransform(target, mirror);
      painter(target);
      target.restore();
    };
  const content = {
    measureInk: () => boundsUnder(mirror, placement.ink),
    scale: placement.scale,
    allowance,
    paint: mirrored(paint),
  };
  context.save();
  applyTransform(context, mirror);
  const isDrawn = draw(context, content, mirrored);
  context.restore();
  return isDrawn;
}

/** The way there is the way back. */
function mirrorOf({ flipH, flipV }: Solid, frame: Rect): Affine {
  const centre = centreOf(frame);
  return multiply(
    multiply(translation(centre.x, centre.y), scaling(flipH ? -1 : 1, flipV ? -1 : 1)),
    translation(-centre.x, -centre.y),
  );
}
