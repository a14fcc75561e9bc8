/*
 * Runs whole recipes on tiny pictures and compares the outcome with rows of letters, one letter to
 * a pixel. Every row of the table also goes through the planner, whose width, height and frame
 * must agree with what the run really produced. Two further tests use a larger red square, because
 * a blur and a soft edge show in the course of the alpha values rather than in single letters.
 */
import { expect, test } from "vitest";
import type { PictureEffect, Reflection, Shadow } from "../../drawingml/effect-records.ts";
import { planImageEffects } from "./plan.ts";
import type { ImageEffectRecipe } from "./recipe.ts";
import { runImageEffects } from "./run.ts";

/**
 * One pixel in EMU at the default sampling of 96 pixels to the inch, 914,400 / 96.
 */
const pixel = 9525;
const shadow: Shadow = { color: "000000", alpha: 1, blur: 0, dist: 2 * pixel, dir: 0, algn: "tl" };
/**
 * Equal stPos and endPos make the fade a hard step instead of a ramp. Of the picture's two rows
 * the upper becomes transparent and the lower stays, so the mirrored copy adds one visible row and
 * one empty one.
 */
const reflection: Reflection = {
  blur: 0,
  dist: 0,
  dir: 90,
  sx: 1,
  sy: -1,
  stA: 1,
  endA: 0,
  stPos: 0.5,
  endPos: 0.5,
  algn: "bl",
};

/**
 * In a "sib" container each effect starts from the same picture, and the outcomes are laid over
 * each other in list order. The reference comes second, so the untouched picture ends up on top.
 */
function beside(effect: PictureEffect): readonly PictureEffect[] {
  const effects: readonly PictureEffect[] = [effect, { type: "reference", reference: "fill" }];
  return [{ type: "container", container: { kind: "sib", effects } }];
}

/** Four by two pixels: red, red, blue, blue. */
function picture() {
  // A new buffer for every call, since a run may write into the one it is given.
  const row = [
    [255, 0, 0, 255],
    [255, 0, 0, 255],
    [0, 0, 255, 255],
    [0, 0, 255, 255],
  ].flat();
  return { data: Uint8ClampedArray.from([...row, ...row]), width: 4, height: 2 };
}

const letters = new Map([
  ["255,0,0", "r"],
  ["0,0,255", "b"],
  ["255,0,255", "m"],
  ["0,0,0", "k"],
]);

/** Rows of letters; small ones are opaque, "." is transparent and "?" in between. */
function draw({ data, width, height }: ReturnType<typeof picture>): string[] {
  return Array.from({ length: height }, (_, y) =>
    Array.from({ length: width }, (_, x) => {
      // The slice runs to the end of the data; destructuring takes just the four bytes of this
      // pixel.
      const [r, g, b, alpha] = data.slice((y * width + x) * 4);
      if (alpha === 0) return ".";
      // An opaque colour outside the table becomes "!", so an unexpected shade fails the
      // comparison instead of passing for a known one.
      return alpha === 255 ? (letters.get(`${r},${g},${b}`) ?? "!") : "?";
    }).join(""),
  );
}

const moved = (tx: number, ty: number): PictureEffect => ({
  type: "transform",
  sx: 1,
  sy: 1,
  kx: 0,
  ky: 0,
  tx: tx * pixel,
  ty: ty * pixel,
});
const red = { fillType: "solid", color: "FF0000" } as const;

