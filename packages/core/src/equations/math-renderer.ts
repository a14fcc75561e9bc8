// The `math` option of the viewers: typesets MathML. The typesetter and its font
// are large, and fetched when a document has an equation.

import type { EquationSvg } from "../image/equation-svg.ts";
import { createLazyLoader } from "../lazy-module.ts";
import { nextTask } from "../next-task.ts";

export interface MathRenderer {
  loadMathJax(): Promise<unknown>;
  mathMLToSvg(mathML: string): Promise<EquationSvg>;
}

/** An equation takes some milliseconds, and a document may have hundreds. */
const SLICE_MS = 12;
let sliceEnd = 0;

/**
 * A table costs the square of its cells. One with thousands would hold up its document for
 * minutes, and is shown as text like any equation that fails.
 */
const LONGEST_MATHML = 400_000;

const typesetter = createLazyLoader(() => import("./mathjax.ts"));

export const mathRenderer: MathRenderer = {
  loadMathJax: typesetter.load,
  async mathMLToSvg(mathML) {
    if (mathML.length > LONGEST_MATHML) throw new Error("The equation is too long to typeset");
    const { typeset } = await typesetter.load();
    if (performance.now() > sliceEnd) {
      await nextTask();
      sliceEnd = performance.now() + SLICE_MS;
    }
    return typeset(mathML);
  },
};
