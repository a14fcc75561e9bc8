// A formatted number and the places where a line must not break inside it: a
// group separator may be a space. A cell may spread it over its width.

export interface FormattedText {
  readonly text: string;
  /** Where each group separator begins, ascending, in UTF-16 units. */
  readonly heldBreaks: readonly number[];
  readonly fill?: TextFill;
}

/** What is repeated at an offset until the text fills its place. */
export interface TextFill {
  readonly at: number;
  readonly text: string;
}

export const noHeldBreaks: readonly number[] = Object.freeze([]);

export function asFormatted(text: string): FormattedText {
  return { text, heldBreaks: noHeldBreaks };
}

export function formattedTextString(part: string | FormattedText): string {
  return typeof part === "string" ? part : part.text;
}

export function joinFormattedText(parts: readonly (string | FormattedText)[]): FormattedText {
  let text = "";
  let heldBreaks: number[] | undefined;
  let fill: TextFill | undefined;
  for (const part of parts) {
    if (typeof part === "string") {
      text += part;
      continue;
    }
    for (const offset of part.heldBreaks) {
      heldBreaks ??= [];
      heldBreaks.push(text.length + offset);
    }
    if (part.fill) fill = { ...part.fill, at: text.length + part.fill.at };
    text += part.text;
  }
  return { text, heldBreaks: heldBreaks ?? noHeldBreaks, ...(fill && { fill }) };
}

/**
 * The text with a "0" for each held separator that is white space, so that a
 * breaker which breaks at white space keeps the number whole. Null when there is
 * none.
 */
export function maskHeldBreaks(text: string, heldBreaks: readonly number[]): string | null {
  let masked = "";
  let end = 0;
  for (const offset of heldBreaks) {
    if (offset < end || offset >= text.length || !/\s/.test(text.charAt(offset))) continue;
    masked += `${text.slice(end, offset)}0`;
    end = offset + 1;
  }
  return end === 0 ? null : masked + text.slice(end);
}