// Columns are title, effects, expected rows and further recipe members. An offset of 0.5 by 0.5 on
// four by two pixels moves the copy 2 right and 1 down. With the shape turned by 90 degrees, a
// shadow that falls to the right on the page has to lie above the unturned picture, hence two rows
// of "k" on top.
test.each<[string, readonly PictureEffect[], readonly string[], Partial<ImageEffectRecipe>?]>([
  [
    "a shadow alone leaves only the shadow",
    [{ type: "shadow", inner: false, shadow }],
    ["kkkk", "kkkk"],
  ],
  [
    "and beside the picture lies under it",
    beside({ type: "shadow", inner: false, shadow }),
    ["rrbbkk", "rrbbkk"],
  ],
  [
    "a shadow that does not turn with its shape falls the same way on the page",
    beside({ type: "shadow", inner: false, shadow: { ...shadow, rotWithShape: false } }),
    ["kkkk", "kkkk", "rrbb", "rrbb"],
    { hostRotation: 90 },
  ],
  [
    "nor is it mirrored",
    beside({ type: "shadow", inner: false, shadow: { ...shadow, rotWithShape: false } }),
    ["kkrrbb", "kkrrbb"],
    { hostFlipH: true },
  ],
  [
    "an inner shadow lies where the picture moved away",
    [{ type: "shadow", inner: true, shadow }],
    ["kk..", "kk.."],
  ],
  [
    "a reflection is nearest at the edge that mirrors",
    beside({ type: "reflection", reflection }),
    ["rrbb", "rrbb", "rrbb", "...."],
  ],
  [
    "an offset counts in pictures",
    beside({ type: "relativeOffset", tx: 0.5, ty: 0.5 }),
    ["rrbb..", "rrbbbb", "..rrbb"],
  ],
  [
    "mirrored about the corner",
    [{ type: "transform", sx: -1, sy: 1, kx: 0, ky: 0, tx: 0, ty: 0 }],
    ["bbrr", "bbrr"],
  ],
  ["flattened", [{ type: "transform", sx: 0, sy: 1, kx: 0, ky: 0, tx: 0, ty: 0 }], [".", "."]],
  [
    "no blur, no change",
    [
      { type: "blur", radius: 0, grow: true },
      { type: "softEdge", radius: 0 },
    ],
    ["rrbb", "rrbb"],
  ],
  [
    "outset by a pixel all around",
    [{ type: "alphaOutset", radius: pixel }],
    [".kkkk.", "krrbbk", "krrbbk", ".kkkk."],
  ],
  [
    "a fill covers the picture, not what was added to it",
    [...beside(moved(2, 0)), { type: "fill", fill: red }],
    ["rrrr..", "rrrr.."],
  ],
  [
    "only where both have colour",
    [{ type: "fillOverlay", blend: "mult", fill: red }],
    ["rrkk", "rrkk"],
  ],
  ["screened", [{ type: "fillOverlay", blend: "screen", fill: red }], ["rrmm", "rrmm"]],
  [
    "masked by a copy of itself",
    [{ type: "alphaMod", container: { kind: "tree", effects: [moved(1, 0)] } }],
    [".rbb", ".rbb"],
  ],
  [
    "a named container, found where it was defined",
    [
      {
        type: "definitions",
        work: 5,
        containers: [{ kind: "tree", name: "a", effects: [moved(0, 1)] }],
      },
      {
        type: "blend",
        blend: "lighten",
        container: { kind: "tree", effects: [{ type: "reference", reference: "a" }] },
      },
    ],
    ["rrbb", "rrbb", "rrbb"],
  ],
  [
    "a duotone among the effects replaces the recipe's",
    [{ type: "duotone", clr1: "FF0000", clr2: "FF0000" }],
    ["rrrr", "rrrr"],
    { duotone: { clr1: "0000FF", clr2: "0000FF" } },
  ],
])("%s", (_name, effects, expected, more) => {
  const recipe = { effects, ...more };
  const result = runImageEffects(picture(), recipe);
  expect(draw(result)).toEqual(expected);
  const { width, height, frame } = planImageEffects(recipe, picture());
  // The frame is compared as well, because two results of equal size can still place the picture
  // differently.
  expect({ width, height, frame }).toEqual({
    width: result.width,
    height: result.height,
    frame: result.frame,
  });
});

function redSquare(side: number) {
  const data = new Uint8ClampedArray(side * side * 4);
  for (let at = 0; at < data.length; at += 4) data.set([255, 0, 0, 255], at);
  return { data, width: side, height: side };
}

test("a blur spreads what is there without darkening or losing it", () => {
  const effects: PictureEffect[] = [{ type: "blur", radius: 6 * pixel, grow: true }];
  const { data, width, frame } = runImageEffects(redSquare(20), { effects });
  // 20 pixels plus 6 on either side make 32, and the picture now starts at 6.
  expect([width, frame.x]).toEqual([32, 6]);
  let opacity = 0;
  for (let at = 0; at < data.length; at += 4) {
    opacity += data[at + 3]! / 255;
    // Colour must stay pure red even where alpha is low; blurring colour without weighing it by
    // alpha would mix in the black of transparent pixels.
    if (data[at + 3]! > 0) expect([...data.subarray(at, at + 3)]).toEqual([255, 0, 0]);
  }
  // The square has 400 opaque pixels, and spreading them must keep that sum. A precision of -1
  // tolerates a difference of less than 5, enough for rounding to bytes.
  expect(opacity).toBeCloseTo(400, -1);
});

test("a soft edge fades from nothing at the rim to the whole picture within its radius", () => {
  const effects: PictureEffect[] = [{ type: "softEdge", radius: 6 * pixel }];
  const { data, width } = runImageEffects(redSquare(20), { effects });
  // The left half of a middle row, from the rim inwards. Being equal to its sorted copy means that
  // alpha never falls on the way in.
  const row = Array.from({ length: 10 }, (_, x) => data[(10 * width + x) * 4 + 3]!);
  expect(row).toEqual(row.toSorted((one, other) => one - other));
  expect(row[0]).toBeLessThan(64);
  // Index 6 is the first pixel whose whole width lies at least 6 pixels from the rim.
  expect(row[6]).toBe(255);
});
