import { describe, expect, test } from "vitest";
import type { Line, Subpath } from "./drawing-records.ts";
import { customGeometryBounds, presetGeometryBounds } from "./geometry-bounds.ts";
import { acquireRetainedGeometry, shapeEnclosureBox } from "./retained-geometry.ts";
import type { RetainedPath } from "./retained-path.ts";
import {
  type DrawingmlShape,
  type ResolvedShapeGeometry,
  resolveShapeGeometry,
} from "./shape-geometry.ts";

const line: Line = { width: 2, color: "000000" };
const upright = { rotationDeg: 0, flipH: false, flipV: false };

function preset(name: string, members: Partial<DrawingmlShape> = {}): DrawingmlShape {
  return {
    rect: { x: 10, y: 20, w: 100, h: 50 },
    transform: upright,
    geometry: { kind: "preset", name, adjustments: [] },
    stroke: line,
    ...members,
  };
}

/** The shape has the geometry that it would have once its page is laid out. */
function laidOut(
  shape: DrawingmlShape,
): DrawingmlShape & { resolvedGeometry: ResolvedShapeGeometry } {
  return { ...shape, resolvedGeometry: resolveShapeGeometry(shape, 1) };
}

/**
 * Drops the command names and rounds to three digits, so that trimmed coordinates compare exactly
 * despite floating point.
 */
function points(path: RetainedPath): number[][] {
  return path.map(({ args }) => args.map((value) => Number(value.toFixed(3))));
}

/**
 * Coordinates are shares of the frame: x 1 lands on 10 + 100 = 110 and y 1 on 20 + 50 = 70. This
 * line runs to the right, the lower one back to the left.
 */
const upperLine: Subpath = [
  { cmd: "moveTo", x: 0, y: 0 },
  { cmd: "lineTo", x: 1, y: 0 },
];
const lowerLine: Subpath = [
  { cmd: "moveTo", x: 1, y: 1 },
  { cmd: "lineTo", x: 0, y: 1 },
];

describe("lines", () => {
  test("a connector stops at its arrowhead and is stroked once", () => {
    const stroke: Line = { ...line, tailEnd: { type: "triangle" } };
    const rect = { x: 10, y: 20, w: 100, h: 0 };
    const shape = preset("straightConnector1", { rect, stroke });
    const { paths, arrows } = resolveShapeGeometry(shape, 1);
    // The full line runs from 10 to 110. Its stroke gives up 5 units to the arrowhead, whose tip
    // stays at 110; a second path here would mean that the untrimmed outline was stroked as well.
    expect(paths.map(({ path }) => points(path))).toEqual([
      [
        [10, 20],
        [105, 20],
      ],
    ]);
    expect(arrows).toMatchObject([{ tipX: 110, tipY: 20, angle: 0 }]);
  });

  test("a curved connector keeps its course up to the arrowhead", () => {
    const shape = preset("curvedConnector3", { stroke: { ...line, headEnd: { type: "stealth" } } });
    const [whole] = resolveShapeGeometry(preset("curvedConnector3"), 1).paths;
    const stroked = resolveShapeGeometry(shape, 1).paths.filter(({ stroke }) => stroke);
    expect(stroked).toHaveLength(1);
    // The start alone moves, from 10 to about 14; the last command has to match that of the
    // connector without an arrowhead.
    expect(stroked[0]?.path[0]?.args[0]).toBeCloseTo(14, 1);
    expect(stroked[0]?.path.at(-1)).toEqual(whole?.path.at(-1));
  });

  test("of several paths the first takes the head and the last the tail", () => {
    const stroke: Line = { ...line, headEnd: { type: "triangle" }, tailEnd: { type: "triangle" } };
    const geometry = { kind: "custom", subpaths: [upperLine, lowerLine], paint: [{}, {}] } as const;
    const { paths, arrows } = resolveShapeGeometry(preset("", { geometry, stroke }), 1);
    expect(paths.filter((path) => path.stroke).map(({ path }) => points(path))).toEqual([
      [
        [15, 20],
        [110, 20],
      ],
      [
        [110, 70],
        [15, 70],
      ],
    ]);
    // The head points back, against the first line's direction, and the tail points along the last
    // line, which runs to the left. Both are half a turn, whose sign may be either, hence the
    // absolute value.
    expect(arrows.map(({ tipX, tipY, angle }) => [tipX, tipY, Math.abs(angle)])).toEqual([
      [10, 20, Math.PI],
      [10, 70, Math.PI],
    ]);
  });

  test("what is closed has no arrowheads", () => {
    const subpaths: Subpath[] = [[...upperLine, { cmd: "lineTo", x: 1, y: 1 }, { cmd: "close" }]];
    const stroke: Line = { ...line, headEnd: { type: "triangle" }, tailEnd: { type: "oval" } };
    const shape = preset("", { geometry: { kind: "custom", subpaths }, stroke });
    expect(resolveShapeGeometry(shape, 1)).toMatchObject({ arrows: [], paths: [{}] });
  });
});

