// Shadows, glows and their like are made of simpler effects. Planning and running both
// take them apart here, so that what was planned is what is done.

import { type Affine, invert, multiply, type Point, translation } from "../../canvas/affine.ts";
import type { PictureEffect, Reflection, Shadow } from "../../drawingml/effect-records.ts";
import { radians } from "../../radians.ts";
import { cornerShares } from "../picture-tiles.ts";
import type { EffectGeometry } from "./composite.ts";
import { type ImageEffectRecipe, samplingOf } from "./recipe.ts";

/** Effects that do the same one after the other; undefined for those that are simple. */
export function expandCompositeEffect(
  effect: PictureEffect,
  { width, height, frame }: EffectGeometry,
  recipe: ImageEffectRecipe,
): readonly PictureEffect[] | undefined {
  switch (effect.type) {
    case "relativeOffset": {
      const { ex, ey } = samplingOf(recipe);
      return [transformEffect(translation(effect.tx * width * ex, effect.ty * height * ey))];
    }
    case "glow": {
      const { color, alpha, radius } = effect.glow;
      return [...silhouette(color, alpha), { type: "blur", radius, grow: true }];
    }
    case "shadow": {
      if (effect.inner) return undefined;
      const { color, alpha } = effect.shadow;
      return [...silhouette(color, alpha), ...castShadow(effect.shadow, frame, recipe)];
    }
    case "presetShadow": {
      const shadows = effect.shadows.map(
        (shadow): PictureEffect => ({
          type: "shadow",
          shadow: { ...shadow, rotWithShape: false },
          inner: false,
        }),
      );
      return [{ type: "container", container: { kind: "sib", effects: shadows } }];
    }
    case "softEdge":
      return effect.radius === 0 ? [] : [softMask(effect.radius)];
    default:
      return undefined;
  }
}

/** What runs on a copy of the image, whose outcome the effect then uses. */
export function effectSubList(
  effect: Extract<PictureEffect, { type: "alphaOutset" | "shadow" | "reflection" }>,
  { frame }: EffectGeometry,
  recipe: ImageEffectRecipe,
): readonly PictureEffect[] {
  switch (effect.type) {
    case "alphaOutset": {
      const grow = effect.radius > 0;
      return [
        { type: "alphaCeiling" },
        { type: "blur", radius: Math.abs(effect.radius), grow },
        { type: effect.radius < 0 ? "alphaFloor" : "alphaCeiling" },
      ];
    }
    case "shadow": {
      const { blur, dist, dir } = effect.shadow;
      const { x, y } = direction(dir);
      return [
        { type: "blur", radius: blur, grow: true },
        transformEffect(translation(dist * x, dist * y)),
      ];
    }
    case "reflection":
      return castShadow(effect.reflection, frame, recipe);
  }
}

/** Exact for quarter turns. */
export function direction(degrees: number): Point {
  if (degrees % 90 === 0) {
    const quarter = (((degrees / 90) % 4) + 4) % 4;
    return quarterTurns[quarter]!;
  }
  const angle = radians(degrees);
  return { x: Math.cos(angle), y: Math.sin(angle) };
}

const quarterTurns: readonly Point[] = [
  { x: 1, y: 0 },
  { x: 0, y: 1 },
  { x: -1, y: 0 },
  { x: 0, y: -1 },
];

/** Leads from the picture to the page, as its shape turns and mirrors it. */
export function hostTransform({
  hostRotation = 0,
  hostFlipH,
  hostFlipV,
}: ImageEffectRecipe): Affine {
  const { x: cos, y: sin } = direction(hostRotation);
  const [flipX, flipY] = [hostFlipH ? -1 : 1, hostFlipV ? -1 : 1];
  return { a: cos * flipX, b: sin * flipX, c: -sin * flipY, d: cos * flipY, e: 0, f: 0 };
}

function silhouette(color: string, alpha: number): readonly PictureEffect[] {
  return [
    { type: "colorReplace", color },
    { type: "alphaModFix", amt: alpha },
  ];
}

/** A blurred edge is half there; the half that is missing is taken off twice. */
function softMask(radius: number): PictureEffect {
  const effects: readonly PictureEffect[] = [
    { type: "alphaCeiling" },
    { type: "blur", radius, grow: false },
    { type: "alphaInv" },
    { type: "alphaModFix", amt: 2 },
    { type: "alphaInv" },
  ];
  return { type: "alphaMod", container: { kind: "tree", effects } };
}

/** Distorted about its corner, moved away and blurred. */
function castShadow(
  shadow: Shadow | Reflection,
  frame: EffectGeometry["frame"],
  recipe: ImageEffectRecipe,
): readonly PictureEffect[] {
  const { sx = 1, sy = 1, kx = 0, ky = 0, algn = "b", dist, dir, blur } = shadow;
  const { x, y } = direction(dir);
  const onPage = { a: sx, b: tangent(ky), c: tangent(kx), d: sy, e: dist * x, f: dist * y };
  const placed = shadow.rotWithShape === false ? seenFromHost(onPage, recipe) : onPage;

  const { ex, ey } = samplingOf(recipe);
  const [alongWidth, alongHeight] = cornerShares[algn];
  const [anchorX, anchorY] = [alongWidth * frame.width * ex, alongHeight * frame.height * ey];
  const aboutAnchor = multiply(
    multiply(translation(anchorX, anchorY), placed),
    translation(-anchorX, -anchorY),
  );
  return [transformEffect(aboutAnchor), { type: "blur", radius: blur, grow: true }];
}

/** What a picture must do for the page to see it undergo the transform. */
function seenFromHost(onPage: Affine, recipe: ImageEffectRecipe): Affine {
  const host = hostTransform(recipe);
  return multiply(invert(host)!, multiply(onPage, host));
}

/** Lengths are EMU. */
function transformEffect({ a, b, c, d, e, f }: Affine): PictureEffect {
  return { type: "transform", sx: a, sy: d, kx: skewAngle(c), ky: skewAngle(b), tx: e, ty: f };
}

/** The other way round: in pixels. */
export function transformMatrix(
  { sx, sy, kx, ky, tx, ty }: Extract<PictureEffect, { type: "transform" }>,
  recipe: ImageEffectRecipe,
): Affine {
  const { ex, ey } = samplingOf(recipe);
  const [b, c] = [(tangent(ky) * ex) / ey, (tangent(kx) * ey) / ex];
  return { a: sx, b, c, d: sy, e: tx / ex, f: ty / ey };
}

function tangent(degrees: number): number {
  return Math.tan(radians(degrees));
}

function skewAngle(tangentOfAngle: number): number {
  return (Math.atan(tangentOfAngle) * 180) / Math.PI;
}
