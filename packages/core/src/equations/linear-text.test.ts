/*
 * Reads one formula with nested parts as plain text.
 */
import type { MathNode } from "@orvane/core/models/equation";
import { expect, test } from "vitest";
import { mathLinearText } from "./linear-text.ts";

const run = (text: string): MathNode => ({ kind: "run", text });

test("a formula reads as one line", () => {
  const formula: MathNode[] = [
    run("x"),
    run("="),
    {
      kind: "fraction",
      num: [{ kind: "sup", base: [run("a")], sup: [run("2")] }, run("+"), run(" b")],
      den: [{ kind: "radical", radicand: [run("c")] }],
    },
    { kind: "phant", base: [run("hidden")], show: false },
    { kind: "sup", base: [run("e")], sup: [run("2y")] },
  ];
  // The doubled space before "b" shrinks to one, the hidden part leaves nothing, and "2y" gets
  // brackets because a number with a letter isn't a single term.
  expect(mathLinearText(formula)).toBe("x = (a^2 + b)/√ce^(2y)");
});
