// A message as it reads: without the marks of tables, lists, headings, links and stressed
// words. None of them is looked for farther than a line: texts may be all marks.

import { withoutCardMark } from "@orvane/protocol/card-answer";
import { withCode } from "@orvane/protocol/fenced-code";
import { keepSigns, markingBackslash, putBackSigns } from "@orvane/protocol/own-marks";
import {
  bareAddress,
  quoteMarks,
  withoutReferences,
  withoutStress,
} from "@orvane/protocol/preview-text";
import { decodeString } from "micromark-util-decode-string";

/** Letters of a message; what stands behind them is left as it was written. */
const MOST_CLEANED = 200_000;

export interface ReadableText {
  readonly text: string;
  /** Where its links lead, which nobody sees but some look for. */
  readonly addresses: readonly string[];
}

export function readableText(markdown: string): ReadableText {
  const addresses: string[] = [];
  const text = withCode(withoutCardMark(markdown.slice(0, MOST_CLEANED)), keepSigns)
    .split("\n")
    .map((line) => readableLine(line, addresses))
    .join("\n");
  return { text: putBackSigns(text) + markdown.slice(MOST_CLEANED), addresses };
}

const MARKED = /[\\&*_~`|#>[<+-]/;

function readableLine(line: string, addresses: string[]): string {
  if (!MARKED.test(line)) return line;
  if (/^[ \t>]+$/.test(line) || (line.includes("|") && /^[\s:|-]+$/.test(line))) return "";
  const isRow = /^[\s>]*\|/.test(line);
  const prose = line
    .replace(quoteMarks, "")
    .replace(/^[ \t]*(?:#{1,6}|[-*+])[ \t]+(?:\[[ xX]\][ \t]+)?/, "")
    // Code reads as it was written, also in the words of a link.
    .replace(/`{1,3}([^`]+)`{1,3}/g, (_, code: string) =>
      keepSigns(isRow ? code.replaceAll("\\|", "|") : code),
    );
  return readableProse(isRow ? prose.replace(/(?<!\\)\|/g, " ") : prose, addresses);
}

/** "\\server\file" begins with two of them. */
const escapedSign = new RegExp(`${markingBackslash}([!-/:-@[\\]-\`{-~])`, "g");
const characterNames = /&(?:#\d{1,7}|#x[\da-f]{1,6}|[a-z][a-z\d]{1,31});/gi;
const link =
  /!?\[((?:[^[\]]|\[[^[\]]{0,60}\]){0,200})\]\((?=[^()\s]{0,500}[/.:#?@])([^()\s]{0,500}(?:\([^()\s]{0,200}\)[^()\s]{0,200}){0,3})(?:[ \t]+"[^"]{0,200}")?\)/g;

function readableProse(prose: string, addresses: string[]): string {
  const text = withoutReferences(prose)
    .replace(escapedSign, (_, sign: string) => keepSigns(sign))
    .replace(link, (_, words: string, address: string) => {
      addresses.push(address);
      return words;
    })
    .replace(bareAddress, "$1")
    .replace(/<br\s?\/?>/gi, " ");
  return withoutStress(text).replace(characterNames, decodeString);
}
