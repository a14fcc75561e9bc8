/*
 * Bends a level line of text along an arch preset and samples the direction of its frames across
 * the width.
 */
import { expect, test } from "vitest";
import { textWarpOf } from "./text-warp-presets.ts";
import { bendAlongPath } from "./warp-bends.ts";

test.each(["textArchUp", "textArchDown"])(
  "no letter turns back at the end of a flat %s",
  (name) => {
    const warp = textWarpOf(name);
    if (warp?.kind !== "paths") throw new Error("The text runs along a path");
    const ink = { x: 0, y: 0, w: 390, h: 30 };
    const bend = bendAlongPath(warp.paths[0]!, ink, ink, { x: 0, y: 0, w: 400, h: 60 }, "ctr");
    // Samples run from 5 to 385, inside the ink. A frame passes if it points rightwards at less
    // than 45 degrees.
    const directions = Array.from({ length: 39 }, (_, letter) => bend(5 + letter * 10));
    // A flat arch is nowhere steep for long.
    expect(directions.map(({ a, b }) => Math.abs(b) < a)).toEqual(directions.map(() => true));
  },
);
