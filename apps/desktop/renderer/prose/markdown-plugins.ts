// The plugins of a message body. Formulas need a large module and its fonts, so both load
// with the first text that holds one; from then on all bodies share the set that knows them.

import { innerFormula } from "@orvane/protocol/prose/formulas";
import { remembered } from "@orvane/protocol/remembered";
import { Signal } from "@orvane/protocol/signal";
import { cjk } from "@streamdown/cjk";
import type { Element, Root } from "hast";
import { useEffect, useSyncExternalStore } from "react";
import type { PluginConfig } from "streamdown";
import { Diagram } from "./diagram.tsx";
import { diagramRenderer } from "./diagrams.ts";
import { codeHighlighter } from "./highlighter.ts";
import { limited } from "./limited-formula.ts";
import { formulaTag } from "./part-elements.ts";

export const markdownPlugins: PluginConfig = {
  code: codeHighlighter,
  mermaid: diagramRenderer,
  renderers: [{ language: "mermaid", component: Diagram }],
  cjk,
};

let current = markdownPlugins;
let hasBegunLoading = false;
const news = new Signal();

/** Orders of other typesetters that agents use as well. One of them would leave all as written. */
const otherOrders: Readonly<Record<string, string>> = {
  "\\label": "\\@firstoftwo{}{#1}",
  "\\require": "\\@firstoftwo{}{#1}",
  "\\eqref": "(\\text{#1})",
  "\\mbox": "\\text{#1}",
  "\\ensuremath": "#1",
  "\\mathbbm": "\\mathbb{#1}",
  "\\mathds": "\\mathbb{#1}",
  "\\abs": "\\left\\lvert #1\\right\\rvert",
  "\\norm": "\\left\\lVert #1\\right\\rVert",
  "\\textdegree": "\\degree",
  "\\euro": "\\text{€}",
};

/** A formula may ask for any height, and then nobody scrolls past its message. */
const MOST_EMS = 50;

type Typeset = (formula: string, isDisplay: boolean) => string;

async function loadMath(): Promise<void> {
  const [{ default: katex }] = await Promise.all([
    import("katex"),
    import("katex/dist/katex.min.css"),
    // Chemists write "\ce{H2O}".
    import("katex/contrib/mhchem"),
  ]);
  const render = limited(katex.renderToString);
  const typeset: Typeset = (formula, displayMode) => {
    const options = { displayMode, strict: "ignore", maxSize: MOST_EMS } as const;
    try {
      // It may define orders of these names itself.
      return render(formula, options);
    } catch (error) {
      if (error instanceof RangeError) throw error;
      // A star lets the lines grow with what is between them, as ours do.
      const plain = formula.replace(/(\\(?:abs|norm))\*/g, "$1");
      return render(plain, { ...options, macros: { ...otherOrders } });
    }
  };
  const pictureOf = picturesBy(typeset);
  current = {
    ...markdownPlugins,
    math: {
      name: "katex",
      type: "math",
      remarkPlugin: () => undefined,
      rehypePlugin: () => (tree: Root) => {
        drawFormulas(tree, pictureOf);
      },
    },
  };
  news.fire();
}

const TOO_MUCH = "";

/** Nothing for one that can't be read. It stays as it was written. */
const picturesBy = (typeset: Typeset) =>
  remembered((written: string, kind: string) => {
    try {
      // The typesetter would take all behind a bare "%" for a remark, and leave it out.
      const formula = innerFormula(written).replace(/\\[\s\S]|%/g, (sign) =>
        sign === "%" ? "\\%" : sign,
      );
      return typeset(formula, kind === "display");
    } catch (error) {
      return error instanceof RangeError ? TOO_MUCH : undefined;
    }
  }, 500);

/** So much markup a page takes in at once. A table of a few hundred formulas has less. */
const MOST_MARKUP = 500_000;
/** To find out that a formula is too much takes as long as to draw a large one. */
const COST_OF_TOO_MUCH = MOST_MARKUP / 20;

/** What is too much stays as it was written, and so does all that follows. Gives what is left. */
function drawFormulas(
  parent: Root | Element,
  pictureOf: ReturnType<typeof picturesBy>,
  room = MOST_MARKUP,
): number {
  let left = room;
  for (const child of parent.children) {
    if (child.type !== "element" || left < 0) continue;
    if (child.tagName !== formulaTag) {
      left = drawFormulas(child, pictureOf, left);
      continue;
    }
    const [text] = child.children;
    const written = text?.type === "text" ? text.value : "";
    const dataPicture = pictureOf(written, String(child.properties.dataKind));
    left -= dataPicture === TOO_MUCH ? COST_OF_TOO_MUCH : (dataPicture?.length ?? 0);
    if (dataPicture && left >= 0) child.properties = { dataPicture, dataSource: written };
  }
  return left;
}

export function useMarkdownPlugins(hasFormula: boolean): PluginConfig {
  useEffect(() => {
    if (!hasFormula || hasBegunLoading) return;
    hasBegunLoading = true;
    loadMath().catch((error: unknown) => console.warn("[Prose] formulas stay as source:", error));
  }, [hasFormula]);
  return useSyncExternalStore(news.on, () => current);
}
