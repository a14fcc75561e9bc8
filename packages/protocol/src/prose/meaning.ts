// What a sign of a text means to whoever wrote it. The parser asks this of each of its rules,
// wherever one of them would begin: "2*3*4" is a sum, and ">5" a number. While a text arrives, what
// only its next letters can tell is hidden.

import { ownMark, starredName } from "../own-marks.ts";
import { CodeEnds, codeBehindWords, tellsLanguage } from "./code-ends.ts";
import { formulaAt } from "./formulas.ts";
import { columnRule } from "./tables.ts";
import { Tags } from "./tags.ts";

export interface Writing {
  /** People write neither HTML nor names of characters. */
  readonly isByPerson?: boolean;
  /** All that looks like HTML is text. */
  readonly hasNoTags?: boolean;
  /** The next letters go here: what they may close is closed, what they must tell waits. */
  readonly isOpen?: boolean;
  /** Nothing more comes, though its writer wasn't done: what is open is closed, and nothing waits. */
  readonly isCutOff?: boolean | undefined;
  /** Names of those that are told at the end of the text. */
  readonly notes?: ReadonlySet<string>;
  /** Where links lead that are called by a name, by these names. */
  readonly links?: ReadonlyMap<string, LinkTarget>;
  /** More of the text is to come, be it elsewhere: it may tell where others lead. */
  readonly isArriving?: boolean;
  /** Where somebody is mentioned. Whatever their name holds, it is no mark. */
  readonly mentions?: readonly MentionPlace[] | undefined;
  /** They begin neither lists nor headings, and each line stays one. */
  readonly areWords?: boolean;
}

interface LinkTarget {
  readonly url: string;
  readonly title?: string | null | undefined;
}

export interface MentionPlace {
  readonly start: number;
  readonly end: number;
  /** Where it stands in the list of the message's mentions. */
  readonly index: number;
}

/** So many letters are one thing, and no mark among them counts. */
export interface Stretch {
  readonly kind: "text" | "run" | "hidden" | "table" | "begun" | "code" | "address" | PartKind;
  readonly end: number;
  /** Which mention. */
  readonly index?: number;
}

const parts = ["formula", "display", "note", "mention"] as const;
export type PartKind = (typeof parts)[number];
export const isPart = (kind: string): kind is PartKind => parts.includes(kind as PartKind);

/** Nobody puts more lists and quotes into one another, and reading them costs their depth squared. */
const MOST_NESTED = 75;
const escapedMark = new RegExp(`^\\\\${ownMark}`);
const linkEnd =
  /\]\((<[^<>\n]*>|[^\s()<]*(?:\([^\s()<]*\)[^\s()<]*)*)(?:\s+(?:"[^"]*"|'[^']*'|\([^()]*\)))?\s*\)/y;
/**
 * Where Chinese goes on behind an address, or its quotes end, as in {"a":"https://a.example"}, the
 * parser would take all of it for the address. So it would where they go on behind brackets.
 */
const address =
  /(?<=\()https?:\/\/[^\s<>()]+(?=\)[\u2e80-\u9fff\uac00-\ud7af])|https?:\/\/[^\s<>。．，、？！：；（）【】「」『』〈〉《》…"“”«»]+(?=[。．，、？！：；（）【】「」『』〈〉《》…"“”«»])/y;
const outsideAddress = /<(?:(?:https?:\/\/|mailto:)[^\s<>]*|[^\s<>@]+@[^\s<>@]+)>/iy;
const comment = /<!--[\s\S]*?-->/y;
const begunComment = /<!(?:-(?:-[\s\S]*)?)?$/y;
const begunName = /&#?[a-z\d]{0,31}$/iy;
const begunAddress = /<(?:https?:\/\/[^\s<>]*|htt?p?s?:?\/?)$/iy;
const note = /\[\^([^\s[\]^]{1,60})\]/y;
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
/**
 * "- > 5 people" compares, and so does a line of ">50%" alone, and ">.<" is a face. "> 12 | code"
 * alone shows where a program found its error.
 */
const comparison =
  />=|(?<=(?:[-*+]|\d[.)])[ \t]+)>[ \t]*[$€£¥]?\d|(?<!(?:^|\n)[ \t]*>[^\n]*\n[ \t]*)>(?:[$€£¥]?\d|(?=[ \t]*\d+ \|))(?![^\n]*\n[ \t]*>)|>[._:;][<>()|\w.-]{1,2}(?:\s|$)/y;
