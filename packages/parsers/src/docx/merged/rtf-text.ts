// The words of the Rich Text Format, paragraph by paragraph. What a word behind a backslash sets
// holds to the end of its group. How the text looked there is left out: hardly any document takes
// in such a piece, and the tables and pictures of that format need a whole reader of their own.

import { charsetLabel } from "@orvane/core/text/charset-labels";
import { letterDecoder } from "@orvane/core/text/letter-decoder";
import { codePageLabel } from "../../source/code-pages.ts";
import type { TextWriter } from "./text-writer.ts";

/** Groups whose content is no text of the page. */
const silent: ReadonlySet<string> = new Set(
  (
    "fonttbl colortbl stylesheet info header headerl headerr headerf footer footerl footerr " +
    "footerf xe tc fldinst objdata listtable listoverridetable themedata filetbl revtbl shprslt " +
    "sn sv pict *"
  ).split(" "),
);
const endings: ReadonlySet<string> = new Set(["par", "sect", "page", "row", "\r", "\n"]);
const letters: ReadonlyMap<string, string> = new Map([
  ["tab", "\t"],
  ["cell", "\t"],
  ["nestcell", "\t"],
  ["line", "\n"],
  ["emdash", "\u2014"],
  ["endash", "\u2013"],
  ["lquote", "\u2018"],
  ["rquote", "\u2019"],
  ["ldblquote", "\u201c"],
  ["rdblquote", "\u201d"],
  ["bullet", "\u2022"],
  ["~", "\u00a0"],
  ["_", "\u2011"],
  ["\\", "\\"],
  ["{", "{"],
  ["}", "}"],
]);
/** Nearly all signs of symbol fonts are the bullets of lists. */
const BULLET = "\u2022";
const SYMBOLS = 2;
const symbols = /[\uf020-\uf0ff]/g;

interface Group {
  readonly isSilent: boolean;
  readonly isHidden: boolean;
  /** How many letters follow a sign for those who don't know it. */
  readonly copies: number;
  readonly font: number;
  /** Stands behind its text. */
  readonly ending: string;
}

/** A star hides a group from those who don't know the word behind it. */
const token =
  /\\\*(?=\s*\\(?:shpinst|footnote)\b)|\\([a-z]{1,32})(-?\d{1,10})? ?|((?:\\'[\da-f]{2})+)|\\([^a-z])|([{}])|([^\\{}\r\n]+)/gi;

/** `text` has a letter for each byte. */
export function writeRtf(text: string, writer: TextWriter): void {
  const charsets = new Map<number, number>();
  const outer: Group[] = [];
  let group: Group = { isSilent: false, isHidden: false, copies: 1, font: 0, ending: "" };
  let usualPage = 1252;
  let toSkip = 0;
  let line = "";
  const add = (written: string) => {
    if (!group.isSilent && !group.isHidden) line += written;
  };
  const skip = (length: number) => {
    const skipped = Math.min(toSkip, length);
    toSkip -= skipped;
    return skipped;
  };
  const decode = (bytes: readonly string[]) => {
    const charset = charsets.get(group.font) ?? 0;
    if (charset === SYMBOLS) return BULLET.repeat(bytes.length);
    const decoder = letterDecoder(charsetLabel(charset) ?? codePageLabel(usualPage));
    return decoder(Uint8Array.from(bytes, (byte) => Number.parseInt(byte, 16)));
  };
  const endLine = () => {
    if (group.isSilent) return;
    writer.write(line.replace(/\t$/, "").replace(symbols, BULLET), {});
    writer.endParagraph({});
    line = "";
  };
  token.lastIndex = 0;
  for (let found = token.exec(text); found; found = token.exec(text)) {
    const [, word, value, codes, sign, brace, plain] = found;
    const number = value === undefined ? undefined : Number(value);
    const name = word ?? sign ?? "";
    if (plain !== undefined) add(plain.slice(skip(plain.length)));
    else if (codes !== undefined) {
      const bytes = codes.split("\\'").slice(1);
      add(decode(bytes.slice(skip(bytes.length))));
    } else if (brace === "{") {
      outer.push(group);
      group = { ...group, ending: "" };
    } else if (brace === "}") {
      add(group.ending);
      group = outer.pop() ?? group;
      toSkip = 0;
    } else if (name === "u") {
      add(String.fromCharCode((number ?? 0) & 0xffff));
      toSkip = group.copies;
    } else if (name === "bin") token.lastIndex += Math.max(0, number ?? 0);
    else if (name === "uc") group = { ...group, copies: number ?? 1 };
    else if (name === "ansicpg") usualPage = number ?? usualPage;
    else if (name === "f") group = { ...group, font: number ?? 0 };
    else if (name === "fcharset") charsets.set(group.font, number ?? 0);
    else if (name === "v" || name === "deleted") group = { ...group, isHidden: number !== 0 };
    else if (name === "plain") group = { ...group, isHidden: false };
    else if (silent.has(name)) {
      // Whoever misses a picture is told that there was one.
      if (name === "pict" && !group.isSilent) writer.isCutShort = true;
      group = { ...group, isSilent: true };
    } else if (name === "footnote") {
      add(" [");
      group = { ...group, ending: "]" };
    } else if (endings.has(name)) endLine();
    else add(letters.get(name) ?? "");
  }
  // The rest is missing, or a group that hides its text has swallowed it.
  if (outer.length > 0) writer.isCutShort = true;
  group = { ...group, isSilent: false };
  if (line !== "") endLine();
}
