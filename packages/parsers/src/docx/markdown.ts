// A document as Markdown, one block after the other: headings, lists, tables, charts and
// notes. What was changed, struck out or remarked says so.

import { isContinued } from "@orvane/core/equations/split-equation";
import { isDeletion } from "@orvane/core/models/deleted-revision";
import type { MathNode } from "@orvane/core/models/equation";
import { isMergedInto, placedCells } from "@orvane/core/models/placed-cells";
import {
  type Block,
  type Comment,
  DRAWING_IN_COMMENT,
  type StorySet,
} from "@orvane/core/models/word-document";
import type { ImageRun } from "@orvane/core/models/word-drawings";
import type { FinalSection } from "@orvane/core/models/word-section";
import type { Table } from "@orvane/core/models/word-tables";
import type { Paragraph, Run, TextRun } from "@orvane/core/models/word-text";
import { chartText } from "../markdown/chart-text.ts";
import { equationText } from "../markdown/equation-text.ts";
import {
  escapeMarkdown,
  markdownLink,
  markdownTable,
  pictureText,
  raisedText,
} from "../markdown/markdown-text.ts";
import { readableSigns } from "../markdown/readable-signs.ts";
import type { OfficeParts } from "../package/office-package.ts";
import { DocumentReader } from "./document.ts";
import { DocumentFile } from "./document-file.ts";
import { readLongBody } from "./long-body.ts";

type NoteReference = NonNullable<TextRun["noteRef"]>;

/** Points. */
const LARGE_PICTURE = 72;

/** No further than it is asked for: long texts are left before their end. */
export function* writeMarkdown(file: OfficeParts): Generator<string> {
  const reader = new DocumentReader(new DocumentFile(file, readLongBody));
  const writer = new BlockWriter(
    reader.readComments(),
    (id) => reader.styleName(id),
    file.showsRevisions,
  );
  const { titlePage, evenAndOddHeaders } = reader.readLastSection();
  yield* writer.edges({ titlePage, evenAndOddHeaders, ...reader.readLastEdges() });
  for (const block of reader.readBody()) {
    // These belong to the section that ends here. Later ones may have others.
    if (block.type === "sectionBreak") yield* writer.edges({ ...block, evenAndOddHeaders });
    else yield* writer.blocks(block);
  }
  for (const kind of ["footnote", "endnote"] as const) {
    for (const { id, content } of reader.readNotes(kind).notes ?? []) {
      const name = writer.noteNames[kind].get(id);
      const text = content.flatMap((block) => writer.blocks(block)).join(" ");
      if (name !== undefined) yield `[^${name}]: ${text.trim()}`;
    }
  }
}

interface Edges extends Pick<FinalSection, "titlePage" | "evenAndOddHeaders"> {
  readonly headers?: StorySet;
  readonly footers?: StorySet;
}

class BlockWriter {
  readonly #styleName: (id: string) => string | undefined;
  readonly #comments: ReadonlyMap<string, string>;
  readonly #countsDeleted: boolean;
  /** By their ids, which often count from 0 or 2. */
  readonly noteNames = { footnote: new Map<string, string>(), endnote: new Map<string, string>() };
  readonly #noteCounts = { footnote: 0, endnote: 0 };
  readonly #told = new Set<string>();
  /** A large letter, or word, that stands in a paragraph before its text. */
  #initial = "";

