// The formulas of a document. Their sizes decide how much text stands beside them, so they are
// typeset before its lines are broken; of a mere beginning only those that its layout comes to,
// and those of headers and footers, which nearly all pages show. One that cannot be typeset is set
// as text.

import type { MathRenderer } from "@orvane/core/equations/math-renderer";
import { buildMathML } from "@orvane/core/equations/mathml";
import type { EquationSvg } from "@orvane/core/image/equation-svg";
import type { PaintResources } from "../layout/paint-resources.ts";

const edgeKey = /^math:\w+:(?:header|footer):/;

export class Formulas {
  /** By resource key. */
  readonly drawings = new Map<string, EquationSvg>();
  readonly #resources: PaintResources;
  readonly #math: MathRenderer | undefined;
  /** Many documents write the same few again and again. */
  readonly #byMarkup = new Map<string, EquationSvg>();
  /** A layout had to do without them. */
  readonly #missed = new Set<string>();

  constructor(resources: PaintResources, math: MathRenderer | undefined) {
    this.#resources = resources;
    this.#math = math;
  }

  /** For layouts, which ask for its size. */
  get(key: string): EquationSvg | undefined {
    const drawing = this.drawings.get(key);
    if (!drawing) this.#missed.add(key);
    return drawing;
  }

  typesetAll(): Promise<void> {
    return this.#typeset(this.#resources.keys());
  }

  typesetEdges(): Promise<void> {
    return this.#typeset([...this.#resources.keys()].filter((key) => edgeKey.test(key)));
  }

  /** True when there are any that a layout has missed: it begins anew with them. */
  async learn(): Promise<boolean> {
    const { size } = this.drawings;
    const missed = [...this.#missed];
    this.#missed.clear();
    await this.#typeset(missed);
    return this.drawings.size > size;
  }

  async #typeset(keys: Iterable<string>): Promise<void> {
    const math = this.#math;
    if (!math) return;
    for (const key of keys) {
      const resource = this.#resources.get(key);
      if (resource?.kind !== "math" || this.drawings.has(key)) continue;
      const { nodes, display } = resource.formula;
      try {
        const mathML = buildMathML(nodes, display);
        const drawing = this.#byMarkup.get(mathML) ?? (await math.mathMLToSvg(mathML));
        this.#byMarkup.set(mathML, drawing);
        this.drawings.set(key, drawing);
      } catch (error) {
        console.warn("[ooxml] a formula cannot be typeset:", error);
      }
    }
  }
}
