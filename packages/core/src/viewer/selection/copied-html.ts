// The marked part of a document as other programs take it with its looks: headings, paragraphs,
// lists and tables, with bold, italic and raised text, and links. It is written as the text comes,
// since a document may be long.

import { markupText } from "../../text/markup-text.ts";
import type { RunLooks } from "../document-format.ts";
import { canOpenExternally } from "../external-link.ts";
import type { ReadingPart } from "../reading-tree.ts";

/** A file may have a link of many megabytes, and thousands of words that lead there. */
const LONGEST_LINK = 8192;
/** Longer copies have only their text. */
const MOST_LETTERS = 64 * 1024 * 1024;

/** Spreadsheets would calculate a cell that begins like this. An amount below zero is no formula. */
const formula = /^\s*(?:[=@]|[-+](?! ?\p{Sc}? ?(?:\d[\d.,\s]*[\p{L}°%\p{Sc}]*)?$))/u;
/** Each spreadsheet has its own sign for a cell of words. */
const cellOfWords = { sdnum: "1033;0;@", style: "mso-number-format:'\\@'" };

interface OpenElement {
  readonly tag: string;
  readonly key: string | number;
  /** How many children it has: rows, cells, or the number that the next item of a list gets. */
  count: number;
}

interface Paragraph {
  readonly key: string;
  readonly parts: readonly ReadingPart[];
  label: string;
  html: string;
  /** What is open around the last letters. */
  marks: string;
}

export class CopiedHtml {
  #html = "";
  /** A part of one paragraph goes into a line of whoever pastes it. */
  #isMany = false;
  readonly #open: OpenElement[] = [];
  #paragraph: Paragraph | undefined;
  #isTooLong = false;

