// Documents made at random from all that can stand on a page, to find what no one thinks
// of: every word is there once, every page moves on. Equal seeds give equal documents.

import type { DocumentParts } from "@orvane/parsers/docx/document.fixture";
import { inMode } from "./laid-out-pages.fixture.ts";
import { anchoredPicture, pictureFiles } from "./pictures.fixture.ts";

export interface RandomDocument {
  readonly body: string;
  readonly parts: DocumentParts;
  /** Each word ends with a semicolon; the names of notes begin with their kind. */
  readonly words: readonly string[];
}

export function randomDocument(seed: number): RandomDocument {
  return new RandomWriter(seed).write();
}

/** What comes later is short. */
const MOST_WORDS = 1200;

type Chance = readonly [number, () => string];

/**
 * Writes a document from the outside in. Each random choice takes the next number of one sequence,
 * so a choice that is added, dropped or moved changes everything after it, and a seed that is kept
 * in a test then stands for another document.
 */
class RandomWriter {
  readonly #words: string[] = [];
  readonly #notes: Record<"footnote" | "endnote", string[]> = { footnote: [], endnote: [] };
  #state: number;
  #paragraphs = 0;
  #noteShare = 0;

  constructor(seed: number) {
    this.#state = seed * 2_654_435_761;
  }

  write(): RandomDocument {
    // Picked before the first block, as paragraphs compare with it while they are written; at 0
    // the document has no notes.
    this.#noteShare = this.#pick([0, 0.01, 0.05, 0.2]);
    const blocks = Array.from({ length: this.#upTo(24) }, () => this.#block(0, true));
    const body = `${blocks.join("")}${this.#paragraph(5)}${this.#section(true)}`;
    const mode = this.#pick([11, 14, 15, 15]);
    const positions = [
      this.#pick(["", "", '<w:footnotePr><w:pos w:val="beneathText"/></w:footnotePr>']),
      this.#pick(["", '<w:endnotePr><w:pos w:val="sectEnd"/></w:endnotePr>']),
    ];
    const settings = positions.join("") + inMode(mode);
    // Complete only now: notes are written along with the paragraphs that mention them.
    const { footnote, endnote } = this.#notes;
    return {
      body,
      parts: {
        ...pictureFiles,
        settings,
        footnotes: footnote.join(""),
        endnotes: endnote.join(""),
      },
      words: this.#words,
    };
  }

  /**
   * Steps the state by a fixed amount and mixes its bits. The last shift makes the result
   * unsigned, so the quotient is at least 0 and below 1, and `#pick` never reaches past the end of
   * its list.
   */
  #random(): number {
    this.#state = (this.#state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(this.#state ^ (this.#state >>> 15), 1 | this.#state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4_294_967_296;
  }

  #upTo(most: number): number {
    return 1 + Math.floor(this.#random() * most);
  }

  /**
   * A choice that is listed twice comes twice as often: of 11, 14, 15 and 15, half the picks are
   * 15.
   */
  #pick<T>(choices: readonly T[]): T {
    return choices[Math.floor(this.#random() * choices.length)]!;
  }

  /**
   * Picks by weight and runs only the chosen writer, so the others add no words. With weights 10,
   * 3, 1, 1 and 0.5, a draw of 0.9 gives 13.95; less 10, 3 and 1 that is -0.05, and the third one
   * writes. A weight of 0 is never chosen, as it cannot bring the rest below 0.
   */
  #either(chances: readonly Chance[]): string {
    let at = this.#random() * chances.reduce((sum, [weight]) => sum + weight, 0);
    for (const [weight, write] of chances) {
      at -= weight;
      if (at < 0) return write();
    }
    // Rounding may leave a rest of 0 or more after the last weight.
    return "";
  }

  #block(depth: number, inBody: boolean): string {
    return this.#either([
      [10, () => this.#paragraph(this.#pick([3, 20, 60, 200]), inBody)],
      [depth < 2 ? 3 : 0, () => this.#table(depth, inBody)],
      [inBody ? 1 : 0, () => `<w:p>${this.#section(false)}</w:p>`],
      [inBody ? 1 : 0, () => `<w:p><w:r><w:br w:type="column"/></w:r></w:p>`],
      [inBody ? 0.5 : 0, () => `<w:p><w:r><w:br w:type="page"/></w:r></w:p>`],
    ]);
  }

