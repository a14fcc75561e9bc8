// The small language in which cards compute: numbers, texts, comparisons, a
// conditional and a fixed set of functions. A source becomes a tree once, and is
// then only evaluated.

import { EXPRESSION_FUNCTIONS } from "./functions.ts";
import type { UiValue } from "./values.ts";

/**
 * Also bounds how deeply the parser can recurse, since each level of nesting takes at least one
 * character. Exactly 500 characters still pass.
 */
const EXPRESSION_MAX_LENGTH = 500;

/**
 * The kind is kept beside the text so that a quoted '+' is never taken for the operator.
 */
type ExpressionToken =
  | { readonly t: "num"; readonly v: number }
  | { readonly t: "str" | "id" | "op"; readonly v: string };

/**
 * Brackets have no node of their own; they only shape the tree. `^`, `&&` and `||` are `bin` nodes
 * like the sums.
 */
export type ExpressionNode =
  | { readonly k: "lit"; readonly v: UiValue }
  | { readonly k: "id"; readonly name: string }
  | { readonly k: "un"; readonly op: string; readonly a: ExpressionNode }
  | {
      readonly k: "bin";
      readonly op: string;
      readonly a: ExpressionNode;
      readonly b: ExpressionNode;
    }
  | {
      readonly k: "cond";
      readonly c: ExpressionNode;
      readonly a: ExpressionNode;
      readonly b: ExpressionNode;
    }
  | { readonly k: "call"; readonly fn: string; readonly args: readonly ExpressionNode[] };

/** Longer ones first: the first that fits is taken. */
const EXPRESSION_OPERATORS = "&& || == != <= >= + - * / % ^ < > ! ? : ( ) ,".split(" ");

/** The weakest first. */
const EXPRESSION_PRECEDENCE = [
  ["||"],
  ["&&"],
  ["==", "!="],
  ["<", "<=", ">", ">="],
  ["+", "-"],
  ["*", "/", "%"],
];

/**
 * The patterns are sticky: they match exactly at `lastIndex` or not at all. Without that, `take`
 * would find a match further on and advance by the wrong amount.
 */
const whiteSpace = /\s*/y;
/**
 * A sign isn't part of the number, so `2-1` is read as three tokens. An exponent may have one, as
 * in `1e-7`.
 */
