// Turns a stretch of the text into paragraphs and tables. The whole tree is made in one
// pass; runs that look alike share their properties.

import { countFirst } from "@orvane/core/count-first";
import type { StreamBytes } from "../compound/stream-bytes.ts";
import { switchOf } from "../docx/word-values.ts";
import { element } from "../xml/build-element.ts";
import { child, type XmlElement } from "../xml/xml-element.ts";
import type { TextRange } from "./file-header.ts";
import { OlderLists } from "./older-lists.ts";
import type { RunFacts } from "./run-markup.ts";
import type { StoredDocument } from "./stored-document.ts";
import { TableStack } from "./table-stack.ts";
import type { TextMark } from "./text-marks.ts";
import { deletionMarkup, setting } from "./word-markup.ts";

/** What the signs and places of one kind of story lead to. */
export interface StoryContext {
  /** Marks stand in the order of their letters. */
  readonly marks: readonly TextMark[];
  /** The `w:sectPr` of the section whose last letter this is. */
  readonly sectionEnd: (letter: number) => XmlElement | undefined;
  /** What a sign stands for that the text alone doesn't tell. */
  readonly objectAt: (letter: number, sign: number, facts: RunFacts) => XmlElement | undefined;
  /** The values of a form field, which lie in the stream of data. */
  readonly formData: (place: number) => XmlElement | undefined;
}

const sign = {
  cellEnd: 0x07,
  /** A drawing beside the text hangs on it. It makes no line higher, whatever its own size. */
  drawing: 0x08,
  tab: 0x09,
  line: 0x0b,
  page: 0x0c,
  paragraph: 0x0d,
  column: 0x0e,
  fieldBegin: 0x13,
  fieldSeparator: 0x14,
  fieldEnd: 0x15,
  hardHyphen: 0x1e,
  softHyphen: 0x1f,
  symbol: 0x28,
} as const;

const noAttributes: ReadonlyMap<string, string> = new Map();
const preserved: ReadonlyMap<string, string> = new Map([["xml:space", "preserve"]]);
const noElements: readonly XmlElement[] = [];

const plainSigns: ReadonlyMap<number, XmlElement> = new Map([
  [sign.tab, element("w:tab")],
  [sign.line, element("w:br")],
  [sign.page, element("w:br", { "w:type": "page" })],
  [sign.column, element("w:br", { "w:type": "column" })],
  [sign.fieldSeparator, element("w:fldChar", { "w:fldCharType": "separate" })],
  [sign.fieldEnd, element("w:fldChar", { "w:fldCharType": "end" })],
  [sign.hardHyphen, element("w:noBreakHyphen")],
  [sign.softHyphen, element("w:softHyphen")],
]);

// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what is looked for
const anySign = /[\0-\x1f]/;
const FIRST_LETTER = 0x20;
const fieldName = / *([\p{L}\p{N}_]+)/uy;
/** A paragraph takes so many elements, with its properties and what its reader makes of them. */
const ELEMENTS_OF_PARAGRAPH = 5;

export class StoryBuilder {
  readonly #letters: string;
  /** What form fields keep beside the text belongs to where they begin. */
  #fieldBegin: XmlElement[] | undefined;
  /** The letters of the field's name that was read last. */
  #nameRead: TextRange = { start: 0, end: 0 };
  readonly olderLists = new OlderLists();

  readonly #document: StoredDocument;
  readonly #context: StoryContext;

  constructor(document: StoredDocument, context: StoryContext) {
    this.#document = document;
    this.#context = context;
    this.#letters = document.text.letters;
  }

