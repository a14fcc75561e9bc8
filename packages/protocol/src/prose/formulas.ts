// Formulas stand between "\(" and "\)", "\[" and "\]", "$$" and "$$", and, as many agents
// write them, between single dollars. Prices, variables and brackets with an escape look
// the same, so what stands between the marks decides.

export interface FormulaFound {
  /** The formula ends here, behind its closing mark. It has no end while that is yet to come. */
  readonly end: number | undefined;
  /** It has its lines to itself. */
  readonly isDisplay: boolean;
}

const closingMarks: Readonly<Record<string, string>> = {
  "\\(": "\\)",
  "\\[": "\\]",
  $$: "$$",
  $: "$",
};

const marksAround = /^(?:\$\$?|\\[([])([\s\S]*?)(?:\$\$?|\\[)\]])$/;

/** Without its marks, and those of a quote that it stands in. */
export const innerFormula = (written: string): string =>
  (marksAround.exec(written)?.[1] ?? written).replace(/\n[ \t]*(?:>[ \t]?)+/g, "\n");

/** A longer one, on its own lines or among words, isn't one. */
const longest = { display: 4000, inline: 500 };

const blankLine = /\n[ \t>]*\n/;
const operators = /[\\^=+<>|{}]|_\S/;
const longWord = /(?<![\\a-z])[a-z]{3,}/i;
/** "2x + 1", and not "5k", "5m" or "5 = A". */
const termFirst = /^\d+[ac-jln-z](?![a-z\d]).*[=+*/-]/;
/** A word before the first mark of a formula, as in "$PATH | grep '^a'", is none of a term. */
const begunTerm =
  /^(?![^\\^{]*[a-z]{3})[^\s$][^\n$]*(?:[\\^]|_\{)|^\\|^[a-z]\w?'*(?:\([^()$\n]{0,20}\))? ?[=+*/<>-]/i;
/** "the $n$th" */
const nextOfName = /^(?!(?:st|nd|rd|th|[snrt]$)\b)[\w$]/;
const lowerWord = /(?<![\\a-z])[a-z]{4,}/;

function isAlone(text: string, start: number, end: number): boolean {
  const before = text.slice(text.lastIndexOf("\n", start - 1) + 1, start);
  const lineEnd = text.indexOf("\n", end);
  const behind = text.slice(end, lineEnd < 0 ? text.length : lineEnd);
  return /^[ \t>]*(?:(?:[-*+]|\d{1,9}[.)])[ \t]+)*$/.test(before) && behind.trim() === "";
}

/** What a single dollar opens may as well be a price, a variable or a template's gap. */
function isFormula(mark: string, inner: string): boolean {
  if (!/[a-z\d]/i.test(inner)) return /[\\∑∫√∞π]/.test(inner);
  // "$$ or $$" is money.
  if (mark === "$$" && /^ .* $/.test(inner)) return operators.test(inner);
  if (mark !== "$") return operators.test(inner) || !lowerWord.test(inner);
  if (/^\s|\s$|\n/.test(inner)) return false;
  if (/[\\^]|_\{/.test(inner)) return true;
  return !longWord.test(inner) && (/^\d/.test(inner) ? termFirst : /[a-z]/i).test(inner);
}

function closingAt(text: string, mark: string, from: number): number {
  const closing = closingMarks[mark] ?? mark;
  let at = text.indexOf(closing, from);
  const isOther = () => /[\\$]/.test(text.charAt(at - 1)) || text[at + closing.length] === "$";
  while (at >= 0 && isOther()) at = text.indexOf(closing, at + 1);
  return at;
}

/** Some agents write these without marks around them. */
const equations = ["equation*", "align*", "gather*", "equation", "align", "gather"];

function equationAt(text: string, start: number): FormulaFound | undefined {
  const room = text.slice(start, start + longest.display);
  const name = equations.find((one) => room.startsWith(`\\begin{${one}}`));
  const isBegun = equations.some((one) => `\\begin{${one}}`.startsWith(room));
  const closing = `\\end{${name}}`;
  const at = room.indexOf(closing);
  if (name && at > 0) return { end: start + at + closing.length, isDisplay: true };
  return isBegun || (name && room.length < longest.display && !blankLine.test(room))
    ? { end: undefined, isDisplay: true }
    : undefined;
}

/** Looks at a text that has one of the marks at this place. */
export function formulaAt(text: string, start: number, mark: string): FormulaFound | undefined {
  if (mark === "\\b") return equationAt(text, start);
  const from = start + mark.length;
  // "list\[0\]" was written by somebody who escapes every bracket.
  if (mark === "\\[" && /\w/.test(text.charAt(start - 1))) return undefined;
  const hasLines = mark !== "$" && mark !== "\\(" && isAlone(text, start, from);
  const most = hasLines ? longest.display : longest.inline;
  const room = text.slice(from, from + most);
  const closing = closingAt(room, mark, 0);
  const inner = closing < 0 ? room : room.slice(0, closing);
  if (!hasLines && blankLine.test(inner)) return undefined;
  // "5$/h or 6$/h" are prices, and "90$^\circ$C" is none.
  const isSure = /^[\\^]|\^[\d{]/.test(inner);
  if (mark === "$" && !isSure && /\d/.test(text.charAt(start - 1))) return undefined;
  if (closing < 0) {
    const isBegun =
      mark === "$"
        ? begunTerm.test(inner)
        : hasLines || operators.test(inner) || !lowerWord.test(inner);
    return isBegun && room.length < most ? { end: undefined, isDisplay: hasLines } : undefined;
  }
  const end = from + closing + mark.length;
  // "US$5 and A$6" holds no formula, and neither does "$HOME/$USER".
  const isName = mark === "$" && (isSure ? /^\$/ : nextOfName).test(text.slice(end, end + 3));
  if (isName || !isFormula(mark, inner)) return undefined;
  return { end, isDisplay: mark !== "\\(" && mark !== "$" && isAlone(text, start, end) };
}
