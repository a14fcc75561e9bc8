// The plugins of a message body. Formulas need a large module and its fonts, so both load
// with the first text that holds one; from then on all bodies share the set that knows them.

import { innerFormula } from "@orvane/protocol/prose/formulas";
import { cjk } from "@streamdown/cjk";
import type { Element, Root } from "hast";
import { useEffect, useSyncExternalStore } from "react";
import type { PluginConfig } from "streamdown";
import { Diagram } from "./diagram.tsx";
import { diagramRenderer } from "./diagrams.ts";
import { codeHighlighter } from "./highlighter.ts";
import { formulaTag } from "./part-elements.ts";

export const markdownPlugins: PluginConfig = {
  code: codeHighlighter,
  mermaid: diagramRenderer,
  renderers: [{ language: "mermaid", component: Diagram }],
  cjk,
};

let current = markdownPlugins;
let hasBegunLoading = false;
const bodies = new Set<() => void>();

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

type Typeset = (formula: string, isDisplay: boolean) => string;

async function loadMath(): Promise<void> {
  const [{ default: katex }] = await Promise.all([
    import("katex"),
    import("katex/dist/katex.min.css"),
    // Chemists write "\ce{H2O}".
    import("katex/contrib/mhchem"),
  ]);
  const typeset: Typeset = (formula, displayMode) => {
    const options = { displayMode, strict: "ignore" } as const;
    try {
      // It may define orders of these names itself.
      return katex.renderToString(formula, options);
    } catch {
      // A star lets the lines grow with what is between them, as ours do.
      const plain = formula.replace(/(\\(?:abs|norm))\*/g, "$1");
      return katex.renderToString(plain, { ...options, macros: { ...otherOrders } });
    }
  };
  current = {
    ...markdownPlugins,
    math: {
      name: "katex",
      type: "math",
      remarkPlugin: () => undefined,
      rehypePlugin: () => (tree: Root) => drawFormulas(tree, typeset),
    },
  };
  for (const notify of bodies) notify();
}

const MOST_KNOWN = 500;
const known = new Map<string, string | undefined>();

/** Nothing for one that can't be read. */
function pictureOf(written: string, isDisplay: boolean, typeset: Typeset): string | undefined {
  const key = `${isDisplay}${written}`;
  if (known.has(key)) return known.get(key);
  let picture: string | undefined;
  try {
    picture = typeset(innerFormula(written), isDisplay);
  } catch {
    // It stays as it was written.
  }
  if (known.size >= MOST_KNOWN) known.clear();
  known.set(key, picture);
  return picture;
}

function drawFormulas(parent: Root | Element, typeset: Typeset): void {
  for (const child of parent.children) {
    if (child.type !== "element") continue;
    if (child.tagName !== formulaTag) {
      drawFormulas(child, typeset);
      continue;
    }
    const [text] = child.children;
    const written = text?.type === "text" ? text.value : "";
    const dataPicture = pictureOf(written, child.properties.dataKind === "display", typeset);
    if (dataPicture !== undefined) child.properties = { dataPicture, dataSource: written };
  }
}

function subscribe(notify: () => void): () => void {
  bodies.add(notify);
  return () => bodies.delete(notify);
}

/** A formula that has only begun counts as well. Between single dollars stand prices, too. */
const mayHoldFormula = /\$\$|\\(?:[([]|begin\{)|[`~]{3} *math/;

export function useMarkdownPlugins(text: string, hasFormula = false): PluginConfig {
  const wanted = hasFormula || mayHoldFormula.test(text);
  useEffect(() => {
    if (!wanted || hasBegunLoading) return;
    hasBegunLoading = true;
    loadMath().catch((error: unknown) => console.warn("[Prose] formulas stay as source:", error));
  }, [wanted]);
  return useSyncExternalStore(subscribe, () => current);
}