test("paths are painted, and clipped to, as each of them says", () => {
  const paint = [{ fill: "none" }, { fill: "darken", stroke: false, fillRule: "evenodd" }] as const;
  const geometry = { kind: "custom", subpaths: [upperLine, lowerLine], paint } as const;
  const { paths, fillSilhouette } = resolveShapeGeometry(preset("", { geometry }), 1);
  expect(paths).toMatchObject([
    { fill: "none", stroke: { lineWidth: 2 }, fillRule: "nonzero" },
    { fill: "darken", stroke: undefined, fillRule: "evenodd" },
  ]);
  // The first subpath has no fill and is left out, so the lower line at y 70 is what remains.
  expect(points(fillSilhouette)).toEqual([
    [110, 70],
    [10, 70],
  ]);
});

test.each<[string, budget: number]>([
  ["Invalid DrawingML geometry budget", 0],
  ["Invalid DrawingML geometry budget", 1.5],
  ["DrawingML geometry work budget exceeded", 5],
])("%s: %s", (message, budget) => {
  // The first two budgets are refused before any work, being below 1 or not whole; 5 is valid but
  // runs out while the rectangle is resolved.
  expect(() => resolveShapeGeometry(preset("rect"), 1, budget)).toThrow(message);
});

describe("retained geometry", () => {
  const shape = laidOut(preset("star5", { fill: { fillType: "solid", color: "FF0000" } }));
  const geometry = shape.resolvedGeometry;

  test("stays with a shape that moves, turns or has been to another thread", () => {
    // The clone shares no objects with the original, so nothing may hang on identity. The origin
    // kept in the geometry still says x 10 while the shape stands at 500.
    const moved = structuredClone({
      ...shape,
      rect: { ...shape.rect, x: 500 },
      transform: { ...upright, rotationDeg: 30 },
    });
    expect(acquireRetainedGeometry(moved, 1)).toEqual(geometry);
  });

  test.each<[string, DrawingmlShape]>([
    ["was never laid out", preset("star5")],
    ["has another fill", { ...shape, fill: { fillType: "solid", color: "00FF00" } }],
    ["has another size", { ...shape, rect: { ...shape.rect, w: 99 } }],
  ])("is refused for a shape that %s", (_name, stale) => {
    expect(() => acquireRetainedGeometry(stale, 1)).toThrow(
      "Missing or stale retained DrawingML geometry",
    );
  });

  const [path] = geometry.paths;
  test.each<[string, object]>([
    ["Invalid retained DrawingML origin", { originX: Number.NaN }],
    ["Invalid retained DrawingML work/scheduling", { workUnits: 0 }],
    [
      "Retained geometry scheduling exceeds its acquired work",
      { paths: [path, path], workUnits: 1 },
    ],
    ["Retained geometry paths exceed their acquired work", { workUnits: 3 }],
    ["Invalid retained path fill", { paths: [{ ...path, fill: "plaid" }] }],
    ["Invalid retained fill rule", { paths: [{ ...path, fillRule: "odd" }] }],
    ["Invalid retained stroke geometry", { paths: [{ ...path, stroke: { lineWidth: -1 } }] }],
    ["Invalid retained arrow frame", { arrows: [{ tipX: 0, tipY: 0, angle: 0, geometry: {} }] }],
  ])("%s", (message, fault) => {
    const resolvedGeometry = { ...geometry, ...fault };
    expect(() => acquireRetainedGeometry({ ...shape, resolvedGeometry }, 1)).toThrow(message);
  });
});

test("a shape's box holds its line and arrowheads, wherever it has moved and turned", () => {
  const box = shapeEnclosureBox({
    ...laidOut(preset("rect", { fill: { fillType: "solid", color: "FF0000" } })),
    rect: { x: 110, y: 20, w: 100, h: 50 },
    transform: { ...upright, rotationDeg: 90 },
  });
  // The frame's centre is (160, 45). A quarter turn makes it 50 wide and 100 high, from (135, -5),
  // and half the line's width adds 1 on each side.
  expect(box?.x).toBeCloseTo(134);
  expect(box?.y).toBeCloseTo(-6);
  expect(box?.w).toBeCloseTo(52);
  expect(box?.h).toBeCloseTo(102);

  const stroke: Line = { ...line, tailEnd: { type: "oval", w: "lg" } };
  const flat = preset("line", { rect: { x: 0, y: 0, w: 100, h: 0 }, stroke });
  // The oval is 10 across and reaches 3 beyond the line's end at 100.
  expect(shapeEnclosureBox(laidOut(flat))).toEqual({ x: 0, y: -5, w: 103, h: 10 });
});

test("an outline that leaves its frame has a box that holds all of it", () => {
  const tail = [-50_000, 100_000];
  // The tip lies half the width left of the centre and a whole height below it, at (60 - 50, 45 +
  // 50) = (10, 95), so the box is 75 high instead of 50.
  const box = presetGeometryBounds("wedgeRectCallout", 10, 20, 100, 50, tail);
  expect(box).toEqual({ x: 10, y: 20, w: 100, h: 75 });
  expect(customGeometryBounds([lowerLine], 10, 20, 100, 50)).toEqual({
    x: 10,
    y: 70,
    w: 100,
    h: 0,
  });
});