  #section(isLast: boolean): string {
    const columns = this.#pick([1, 1, 2, 3]);
    // Together 7200, the page's width of 8000 less its two margins of 400.
    const widths = '<w:col w:w="2400" w:space="200"/><w:col w:w="4600"/>';
    const own =
      columns === 2 && this.#random() < 0.4
        ? `<w:cols w:num="2" w:equalWidth="0">${widths}</w:cols>`
        : `<w:cols w:num="${columns}" w:space="200"/>`;
    const type = this.#pick(["continuous", "continuous", "nextPage", "nextColumn", "oddPage"]);
    const section = `<w:sectPr><w:type w:val="${type}"/><w:pgSz w:w="8000" w:h="6000"/><w:pgMar w:top="400" w:right="400" w:bottom="400" w:left="400" w:header="100" w:footer="100"/>${own}</w:sectPr>`;
    // The last section stands by itself at the end of the body, any other in the properties of the
    // paragraph that ends it.
    return isLast ? section : `<w:pPr>${section}</w:pPr>`;
  }

  #paragraph(mostWords: number, inBody = false, notes = true): string {
    const name = `${this.#paragraphs++}`;
    const maybe = (share: number, markup: string) => (this.#random() < share ? markup : "");
    const properties = [
      maybe(0.1, "<w:keepNext/>"),
      maybe(0.1, "<w:keepLines/>"),
      maybe(inBody ? 0.02 : 0, "<w:pageBreakBefore/>"),
      maybe(
        inBody ? 0.03 : 0,
        '<w:framePr w:w="900" w:hSpace="60" w:wrap="around" w:vAnchor="text" w:hAnchor="text" w:y="1"/>',
      ),
      maybe(0.3, '<w:widowControl w:val="0"/>'),
      maybe(0.2, '<w:spacing w:before="200" w:after="120"/>'),
    ];
    // Goes by the place of the frame in the list above, which has to stay the fourth.
    const isFramed = properties[3] !== "";
    const isLong = this.#words.length > MOST_WORDS;
    const count = isLong ? 1 : this.#upTo(isFramed ? 4 : mostWords);
    const runs = Array.from({ length: count }, (_, at) => {
      const word = `${name}.${at};`;
      // Listed before its note is written, so the words of that note follow it in the list, ahead
      // of the paragraph's next word.
      this.#words.push(word);
      const text = `<w:r><w:t xml:space="preserve">${word} </w:t></w:r>`;
      const mention =
        notes && !isFramed && !isLong && this.#random() < this.#noteShare ? this.#note() : "";
      // The picture is made before it is known whether it is wanted, so its wrapping takes a draw
      // each time.
      const object = inBody ? maybe(0.003, this.#picture()) : "";
      return text + mention + object;
    });
    return `<w:p><w:pPr>${properties.join("")}</w:pPr>${runs.join("")}</w:p>`;
  }

  #picture(): string {
    return anchoredPicture(
      this.#pick(['<wp:wrapSquare wrapText="bothSides"/>', "<wp:wrapTopAndBottom/>"]),
    );
  }

  #note(): string {
    const kind = this.#random() < 0.8 ? "footnote" : "endnote";
    // Ids start at 2: the first note of a kind has id 2 and place 0.
    const id = this.#notes[kind].length + 2;
    // Its place in the list comes before that of notes it could hold.
    this.#notes[kind].push("");
    // `notes` is false for all that is written here, so no note mentions another.
    const content = Array.from({ length: this.#pick([1, 1, 1, 2, 4]) }, () =>
      this.#random() < 0.06
        ? this.#table(1, false, false) + this.#paragraph(2, false, false)
        : this.#paragraph(this.#pick([3, 12, 12, 150]), false, false),
    );
    this.#notes[kind][id - 2] = `<w:${kind} w:id="${id}">${content.join("")}</w:${kind}>`;
    return `<w:r><w:${kind}Reference w:id="${id}"/></w:r>`;
  }

  #table(depth: number, inBody: boolean, notes = true): string {
    const columns = this.#upTo(3);
    const rowCount = this.#pick([1, 3, 8, 20]);
    // For each column, whether the cell of the row above belongs to a merge that can still go on.
    const open = Array.from({ length: columns }, () => false);
    const hasHeader = this.#random() < 0.2;
    const rows = Array.from({ length: rowCount }, (_, row) => {
      const cells = open.map((isOpen, column) => {
        const goesOn: boolean = isOpen && this.#random() < 0.6;
        // A cell goes on, or else starts a merge in 15 of 100 cases; tables with a header have no
        // merges.
        open[column] = goesOn || (!hasHeader && this.#random() < 0.15);
        const merge = goesOn ? "<w:vMerge/>" : open[column] ? '<w:vMerge w:val="restart"/>' : "";
        // A cell that continues a merge holds an empty paragraph and adds no words. Elsewhere a
        // nested table is followed by an empty paragraph, for a cell has to end with one.
        const content = goesOn
          ? "<w:p/>"
          : Array.from({ length: this.#pick([1, 1, 2]) }, () =>
              this.#random() < 0.08 && depth < 2
                ? `${this.#table(depth + 1, false, notes)}<w:p/>`
                : this.#paragraph(this.#pick([2, 6, 6, 80]), false, notes),
            ).join("");
        return `<w:tc><w:tcPr>${merge}</w:tcPr>${content}</w:tc>`;
      });
      const height = this.#pick(["", "", "", '<w:trHeight w:val="900"/>']);
      const cantSplit = this.#random() < 0.2 ? "<w:cantSplit/>" : "";
      const header = hasHeader && row === 0 ? "<w:tblHeader/>" : "";
      return `<w:tr><w:trPr>${cantSplit}${height}${header}</w:trPr>${cells.join("")}</w:tr>`;
    });
    const grid = open.map(() => `<w:gridCol w:w="${Math.floor(7200 / columns)}"/>`).join("");
    // Only tables that stand in the body itself float; the others do not even draw for it.
    const floats =
      inBody && this.#random() < 0.1
        ? `<w:tblpPr w:vertAnchor="${this.#pick(["text", "page"])}" w:horzAnchor="text" w:tblpX="1" w:tblpY="${this.#upTo(2000)}"/><w:tblOverlap w:val="never"/>`
        : "";
    return `<w:tbl><w:tblPr>${floats}</w:tblPr><w:tblGrid>${grid}</w:tblGrid>${rows.join("")}</w:tbl>`;
  }
}
