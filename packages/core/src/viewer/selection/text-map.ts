// Where the text of a unit stands, and which of its letters a pointer means. White space
// counts as the nearest place in the nearest line: first the nearest region is looked for,
// a column, a cell or a box, and then a line in it.

import type { Point } from "../../canvas/affine.ts";
import type { Rect } from "../../drawingml/drawing-records.ts";
import { rectAround } from "../../drawingml/rect-bounds.ts";
import type { RunPlace } from "./text-place.ts";

/** A plane in which lines lie level, however they stand on the unit. */
export interface TextPlane {
  /** The point is given in shares of the unit. There is no answer where the plane is not seen. */
  toPlane(point: Point): Point | undefined;
}

/** The gap before a letter, or behind the last one. */
interface LetterEdge {
  readonly letter: number;
  readonly x: number;
  /** Where letters stand one above the other within their line. */
  readonly y?: number | undefined;
}

/** What a format tells of a run, in the order of its runs. */
export interface RunBox {
  /** The same for all runs that can share a line. */
  readonly plane: TextPlane;
  /** The box of the run in the plane. It is as high as the line. */
  readonly box: Rect;
  /** The same for runs that flow in one column, cell or box. */
  readonly region: string;
  /** What the run's paragraph or box has to itself. */
  readonly regionBox: Rect;
  /** Of runs that lie over each other, the highest is meant, or the last one. */
  readonly paintOrder?: number;
  edges(): readonly LetterEdge[];
}

interface Region {
  readonly key: string;
  readonly plane: TextPlane;
  box: Rect;
  readonly runs: number[];
}

export class TextMap {
  readonly #boxes: readonly RunBox[];
  readonly #regions: readonly Region[];
  readonly #regionOf: readonly Region[];

