// Where on their page cells stand that hold something placed by the page. That is known only
// after they were filled, and may change what they hold: then they are filled once more.

import type { BlockNode } from "../paragraph/paragraph-node.ts";
import { cellsWithPageFloats } from "../tables/story-floating-tables.ts";
import { isSamePoint, type PointPt } from "../text/rects.ts";

/** Floats may move the cells that they belong to: the last try stands. */
const MOST_TRIES = 4;

export class CellPlaces {
  readonly #places = new Map<string, PointPt>();
  #moves = 0;

  /** How often cells had found or changed their place. */
  get moves(): number {
    return this.#moves;
  }

  /** The place of a cell's text, by the name of its flow. */
  of(flowDomainId: string): PointPt | undefined {
    return this.#places.get(flowDomainId);
  }

  settle<Result>(layOut: () => Result, blocksOf: (result: Result) => readonly BlockNode[]): Result {
    for (let tries = 1; ; tries += 1) {
      const result = layOut();
      const moved = cellsWithPageFloats(blocksOf(result)).filter(
        ([name, place]) => !isSamePoint(this.#places.get(name), place),
      );
      if (moved.length === 0 || tries === MOST_TRIES) return result;
      for (const [name, place] of moved) this.#places.set(name, place);
      this.#moves += 1;
    }
  }
}
