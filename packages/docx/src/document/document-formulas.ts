// The formulas of a document, typeset before its lines are broken: their sizes decide how
// much text stands beside them. One that cannot be typeset is set as text.

import type { MathRenderer } from "@orvane/core/equations/math-renderer";
import { buildMathML } from "@orvane/core/equations/mathml";
import type { EquationSvg } from "@orvane/core/image/equation-svg";
import type { PaintResources } from "../layout/paint-resources.ts";
import type { MathMetrics } from "../text/shaping/layout-services.ts";

/** The drawings of formulas, by resource key. */
export type Formulas = ReadonlyMap<string, EquationSvg>;

export async function typesetFormulas(
  resources: PaintResources,
  math: MathRenderer | undefined,
): Promise<Formulas> {
  const formulas = new Map<string, EquationSvg>();
  if (!math) return formulas;
  /** Many documents write the same few again and again. */
  const typeset = new Map<string, EquationSvg>();
  for (const [key, resource] of resources) {
    if (resource.kind !== "math") continue;
    const { nodes, display } = resource.formula;
    try {
      const mathML = buildMathML(nodes, display);
      const formula = typeset.get(mathML) ?? (await math.mathMLToSvg(mathML));
      typeset.set(mathML, formula);
      formulas.set(key, formula);
    } catch (error) {
      console.warn("[ooxml] a formula cannot be typeset:", error);
    }
  }
  return formulas;
}

export function metricsOfFormulas(formulas: Formulas): ReadonlyMap<string, MathMetrics> {
  return new Map(
    Array.from(formulas, ([key, { widthEm, ascentEm, descentEm }]) => [
      key,
      { widthEm, ascentEm, descentEm },
    ]),
  );
}
