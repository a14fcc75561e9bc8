// Fields: an instruction, and the result that it had when the file was saved. Files write
// them as marks among the runs, so a field may begin in one paragraph and end in another,
// and may hold other fields, in its result as well as in its instruction.

import { countFirst } from "@orvane/core/count-first";
import type { FieldBoundary, TextRun } from "@orvane/core/models/word-text";
import { attribute, type XmlElement } from "../../xml/xml-element.ts";

export type LetterFormat = Omit<TextRun, "type" | "text">;

export interface Link {
  readonly hyperlink?: string;
  readonly hyperlinkAnchor?: string;
}

export class OpenField {
  #instruction = "";
  /** What the letters of the instruction look like, up to a place in it. */
  readonly #looks: { readonly end: number; readonly format: LetterFormat }[] = [];
  /** What a form field shows that has no result. */
  formValue: string | undefined;
  /** The style whose text a running head repeats. */
  repeatedStyle: string | undefined;
  /** A sum or choice that each page works out for itself. */
  pageFormula: string | undefined;
  /** Of a field in the instruction of another: where its result begins there. */
  resultStart: number | undefined;
  /** Whether tabs, pictures and the like stand among the words of the instruction. */
  holdsObjects = false;
  /** Whether the result stays as it is, for good. */
  isLocked = false;
  /** Whether a paragraph ended before the instruction did. */
  spansParagraphs = false;
  /** Newer files tell instructions from text. */
  isMarkedAsCode = false;
  readonly #worked: { readonly formula: string; readonly start: number; readonly end: number }[] =
    [];
  /** The mark with which it begins, if it has one. */
  begin: XmlElement | undefined;
  /** Set once the instruction is complete. */
  result: { readonly link?: Link; readonly isContents: boolean } | undefined;

  readonly occurrenceId: number;
  readonly #placeOf: (bookmark: string) => string;

  /** `placeOf`: what a bookmark goes by that the instruction names. */
  constructor(occurrenceId: number, placeOf: (bookmark: string) => string) {
    this.occurrenceId = occurrenceId;
    this.#placeOf = placeOf;
  }

  get instruction(): string {
    return this.#instruction;
  }

  /** For the layout, which looks for the bookmark itself. */
  get laidOutInstruction(): string {
    const { type, instruction } = this;
    const [, ...words] = instructionWords(instruction);
    const place = this.#placeOf(words[0] ?? "");
    if (type !== "pageRef" || place === words[0]) return instruction.trim();
    return [type, `"${place}"`, ...words.slice(1)].join(" ");
  }

  write(text: string, format: LetterFormat = {}): void {
    this.#instruction += text;
    this.#looks.push({ end: this.#instruction.length, format });
  }

  /** A part of the instruction as text, each letter in its own look. */
  lettersFrom(start: number, end = this.#instruction.length): TextRun[] {
    const looks = this.#looks;
    const runs: TextRun[] = [];
    let look = countFirst(looks, ({ end: stop }) => stop <= start);
    for (let at = start; at < end && look < looks.length; look++) {
      const { end: stop = end, format } = looks[look] ?? {};
      const text = this.#instruction.slice(at, Math.min(stop, end));
      if (text !== "") runs.push({ type: "text", text, ...format });
      at += text.length;
    }
    return runs;
  }

  /** Takes notice of a field in its instruction, which has come to its end. */
  holdField(field: OpenField): void {
    const { type, resultStart } = field;
    const formula = pageNumberFields.has(type) ? type : field.formulaOfPages;
    const end = this.#instruction.length;
    if (formula !== undefined) this.#worked.push({ formula, start: resultStart ?? end, end });
  }

