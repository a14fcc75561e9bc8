// A document leaves its worker in pieces, so that none takes long to read: first all but its
// body, then its blocks, and the rows of a long table a few at a time.

import type { Block } from "./word-document.ts";
import type { SectionBreak } from "./word-section.ts";
import type { TableRow } from "./word-tables.ts";

export interface DocumentPiece {
  /** They go on in the last table that came before them. */
  readonly rows?: readonly TableRow[];
  readonly body: readonly Block[];
  /** So much text is known to come that the first page is better shown before it. */
  readonly isFollowed?: boolean;
  /** What ends the section that it comes in, unless that is the last one. */
  readonly openSection?: SectionBreak | undefined;
}

/** Puts the body together again. */
export class DocumentBody {
  readonly blocks: Block[] = [];
  /** The rows of the last table, once others have followed them. */
  #rows: TableRow[] | undefined;

  add({ rows = [], body }: DocumentPiece): void {
    const last = this.blocks.at(-1);
    if (rows.length > 0 && last?.type === "table") {
      if (!this.#rows) {
        this.#rows = [...last.rows];
        this.blocks[this.blocks.length - 1] = { ...last, rows: this.#rows };
      }
      for (const row of rows) this.#rows.push(row);
    }
    if (body.length > 0) this.#rows = undefined;
    for (const block of body) this.blocks.push(block);
  }
}
