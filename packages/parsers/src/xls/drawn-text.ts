// The text of a shape stands behind a record of its own, with its fonts.

import type { CellFont, RichText } from "@orvane/core/models/workbook";
import { element, solidFill } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { RecordReader, type XlsRecord } from "./xls-records.ts";
import { type FontChange, richText, type StoredText } from "./xls-text.ts";

export interface DrawnText {
  readonly paragraphs: readonly XmlElement[];
  /** Attributes of an `a:bodyPr`, which win over the shape's own. */
  readonly body: Readonly<Record<string, string>>;
}

const alignments = ["l", "l", "ctr", "r", "just", "l", "l", "dist"];
const anchors = ["t", "t", "ctr", "b", "just", "t", "t", "dist"];
const directions = [undefined, "wordArtVert", "vert270", "vert"];

/** What stands behind the record of a text. */
interface WrittenText extends StoredText {
  /** Pieces that belong to something else. */
  readonly others: readonly Uint8Array[];
}

const LENGTH_AT = 10;

/** First come the letters, then their fonts. Both take as many pieces as they need. */
export function readWrittenText({ data, rest }: XlsRecord): WrittenText {
  const facts = new RecordReader({ data, rest: [] });
  facts.skip(LENGTH_AT);
  const [length, changeBytes] = [facts.u16(), facts.u16()];
  const letters = length > 0 && readerOf(rest);
  if (!letters) return { text: "", changes: [], others: rest };
  const text = letters.letters(length, (letters.u8() & 1) !== 0);
  const fonts = readerOf(letters.furtherPieces);
  const changes = fonts ? readChanges(fonts.bytes(changeBytes)) : [];
  return { text, changes, others: fonts?.furtherPieces ?? [] };
}

function readerOf([data, ...rest]: readonly Uint8Array[]): RecordReader | undefined {
  return data && new RecordReader({ data, rest });
}

/** Nothing for shapes without letters. */
export function readDrawnText(
  record: XlsRecord,
  fontOf: (index: number) => CellFont | undefined,
): DrawnText | undefined {
  const facts = new RecordReader({ data: record.data, rest: [] });
  const [flags, direction] = [facts.u16(), facts.u16()];
  const text = readWrittenText(record);
  return text.text === "" ? undefined : drawnText(richText(text, fontOf), flags, direction);
}

export function drawnText(text: RichText, flags: number, direction: number): DrawnText {
  const algn = alignments[(flags >> 1) & 7];
  const vert = directions[direction];
  // Half a number would be another one, so that it rather sticks out of its box.
  const isNumber = /^(?=\D*\d)[^ \p{L}]{1,20}$/u.test(text.text.trim());
  return {
    paragraphs: paragraphsOf(text, undefined, element("a:pPr", { algn })),
    // It has a direction of its own, and doesn't turn with its shape.
    body: {
      anchor: anchors[(flags >> 4) & 7] ?? "t",
      upright: "1",
      ...(vert && { vert }),
      ...(isNumber && { wrap: "none" }),
    },
  };
}

export function readChanges(data: Uint8Array): readonly FontChange[] {
  const reader = new RecordReader({ data, rest: [] });
  const changes: FontChange[] = [];
  while (!reader.isAtEnd) {
    changes.push({ at: reader.u16(), font: reader.u16() });
    reader.skip(4);
  }
  return changes;
}

/** The `a:p` elements of a text. `usual` is the look of letters without a font of their own. */
export function paragraphsOf(
  { text, runs = [{ text }] }: RichText,
  usual?: XmlElement,
  properties?: XmlElement,
): XmlElement[] {
  const lines: XmlElement[][] = [[]];
  for (const run of runs) {
    const letters = run.font ? letterMarkup("a:rPr", run.font) : usual;
    for (const [index, line] of run.text.split(/\r\n?|\n/).entries()) {
      if (index > 0) lines.push([]);
      if (line) lines.at(-1)?.push(element("a:r", {}, [letters, element("a:t", {}, line)]));
    }
  }
  return lines.map((line) => element("a:p", {}, [properties, ...line]));
}

const shifts = { baseline: undefined, superscript: 30_000, subscript: -25_000 };

/** `a:defRPr` and `a:rPr` say the same of a text. */
export function letterMarkup(name: "a:defRPr" | "a:rPr", font: Partial<CellFont>): XmlElement {
  const { size, bold, italic, underline, strike, color, vertAlign = "baseline" } = font;
  const look = {
    sz: size && Math.round(size * 100),
    b: bold,
    i: italic,
    u: underline ? "sng" : undefined,
    strike: strike ? "sngStrike" : undefined,
    baseline: shifts[vertAlign],
  };
  return element(name, look, [
    color ? solidFill(color) : undefined,
    font.name ? element("a:latin", { typeface: font.name }) : undefined,
  ]);
}
