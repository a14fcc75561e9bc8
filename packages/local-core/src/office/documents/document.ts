// A text document from Markdown: headings, lists, tables, links, quotations and code, on
// the paper that is usual where its language is spoken.

import {
  Document,
  Footer,
  type IParagraphOptions,
  type ISectionOptions,
  Packer,
  PageNumber,
  Paragraph,
  TextRun,
} from "docx";
import type { RootContent } from "mdast";
import { toString as textOf } from "mdast-util-to-string";
import { plainTitle, readMarkdown } from "../markdown.ts";
import { withPictureNames } from "../picture-names.ts";
import { runsRightToLeft, textLanguage, type Writing } from "../text-language.ts";
import { writable } from "../writable.ts";
import type { WrittenFile } from "../written-file.ts";
import { DocumentBody } from "./document-body.ts";
import { documentStyles, MARGIN, pageSizes } from "./document-look.ts";
import { readPictures } from "./document-pictures.ts";

/**
 * Builds a whole text document and returns its bytes along with notices of what was left out. The
 * Markdown is cleaned and parsed, its language decides paper, fonts and direction, and
 * DocumentBody turns the blocks into parts that become one section each. Numbering, notes and
 * notices are gathered in that body as well, so they are read only after the blocks have been
 * added. The headline is made here, not in the body.
 */
export interface TextDocument extends Writing {
  readonly subtitle: string;
  readonly markdown: string;
  /** A letter begins with its text: no headline stands above the address. */
  readonly isLetter?: boolean;
  /** Pictures by the addresses that the text gives them. */
  readonly pictures?: Readonly<Record<string, Uint8Array>>;
}

export async function textDocument(wanted: TextDocument): Promise<WrittenFile> {
  const title = plainTitle(writable(wanted.title));
  const text = readMarkdown(withPictureNames(writable(wanted.markdown)));
  // The title counts towards the language too, which helps where the text is short.
  const language = textLanguage(
    wanted.language,
    `${title} ${wanted.markdown}`,
    wanted.personLanguages,
  );
  const { width, height } = pageSizes[language.paper];
  const pictures = await readPictures(wanted.pictures ?? {});
  // The last two are the text's room across an upright page and across one on its side: 9026 and
  // 13958 twips on A4.
  const body = new DocumentBody(text, pictures, language, width - 2 * MARGIN, height - 2 * MARGIN);
  body.add(wanted.isLetter ? text.children : withoutTitle(text.children, title));
  // Each line's direction is judged by its own text, so title and subtitle may differ.
  const line = (text: string, style: string, more: IParagraphOptions = {}) =>
    new Paragraph({
      text,
      style,
      ...(runsRightToLeft(text, language) && { bidirectional: true }),
      ...more,
    });
  // Without a subtitle the title needs more space below itself: 240 twips here override the 40 of
  // its style.
  const headline = wanted.subtitle.trim()
    ? [line(title, "Title"), line(writable(wanted.subtitle), "Subtitle")]
    : [line(title, "Title", { spacing: { after: 240 } })];
  const first = wanted.isLetter ? [] : headline;
  // The headline joins the first part rather than getting a section of its own, which would start
  // a new page. It therefore needs at least one part.
  const parts = body.parts.map(({ isWide, children }, index) => ({
    isWide,
    children: index === 0 ? [...first, ...children] : children,
  }));
  const footers = { default: new Footer({ children: [pageNumber()] }) };
  // Width and height are given upright for every section, as docx swaps them itself for landscape.
  const document = new Document({
    title,
    creator: writable(wanted.author),
    lastModifiedBy: writable(wanted.author),
    description: "",
    styles: documentStyles(language),
    numbering: { config: [...body.numbering.values()] },
    footnotes: Object.fromEntries([...body.notes].map(([id, children]) => [id, { children }])),
    sections: parts.map(
      ({ isWide, children }): ISectionOptions => ({
        footers,
        children,
        properties: {
          page: {
            size: { width, height, orientation: isWide ? "landscape" : "portrait" },
            margin: { top: MARGIN, bottom: MARGIN, left: MARGIN, right: MARGIN },
          },
        },
      }),
    ),
  });
  const leftOut = [...body.leftOut];
  // Looks for a few common commands or a double dollar sign; a single one, as in a price of $5,
  // doesn't count.
  if (/\\(?:frac|sqrt|sum|int|begin|text)\b|\$\$/.test(wanted.markdown))
    leftOut.push(
      "Formulas of LaTeX stand as they were written: better use signs such as x² and √.",
    );
  return { bytes: await Packer.toBuffer(document), leftOut };
}

const pageNumber = () =>
  new Paragraph({
    style: "PageNumber",
    alignment: "center",
    children: [new TextRun({ children: [PageNumber.CURRENT] })],
  });

/** Many write it once more above the text. */
function withoutTitle(blocks: readonly RootContent[], title: string): readonly RootContent[] {
  const [first] = blocks;
  // Only the very first block is compared, whatever its heading level, and the words must match
  // apart from outer spaces. An empty document passes through unchanged.
  const isTitle = first?.type === "heading" && textOf(first).trim() === title.trim();
  return isTitle ? blocks.slice(1) : blocks;
}
