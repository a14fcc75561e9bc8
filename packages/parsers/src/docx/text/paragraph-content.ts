// The runs of a paragraph while it is read, and what stands between them: comments,
// bookmarks and the marks of fields, each by the index of the run that it stands before.

import { isDeletion } from "@orvane/core/models/deleted-revision";
import type {
  FieldBoundary,
  FieldRun,
  Paragraph,
  Run,
  TextRun,
} from "@orvane/core/models/word-text";
import { boundaryOf, computedFields, type OpenField, plainTextFields } from "./fields.ts";

interface CommentMark {
  readonly id: string;
  readonly kind: "rangeStart" | "rangeEnd" | "reference";
  runIndex: number;
}

interface FieldMark {
  readonly field: OpenField;
  readonly boundary: FieldBoundary["boundary"];
  runIndex: number;
}

export class ParagraphContent {
  readonly runs: Run[] = [];
  readonly #bookmarks: { readonly name: string; runIndex: number }[] = [];
  readonly #commentMarks: CommentMark[] = [];
  readonly #fieldMarks: FieldMark[] = [];
  /** Where among the marks each field begins. */
  readonly #begins = new Map<OpenField, number>();
  /** What stands between the instruction and the result of fields that begin here. */
  readonly #separates = new Map<OpenField, FieldMark>();

  add(runs: readonly Run[]): void {
    // Not by spreading: a drawing may have more members than a call takes arguments.
    for (const run of runs) this.runs.push(run);
  }

  markComment(id: string, kind: CommentMark["kind"]): void {
    this.#commentMarks.push({ id, kind, runIndex: this.runs.length });
  }

  markBookmark(name: string): void {
    this.#bookmarks.push({ name, runIndex: this.runs.length });
  }

  /** Whether anything stands behind the instruction of a field that ends here. */
  hasResult(field: OpenField): boolean {
    if (!field.result) return false;
    const separate = this.#separates.get(field);
    return separate === undefined || separate.runIndex < this.runs.length;
  }

  markField(field: OpenField, boundary: FieldBoundary["boundary"]): void {
    const mark = { field, boundary, runIndex: this.runs.length };
    if (boundary === "begin") this.#begins.set(field, this.#fieldMarks.length);
    const isFirst = this.#begins.has(field) && !this.#separates.has(field);
    if (boundary === "separate" && isFirst) this.#separates.set(field, mark);
    this.#fieldMarks.push(mark);
  }

  /**
   * A field that begins and ends here and whose result looks the same throughout becomes
   * one run. Any other stays as it is written, with marks around it. `plain` is an empty
   * run in the look of the field's own marks.
   */
  endField(field: OpenField, plain: TextRun): void {
    const begin = this.#begins.get(field);
    const start = this.#separates.get(field)?.runIndex ?? this.runs.length;
    const run = begin === undefined ? undefined : fieldRun(field, this.runs.slice(start), plain);
    if (begin === undefined || !run) {
      this.markField(field, "end");
      return;
    }
    this.runs.splice(start, this.runs.length, run);
    this.#fieldMarks.length = begin;
    for (const marks of [this.#commentMarks, this.#bookmarks]) {
      for (let index = marks.length - 1; index >= 0; index--) {
        const mark = marks[index];
        if (!mark || mark.runIndex <= start) break;
        mark.runIndex = start + 1;
      }
    }
  }

  /** Called for a field that shows nothing. */
  forgetField(field: OpenField): void {
    this.#fieldMarks.length = this.#begins.get(field) ?? this.#fieldMarks.length;
  }

  /** What the paragraph's record says about the places between its runs. */
  get marks(): Pick<
    Paragraph,
    "bookmarkStarts" | "bookmarkRuns" | "commentMarks" | "__complexFieldBoundaries"
  > {
    const bookmarks = this.#bookmarks;
    const commentMarks = this.#commentMarks;
    const fieldMarks = this.#fieldMarks;
    return {
      ...bookmarkFields(bookmarks),
      ...(commentMarks.length > 0 && { commentMarks }),
      ...(fieldMarks.length > 0 && {
        __complexFieldBoundaries: fieldMarks.map(({ field, boundary, runIndex }) =>
          boundaryOf(field, boundary, runIndex),
        ),
      }),
    };
  }
}

/** Most stand before all text, which needs no mention. */
export function bookmarkFields(
  bookmarks: readonly { readonly name: string; readonly runIndex: number }[] = [],
): Pick<Paragraph, "bookmarkStarts" | "bookmarkRuns"> {
  if (bookmarks.length === 0) return {};
  const bookmarkRuns = bookmarks.map(({ runIndex }) => runIndex);
  return {
    bookmarkStarts: bookmarks.map(({ name }) => name),
    ...(bookmarkRuns.some((runIndex) => runIndex > 0) && { bookmarkRuns }),
  };
}

function fieldRun(field: OpenField, result: readonly Run[], plain: TextRun): FieldRun | undefined {
  const { type, repeatedStyle, pageFormula } = field;
  // Letters keep the date on which they were written.
  if (field.isLocked && (type === "date" || type === "time")) return undefined;
  const isComputed = computedFields.has(type) || (repeatedStyle ?? pageFormula) !== undefined;
  const written = result.filter((run) => run.type === "text");
  const lasting = written.filter(({ revision }) => !isDeletion(revision));
  // A number that was replaced by another one says nothing about what is worked out.
  const texts = isComputed && lasting.length > 0 ? lasting : written;
  const first = isComputed ? longest(texts, plain) : texts[0];
  if (type === "" || plainTextFields.has(type) || !first || written.length < result.length) {
    return undefined;
  }
  // A tab belongs to the line, not to a text that is set as a whole.
  const hasSameLook = (run: TextRun) => hasSameFormat(run, first) && !run.text.includes("\t");
  const isPlain = isComputed || texts.every(hasSameLook);
  if (!isPlain || first.noteRef || first.ruby) return undefined;
  const { type: _type, text: _text, __noBreakHyphenOffsets, __optionalHyphen, ...format } = first;
  return {
    ...format,
    type: "field",
    fieldType: pageFormula === undefined ? type : "pageFormula",
    instruction: pageFormula ?? field.laidOutInstruction,
    fallbackText: texts.map(({ text }) => text).join(""),
    ...(repeatedStyle !== undefined && { repeatedStyle }),
  };
}

/** What is worked out anew looks like most of what was stored. */
function longest(texts: readonly TextRun[], plain: TextRun): TextRun {
  return texts.reduce((most, run) => (run.text.length > most.text.length ? run : most), plain);
}

function hasSameFormat(run: TextRun, other: TextRun): boolean {
  const formatOf = (text: TextRun) => JSON.stringify({ ...text, text: "" });
  return run === other || formatOf(run) === formatOf(other);
}