/** "2026. 1. 5." and "12. 5. 2026" are days. To the parser, they are lists in lists. */
const day = /\d{4}\. \d{1,2}\.|\d{1,2}\. \d{1,2}\. \d{4}(?!\d)/y;
const loneNumber = /\d{1,9}[.)][ \t]*(?=\n|$)/y;
/**
 * People begin the last row of a sum with "+", and a sentence with a year. Pasted cells have tabs
 * between them; with a single one, an office program's item does.
 */
const noItem = /\+[ \t]|\d{3,9}[.)][ \t]|(?:[-*+>]|\d{1,9}[.)])\t[^\t\n]*\t/y;
/** "C:\new", "%TEMP%\new" and "\\server\new" begin like this. */
const pathStart = /^["'(]*(?:[a-z]:|\.{1,2}|~|%\w+%|\$env:\w+|HKEY_\w+|\\\\[\w.-]+)\\/i;
/** It may go on behind a space, as "C:\Program Files\*.dll" does. */
const drivePath = /(?<![a-z])[a-z]:\\[^\n"'*:<>?|`]*(?<=\S)$/i;
/** People draw a line below a sum. */
const sumLine = /[=-]+[ \t]*(?=\n|$)/y;
const shortLine = /[=-]{1,2}[ \t]*(?=\n|$)/y;
/** A page that is pasted may be indented as a whole. A remark in code has more of it right below. */
const indentedHeading = / {0,3}#{1,6} [^\n]*(?:$|\n[ \t]*(?:\n|$))/y;
/** In a remark in code that a person has pasted, a star begins each line. */
const withinRemark =
  /(?:^|\n)[ \t]*\/\*(?:(?!\*\/)[^\n])*(?:\n[ \t]*\*(?:(?!\*\/)[^\n])*)*\n[ \t]*$/;
const LONGEST_REMARK = 2000;
/** Who speaks, as in "[Ann]: Yes." */
const label = /\[[^[\]\n]+\]:/y;
const onlyMarks = /[ \t>]*(?:[-*+>#=~`|_!]+(?: \[[ x]?\]?(?: [*_~`]*)?)?[ \t]*|[-*+][ \t]+\n)$/y;
/** What language code is in isn't told before the line ends. */
const begunFence = /(?:`{3,}[^`\n]*|~{3,}[^\n]*)$/y;
/** What a table without spaces begins with is told by the next "|". */
const begunCell = /[ \t>]*\|[^\s|][^|\n]{0,40}$/y;
const row = /^[ \t>]*\|/;
const frame = /^[ \t>]*\+[-=+]+/;
/** "|x| is" tells a size to whoever writes no spaces. */
const begunTable =
  /\|(?:[ \t]+[^\s|]|[^|\n]+\|[^\s]|[^\n]*[^\s|][^\n]*\|[ \t]*(?=\n|$))[^\n]*(?:\n[ \t>]*\|?[ \t:|-]*)?$/y;
const begunNumber = /[ \t>]*\d{1,2}[.)]?(?:[ \t]+[*_~`]*)?$/y;
/** A list may begin below a heading's colon, and go on below an item or its code. */
const aboveNumber = /^[\s>]*$|[:：][*_]*$|^[\s>]*(?:(?:[-*+]|\d+[.)])\s|`{3}|~{3})|^\s/;
/** It begins one below any words. */
const begunFirst = /[ \t>]*1(?:[.)][ \t]*)?$/y;
const begunDefinition = /\[(?:\^[^\]\n]*|[\w-]{0,20})(?:\](?::[ \t]*[a-z]{0,8})?)?$/iy;
const blankLine = /\n[ \t]*\n/;
/** Whatever stands above such a line, it is none of its words. */
const partingBlock = /^(?:`{3,}|~{3,})[^`]*$/;
const anyPartingBlock = new RegExp(`${partingBlock.source}|^#{1,6}[ \\t]`);
const anyItem = /^[ \t]*(?:[-*+]|\d{1,9}[.)])(?=\s|$)/m;
/** Right below words, no other number begins a list. */
const firstItem = /^\s*(?:[-*]|1[.)])[ \t]/;
/** ">5" is a number. */
const quoted = /^>(?:[\s>\p{L}]|$)/u;
const quotesOf = (line: string) => /^(?:> ?)*/.exec(line)?.[0].replaceAll(" ", "").length ?? 0;
/** Whoever wraps a text fills its lines. A shorter one ends where it was meant to. */
export const FULL_LINE = 50;
/** What stands farther below decides nothing about a line. */
const SEEN_BELOW = 1000;

