/*
 * Strokes random paths on an offscreen canvas and looks for ink outside the box worked out for
 * them. Each seed gives one run its transform, pen and path, all set through the recording
 * context. The box is taken just before the stroke, under the same transform, and the pixels are
 * read back afterwards. A box that is too large passes.
 */
import { expect, test } from "vitest";
import { contextEnclosureBox, enclosureRecordingContext } from "./recording-context.ts";

const side = 300;
/** Pixels by which the rasteriser may put an edge wrong. */
const rounding = 1 / 4;

/** Numbers from 0 to 1 that are the same in every run. */
function seededRandom(seed: number): () => number {
  let state = seed;
  return () => {
    // The shift by 0 makes the signed sum a whole number from 0 to 2 ** 32 - 1, so the result
    // stays below 1 and `pick` can't index past its choices.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / 2 ** 32;
  };
}

test("every pixel that is painted lies inside the enclosure box", () => {
  const context = new OffscreenCanvas(side, side).getContext("2d", { willReadFrequently: true });
  if (!context) throw new Error("No 2D context");
  for (let seed = 1; seed <= 1000; seed++) {
    const random = seededRandom(seed);
    const pick = <Choice>(...choices: Choice[]): Choice =>
      choices[Math.floor(random() * choices.length)]!;
    // Multiples of 10 from -40 to 40, so few that points can coincide and leave segments without
    // length.
    const place = () => Math.round(random() * 8) * 10 - 40;
    const recording = enclosureRecordingContext(context);
    context.reset();
    const turn = random() * 7;
    const transform = () => {
      recording.setTransform(1, 0, 0, 1, side / 2, side / 2);
      recording.rotate(turn);
      // Both scales are at least 0.5 in size, so the determinant is never 0, for which
      // `pathEnclosureBox` throws.
      recording.transform(0.5 + random(), 0, random() - 0.5, pick(-1, 1) * (0.5 + random()), 0, 0);
    };
    transform();
    recording.lineWidth = 3 + random() * 20;
    recording.lineCap = pick("butt", "round", "square");
    recording.lineJoin = pick("miter", "round", "bevel");
    recording.miterLimit = pick(1, 2, 10);
    recording.setLineDash(pick([], [], [12, 7], [0, 15], [1, 30]));
    recording.beginPath();
    recording.moveTo(place(), place());
    const calls: string[] = [];
    // The count is a fraction: 2.4 gives three calls, at 2.4, 1.4 and 0.4.
    for (let count = 1 + random() * 5; count > 0; count--) {
      const [name, args] = pick<() => [keyof CanvasPath, unknown[]]>(
        () => ["moveTo", [place(), place()]],
        () => ["lineTo", [place(), place()]],
        () => ["lineTo", [place(), place()]],
        () => ["quadraticCurveTo", [place(), place(), place(), place()]],
        () => ["bezierCurveTo", [place(), place(), place(), place(), place(), place()]],
        () => ["closePath", []],
        () => ["rect", [place(), place(), place(), place()]],
        () => ["roundRect", [place(), place(), 50, 30, 10]],
        () => [
          "arc",
          [place(), place(), 5 + random() * 40, random() * 7, random() * 7, pick(true, false)],
        ],
        () => [
          "ellipse",
          [
            place(),
            place(),
            random() * 40,
            pick(0, 30),
            random() * 7,
            random() * 7,
            random() * 7,
            pick(true, false),
          ],
        ],
      )();
      Reflect.apply(recording[name], recording, args);
      calls.push(`${name}(${args.join(", ")})`);
    }
    // A stroke is as wide as the transform of its own moment makes it.
    if (random() < 0.3) transform();
    const box = contextEnclosureBox(recording);
    recording.stroke();

    const { data } = context.getImageData(0, 0, side, side);
    // Without a box, any ink beyond pixel 0, 0 fails the run.
    const { x, y, w, h } = box ?? { x: 0, y: 0, w: 0, h: 0 };
    const [left, right] = [Math.floor(x - rounding), Math.ceil(x + w + rounding)];
    const [top, bottom] = [Math.floor(y - rounding), Math.ceil(y + h + rounding)];
    const outside: string[] = [];
    // Visits the alpha bytes alone: byte 1207 belongs to pixel 301, which is column 1 of row 1.
    for (let at = 3; at < data.length; at += 4) {
      if (data[at] === 0) continue;
      const column = ((at - 3) / 4) % side;
      const row = Math.floor((at - 3) / 4 / side);
      if (column < left || column >= right || row < top || row >= bottom) {
        outside.push(`${column}, ${row}: ${data[at]}`);
      }
    }
    // Only `outside` can differ; the rest is there to show the failing run.
    expect({ seed, calls, box, outside }).toEqual({ seed, calls, box, outside: [] });
  }
});
