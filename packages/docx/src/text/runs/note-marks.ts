// The numbers of footnotes and endnotes as they stand in the text.

import { customNumberFormat } from "@orvane/core/numerals/custom-number-format";
import { formatNumber } from "@orvane/core/numerals/number-formats";
import type { ParagraphTextRun } from "./paragraph-run.ts";
import type { NoteNumbering, TextEnvironment } from "./text-environment.ts";

const custom = "custom:";

/** A mark without the name of a note stands in the note itself. */
export function noteNumberOf(
  { kind, id }: NonNullable<ParagraphTextRun["noteRef"]>,
  { noteNumbers, noteReferenceNumber }: TextEnvironment,
): number | undefined {
  return id ? noteNumbers.get(`${kind}:${id}`) : noteReferenceNumber;
}

/** The language is that of the text around the mark. */
export function noteReferenceMarkText(
  number: number,
  numbering?: NoteNumbering,
  language?: string,
): string {
  if (!numbering) return String(number);
  const { format, start } = numbering;
  const shown = start + number - 1;
  return format.startsWith(custom)
    ? customNumberFormat(shown, format.slice(custom.length))
    : formatNumber(shown, format, language);
}

/** What a document without a word about it means; notes have no bullets. */
export function noteNumberFormat(kind: "footnote" | "endnote", authored?: string): string {
  if (authored === "bullet") return "decimal";
  return authored || (kind === "endnote" ? "lowerRoman" : "decimal");
}
