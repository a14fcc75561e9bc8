// Computes expressions over a card's state. What fails gives `undefined`, so that a
// card with a broken formula still shows everything else.

import { EXPRESSION_FUNCTIONS } from "./functions.ts";
import { type ExpressionNode, parseExpressionCached } from "./parser.ts";
import { type ExpressionValue, isUiTruthy, toUiNumber, toUiText, type UiState } from "./values.ts";

const EXPRESSION_STEP_BUDGET = 2000;

const EXPRESSION_CONSTANTS: ReadonlyMap<string, number> = new Map([
  ["PI", Math.PI],
  ["E", Math.E],
]);

/**
 * An object and not a plain number, because the whole recursion must count down one shared total.
 * A number would be copied into each call, and sibling branches would each spend the same
 * remainder again.
 */
interface StepCounter {
  left: number;
}

/**
 * Walks the tree from the top and asks for operands through `value`, which passes the same scope
 * and counter on. It throws when the steps run out, so a caller must catch, as
 * `evaluateUiExpression` does.
 */
export function evaluateExpression(
  node: ExpressionNode,
  scope: UiState,
  steps: StepCounter,
): ExpressionValue {
  // Each visited node costs one step, paid before its operands are computed. With `left` at 2,
  // `-a` fits (two nodes), while `a + 1` has three and throws at the last.
  steps.left -= 1;
  if (steps.left < 0) throw new RangeError("expression too expensive");
  const value = (inner: ExpressionNode) => evaluateExpression(inner, scope, steps);
  switch (node.k) {
    case "lit":
      return node.v;
    case "id":
      // Only the scope's own entries count, so `constructor` gives `undefined` and not what
      // objects inherit. A state entry named PI hides the constant.
      return Object.hasOwn(scope, node.name)
        ? scope[node.name]
        : EXPRESSION_CONSTANTS.get(node.name);
    case "un": {
      const operand = value(node.a);
      if (node.op === "!") return !isUiTruthy(operand);
      return node.op === "-" ? -toUiNumber(operand) : toUiNumber(operand);
    }
    case "cond":
      // Only the chosen branch is computed, so the other one costs no steps.
      return value(isUiTruthy(value(node.c)) ? node.a : node.b);
    case "call":
      return EXPRESSION_FUNCTIONS.get(node.fn)?.(...node.args.map(value));
    case "bin": {
      const left = value(node.a);
      // Both logical operators give back an operand, not a boolean: `0 || 'x'` is "x". They must
      // stand before `combine`, whose right side is already computed when it is called.
      if (node.op === "&&") return isUiTruthy(left) ? value(node.b) : left;
      if (node.op === "||") return isUiTruthy(left) ? left : value(node.b);
      return combine(node.op, left, value(node.b));
    }
  }
}

/**
 * Both sides are numbers by now, and what isn't one is NaN. NaN equals nothing, so `null == null`
 * is false and `null != null` is true.
 */
const OPERATORS: Readonly<Record<string, (a: number, b: number) => number | boolean>> = {
  "+": (a, b) => a + b,
  "-": (a, b) => a - b,
  "*": (a, b) => a * b,
  "/": (a, b) => a / b,
  "%": (a, b) => a % b,
  "^": (a, b) => a ** b,
  "==": (a, b) => a === b,
  "!=": (a, b) => a !== b,
  "<": (a, b) => a < b,
  "<=": (a, b) => a <= b,
  ">": (a, b) => a > b,
  ">=": (a, b) => a >= b,
};

function combine(operator: string, left: ExpressionValue, right: ExpressionValue): ExpressionValue {
  // One text is enough to make `+` join and equality compare as text: `'5' == 5` holds, `'5.0' ==
  // 5` doesn't. Other operators still turn texts into numbers, so `'b' > 'a'` compares NaN and is
  // false.
  const hasText = typeof left === "string" || typeof right === "string";
  if (hasText && operator === "+") return toUiText(left) + toUiText(right);
  // The last comparison turns the answer round for `!=`.
  if (hasText && /^[=!]=$/.test(operator))
    return (toUiText(left) === toUiText(right)) === (operator === "==");
  return OPERATORS[operator]?.(toUiNumber(left), toUiNumber(right));
}

export function evaluateUiExpression(source: string, scope: UiState): ExpressionValue {
  const tree = parseExpressionCached(source);
  if (tree instanceof Error) return undefined;
  try {
    return evaluateExpression(tree, scope, { left: EXPRESSION_STEP_BUDGET });
  } catch {
    // Too expensive, or nested too deeply: no value, like any formula that fails.
    return undefined;
  }
}

/** A finite number, given as such or as an expression. */
export function evaluateUiNumber(
  value: number | string | undefined,
  scope: UiState,
): number | undefined {
  // A number, or nothing at all, goes back as it came. Only a computed result is checked, so "1/0"
  // gives `undefined`.
  if (typeof value !== "string") return value;
  const number = toUiNumber(evaluateUiExpression(value, scope));
  return Number.isFinite(number) ? number : undefined;
}

export function uiCondition(expression: string | undefined, scope: UiState): boolean {
  return expression === undefined || isUiTruthy(evaluateUiExpression(expression, scope));
}

export function fillTemplate(text: string, scope: UiState): string {
  let filled = "";
  let done = 0;
  for (const { start, end, expression } of templatesIn(text)) {
    const value = evaluateUiExpression(expression, scope);
    // Null is known and writes an empty text. A failed, NaN or infinite result shows as a dash.
    const isKnown = value !== undefined && (typeof value !== "number" || Number.isFinite(value));
    filled += text.slice(done, start) + (isKnown ? toUiText(value) : "—");
    done = end;
  }
  return filled + text.slice(done);
}

/** What stands between double braces. However many of them there are, each is read once. */
export function* templatesIn(text: string) {
  for (let done = 0; ; ) {
    const start = text.indexOf("{{", done);
    const close = start < 0 ? -1 : text.indexOf("}}", start + 2);
    // If nothing closes this opening, nothing closes a later one either. Stopping here keeps a
    // long run of open braces from being searched again from each position.
    if (close < 0) return;
    done = close + 2;
    yield { start, end: done, expression: text.slice(start + 2, close).trim() };
  }
}

/** Why the expression can't be used with these names, or null. */
export function checkExpressionNames(source: string, names?: readonly string[]): string | null {
  const tree = parseExpressionCached(source);
  if (tree instanceof Error) return tree.message;
  // Without `names` only the syntax is checked. Otherwise the first unknown name in reading order
  // is reported.
  const unknown = names && namesIn(tree).find((name) => !names.includes(name));
  return unknown === undefined ? null : `unknown name ${unknown} (declare it in state)`;
}

/**
 * Visits both branches of a conditional, unlike the evaluation, so a name is found even where this
 * state would skip it. Repeated names stay repeated.
 */
function namesIn(node: ExpressionNode): string[] {
  switch (node.k) {
    case "lit":
      return [];
    case "id":
      return EXPRESSION_CONSTANTS.has(node.name) ? [] : [node.name];
    case "un":
      return namesIn(node.a);
    case "bin":
      return [...namesIn(node.a), ...namesIn(node.b)];
    case "cond":
      return [node.c, node.a, node.b].flatMap(namesIn);
    case "call":
      return node.args.flatMap(namesIn);
  }
}
