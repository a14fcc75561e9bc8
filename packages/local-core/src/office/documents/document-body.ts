// Markdown becomes the paragraphs and tables of a document. Tables that are wide stand on
// pages of their own, which lie on their side.

import { numbersOf } from "@orvane/protocol/prose/parse";
import {
  type FileChild,
  type IParagraphOptions,
  type NumberingDefinition,
  Paragraph,
  TextRun,
} from "docx";
import type {
  BlockContent,
  Code,
  DefinitionContent,
  List,
  ListItem,
  Nodes,
  Root,
  RootContent,
  Table,
} from "mdast";
import { toString as textOf } from "mdast-util-to-string";
import { htmlText } from "../markdown.ts";
import {
  endMark,
  holdsRightToLeft,
  listRunsRightToLeft,
  runsRightToLeft,
  type TextLanguage,
} from "../text-language.ts";
import { bulletList, colors, LAST_NUMBER, LIST_INDENT, numberedList } from "./document-look.ts";
import type { DocumentPicture } from "./document-pictures.ts";
import { fittedTables } from "./document-table.ts";
import { type Surroundings, textRuns } from "./document-text.ts";

/**
 * Turns the blocks of a Markdown tree into paragraphs and tables for docx, gathered in parts by
 * how their pages lie. `add` first finds the top heading level and numbers the notes, then writes
 * each block together with the headings before it; lists, quotations and notes go back through the
 * same method for what they contain. Numbering, notes and the messages on what was left out fill
 * up along the way, so they are complete only after `add`. A page break is remembered until the
 * next paragraph, table or code takes it.
 */
export interface DocumentPart {
  /** Its pages lie on their side. */
  readonly isWide: boolean;
  readonly children: readonly FileChild[];
}

interface Written extends DocumentPart {
  readonly children: FileChild[];
}

/** Less than this many signs between wide tables, or beside one, get no page of their own. */
const FEW_SIGNS = 1500;

/** Where a block stands: how deep in lists, and in which quotation. */
interface Place {
  /**
   * -1 outside lists and 0 in an outermost one, so the indent is LIST_INDENT times level + 1.
   */
  readonly level: number;
  readonly style: string | undefined;
  /** What follows belongs to no list. */
  readonly endsList?: boolean;
  /** That of the whole list. */
  readonly isRightToLeft?: boolean;
}

/**
 * Word's lists have nine levels, 0 to 8; what is nested deeper stays at the last.
 */
const DEEPEST_LEVEL = 8;

export class DocumentBody {
  /**
   * `signs` is the length of the text in a part, by which `parts` decides whether upright pages
   * are worth it.
   */
  readonly #parts: { readonly isWide: boolean; signs: number; readonly children: FileChild[] }[] =
    [];
  /**
   * Kept by reference, so entering the same definition for each item of a list leaves one.
   */
  readonly numbering = new Map<string, NumberingDefinition>([[bulletList.reference, bulletList]]);
  /**
   * By the note's number written as a string, not by its name in the Markdown.
   */
  readonly notes = new Map<string, readonly Paragraph[]>();
  /**
   * A set, so a message that comes up many times is kept once.
   */
  readonly leftOut = new Set<string>();
  readonly #text: Root;
  readonly #pictures: ReadonlyMap<string, DocumentPicture>;
  readonly #language: TextLanguage;
  readonly #room: number;
  readonly #wideRoom: number;
  /**
   * Numbers start at 1 and follow the order of the definitions, not that of the places that refer
   * to them.
   */
  readonly #noteNumbers = new Map<string, number>();
  /** Those that stand at the foot of a page. Others, which the text doesn't name, stand in it. */
  readonly #notes = new Set<DefinitionContent>();
  /** That of the document's first level of headings, which some begin with two signs. */
  #topLevel = 1;
  /**
   * Gives each numbered definition its own number, so that no two share a reference.
   */
  #lists = 0;
  /** What comes next begins a page: a break by itself would leave an empty one behind a full one. */
  #beginsPage = false;

  constructor(
    text: Root,
    pictures: ReadonlyMap<string, DocumentPicture>,
    language: TextLanguage,
    room: number,
    wideRoom: number,
  ) {
    this.#text = text;
    this.#pictures = pictures;
    this.#language = language;
    this.#room = room;
    this.#wideRoom = wideRoom;
  }

