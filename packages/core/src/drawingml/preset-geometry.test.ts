/*
 * Checks preset shapes from their name, size and adjust values to the commands, text rectangles
 * and line ends that come out. Paths go into a recorder, so that results are compared as plain
 * command lists and no canvas is needed. The shape names come from the same JSON table that the
 * evaluator reads, so the sweeps over it also take in shapes added later.
 */
import { expect, test, vi } from "vitest";
import {
  addPresetSilhouette,
  evaluatePresetGeometry,
  lookupPresetShape,
  pathFillShade,
  presetPathOrRect,
  presetTextRect,
} from "./preset-geometry.ts";
import presetShapes from "./preset-shapes.json" with { type: "json" };
import { RetainedPathRecorder } from "./retained-path.ts";

const names = Object.keys(presetShapes);

function outlineOf(name: string) {
  const recorder = new RetainedPathRecorder();
  presetPathOrRect(recorder.sink, name, 1, 2, 300, 200);
  return recorder.commands;
}

test("all 187 shapes can be drawn at any proportion, without width or height too", () => {
  expect(names).toHaveLength(187);
  for (const name of names) {
    for (const [w, h] of [
      [300, 200],
      [1, 5000],
      [100, 0],
      [0, 0],
    ] as const) {
      // A zero side makes guide formulas divide by zero; these give 0 instead, so the path keeps
      // its commands.
      const paths = evaluatePresetGeometry(name, w, h, []);
      // The name is compared too, so that a failure tells which shape it was.
      expect([name, paths?.every(({ path }) => path.length > 1)]).toEqual([name, true]);
    }
  }
});

test("names count in any letter case; those of older markup only where they may", () => {
  expect(evaluatePresetGeometry("RoundRect", 10, 10, [])).toEqual(
    evaluatePresetGeometry("roundrect", 10, 10, []),
  );
  expect(evaluatePresetGeometry("STAR", 10, 10, [])).toBeUndefined();
  expect(outlineOf("STAR")).toEqual(outlineOf("star5"));
  // The tables are maps, so a name that every plain object inherits is unknown too and ends as the
  // rectangle.
  expect(outlineOf("constructor")).toEqual([{ op: "rect", args: [1, 2, 300, 200] }]);
  const { commands, sink } = new RetainedPathRecorder();
  expect(addPresetSilhouette(sink, "nothing", 0, 0, 1, 1, [])).toBe(false);
  expect(commands).toEqual([]);
});

test("adjust values move the shape's points, and its text", () => {
  const inset = (adjustments: (number | undefined)[]) =>
    evaluatePresetGeometry("bevel", 200, 100, adjustments)?.[0]?.path[0]?.args;
  expect(inset([])).toEqual([12.5, 12.5]);
  expect(inset([undefined])).toEqual([12.5, 12.5]);
  // The inset is a share of the shorter side: 25000 / 100000 × 100 = 25.
  expect(inset([25000])).toEqual([25, 25]);
  expect(presetTextRect("bevel", { x: 1, y: 2, w: 200, h: 100 }, [25000])).toEqual({
    x: 26,
    y: 27,
    w: 150,
    h: 50,
  });
});

test("every shape has room for text, and within its frame", () => {
  const frame = { x: 0, y: 0, w: 300, h: 200 };
  const lost = names.filter((name) => {
    // A missing rectangle becomes one without width, so it counts as lost.
    const { x, y, w, h } = presetTextRect(name, frame, []) ?? { ...frame, w: 0 };
    const isWithin = x > -1 && y > -1 && x + w < frame.w + 1 && y + h < frame.h + 1;
    return !(w > 0 && h > 0 && isWithin);
  });
  expect(lost).toEqual([]);
});

test("a line tells where its ends are and which way they point", () => {
  // The start angle points out of the line: the direction 0 plus half a turn.
  expect(lookupPresetShape("line", 10, 20, 100, 0, [])).toEqual({
    start: { x: 10, y: 20, angle: Math.PI },
    end: { x: 110, y: 20, angle: 0 },
    vertices: [
      { x: 10, y: 20 },
      { x: 110, y: 20 },
    ],
  });
  const bent = lookupPresetShape("bentConnector3", 0, 0, 100, 50, [25000]);
  expect(bent?.vertices).toEqual([
    { x: 0, y: 0 },
    { x: 25, y: 0 },
    { x: 25, y: 50 },
    { x: 100, y: 50 },
  ]);
  // With 10 / 3 the elbow may miss the end by a rounding error, which must still count as no
  // length.
  for (const width of [100, 10 / 3]) {
    const bentAtEnd = lookupPresetShape("bentConnector3", 0, 0, width, 50, [100_000]);
    expect(bentAtEnd?.end).toEqual({ x: width, y: 50, angle: Math.PI / 2 });
  }
  // The first piece has no length, so the one going down gives the direction: π/2 + π.
  const bentAtStart = lookupPresetShape("bentConnector3", 0, 0, 100, 50, [0]);
  expect(bentAtStart?.start).toEqual({ x: 0, y: 0, angle: 1.5 * Math.PI });
  const curved = lookupPresetShape("curvedConnector2", 0, 0, 100, 50, []);
  expect(curved?.end).toMatchObject({ x: 100, y: 50, angle: Math.PI / 2 });
  const arc = lookupPresetShape("arc", 0, 0, 100, 50, []);
  expect(arc?.start.angle).toBeCloseTo(Math.PI);
  expect(arc?.end.y).toBeCloseTo(25);
  expect(arc?.end.angle).toBeCloseTo(Math.PI / 2);
});

test("evaluation is charged, so that a budget can stop it", () => {
  const charge = vi.fn((work: number) => {
    if (work > 3) throw new Error("enough");
  });
  expect(() => evaluatePresetGeometry("rect", 10, 10, [])).not.toThrow();
  // Adjust values and guides are charged by their count before any guide is computed, and the
  // error reaches the caller.
  expect(() => evaluatePresetGeometry("gear9", 10, 10, [], charge)).toThrow("enough");
});

test("only shaded paths have a shade", () => {
  expect(pathFillShade("darken")).toBe("rgba(0, 0, 0, 0.4)");
  for (const fill of ["norm", "none", undefined] as const)
    expect(pathFillShade(fill)).toBeUndefined();
});
