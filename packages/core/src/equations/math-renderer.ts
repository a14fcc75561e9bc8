// The `math` option of the viewers: typesets MathML. The typesetter and its font
// are large, and fetched when a document has an equation.

import type { EquationSvg } from "../image/equation-svg.ts";
import { createLazyLoader } from "../lazy-module.ts";

export interface MathRenderer {
  loadMathJax(): Promise<unknown>;
  mathMLToSvg(mathML: string): Promise<EquationSvg>;
}

const typesetter = createLazyLoader(() => import("./mathjax.ts"));

export const mathRenderer: MathRenderer = {
  loadMathJax: typesetter.load,
  async mathMLToSvg(mathML) {
    const { typeset } = await typesetter.load();
    return typeset(mathML);
  },
};
