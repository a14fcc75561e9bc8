// All styles that bear on a text, laid over one another: the document's defaults, the
// table that the text stands in, the paragraph's style with its list, a character style,
// and what paragraph and run state themselves.

import { getOrMake } from "@orvane/core/get-or-make";
import type { ListLevel } from "../lists/numberings.ts";
import { layParagraphs, type ParagraphLook } from "./paragraph-look.ts";
import { layRuns, layStyledRuns, plainRun, type RunLook } from "./run-look.ts";
import type { ParagraphStyle, StyleSheet } from "./style-sheet.ts";

/** What a table style says about the text of a cell. */
export interface TableText {
  readonly run: RunLook;
  readonly paragraph: ParagraphLook;
}

const OLD_DEFAULT_SIZE = 10;
const MOST_LOOKS = 10_000;

export class TextCascade {
  readonly #runs = new Map<string, RunLook>();

  readonly #styles: StyleSheet;
  readonly #table: TableText | undefined;
  /** Otherwise a table wins over two values that older paragraph styles had by default. */
  readonly #paragraphWinsOverTable: boolean;

  constructor(styles: StyleSheet, table?: TableText, paragraphWinsOverTable = true) {
    this.#styles = styles;
    this.#table = table;
    this.#paragraphWinsOverTable = paragraphWinsOverTable;
  }

  inTable(table: TableText): TextCascade {
    return new TextCascade(this.#styles, table, this.#paragraphWinsOverTable);
  }

  /** Equal looks are one object, so that what is made of them is made once. */
  run(style: ParagraphStyle, direct: RunLook): RunLook {
    const own = direct === plainRun ? "" : JSON.stringify(direct);
    const key = `${style.id}\n${own}`;
    const lay = () => layRuns(this.#styledRun(style, direct.styleId), direct);
    return getOrMake(this.#runs, key, lay, MOST_LOOKS);
  }

  #styledRun(style: ParagraphStyle, characterStyle: string | undefined): RunLook {
    const { defaultRun } = this.#styles;
    const table = this.#table?.run ?? plainRun;
    const keepsTableSize =
      !this.#paragraphWinsOverTable && table.fontSize && style.run.fontSize === OLD_DEFAULT_SIZE;
    const paragraph = keepsTableSize ? { ...style.run, fontSize: undefined } : style.run;
    const character = this.#styles.characterStyle(characterStyle);
    return layStyledRuns(defaultRun, table, paragraph, character);
  }

  /** The list's own look lies right below the first one that puts the paragraph into it. */
  paragraph(
    style: ParagraphStyle,
    direct: ParagraphLook,
    level: ListLevel | undefined,
  ): ParagraphLook {
    const { defaultParagraph } = this.#styles;
    const { fromNumbering } = style;
    // Indents from below a list stay covered where a paragraph or style leaves the list again.
    const isOutOfList = !level && fromNumbering.numberingId !== undefined;
    const belowNumbering = isOutOfList
      ? { ...style.belowNumbering, indentLeft: undefined, indentFirst: undefined }
      : style.belowNumbering;
    const isOwnList = direct.numberingId !== undefined || direct.listLevel !== undefined;
    const list = level?.paragraph ?? {};
    const stated = isOwnList
      ? layParagraphs(belowNumbering, fromNumbering, list, direct)
      : layParagraphs(belowNumbering, list, fromNumbering, direct);
    const table = this.#table?.paragraph ?? {};
    const look = layParagraphs(defaultParagraph, table, stated);
    look.isLineHeightStated = stated.lineHeight !== undefined;
    const isOldDefault = stated.alignment === "left" && direct.alignment === undefined;
    if (!this.#paragraphWinsOverTable && table.alignment && isOldDefault) {
      look.alignment = table.alignment;
    }
    return look;
  }
}
