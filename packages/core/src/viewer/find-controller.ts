// Searches the text of a document unit by unit and steps through what was found. The
// runs of a unit are collected when a search first needs them; renders replace them with
// the ones that were painted.

import type { TextChange } from "../models/deleted-revision.ts";
import { pauses } from "../next-task.ts";
import {
  type FindOptions,
  findTextMatches,
  type MatchSlice,
  type PassageTest,
  type TextMatch,
  type TextRun,
} from "./text-matcher.ts";
import { findInBothTexts } from "./text-under-review.ts";

export interface FindHooks<Run extends TextRun, Location> {
  count(): number;
  collectRuns(unit: number): Promise<readonly Run[]>;
  /** The unit as the viewer's users know it. */
  location(unit: number): Location;
  /** Whether a match can be seen; by default all can. */
  acceptMatch?(runs: readonly Run[], match: TextMatch): boolean;
  /** Whether the unit is searched; by default all are. */
  includeUnit?(unit: number): boolean;
  readonly startsPassage?: PassageTest<Run>;
  /** What a tracked change did to the run, while changes are shown. */
  readonly changeOf?: (run: Run) => TextChange | undefined;
}

export interface FindMatch<Location> {
  readonly matchIndex: number;
  readonly text: string;
  readonly location: Location;
}

export interface FindHighlight {
  readonly slices: readonly MatchSlice[];
  readonly active: boolean;
}

interface UnitMatch extends TextMatch {
  readonly unit: number;
}

export class FindController<Run extends TextRun, Location> {
  readonly #hooks: FindHooks<Run, Location>;
  #runs = new Map<number, readonly Run[]>();
  #matches: readonly UnitMatch[] = [];
  #activeIndex = -1;
  /** Raised by whatever makes a running search pointless. */
  #generation = 0;

  constructor(hooks: FindHooks<Run, Location>) {
    this.#hooks = hooks;
  }

  get matches(): FindMatch<Location>[] {
    return this.#matches.map((_, index) => this.#publicMatch(index));
  }

  get activeUnit(): number | undefined {
    return this.#matches[this.#activeIndex]?.unit;
  }

  unitRuns(unit: number): readonly Run[] | undefined {
    return this.#runs.get(unit);
  }

  setUnitRuns(unit: number, runs: readonly Run[]): void {
    this.#runs.set(unit, runs);
  }

  unitHighlights(unit: number): FindHighlight[] {
    const highlights: FindHighlight[] = [];
    for (const [index, match] of this.#matches.entries()) {
      if (match.unit !== unit) continue;
      highlights.push({ slices: match.slices, active: index === this.#activeIndex });
    }
    return highlights;
  }

  invalidate(): void {
    this.#generation++;
    this.#runs.clear();
    this.#matches = [];
    this.#activeIndex = -1;
  }

  /** Empty for a search that a later one has overtaken. */
  async find(query: string, options: FindOptions = {}): Promise<FindMatch<Location>[]> {
    if (query === "") {
      this.invalidate();
      return [];
    }
    const generation = ++this.#generation;
    const units = Array.from({ length: this.#hooks.count() }, (_, unit) => unit).filter(
      (unit) => this.#hooks.includeUnit?.(unit) ?? true,
    );
    for (const unit of units) {
      if (this.#runs.has(unit)) continue;
      let collected: readonly Run[];
      try {
        collected = await this.#hooks.collectRuns(unit);
      } catch (error) {
        if (generation !== this.#generation) return [];
        throw error;
      }
      if (generation !== this.#generation) return [];
      // What a render has brought meanwhile is what the reader sees.
      if (!this.#runs.has(unit)) this.#runs.set(unit, collected);
    }
    const matches: UnitMatch[] = [];
    const pause = pauses();
    for (const unit of units) {
      for (const match of this.#matchUnit(unit, query, options)) matches.push(match);
      const rest = pause();
      if (rest) await rest;
      if (generation !== this.#generation) return [];
    }
    this.#matches = matches;
    this.#activeIndex = -1;
    return this.matches;
  }

  /** The match after the active one, or the first from a unit on; after the last comes the first. */
  next(from = 0): FindMatch<Location> | undefined {
    return this.#activate(this.#activeIndex < 0 ? this.#firstFrom(from) : this.#activeIndex + 1);
  }

  prev(from = 0): FindMatch<Location> | undefined {
    return this.#activate((this.#activeIndex < 0 ? this.#firstFrom(from) : this.#activeIndex) - 1);
  }

  #firstFrom(from: number): number {
    return Math.max(
      0,
      this.#matches.findIndex(({ unit }) => unit >= from),
    );
  }

  #activate(index: number): FindMatch<Location> | undefined {
    const count = this.#matches.length;
    if (count === 0) return undefined;
    this.#activeIndex = (index + count) % count;
    return this.#publicMatch(this.#activeIndex);
  }

  #matchUnit(unit: number, query: string, options: FindOptions): UnitMatch[] {
    const runs = this.#runs.get(unit) ?? [];
    const { startsPassage, changeOf = () => undefined } = this.#hooks;
    const find = (read: readonly Run[]) => findTextMatches(read, query, options, startsPassage);
    return findInBothTexts(runs, changeOf, find)
      .filter((match) => this.#hooks.acceptMatch?.(runs, match) ?? true)
      .map((match) => ({ unit, ...match }));
  }

  #publicMatch(matchIndex: number): FindMatch<Location> {
    const { text, unit } = this.#matches[matchIndex]!;
    return { matchIndex, text, location: this.#hooks.location(unit) };
  }
}
