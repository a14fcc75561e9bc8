/*
 * Runs expression sources through the parser, the evaluator and the templates, and compares the
 * results with worked answers. Values are checked through `evaluateUiExpression`, which hides the
 * reason for a failure, so the reasons are checked on `parseExpression` itself. Templates and
 * conditions then show what a card gets from a formula that fails.
 */
import { expect, test } from "vitest";
import {
  checkExpressionNames,
  evaluateUiExpression,
  fillTemplate,
  uiCondition,
} from "./evaluate.ts";
import { parseExpression } from "./parser.ts";
import { formatUiNumber } from "./values.ts";

// `fixed` and `fmt` give texts, so a `+` between them joins: `fixed(2.456, 2) + fixed(2)` is
// "2.46" followed by "2". One row can thus check several roundings.
test.each([
  ["10 - 4 - 3 + 2 * 3", 9],
  ["(1 + 2) * 3", 9],
  ["2 ^ 3 ^ 2", 512],
  ["-2 ^ 2", -4],
  ["2 ^ -1", 0.5],
  ["-7 % 3", -1],
  ["a > 3 ? 'big' : 'small'", "big"],
  ["none > 3 ? 'big' : 'small'", "small"],
  ["false ? 1 : true ? 2 : 3", 2],
  ["'5' == 5", true],
  ["'5.0' == 5", false],
  ["true == 1", true],
  ["null == null", false],
  ["nothing == ''", true],
  ["0 || 'x'", "x"],
  ["1 + 'a'", "1a"],
  ["'it\\'s' + \"n\\n\"", "it'snn"],
  ["round(2.5) + round(-2.5)", 1],
  ["round(3.14159, 2)", 3.14],
  ["fixed(2.456, 2) + fixed(2)", "2.462"],
  ["fixed(0.3 - 0.2 - 0.1, 2) + fixed(-0.05, 2)", "0.00-0.05"],
  ["fixed(4.35 / 2, 2) + fmt(4.35 / 2) + fixed(-1.005, 2) + fmt(-1.005)", "2.182.18-1.01-1.01"],
  ["round(1.15 / 2, 2) + ' ' + round(-1.005, 2)", "0.58 -1"],
  ["fixed(1.3 * 1.15, 2) + round(1.3 * 1.15, 2)", "1.501.5"],
  ["fixed(12345678901234.56, 2) + round(1234567890123456, 2)", "12345678901234.561234567890123456"],
  ["fixed(12345678.12345678, 8)", "12345678.12345678"],
  ["fmt(1234567.891)", "1,234,567.89"],
  ["fmt(1234.5, 0)", "1,235"],
  ["len('héllo')", 5],
  ["sum() + 1", 1],
  ["min()", Number.POSITIVE_INFINITY],
  ["avg()", Number.NaN],
  ["rand(1.9) == rand(1) && rand(1) < 1 && rand(1) != rand(2)", true],
  ["str(1/0)", "∞"],
  ["名前 + 1", 8],
  ["PI > 3", true],
  ["constructor", undefined],
  ["sum(", undefined],
])("%s", (source, value) => {
  // An undeclared name and a source that doesn't parse both end as `undefined` here. Inside a
  // comparison, the undeclared `none` becomes NaN, so `none > 3` is false and picks 'small'.
  expect(evaluateUiExpression(source, { a: 5, nothing: null, 名前: 7 })).toEqual(value);
});

test.each([
  ["a =b", 'unexpected "="'],
  ["f(1)", "unknown function f()"],
  ["toString(1)", "unknown function toString()"],
  ["(1", 'expected ")"'],
  ["1 2", 'unexpected "2"'],
  ["1 +", "unexpected end"],
  ["'open", "unterminated string"],
  ["'open\\", "unterminated string"],
  [".", "bad number at 0"],
  ["1".repeat(501), "expression longer than 500 characters"],
])("%s is refused with a reason", (source, reason) => {
  // Given an error object, `toThrow` compares the message, so the wording of each reason is fixed
  // here.
  expect(() => parseExpression(source)).toThrow(new SyntaxError(reason));
});

test("A formula may nest as deeply as its length allows, and a broken condition is false", () => {
  // 249 brackets on either side of one digit make 499 characters, just under the limit of 500.
  // Brackets leave no nodes in the tree, so this strains the parser's recursion and not the step
  // budget.
  const nested = "(".repeat(249) + 1 + ")".repeat(249);
  expect(evaluateUiExpression(nested, {})).toBe(1);
  expect(uiCondition("1 +", {})).toBe(false);
  expect(uiCondition(undefined, {})).toBe(true);
});

// In the second row `1 +` doesn't parse and `1/0` is infinite, hence two dashes. In the last, `$&`
// would be replaced by the match if the text were filled with `String.replace`.
test.each([
  ["{{a}} of {{ b }}", "3 of —"],
  ["{{ 1 + }}{{ 1/0 }}", "——"],
  ["{{a}} and {{a", "3 and {{a"],
  ["{{ '$&' }}", "$&"],
])("The template %s", (text, filled) => {
  expect(fillTemplate(text, { a: 3 })).toBe(filled);
});

test("Braces that never close cost no more than their length", () => {
  const open = "{".repeat(1_000_000);
  expect(fillTemplate(open, {})).toBe(open);
});

// Sums lose their binary remainder, and minus zero its sign. PI needs no declaration, so only `r`
// has to be listed.
test("Numbers are written short, and unknown names are named", () => {
  expect([0.1 + 0.2, -0, 1 / 3, 2.5, 1e21, 1e-7].map((number) => formatUiNumber(number))).toEqual([
    "0.3",
    "0",
    "0.3333333333",
    "2.5",
    "1e+21",
    "1e-7",
  ]);
  expect(checkExpressionNames("x + y", ["x"])).toBe("unknown name y (declare it in state)");
  expect(checkExpressionNames("PI * r", ["r"])).toBeNull();
});
