// A web page as text of a document. Its marks needn't be closed, or be in order: each of them
// changes the look of what follows until something ends it.

import { EMU_PER_PIXEL } from "@orvane/core/drawingml/emu";
import type { ImageHeader } from "@orvane/core/image/image-headers";
import { type Token, Tokenizer, TokenizerMode } from "parse5";
import type { WrittenPicture } from "../../package/written-picture.ts";
import { boxSign } from "../text/form-fields.ts";
import { linesOfBlock } from "./html-box.ts";
import { beginList, nextLabel, type PageList } from "./html-list.ts";
import { HtmlSheet, type MarkNames } from "./html-sheet.ts";
import { lookOfMark, type MarkStyle, readMarkStyle } from "./html-style.ts";
import { HtmlTable } from "./html-table.ts";
import type { LetterLook, ParagraphShape, TextWriter } from "./text-writer.ts";

type Names = ReadonlySet<string>;
/**
 * Splits at single spaces, so the joined pieces of a long list need a space at each seam.
 */
const namesOf = (written: string): Names => new Set(written.split(" "));

/**
 * Their content is taken as raw text up to their own end tag; that of style goes to the sheet,
 * that of the others is dropped.
 */
const silent = namesOf("script style title template noscript xml");
const blocks = namesOf(
  "address article aside blockquote body caption center dd details div dl dt fieldset figcaption " +
    "figure footer form h1 h2 h3 h4 h5 h6 header hr li main nav ol option p pre section " +
    "summary table tbody td tfoot th thead tr ul",
);
/** There is room above and below them. */
const apart = namesOf("h1 h2 h3 h4 h5 h6 p pre");
/**
 * No end tag is expected for these, so they aren't put on the stack of open marks, where they
 * would stay.
 */
const empty = namesOf("area base br col embed hr img input link meta source track wbr");
const partsOfTables = namesOf("table tr td th");
const rowGroups = namesOf("thead tbody tfoot");
/** They hold paragraphs, which don't end with those around them. */
const holders = namesOf("td th li div");

/** Marks that end those before them, unless one of the others stands between. */
const endings: ReadonlyMap<string, { readonly ended: Names; readonly within: Names }> = new Map(
  (
    [
      ["li", "ul ol table"],
      ["td th", "table"],
      ["tr", "table"],
      ["thead tbody tfoot", "table"],
      ["dd dt", "dl table"],
    ] as const
  ).flatMap(([names, within]) => {
    // Names written together share one ending, so a th also ends an open td.
    const ending = { ended: namesOf(names), within: namesOf(within) };
    return Array.from(ending.ended, (name) => [name, ending] as const);
  }),
);

/**
 * 720 twips are 36 points. The line with the label begins 360 twips, or 18 points, to the left of
 * the others.
 */
const INDENT_TWIPS = 720;
const LABEL_TWIPS = 360;

/** Marks that lie deeper in one another change nothing. */
const DEEPEST = 200;
/**
 * The rows and cells of a table nested deeper than this go to the table around it.
 */
const DEEPEST_TABLE = 16;

/**
 * Each entry carries the whole look and shape that hold within it, inherited ones included, so
 * taking it off the stack brings back what held before.
 */
interface OpenMark extends MarkNames {
  readonly look: LetterLook;
  readonly shape: ParagraphShape;
  readonly keepsSpaces: boolean;
  /** The innermost one. */
  readonly table?: HtmlTable;
  readonly tableDepth: number;
  readonly list?: PageList;
  readonly endsPage?: boolean;
  /** What else its end means. */
  readonly finish?: () => void;
}

export interface PageSurroundings {
  /** Of the document that the page is merged into. */
  readonly headingStyle: (level: number) => string | undefined;
  readonly widestPx: number;
  readonly pictureAt: (address: string) => WrittenPicture | undefined;
  readonly headerOf: (picture: WrittenPicture) => ImageHeader;
}

export function writeHtml(page: string, writer: TextWriter, surroundings: PageSurroundings): void {
  new HtmlReader(writer, surroundings).read(page);
}

