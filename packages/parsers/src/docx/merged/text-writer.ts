// Writes text that came from another format as the paragraphs and tables of a document.

import { type WrittenPicture, writtenPictureName } from "../../package/written-picture.ts";
import { element } from "../../xml/build-element.ts";
import type { XmlElement } from "../../xml/xml-element.ts";

/** What isn't stated is as in the document around it. */
export interface LetterLook {
  readonly isBold?: boolean;
  readonly isItalic?: boolean;
  readonly isUnderlined?: boolean;
  readonly isStruck?: boolean;
  readonly isHidden?: boolean;
  readonly isRightToLeft?: boolean;
  readonly capitals?: "caps" | "smallCaps" | undefined;
  readonly place?: "superscript" | "subscript";
  readonly sizePt?: number;
  /** RRGGBB. */
  readonly color?: string;
  readonly ground?: string;
  readonly family?: string;
  /** An address. */
  readonly link?: string;
}

/** Lengths are twentieths of a point. */
export interface ParagraphShape {
  readonly style?: string;
  readonly outlineLevel?: number;
  /** The sides are those of the page, whichever way the text runs. */
  readonly alignment?: string;
  readonly left?: number;
  readonly right?: number;
  readonly firstLine?: number;
  readonly before?: number;
  readonly after?: number;
  /** Blocks of web pages keep away from one another, unless they say how far. */
  readonly isBlockOfPage?: boolean;
  readonly line?: number;
  readonly lineRule?: "auto" | "exact" | "atLeast";
  readonly isRightToLeft?: boolean;
  readonly beginsPage?: boolean | undefined;
  readonly isRule?: boolean;
  readonly lines?: WrittenSides<WrittenLine> | undefined;
  readonly ground?: string | undefined;
}

/** What isn't stated is as usual. */
export type WrittenSides<Value> = {
  readonly [Side in "top" | "left" | "bottom" | "right"]?: Value | undefined;
};

export interface WrittenLine {
  /** As documents name them; "nil" is none. */
  readonly kind: string;
  readonly widthPt: number;
  readonly color: string | undefined;
  /** Between the line and the text of a paragraph. */
  readonly spacePt?: number;
}

interface WrittenTable {
  readonly alignment?: string | undefined;
  /** Its first column stands on the right. */
  readonly isRightToLeft?: boolean | undefined;
  readonly rows: readonly WrittenRow[];
  /** Plain lines around all cells. */
  readonly hasGrid: boolean;
  readonly lines?: WrittenSides<WrittenLine> | undefined;
  readonly width?: WrittenWidth | undefined;
  /** That of cells that state none. */
  readonly room?: WrittenSides<number> | undefined;
}

/** Of a table or cell, in twentieths of a point, or in percent of what is around it. */
export type WrittenWidth = { readonly twips: number } | { readonly percent: number };

export interface WrittenCell {
  readonly blocks: readonly XmlElement[];
  readonly span?: number;
  /** How it belongs to the cell above it. */
  readonly down?: "restart" | "continue";
  readonly width?: WrittenWidth | undefined;
  readonly lines?: WrittenSides<WrittenLine> | undefined;
  /** Between its lines and its text, in twentieths of a point. */
  readonly room?: WrittenSides<number>;
  readonly ground?: string;
  /** Where its text stands in a higher row. */
  readonly vertical?: "top" | "center" | "bottom";
}

export interface WrittenRow {
  readonly cells: readonly WrittenCell[];
  readonly heightTwips?: number;
  /** It stands again at the top of each page. */
  readonly isHeader?: boolean;
}

const leastShape: ParagraphShape = { before: 0, after: 0, line: 20, lineRule: "exact" };

/** As it is seen. */
interface PictureSize {
  readonly widthEmu: number;
  readonly heightEmu: number;
  /** Documents turn the frame of a photo where the camera was turned. */
  readonly degrees?: number | undefined;
}

/** All are in memory at once, where each takes far more than the few letters that asked for it. */
const MOST_ELEMENTS = 500_000;

export class TextWriter {
  /** What stands before the paragraph that is being written. */
  blocks: XmlElement[] = [];
  /** How much was written, as a measure of what it costs to read it. */
  elementCount = 0;
  /** Whether the other format had more text than could be read. */
  isCutShort = false;
  /** The next paragraph stands on a new page. */
  beginsPage = false;
  #content: XmlElement[] = [];
  /** Letters of one look that came one by one are a single text: some only make a sign together. */
  #letters: { text: string; readonly look: LetterLook } | undefined;
  readonly #part: string;

  /** `part`: the one that the text comes from. */
  constructor(part: string) {
    this.#part = part;
  }