  build({ start, end }: TextRange): XmlElement[] {
    const tables = new TableStack();
    const last = Math.min(end, this.#letters.length);
    this.#document.countLetters(last - start);
    let label: StreamBytes | undefined;
    for (let from = start; from < last; ) {
      const at = this.#paragraphEnd(from, last);
      label = this.#addParagraph(from, at, tables, label);
      // The next column begins with the paragraph behind the break.
      from = this.#letters.charCodeAt(at) === sign.column ? at : at + 1;
    }
    return tables.finish();
  }

  /** The letter that ends the paragraph, or the end of the story. */
  #paragraphEnd(from: number, last: number): number {
    for (let at = from; at < last; at++) {
      const code = this.#letters.charCodeAt(at);
      if (code > sign.column) continue;
      if (code === sign.paragraph || code === sign.cellEnd) return at;
      if (code === sign.page && this.#context.sectionEnd(at)) return at;
      // Some programs let a break end a paragraph, without another sign.
      const isBreak = code === sign.page || (code === sign.column && at > from);
      if (isBreak && this.#document.endsParagraph(at)) return at;
    }
    return last;
  }

  /** Gives the paragraph's label, if it has one of the older kind. */
  #addParagraph(
    from: number,
    at: number,
    tables: TableStack,
    labelBefore: StreamBytes | undefined,
  ): StreamBytes | undefined {
    const ended = this.#document.paragraphAt(at);
    const { style, facts } = ended;
    const { depth, endsRow, endsInnerCell, properties, olderList } = facts;
    if (endsRow && depth > 0) {
      const { deletion, look } = this.#document.runAt(at, style).facts;
      const format = this.#document.rowOf(ended);
      const isHidden = switchOf(look, "w:vanish") ?? false;
      tables.endRow(depth, { format, isHidden, ...(deletion && { deletion }) });
      return labelBefore;
    }
    const section = this.#context.sectionEnd(at);
    const markFacts = this.#document.runAt(at, style).facts;
    const list = olderList && this.olderLists.next(olderList, labelBefore);
    const stated = [setting("pStyle", style), ...properties, list, markOf(markFacts), section];
    const look = element("w:pPr", {}, stated);
    if (child(look, "w:pPrChange")) this.#document.hasRevisions = true;
    const isPageBreak = !section && this.#letters.charCodeAt(at) === sign.page;
    const runs = this.#readRuns(from, isPageBreak ? at + 1 : at, style, markFacts.look);
    this.#document.made.add(ELEMENTS_OF_PARAGRAPH);
    const paragraph = {
      name: "w:p",
      attributes: noAttributes,
      children: [look, ...runs],
      text: "",
    };
    tables.add(paragraph, depth);
    const endsCell = this.#letters.charCodeAt(at) === sign.cellEnd || endsInnerCell;
    if (endsCell && depth > 0) tables.endCell();
    return olderList;
  }

  #readRuns(from: number, to: number, style: number, markLook: XmlElement): XmlElement[] {
    const { marks } = this.#context;
    const runs: XmlElement[] = [];
    let next = countFirst(marks, ({ letter }) => letter < from);
    for (let at = from; at < to; ) {
      for (let mark = marks[next]; mark && mark.letter <= at; mark = marks[++next]) {
        runs.push(mark.element);
      }
      const { end, facts } = this.#document.runAt(at, style);
      const stop = Math.min(to, end, marks[next]?.letter ?? to);
      const look = this.#isAnchor(at, stop, facts) ? markLook : facts.look;
      runs.push(this.#runMarkup(at, stop, { ...facts, look }));
      at = stop;
    }
    for (let mark = marks[next]; mark && mark.letter <= to; mark = marks[++next]) {
      runs.push(mark.element);
    }
    return runs;
  }

  #isAnchor(from: number, to: number, { isSpecial }: RunFacts): boolean {
    if (!isSpecial) return false;
    for (let at = from; at < to; at++) {
      if (this.#letters.charCodeAt(at) !== sign.drawing) return false;
    }
    return true;
  }

  #runMarkup(from: number, to: number, facts: RunFacts): XmlElement {
    const content = this.#readLetters(from, to, facts);
    this.#document.made.add(1 + content.length);
    const run = {
      name: "w:r",
      attributes: noAttributes,
      children: [facts.look, ...content],
      text: "",
    };
    if (facts.insertion || child(facts.look, "w:rPrChange")) this.#document.hasRevisions = true;
    const inserted = facts.insertion ? wrap("w:ins", facts.insertion, run) : run;
    return facts.deletion ? wrap("w:del", facts.deletion, inserted) : inserted;
  }

  #readLetters(from: number, to: number, facts: RunFacts): XmlElement[] {
    const text = this.#letters.slice(from, to);
    const content: XmlElement[] = [];
    let begun = this.#nameEnd(from) - from;
    if (begun === 0 && !facts.isSpecial && !anySign.test(text)) return [textMarkup(text)];
    for (let index = 0; index < text.length; index++) {
      const code = text.charCodeAt(index);
      const isSymbol = code === sign.symbol && facts.symbol !== undefined;
      if (code >= FIRST_LETTER && !isSymbol) continue;
      if (index > begun) content.push(textMarkup(text.slice(begun, index)));
      begun = index + 1;
      const found = isSymbol ? facts.symbol : this.#signMarkup(from + index, code, facts);
      if (found) content.push(found);
      if (code !== sign.fieldBegin) continue;
      const name = this.#readFieldName(from + index);
      if (name) content.push(name);
      begun = this.#nameEnd(from + begun) - from;
    }
    if (begun < text.length) content.push(textMarkup(text.slice(begun)));
    return content;
  }

  /** Gives the usual name of a field that the file names in the language of its author. */
  #readFieldName(letter: number): XmlElement | undefined {
    const name = this.#document.fields.names.get(letter);
    fieldName.lastIndex = letter + 1;
    const [written = "", word = ""] = fieldName.exec(this.#letters) ?? [];
    if (name === undefined || word === "" || word.toUpperCase() === name) return undefined;
    this.#nameRead = { start: letter + 1, end: letter + 1 + written.length };
    return textMarkup(name);
  }

  /** Where to read on from a letter. */
  #nameEnd(letter: number): number {
    const { start, end } = this.#nameRead;
    return letter >= start && letter < end ? end : letter;
  }

  #signMarkup(letter: number, code: number, facts: RunFacts): XmlElement | undefined {
    if (code === sign.fieldBegin) {
      const children: XmlElement[] = [];
      this.#fieldBegin = children;
      return { ...fieldBegin, children };
    }
    if (code === sign.fieldEnd && this.#document.fields.lockedEnds.has(letter)) return lockedEnd;
    const plain = plainSigns.get(code);
    if (plain || !facts.isSpecial) return plain;
    if (!facts.isFieldData) return this.#context.objectAt(letter, code, facts);
    const form = facts.data === undefined ? undefined : this.#context.formData(facts.data);
    if (form) this.#fieldBegin?.push(form);
    return undefined;
  }
}

const fieldBegin = element("w:fldChar", { "w:fldCharType": "begin" });
const lockedEnd = element("w:fldChar", { "w:fldCharType": "end", "w:fldLock": "1" });

function textMarkup(text: string): XmlElement {
  return { name: "w:t", attributes: preserved, children: noElements, text };
}

function wrap(
  name: string,
  attributes: ReadonlyMap<string, string>,
  inner: XmlElement,
): XmlElement {
  return { name, attributes, children: [inner], text: "" };
}

function markOf({ look, deletion }: RunFacts): XmlElement {
  if (!deletion) return look;
  return { ...look, children: [...look.children, deletionMarkup(deletion)] };
}