class HtmlReader {
  readonly #writer: TextWriter;
  readonly #surroundings: PageSurroundings;
  /**
   * The first entry stands for the page itself and stays open: #last relies on it, and the
   * searches treat index 0 like nothing found.
   */
  readonly #open: OpenMark[] = [
    { name: "", classes: [], look: {}, shape: {}, keepsSpaces: false, tableDepth: 0 },
  ];
  readonly #sheet = new HtmlSheet();
  /**
   * Also true at the start of a paragraph, so that spaces there are dropped.
   */
  #isBehindSpace = true;
  /** They only show when something follows. */
  #lineBreaks = 0;
  /**
   * Waits for the first content of its item. #isLabelled then tells #endBlock that the paragraph
   * contains it.
   */
  #label = "";
  #isLabelled = false;

  constructor(writer: TextWriter, surroundings: PageSurroundings) {
    this.#writer = writer;
    this.#surroundings = surroundings;
  }

  get #last(): OpenMark {
    return this.#open.at(-1)!;
  }

  /** Mark by mark. The tree that a browser makes of a small page may be larger than the memory. */
  read(page: string): void {
    // Gathered up to the next tag, because the tokenizer may hand over one text in several pieces
    // and a style sheet has to be added whole.
    let text = "";
    let silentMark = "";
    const endText = () => {
      if (silentMark === "style") this.#sheet.add(text);
      else if (silentMark === "") this.#add(text);
      text = "";
      silentMark = "";
    };
    const onCharacter = ({ chars }: Token.CharacterToken) => {
      text += chars;
    };
    const ignore = () => undefined;
    const tokenizer = new Tokenizer(
      { sourceCodeLocationInfo: false },
      {
        onStartTag: ({ tagName, attrs }) => {
          endText();
          if (silent.has(tagName)) {
            silentMark = tagName;
            // Without a tree builder the tokenizer doesn't switch by itself, and what looks like a
            // tag within a script would be taken for a mark of the page.
            tokenizer.state = TokenizerMode.RAWTEXT;
          } else this.#begin(tagName, attrs);
        },
        onEndTag: ({ tagName }) => {
          endText();
          this.#close(tagName);
        },
        onEof: endText,
        onCharacter,
        onWhitespaceCharacter: onCharacter,
        onNullCharacter: ignore,
        onComment: ignore,
        onDoctype: ignore,
      },
    );
    tokenizer.write(page, true);
    // Tables and cells that are still open at the end of the page need their finish too.
    while (this.#open.length > 1) this.#closeLast();
    this.#endBlock();
  }

  #add(written: string): void {
    const { keepsSpaces, look } = this.#last;
    if (written === "" || look.isHidden) return;
    // No-break spaces aren't among these, so they stay.
    let added = keepsSpaces ? written : written.replace(/[ \t\n\f]+/g, " ");
    if (keepsSpaces) {
      // The line that its mark stands on doesn't count.
      if (!this.#writer.isInParagraph) added = added.replace(/^\n/, "");
    } else if (this.#isBehindSpace && added.startsWith(" ")) added = added.slice(1);
    // Spaces between two blocks end here, before they could open a paragraph or bring out waiting
    // line breaks.
    if (added === "") return;
    this.#settleBefore();
    this.#writer.write(added, look);
    this.#isBehindSpace = added.endsWith(" ");
  }

  /**
   * Has to run before any content is written. The empty look keeps the underline or colour of the
   * following text off the label and the breaks.
   */
  #settleBefore(): void {
    this.#writer.write(this.#label + "\n".repeat(this.#lineBreaks), {});
    this.#isLabelled ||= this.#label !== "";
    this.#label = "";
    this.#lineBreaks = 0;
  }

  /**
   * Takes the shape of the innermost open mark, so it has to run before that mark is popped or a
   * new one pushed. A break that still waits behind text is dropped. A waiting label is kept: when
   * an li begins with a p, the p ends a block before the item has any text.
   */
  #endBlock(): void {
    // A break with nothing before it is an empty line.
    if (this.#writer.isInParagraph || this.#lineBreaks > 0) {
      const { shape } = this.#last;
      // Only the line with the label begins before the others.
      this.#writer.endParagraph(this.#isLabelled ? { ...shape, firstLine: -LABEL_TWIPS } : shape);
    }
    this.#isLabelled = false;
    this.#lineBreaks = 0;
    this.#isBehindSpace = true;
  }

  #begin(name: string, attributes: readonly Token.Attribute[]): void {
    if (blocks.has(name)) {
      this.#endBlock();
      this.#endOthers(name);
    }
    // Read after other marks were ended, since #last must be the mark that really surrounds this
    // one.
    const style = readMarkStyle(name, attributes, this.#last.look, (names) =>
      this.#sheet.styleOf(names, this.#open),
    );
    if (!this.#last.look.isHidden && !style.look.isHidden) this.#show(name, style);
    // Past the limit the content of a mark takes the look around it, and searches through the
    // stack stay short.
    if (!empty.has(name) && this.#open.length < DEEPEST) this.#open.push(this.#marked(name, style));
  }

  /** What a mark stands for by itself. */
  #show(name: string, style: MarkStyle): void {
    // Empty marks aren't pushed, so #closeLast wouldn't learn that they end a page. A br that
    // breaks the page adds no line break.
    if (style.beginsPage || (style.endsPage && empty.has(name))) this.#writer.breakPage();
    else if (name === "br") {
      this.#lineBreaks += 1;
      this.#isBehindSpace = true;
    }
    if (name === "hr") this.#writer.endParagraph({ ...this.#last.shape, isRule: true });
    if (name === "img") this.#addPicture(style);
    if (name === "input" && style.attributes.get("type") === "checkbox")
      this.#add(boxSign(style.attributes.has("checked")));
    if (name === "col") this.#last.table?.addColumn(style);
  }

  #endOthers(begun: string): void {
    const paragraph = this.#open.findLastIndex(({ name }) => name === "p");
    const holder = this.#open.findLastIndex(({ name }) => holders.has(name));
    // With neither of them open both are -1, and nothing is closed.
    if (paragraph > holder) this.#closeFrom(paragraph);
    const ending = endings.get(begun);
    if (!ending) return;
    const { ended, within } = ending;
    // The innermost match decides. For an li directly after another in the same ul it is the old
    // li, which ends; for the first li of a nested ul it is that ul, and the outer item stays
    // open.
    const at = this.#open.findLastIndex(({ name }) => ended.has(name) || within.has(name));
    if (at > 0 && ended.has(this.#open[at]!.name)) this.#closeFrom(at);
  }

  #marked(name: string, style: MarkStyle): OpenMark {
    const outer = this.#last;
    const heading = /^h[1-6]$/.test(name) ? Number(name[1]) : 0;
    const styleId = heading > 0 ? this.#surroundings.headingStyle(heading) : undefined;
    const isBlock = blocks.has(name);
    // Tables, rows and cells are left out, as HtmlTable is given their style.
    const holdsLines = isBlock && !partsOfTables.has(name) && !rowGroups.has(name);
    // The ground of a block that holds lines goes to its paragraphs, any other to the look, where
    // cells find that of their row.
    const { ground, ...letters } = style.look;
    // Later spreads win: what is inherited, then the usual look of the mark, then what its style
    // states. The finish is reset, or a mark within a cell would finish the cell.
    const mark: OpenMark = {
      ...outer,
      ...style.names,
      look: {
        ...outer.look,
        ...(styleId === undefined && lookOfMark(name)),
        ...letters,
        ...(ground && !holdsLines && { ground }),
      },
      shape: {
        ...shapeWithin(outer.shape, style.shape, isBlock),
        // The document's own headings know how far they stand apart.
        ...(isBlock && { isBlockOfPage: apart.has(name) && styleId === undefined }),
        ...(holdsLines && linesOfBlock(style.lines, style.room)),
        ...(holdsLines && ground && { ground }),
      },
      keepsSpaces: outer.keepsSpaces || style.keepsSpaces,
      endsPage: isBlock && style.endsPage,
      finish: undefined,
    };
    // Hidden tables, rows and cells leave no room.
    if (mark.look.isHidden) return { ...mark, table: undefined };
    if (heading > 0) {
      // Levels count from zero here: h2 has outline level 1.
      return { ...mark, shape: { ...mark.shape, style: styleId, outlineLevel: heading - 1 } };
    }
    switch (name) {
      case "center":
        return { ...mark, shape: { ...mark.shape, alignment: "center" } };
      case "blockquote":
      case "dd":
        return { ...mark, shape: indented(mark.shape) };
      case "ul":
      case "ol":
        return { ...mark, list: beginList(name, style, mark.list), shape: indented(mark.shape) };
      case "li": {
        const label = nextLabel(mark.list, style);
        // Held back until the item has content, with a tab between label and text.
        this.#label = label && `${label}\t`;
        return mark;
      }
      case "table":
        return mark.tableDepth < DEEPEST_TABLE ? this.#beginTable(mark, style) : mark;
      case "tr":
        mark.table?.beginRow(style, outer.name === "thead");
        return mark;
      case "td":
      case "th":
        return mark.table ? this.#beginCell(mark, mark.table, style) : mark;
    }
    return mark;
  }

  /** The ground of its row or table fills the cell, as its own does. */
  #beginCell(mark: OpenMark, table: HtmlTable, style: MarkStyle): OpenMark {
    // Taken out of the look, so that the cell is filled rather than the ground behind its letters.
    const { ground, ...look } = mark.look;
    const usual = mark.name === "th" ? "center" : undefined;
    const shape = { ...mark.shape, alignment: mark.shape.alignment ?? usual };
    return { ...mark, look, shape, finish: table.beginCell(this.#writer, style, ground) };
  }

  #beginTable(mark: OpenMark, style: MarkStyle): OpenMark {
    // What reaches beyond the page would be lost.
    const isTooWide = style.width > this.#surroundings.widestPx;
    // With room for 600 pixels, a table of 900 gets the full width instead.
    const fitting = isTooWide ? { ...style, widthPercent: 100 } : style;
    const { isRightToLeft } = mark.shape;
    // The table isn't pushed yet, so this is the alignment around it. That in mark.shape may come
    // from the table's own text-align, which is meant for its cells.
    const { alignment } = this.#last.shape;
    const table = new HtmlTable(this.#writer, fitting, { alignment, isRightToLeft });
    const finish = () => table.finish(this.#writer);
    // The shape is emptied below, so the ground of a surrounding block is handed to the cells
    // through the look.
    const look = { ...mark.look, ground: mark.look.ground ?? mark.shape.ground };
    // Cells start afresh: indents, distances and lists from outside don't reach into them, but the
    // direction of writing does.
    return {
      ...mark,
      look,
      shape: isRightToLeft === undefined ? {} : { isRightToLeft },
      table,
      tableDepth: mark.tableDepth + 1,
      list: undefined,
      finish,
    };
  }

  #close(name: string): void {
    // Ends the paragraph even if no such mark is open.
    if (blocks.has(name)) this.#endBlock();
    const at = this.#open.findLastIndex((mark) => mark.name === name);
    // What is left open within a cell doesn't end the cell.
    const cell = this.#open.findLastIndex((mark) => mark.finish !== undefined);
    // With a div at 1, a table at 2, its row at 3 and a cell at 4, the end of the div is ignored
    // within the cell, while the end of the table closes 4, 3 and 2.
    if (at > 0 && (at >= cell || partsOfTables.has(name))) this.#closeFrom(at);
  }

  #closeFrom(at: number): void {
    while (this.#open.length > at) this.#closeLast();
  }

  /**
   * The last paragraph has to be written before the mark's finish runs, and the page ends after
   * that, so that the break falls behind a finished table.
   */
  #closeLast(): void {
    const { name, endsPage, finish } = this.#last;
    if (blocks.has(name)) this.#endBlock();
    // An item without content would otherwise leave its label to the next paragraph.
    if (name === "li") this.#label = "";
    this.#open.pop();
    finish?.();
    if (endsPage) this.#writer.beginsPage = true;
  }

  #addPicture({ attributes, width, height }: MarkStyle): void {
    const { pictureAt, headerOf, widestPx } = this.#surroundings;
    const picture = pictureAt(attributes.get("src") ?? "");
    const { dimensions, turn } = picture ? headerOf(picture) : {};
    // A stated size counts by itself when both sides are given; otherwise the picture's own is
    // needed for the proportions.
    const own = width && height ? { width, height } : dimensions;
    if (!picture || !own || own.width <= 0 || own.height <= 0) {
      this.#add(attributes.get("alt") ?? "");
      return;
    }
    // A picture of 640 by 480 with a stated width of 320 gets 0.5 and so a height of 240. With
    // both sides stated this is 1.
    const wanted = width ? width / own.width : height ? height / own.height : 1;
    const scale = Math.min(wanted, widestPx / own.width) * EMU_PER_PIXEL;
    // A picture can be the first content of an item, and its label belongs before it.
    this.#settleBefore();
    this.#writer.addPicture(picture, {
      widthEmu: own.width * scale,
      heightEmu: own.height * scale,
      degrees: turn?.degrees,
    });
    this.#isBehindSpace = false;
  }
}

/** Only blocks have distances, and those above and below them aren't handed on. */
function shapeWithin(outer: ParagraphShape, own: ParagraphShape, isBlock: boolean): ParagraphShape {
  const { alignment = outer.alignment, isRightToLeft = outer.isRightToLeft } = own;
  if (!isBlock) return { ...outer, alignment, isRightToLeft };
  // Without a distance to add, the outer one is kept as it is, so one that isn't set doesn't turn
  // into 0.
  const sum = (one?: number, other?: number) => (other ? (one ?? 0) + other : one);
  return {
    ...outer,
    before: undefined,
    after: undefined,
    ...own,
    left: sum(outer.left, own.left),
    right: sum(outer.right, own.right),
  };
}

function indented(shape: ParagraphShape): ParagraphShape {
  // Adds to the indent so far: a list within a list stands at 1440.
  return { ...shape, left: (shape.left ?? 0) + INDENT_TWIPS };
}
