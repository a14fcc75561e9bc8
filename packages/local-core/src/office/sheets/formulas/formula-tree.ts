// A formula as it is written, taken apart: "=SUM(B2:B5)*1.2" is a product of a call and a
// number. Signs before a number count first, then shares, powers, and so on, as in every
// spreadsheet.

export interface CellPlace {
  /** From 1, as rows do. */
  readonly column: number;
  readonly row: number;
}

export type FormulaNode =
  | { readonly kind: "value"; readonly value: number | string | boolean }
  | { readonly kind: "range"; readonly from: CellPlace; readonly to: CellPlace }
  | {
      readonly kind: "call";
      readonly name: string;
      /**
       * Null stands for an argument that was left out between commas, as the second one in
       * "IF(A1,,2)".
       */
      readonly given: readonly (FormulaNode | null)[];
    }
  | {
      readonly kind: "operation";
      readonly sign: string;
      readonly left: FormulaNode;
      readonly right: FormulaNode;
    };

/** The formula can't be understood; its text says why. */
export class FormulaTrouble extends Error {}

/** Some programs call the whole file damaged when it holds such a formula. */
export class BrokenFormula extends FormulaTrouble {}

/**
 * The order of the alternatives matters: ranges come before names, and "<=" before "<". What
 * follows a range is checked, so that "LOG10(" is read as a name and not as the cell LOG10. The
 * groups are named like the kinds of tokens.
 */
const token =
  /\s*(?:(?<text>"(?:[^"]|"")*")|(?<number>\d+\.?\d*(?:[eE][+-]?\d+)?|\.\d+)|(?<range>\$?[A-Za-z]{1,3}\$?\d{1,7}(?::\$?[A-Za-z]{1,3}\$?\d{1,7})?(?![\w.(])|\$?[A-Za-z]{1,3}:\$?[A-Za-z]{1,3}(?![\w.(]))|(?<name>[A-Za-z_][\w.]*)|(?<sign><=|>=|<>|[-+*/^&=<>%(),]))/y;

interface Token {
  /**
   * No text yields "end": it is what the reader sees behind the last token.
   */
  readonly kind: "text" | "number" | "range" | "name" | "sign" | "end";
  readonly text: string;
}

/** The later ones bind more closely. */
const strengths: Readonly<Record<string, number>> = {
  "=": 1,
  "<>": 1,
  "<": 1,
  ">": 1,
  "<=": 1,
  ">=": 1,
  "&": 2,
  "+": 3,
  "-": 3,
  "*": 4,
  "/": 4,
  "^": 5,
};

const LAST_ROW = 1_048_576;

/**
 * Takes the formula without its leading "=". The functions within share one position in the
 * tokens, and each leaves it behind what it has read.
 */
