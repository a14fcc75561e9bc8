// Equations are typeset before a slide is painted, once for each tree of nodes. Layout
// then takes them for objects of known size, and painting draws them in the colour of their
// text.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { MathRenderer } from "@orvane/core/equations/math-renderer";
import { buildMathML } from "@orvane/core/equations/mathml";
import { splitEquation } from "@orvane/core/equations/split-equation";
import { isImageLimitOrEffectError } from "@orvane/core/errors/coded-errors";
import { getOrMake } from "@orvane/core/get-or-make";
import { drawMathSvg, type EquationSvg } from "@orvane/core/image/equation-svg";
import { paintUnavailableImage } from "@orvane/core/image/unavailable-picture";
import type { MathNode } from "@orvane/core/models/equation";
import type { Slide, SlideMath, TextBody } from "@orvane/core/models/slide";
import { elementTextBodies } from "./element-text-bodies.ts";
import type { TextStyle } from "./text-style.ts";

export interface EquationBox {
  readonly nodes: readonly MathNode[];
  readonly width: number;
  readonly ascent: number;
  readonly descent: number;
  /** Only of one that has its line to itself. */
  readonly alignment?: "l" | "ctr" | "r" | undefined;
  readonly isUnavailable: boolean;
  readonly fallbackText?: string | undefined;
  /** Stands in the place of an equation without such a text. */
  readonly unavailableText: string;
}

const laidOut = new WeakMap<readonly MathNode[], EquationSvg>();

const parts = new WeakMap<readonly MathNode[], readonly (readonly MathNode[])[]>();

/** A long equation goes on in the next line. */
function partsOf(nodes: readonly MathNode[]): readonly (readonly MathNode[])[] {
  return getOrMake(parts, nodes, () => splitEquation(nodes));
}

export interface EquationPart extends EquationSvg {
  readonly nodes: readonly MathNode[];
}

/** Nothing for equations that could not be typeset, and for those that nobody tried. */
export function laidOutEquation(nodes: readonly MathNode[]): readonly EquationPart[] | undefined {
  const drawn = partsOf(nodes).flatMap((part) => {
    const drawing = laidOut.get(part);
    return drawing ? { ...drawing, nodes: part } : [];
  });
  return drawn.length === partsOf(nodes).length ? drawn : undefined;
}

/** Equations that fail are tried again with the next slide that has them. */
export async function prepareSlideEquations(slide: Slide, math: MathRenderer): Promise<void> {
  const equations = slide.elements
    .flatMap(elementTextBodies)
    .flatMap(equationsOf)
    .filter(({ nodes }) => !laidOutEquation(nodes));
  if (equations.length === 0) return;
  try {
    await math.loadMathJax();
  } catch (error) {
    if (isImageLimitOrEffectError(error)) throw error;
    return;
  }
  for (const { nodes, display } of equations) {
    try {
      for (const part of partsOf(nodes)) {
        laidOut.set(part, await math.mathMLToSvg(buildMathML(part, display)));
      }
    } catch (error) {
      if (isImageLimitOrEffectError(error)) throw error;
    }
  }
}

export function equationsOf({ paragraphs }: TextBody): SlideMath[] {
  return paragraphs.flatMap(({ runs }) => runs.filter((run) => run.type === "math"));
}

export function drawEquation(
  context: Context2d,
  { nodes, width, ascent, descent, isUnavailable, fallbackText, unavailableText }: EquationBox,
  { color, font }: TextStyle,
  x: number,
  top: number,
): void {
  const height = ascent + descent;
  if (!(width > 0 && height > 0)) return;
  const equation = isUnavailable ? undefined : laidOut.get(nodes);
  if (equation) {
    context.save();
    context.translate(x, top);
    context.fillStyle = color;
    drawMathSvg(context, equation, width, height);
    context.restore();
  } else if (fallbackText) {
    context.font = font;
    context.fillStyle = color;
    context.textBaseline = "top";
    context.fillText(fallbackText, x, top);
    context.textBaseline = "alphabetic";
  } else {
    paintUnavailableImage(context, { text: unavailableText }, { x, y: top, w: width, h: height });
  }
}
