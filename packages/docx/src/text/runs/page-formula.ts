// Sums and choices that hang on page numbers, as headers and footers have them: "= {page} - 1",
// 'IF {page} = {numPages} "" "more on page {= {page} + 1}"'.

/** Nobody writes a longer one by hand. */
const LONGEST = 1000;
const quoted = '"[^"]*"|“[^”]*”';
/**
 * A bare word ends at a comparison sign, so "14<20" splits without spaces. An outcome may contain
 * such signs, and may be absent.
 */
const word = `(${quoted}|[^\\s"“<>=]+)`;
const outcome = `(${quoted}|[^\\s"“]+)?`;
const choice = new RegExp(
  `^if\\s*${word}\\s*(<>|<=|>=|=|<|>)\\s*${word}\\s*${outcome}\\s*${outcome}`,
  "i",
);
/**
 * Matches only braces without others inside, so nested parts are settled from the inside out.
 */
const innermost = /\{([^{}]*)\}/;

/** Undefined for what isn't understood; numbers are still to be written as the field wants. */
export function pageFormulaValue(
  formula: string,
  numberOf: (name: string) => number | undefined,
): string | number | undefined {
  if (formula.length > LONGEST) return undefined;
  let settled = formula;
  // Each pass replaces one pair of braces with text that has none, so the loop ends. "{= {page} +
  // 1}" becomes "{= 14 + 1}" and then 15.
  for (let part = innermost.exec(settled); part; part = innermost.exec(settled)) {
    const [whole, inner = ""] = part;
    const value = numberOf(inner) ?? resultOf(inner);
    // One part that isn't understood gives up the whole formula, even if it stands in the outcome
    // that isn't chosen.
    if (value === undefined) return undefined;
    // A function as replacement keeps a "$" in the value from being read as a pattern.
    settled = settled.replace(whole, () => String(value));
  }
  return resultOf(settled);
}

function resultOf(formula: string): string | number | undefined {
  if (formula.startsWith("=")) return calculate(formula.slice(1).replace(/\\[*#][\s\S]*/, ""));
  const [found, left = "", operator = "", right = "", yes, no] = choice.exec(formula) ?? [];
  if (found === undefined) return undefined;
  // A missing outcome gives "", which differs from undefined: the field then shows nothing instead
  // of its stored text.
  return textOf(isTrue(textOf(left), operator, textOf(right)) ? yes : no);
}

/** Switches stand behind the texts. */
function textOf(written = ""): string {
  if (written.startsWith("\\")) return "";
  return /^["“]/.test(written) ? written.slice(1, -1) : written;
}

function isTrue(left: string, operator: string, right: string): boolean {
  // Number("") is 0, so blank sides must be compared as text.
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

/**
 * Splits the expression into signs and reads them with sum, product and factor, which share the
 * position "at" and so give * and / precedence. Bad input turns into NaN. Leftover signs or a
 * division by zero also give undefined; 10/3 gives 3.33.
 */
function calculate(expression: string): number | undefined {
  const signs = expression.toLowerCase().match(/[\d.]+|[a-z]+|\S/g) ?? [];
  let at = 0;
  const value = sum();
  const isWhole = at === signs.length && Number.isFinite(value);
  return isWhole ? Math.round(value * 100) / 100 : undefined;

  function sum(): number {
    let total = product();
    // takes has already moved on, so the sign it took is at - 1.
    while (takes("+-")) total += signs[at - 1] === "+" ? product() : -product();
    return total;
  }

  function product(): number {
    let total = factor();
    while (takes("*/")) total = signs[at - 1] === "*" ? total * factor() : total / factor();
    return total;
  }

  function factor(): number {
    if (takes("-")) return -factor();
    if (takes("(")) return closed(sum());
    // Even pages and odd ones are told apart by it.
    if (signs[at] === "mod" && signs[at + 1] === "(") {
      at += 2;
      const dividend = sum();
      return takes(",;") ? closed(dividend % sum()) : Number.NaN;
    }
    // Unknown words such as "max" become NaN here, as does a missing operand.
    return Number(signs[at++] ?? Number.NaN);
  }

  function closed(inner: number): number {
    return takes(")") ? inner : Number.NaN;
  }

  function takes(wanted: string): boolean {
    const sign = signs[at];
    const isTaken = sign !== undefined && wanted.includes(sign);
    if (isTaken) at += 1;
    return isTaken;
  }
}
