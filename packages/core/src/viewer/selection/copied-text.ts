// The marked part of a document as text, put together unit by unit.

import type { RunLooks } from "../document-format.ts";
import type { TextRun } from "../text-matcher.ts";
import { CopiedHtml } from "./copied-html.ts";
import { comparePlaces, type TextPlace, type TextRange } from "./text-place.ts";
import type { TextReading, UnitText } from "./unit-text.ts";

/**
 * Some text stands beside the text proper. Only that is marked in which the range begins or
 * ends.
 */
export interface MarkedText extends TextRange {
  /**
   * The aside in which that end of the range lies, or undefined if it lies in the text proper.
   */
  readonly startsAside: string | undefined;
  readonly endsAside: string | undefined;
}

export function isMarkedAside(
  { start, end, startsAside, endsAside }: MarkedText,
  unit: number,
  aside: string | undefined,
): boolean {
  if (aside === undefined) return true;
  // The unit must match too: a range that starts in the aside "footer" of unit 2 and ends in the
  // text of unit 5 leaves out the "footer" of units 3 to 5.
  return (
    (unit === start.unit && aside === startsAside) || (unit === end.unit && aside === endsAside)
  );
}

/** Nothing where nobody knows it. */
export type LooksOf<Run extends TextRun> = (run: Run, unit: number) => RunLooks | undefined;

export interface Copy {
  readonly text: string;
  /** Nothing where only the text is known. */
  readonly html: string;
}

export class CopiedText<Run extends TextRun> {
  readonly #marked: MarkedText;
  readonly #reading: TextReading<Run>;
  readonly #text: JoinedRuns<Run>;
  /**
   * Deleted text is joined apart, so that it never mixes with the rest; it becomes the copy when
   * no other text was marked.
   */
  readonly #deleted: JoinedRuns<Run>;

  constructor(marked: MarkedText, reading: TextReading<Run>, looksOf: LooksOf<Run>) {
    this.#marked = marked;
    this.#reading = reading;
    this.#text = new JoinedRuns(reading, looksOf);
    this.#deleted = new JoinedRuns(reading, looksOf);
  }

  /** Called when all has been added. */
  end(): Copy {
    const text = this.#text.end();
    return text.text === "" ? this.#deleted.end() : text;
  }

  /** Units come one after the other. */
  add(unit: number, { runs }: Pick<UnitText<Run>, "runs">): void {
    const { start, end } = this.#marked;
    // Taken off its object and called alone, so asideOf can't rely on `this`.
    const { asideOf } = this.#reading;
    // Cuts just the runs that hold an end of the range. From run 1, letter 2 to run 3, letter 4,
    // run 1 loses its first two letters, run 2 stays whole and run 3 keeps its first four.
    const letterIn = ({ unit: own, run, letter }: TextPlace, at: number, otherwise: number) =>
      own === unit && run === at ? letter : otherwise;
    for (const [at, run] of runs.entries()) {
      const { length } = run.text;
      if (comparePlaces({ unit, run: at, letter: length }, start) < 0) continue;
      // Leaving the loop here needs runs in reading order.
      if (comparePlaces({ unit, run: at, letter: 0 }, end) > 0) break;
      if (!isMarkedAside(this.#marked, unit, asideOf(run))) continue;
      const text = run.text.slice(letterIn(start, at, 0), letterIn(end, at, length));
      const isDeleted = this.#reading.changeOf?.(run) === "deletion";
      // A run that the range merely touches gives "" and is dropped, or it would bring in a
      // separator and become the run that the next one is joined to.
      if (text !== "") (isDeleted ? this.#deleted : this.#text).add(run, text, unit);
    }
  }
}

class JoinedRuns<Run extends TextRun> {
  readonly #reading: TextReading<Run>;
  readonly #looksOf: LooksOf<Run>;
  readonly #parts: string[] = [];
  readonly #html = new CopiedHtml();
  #last: Run | undefined;

  constructor(reading: TextReading<Run>, looksOf: LooksOf<Run>) {
    this.#reading = reading;
    this.#looksOf = looksOf;
  }

  end(): Copy {
    // Asking twice is no use: a copy of one paragraph has empty HTML the second time.
    return { text: this.#parts.join(""), html: this.#html.end() };
  }

  add(run: Run, text: string, unit: number): void {
    const between = this.#last ? this.#reading.textBetween(this.#last, run) : "";
    this.#parts.push(between, text);
    const looks = this.#looksOf(run, unit);
    if (looks) this.#html.add(text, looks, between);
    // Remembered even if the looks are unknown, so the text stays complete while the HTML lacks
    // that run.
    this.#last = run;
  }
}
