// A line that holds nothing but text. A long document has thousands of them, and few are ever
// seen. Pagination only has to know how high they are, so their letters get their places when
// somebody first reads these.

import type { RectPt } from "../rects.ts";
import type { TextRange } from "../shaping/shaping-records.ts";
import type { LineLeading, NoteReference, PlacedLine, RetainedLine } from "./placement-records.ts";

/** What is known of a line before its text has a place. */
export interface TextLineFacts extends LineLeading {
  readonly range: TextRange;
  readonly topPt: number;
  readonly baselinePt: number;
  readonly advancePt: number;
  readonly endsWithBreak?: boolean;
  readonly wrapBounds?: RectPt;
  readonly notes: readonly NoteReference[];
}

/** The text of a run, or the number of a note that is spoken of between two. */
export type ReadText = string | { readonly noteNumber: string };

/** What a line is made of until somebody asks where its letters stand. */
export interface UnplacedLine {
  place(): PlacedLine;
  /** The text run by run, as it is read; nothing where only places tell how it is. */
  readTexts(): readonly ReadText[] | undefined;
}

export class TextLine implements TextLineFacts {
  readonly range: TextRange;
  readonly topPt: number;
  readonly baselinePt: number;
  readonly advancePt: number;
  readonly endsWithBreak: boolean | undefined;
  readonly gridAfterLeadingPt: number | undefined;
  readonly pageEdgeOverhangPt: number | undefined;
  readonly wrapBounds: RectPt | undefined;
  readonly notes: readonly NoteReference[];
  /** Lines have them that are put together from several, or stand behind upright rules. */
  declare readonly wrapFragments?: undefined;
  declare readonly barTabRules?: undefined;
  /** What the places are worked out from is let go once they are known. */
  #text: PlacedLine | UnplacedLine;

  constructor(facts: TextLineFacts, text: UnplacedLine) {
    this.range = facts.range;
    this.topPt = facts.topPt;
    this.baselinePt = facts.baselinePt;
    this.advancePt = facts.advancePt;
    this.endsWithBreak = facts.endsWithBreak;
    this.gridAfterLeadingPt = facts.gridAfterLeadingPt;
    this.pageEdgeOverhangPt = facts.pageEdgeOverhangPt;
    this.wrapBounds = facts.wrapBounds;
    this.notes = facts.notes;
    this.#text = text;
  }

  /** The same text at another place. */
  changed(
    {
      range = this.range,
      topPt = this.topPt,
      baselinePt = this.baselinePt,
      wrapBounds = this.wrapBounds,
    }: Partial<TextLineFacts>,
    change: (line: PlacedLine) => PlacedLine,
  ): TextLine {
    const { advancePt, endsWithBreak, gridAfterLeadingPt, pageEdgeOverhangPt, notes } = this;
    const facts = { range, topPt, baselinePt, advancePt, endsWithBreak, notes, wrapBounds };
    return new TextLine(
      { ...facts, gridAfterLeadingPt, pageEdgeOverhangPt },
      { place: () => change(this.placed), readTexts: () => this.unplacedTexts },
    );
  }

  get isPlaced(): boolean {
    return !("place" in this.#text);
  }

  /** See `UnplacedLine`. */
  get unplacedTexts(): readonly ReadText[] | undefined {
    return "place" in this.#text ? this.#text.readTexts() : undefined;
  }

  get placed(): PlacedLine {
    if ("place" in this.#text) this.#text = this.#text.place();
    return this.#text;
  }

  get bounds(): RectPt {
    return this.placed.bounds;
  }

  get placements(): PlacedLine["placements"] {
    return this.placed.placements;
  }

  get justificationExpansionPt(): number | undefined {
    return this.placed.justificationExpansionPt;
  }
}

export function placedLine(line: RetainedLine): PlacedLine {
  return line instanceof TextLine ? line.placed : line;
}

export function lineTopPt(line: RetainedLine): number {
  return line instanceof TextLine ? line.topPt : line.bounds.yPt;
}

/** Objects and labels stand only on lines that are placed at once. */
export function objectsOn(line: RetainedLine): PlacedLine["placements"] {
  return line instanceof TextLine ? [] : line.placements;
}

export function notesOn(line: RetainedLine): readonly NoteReference[] {
  if (line instanceof TextLine) return line.notes;
  return line.placements.flatMap(
    (item) => ((item.kind === "text" || item.kind === "anchor-host") && item.noteReference) || [],
  );
}