export function readFormula(formula: string): FormulaNode {
  const tokens = tokensOf(formula);
  let at = 0;
  const next = () => tokens[at] ?? { kind: "end", text: "" };
  const take = () => {
    const taken = next();
    at += 1;
    return taken;
  };
  // Comparing the text is enough, as tokens of texts keep their quotes: a written ")" in quotes is
  // never taken for the bracket.
  const expect = (sign: string) => {
    if (take().text !== sign) throw new BrokenFormula(`"${sign}" is missing`);
  };

  // Reads on as long as the signs bind at least as closely as asked. In "1+2*3", the right side of
  // "+" is read with 4 as the least, so it takes "2*3" along.
  const operation = (least: number): FormulaNode => {
    let left = part();
    for (;;) {
      const { kind, text } = next();
      const strength = kind === "sign" ? (strengths[text] ?? 0) : 0;
      if (strength < least || strength === 0) return left;
      at += 1;
      // One more than its own strength makes equal signs group from the left: "2^3^2" is (2^3)^2 =
      // 64.
      left = { kind: "operation", sign: text, left, right: operation(strength + 1) };
    }
  };

  const part = (): FormulaNode => {
    let node = single();
    // A share belongs to the number before it, ahead of any power or product: "5*10%" is 5 * (10 /
    // 100) = 0.5. Several signs divide several times.
    while (next().text === "%" && next().kind === "sign") {
      at += 1;
      node = { kind: "operation", sign: "/", left: node, right: { kind: "value", value: 100 } };
    }
    return node;
  };

  const single = (): FormulaNode => {
    const { kind, text } = take();
    switch (kind) {
      case "text":
        return { kind: "value", value: text.slice(1, -1).replaceAll('""', '"') };
      case "number":
        return { kind: "value", value: Number(text) };
      case "range":
        return rangeOf(text);
      case "name":
        return named(text.toUpperCase());
      case "sign": {
        if (text === "(") {
          const inner = operation(1);
          expect(")");
          return inner;
        }
        if (text !== "-" && text !== "+") break;
        // A minus becomes a subtraction from 0 and takes only the single part behind it, so "-2^2"
        // is (0 - 2)^2 = 4.
        const zero = { kind: "value", value: 0 } as const;
        return { kind: "operation", sign: text, left: zero, right: single() };
      }
    }
    // Only the end has an empty text, as in "1+". Signs that can't begin a part come here, too.
    throw new BrokenFormula(text === "" ? "it ends too early" : `"${text}" is out of place`);
  };

  const named = (name: string): FormulaNode => {
    if (next().text !== "(") {
      if (name === "TRUE" || name === "FALSE") return { kind: "value", value: name === "TRUE" };
      throw new FormulaTrouble(`${name} is no cell and no function`);
    }
    at += 1;
    const given: (FormulaNode | null)[] = [];
    while (next().text !== ")" || next().kind !== "sign") {
      const isLeftOut = next().text === "," && next().kind === "sign";
      given.push(isLeftOut ? null : operation(1));
      if (next().text !== ",") break;
      at += 1;
    }
    expect(")");
    // The name is in capitals by now, so the prefix of later functions is found however it was
    // written.
    return { kind: "call", name: name.replace(/^_XLFN\.(?:_XLWS\.)?/, ""), given };
  };

  const tree = operation(1);
  // What is left over follows a complete formula, as the second cell in "B2 B3".
  if (at < tokens.length) throw new BrokenFormula(`"${next().text}" is out of place`);
  return tree;
}

function tokensOf(formula: string): readonly Token[] {
  const tokens: Token[] = [];
  const text = formula.trimEnd();
  // The pattern is shared and keeps its position, which is at the end after a formula that was
  // read in full.
  token.lastIndex = 0;
  while (token.lastIndex < text.length) {
    // A failed match sets the position back to 0, so the start has to be kept to quote the rest.
    const start = token.lastIndex;
    const groups = token.exec(text)?.groups;
    if (!groups) throw troubleWith(text.slice(start).trim());
    for (const kind of ["text", "number", "range", "name", "sign"] as const) {
      const found = groups[kind];
      if (found !== undefined) tokens.push({ kind, text: found });
    }
  }
  return tokens;
}

function troubleWith(rest: string): FormulaTrouble {
  // Lists, errors and cells that spill over are sound, but too much for us.
  if (/^[{}#@]/.test(rest)) return new FormulaTrouble(`"${rest.slice(0, 12)}" is not known here`);
  return new BrokenFormula(
    /^[!']/.test(rest) ? "there is no other sheet" : `"${rest.slice(0, 12)}" is not known`,
  );
}

/** "B2", "B2:C9" and "B:B". */
function rangeOf(text: string): FormulaNode {
  const [first = "", second = first] = text.replaceAll("$", "").toUpperCase().split(":");
  const [one, other] = [first, second].map((place) => {
    // Whole columns have no digits, which gives row 0. Below, that becomes row 1 or the last row,
    // so "B:B" covers the full column. Corners may come in any order: "C9:B2" reads as B2 to C9.
    const [, letters = "", row] = /^([A-Z]+)(\d*)$/.exec(place) ?? [];
    return { column: columnNumber(letters), row: Number(row) };
  }) as [CellPlace, CellPlace];
  return {
    kind: "range",
    from: {
      column: Math.min(one.column, other.column),
      row: Math.min(one.row, other.row) || 1,
    },
    to: {
      column: Math.max(one.column, other.column),
      row: Math.max(one.row, other.row) || LAST_ROW,
    },
  };
}

/**
 * Letters are digits from 1 to 26: "AB" is 1 * 26 + 2 = 28.
 */
export const columnNumber = (letters: string): number =>
  [...letters].reduce((number, letter) => number * 26 + letter.charCodeAt(0) - 64, 0);
