// The plugins of a message body. Formulas need a large module and its fonts, so
// both load with the first text that holds one; from then on all bodies share
// the set that knows them. A single "$" never opens a formula: prices do.

import { cjk } from "@streamdown/cjk";
import { useEffect, useSyncExternalStore } from "react";
import type { PluginConfig } from "streamdown";
import { diagramRenderer } from "./diagrams.ts";
import { codeHighlighter } from "./highlighter.ts";

export const markdownPlugins: PluginConfig = {
  code: codeHighlighter,
  mermaid: diagramRenderer,
  cjk,
};

let current = markdownPlugins;
let hasBegunLoading = false;
const bodies = new Set<() => void>();

async function loadMath(): Promise<void> {
  const [{ createMathPlugin }] = await Promise.all([
    import("@streamdown/math"),
    import("katex/dist/katex.min.css"),
  ]);
  current = { ...markdownPlugins, math: createMathPlugin({ singleDollarTextMath: false }) };
  for (const notify of bodies) notify();
}

function subscribe(notify: () => void): () => void {
  bodies.add(notify);
  return () => bodies.delete(notify);
}

export function needsMath(text: string): boolean {
  return text.includes("$$") || text.includes("\\(") || text.includes("\\[");
}

export function useMarkdownPlugins(text: string): PluginConfig {
  const wanted = needsMath(text);
  useEffect(() => {
    if (!wanted || hasBegunLoading) return;
    hasBegunLoading = true;
    loadMath().catch((error: unknown) => console.warn("[Prose] formulas stay as source:", error));
  }, [wanted]);
  return useSyncExternalStore(subscribe, () => current);
}