  add(blocks: readonly RootContent[]): void {
    const levels = blocks.flatMap((block) => (block.type === "heading" ? [block.depth] : []));
    // With headings of depths 2 and 3, the top level is 2, and they are written as levels 1 and 2.
    this.#topLevel = levels.reduce<number>((least, level) => Math.min(least, level), 6);
    const named = namesOfNotes(this.#text);
    // This comes before any writing because a reference usually stands ahead of its note. A second
    // definition of the same name gets no number and is later written where it stands.
    for (const block of blocks) {
      if (block.type !== "footnoteDefinition" || !named.has(block.identifier)) continue;
      if (this.#noteNumbers.has(block.identifier)) continue;
      this.#noteNumbers.set(block.identifier, this.#noteNumbers.size + 1);
      this.#notes.add(block);
    }
    let headings: RootContent[] = [];
    // Headings wait for the next block that is none. If that is a wide table, they go onto its
    // sideways page with it.
    for (const block of blocks) {
      headings.push(block);
      // A heading stands on the page of what it is about.
      if (block.type !== "heading") {
        this.#place(headings);
        headings = [];
      }
    }
    // Places headings that nothing follows. The list may be empty, which adds at most an empty
    // upright part; after a wide part, `parts` merges that into it.
    this.#place(headings);
  }

  /** The parts in their order. There is at least one. */
  get parts(): readonly DocumentPart[] {
    const hasWide = this.#parts.some(({ isWide }) => isWide);
    const parts: { readonly isWide: boolean; readonly children: FileChild[] }[] = [];
    for (const { isWide: isWideItself, signs, children } of this.#parts) {
      // Between two wide tables, 400 signs of text lie sideways too and all becomes one part; 2000
      // signs stay upright and make three.
      const isWide = isWideItself || (hasWide && signs < FEW_SIGNS);
      const last = parts.at(-1);
      // Neighbours that now lie alike are joined. They are joined in copied arrays, so reading
      // `parts` again gives the same result.
      if (last?.isWide === isWide) last.children.push(...children);
      else parts.push({ isWide, children: [...children] });
    }
    return parts.length > 0 ? parts : [{ isWide: false, children: [] }];
  }

  #place(blocks: readonly RootContent[]): void {
    const written = blocks.map((block) => this.#written(block));
    // One wide block turns the whole group, headings included.
    const isWide = written.some((part) => part.isWide);
    const children = written.flatMap((part) => part.children);
    const signs = blocks.reduce((sum, block) => sum + textOf(block).length, 0);
    let last = this.#parts.at(-1);
    if (last?.isWide !== isWide) {
      last = { isWide, signs: 0, children: [] };
      this.#parts.push(last);
    }
    last.signs += signs;
    last.children.push(...children);
  }

  #written(block: RootContent): Written {
    // Without a room given, the table may use that of a sideways page. Tables inside lists and
    // quotations are held to the upright one.
    if (block.type === "table") return this.#table(block, undefined);
    const children = this.#block(block as BlockContent | DefinitionContent, {
      level: -1,
      style: undefined,
    });
    return { isWide: false, children };
  }

  #surroundings(isRightToLeft: boolean): Surroundings {
    return {
      isRightToLeft,
      pictures: this.#pictures,
      // Undefined for a name that has no numbered definition.
      noteNumber: (name) => this.#noteNumbers.get(name),
      leaveOut: (what) => this.leftOut.add(what),
    };
  }

  #paragraph(block: BlockContent, more: IParagraphOptions, place?: Place): Paragraph {
    const text = textOf(block);
    // A list decides for all its items, so that its marks stand on one side; other paragraphs go
    // by their own text.
    const isRightToLeft = place?.isRightToLeft ?? runsRightToLeft(text, this.#language);
    // The runs are only told so if the text has such letters. A purely Latin item in a
    // right-to-left list keeps its own direction within the turned paragraph.
    const around = this.#surroundings(isRightToLeft && holdsRightToLeft(text));
    const nodes = "children" in block ? block.children : [];
    const pageBreakBefore = this.#takeBreak();
    const end = endMark(text, isRightToLeft);
    // `more` comes after what the place asks for and wins, also with undefined: that is how an
    // item drops the indent in favour of its list definition's.
    return new Paragraph({
      ...(place?.style && { style: place.style }),
      ...(place && place.level >= 0 && { indent: { start: LIST_INDENT * (place.level + 1) } }),
      ...(place?.endsList && { spacing: { after: 140 } }),
      ...(isRightToLeft && { bidirectional: true }),
      ...(pageBreakBefore && { pageBreakBefore }),
      ...more,
      children: [
        ...textRuns(nodes as Parameters<typeof textRuns>[0], around),
        ...(end === "" ? [] : [new TextRun(end)]),
      ],
    });
  }

  #block(block: BlockContent | DefinitionContent, place: Place): FileChild[] {
    switch (block.type) {
      case "heading": {
        // Counted from the top level and held to 6: under a top level of 2, depth 4 becomes 3.
        const level = Math.min(6, block.depth - this.#topLevel + 1);
        return [this.#paragraph(block, { heading: `Heading${level as 1}` })];
      }
      case "paragraph":
        return this.#command(block) ? [] : [this.#paragraph(block, {}, place)];
      case "list":
        return this.#list(block, place);
      case "blockquote":
        // The level stays, so a quotation in a list keeps its indent, and the style passes on to
        // whatever is nested in it.
        return block.children.flatMap((child) =>
          this.#block(child, { ...place, style: "Quotation" }),
        );
      case "table":
        return this.#table(block, this.#room).children;
      case "code":
        return this.#code(block, place);
      case "thematicBreak":
        return [
          new Paragraph({
            border: { bottom: { style: "single", size: 4, space: 1, color: colors.line } },
          }),
        ];
      case "html":
        return this.#html(block.value, place);
      case "footnoteDefinition":
        // Notes that nobody refers to, and repeated definitions, are written in place so that
        // their words aren't lost.
        if (!this.#notes.has(block))
          return block.children.flatMap((child) => this.#block(child, place));
        // The note is stored under its number, and nothing goes into the body. Its tables become
        // lines first, because the filter lets only paragraphs through.
        this.notes.set(
          String(this.#noteNumbers.get(block.identifier)),
          block.children
            .flatMap(withoutTable)
            .flatMap((child) =>
              this.#block(child, { level: -1, style: "FootnoteText" }).filter(
                (written) => written instanceof Paragraph,
              ),
            ),
        );
        return [];
      case "definition":
        return [];
    }
  }

  /** Some write what a typesetter would do. */
  #command(block: BlockContent): boolean {
    const written = textOf(block).trim();
    // The command must be the whole paragraph; within a sentence it stays text. Several in a row
    // make one break, as it is only a flag.
    if (/^\\(?:newpage|pagebreak|clearpage)$/i.test(written)) {
      this.#beginsPage = true;
      return true;
    }
    if (written.toUpperCase() !== "[TOC]") return false;
    this.leftOut.add("There is no table of contents: [TOC] is left out.");
    return true;
  }

  /**
   * Reading clears the flag, so one paragraph gets the break and no later one repeats it.
   */
  #takeBreak(): boolean {
    const beginsPage = this.#beginsPage;
    this.#beginsPage = false;
    return beginsPage;
  }

  /** Tables and code can't begin a page themselves. */
  #breakAlone(): readonly Paragraph[] {
    // An empty paragraph carries the break for them, and is written only if one is due.
    return this.#takeBreak() ? [new Paragraph({ style: "AfterTable", pageBreakBefore: true })] : [];
  }

  #list(list: List, outer: Place): FileChild[] {
    const level = Math.min(DEEPEST_LEVEL, outer.level + 1);
    const numbers = numbersOf(list);
    const last = numbers.reduce((most, number) => Math.max(most, number), 0);
    // Beyond LAST_NUMBER the numbers are written as plain text before the words, and no definition
    // is made.
    const isTooLong = list.ordered === true && last > LAST_NUMBER;
    // A nested list takes over the direction of the list around it.
    const isRightToLeft = outer.isRightToLeft ?? listRunsRightToLeft(textOf(list), this.#language);
    // Stays as it is for bullets. A numbered list gets a definition at its first item and at each
    // gap: 3, 4, 7 makes one that begins at 3 and another at 7.
    let definition = bulletList;
    return list.children.flatMap((item, index) => {
      const number = numbers[index] ?? 1;
      // Word counts on by itself: what doesn't follow the one before begins anew.
      if (list.ordered && !isTooLong && number !== (numbers[index - 1] ?? Number.NaN) + 1)
        definition = numberedList(this.#lists++, number, String(last).length);
      this.numbering.set(definition.reference, definition);
      const numbering = { reference: definition.reference, level };
      const isLast = index === list.children.length - 1;
      // A nested list ends the whole only if it closes the last item of the outer one, so the
      // wider space comes once, after the very last line.
      const endsList = isLast && (outer.level < 0 || outer.endsList === true);
      const place = { level, style: outer.style ?? "ListText", endsList, isRightToLeft };
      return this.#item(item, isTooLong ? `${number}. ` : numbering, place);
    });
  }

  #item(
    { children, checked }: ListItem,
    numbering: NonNullable<IParagraphOptions["numbering"]> | string,
    place: Place,
  ): FileChild[] {
    const [first] = children;
    const words = first?.type === "paragraph" ? first.children : [];
    // The first paragraph shares its line with the mark. If an item begins with something else,
    // such as code, the mark gets a paragraph without words and all children follow.
    const others = first?.type === "paragraph" ? children.slice(1) : children;
    // A box takes the place of the bullet.
    const box = typeof checked === "boolean" ? (checked ? "☒ " : "☐ ") : "";
    // A checked item gives "☒ ", and with a written number "12. ☒ ". If this is empty, Word's own
    // numbering is used.
    const mark = typeof numbering === "string" ? `${numbering}${box}` : box;
    const indent = { start: LIST_INDENT * (place.level + 1), hanging: 260 };
    return [
      this.#paragraph(
        {
          type: "paragraph",
          children: mark === "" ? words : [{ type: "text", value: mark }, ...words],
        },
        mark === "" && typeof numbering !== "string"
          ? { numbering, indent: undefined }
          : { indent },
        { ...place, endsList: place.endsList === true && others.length === 0 },
      ),
      ...others.flatMap((child, index) =>
        this.#block(child, {
          ...place,
          endsList: place.endsList === true && index === others.length - 1,
        }),
      ),
    ];
  }

  #code({ value }: Code, { level }: Place): FileChild[] {
    const indent = { start: LIST_INDENT * (level + 1) };
    // Each line is a paragraph, since a line break within plain text would not show as one; empty
    // lines stay as empty paragraphs.
    const lines = value.split("\n").map((text) => new Paragraph({ style: "Code", indent, text }));
    return [...this.#breakAlone(), ...lines, new Paragraph({ style: "AfterTable" })];
  }

  /** What a page would do with it is lost here, but not its words. */
  #html(html: string, place: Place): FileChild[] {
    if (/page-?break|break-(?:after|before)/i.test(html)) {
      this.#beginsPage = true;
      return [];
    }
    const text = htmlText(html);
    // Markup without words, such as a comment, leaves nothing and is not reported.
    if (text === "") return [];
    this.leftOut.add("Of HTML, only the words are there.");
    const words = { type: "paragraph", children: [{ type: "text", value: text }] } as const;
    return [this.#paragraph({ ...words, children: [...words.children] }, {}, place)];
  }

  #table({ children, align }: Table, room = this.#wideRoom): Written {
    // All cells together decide the direction, so that every column of a table runs the same way.
    const text = textOf({ type: "table", children });
    const around = this.#surroundings(runsRightToLeft(text, this.#language));
    const rows = children.map((row) =>
      row.children.map((cell) => ({
        text: textOf(cell).replace(/<[^<>]*>/g, "\n"),
        // A function, because the look of the text is given only when the table is built.
        runs: (look: object) => textRuns(cell.children, around, look),
      })),
    );
    const content = { rows, alignments: align ?? [], isRightToLeft: around.isRightToLeft };
    const { tables, needsWidePage } = fittedTables(content, this.#room, room);
    // A paragraph follows each table, as Word would join two that touch.
    const written = tables.flatMap((table) => [table, new Paragraph({ style: "AfterTable" })]);
    return { isWide: needsWidePage, children: [...this.#breakAlone(), ...written] };
  }
}

function namesOfNotes(tree: Nodes): ReadonlySet<string> {
  const names = new Set<string>();
  const nodes: Nodes[] = [tree];
  // A stack takes the place of recursion. The order in which nodes come up doesn't matter for a
  // set, and references inside notes are found too.
  for (let node = nodes.pop(); node; node = nodes.pop()) {
    if (node.type === "footnoteReference") names.add(node.identifier);
    if ("children" in node) for (const child of node.children) nodes.push(child);
  }
  return names;
}

/** Notes at the foot of a page hold lines only. */
const withoutTable = (block: BlockContent | DefinitionContent): readonly BlockContent[] =>
  block.type !== "table"
    ? [block as BlockContent]
    : block.children.map(({ children }) => ({
        type: "paragraph",
        children: children.flatMap((cell, column) => [
          ...(column > 0 ? [{ type: "text" as const, value: " · " }] : []),
          ...cell.children,
        ]),
      }));
