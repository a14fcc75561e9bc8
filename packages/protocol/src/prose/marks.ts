// What in a passage the parser would take for marks, though its writer meant it as it stands;
// and, while a text arrives, what its end leaves open. One walk tells both.

import { CodeEnds } from "../fenced-code.ts";
import { NestedCode } from "../nested-code.ts";
import { ownMark, starredName } from "../own-marks.ts";
import { Tags } from "../prose-tags.ts";
import { OpenEmphasis } from "./emphasis.ts";
import { formulaAt } from "./formulas.ts";
import type { Kept, MarkedText } from "./letters.ts";
import { NestedItems } from "./nested-items.ts";
import { cellsOf, columnRule, withTableBegun } from "./open-tables.ts";
import { partingLine } from "./passages.ts";

export interface Writing {
  /** People write neither HTML nor names of characters. */
  readonly isByPerson: boolean;
  /** All that looks like HTML is text. */
  readonly hasNoTags: boolean;
  /** The next letters go here: what they may close is closed, what they must tell waits. */
  readonly isOpen: boolean;
  /** Nothing more comes, though its writer wasn't done: what is open is closed, and nothing waits. */
  readonly isCutOff?: boolean | undefined;
  /** Names of those that are told at the end of the text. */
  readonly notes: ReadonlySet<string>;
  /** While more arrives, the names of links that are known by now. */
  readonly links?: ReadonlySet<string> | undefined;
  /** Where somebody is mentioned. Whatever their name holds, it is no mark. */
  readonly mentions?: readonly MentionPlace[] | undefined;
}

export interface MentionPlace {
  readonly start: number;
  readonly end: number;
  /** Where it stands in the list of the message's mentions. */
  readonly index: number;
}

