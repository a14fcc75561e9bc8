// The text of a shape stands in a record of its own behind it, with its fonts.

import type { CellFont, RichText } from "@orvane/core/models/workbook";
import { element, solidFill } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { RecordReader, type XlsRecord } from "./xls-records.ts";
import { type FontChange, richText } from "./xls-text.ts";

export interface DrawnText {
  readonly paragraphs: readonly XmlElement[];
  /** Attributes of an `a:bodyPr`, which win over the shape's own. */
  readonly body: Readonly<Record<string, string>>;
}

const alignments = ["l", "l", "ctr", "r", "just", "l", "l", "dist"];
const anchors = ["t", "t", "ctr", "b", "just", "t", "t", "dist"];
const directions = [undefined, "wordArtVert", "vert270", "vert"];

/** Nothing for shapes without letters. */
export function readDrawnText(
  record: XlsRecord,
  fontOf: (index: number) => CellFont | undefined,
): DrawnText | undefined {
  const facts = new RecordReader({ data: record.data, rest: [] });
  const flags = facts.u16();
  const direction = facts.u16();
  facts.skip(6);
  const length = facts.u16();
  const [letters, fonts] = record.rest;
  if (length === 0 || !letters) return undefined;
  const reader = new RecordReader({ data: letters, rest: [] });
  const text = reader.letters(length, (reader.u8() & 1) !== 0);
  const changes = fonts ? readChanges(fonts) : [];
  return drawnText(richText({ text, changes }, fontOf), flags, direction);
}

export function drawnText(text: RichText, flags: number, direction: number): DrawnText {
  const algn = alignments[(flags >> 1) & 7];
  const vert = directions[direction];
  return {
    paragraphs: paragraphsOf(text, { algn }),
    // It has a direction of its own, and doesn't turn with its shape.
    body: { anchor: anchors[(flags >> 4) & 7] ?? "t", upright: "1", ...(vert && { vert }) },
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

function paragraphsOf({ text, runs = [{ text }] }: RichText, look: { algn?: string | undefined }) {
  const lines: XmlElement[][] = [[]];
  for (const run of runs) {
    for (const [index, line] of run.text.split(/\r\n?|\n/).entries()) {
      if (index > 0) lines.push([]);
      const letters = [letterMarkup(run.font), element("a:t", {}, line)];
      if (line) lines.at(-1)?.push(element("a:r", {}, letters));
    }
  }
  return lines.map((line) => element("a:p", {}, [element("a:pPr", look), ...line]));
}

function letterMarkup(font: Partial<CellFont> = {}): XmlElement {
  const { size, bold, italic, underline, strike, color, name } = font;
  const look = {
    sz: size && Math.round(size * 100),
    b: bold,
    i: italic,
    u: underline ? "sng" : undefined,
    strike: strike ? "sngStrike" : undefined,
  };
  return element("a:rPr", look, [
    color ? solidFill(color) : undefined,
    name ? element("a:latin", { typeface: name }) : undefined,
  ]);
}
