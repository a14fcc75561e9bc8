// A message in one line, as lists and notices show it: without the marks of its markdown,
// and with all that only looks like them. "2*3" and "20~25" would say something else.

import { withoutCardMark } from "./card-answer.ts";
import { cutText } from "./cut-text.ts";
import { withCode } from "./fenced-code.ts";
import { keepSigns, markingBackslash, ownMark, putBackSigns, starredName } from "./own-marks.ts";

/** More than any line shows. */
const LONGEST_PREVIEW = 1000;

/** ">5" is a number. */
export const quoteMarks = /^(?:[ \t]*>)+(?:[ \t]+|(?=\p{L}|\n))/gmu;
/** Right below words people begin a remark with a single "#". */
const headingMark = /^[ \t]*(?:(?<![^\n]\n[ \t]*)#|#{2,6})[ \t]+/gm;
/** A number alone may be that of a day. */
const firstMark = /^\s*(?:[-+]\s+|\d+\.\s+(?=.*\n\s*\d+\.\s))/;
/** Several stars and numbers tell when a program runs. */
const starOfItem = /^[ \t]*\*[ \t]+(?![\d*/,-]+ [\d*/,-]+ )/gm;
/** Signs in code, and those behind a backslash, stand for themselves. */
const codeOrEscape = new RegExp(
  `(?<!\`)(\`+)(?!\`)((?:(?!\\n\\s*\\n)[^])*?[^\`])\\1(?!\`)|${markingBackslash}(${ownMark})`,
  "g",
);
/** "\(see there\)", "list\[0\]" and "\[ \]" have escaped brackets. */
const formula =
  /\\\((?=\s*\S\s*\\\)|(?:(?!\\\))[^\n]){0,300}?(?:[=^_+<>]|\\[a-z]))([^\n]{1,300}?)\\\)|\\\[(?=\s(?:(?!\\\])[\s\S]){0,300}?(?:[=^_+<>]|\\[a-z]))([\s\S]{1,900}?)\\\]/g;
/** "1\." begins no list, and " \- " is a dash. */
const escapedSign = /(?<=(?:^|\s)\d{0,9})\\(?=[-+.)]\s)/gm;
/** "steps[0](event)" leads nowhere. */
const link = /!?\[((?:[^[\]]|\[[^[\]]*\])*)\]\((?=<|[^()\s]*[/.:#?@])((?:[^()]|\([^()]*\))*)\)/g;
/** A text that is cut for a list may end within a long address. */
const cutLink = /!?\[([^[\]\n]+)\]\(https?:[^\s()]*$/;
/** "[the guide][1]", but not "[main][INFO]" in a line of a log */
const namedLink = /(?<![\w)\]])!?\[(?=[^[\]\n]*\p{L})([^[\]\n]{1,200})\]\[\d{1,3}\]/gu;
/** "[^a-z]" are letters that a pattern leaves out. */
const noteMark = /(?<=[^\s([])\[\^\d{1,3}\](?!:)/g;
/** Where a named link leads, or the name of a note before its words. */
const definition =
  /(?<=\n)\[(?:\^\d{1,3}\]:[ \t]*|(\d{1,3})\]:[ \t]*<?https?:\/\/\S+(?:[ \t]+"[^"\n]*")?[ \t]*$)/gm;

/** Marks that refer to the end of a text say nothing apart from it. */
export const withoutReferences = (text: string): string =>
  text.includes("][") || text.includes("[^")
    ? text.replace(namedLink, "$1").replace(noteMark, "")
    : text;

export const bareAddress = /<((?:https?:\/\/|mailto:)[^\s<>]*|[^\s<>@]+@[^\s<>@]+)>/gi;
/** Between two parts of a text; alone it is all that somebody said. */
const rule = /(^|\n[ \t]*\n)[ \t]*([-*_])(?:[ \t]*\2){2,}[ \t]*\n(?=\s*\S)/g;
/** "2**3" is a sum, and "f**k" is what it is. */
const strong =
  /(?<![a-z\d)\]]\*{0,3}(?=\*\*[a-z\d_([]))(\*\*|~~)(?=[^\s*~])((?:(?!\1|\n\s*\n)[\s\S])*[^\s*~])\1/gi;
/** "count(*)", "*.txt" and "/*" say nothing louder. */
const slanted = /(?<![\w*)\]./])\*((?:\.\.|[^\s*.,;:=/?!)\]}])(?:[^*]*[^\s*/(])?)\*(?![\w*])/g;
/** "~5" is about as many, and "~/notes" a folder. */
const struck = /(?<![\w~])~(?=[^\s~/])([^~\n]*[^\s~])~(?![\w~/])/g;
/** Inside a word "_" belongs to a name, as of a file; "__init__" and "__FILE__" are whole names. */
const underlined =
  /(?<=^|[\s("'“[{*])(__?)(?!(?:[a-z\d_]+|[A-Z\d_]+)__)([^\s_](?:.{0,300}?[^\s_])?)\1(?![\p{L}\p{N}_/])/gu;

const starredNames = new RegExp(starredName, "gu");

/**
 * Stressed words without the signs for it. What only looks like such signs stays, once the kept
 * ones are put back.
 */
export const withoutStress = (line: string) =>
  line
    .replace(starredNames, keepSigns)
    .replace(strong, "$2")
    .replace(struck, "$1")
    .replace(slanted, "$1")
    .replace(underlined, "$2")
    // Those around others of these.
    .replace(strong, "$2");

const tableRule = /^[ \t]*\|?(?:[ \t]*:?-+:?[ \t]*\|)+[ \t]*(?::?-+:?)?[ \t]*$/gm;
const tableRow = /^[ \t]*\|(.*?)\|?[ \t]*$/gm;

/** The words of a table, whose lines would look like letters in a line of text. */
const plainTables = (markdown: string) =>
  markdown.replace(tableRule, "").replace(tableRow, (_row, cells: string) =>
    cells
      .split(/(?<!\\)\|/)
      .map((cell) => cell.trim().replaceAll("\\|", "|"))
      .filter(Boolean)
      .join(" · "),
  );

/** The same name as above the picture, once it is opened. */
const pictureName = (address: string) => /([^/?#\s]*)(?:[?#\s].*)?$/s.exec(address)?.[1] || "image";

/** The message itself shows what follows them unturned. */
const turningSigns = /[\u202d\u202e]/g;

export function stripPreviewMarkup(preview: string): string {
  const prose = withCode(withoutCardMark(cutText(preview, LONGEST_PREVIEW)), keepSigns)
    .replace(quoteMarks, "")
    .replace(headingMark, "");
  const told = prose.replace(definition, (found, name?: string) =>
    name && !prose.includes(`][${name}]`) ? found : "",
  );
  const words = plainTables(told)
    .replace(rule, "$1")
    .replace(starOfItem, "- ")
    .replace(firstMark, "")
    .replace(formula, (_found, inLine?: string, apart?: string) =>
      keepSigns((inLine ?? apart ?? "").trim()),
    )
    .replace(codeOrEscape, (_found, _marks, inner?: string, mark?: string) =>
      keepSigns(inner ?? mark ?? ""),
    )
    .replace(escapedSign, "")
    .replace(link, (written, words: string, address: string) =>
      words === "" && written.startsWith("!") ? pictureName(address) : words || address,
    )
    .replace(cutLink, "$1")
    .replace(bareAddress, "$1");
  return putBackSigns(withoutStress(withoutReferences(words)))
    .replace(turningSigns, "")
    .replace(/\s+/g, " ")
    .trim();
}