const number = /(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?/y;
/**
 * The wide range lets names be written in other scripts. The lookahead keeps out the white space
 * that lies within it, such as the ideographic space.
 */
const identifier = /(?:[A-Za-z_]|(?!\s)[\u00c0-\uffff])(?:\w|(?!\s)[\u00c0-\uffff])*/y;

function tokenizeExpression(source: string): ExpressionToken[] {
  const tokens: ExpressionToken[] = [];
  let at = 0;
  const take = (pattern: RegExp): string | undefined => {
    pattern.lastIndex = at;
    const found = pattern.exec(source)?.[0];
    at += found?.length ?? 0;
    return found;
  };
  // Starts on the opening quote and ends behind the closing one. A backslash keeps the next
  // character as it is, so `\n` is just "n". If the source ends after a backslash, `at` runs past
  // the end and the text counts as unterminated.
  const takeText = (): string => {
    const quote = source[at++];
    let text = "";
    while (at < source.length && source[at] !== quote) {
      if (source[at] === "\\") at += 1;
      text += source[at++] ?? "";
    }
    if (at >= source.length) throw new SyntaxError("unterminated string");
    at += 1;
    return text;
  };

  for (take(whiteSpace); at < source.length; take(whiteSpace)) {
    const character = source.charAt(at);
    if (/[\d.]/.test(character)) {
      const digits = take(number);
      if (!digits) throw new SyntaxError(`bad number at ${at}`);
      tokens.push({ t: "num", v: Number(digits) });
    } else if (character === '"' || character === "'") {
      tokens.push({ t: "str", v: takeText() });
    } else {
      const name = take(identifier);
      // After a name, this already looks at what follows it: in `a+1` it finds the "+". The name
      // wins below, and `at` moves on only if there was none, so the "+" is left for the next
      // round.
      const operator = EXPRESSION_OPERATORS.find((known) => source.startsWith(known, at));
      if (name) tokens.push({ t: "id", v: name });
      else if (operator) tokens.push({ t: "op", v: operator });
      else throw new SyntaxError(`unexpected "${character}"`);
      if (!name) at += operator?.length ?? 0;
    }
  }
  return tokens;
}

/**
 * These words become literals before names are looked up, so a state entry called `null` can't be
 * reached.
 */
const literals: ReadonlyMap<string, UiValue> = new Map<string, UiValue>([
  ["true", true],
  ["false", false],
  ["null", null],
]);

/**
 * Descends from the weakest binding to the strongest: `conditional`, `infix` by level, `prefix`,
 * `power`, `primary`. They share the position `next`, which moves only when a token is accepted.
 */
export function parseExpression(source: string): ExpressionNode {
  if (source.length > EXPRESSION_MAX_LENGTH)
    throw new SyntaxError(`expression longer than ${EXPRESSION_MAX_LENGTH} characters`);
  const tokens = tokenizeExpression(source);
  let next = 0;

  const takeOperator = (...wanted: readonly string[]): string | undefined => {
    const token = tokens[next];
    if (token?.t !== "op" || !wanted.includes(token.v)) return undefined;
    next += 1;
    return token.v;
  };
  const expect = (operator: string) => {
    if (!takeOperator(operator)) throw new SyntaxError(`expected "${operator}"`);
  };

  const conditional = (): ExpressionNode => {
    const c = infix(0);
    if (!takeOperator("?")) return c;
    const a = conditional();
    expect(":");
    // The last part is a whole conditional again, so `false ? 1 : true ? 2 : 3` groups to the
    // right and gives 2.
    return { k: "cond", c, a, b: conditional() };
  };
  const infix = (level: number): ExpressionNode => {
    const operators = EXPRESSION_PRECEDENCE[level];
    if (!operators) return prefix();
    let a = infix(level + 1);
    // The loop groups to the left: `10 - 4 - 3` becomes `(10 - 4) - 3`, which is 3. Recursing into
    // the same level would give 9.
    for (let op = takeOperator(...operators); op; op = takeOperator(...operators))
      a = { k: "bin", op, a, b: infix(level + 1) };
    return a;
  };
  const prefix = (): ExpressionNode => {
    const op = takeOperator("-", "!", "+");
    return op ? { k: "un", op, a: prefix() } : power();
  };
  const power = (): ExpressionNode => {
    const a = primary();
    // A sign in front binds more weakly than the power, so `-2 ^ 2` is -4. The exponent goes
    // through `prefix`, which allows `2 ^ -1` and groups `2 ^ 3 ^ 2` as 2 ^ 9, or 512.
    return takeOperator("^") ? { k: "bin", op: "^", a, b: prefix() } : a;
  };
  const primary = (): ExpressionNode => {
    const token = tokens[next];
    if (!token) throw new SyntaxError("unexpected end");
    if (takeOperator("(")) {
      const inner = conditional();
      expect(")");
      return inner;
    }
    if (token.t === "op") throw new SyntaxError(`unexpected "${token.v}"`);
    next += 1;
    if (token.t !== "id") return { k: "lit", v: token.v };
    const literal = literals.get(token.v);
    // Compared with `undefined`, because the literal null is a value found.
    if (literal !== undefined) return { k: "lit", v: literal };
    return takeOperator("(") ? call(token.v) : { k: "id", name: token.v };
  };
  // Its opening bracket is already taken. Unknown functions are refused while parsing, so a card
  // can be told before anything is computed.
  const call = (fn: string): ExpressionNode => {
    if (!EXPRESSION_FUNCTIONS.has(fn)) throw new SyntaxError(`unknown function ${fn}()`);
    const args: ExpressionNode[] = [];
    if (takeOperator(")")) return { k: "call", fn, args };
    do args.push(conditional());
    while (takeOperator(","));
    expect(")");
    return { k: "call", fn, args };
  };

  const tree = conditional();
  // A complete expression may still leave tokens over: `1 2` stops after the 1 and is refused for
  // the "2".
  const left = tokens[next];
  if (left) throw new SyntaxError(`unexpected "${left.v}"`);
  return tree;
}

const CACHE_LIMIT = 2000;
const parsed = new Map<string, ExpressionNode | Error>();

/** A source that doesn't parse is remembered as well. */
export function parseExpressionCached(source: string): ExpressionNode | Error {
  const known = parsed.get(source);
  if (known) return known;
  // Emptied as a whole once it holds more than the limit, so it never has more than 2001 entries.
  // Dropped sources are simply parsed again.
  if (parsed.size > CACHE_LIMIT) parsed.clear();
  let result: ExpressionNode | Error;
  try {
    result = parseExpression(source);
  } catch (error) {
    // The error is returned, not thrown, so callers must check with `instanceof Error`.
    result = error as Error;
  }
  parsed.set(source, result);
  return result;
}