  /** `between` is what the text has between this run and the last one. */
  add(text: string, looks: RunLooks, between: string): void {
    if (this.#isTooLong) return;
    let paragraph = this.#paragraph;
    if (paragraph?.key !== looks.paragraph) {
      if (paragraph) this.#write(paragraph);
      this.#isMany ||= paragraph !== undefined;
      const { paragraph: key, parts } = looks;
      paragraph = { key, parts, label: "", html: "", marks: "" };
      this.#paragraph = paragraph;
    } else if (between.includes("\n")) paragraph.html += "<br>";
    if (looks.isLabel) {
      paragraph.label += text;
      return;
    }
    const marks = marksOf(looks);
    if (marks !== paragraph.marks) paragraph.html += closing(paragraph.marks) + marks;
    paragraph.marks = marks;
    paragraph.html += markupText(text);
    this.#isTooLong = this.#html.length + paragraph.html.length > MOST_LETTERS;
  }

  /** What has come until now. Nothing may be added then. */
  end(): string {
    if (this.#isTooLong) return "";
    const last = this.#paragraph;
    this.#paragraph = undefined;
    if (!last) return this.#html;
    if (!this.#isMany) return last.html + closing(last.marks);
    this.#write(last);
    this.#closeTo(0);
    return this.#html;
  }

  #write({ parts, label, html, marks }: Paragraph): void {
    const inner = html + closing(marks);
    const text = label.trim() ? `${markupText(label.trim())} ${inner}` : inner;
    const around = parts.filter(({ role }) => role in cellTags);
    const own = parts.at(-1);
    const list = own?.role === "listitem" ? listOf(label.trim()) : undefined;
    let depth = around.findIndex(({ role, key }, at) => {
      const open = this.#open[at];
      return open?.key !== key || open.tag !== cellTags[role];
    });
    if (depth < 0) depth = around.length;
    if (depth < around.length) this.#closeTo(depth);
    for (const part of around.slice(depth)) this.#openPart(part, text);
    if (list) {
      this.#writeItem(inner, list, around.length, own?.level ?? 1);
      return;
    }
    this.#closeTo(around.length);
    const cell = this.#open.at(-1);
    if (cell && own?.role !== "heading") {
      // A cell with one paragraph says no more than the cell.
      this.#html += cell.count > 0 ? `<br>${text}` : text;
      cell.count += 1;
      return;
    }
    const tag = own?.role === "heading" ? `h${Math.min(6, own.level ?? 1)}` : "p";
    this.#html += `<${tag}>${text}</${tag}>`;
  }

  #openPart({ role, key, index = 0, columns = 1 }: ReadingPart, text: string): void {
    const outer = this.#open.at(-1);
    const isCell = role === "cell" || role === "columnheader";
    if (outer && role === "row") {
      // Nothing is marked in rows that are empty, and yet they are there.
      for (; outer.count > 0 && outer.count < index; outer.count += 1) this.#html += "<tr></tr>";
      outer.count = index + 1;
    }
    if (outer && isCell) {
      for (; outer.count < index; outer.count += 1) this.#html += "<td></td>";
      outer.count = index + columns;
    }
    const tag = cellTags[role] ?? "td";
    const more = {
      ...(role === "table" && { border: 1, cellspacing: 0 }),
      ...(isCell && columns > 1 && { colspan: columns }),
      ...(isCell && formula.test(text.replaceAll(/<[^>]*>/g, "")) && cellOfWords),
    };
    const attributes = Object.entries(more).map(([name, value]) => ` ${name}="${value}"`);
    this.#html += `<${tag}${attributes.join("")}>`;
    this.#open.push({ tag, key, count: 0 });
  }

  #writeItem(inner: string, { tag, type, number }: ListLabel, base: number, level: number): void {
    const key = type ?? "";
    // Each level has a list and, within it, the item that holds the next one.
    const most = base + 2 * level - 1;
    this.#closeTo(most);
    const last = this.#open[most - 1];
    if (last && (last.tag !== tag || last.key !== key)) this.#closeTo(most - 1);
    while (this.#open.length < most) {
      const isList = (this.#open.length - base) % 2 === 0;
      const isOwn = this.#open.length === most - 1;
      const [name, kind] = isOwn ? [tag, key] : isList ? ["ul", ""] : ["li", ""];
      const start = isOwn && number !== undefined && number !== 1 ? ` start="${number}"` : "";
      this.#html += `<${name}${kind && ` type="${kind}"`}${start}>`;
      this.#open.push({ tag: name, key: kind, count: isOwn ? (number ?? 1) : 1 });
    }
    const list = this.#open.at(-1)!;
    const isNext = number === undefined || list.count === number;
    this.#html += isNext ? "<li>" : `<li value="${number}">`;
    list.count = (number ?? list.count) + 1;
    this.#open.push({ tag: "li", key: "", count: 0 });
    this.#html += inner;
  }

  #closeTo(depth: number): void {
    while (this.#open.length > depth) this.#html += `</${this.#open.pop()!.tag}>`;
  }
}

const cellTags: Partial<Record<ReadingPart["role"], string>> = {
  table: "table",
  row: "tr",
  cell: "td",
  columnheader: "th",
};

function marksOf({ font, link, isRaised }: RunLooks): string {
  const isBold = /\b(?:bold|[6-9]00) [\d.]+px/.test(font);
  const address = link?.kind === "external" && link.url.length <= LONGEST_LINK ? link.url : "";
  const url = canOpenExternally(address) && address;
  return [
    url && `<a href="${markupText(url)}">`,
    isBold && "<b>",
    /^italic\b/.test(font) && "<i>",
    isRaised && "<sup>",
  ]
    .filter(Boolean)
    .join("");
}

function closing(marks: string): string {
  return [...marks.matchAll(/<(\w+)/g)]
    .reverse()
    .map(([, tag]) => `</${tag}>`)
    .join("");
}

interface ListLabel {
  readonly tag: "ul" | "ol";
  readonly type?: "a" | "A" | undefined;
  readonly number?: number;
}

/** Nothing for numbers that lists of the web don't have, such as "1.2": these stay text. */
function listOf(label: string): ListLabel | undefined {
  // Fonts of signs have them in the places of letters.
  if (label === "o" || label === "§" || !/[\p{L}\p{N}]/u.test(label)) return { tag: "ul" };
  const [, digits, letter] = /^\(?(?:(\d{1,9})|([a-hj-uw-z]))[.)]?$/i.exec(label) ?? [];
  if (digits) return { tag: "ol", number: Number(digits) };
  if (!letter) return undefined;
  const small = letter.toLowerCase();
  const number = small.charCodeAt(0) - 96;
  return { tag: "ol", type: letter === small ? "a" : "A", number };
}
