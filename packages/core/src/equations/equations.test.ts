/*
 * Builds small formula trees, turns them into MathML and checks what comes of them. The first
 * table stops at the MathML; the other tests run it through the real typesetter and compare widths
 * and heights in ems, or look for marks in the SVG.
 */
import { expect, test } from "vitest";
import type { MathNode } from "../models/equation.ts";
import { mathRenderer } from "./math-renderer.ts";
import { buildMathML } from "./mathml.ts";

function run(text: string, style?: "p" | "b" | "i" | "bi"): MathNode {
  // Without a style the key is left out altogether, rather than set to undefined.
  return { kind: "run", text, ...(style && { style }) };
}

/** Names, styles and texts of the innermost elements. */
function leaves(node: MathNode): string[] {
  // Only elements whose first attribute is the variant, or follows stretchy="false", are found.
  // Texts stay escaped, which is why "<" is expected as "&#60;".
  const found = buildMathML([node], true).matchAll(
    /<(m\w+) (?:stretchy="false" )?mathvariant="([^"]*)">([^<]*)/g,
  );
  return Array.from(found, ([, name, variant, text]) => `${name} ${variant} ${text}`);
}

test.each([
  ["slanted letters are factors", run("2ab"), ["mn normal 2", "mi italic a", "mi italic b"]],
  ["upright letters are a name", run("sin2", "p"), ["mi normal sin", "mn normal 2"]],
  ["a comma may belong to a number", run("1,5<"), ["mn normal 1,5", "mo normal &#60;"]],
  ["letters may be styled by themselves", run("𝐱ℎ"), ["mi normal 𝐱", "mi normal ℎ"]],
  ["upright words are a text", run("if x", "p"), ["mtext normal if\u00a0x"]],
  ["other scripts are words", run("速度v"), ["mtext normal 速度", "mi italic v"]],
])("%s", (_name, node, expected) => {
  expect(leaves(node)).toEqual(expected);
});

test("an equation is typeset without a page, and stands on its baseline", async () => {
  const fraction: MathNode = { kind: "fraction", num: [run("1")], den: [run("2")] };
  const letter = await mathRenderer.mathMLToSvg(buildMathML([run("x")], true));
  const both = await mathRenderer.mathMLToSvg(buildMathML([run("x"), fraction], true));
  expect(letter.descentEm).toBeLessThan(0.3);
  expect(both.widthEm).toBeGreaterThan(letter.widthEm);
  // The denominator hangs below the baseline, so the fraction must reach deeper than the letter,
  // which has next to nothing there.
  expect(both.descentEm).toBeGreaterThan(0.5);
});

test("what a function is of stands apart from its name, and brackets don't", async () => {
  const widthOf = async (...nodes: MathNode[]) =>
    (await mathRenderer.mathMLToSvg(buildMathML(nodes, true))).widthEm;
  const [x, sin] = [run("x"), run("sin", "p")];
  const brackets: MathNode = { kind: "delimiter", begChar: "(", endChar: ")", items: [[x]] };
  // The space has to follow the whole name, also when a power or a limit is attached to it.
  const names: MathNode[] = [
    sin,
    { kind: "sup", base: [sin], sup: [run("2")] },
    { kind: "limit", base: [sin], lower: [x] },
  ];
  for (const name of names) {
    // What is left of the function's width after taking off its name and its argument is the space
    // between them.
    const apart = async (arg: MathNode) =>
      (await widthOf({ kind: "func", name: [name], arg: [arg] })) -
      (await widthOf(name)) -
      (await widthOf(arg));
    // A sixth of an em is the thin space of mathematical typesetting. Two digits allow a
    // difference of 0.005.
    expect(await apart(x)).toBeCloseTo(1 / 6, 2);
    expect(await apart(brackets)).toBeCloseTo(0, 2);
  }
  // A letter before brackets is a factor and no function, so the widths simply add up.
  expect(await widthOf(x, brackets)).toBeCloseTo((await widthOf(x)) + (await widthOf(brackets)), 2);
});

test("brackets that are typed as letters stay small beside a fraction", async () => {
  const draw = async (...nodes: MathNode[]) =>
    (await mathRenderer.mathMLToSvg(buildMathML(nodes, true))).svg;
  const fraction: MathNode = { kind: "fraction", num: [run("1")], den: [run("2")] };
  // Glyphs are written out where they stand, so the same path data in both drawings means the same
  // bracket. One stretched to the fraction's height would have another outline.
  const [, outline] = /\bd="([^"]+)"/.exec(await draw(run("(")))!;
  expect(await draw(run("f(x)="), fraction)).toContain(outline);
});

test("letters keep a colour of their own", async () => {
  const red: MathNode = { kind: "run", text: "x", color: "FF0000" };
  const { svg } = await mathRenderer.mathMLToSvg(buildMathML([red], true));
  expect(svg).toContain('fill="rgba(255, 0, 0, 1)"');
});

test("only equations that are higher than text keep a distance from other lines", async () => {
  const roomAbove = async (node: MathNode) => {
    const { svg, ascentEm } = await mathRenderer.mathMLToSvg(buildMathML([node], true));
    const heights = svg.matchAll(/translate\([^,]*,(\d+)\)/g);
    // The highest upward shift of a part is taken off the ascent. For both formulas that leaves
    // the height of an "x", and for the fraction also the gap above it.
    return ascentEm * 1000 - Math.max(0, ...Array.from(heights, ([, height]) => Number(height)));
  };
  const fraction: MathNode = { kind: "fraction", num: [run("x")], den: [run("x")] };
  const letter = await roomAbove(run("x"));
  // The gap is 0.075 em, or 75 units. A precision of -1 accepts a difference of up to 5.
  expect((await roomAbove(fraction)) - letter).toBeCloseTo(75, -1);
});

test("a term that is struck out has a line through it, and no box", async () => {
  // Leaving the lines out asks for the full box, while an empty list asks for nothing at all.
  const drawn = async (lines?: ["rising"] | []) => {
    const node: MathNode = { kind: "borderBox", base: [run("x")], lines };
    return (await mathRenderer.mathMLToSvg(buildMathML([node], false))).svg;
  };
  const [boxed, struck, plain] = await Promise.all([drawn(), drawn(["rising"]), drawn([])]);
  expect(boxed.match(/<rect/g)).toHaveLength(1);
  expect(struck.match(/<line/g)).toHaveLength(1);
  expect(plain).not.toMatch(/<line|<rect/);
});

test("letters whose glyphs come in a piece of their own are drawn as outlines", async () => {
  const { svg } = await mathRenderer.mathMLToSvg(buildMathML([run("é")], false));
  // E9 is the code point of "é" in hexadecimal. The mark stands on a glyph's outline.
  expect(svg).toContain('data-c="E9"');
});

test("an equation that would take minutes isn't begun", async () => {
  // The limit of 400,000 characters leaves about 44 for each row, and the tags around a single
  // cell take more. The length is checked before the typesetter is loaded, so this ends at once.
  const rows = Array.from({ length: 9000 }, () => [[run("x")]]);
  const mathML = buildMathML([{ kind: "array", rows }], true);
  await expect(mathRenderer.mathMLToSvg(mathML)).rejects.toThrow("too long");
});
