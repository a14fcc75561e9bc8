// The typesetter itself. It works on text alone, without a page. Glyphs are outlines
// in thousandths of an em; rare ones come in pieces, fetched when an equation has
// one. Scripts without a piece are left to the fonts of the page.

import { MathJaxNewcmFont } from "@mathjax/mathjax-newcm-font/js/svg.js";
import { liteAdaptor } from "@mathjax/src/js/adaptors/liteAdaptor.js";
import { RegisterHTMLHandler } from "@mathjax/src/js/handlers/html.js";
import { MathML } from "@mathjax/src/js/input/mathml.js";
import { mathjax } from "@mathjax/src/js/mathjax.js";
import { SVG } from "@mathjax/src/js/output/svg.js";
import { type EquationSvg, readViewBox } from "../image/equation-svg.ts";

/**
 * Keys are the file names of the pieces without their ending. The table decides both which pieces
 * the font knows of and which can be fetched, and an import runs only when its function is called.
 */
const glyphPieces: Readonly<Record<string, () => Promise<unknown>>> = {
  accents: () => import("@mathjax/mathjax-newcm-font/js/svg/dynamic/accents.js"),
  "accents-b-i": () => import("@mathjax/mathjax-newcm-font/js/svg/dynamic/accents-b-i.js"),
  arrows: () => import("@mathjax/mathjax-newcm-font/js/svg/dynamic/arrows.js"),
  cyrillic: () => import("@mathjax/mathjax-newcm-font/js/svg/dynamic/cyrillic.js"),
  "double-struck": () => import("@mathjax/mathjax-newcm-font/js/svg/dynamic/double-struck.js"),
  fraktur: () => import("@mathjax/mathjax-newcm-font/js/svg/dynamic/fraktur.js"),
  greek: () => import("@mathjax/mathjax-newcm-font/js/svg/dynamic/greek.js"),
  latin: () => import("@mathjax/mathjax-newcm-font/js/svg/dynamic/latin.js"),
  "latin-b": () => import("@mathjax/mathjax-newcm-font/js/svg/dynamic/latin-b.js"),
  "latin-bi": () => import("@mathjax/mathjax-newcm-font/js/svg/dynamic/latin-bi.js"),
  "latin-i": () => import("@mathjax/mathjax-newcm-font/js/svg/dynamic/latin-i.js"),
  marrows: () => import("@mathjax/mathjax-newcm-font/js/svg/dynamic/marrows.js"),
  math: () => import("@mathjax/mathjax-newcm-font/js/svg/dynamic/math.js"),
  monospace: () => import("@mathjax/mathjax-newcm-font/js/svg/dynamic/monospace.js"),
  mshapes: () => import("@mathjax/mathjax-newcm-font/js/svg/dynamic/mshapes.js"),
  "sans-serif": () => import("@mathjax/mathjax-newcm-font/js/svg/dynamic/sans-serif.js"),
  script: () => import("@mathjax/mathjax-newcm-font/js/svg/dynamic/script.js"),
  shapes: () => import("@mathjax/mathjax-newcm-font/js/svg/dynamic/shapes.js"),
  symbols: () => import("@mathjax/mathjax-newcm-font/js/svg/dynamic/symbols.js"),
  "symbols-b-i": () => import("@mathjax/mathjax-newcm-font/js/svg/dynamic/symbols-b-i.js"),
  variants: () => import("@mathjax/mathjax-newcm-font/js/svg/dynamic/variants.js"),
};

class EquationFont extends MathJaxNewcmFont {
  /**
   * Pieces outside the table are taken from the font's own list, so that it doesn't ask for a file
   * that would be refused below.
   */
  protected static override dynamicFiles = Object.fromEntries(
    Object.entries(MathJaxNewcmFont.dynamicFiles).filter(([name]) => name in glyphPieces),
  );
}

// The typesetter asks for a piece by its path: one that ends in "/latin-b.js" is looked up as
// "latin-b". An unknown name rejects, and so does the equation that needed it.
mathjax.asyncLoad = (file: string) => {
  const name = /([\w-]+)\.js$/.exec(file)?.[1] ?? file;
  return glyphPieces[name]?.() ?? Promise.reject(new Error(`There are no glyphs in ${name}`));
};

const adaptor = liteAdaptor();
// The handler has to be registered before the document is made, since that is when one is looked
// up.
RegisterHTMLHandler(adaptor);
const document = mathjax.document("", {
  InputJax: new MathML(),
  OutputJax: new SVG({
    // Each glyph where it stands; shared ones would need a reader of references.
    fontCache: "none",
    fontData: EquationFont,
    linebreaks: { inline: false },
  }),
});

const UNITS_PER_EM = 1000;

/** Equations that are higher than a line of text don't touch what stands above and below them. */
const LINE_HEIGHT = 1.2 * UNITS_PER_EM;
const GAP = 0.075 * UNITS_PER_EM;

/**
 * Converting by promise matters: a missing piece interrupts the work, which starts again once the
 * piece has arrived. The plain call would throw instead.
 */
export async function typeset(mathML: string): Promise<EquationSvg> {
  const container = await document.convertPromise(mathML);
  const svg = adaptor.innerHTML(container);
  // The baseline is at 0 and y grows downwards, so the top is negative for what stands above it.
  const { left, top, bottom, width } = readViewBox(svg);
  // From -1300 to 700 an equation is 2000 high, more than 1200, and gets 75 on both sides. The box
  // then starts at -1375 and is 2150 high, with an ascent of 1.375 and a descent of 0.775.
  const gap = bottom - top > LINE_HEIGHT ? GAP : 0;
  const viewBox = `viewBox="${left} ${top - gap} ${width} ${bottom - top + 2 * gap}"`;
  // Ascent and descent include the gap just as the box does. If only one of them changed, the
  // drawing would be scaled or leave the baseline.
  return {
    svg: svg.replace(/viewBox="[^"]*"/, viewBox),
    widthEm: width / UNITS_PER_EM,
    ascentEm: (gap - top) / UNITS_PER_EM,
    descentEm: (bottom + gap) / UNITS_PER_EM,
  };
}