const possibleMarks =
  /https?:\/\/[^\s<>]+|www\.[^\s<>]+|`+|~+|\*+|_+|\\[\s\S]?|\$+|<|&|\]\(|!?\[|\n/g;
const lineStart = /[ \t]*(?:(?:>|(?:[-*+]|\d{1,9}[.)])(?=[ \t]))[ \t]*)*/y;
/** Nobody puts more lists and quotes into one another, and reading them costs their depth squared. */
const MOST_NESTED = 75;
const escapedMark = new RegExp(`^\\\\${ownMark}`);
const quoteMarks = /^(?:[ \t]*> ?)*/;
const fence = /(`{3,}|~{3,})([^\n]*)/y;
const linkEnd =
  /\]\((<[^<>\n]*>|[^\s()<]*(?:\([^\s()<]*\)[^\s()<]*)*)(?:\s+(?:"[^"]*"|'[^']*'|\([^()]*\)))?\s*\)/y;
/**
 * Where Chinese goes on behind an address, or its quotes end, as in {"a":"https://a.example"}, the
 * parser would take all of it for the address.
 */
const address =
  /https?:\/\/[^\s<>。．，、？！：；（）【】「」『』〈〉《》…"“”«»]+(?=[。．，、？！：；（）【】「」『』〈〉《》…"“”«»])/y;
const outsideAddress = /<(?:(?:https?:\/\/|mailto:)[^\s<>]*|[^\s<>@]+@[^\s<>@]+)>/iy;
const comment = /<!--[\s\S]*?-->/y;
const begunComment = /<!(?:-(?:-[\s\S]*)?)?$/y;
const characterName = /&(?:#\d{1,7}|#x[\da-f]{1,6}|[a-z][a-z\d]{1,31});/iy;
const begunName = /&#?[a-z\d]{0,31}$/iy;
const begunAddress = /<(?:https?:\/\/[^\s<>]*|htt?p?s?:?\/?)$/iy;
const note = /\[\^([^\s[\]^]{1,60})\]/y;
const definition = /\[[^[\]\n]+\]:/y;
/** With the next bracket kept, all up to the first that closes could define a link. */
const leftOpen = /\[(?:[^[\]\\]|\\[^\n])*\n[ \t]*\[/y;
const definedName = /^(?:[^\]\\]|\\[\s\S])*\]:/;
const LONGEST_NAME = 1000;
/** A link, or what may become one, up to the text's end. */
const begunLink =
  /!?\[((?:[^[\]\n]|\[[^[\]\n]{0,60}\]){0,300})(?:\]|\]\([^\s()]*(?:\((?:[^\s()]*\))?[^\s()]*)*(?:[ \t]+(?:"[^"\n]*"?)?)?|\]\[[^[\]\n]{0,100})?$/y;
/** "[1][2]" are two sources. */
const namedLink = /\[(?!\d+\])([^[\]\n]{1,300})\]\[([^[\]\n]{1,100})\]/y;
/** Names of the kind that Python gives its own methods, and gaps of a template. */
const innerName = /__(?:[a-z][a-z\d]*(?:_[a-z\d]+)*|[A-Z][A-Z\d]*(?:_[A-Z\d]+)*)__(?![a-zA-Z\d_])/y;
const usedName =
  /__(?:[a-z\d_]+__(?:\.\w|\/|\(| ?==)|(?:init|main|name|file|all|dict|class|doc|version|str|repr|call|new|iter|next|enter|exit|len|eq|hash|getitem|setitem|getattr|setattr|pycache|typename|dirname|filename)__)/y;
const starred = new RegExp(starredName, "uy");
/** A letter, as office files write some of them. */
const letterNumber = /_x[\dA-F]{4}_/y;
/** When a program runs, in stars and numbers; to the parser, lists in lists. */
const timetable = /\*(?= (?=[^\n]*\*)(?:[\d*/,-]+ ){3}[\d*/,-]+[ \t]+[^\s*])/y;
/** "price*amount" in a language without spaces between words. */
const product = /\*[^\s*]+\*[\p{L}\p{N}]/uy;
/**
 * "- > 5 people" compares, and so does a line of ">50%" alone, and ">.<" is a face. "> 12 | code"
 * alone shows where a program found its error.
 */
const comparison =
  /[ \t]*(?:(?:(?:[-*+]|\d{1,9}[.)])[ \t]+)?>=|(?:[-*+]|\d{1,9}[.)])[ \t]+>[ \t]*[$€£¥]?\d|(?<!(?:^|\n)>[^\n]*\n)>[$€£¥]?\d(?![^\n]*\n>)|(?<!(?:^|\n)[ \t]*>[^\n]*\n[ \t]*)>(?=[ \t]*\d+ \|)(?![^\n]*\n[ \t]*>)|>(?=[._:;][<>()|\w.-]{1,2}(?:\s|$)))/y;
/** "**Total:**5" */
const endOfLabel = /[:：.!?…"”’)%]/;
const letter = /[\p{L}\p{N}]/u;
const loneNumber = /\d{1,9}[.)][ \t]*(?=\n|$)/y;
const yearFirst = /\d{3,9}[.)](?=[ \t])/y;
/** "C:\new" and "\\server\new" begin like this. */
const pathStart = /^["'(]*(?:[a-z]:|\.{1,2}|\\\\[\w.-]+)\\/i;
/** People draw a line below a sum, and begin its last row with "+". */
const sumLine = /[=-]+[ \t]*(?=\n|$)/y;
const plusRow = /[ \t]*\+(?=[ \t])/y;
/** A page that is pasted may be indented as a whole. A remark in code has more of it right below. */
const indentedHeading = / {1,3}#{1,6} [^\n]*(?:$|\n[ \t]*(?:\n|$))/y;
/** A remark in code that goes on, and the star before each further line of it. */
const begunRemark = /^[ \t]*\/\*(?!.*\*\/)/;
const remarkStar = /[ \t]*\*(?=[\s/]|$)/y;
/** Pasted cells have tabs between them. With a single one, an office program's item does. */
const cellMark = /(?:#{1,6}(?=\t)|(?:[-*+>]|\d{1,9}[.)])(?=\t[^\t\n]*\t))/y;
/** Below words "- " is an item that is yet to be filled in, to the parser a heading's line. */
const emptyItem = /[ \t]*-[ \t]+(?=\n|$)/y;
const shortLine = /[=-]{1,2}[ \t]*(?=\n|$)/y;
const onlyMarks = /[ \t>]*(?:[-*+>#=~`|_!]+(?: \[[ x]?\]?(?: [*_~`]*)?)?[ \t]*)?$/y;
/** What a table without spaces begins with is told by the next "|". */
const begunCell = /[ \t>]*\|[^\s|][^|\n]{0,40}$/y;
/** Without its first word, an item makes a heading of the line above. */
const bareItem = /(?:^|\n)[ \t>]*(?:[-*+]|\d{1,9}[.)])[ \t]+$/;
const begunNumber = /[ \t>]*\d{1,2}[.)]?(?:[ \t]+[*_~`]*)?$/y;
/** A list may begin below a heading's colon, and go on below an item or its code. */
const aboveNumber = /^$|[:：][*_]*$|^\s*(?:[-*+] |\d+[.)] |`{3}|~{3})|^\s/;
const begunDefinition = /\[(?:\^[^\]\n]*|[\w-]{0,20})(?:\](?::[ \t]*[a-z]{0,8})?)?$/iy;

/** Names of links are the same in small and large letters, however their words stand apart. */
export const sameName = (name: string) => name.trim().replace(/\s+/g, " ").toLowerCase();

/** This follows the language of a diagram of which more is to come. */
export const unfinished = "unfinished";

export const readMarks = (text: string, writing: Writing): MarkedText =>
  new MarkReader(text, writing).read();

/** Where a line's marks begin that lead too deep. Two blanks before one count as a level. */
function placeTooDeep(containers: string): number | undefined {
  if (containers.length < MOST_NESTED / 2) return undefined;
  let depth = 0;
  for (const { 0: sign, index } of containers.matchAll(/[ \t]|\d*[^ \t]/g)) {
    const isMark = sign.trim() !== "";
    if (isMark && depth > MOST_NESTED) return index;
    depth += isMark ? 1 : sign === "\t" ? 2 : 0.5;
  }
  return undefined;
}

class MarkReader {
  /** Its end goes when only what follows can tell what it means. */
  #text: string;
  readonly #writing: Writing;
  /** Marks at the end may lack their partners. */
  readonly #isUnended: boolean;
  readonly #tags: Tags;
  readonly #lastCommentEnd: number;
  readonly #nested: NestedCode;
  readonly #codeEnds = new CodeEnds();
  readonly #items = new NestedItems();
  readonly #emphasis = new OpenEmphasis();
  readonly #kept: Kept[] = [];
  /** Up to here, all letters are known for what they are. */
  #done = 0;
  #ending = "";
  /** Its last block of code goes on, where no other mark counts. */
  #endsInCode = false;
  /** Of the table that the line belongs to. */
  #columns = 0;
  /** Signs in its code part this row into more cells than its table has. */
  #hasPartedCode = false;
  /** The line belongs to a remark in code that a person has pasted. */
  #isInRemark = false;
  /** A person's paragraph outside of lists goes on, and stands in so many quotes. */
  #plainDepth: number | undefined;

  constructor(text: string, writing: Writing) {
    this.#text = text;
    this.#writing = writing;
    this.#isUnended = writing.isOpen || writing.isCutOff === true;
    this.#tags = new Tags(text);
    this.#lastCommentEnd = text.lastIndexOf("-->");
    this.#nested = new NestedCode(writing.isOpen);
  }

  read(): MarkedText {
    const mentions = this.#writing.mentions ?? [];
    let next = 0;
    for (let at = this.#readLineStart(0); at < this.#text.length; ) {
      const found = this.#match(possibleMarks, at);
      // Code has names in it, and no mentions.
      while ((mentions[next]?.start ?? at) < at) next += 1;
      const mention = mentions[next];
      if (mention && mention.start <= (found?.index ?? mention.start)) {
        const { start, end, index } = mention;
        at = this.#keep(start, end - start, "mention", index);
      } else if (found) at = this.#readMark(found[0], found.index);
      else break;
    }
    this.#keepLastCell(this.#text.length);
    const text = this.#withEnding(this.#text);
    return { text, kept: this.#kept.filter(({ end }) => end <= text.length) };
  }

  #withEnding(text: string): string {
    if (!this.#isUnended || this.#endsInCode) return text;
    const ending = this.#ending + this.#emphasis.ending;
    if (ending === "") return withTableBegun(text);
    // Behind the last marks nothing can be seen yet, as in "**[".
    const [begun = ""] = /(?<![*_])[*_]+$/.exec(text) ?? [];
    const isBare = this.#ending === "" && begun === this.#emphasis.innermost;
    const shown = isBare ? text.slice(0, -begun.length) : text;
    return withTableBegun(shown.trimEnd() + ending.slice(isBare ? begun.length : 0));
  }

  #match(pattern: RegExp, at: number): RegExpExecArray | null {
    pattern.lastIndex = at;
    return pattern.exec(this.#text);
  }

  #keep(start: number, length: number, kind: Kept["kind"] = "text", value?: number): number {
    const end = start + length;
    this.#kept.push({ start, end, kind, ...(value !== undefined && { value }) });
    return this.#pass(end);
  }

  /** What is before this place is what it is to the parser. */
  #pass(end: number): number {
    this.#done = end;
    return end;
  }

  /** Nothing from here on shows until more has come, or only this. */
  #wait(at: number, instead = ""): number {
    const before = this.#text.slice(0, at);
    this.#text = instead === "" ? before.replace(bareItem, "") : before + instead;
    return this.#text.length;
  }

  /** Nobody counts the letters of a text while it arrives. */
  #drop(at: number, length: number): number {
    this.#text = this.#text.slice(0, at) + this.#text.slice(at + length);
    return at;
  }

  /** Answers where to go on. */
  #readMark(mark: string, at: number): number {
    const end = at + mark.length;
    switch (mark.charAt(0)) {
      case "\n":
        this.#keepLastCell(at);
        return this.#readLineStart(end);
      case "`":
        return this.#readCode(mark, at);
      case "*":
      case "_":
      case "~":
        return this.#readRun(mark, at);
      case "\\":
        return this.#readBackslash(mark, at);
      case "$":
        return this.#readDollars(mark, at);
      case "<":
        return this.#readTag(at);
      case "&":
        return this.#readName(at);
      case "h":
        return this.#readAddress(at) ?? end;
      case "]":
        return this.#readLinkEnd(at);
      case "!":
      case "[":
        return this.#readBracket(mark, at);
      default:
        return end;
    }
  }

  #readLineStart(at: number): number {
    const { isByPerson } = this.#writing;
    if (this.#isUnended && this.#isBegun(at)) return this.#wait(Math.max(0, at - 1));
    const line = this.#lineAt(at);
    const star = this.#isInRemark && this.#match(remarkStar, at)?.[0];
    this.#isInRemark = isByPerson && (star ? !line.includes("*/") : begunRemark.test(line));
    if (star) return this.#keep(at, star.length);
    const cell = isByPerson && this.#match(cellMark, at)?.[0];
    if (cell) return this.#keep(at, cell.length);
    this.#readRow(line, at + line.length === this.#text.length);
    const missing = this.#items.blanksMissing(line);
    if (missing > 0) this.#keep(at, Math.ceil(missing / 3), "wide", missing);
    const compared = this.#match(comparison, at)?.[0];
    if (compared) return this.#keep(at + compared.lastIndexOf(">"), 1);
    if (this.#match(timetable, at)) return this.#keep(at, 1);
    const containers = this.#match(lineStart, at)?.[0] ?? "";
    const start = at + containers.length;
    const tooDeep = partingLine.test(line) ? undefined : placeTooDeep(containers);
    if (tooDeep !== undefined) return this.#keep(at + tooDeep, containers.length - tooDeep);
    const first = this.#text.charAt(start);
    if (/[-*+\d]/.test(containers) || first === "" || /[\n#|]/.test(first)) this.#emphasis.clear();
    const code = this.#match(fence, start);
    if (code && !(code[1]?.startsWith("`") && code[2]?.includes("`"))) return this.#readFence(code);
    const behindIndent = isByPerson ? this.#readIndent(at, containers) : undefined;
    if (behindIndent !== undefined) return behindIndent;
    // Those that the whole text needs stand at its end by now.
    if (this.#match(definition, start)) return this.#keep(start, 1);
    const plus = isByPerson && this.#match(plusRow, at)?.[0];
    if (plus) return this.#keep(at + plus.length - 1, 1);
    const item = this.#match(emptyItem, at)?.[0].trimEnd();
    if (item && !this.#isInList(at) && this.#lineAbove(at) !== "")
      return this.#keep(at + item.length - 1, 1);
    const underline = this.#match(isByPerson ? sumLine : shortLine, start)?.[0].trimEnd();
    const lone = this.#match(loneNumber, at);
    if ((underline || lone) && !this.#isInList(at)) {
      if (lone) return this.#keep(at, lone[0].trimEnd().length);
      if (underline && this.#lineAbove(at) !== "") return this.#keep(start, underline.length);
    }
    const number = isByPerson && this.#match(yearFirst, at);
    return number ? this.#keep(at, number[0].trimEnd().length) : start;
  }

  /** The parser drops the blanks at a line's end, and with them the empty cells of a pasted row. */
  #keepLastCell(lineEnd: number): void {
    const tab = lineEnd - 1;
    if (!this.#writing.isByPerson || tab < this.#done || this.#text.charAt(tab) !== "\t") return;
    const line = this.#lineAbove(lineEnd + 1);
    if (/[\p{L}\p{N}]/u.test(line) && !line.endsWith("|")) this.#keep(tab, 1);
  }

  #lineAt(at: number): string {
    const lineEnd = this.#text.indexOf("\n", at);
    return this.#text.slice(at, lineEnd < 0 ? undefined : lineEnd);
  }

  #readRow(written: string, isLast: boolean): void {
    const line = written.replace(/^[ \t>]+/, "");
    if (!line.includes("|")) this.#columns = 0;
    else if (columnRule.test(line.trimEnd())) this.#columns = cellsOf(line);
    // More cells may follow.
    const goesOn = isLast && this.#writing.isOpen;
    this.#hasPartedCode = this.#columns > 0 && (goesOn || cellsOf(line) > this.#columns);
  }

  /**
   * In what people paste, the blanks before a line's words tell what is part of what, and "#"
   * begins a remark. Answers where to go on when it keeps them.
   */
  #readIndent(at: number, containers: string): number | undefined {
    const quote = quoteMarks.exec(containers)?.[0] ?? "";
    const inner = containers.slice(quote.length);
    const blanks = /^[ \t]*/.exec(inner)?.[0] ?? "";
    const depth = quote.replace(/[^>]/g, "").length;
    const goesOn = depth === this.#plainDepth;
    const mayBegin = depth === 0 && !this.#items.isWithin;
    const isPlain = goesOn || (mayBegin && !this.#match(indentedHeading, at));
    // So far in, nothing begins a list.
    const isWords = inner === (isPlain ? blanks : "") || (isPlain && /\t| {4}/.test(blanks));
    const rest = this.#text.slice(at + quote.length + blanks.length).slice(0, 2);
    this.#plainDepth = isWords && /^[^\n]/.test(rest) ? depth : undefined;
    if (!isPlain || this.#plainDepth === undefined || rest.startsWith("|")) return undefined;
    const kept = blanks.length + (goesOn && rest === "# " ? 1 : 0);
    return kept > 0 ? this.#keep(at + quote.length, kept) : undefined;
  }

  /** Whether nothing stands in the last line yet but marks, or what may be one. */
  #isBegun(at: number): boolean {
    if (this.#match(onlyMarks, at)) return true;
    if (!this.#writing.isOpen) return false;
    if (this.#match(begunCell, at)) return true;
    const above = this.#lineAbove(at);
    if (this.#match(begunNumber, at)) return aboveNumber.test(above);
    return this.#match(begunDefinition, at) !== null && /^$|^\[/.test(above);
  }

  /** Tells whether the line above belongs to a list. The item there may be empty. */
  #isInList(at: number): boolean {
    const above = this.#lineAbove(at);
    return (
      /^(?:\s|[-*] |\d+[.)] )/.test(above) || (!this.#writing.isByPerson && /^\+ /.test(above))
    );
  }

  #lineAbove(at: number): string {
    const before = this.#text.slice(0, Math.max(0, at - 1));
    return before.slice(before.lastIndexOf("\n") + 1).trimEnd();
  }

  #readFence({ index, 0: line, 1: marks = "" }: RegExpExecArray): number {
    const text = this.#text;
    const from = index + line.length;
    const nestedEnd = /[^\n]/.test(text.charAt(index - 1))
      ? undefined
      : this.#nested.endOf(text, index);
    if (nestedEnd !== undefined) {
      const marksWithin = text
        .slice(from, nestedEnd)
        .matchAll(/^[ \t]*(?:`{3,}|~{3,})[ \t]*\r?$/gm);
      for (const { 0: found, index: at } of marksWithin) this.#keep(from + at, found.length);
      const next = text.indexOf("\n", nestedEnd);
      this.#endsInCode = next < 0;
      return next < 0 ? text.length : next;
    }
    const lineStart = text.lastIndexOf("\n", index - 1) + 1;
    const found = this.#codeEnds.find(text, {
      marks,
      from,
      isQuoted: text.slice(lineStart, index).includes(">"),
      mayEndInLine: this.#writing.isByPerson && marks.startsWith("`") && lineStart === index,
    });
    if (found) return found.isInLine ? this.#putInLine(from, found.codeEnd) : found.end;
    if (!this.#isUnended) {
      // What stands beside the marks is all that there is.
      const isAll = line.trimEnd() !== marks && text.slice(from).trim() === "";
      return isAll ? this.#keep(index, marks.length) : text.length;
    }
    // What language it is in isn't told before the line ends.
    if (from === text.length) return this.#wait(Math.max(0, text.lastIndexOf("\n", index)));
    this.#endsInCode = true;
    // The next letters may make it the end of the code.
    const lastBreak = text.lastIndexOf("\n");
    const inner = text.slice(lastBreak + 1).replace(/^[ \t>]+/, "");
    if (lastBreak >= from && inner !== "" && marks.startsWith(inner)) return this.#wait(lastBreak);
    if (this.#writing.isOpen && /^[`~]+\s*mermaid\b/.test(line)) {
      this.#text = `${text.slice(0, from)} ${unfinished}${text.slice(from)}`;
      return this.#text.length;
    }
    return text.length;
  }

  #putInLine(from: number, codeEnd: number): number {
    for (const { index } of this.#text.slice(from, codeEnd).matchAll(/\n/g))
      this.#keep(from + index, 1);
    return codeEnd + (/^`+/.exec(this.#text.slice(codeEnd))?.[0].length ?? 0);
  }

  #readAddress(at: number): number | undefined {
    const found = this.#match(address, at)?.[0]
      // Brackets around it may end before the quotes do.
      .replace(/^([^()[\]]*)[)\]].*/, "$1")
      .replace(/(?<![*_~`'".,:;!?])[*_~`'".,:;!?]+$/, "");
    return found ? this.#keep(at, found.length, "address") : undefined;
  }

  /** Where nothing ends it, it is text. */
  #readCode(marks: string, at: number): number {
    const text = this.#text;
    const from = at + marks.length;
    // The last branch of a folder's tree.
    if (marks === "`" && text.startsWith("-- ", from)) return this.#keep(at, 1);
    for (let end = text.indexOf(marks, from); end >= 0; end = text.indexOf(marks, end)) {
      const start = end;
      while (text[end] === "`") end += 1;
      if (end - start !== marks.length) continue;
      if (/\n[ \t]*\n/.test(text.slice(from, start))) return from;
      if (this.#hasPartedCode) this.#keepParting(from, start);
      return end;
    }
    const rest = text.slice(from);
    if (!this.#isUnended || /\n[ \t]*\n/.test(rest)) return from;
    if (rest.trim() === "") return this.#wait(at);
    if (this.#hasPartedCode) this.#keepParting(from, text.length);
    this.#ending = marks;
    return this.#wait(text.length - (/`+$/.exec(rest)?.[0].length ?? 0));
  }

  #keepParting(from: number, end: number): void {
    for (const { index } of this.#text.slice(from, end).matchAll(/(?<!\\)\|/g))
      this.#keep(from + index, 1);
  }

  #readRun(run: string, at: number): number {
    const end = at + run.length;
    const before = this.#text.charAt(at - 1);
    const name = /[a-z\d]/i.test(before) ? null : this.#match(innerName, at);
    const { isByPerson } = this.#writing;
    if (name && (isByPerson || /[./]/.test(before) || this.#match(usedName, at)))
      return this.#keep(at, name[0].length);
    const whole = this.#match(run.startsWith("*") ? starred : letterNumber, at);
    if (whole) return this.#keep(at, whole[0].length);
    const isEnd = this.#emphasis.isEndedBy(run, before);
    const isProduct = isByPerson && !isEnd && run === "*" && letter.test(before);
    if (isProduct && this.#match(product, at)) return this.#keep(at, 1);
    if (!isEnd && end === this.#text.length && this.#isUnended) return this.#wait(at);
    // "*...and so on*" is slanted, and "*.txt" isn't.
    const behind = this.#text.startsWith("..", end) ? "…" : this.#text.charAt(end);
    // To the parser, loud words never end between a sign and a letter.
    const isEndOfLabel = isEnd && run === "**" && endOfLabel.test(before) && letter.test(behind);
    if (isEndOfLabel && at > this.#done) this.#keep(at - 1, 1);
    const isMeant = this.#emphasis.read(run, before, behind);
    return isMeant ? this.#keep(at, run.length) : end;
  }

  #readBackslash(mark: string, at: number): number {
    const end = at + mark.length;
    if (mark === "\\" && this.#writing.isOpen) return this.#wait(at);
    const formula = /^\\[([b]$/.test(mark) ? this.#readFormula(mark, at) : undefined;
    if (formula !== undefined) return formula;
    // In a path each of them counts, and so does the left arm of a shrug.
    const isPath = mark !== "\\\n" && pathStart.test(this.#wordAround(at));
    if (isPath || (mark === "\\_" && this.#text.charAt(at - 1) === "¯"))
      return this.#keep(at, mark.length);
    const isEscape = !this.#writing.isByPerson || escapedMark.test(mark);
    if (!isEscape) return this.#keep(at, 1);
    // The sign behind it stays one.
    return mark === "\\\n" ? this.#readLineStart(end) : this.#pass(end);
  }

  #wordAround(at: number): string {
    const before = /\S*$/.exec(this.#text.slice(Math.max(0, at - 200), at))?.[0] ?? "";
    return before + this.#text.slice(at, at + 60);
  }

  #readDollars(mark: string, at: number): number {
    const end = at + mark.length;
    if (this.#writing.isOpen && end === this.#text.length && !/\S/.test(this.#text.charAt(at - 1)))
      return this.#wait(at);
    return (mark.length < 3 && this.#readFormula(mark, at)) || end;
  }

  #readFormula(mark: string, at: number): number | undefined {
    const found = formulaAt(this.#text, at, mark);
    if (!found) return undefined;
    if (found.end === undefined) return this.#writing.isOpen ? this.#wait(at, "…") : undefined;
    return this.#keep(at, found.end - at, found.isDisplay ? "display" : "formula");
  }

  #readName(at: number): number {
    const { isByPerson, isOpen } = this.#writing;
    if (isByPerson) return this.#match(characterName, at) ? this.#keep(at, 1) : at + 1;
    const isBegun = isOpen && !/\w/.test(this.#text.charAt(at - 1)) && this.#match(begunName, at);
    return isBegun ? this.#wait(at) : at + 1;
  }

  #readTag(at: number): number {
    const { hasNoTags } = this.#writing;
    const isUnended = this.#isUnended;
    const mayBeComment = !hasNoTags && at < this.#lastCommentEnd;
    const passed = this.#match(outsideAddress, at) ?? (mayBeComment && this.#match(comment, at));
    if (passed) return at + passed[0].length;
    if (isUnended && !hasNoTags && this.#match(begunComment, at)) return this.#wait(at);
    const length = this.#tags.lengthAt(at, hasNoTags, isUnended);
    if (length !== undefined) return at + length;
    if (isUnended && this.#match(begunAddress, at)) return this.#drop(at, 1);
    if (isUnended && this.#tags.isBegunAt(at)) return this.#wait(at);
    return this.#keep(at, 1);
  }

  /** "steps[i](event)" links to nothing, and neither does what people put in brackets. */
  #readLinkEnd(at: number): number {
    const found = this.#match(linkEnd, at);
    if (!found) return at + 2;
    const [{ length }, address = ""] = found;
    // Its last bracket stays one, whatever follows.
    if (/[/.:#?@]/.test(address)) return this.#pass(at + length);
    const before = this.#text.slice(Math.max(0, at - 300), at);
    const isCall = /[\w)\]]$/.test(before.slice(0, before.lastIndexOf("[")));
    const isLink = address !== "" && !isCall && !this.#writing.isByPerson;
    return isLink ? at + length : this.#keep(at, 1);
  }

  #readBracket(mark: string, at: number): number {
    const start = at + mark.length - 1;
    const [found, name = ""] = this.#match(note, start) ?? [];
    if (found) {
      if (!this.#writing.notes.has(name)) return start + found.length;
      return this.#keep(start, found.length, "note");
    }
    if (
      this.#match(leftOpen, start) &&
      definedName.test(this.#text.slice(start, start + LONGEST_NAME + 2))
    )
      return this.#keep(start, 1);
    return this.#readNamedLink(at) ?? this.#readBegunLink(mark, at) ?? at + mark.length;
  }

  /** Where it leads is told at the end of the text, and until then it is its words. */
  #readNamedLink(at: number): number | undefined {
    const { links } = this.#writing;
    const [found, words = "", name = ""] = (links && this.#match(namedLink, at)) ?? [];
    if (!found || links?.has(sameName(name)) || /[\w)\]]/.test(this.#text.charAt(at - 1)))
      return undefined;
    this.#drop(at + 1 + words.length, found.length - words.length - 1);
    return this.#drop(at, 1);
  }

  #readBegunLink(mark: string, at: number): number | undefined {
    const begun = this.#isUnended ? this.#match(begunLink, at) : null;
    if (!begun) return undefined;
    const [found, words = ""] = begun;
    const { length } = found;
    if (mark === "![" || words === "" || words.startsWith("^")) return this.#wait(at);
    // "Array[n" and "[1, 2" will hardly become links.
    const isOfNumbers = /^[\d\s[]/.test(words) && !found.includes("](");
    if (/[\w)\]]/.test(this.#text.charAt(at - 1)) || isOfNumbers) return undefined;
    this.#drop(at + 1 + words.length, length - words.length - 1);
    return this.#drop(at, 1);
  }
}
