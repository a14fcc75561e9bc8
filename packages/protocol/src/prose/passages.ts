// Any text that somebody sends must be safe to show, and quick. A long one is cut into
// passages, each parsed and drawn by itself when it comes near; and a passage whose marks
// would cost the parser or the page too much stands as it was written. One walk over the
// text decides that, in time proportional to its length.

import { CodeEnds } from "./code-ends.ts";
import { cellsOf, columnRule } from "./tables.ts";

export interface Passage {
  /** The distance from the start of the text, in UTF-16 units. */
  readonly start: number;
  readonly text: string;
  /** About as many as it takes as it was written. */
  readonly lines: number;
  /** A table may go on from the passage before. It begins with these rows then. */
  readonly head?: string;
  /** "code" goes on from a passage that ended within its fence; "blank" shows nothing. */
  readonly kind: "markdown" | "plain" | "code" | "blank";
  /** It says no more than what this name stands for elsewhere in the text. */
  readonly defines?: Defined;
}

interface Defined {
  readonly name: string;
  /** A note is told below the text; any other name is that of a link. */
  readonly isNote: boolean;
}

/** A passage ends at the first blank line behind so much text, or so many blocks. */
const USUAL_LENGTH = 3000;
const USUAL_BLOCKS = 16;
/** A passage ends after so much at the end of a line, also where a list or a table goes on. */
const MOST_LENGTH = 24_000;
const MOST_WEIGHT = 200;
const MOST_CODE = 40_000;
const MOST_CODE_LINES = 1000;
/** More of them before a word are a passage of their own, however many there are. */
const MOST_BLANKS = 1000;
/** A longer line is cut between words. */
const MOST_LINE = 4000;
/** Lists and quotes nest no deeper: drawing does so as well, and a page has only so much stack. */
const MOST_DEPTH = 24;
/** One paragraph has no more marks, since the parser compares each with those before it. */
const MOST_MARKS = 1000;
const MOST_CELLS = 1000;
const MOST_COLUMNS = 200;
/** Whatever is behind them is plain, and nobody counts its lines. */
const MOST_PASSAGES = 3000;
const MOST_LINES_READ = 200_000;

