// Shadows, glow, soft edges and reflections of shapes, letters and pictures.

import type {
  Glow,
  Reflection,
  Shadow,
  ShapeEffects,
  SoftEdge,
} from "@orvane/core/drawingml/effect-records";
import { booleanAttribute, child, numberAttribute, type XmlElement } from "../xml/xml-element.ts";
import { type ColorContext, opaqueHex, readColor } from "./colours.ts";
import { type DrawingContext, type Sourced, styleContext } from "./drawing-context.ts";
import { angleAttribute, clamp, emuAttribute, fractionAttribute, readCorner } from "./measures.ts";

/** Reads an `a:effectLst`. */
export function readEffects(list: XmlElement | undefined, context: ColorContext): ShapeEffects {
  // A preset shadow is read only when there is no outer one, and by the same attributes; which
  // preset it names is not looked at. Effects that the list lacks leave no member behind, because
  // spreading undefined adds nothing.
  const outer = child(list, "a:outerShdw") ?? child(list, "a:prstShdw");
  const inner = child(list, "a:innerShdw");
  const glow = child(list, "a:glow");
  const softEdge = child(list, "a:softEdge");
  const reflection = child(list, "a:reflection");
  return {
    ...(outer && { shadow: readShadow(outer, context) }),
    ...(inner && { innerShadow: readShadow(inner, context) }),
    ...(glow && { glow: readGlow(glow, context) }),
    ...(softEdge && { softEdge: readSoftEdge(softEdge) }),
    ...(reflection && { reflection: readReflection(reflection) }),
  };
}

/**
 * Finds what an `a:effectRef` names: the style as a whole, which may hold a 3-D scene
 * beside its effects.
 */
export function themeEffects(reference: XmlElement, context: DrawingContext): Sourced | undefined {
  // The index counts from one. A missing index or 0 looks up position -1 and so finds no style,
  // just like a number past the end.
  const element = context.theme.effects[(numberAttribute(reference, "idx") ?? 0) - 1];
  return element && { element, context: styleContext(reference, context) };
}

/**
 * A length that is missing or negative is 0.
 */
function length(element: XmlElement, name: string): number {
  return Math.max(0, emuAttribute(element, name) ?? 0);
}

/**
 * Serves outer, inner and preset shadows alike. Opacity is kept apart from the colour, which is
 * why the hex value has to be the opaque one. Without a readable colour the shadow is solid black.
 */
export function readShadow(element: XmlElement, context: ColorContext): Shadow {
  const color = readColor(element, context);
  return {
    color: color ? opaqueHex(color) : "000000",
    alpha: color?.alpha ?? 1,
    blur: length(element, "blurRad"),
    dist: length(element, "dist"),
    dir: angleAttribute(element, "dir") ?? 0,
    ...readDistortion(element),
  };
}

/**
 * Scales and skews that are not stated stay undefined, so callers that need a number must supply
 * it themselves. Turning with the shape is the default, and only its refusal is recorded.
 */
function readDistortion(
  element: XmlElement,
): Pick<Shadow, "sx" | "sy" | "kx" | "ky" | "algn" | "rotWithShape"> {
  return {
    sx: fractionAttribute(element, "sx"),
    sy: fractionAttribute(element, "sy"),
    kx: angleAttribute(element, "kx"),
    ky: angleAttribute(element, "ky"),
    algn: readCorner(element),
    ...(booleanAttribute(element, "rotWithShape") === false && { rotWithShape: false }),
  };
}

/**
 * Splits colour and opacity as readShadow does, with the same solid black as fallback.
 */
export function readGlow(element: XmlElement, context: ColorContext): Glow {
  const color = readColor(element, context);
  return {
    color: color ? opaqueHex(color) : "000000",
    alpha: color?.alpha ?? 1,
    radius: length(element, "rad"),
  };
}

export function readSoftEdge(element: XmlElement): SoftEdge {
  return { radius: length(element, "rad") };
}

export function readReflection(element: XmlElement): Reflection {
  // Shares are held between 0 and 1, so 120000 counts as 1.
  const share = (name: string, missing: number) =>
    clamp(fractionAttribute(element, name) ?? missing, 0, 1);
  // Unstated, a reflection fades from opaque at its near end to nothing at the far one. The scales
  // have to follow the spread: readDistortion always supplies both keys, perhaps as undefined, and
  // would otherwise overwrite the defaults of 1.
  return {
    blur: length(element, "blurRad"),
    dist: length(element, "dist"),
    dir: angleAttribute(element, "dir") ?? 0,
    stA: share("stA", 1),
    stPos: share("stPos", 0),
    endA: share("endA", 0),
    endPos: share("endPos", 1),
    fadeDir: angleAttribute(element, "fadeDir"),
    ...readDistortion(element),
    sx: fractionAttribute(element, "sx") ?? 1,
    sy: fractionAttribute(element, "sy") ?? 1,
  };
}