/** Names of links are the same in small and large letters, however their words stand apart. */
export const sameName = (name: string) => name.trim().replace(/\s+/g, " ").toLowerCase();

export class Meaning {
  readonly text: string;
  readonly writing: Writing;
  /** Marks at the end may lack their partners. */
  readonly isUnended: boolean;
  readonly #tags: Tags;
  readonly #codeEnds = new CodeEnds();
  readonly #lastCommentEnd: number;
  readonly #mentions: ReadonlyMap<number, MentionPlace>;
  /** Code that ends in a line with words, by where it begins. */
  readonly #codeInLines = new Map<number, number>();
  /** What ends a link that shows as words. */
  readonly #hidden = new Map<number, number>();
  /** Those of items so far: "100." goes on behind "99.", and is no year. */
  readonly #numbers = new Set<number>();
  /** A formula or code goes on over lines up to here. */
  #goesOnTo = 0;

  constructor(text: string, writing: Writing) {
    this.text = text;
    this.writing = writing;
    this.isUnended = Boolean(writing.isOpen || writing.isCutOff);
    this.#tags = new Tags(text);
    this.#lastCommentEnd = text.lastIndexOf("-->");
    this.#mentions = new Map(writing.mentions?.map((mention) => [mention.start, mention]));
  }

  #match(pattern: RegExp, at: number): RegExpExecArray | null {
    pattern.lastIndex = at;
    return pattern.exec(this.text);
  }

  lineAt(at: number): string {
    const lineEnd = this.text.indexOf("\n", at);
    return this.text.slice(at, lineEnd < 0 ? undefined : lineEnd);
  }

  lineStart(at: number): number {
    return at === 0 ? 0 : this.text.lastIndexOf("\n", at - 1) + 1;
  }

  lineAbove(at: number): string {
    const end = this.lineStart(at) - 1;
    return end < 0 ? "" : this.text.slice(this.lineStart(end), end).trimEnd();
  }

  /** Tells whether the line above belongs to a list. The item there may be empty. */
  #isBelowItem(at: number): boolean {
    const above = this.lineAbove(at);
    return /^(?:\s|[-*] |\d+[.)] )/.test(above) || (!this.writing.isByPerson && /^\+ /.test(above));
  }

  isWithin(at: number): boolean {
    return at < this.#goesOnTo;
  }

  /** Whether a line's formula, or its code, goes on behind the line's end. */
  goesOnBehind(lineEnd: number): boolean {
    if (this.writing.areWords) return true;
    const sign = /\\\\|\$\$|\\[([b]/g;
    const start = Math.max(this.lineStart(lineEnd), this.#goesOnTo);
    const line = this.text.slice(start, lineEnd);
    for (let found = sign.exec(line); found; found = sign.exec(line)) {
      const formula =
        found[0] === "\\\\" ? undefined : formulaAt(this.text, start + found.index, found[0]);
      if (!formula) continue;
      const end = formula.end ?? (this.writing.isOpen ? this.text.length : 0);
      if (end > lineEnd) this.#goesOnTo = end;
      sign.lastIndex = Math.max(end - start, sign.lastIndex);
    }
    const code = lineEnd >= this.#goesOnTo && codeBehindWords(this.text, start, line);
    if (code) {
      this.#codeInLines.set(code.start, code.end);
      this.#goesOnTo = code.end;
    }
    return lineEnd < this.#goesOnTo;
  }

  isItem(at: number): boolean {
    const { isByPerson } = this.writing;
    if (this.#match(timetable, at) || this.#match(day, at) || this.#isTooDeep(at)) return false;
    if (this.#match(loneNumber, at) && !this.#isBelowItem(at)) return false;
    const number = Number.parseInt(this.text.slice(at, at + 9), 10);
    const isNext = this.#numbers.has(number - 1);
    if (isByPerson && ((!isNext && this.#match(noItem, at)) || this.#isInRemark(at))) return false;
    if (number) this.#numbers.add(number);
    return true;
  }

  #isInRemark(at: number): boolean {
    if (this.text.charAt(at) !== "*") return false;
    const before = this.text.slice(Math.max(0, at - LONGEST_REMARK), at);
    const begun = before.lastIndexOf("/*");
    return begun >= 0 && withinRemark.test(before.slice(before.lastIndexOf("\n", begun) + 1));
  }

  isQuote(at: number): boolean {
    if (this.writing.isByPerson && this.#match(noItem, at)) return false;
    return !this.#match(comparison, at) && !this.#isTooDeep(at);
  }

  /** Two blanks before a mark count as a level. */
  #isTooDeep(at: number): boolean {
    const start = this.lineStart(at);
    if (at - start < MOST_NESTED / 2) return false;
    let depth = 0;
    for (const [sign] of this.text.slice(start, at).matchAll(/[ \t]|\d*[^ \t]/g))
      depth += sign.trim() !== "" ? 1 : sign === "\t" ? 2 : 0.5;
    return depth > MOST_NESTED;
  }

  /** Whether nothing stands in the last line yet but marks, or what may be one. */
  isBegun(at: number, isFirst = false): boolean {
    if (!this.isUnended || at >= this.text.length) return false;
    const isOnlyMarks = this.#match(onlyMarks, at) ?? this.#match(onlyMarks, this.lineStart(at));
    const fence = this.#match(begunFence, at)?.[0].replace(/^[`~]+/, "");
    if (isOnlyMarks || (fence !== undefined && (this.writing.isOpen || tellsLanguage(fence))))
      return true;
    if (!this.writing.isOpen) return false;
    if (this.#match(begunCell, at) || this.#match(begunFirst, at)) return true;
    if (this.#match(begunNumber, at)) return aboveNumber.test(this.lineAbove(at));
    return (
      (isFirst || /^$|^\[/.test(this.lineAbove(at))) && this.#match(begunDefinition, at) !== null
    );
  }

  /**
   * People answer right below what they quote, thank right below a list, or begin the next one's
   * heading there. The parser would take that for the next line of the last words, which it is in
   * a list where each item has such words.
   */
  isApart(at: number): boolean {
    const { isByPerson } = this.writing;
    const start = this.lineStart(at);
    const line = this.lineAt(start);
    const above = this.lineAbove(at);
    if (/^(?:\s|$)/.test(line) || !/^[>\s]*[^>\s]$/.test(this.text.slice(start, at + 1)))
      return false;
    if (isByPerson && quoted.test(above) && quotesOf(line) < quotesOf(above)) return true;
    if (row.test(line) && (this.isBegunTable(start) || this.hasRuleBelow(start))) return true;
    const isInside = this.#isBelowItem(at) || above.startsWith(">");
    if ((isByPerson ? partingBlock : anyPartingBlock).test(line)) return isInside;
    if (/^[>#]/.test(line) || anyItem.test(line) || (!isByPerson && above.length > FULL_LINE))
      return false;
    const end = start + line.length;
    const below = this.text.slice(end, end + SEEN_BELOW);
    const isHeading = /[:：]\s*$/.test(line) && firstItem.test(below);
    if (isHeading && anyItem.test(this.text.slice(this.text.lastIndexOf("\n\n", start) + 1, start)))
      return true;
    return this.#isBelowItems(start) && !anyItem.test(below.split(blankLine, 1)[0] ?? "");
  }

  /** Two of them, without words between. */
  #isBelowItems(at: number): boolean {
    let count = 0;
    for (let end = at; end > 0 && count < 2; end = this.lineStart(end - 1)) {
      const line = this.lineAt(this.lineStart(end - 1));
      if (anyItem.test(line)) count += 1;
      else if (!/^\s+\S/.test(line)) return false;
    }
    return count === 2;
  }

  hasRuleBelow(at: number): boolean {
    const below = this.lineAt(at + this.lineAt(at).length + 1).trimEnd();
    return /[|:]/.test(below) && columnRule.test(below);
  }

  isNextRow(at: number): boolean {
    return this.text.charAt(at) === "|" || !row.test(this.lineAbove(at));
  }

  /** Whether the text ends where the second line of a table, which makes it one, is still to come. */
  isBegunTable(at: number): boolean {
    const above = this.lineAbove(at);
    // Whoever draws a frame of "+" and "-" has no need of it.
    return (
      this.isUnended && !row.test(above) && !frame.test(above) && !!this.#match(begunTable, at)
    );
  }

  isUnderline(at: number): boolean {
    const isLine = this.#match(this.writing.isByPerson ? sumLine : shortLine, at) !== null;
    return !isLine || this.#isBelowItem(at) || this.lineAbove(at) === "";
  }

  /** In code that people paste, "#" begins a remark. */
  isHeading(at: number, indent: number, isBelowWords: boolean): boolean {
    if (!this.writing.isByPerson) return true;
    const marks = /^#+/.exec(this.lineAt(at))?.[0].length ?? 0;
    if (this.text.charAt(at + marks) === "\t") return false;
    if (isBelowWords) return indent === 0 && marks > 1;
    return indent === 0 || this.#match(indentedHeading, at) !== null;
  }

  /** A person's line that begins with blanks keeps them. */
  isIndented(at: number): boolean {
    const line = this.lineAt(at);
    const isOther = /^[ \t]*(?:\||`{3}|~{3}|$)/.test(line) || this.#match(indentedHeading, at);
    return !isOther && !this.isBegunTable(at) && !this.hasRuleBelow(at);
  }

  isFence(at: number): boolean {
    const [line, marks = "", about = ""] = /^(`{3,}|~{3,})(.*)/.exec(this.lineAt(at)) ?? [];
    if (line === undefined) return false;
    const from = at + line.length;
    const mayEndAmongWords = this.writing.isByPerson && this.lineStart(at) === at;
    const end =
      mayEndAmongWords && marks.startsWith("`") && !about.includes("`")
        ? this.#codeEnds.amongWords(this.text, marks, from)
        : undefined;
    if (end !== undefined) {
      this.#codeInLines.set(at, end);
      this.#goesOnTo = end;
      return false;
    }
    // What stands beside the marks is all that there is.
    return this.isUnended || about.trim() === "" || this.#match(/\S/g, from) !== null;
  }

  /** Up to here, marks in the code that begins at this place belong to code within it. */
  innerCodeEnd(at: number): number {
    return (
      (this.lineStart(at) === at &&
        this.#codeEnds.ofPage(this.text, at, this.writing.isOpen === true)) ||
      0
    );
  }

  /** The end of the tag or remark that begins here, if one does. */
  tagEnd(at: number): number | undefined {
    const { hasNoTags } = this.writing;
    const mayBeComment = !hasNoTags && at < this.#lastCommentEnd;
    const length =
      (mayBeComment && this.#match(comment, at)?.[0].length) ||
      this.#tags.lengthAt(at, hasNoTags === true, this.isUnended);
    return length && at + length;
  }

  /** What begins here and is none of the parser's marks. */
  stretchAt(at: number): Stretch | undefined {
    const mention = this.#mentions.get(at);
    if (mention) return { kind: "mention", end: mention.end, index: mention.index };
    switch (this.text.charAt(at)) {
      case "`":
        return this.#codeAt(at);
      case "*":
      case "_":
      case "~":
        return this.#runAt(at);
      case "\\":
        return this.#backslashAt(at);
      case "$":
        return this.#dollarsAt(at);
      case "<":
        return this.#openingAt(at);
      case "&":
        return this.#referenceAt(at);
      case "h":
        return this.#addressAt(at);
      case "]":
        return this.#linkEndAt(at);
      case "!":
      case "[":
        return this.#bracketAt(at);
      case "\t":
        return this.#isLastCell(at) ? { kind: "text", end: at + 1 } : undefined;
      default:
        return undefined;
    }
  }

  #wait(): Stretch {
    return { kind: "hidden", end: this.text.length };
  }

  /** The parser drops the blanks at a line's end, and with them the empty cells of a pasted row. */
  #isLastCell(at: number): boolean {
    if (!this.writing.isByPerson || !/^(?:\n|$)/.test(this.text.slice(at + 1, at + 2)))
      return false;
    const line = this.text.slice(this.lineStart(at), at).trimEnd();
    return /[\p{L}\p{N}]/u.test(line) && !line.endsWith("|");
  }

  #addressAt(at: number): Stretch | undefined {
    if (!this.text.startsWith("http", at)) return undefined;
    const found = this.#match(address, at)?.[0]
      // Brackets around it may end before the quotes do.
      .replace(/^([^()[\]]*)[)\]].*/, "$1")
      .replace(/(?<![*_~`'".,:;!?])[*_~`'".,:;!?]+$/, "");
    return found ? { kind: "address", end: at + found.length } : undefined;
  }

  #codeAt(at: number): Stretch | undefined {
    const { text } = this;
    const inLines = this.#codeInLines.get(at);
    if (inLines !== undefined) return { kind: "code", end: inLines };
    const marks = /^`+/.exec(text.slice(at, at + 100))?.[0] ?? "";
    const from = at + marks.length;
    // The last branch of a folder's tree.
    if (marks === "`" && text.startsWith("-- ", from)) return { kind: "text", end: from };
    if (!this.isUnended || blankLine.test(text.slice(from))) return undefined;
    const rest = text.slice(from);
    const isEnded = rest.match(/`+/g)?.includes(marks);
    if (isEnded) return undefined;
    return /^\s*`*$/.test(rest) ? this.#wait() : { kind: "code", end: text.length };
  }

  /** Whether it means slanted, loud or struck words is told once all of them are known. */
  #runAt(at: number): Stretch {
    const before = this.text.charAt(at - 1);
    const name = /[a-z\d]/i.test(before) ? null : this.#match(innerName, at);
    const isName =
      name && (this.writing.isByPerson || /[./]/.test(before) || this.#match(usedName, at));
    const found = (isName && name) || this.#match(starred, at) || this.#match(letterNumber, at);
    if (found) return { kind: "text", end: at + found[0].length };
    const mark = this.text.charAt(at);
    let end = at + 1;
    while (this.text.charAt(end) === mark) end += 1;
    return { kind: "run", end };
  }

  #backslashAt(at: number): Stretch | undefined {
    const { isByPerson, isOpen } = this.writing;
    const mark = this.text.slice(at, at + 2);
    if (mark === "\\" && isOpen) return this.#wait();
    // In a path each of them counts, and so does the left arm of a shrug.
    const isPath =
      mark !== "\\\n" &&
      (pathStart.test(this.#wordAround(at)) ||
        drivePath.test(this.text.slice(Math.max(0, at - 200), at)));
    const formula = /^\\[([b]$/.test(mark) ? this.#formulaAt(mark, at) : undefined;
    if (formula && !(isPath && formula.kind === "begun")) return formula;
    if (isPath || (mark === "\\_" && this.text.charAt(at - 1) === "¯"))
      return { kind: "text", end: at + mark.length };
    return isByPerson && !escapedMark.test(mark) ? { kind: "text", end: at + 1 } : undefined;
  }

  #wordAround(at: number): string {
    const before = /\S*$/.exec(this.text.slice(Math.max(0, at - 200), at))?.[0] ?? "";
    return before + this.text.slice(at, at + 60);
  }

  #dollarsAt(at: number): Stretch {
    const mark = /^\$+/.exec(this.text.slice(at, at + 100))?.[0] ?? "";
    const end = at + mark.length;
    const isBegun =
      this.writing.isOpen && end === this.text.length && !/\S/.test(this.text.charAt(at - 1));
    if (isBegun) return this.#wait();
    return (mark.length < 3 && this.#formulaAt(mark, at)) || { kind: "text", end };
  }

  #formulaAt(mark: string, at: number): Stretch | undefined {
    const found = formulaAt(this.text, at, mark);
    if (!found) return undefined;
    if (found.end !== undefined)
      return { kind: found.isDisplay ? "display" : "formula", end: found.end };
    return this.writing.isOpen ? { ...this.#wait(), kind: "begun" } : undefined;
  }

  #referenceAt(at: number): Stretch | undefined {
    const { isByPerson, isOpen } = this.writing;
    if (isByPerson) return { kind: "text", end: at + 1 };
    const isBegun = isOpen && !/\w/.test(this.text.charAt(at - 1)) && this.#match(begunName, at);
    return isBegun ? this.#wait() : undefined;
  }

  #openingAt(at: number): Stretch | undefined {
    if (this.#match(outsideAddress, at)) return undefined;
    const { hasNoTags } = this.writing;
    if (this.tagEnd(at) !== undefined) return undefined;
    if (this.isUnended && !hasNoTags && this.#match(begunComment, at)) return this.#wait();
    if (this.isUnended && this.#match(begunAddress, at)) return { kind: "hidden", end: at + 1 };
    if (this.isUnended && this.#tags.isBegunAt(at)) return this.#wait();
    return { kind: "text", end: at + 1 };
  }

  /** "steps[i](event)" links to nothing, and neither does what people put in brackets. */
  #linkEndAt(at: number): Stretch | undefined {
    const hiddenTo = this.#hidden.get(at);
    if (hiddenTo !== undefined) return { kind: "hidden", end: hiddenTo };
    const [found, leadsTo = ""] = this.#match(linkEnd, at) ?? [];
    if (found === undefined || /[/.:#?@]/.test(leadsTo)) return undefined;
    const before = this.text.slice(Math.max(0, at - 300), at);
    const isCall = /[\w)\]]$/.test(before.slice(0, before.lastIndexOf("[")));
    const isLink = leadsTo !== "" && !isCall && !this.writing.isByPerson;
    return isLink ? undefined : { kind: "text", end: at + 1 };
  }

  #bracketAt(at: number): Stretch | undefined {
    const isImage = this.text.charAt(at) === "!";
    const [found, name = ""] = this.#match(note, isImage ? at + 1 : at) ?? [];
    if (found)
      return this.writing.notes?.has(name) && !isImage
        ? { kind: "note", end: at + found.length }
        : undefined;
    const isFirst = /(?:^|\n)[ \t>]*$/.test(this.text.slice(Math.max(0, at - 20), at));
    if (isFirst && this.#match(label, at)) return { kind: "text", end: at + 1 };
    return this.#namedLinkAt(at) ?? this.#begunLinkAt(at, isImage);
  }

  /** Of a link, only the words show yet. */
  #onlyWords(at: number, words: string, end: number): Stretch {
    this.#hidden.set(at + 1 + words.length, end);
    return { kind: "hidden", end: at + 1 };
  }

  /** Where it leads is told at the end of the text, and until then it is its words. */
  #namedLinkAt(at: number): Stretch | undefined {
    const { links, isArriving } = this.writing;
    const [found, words = "", name = ""] = (isArriving && this.#match(namedLink, at)) || [];
    if (!found || links?.has(sameName(name)) || /[\w)\]]/.test(this.text.charAt(at - 1)))
      return undefined;
    return this.#onlyWords(at, words, at + found.length);
  }

  #begunLinkAt(at: number, isImage: boolean): Stretch | undefined {
    const [found, words = ""] = (this.isUnended && this.#match(begunLink, at)) || [];
    if (found === undefined) return undefined;
    if (isImage || words === "" || words.startsWith("^")) return this.#wait();
    // "Array[n" and "[1, 2" will hardly become links.
    const isOfNumbers = /^[\d\s[]/.test(words) && !found.includes("](");
    if (/[\w)\]]/.test(this.text.charAt(at - 1)) || isOfNumbers) return undefined;
    return this.#onlyWords(at, words, this.text.length);
  }
}