  constructor(boxes: readonly RunBox[]) {
    this.#boxes = boxes;
    const regions: Region[] = [];
    this.#regionOf = boxes.map(({ region: key, plane, regionBox: box }, run) => {
      const last = regions.at(-1);
      // What stands before a table and after it is no region together.
      if (last?.key === key && last.plane === plane) {
        last.box = rectAround(last.box, box);
        last.runs.push(run);
        return last;
      }
      const region = { key, plane, box, runs: [run] };
      regions.push(region);
      return region;
    });
    this.#regions = regions;
  }

  /**
   * The gap between two letters that is nearest, or the place before the letter itself. Beside
   * the letters only those runs count that are meant, if there are any.
   */
  placeAt(
    point: Point,
    isMeant: (run: number) => boolean,
    wanted: "gap" | "letter" = "gap",
  ): RunPlace | undefined {
    const places = new Map<TextPlane, Point | undefined>();
    const inPlane = (plane: TextPlane) => {
      if (!places.has(plane)) places.set(plane, plane.toPlane(point));
      return places.get(plane);
    };
    let hit = -1;
    let highest = 0;
    for (const [run, { plane, box, paintOrder = 0 }] of this.#boxes.entries()) {
      const there = inPlane(plane);
      if (paintOrder < highest || !there || distance(there, box) > 0) continue;
      [hit, highest] = [run, paintOrder];
    }
    if (hit >= 0) return this.#placeIn(hit, inPlane(this.#boxes[hit]!.plane)!, wanted);

    const near = this.#regions.filter(({ runs }) => runs.some(isMeant));
    let best: { readonly region: Region; readonly there: Point } | undefined;
    let least = Number.POSITIVE_INFINITY;
    for (const region of near.length > 0 ? near : this.#regions) {
      const there = inPlane(region.plane);
      if (!there) continue;
      // If two regions lie over each other, the smaller one is meant.
      const own = distance(there, region.box) + 1e-9 * region.box.w * region.box.h;
      if (own >= least) continue;
      least = own;
      best = { region, there };
    }
    return best && this.#nearestOf(best.region.runs, best.there, wanted);
  }

  /** The place above or below; nothing at the unit's end. */
  placeInNextLine({ run, letter }: RunPlace, step: 1 | -1, x: number): RunPlace | undefined {
    const [first, last] = this.#lineAround(this.#inside(run));
    const next = step > 0 ? last + 1 : first - 1;
    if (!this.#boxes[next]) return undefined;
    const place = this.placeInLine(next, x);
    return place.run === run && place.letter === letter ? undefined : place;
  }

  /** The place lies in the line of a run. */
  placeInLine(run: number, x: number): RunPlace {
    const [first, last] = this.#lineAround(this.#inside(run));
    const runs = Array.from({ length: last - first + 1 }, (_, index) => first + index);
    const { y, h } = this.#boxes[first]!.box;
    return this.#nearestOf(runs, { x, y: y + h / 2 });
  }

  /** The first and the last place of a line. */
  lineEnds(run: number): readonly [RunPlace, RunPlace] {
    const [first, last] = this.#lineAround(this.#inside(run));
    const end = Math.max(...this.#boxes[last]!.edges().map(({ letter }) => letter));
    return [
      { run: first, letter: 0 },
      { run: last, letter: end },
    ];
  }

  /** Where a place lies along its line. */
  xOf({ run, letter }: RunPlace): number {
    const { box, edges } = this.#boxes[this.#inside(run)]!;
    return edges().find((edge) => edge.letter >= letter)?.x ?? box.x + box.w;
  }

  /** Where the lines lead on the unit: most of them from side to side. */
  courseOf({ run }: RunPlace): "level" | "down" | "up" {
    const { plane } = this.#boxes[this.#inside(run)]!;
    const from = plane.toPlane({ x: 0.5, y: 0.5 });
    const below = plane.toPlane({ x: 0.5, y: 0.6 });
    if (!from || !below) return "level";
    const [along, across] = [below.x - from.x, below.y - from.y];
    if (Math.abs(along) <= Math.abs(across)) return "level";
    return along > 0 ? "down" : "up";
  }

  isRightToLeft({ run }: RunPlace): boolean {
    const edges = this.#boxes[this.#inside(run)]!.edges();
    return (edges[0]?.x ?? 0) > (edges.at(-1)?.x ?? 0);
  }

  get isEmpty(): boolean {
    return this.#boxes.length === 0;
  }

  #inside(run: number): number {
    return Math.min(run, this.#boxes.length - 1);
  }

  #lineAround(run: number): readonly [first: number, last: number] {
    const { box } = this.#boxes[run]!;
    const isOnLine = (other: number) => {
      const one = this.#boxes[other];
      return (
        one !== undefined &&
        this.#regionOf[other] === this.#regionOf[run] &&
        Math.abs(one.box.y + one.box.h - box.y - box.h) < box.h / 4
      );
    };
    let [first, last] = [run, run];
    while (isOnLine(first - 1)) first--;
    while (isOnLine(last + 1)) last++;
    return [first, last];
  }

  /** Lines come before what stands beside the point. */
  #nearestOf(runs: readonly number[], there: Point, wanted?: "gap" | "letter"): RunPlace {
    let nearest = runs[0]!;
    let [leastUp, leastAlong] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
    for (const run of runs) {
      const { x, y, w, h } = this.#boxes[run]!.box;
      const [up, along] = [gap(there.y, y, h), gap(there.x, x, w)];
      if (up > leastUp || (up === leastUp && along >= leastAlong)) continue;
      [nearest, leastUp, leastAlong] = [run, up, along];
    }
    return this.#placeIn(nearest, there, wanted);
  }

  #placeIn(run: number, { x, y }: Point, wanted: "gap" | "letter" = "gap"): RunPlace {
    const edges = this.#boxes[run]!.edges();
    if (wanted === "letter") {
      const under = edges.find(({ x: start }, index) => {
        const end = edges[index + 1]?.x ?? start;
        return x >= Math.min(start, end) && x < Math.max(start, end);
      });
      if (under) return { run, letter: under.letter };
    }
    let letter = 0;
    let least = Number.POSITIVE_INFINITY;
    for (const edge of edges) {
      const away = Math.abs(edge.x - x) + (edge.y === undefined ? 0 : Math.abs(edge.y - y));
      if (away >= least) continue;
      least = away;
      letter = edge.letter;
    }
    return { run, letter };
  }
}

/** How far a value lies outside of a stretch. */
function gap(value: number, start: number, length: number): number {
  return Math.max(start - value, 0, value - start - length);
}

function distance({ x, y }: Point, box: Rect): number {
  return Math.hypot(gap(x, box.x, box.w), gap(y, box.y, box.h));
}
