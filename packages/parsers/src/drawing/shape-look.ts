// Fill, outline, effects and depth of a shape or picture. Each comes from the first
// place that states it: properties of the drawing's own, or references to styles of the
// theme, and then the same two of whatever the drawing stands for.

import type { Fill, Line } from "@orvane/core/drawingml/drawing-records";
import type { ShapeEffects } from "@orvane/core/drawingml/effect-records";
import type { Effects3D } from "@orvane/core/models/slide";
import { child, type XmlElement } from "../xml/xml-element.ts";
import type { DrawingContext, Sourced } from "./drawing-context.ts";
import { readEffects, themeEffects } from "./effects.ts";
import { fillElement, readFill, readThemeFill } from "./fills.ts";
import { firstStated } from "./first-stated.ts";
import { readLine, themeLine } from "./lines.ts";
import { readBlur, readFillOverlay } from "./picture-effects.ts";
import { readScene, readSolid } from "./scenes.ts";

export interface ShapeLook extends ShapeEffects, Effects3D {
  readonly fill: Fill | null;
  readonly stroke: Line | null;
}

/** Properties of a drawing's own, or references to styles of the theme. */
export interface LookSource {
  readonly properties?: XmlElement;
  readonly style?: XmlElement;
  readonly context: DrawingContext;
}

/** The strongest first. */
export function readLook(looks: readonly LookSource[], groupFill?: Fill): ShapeLook {
  const lines = looks.flatMap((source) => lineOf(source) ?? []);
  const fill = firstStated(looks, (source) => fillOf(source, groupFill)) ?? null;
  const effects = firstStated(looks, effectsOf);
  // What is laid over a translucent picture covers all that is behind it.
  const isCovered = effects?.fillOverlay && fill?.fillType === "image";
  return {
    fill: isCovered ? { ...fill, alpha: undefined } : fill,
    stroke: readLine(lines, groupFill) ?? null,
    ...effects,
    scene3d: firstStated(looks, (source) => {
      const scene = effectHost(source);
      const element = child(scene?.element, "a:scene3d");
      return element && readScene(element);
    }),
    sp3d: firstStated(looks, (source) => {
      const solid = effectHost(source);
      const element = child(solid?.element, "a:sp3d");
      return element && solid && readSolid(element, solid.context);
    }),
  };
}

function fillOf({ properties, style, context }: LookSource, groupFill?: Fill): Fill | undefined {
  if (fillElement(properties)) return readFill(properties, context, groupFill);
  return readThemeFill(child(style, "a:fillRef"), context);
}

function lineOf({ properties, style, context }: LookSource): Sourced | undefined {
  const element = child(properties, "a:ln");
  if (element) return { element, context };
  const reference = child(style, "a:lnRef");
  return reference && themeLine(reference, context);
}

/** What holds effects and depth: the drawing's own properties, or a style of the theme. */
function effectHost({ properties, style, context }: LookSource): Sourced | undefined {
  if (properties) return { element: properties, context };
  const reference = child(style, "a:effectRef");
  return reference && themeEffects(reference, context);
}

function effectsOf(source: LookSource): ShapeEffects | undefined {
  const host = effectHost(source);
  const list = child(host?.element, "a:effectLst");
  if (!list || !host) return undefined;
  const overlay = child(list, "a:fillOverlay");
  const blur = child(list, "a:blur");
  return {
    ...readEffects(list, host.context),
    ...(overlay && { fillOverlay: readFillOverlay(overlay, host.context) }),
    ...(blur && { blur: readBlur(blur) }),
  };
}