  /** A sum or choice that hangs on page numbers, with their names in place of those stored. */
  get formulaOfPages(): string | undefined {
    const isFormula = /^\s*(?:=|if\b)/i.test(this.#instruction);
    if (!isFormula || this.#worked.length === 0) return undefined;
    let at = 0;
    const parts = this.#worked.map(({ formula, start, end }) => {
      const before = this.#instruction.slice(at, start);
      at = end;
      return `${before}{${formula}}`;
    });
    return (parts.join("") + this.#instruction.slice(at)).trim();
  }

  get type(): string {
    const [word = ""] = this.instruction.trim().split(/[\s\\"]/, 1);
    const name = word.toLowerCase();
    return fieldNames.get(name) ?? name;
  }

  beginResult(): void {
    const { type, instruction } = this;
    if (this.result) return;
    const link = linkOf(type, instruction);
    const place = link?.hyperlinkAnchor;
    const ownLink = place === undefined ? link : { ...link, hyperlinkAnchor: this.#placeOf(place) };
    this.result = { link: ownLink, isContents: type === "toc" };
  }
}

/** The marks with which fields begin that also end in the paragraph. */
export function endedFields(paragraph: XmlElement): ReadonlySet<XmlElement> {
  const ended = new Set<XmlElement>();
  const open: XmlElement[] = [];
  const read = ({ children }: XmlElement) => {
    for (const one of children) {
      if (one.name === "w:fldChar") {
        const type = attribute(one, "w:fldCharType");
        if (type === "begin") open.push(one);
        const begin = type === "end" && open.pop();
        if (begin) ended.add(begin);
      } else if (one.name !== "w:p") read(one);
    }
  };
  read(paragraph);
  return ended;
}

const fieldNames: ReadonlyMap<string, string> = new Map(
  [
    "numPages",
    "sectionPages",
    "pageRef",
    "noteRef",
    "styleRef",
    "createDate",
    "saveDate",
    "printDate",
    "editTime",
    "fileName",
    "fileSize",
    "docProperty",
    "docVariable",
    "mergeField",
    "numWords",
    "numChars",
    "userName",
    "lastSavedBy",
  ].map((name) => [name.toLowerCase(), name]),
);

/** The words of an instruction; what stands in quotation marks is one. */
export function instructionWords(instruction: string): string[] {
  return Array.from(instruction.matchAll(/"((?:[^"\\]|\\.)*)"|[^\s"]+/g), ([word, quoted]) =>
    quoted === undefined ? word : quoted.replace(/\\(.)/g, "$1"),
  );
}

function linkOf(type: string, instruction: string): Link | undefined {
  const [, ...words] = instructionWords(instruction);
  const hasSwitch = (name: string) => words.some((word) => word.toLowerCase() === name);
  if (type === "hyperlink") {
    const place = words.findIndex((word) => word.toLowerCase() === "\\l");
    const anchor = place < 0 ? undefined : words[place + 1];
    const [address] = words;
    const hasAddress = address !== undefined && !address.startsWith("\\");
    if (hasAddress) return { hyperlink: anchor === undefined ? address : `${address}#${anchor}` };
    return anchor === undefined ? {} : { hyperlinkAnchor: anchor };
  }
  const refersToPlace = type === "ref" || type === "pageRef" || type === "noteRef";
  const [bookmark] = words;
  return refersToPlace && bookmark && hasSwitch("\\h") ? { hyperlinkAnchor: bookmark } : undefined;
}

/** Worked out by the engine itself, and so shown even without a stored result. */
export const computedFields: ReadonlySet<string> = new Set([
  "page",
  "numPages",
  "sectionPages",
  "section",
  "date",
  "time",
]);

const pageNumberFields: ReadonlySet<string> = new Set(["page", "numPages", "sectionPages"]);

/** They give a name to their result, and show nothing themselves. */
export const silentFields: ReadonlySet<string> = new Set(["set", "ask"]);

/** Their results are text like any other. */
export const plainTextFields: ReadonlySet<string> = new Set(["hyperlink", "toc", "index"]);

export function boundaryOf(
  field: OpenField,
  boundary: FieldBoundary["boundary"],
  runIndex: number,
): FieldBoundary {
  const anchor = field.result?.link?.hyperlinkAnchor;
  return {
    occurrenceId: field.occurrenceId,
    boundary,
    runIndex,
    fieldType: field.type,
    instruction: field.laidOutInstruction,
    ...(anchor !== undefined && { hyperlinkAnchor: anchor }),
  };
}
