// The words of a paragraph: bold and slanted ones, links, code, and where lines end.

import {
  ExternalHyperlink,
  FootnoteReferenceRun,
  type IRunOptions,
  type ParagraphChild,
  TextRun,
} from "docx";
import type { PhrasingContent } from "mdast";
import { lookInside } from "../html-tags.ts";
import { linkTarget } from "../link-target.ts";
import { textWidth } from "../text-width.ts";
import { codeFont, colors } from "./document-look.ts";
import { type DocumentPicture, pictureRun } from "./document-pictures.ts";

/**
 * Turns the inline nodes of a Markdown paragraph into docx runs. textRuns walks the nodes and
 * calls itself for nested ones, adding to the look on the way down, while text and code end in
 * lines, which settles line breaks and then has directions cut each line by writing direction.
 * Surroundings goes along unchanged except for inline code, and its leaveOut collects what the
 * document can't show. Nodes must be visited in order, since an HTML tag changes the look of the
 * siblings after it.
 */
type Look = Omit<IRunOptions, "children" | "text" | "break">;

/** Lines that are longer were wrapped by whoever wrote them; shorter ones end on purpose. */
const WRAPPED_AT = 60;

export interface Surroundings {
  readonly isRightToLeft: boolean;
  /** Pictures by their addresses. */
  readonly pictures: ReadonlyMap<string, DocumentPicture>;
  /** Gives the number of a note. */
  noteNumber(name: string): number | undefined;
  leaveOut(what: string): void;
}

export function textRuns(
  nodes: readonly PhrasingContent[],
  around: Surroundings,
  look: Look = {},
): ParagraphChild[] {
  // The look in force at this point among the siblings. It is local to one call, so a tag opened
  // inside bold text doesn't reach beyond that bold text.
  let current = look;
  return nodes.flatMap((node): ParagraphChild[] => {
    // Reads current when called, so a strong node after an opening u tag comes out both bold and
    // underlined.
    const inner = (more: Look) =>
      "children" in node ? textRuns(node.children, around, { ...current, ...more }) : [];
    switch (node.type) {
      case "text":
        return lines(node.value, current, around);
      case "strong":
        return inner({ bold: true });
      case "emphasis":
        return inner({ italics: true });
      case "delete":
        return inner({ strike: true });
      case "inlineCode":
        // Code keeps the bold or slant around it but takes its own font and shade. It counts as
        // left to right, so directions leaves each line in one piece.
        return lines(node.value, { ...current, ...code }, { ...around, isRightToLeft: false });
      case "break":
        return [new TextRun({ break: 1 })];
      case "link":
        return linked(node.url, inner, around);
      case "image": {
        const picture = around.pictures.get(node.url);
        if (picture) return [pictureRun(picture, node.alt ?? "")];
        around.leaveOut(
          `The picture ${node.url} is left out: only PNG, JPEG and GIF files that were attached here can stand in a document.`,
        );
        // The description stands in for a missing picture, in brackets and slanted; without one
        // nothing is written.
        return node.alt ? lines(`[${node.alt}]`, { ...current, italics: true }, around) : [];
      }
      case "footnoteReference": {
        const number = around.noteNumber(node.identifier);
        // A reference without a number is dropped, as docx needs the id of an existing note.
        return number === undefined ? [] : [new FootnoteReferenceRun(number)];
      }
      case "html":
        if (/^<br\s*\/?>$/i.test(node.value)) return [new TextRun({ break: 1 })];
        if (/^<img\b/i.test(node.value))
          around.leaveOut("Pictures are left out that aren't named as in ![Logo](logo.png).");
        // A tag writes nothing itself and only sets the look for what follows; look goes along as
        // the state the siblings began with.
        current = lookInside(tags, node.value, current, look);
        return [];
      default:
        return [];
    }
  });
}

const code: Look = {
  font: codeFont,
  noProof: true,
  shading: { type: "clear", color: "auto", fill: colors.code },
};

const tags: Readonly<Record<string, Look>> = {
  b: { bold: true },
  strong: { bold: true },
  i: { italics: true },
  em: { italics: true },
  u: { underline: {} },
  s: { strike: true },
  sub: { subScript: true },
  sup: { superScript: true },
  mark: { highlight: "yellow" },
};

function linked(
  address: string,
  inner: (look: Look) => ParagraphChild[],
  around: Surroundings,
): ParagraphChild[] {
  const link = linkTarget(address);
  if (link !== undefined)
    return [new ExternalHyperlink({ link, children: inner({ style: "Hyperlink" }) })];
  // Addresses within the document also become plain words, but without a notice.
  if (!address.startsWith("#"))
    around.leaveOut("Links that lead to no page of the web are written as words.");
  return inner({});
}

function lines(text: string, look: Look, around: Surroundings): TextRun[] {
  let before = "";
  return text.split("\n").flatMap((line, index) => {
    // Judged by the line before: after one measuring 72 the next is joined with a space, after one
    // of 30 a real break is written. The first line has nothing before it.
    const isWrapped = index > 0 && textWidth(before) > WRAPPED_AT;
    before = line;
    const words = isWrapped ? ` ${line}` : line;
    const runs = directions(words, around.isRightToLeft).map(
      ([part, rightToLeft]) =>
        new TextRun({ ...look, text: part, ...(rightToLeft && { rightToLeft }) }),
    );
    return index > 0 && !isWrapped ? [new TextRun({ break: 1 }), ...runs] : runs;
  });
}

const inName = String.raw`[\p{Script=Latin}\p{M}\d .,:&'’/@_+-]`;
const inBrackets = String.raw`\(${inName}*\)`;
const name = String.raw`\p{Script=Latin}(?:(?:${inName}|${inBrackets})*(?:[\p{Script=Latin}\d]|${inBrackets}))?`;
/** A sign before it belongs to it only behind a space: Hebrew joins its words to numbers. */
const amount = String.raw`(?:(?<![^\s(])[-+€$£])?\d(?:[\d.,:/-]*\d)?[%€$£]?`;
/**
 * The outer group must stay the only capturing one, because directions relies on split putting
 * matches at odd places.
 */
const foreign = new RegExp(`(${name}|${amount})`, "u");

/** Names and words of other letters stay as they are within a text that runs to the left. */
function directions(text: string, isRightToLeft: boolean): readonly (readonly [string, boolean])[] {
  // Splitting Hebrew words followed by "Word 5" gives the Hebrew at 0, "Word 5" at 1 and an empty
  // string at 2. Even places run to the left; empty parts go only after their place has been
  // counted.
  if (!isRightToLeft) return text === "" ? [] : [[text, false]];
  return text
    .split(foreign)
    .flatMap((part, index) => (part === "" ? [] : [[part, index % 2 === 0] as const]));
}
