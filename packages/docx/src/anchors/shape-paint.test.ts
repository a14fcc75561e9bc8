/*
 * Checks which commands a shape is turned into, and in which order they are painted. `planOf`
 * gives the tests a grey box of 200 by 100 to which they add a stroke, picture, shadow or text
 * path. The expected lists name just the properties that matter, since `toMatchObject` lets others
 * pass, but their length and order must be right. What must be absent is therefore checked
 * separately.
 */
import { expect, test } from "vitest";
import type { ParagraphShapeRun } from "../text/runs/paragraph-run.ts";
import { measuredBy } from "../text/segments/segments-of.fixture.ts";
import { planShapePaint } from "./shape-paint.ts";

const rect = { xPt: 10, yPt: 20, widthPt: 200, heightPt: 100 };
const { layoutServices } = measuredBy({});

/**
 * The given fields come last, so a test can replace the grey fill but gets it if it says nothing.
 */
function planOf(shape: Partial<ParagraphShapeRun>) {
  const { widthPt, heightPt } = rect;
  return planShapePaint(
    { type: "shape", widthPt, heightPt, fill: { fillType: "solid", color: "C0C0C0" }, ...shape },
    { rect },
    layoutServices.text,
  );
}

test("a translucent fill leaves the line about it opaque, also around letters", () => {
  // Half opacity sets the fill apart from the line, which makes two commands of one shape.
  const look = { fillOpacity: 0.5, stroke: "FF0000" };
  expect(planOf(look)).toMatchObject([
    { kind: "drawingml-shape", opacity: 0.5, plan: { fill: { color: "C0C0C0" } } },
    { kind: "drawingml-shape", plan: { stroke: { color: "FF0000" } } },
  ]);
  expect(planOf({ ...look, textPath: { string: "SALE", fitShape: true } })).toMatchObject([
    { kind: "watermark-text", opacity: 0.5, fill: { color: "C0C0C0" } },
    { kind: "watermark-text", opacity: 1, outline: { color: "FF0000" } },
  ]);
});

test("a picture lies on its ground, below lines along single sides, and all of it is skewed", () => {
  const offset = { xPt: 0, xFraction: 0, yPt: 0, yFraction: 0 };
  const commands = planOf({
    picture: { fillType: "image", imagePath: "a.png", mimeType: "image/png" },
    stroke: "FF0000",
    edges: [{ side: "top", stroke: "0000FF" }],
    vmlSkew: { matrix: [1, 0, 0.5, 1, 0, 0], offset },
  });
  // The first four numbers of the matrix become `linear`; the last two would go to `vanishing`,
  // which isn't compared here.
  const projection = { linear: { a: 1, b: 0, c: 0.5, d: 1 }, offset };
  expect(commands).toMatchObject([
    { projection, plan: { fill: { color: "C0C0C0" }, geometry: { kind: "preset" } } },
    { projection, plan: { fill: { imagePath: "a.png" }, stroke: { color: "FF0000" } } },
    { projection, plan: { stroke: { color: "0000FF" }, geometry: { kind: "custom" } } },
  ]);
  // The match above would accept a stroke on the ground as well. This makes sure that the ground
  // has none.
  expect(commands.map((command) => "plan" in command && !!command.plan.stroke)).toEqual([
    false,
    true,
    true,
  ]);
});

test("a watermark is stretched text, with its shadow behind it", () => {
  const none = { xFraction: 0, yFraction: 0 };
  const commands = planOf({
    rotation: 315,
    fillOpacity: 0.5,
    textPath: { string: "DRAFT", on: true, textPathOk: true, fitShape: true, fontSizePt: 1 },
    vmlShadow: { kind: "single", opacity: 1, color: "808080", offset: { xPt: 2, yPt: 3, ...none } },
  });
  // The shadow stands at 10 + 2 and 20 + 3, and keeps its own opacity of 1 while the text has 0.5.
  expect(commands).toMatchObject([
    { kind: "watermark-text", rect: { xPt: 12, yPt: 23 }, fill: { color: "808080" }, opacity: 1 },
    { kind: "watermark-text", rect, opacity: 0.5, fitShape: true, turn: { rotationDeg: 315 } },
  ]);
});

test("text fills its shape when the lines that it would run along have no length", () => {
  const nowhere = ["moveTo", "lineTo"].map((cmd) => ({ cmd: cmd as "lineTo", x: 0, y: 0 }));
  const textPath = { string: "DRAFT", fitShape: true };
  const [command] = planOf({ textPath, subpaths: [nowhere, nowhere] });
  // If the command were of another kind, the expression would be false and not undefined, so this
  // checks the kind too.
  expect(command?.kind === "watermark-text" && command.warp).toBeUndefined();
});

test("a text path that is switched off leaves the shape itself", () => {
  const [command] = planOf({ textPath: { string: "DRAFT", on: false, textPathOk: true } });
  expect(command?.kind).toBe("drawingml-shape");
});

test("the shadow of an empty shape is that of its line alone only where it is obscured", () => {
  const none = { xPt: 2, yPt: 2, xFraction: 0, yFraction: 0 };
  const fills = [false, true].map((obscured) => {
    const vmlShadow = {
      kind: "single",
      opacity: 1,
      color: "808080",
      offset: none,
      obscured,
    } as const;
    // Called directly, because `planOf` would add a fill, and a filled shape casts a full shadow
    // whether obscured or not.
    const [shadow] = planShapePaint(
      { type: "shape", widthPt: 200, heightPt: 100, stroke: "FF0000", vmlShadow },
      { rect },
      layoutServices.text,
    );
    return shadow?.kind === "drawingml-shape" && shadow.plan.fill;
  });
  expect(fills).toEqual([{ fillType: "solid", color: "808080" }, undefined]);
});

test("letters on a slope are as wide as others where a text path asks for it", () => {
  const point = (x: number, y: number) => ({ cmd: "lineTo", x, y }) as const;
  // The first half climbs, the second is level. Measured in these coordinates, they are about 0.71
  // and 0.5 long, so the middle of the length lies near x = 0.43, while the middle of the width is
  // at 0.5.
  const edge = (y: number) => [point(0, y), point(0.5, y + 0.5), point(1, y + 0.5)];
  const middleOf = (xScale: boolean) => {
    const textPath = { string: "WAVE", fitShape: true, xScale };
    const [command] = planOf({ textPath, subpaths: [edge(0), edge(0.5)] });
    const warp = command?.kind === "watermark-text" ? command.warp : undefined;
    return warp?.kind === "bands" ? warp.bands[0]?.top(0.5).x : undefined;
  };
  expect(middleOf(true)).toBeCloseTo(0.5);
  expect(middleOf(false)).toBeLessThan(0.45);
});