  get isInParagraph(): boolean {
    return this.#letters !== undefined || this.#content.length > 0;
  }

  /** Tabs and line feeds stand for themselves. */
  write(text: string, look: LetterLook): void {
    if (text === "" || look.isHidden) return;
    if (this.#letters?.look === look) this.#letters.text += text;
    else {
      this.#settleLetters();
      this.#letters = { text, look };
    }
  }

  #settleLetters(): void {
    if (!this.#letters) return;
    const { text, look } = this.#letters;
    this.#letters = undefined;
    const pieces = text.split(/([\t\n])/).flatMap((piece) => {
      if (piece === "") return [];
      if (piece === "\t") return element("w:tab");
      if (piece === "\n") return element("w:br");
      return element("w:t", { "xml:space": "preserve" }, piece);
    });
    this.#addRun(pieces, look);
  }

  breakPage(): void {
    this.#addRun([element("w:br", { "w:type": "page" })], {});
  }

  addPicture(picture: WrittenPicture, { widthEmu, heightEmu, degrees = 0 }: PictureSize): void {
    const sides = [Math.round(widthEmu), Math.round(heightEmu)];
    const [cx, cy] = degrees % 180 === 0 ? sides : sides.reverse();
    const transform = element("a:xfrm", { rot: degrees * 60_000 }, [element("a:ext", { cx, cy })]);
    const blip = element("a:blip", { "r:embed": writtenPictureName(this.#part, picture) });
    const shape = element("pic:spPr", {}, [transform, element("a:prstGeom", { prst: "rect" })]);
    const content = element("pic:pic", {}, [element("pic:blipFill", {}, [blip]), shape]);
    const inline = element("wp:inline", {}, [
      element("wp:extent", { cx, cy }),
      element("a:graphic", {}, [element("a:graphicData", {}, [content])]),
    ]);
    this.#addRun([element("w:drawing", {}, [inline])], {});
  }

  #addRun(pieces: readonly XmlElement[], look: LetterLook): void {
    this.#settleLetters();
    const run = element("w:r", {}, [element("w:rPr", {}, letterMarkup(look)), ...pieces]);
    this.#count(2 + pieces.length);
    const instruction = look.link && `HYPERLINK "${look.link.replaceAll('"', "%22")}"`;
    this.#content.push(
      instruction ? element("w:fldSimple", { "w:instr": instruction }, [run]) : run,
    );
  }

  endParagraph(shape: ParagraphShape): void {
    this.#settleLetters();
    const beginsPage = this.beginsPage || shape.beginsPage;
    this.beginsPage = false;
    const properties = element("w:pPr", {}, paragraphMarkup({ ...shape, beginsPage }));
    this.#count(1 + properties.children.length);
    this.blocks.push(element("w:p", {}, [properties, ...this.#content]));
    this.#content = [];
  }

  addTable(table: WrittenTable): void {
    const { rows, hasGrid, lines, width, alignment, isRightToLeft, room } = table;
    const line = { "w:val": "single", "w:sz": 4 };
    const sides = ["top", "left", "bottom", "right", "insideH", "insideV"];
    const grid = sides.map((side) => element(`w:${side}`, line));
    // Documents take neighbouring tables for one.
    if (this.blocks.at(-1)?.name === "w:tbl") this.endParagraph(leastShape);
    this.blocks.push(
      element("w:tbl", {}, [
        element("w:tblPr", {}, [
          widthMarkup("w:tblW", width),
          stated("w:jc", alignment),
          isRightToLeft ? element("w:bidiVisual") : undefined,
          hasGrid ? element("w:tblBorders", {}, grid) : linesMarkup("w:tblBorders", lines),
          roomMarkup("w:tblCellMar", room),
        ]),
        ...rows.map(rowMarkup),
      ]),
    );
    this.#count(rows.reduce((sum, { cells }) => sum + 1 + cells.length, 1));
  }

  #count(written: number): void {
    this.elementCount += written;
    if (this.elementCount > MOST_ELEMENTS) throw new Error("The text has too many parts");
  }
}

function rowMarkup({ cells, heightTwips, isHeader }: WrittenRow): XmlElement {
  const height =
    heightTwips && element("w:trHeight", { "w:val": heightTwips, "w:hRule": "atLeast" });
  return element("w:tr", {}, [
    element("w:trPr", {}, [height || undefined, isHeader ? element("w:tblHeader") : undefined]),
    ...cells.map(cellMarkup),
  ]);
}

function cellMarkup(cell: WrittenCell): XmlElement {
  const { blocks, span, down, width, lines, room, ground, vertical } = cell;
  return element("w:tc", {}, [
    element("w:tcPr", {}, [
      widthMarkup("w:tcW", width),
      stated("w:gridSpan", span === 1 ? undefined : span),
      stated("w:vMerge", down),
      linesMarkup("w:tcBorders", lines),
      ground ? groundMarkup(ground) : undefined,
      roomMarkup("w:tcMar", room),
      stated("w:vAlign", vertical),
    ]),
    ...(blocks.length > 0 ? blocks : [element("w:p")]),
  ]);
}

function roomMarkup(name: string, room: WrittenSides<number> = {}): XmlElement | undefined {
  const sides = Object.entries(room).flatMap(([side, twips]) =>
    twips === undefined ? [] : element(`w:${side}`, { "w:w": twips, "w:type": "dxa" }),
  );
  return sides.length > 0 ? element(name, {}, sides) : undefined;
}

function linesMarkup(name: string, lines: WrittenSides<WrittenLine> | undefined, space = 0) {
  if (!lines) return undefined;
  const sides = Object.entries(lines).flatMap(([side, line]) => {
    if (!line) return [];
    const { kind, widthPt, color = "auto", spacePt = space } = line;
    const size = Math.min(96, Math.max(2, Math.round(widthPt * 8)));
    return element(`w:${side}`, {
      "w:val": kind,
      "w:sz": size,
      "w:space": spacePt,
      "w:color": color,
    });
  });
  return element(name, {}, sides);
}

function groundMarkup(color: string): XmlElement {
  return element("w:shd", { "w:val": "clear", "w:fill": color });
}

function widthMarkup(name: string, width: WrittenWidth | undefined): XmlElement | undefined {
  if (!width) return undefined;
  return "twips" in width
    ? element(name, { "w:w": width.twips, "w:type": "dxa" })
    : element(name, { "w:w": width.percent * 50, "w:type": "pct" });
}

function letterMarkup(look: LetterLook): readonly (XmlElement | undefined)[] {
  const { family, ground, sizePt } = look;
  const size = sizePt && Math.round(sizePt * 2);
  return [
    family
      ? element("w:rFonts", { "w:ascii": family, "w:hAnsi": family, "w:cs": family })
      : undefined,
    stated("w:b", look.isBold),
    stated("w:bCs", look.isBold),
    stated("w:i", look.isItalic),
    stated("w:iCs", look.isItalic),
    stated("w:strike", look.isStruck),
    look.capitals && element(`w:${look.capitals}`),
    stated("w:color", look.color),
    stated("w:sz", size),
    stated("w:szCs", size),
    look.isUnderlined === undefined
      ? undefined
      : stated("w:u", look.isUnderlined ? "single" : "none"),
    ground ? groundMarkup(ground) : undefined,
    stated("w:vertAlign", look.place),
    stated("w:rtl", look.isRightToLeft),
  ];
}

function paragraphMarkup(shape: ParagraphShape): readonly (XmlElement | undefined)[] {
  const { left, right, firstLine, before, after, line, lineRule } = shape;
  const isIndented = left !== undefined || right !== undefined || firstLine !== undefined;
  const isApart = shape.isBlockOfPage;
  const isSpaced = isApart || before !== undefined || after !== undefined || line !== undefined;
  const rule = element("w:bottom", { "w:val": "single", "w:sz": 6, "w:space": 1 });
  return [
    stated("w:pStyle", shape.style),
    stated("w:pageBreakBefore", shape.beginsPage),
    shape.isRule ? element("w:pBdr", {}, [rule]) : linesMarkup("w:pBdr", shape.lines, 1),
    shape.ground ? groundMarkup(shape.ground) : undefined,
    stated("w:bidi", shape.isRightToLeft),
    isSpaced
      ? element("w:spacing", {
          "w:before": before,
          "w:after": after,
          "w:beforeAutospacing": isApart && before === undefined ? 1 : undefined,
          "w:afterAutospacing": isApart && after === undefined ? 1 : undefined,
          "w:line": line,
          "w:lineRule": lineRule,
        })
      : undefined,
    isIndented
      ? element("w:ind", { "w:left": left, "w:right": right, "w:firstLine": firstLine })
      : undefined,
    stated("w:jc", alignmentOf(shape)),
    stated("w:outlineLvl", shape.outlineLevel),
  ];
}

/** Documents call the side left on which a line begins. */
function alignmentOf({ alignment, isRightToLeft }: ParagraphShape): string | undefined {
  if (!isRightToLeft) return alignment;
  return alignment === "left" ? "right" : alignment === "right" ? "left" : alignment;
}

function stated(name: string, value: string | number | boolean | undefined) {
  return value === undefined ? undefined : element(name, { "w:val": value });
}