/** Signs that part a text from what follows, and are no lists in one another. */
const partingLine = /^[ \t>]{0,12}([-*])(?:[ \t]*\1){2,200}\s*$/;
const fenceStart = /^(`{3,}|~{3,})/;
const containers = /^(?:[ \t]*(?:>|[-*+](?=[ \t])|\d{1,9}[.)](?=[ \t])))*[ \t]*/;
/** Marks by their codes. An address becomes a link, and an entity an element that is read. */
const inlineMarks = new Uint8Array(128);
for (const mark of "*_~$`[]<!\\") inlineMarks[mark.charCodeAt(0)] = 1;
for (const mark of "@&") inlineMarks[mark.charCodeAt(0)] = 3;
const noteStart = /^\[\^([^\s[\]^]{1,60})\]:/;
/** "[Ann]: Yes." is what somebody said. */
const linkDefinition =
  /^\[(?!\^)((?:[^[\]\\]|\\.){1,200})\]:[ \t]*(?:<[^<>]+>|(?![^\s/.:#?@]*[.:?]+(?:\s|$))[^\s<]*[/.:#?@]\S*)(?:[ \t]+(?:"[^"]*"|'[^']*'|\([^()]*\)))?$/;
const itemStart = /^(?:[-*+]|\d{1,9}[.)])[ \t]/;

/** So many passages, or their lines, are one piece of the page while they are far off. */
const MOST_TOGETHER = 24;
const MOST_LINES_TOGETHER = 10_000;

/** A page of thousands of pieces would take long to set up. */
export function stretchesOf<Part extends Passage>(
  passages: readonly Part[],
): readonly (readonly Part[])[] {
  const stretches: Part[][] = [];
  let room = 0;
  for (const passage of passages) {
    const last = stretches.at(-1);
    room -= passage.lines;
    if (last && room >= 0 && last.length < MOST_TOGETHER) last.push(passage);
    else {
      stretches.push([passage]);
      room = MOST_LINES_TOGETHER - passage.lines;
    }
  }
  return stretches;
}

export function passagesOf(text: string, isArriving = false, isWhole = false): readonly Passage[] {
  return new Cutter(text, isArriving, isWhole).cut();
}

const LETTERS_A_LINE = 80;
const linesOf = ({ length }: string) => Math.ceil(length / LETTERS_A_LINE);

class Cutter {
  readonly #passages: Passage[] = [];
  #start = 0;
  #kind: Passage["kind"] = "markdown";
  #blocks = 0;
  #lines = 0;
  #isBlank = true;
  /** Lines, where deep ones count for several. */
  #weight = 0;
  #marks = 0;
  #cells = 0;
  /** The fence of the code that is being read. */
  #fence: string | undefined;
  /** Where that code ends, if it holds other code. */
  #codeEnd: number | undefined;
  readonly #codeEnds = new CodeEnds();
  readonly #isArriving: boolean;
  #lineStart = 0;
  #lineBefore = "";
  /** Header and delimiters of the table that is being read. */
  #table: string | undefined;
  #head: string | undefined;
  #defines: Defined | undefined;
  /** It has lines between marks of their own, and some may be blank. */
  #isFormula = false;
  readonly #text: string;
  /** It is cut only where its writer began something else. */
  readonly #isWhole: boolean;

  constructor(text: string, isArriving: boolean, isWhole: boolean) {
    this.#text = text;
    this.#isWhole = isWhole;
    this.#isArriving = isArriving;
  }

  cut(): readonly Passage[] {
    const text = this.#text;
    const lineBreak = /\r\n?|\n/g;
    let lineEnd = 0;
    let linesRead = 0;
    for (let at = 0; at < text.length; linesRead += 1) {
      const isHuge = linesRead >= MOST_LINES_READ || this.#passages.length >= MOST_PASSAGES;
      if (isHuge && !this.#isWhole) return this.#restPlain(at);
      if (at >= lineEnd) lineEnd = lineBreak.test(text) ? lineBreak.lastIndex : text.length;
      const most = this.#fence ? MOST_CODE : MOST_LINE;
      const isLongLine = lineEnd - at > most && !this.#isWhole;
      const end = isLongLine ? cutBetweenWords(text, at, most) : lineEnd;
      const line = text.slice(at, end);
      const isBlank = line.trim() === "";
      if (this.#isBlank && !isBlank && at - this.#start > MOST_BLANKS) this.#close(at);
      this.#beginLine(line, isBlank, at);
      this.#isBlank &&= isBlank && !this.#fence;
      this.#lineStart = at;
      this.#read(line, isBlank);
      at = end;
      if (!this.#isBlank && (this.#isFull(end) || end < lineEnd)) this.#close(end);
    }
    this.#close(text.length);
    return this.#passages;
  }

  /** What a line begins may need a passage of its own, or may have one now. */
  #beginLine(line: string, isBlank: boolean, at: number): void {
    if (this.#fence || isBlank) return;
    if (this.#table?.startsWith("|") && !/^[ \t]*\|/.test(line)) this.#table = undefined;
    const isFree = /^\s*$|^#/.test(this.#lineBefore) || at === this.#start;
    const defines = definitionIn(line, isFree || this.#defines !== undefined);
    const goesOn = this.#defines?.isNote && (!isFree || /^[ \t]/.test(line));
    if (defines || (this.#defines && !goesOn) || (isFree && this.#isLong(line, at))) {
      this.#table = undefined;
      this.#close(at);
    }
    if (defines) this.#defines = defines;
  }

  /** What is indented belongs to what stands above, and the items of a list to one another. */
  #isLong(line: string, at: number): boolean {
    if (/^[ \t]/.test(line) || this.#isFormula || this.#isWhole) return false;
    const most = itemStart.test(line) ? 2 : 1;
    return at - this.#start >= most * USUAL_LENGTH || this.#blocks >= most * USUAL_BLOCKS;
  }

  #read(line: string, isBlank: boolean): void {
    const before = this.#lineBefore;
    this.#lineBefore = line;
    this.#lines += linesOf(line);
    if (this.#fence) {
      const isClosed =
        this.#lineStart >= (this.#codeEnd ?? 0) &&
        line.startsWith(this.#fence) &&
        /^(.)\1*\s*$/.test(line);
      if (isClosed) this.#fence = undefined;
      return;
    }
    this.#weight += 1;
    const mark = line.trim();
    if (mark === "$$") this.#isFormula = !this.#isFormula;
    else if (mark === "\\[" || mark === "\\]") this.#isFormula = mark === "\\[";
    if (isBlank) {
      this.#blocks += 1;
      this.#marks = 0;
      this.#table = undefined;
      return;
    }
    // Most lines are words or a table's rows: nothing that they begin with means anything.
    const isRow = this.#table !== undefined && line.startsWith("|");
    const isMarked = !isRow && !/^[a-z]/i.test(line);
    this.#fence = isMarked ? fenceStart.exec(line)?.[1] : undefined;
    if (this.#fence) {
      this.#codeEnd = this.#codeEnds.ofPage(this.#text, this.#lineStart, this.#isArriving);
      return;
    }
    const prefix = isMarked ? (containers.exec(line)?.[0] ?? "") : "";
    const rest = line.slice(prefix.length).trimEnd();
    const isEmpty = rest === "";
    if (prefix !== "" && !partingLine.test(line)) {
      const depth = depthOf(prefix);
      this.#weight += depth / 4;
      if (depth > MOST_DEPTH) this.#kind = "plain";
    }
    if (isEmpty) {
      this.#blocks += 1;
      this.#table = undefined;
    } else if (isMarked && !this.#table && isTableStart(before, line)) this.#table = before + line;
    const isItem = /[-*+]/.test(prefix);
    if (isEmpty || isItem || this.#table || (isMarked && /^#{1,6}\s/.test(rest))) this.#marks = 0;
    this.#marks += marksIn(rest);
    const cells = this.#table ? cellsOf(rest).length : 0;
    this.#cells += cells;
    if (this.#marks > MOST_MARKS || cells > MOST_COLUMNS) this.#kind = "plain";
  }

  #isFull(end: number): boolean {
    if (this.#isWhole) return false;
    const length = end - this.#start;
    if (this.#fence) return length >= MOST_CODE || this.#lines >= MOST_CODE_LINES;
    // Code that went on from the last passage ends with its fence.
    if (this.#kind === "code" || length >= MOST_LENGTH || this.#cells >= MOST_CELLS) return true;
    return this.#weight >= MOST_WEIGHT && !this.#table;
  }

  #close(end: number): void {
    if (end === this.#start) return;
    const text = this.#text;
    this.#passages.push({
      start: this.#start,
      text: text.slice(this.#start, end),
      lines: this.#isBlank ? 0 : this.#lines,
      kind: this.#isBlank ? "blank" : this.#isWhole ? "markdown" : this.#kind,
      ...(this.#head && { head: this.#head }),
      ...(this.#defines && { defines: this.#defines }),
    });
    this.#start = end;
    this.#kind = this.#fence ? "code" : "markdown";
    this.#blocks = 0;
    this.#lines = 0;
    this.#isBlank = true;
    this.#weight = 0;
    this.#marks = 0;
    this.#cells = 0;
    this.#head = this.#isWhole ? undefined : this.#table;
    this.#defines = undefined;
  }

  #restPlain(from: number): readonly Passage[] {
    this.#close(from);
    this.#head = undefined;
    this.#table = undefined;
    for (let at = from; at < this.#text.length; at = this.#start) {
      const end = cutBetweenWords(this.#text, at, MOST_LINE);
      this.#kind = "plain";
      this.#lines = (end - at) / LETTERS_A_LINE;
      this.#isBlank = this.#text.slice(at, end).trim() === "";
      this.#close(end);
    }
    return this.#passages;
  }
}

function definitionIn(line: string, isFree: boolean): Defined | undefined {
  if (!line.startsWith("[")) return undefined;
  const note = noteStart.exec(line)?.[1];
  if (note !== undefined) return { name: note, isNote: true };
  const name = isFree ? linkDefinition.exec(line.trimEnd())?.[1] : undefined;
  return name === undefined ? undefined : { name, isNote: false };
}

function marksIn(line: string): number {
  let count = 0;
  for (let at = 0; at < line.length; at += 1) count += inlineMarks[line.charCodeAt(at)] ?? 0;
  return count;
}

function depthOf(prefix: string): number {
  const markers = prefix.replace(/[\s\d]/g, "").length;
  const indent = prefix.slice(0, prefix.search(/[^ \t]|$/)).replaceAll("\t", "    ").length;
  return markers + indent / 2;
}

/** What the parser takes for a table; a doubtful one counts as a paragraph. */
function isTableStart(header: string, delimiters: string): boolean {
  if (!delimiters.includes("|") || header.includes("\\")) return false;
  return (
    columnRule.test(delimiters.trimEnd()) && cellsOf(header).length === cellsOf(delimiters).length
  );
}

function cutBetweenWords(text: string, from: number, length: number): number {
  const most = from + length;
  if (most >= text.length) return text.length;
  const space = text.slice(from, most).lastIndexOf(" ");
  if (space > length / 2) return from + space + 1;
  return /[\ud800-\udbff]/.test(text.charAt(most - 1)) ? most - 1 : most;
}
