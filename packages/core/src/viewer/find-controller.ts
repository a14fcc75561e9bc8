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
  readonly startsPassage?: PassageTest<Run> | undefined;
  /** What a tracked change did to the run, while changes are shown. */
  readonly changeOf?: ((run: Run) => TextChange | undefined) | undefined;
  /** What the run stands in beside the text proper, as in a header. */
  asideOf?(run: Run): string | undefined;
  /** Whether a passage of one unit goes on in the next, where the second run stands. */
  goesOn?: PassageTest<Run> | undefined;
  /** Whether the text goes on behind the run as if it weren't there. */
  isApart?: ((run: Run) => boolean) | undefined;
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
  /** The slices of its end, if that stands in the next unit. */
  readonly rest?: readonly MatchSlice[];
}

/** So much longer than what is looked for may a match be that two units share. */
const LONGER = 200;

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
      const isRest = match.unit === unit - 1;
      const slices = isRest ? match.rest : match.unit === unit ? match.slices : undefined;
      if (slices) highlights.push({ slices, active: index === this.#activeIndex });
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
      matches.push(...this.#matchEnd(unit, query, options));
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
    return this.#matchRuns(runs, query, options, this.#hooks.startsPassage)
      .filter((match) => this.#hooks.acceptMatch?.(runs, match) ?? true)
      .map((match) => ({ unit, ...match }));
  }

  #matchRuns(
    runs: readonly Run[],
    query: string,
    options: FindOptions,
    startsPassage?: PassageTest<Run>,
  ): readonly TextMatch[] {
    const { changeOf = () => undefined, isApart } = this.#hooks;
    return findInBothTexts(runs, changeOf, (read) =>
      findTextMatches(read, query, options, startsPassage, isApart),
    );
  }

  /** What begins at the end of a unit and ends in the next one, past headers and notes. */
  #matchEnd(unit: number, query: string, options: FindOptions): UnitMatch[] {
    const { startsPassage, asideOf = () => undefined, goesOn } = this.#hooks;
    const runs = this.#runs.get(unit) ?? [];
    const next = this.#runs.get(unit + 1) ?? [];
    const isProper = (run: Run) => asideOf(run) === undefined;
    const last = runs.findLastIndex(isProper);
    const first = next.findIndex(isProper);
    if (last < 0 || first < 0 || !goesOn?.(runs[last]!, next[first]!)) return [];
    const most = query.length + LONGER;
    let from = last;
    for (let length = runs[last]!.text.length; from > 0 && length < most; from -= 1) {
      if (startsPassage?.(runs[from - 1]!, runs[from]!)) break;
      length += runs[from - 1]!.text.length;
    }
    let to = first + 1;
    for (let length = next[first]!.text.length; to < next.length && length < most; to += 1) {
      if (startsPassage?.(next[to - 1]!, next[to]!)) break;
      length += next[to]!.text.length;
    }
    const shared = [...runs.slice(from, last + 1), ...next.slice(first, to)];
    const border = last + 1 - from;
    return this.#matchRuns(shared, query, options).flatMap((match) => {
      const slices = match.slices.filter(({ runIndex }) => runIndex < border);
      const rest = match.slices.filter(({ runIndex }) => runIndex >= border);
      if (slices.length === 0 || rest.length === 0) return [];
      const moved = (by: number) => (slice: MatchSlice) => ({
        ...slice,
        runIndex: slice.runIndex + by,
      });
      return {
        text: match.text,
        unit,
        slices: slices.map(moved(from)),
        rest: rest.map(moved(first - border)),
      };
    });
  }

  #publicMatch(matchIndex: number): FindMatch<Location> {
    const { text, unit } = this.#matches[matchIndex]!;
    return { matchIndex, text, location: this.#hooks.location(unit) };
  }
}
