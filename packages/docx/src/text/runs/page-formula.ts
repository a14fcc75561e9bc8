// Sums and choices that hang on page numbers, as headers and footers have them: "= {page} - 1",
// 'IF {page} = {numPages} "" "more overleaf"'.

/** Nobody writes a longer one by hand. */
const LONGEST = 1000;
const word = '("[^"]*"|[^\\s"<>=]+)';
const choice = new RegExp(
  `^if\\s*${word}\\s*(<>|<=|>=|=|<|>)\\s*${word}\\s*("[^"]*"|[^\\s"]+)?\\s*("[^"]*"|[^\\s"]+)?`,
  "i",
);

/** Undefined for what isn't understood; numbers are still to be written as the field wants. */
export function pageFormulaValue(
  formula: string,
  numberOf: (name: string) => number | undefined,
): string | number | undefined {
  if (formula.length > LONGEST) return undefined;
  const settled = formula.replace(/\{(\w+)\}/g, (_, name) => String(numberOf(name) ?? "?"));
  if (settled.startsWith("=")) return calculate(settled.slice(1).replace(/\\[*#][\s\S]*/, ""));
  const [found, left = "", operator = "", right = "", yes, no] = choice.exec(settled) ?? [];
  if (found === undefined) return undefined;
  return textOf(isTrue(textOf(left), operator, textOf(right)) ? yes : no);
}

/** Switches stand behind the texts. */
function textOf(written = ""): string {
  return written.startsWith("\\") ? "" : written.replaceAll('"', "");
}

function isTrue(left: string, operator: string, right: string): boolean {
  const areNumbers = left.trim() !== "" && right.trim() !== "";
  const difference = areNumbers ? Number(left) - Number(right) : Number.NaN;
  const order = Number.isNaN(difference) ? left.localeCompare(right) : difference;
  if (operator === "<>") return order !== 0;
  return (
    (operator.includes("=") && order === 0) ||
    (operator.includes("<") && order < 0) ||
    (operator.includes(">") && order > 0)
  );
}

function calculate(expression: string): number | undefined {
  let rest = expression.replace(/\s+/g, "");
  for (let inner = /\(([^()]*)\)/.exec(rest); inner; inner = /\(([^()]*)\)/.exec(rest))
    rest = rest.replace(inner[0], String(sumOf(inner[1] ?? "")));
  const value = sumOf(rest);
  return Number.isFinite(value) ? Math.round(value * 100) / 100 : undefined;
}

function sumOf(expression: string): number {
  const terms = expression.match(/[+-]?[^+-]+/g) ?? [];
  if (terms.join("") !== expression || terms.length === 0) return Number.NaN;
  return terms.reduce((sum, term) => sum + productOf(term), 0);
}

function productOf(term: string): number {
  const [first = "", ...factors] = term.match(/[*/]?[^*/]+/g) ?? [];
  return factors.reduce((product, factor) => {
    const value = Number(factor.slice(1));
    return factor.startsWith("/") ? product / value : product * value;
  }, Number(first));
}
