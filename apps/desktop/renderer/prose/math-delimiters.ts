// Agents write formulas between "\(" and "\)" or "\[" and "\]" as well as between
// "$$". The parser knows only the last, so the others are written as it: two
// characters for two, because mentions find their place by counting characters.

const codeOrFormula =
  /```[\s\S]*?(?:```|$)|~~~[\s\S]*?(?:~~~|$)|`[^`\n]+`|\\\\|\\\(([\s\S]+?)\\\)|\\\[([\s\S]+?)\\\]/g;

export function withDollarMath(markdown: string): string {
  if (!markdown.includes("\\(") && !markdown.includes("\\[")) return markdown;
  return markdown.replace(codeOrFormula, (found, inline?: string, display?: string) => {
    const formula = inline ?? display;
    return formula === undefined ? found : ["$$", formula, "$$"].join("");
  });
}
