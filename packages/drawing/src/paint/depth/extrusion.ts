// The body of a solid: its silhouette, swept from the near side to the far one. It is painted
// where the camera shows it, in one colour, and then the near side covers most of it.

import type { Point } from "@orvane/core/canvas/affine";
import type { Context2d } from "@orvane/core/canvas/context-2d";
import { type Projection, projectPoint } from "@orvane/core/canvas/projection";
import type { Ring } from "@orvane/core/drawingml/glyph-contours";
import type { Scene } from "./scene.ts";

/** One path without seams. Every part of it turns the same way, so that none cancels another. */
export function traceExtrusion(
  context: Context2d,
  { near, far }: Scene,
  outline: readonly Ring[],
): void {
  context.beginPath();
  const front = addSide(context, near, outline);
  const back = addSide(context, far, outline);
  for (const [index, ring] of front.entries()) addBand(context, ring, back[index]!);
}

/** All sides that face the same way are one piece: between slivers there would be seams. */
function addBand(context: Context2d, front: Ring, back: Ring): void {
  const sideAt = (index: number) => {
    const [from, to] = [index % front.length, (index + 1) % front.length];
    return [front[from]!, front[to]!, back[to]!, back[from]!];
  };
  const turns = front.map((_, index) => signedArea(sideAt(index)) < 0);
  const first = Math.max(
    0,
    turns.findIndex((turn, index) => turn !== turns.at(index - 1)),
  );
  for (let from = first; from < first + front.length; ) {
    const isBackwards = turns[from % front.length]!;
    let to = from + 1;
    while (to < first + front.length && turns[to % front.length] === isBackwards) to++;
    const places = Array.from({ length: to - from + 1 }, (_, at) => (from + at) % front.length);
    const band = [
      ...places.map((place) => front[place]!),
      ...places.reverse().map((place) => back[place]!),
    ];
    addRing(context, band, isBackwards);
    from = to;
  }
}

/** Adds what the camera shows of an outline on a plane to the path, and answers it. */
export function addSide(
  context: Context2d,
  plane: Projection,
  outline: readonly Ring[],
): readonly Ring[] {
  const rings = outline.map((ring) => ring.map((point) => projectPoint(plane, point) ?? point));
  const isMirrored = rings.reduce((area, ring) => area + signedArea(ring), 0) < 0;
  for (const ring of rings) addRing(context, ring, isMirrored);
  return rings;
}

function signedArea(ring: Ring): number {
  let area = 0;
  let last: Point = ring.at(-1)!;
  for (const point of ring) {
    area += last.x * point.y - point.x * last.y;
    last = point;
  }
  return area;
}

function addRing(context: Context2d, ring: Ring, backwards: boolean): void {
  for (let index = 0; index < ring.length; index++) {
    const { x, y } = ring[backwards ? ring.length - 1 - index : index]!;
    if (index === 0) context.moveTo(x, y);
    else context.lineTo(x, y);
  }
  context.closePath();
}