  /** Styles go by their English names, whatever language the document was written in. */
  constructor(
    comments: readonly Comment[] = [],
    styleName: (id: string) => string | undefined,
    countsDeleted = false,
  ) {
    this.#styleName = styleName;
    this.#countsDeleted = countsDeleted;
    this.#comments = new Map(
      comments.map(({ id, author, paragraphs = [], text = "", resolved }) => {
        const told = escapeMarkdown((paragraphs.join(" ") || text).trim());
        const words = told.replaceAll(DRAWING_IN_COMMENT, pictureText());
        return [id, `[${resolved ? "settled comment" : "comment"}${by(author)}: ${words}]`];
      }),
    );
  }

  /**
   * Headers and footers, each once. Files keep those of first and even pages after their author
   * has given these the same as all others.
   */
  *edges({ headers, footers, titlePage, evenAndOddHeaders }: Edges): Generator<string> {
    for (const [name, set] of [["Header", headers] as const, ["Footer", footers] as const]) {
      const shown = [titlePage && set?.first, set?.default, evenAndOddHeaders && set?.even];
      for (const story of shown) {
        const body = story ? story.body : [];
        const text = onOneLine(body.flatMap((block) => this.blocks(block)));
        // A page number alone says nothing.
        const isKnown = this.#told.has(name + text) || !/\p{L}/u.test(text);
        this.#told.add(name + text);
        if (!isKnown) yield `[${name}: ${text}]`;
      }
    }
  }

  blocks(block: Block): string[] {
    if (block.type === "table") return [this.#table(block)];
    if (block.type !== "paragraph") return [];
    const written = this.#initial + this.#paragraph(block, "  \n");
    this.#initial = "";
    const objects = block.runs.flatMap((run) => this.#object(run));
    const isInitial = block.framePr?.framed === "dropCap";
    if (isInitial) this.#initial = written;
    const text = isInitial ? "" : written.trim();
    return [...(text === "" ? [] : [this.#framed(block, text)]), ...objects];
  }

  /** Text boxes and charts follow the paragraph that they stand beside. */
  #object(run: Run): string[] {
    if (run.type === "chart") return [chartText(run.chart)];
    if (run.type !== "shape" || run.earlierRooms?.length) return [];
    // The letters of a title, or of "DRAFT" behind each page, are drawn as a shape.
    if (run.textPath?.string) return [escapeMarkdown(run.textPath.string)];
    return (run.textBoxContent ?? []).flatMap((block) => this.blocks(block));
  }

  #framed(paragraph: Paragraph, text: string): string {
    const { styleId, outlineLevel, numbering, indentLeft = 0 } = paragraph;
    const style = (styleId && this.#styleName(styleId)) || styleId || "";
    const number = this.#numberOf(paragraph);
    if (/^title$/i.test(style)) return `# ${text}`;
    if (outlineLevel !== undefined) {
      return `${"#".repeat(Math.min(6, outlineLevel + 1))} ${number ? `${number} ` : ""}${text}`;
    }
    if (!numbering) return text;
    const indent = "  ".repeat(Math.max(0, Math.min(8, Math.round(indentLeft / 36) - 1)));
    return `${indent}${number || "-"} ${text}`;
  }

  /** The number that pages show; nothing for bullets. */
  #numberOf({ numbering, markRevision }: Paragraph): string {
    const { text = "", textWithoutDeleted = text, fontFamily } = numbering ?? {};
    if (isDeletion(markRevision) && !this.#countsDeleted) return "";
    const sign = readableSigns(this.#countsDeleted ? text : textWithoutDeleted, fontFamily);
    // The second bullet of most lists is an "o" as typewriters have it.
    const isBullet = sign === "o" && fontFamily === "Courier New";
    return /[\p{L}\p{N}]/u.test(sign) && !isBullet ? sign : "";
  }

  #paragraph({ runs, commentMarks = [] }: Paragraph, lineBreak: string): string {
    const comments = new Map<number, string>();
    for (const { id, kind, runIndex } of commentMarks) {
      const at = Math.min(runIndex, runs.length);
      if (kind === "reference")
        comments.set(at, `${comments.get(at) ?? " "}${this.#comments.get(id) ?? ""} `);
    }
    let text = "";
    let change = "";
    for (const [index, run] of runs.entries()) {
      const next = changeOf(run);
      // Neighbours that were changed together are told of once.
      if (next !== change) text += `${change && "]"}${next && `[${next}: `}`;
      change = next;
      const whole = run.type === "math" ? { ...run, nodes: wholeEquation(runs, index) } : run;
      text += (comments.get(index) ?? "") + this.#run(whole, lineBreak);
    }
    return `${text}${change && "]"}${comments.get(runs.length) ?? ""}`;
  }

  #run(run: Run, lineBreak: string): string {
    if (run.type === "break") return lineBreak;
    if (run.type === "ptab") return "\t";
    if (run.type === "math") return run.nodes.length > 0 ? equationText(run.nodes) : "";
    if (run.type === "image") return this.#picture(run);
    if (run.type !== "text" && run.type !== "field") return "";
    const stored = run.type === "field" ? run.fallbackText : run.text;
    const text = readableSigns(stored, run.fontFamily);
    if (run.type === "text" && run.noteRef) return this.#noteMark(run.noteRef, run.revision);
    const written = raisedText(
      run.hyperlink ? markdownLink(text, run.hyperlink) : escapeMarkdown(text),
      run.vertAlign ? sides[run.vertAlign] : undefined,
    );
    const isStruck = (run.strikethrough || run.doubleStrikethrough) && text.trim() !== "";
    return (isStruck ? `~~${written}~~` : written) + remarkOnDate(run);
  }

  /** Notes go by the number that pages show. Some have a sign in its place, or are deleted. */
  #noteMark({ kind, id, customMarkFollows }: NoteReference, revision: TextRun["revision"]): string {
    if (id === "") return "";
    const isCounted = !customMarkFollows && (this.#countsDeleted || !isDeletion(revision));
    const number = isCounted ? ++this.#noteCounts[kind] : `x${id}`;
    const name = `${kind === "endnote" ? "e" : ""}${number}`;
    this.noteNames[kind].set(id, name);
    return `[^${name}]`;
  }

  /** Small ones without a word about them are ornaments. */
  #picture({ description, widthPt, heightPt }: ImageRun): string {
    const isLarge = Math.min(widthPt, heightPt) >= LARGE_PICTURE;
    return description || isLarge ? pictureText(description) : "";
  }

  #table(table: Table): string {
    const placed = table.rows.map(
      (row) => new Map(placedCells(table, row).map((place) => [place.columnStart, place])),
    );
    // Columns in which no cell begins only serve the layout.
    const columns = [...new Set(placed.flatMap((cells) => [...cells.keys()]))];
    columns.sort((one, other) => one - other);
    const texts = placed.map((cells, row) =>
      columns.map((column) => {
        const place = cells.get(column);
        const isShown = place && !isMergedInto(placed[row - 1]?.get(column), place);
        return isShown ? this.#cell(place.cell.content) : "";
      }),
    );
    return markdownTable(texts, Math.max(1, columns.length));
  }

  #cell(content: readonly Block[]): string {
    return content
      .flatMap((block) => {
        if (block.type === "table") return [onOneLine([this.#table(block)])];
        if (block.type !== "paragraph") return [];
        // The first column of many tables has nothing but numbers.
        const words = [this.#numberOf(block), this.#paragraph(block, " ")];
        return [...words, ...block.runs.flatMap((run) => this.#object(run))];
      })
      .filter((part) => part !== "")
      .join(" ")
      .replace(/\s*\n\s*/g, " ")
      .trim();
  }
}

const sides = { superscript: "raised", subscript: "lowered" } as const;

/** The file only knows what such a field showed when it was saved. */
const remarkOnDate = (run: Run): string =>
  run.type === "field" && /^(?:date|time)$/.test(run.fieldType)
    ? ` [pages show the current ${run.fieldType} here]`
    : "";

/** With its parts on later lines, which are empty themselves. */
function wholeEquation(runs: readonly Run[], index: number): readonly MathNode[] {
  const nodesAt = (at: number) => {
    const run = runs[at];
    return run?.type === "math" ? run.nodes : [];
  };
  if (isContinued(nodesAt(index))) return [];
  const nodes = [...nodesAt(index)];
  for (let at = index + 1; isContinued(nodesAt(at)); at++) nodes.push(...nodesAt(at).slice(1));
  return nodes;
}

/** Tables of headers only place their texts, and those in cells have no lines of their own. */
const onOneLine = (blocks: readonly string[]): string =>
  blocks
    .flatMap((block) => block.split(/(?<!\\)\||\n/))
    .filter((part) => /[^\s-]/.test(part))
    .map((part) => part.trim())
    .join(" / ");

const by = (author: string | undefined) => (author ? ` by ${escapeMarkdown(author)}` : "");

/** What was moved stands in both places. */
function changeOf(run: Run): string {
  const revision = "revision" in run ? (run as TextRun).revision : undefined;
  switch (revision?.kind) {
    case "insertion":
      return `added${by(revision.author)}`;
    case "deletion":
      return `deleted${by(revision.author)}`;
    case "moveFrom":
      return `moved away${by(revision.author)}`;
    case "moveTo":
      return `moved here${by(revision.author)}`;
    default:
      return "";
  }
}
