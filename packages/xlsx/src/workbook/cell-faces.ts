// The faces in which the cells of a workbook are set. They are fetched before cells are measured,
// and each is large: a workbook in one font seldom needs more than its upright face.

import { type FontNeed, loadStandInFonts } from "@orvane/core/fonts/stand-in-fonts";
import type { CellFont, RichText, WorkbookModel, Worksheet } from "@orvane/core/models/workbook";
import type { SentUnit } from "./packed-source.ts";

/** Numbers and headings are written with these in any case. */
const usualCharacters = String.fromCharCode(...Array.from({ length: 95 }, (_, at) => 32 + at));

/** What a rule, a table or a part of a text makes of the font of its cell. */
type FontChange = Partial<CellFont> | undefined;

export class CellFaces {
  readonly #fonts: readonly CellFont[];
  /** Fonts come in parts, for some characters each. */
  readonly #characters: string;
  readonly #asked = new Set<string>();
  readonly #first: readonly FontChange[];

  constructor({ styles, sharedStrings }: WorkbookModel) {
    const used = new Set(styles.cellXfs.map(({ fontId }) => fontId));
    this.#fonts = styles.fonts.filter((_, index) => index === 0 || used.has(index));
    const others = sharedStrings.flatMap(({ text }) => text.match(/[^\x20-\x7e]/gu) ?? []);
    this.#characters = usualCharacters + [...new Set(others)].join("");
    this.#first = [...styles.dxfs.map(({ font }) => font), ...sharedStrings.flatMap(fontsOfParts)];
  }

  /** What any sheet may ask for. Cells themselves are read only with their sheets. */
  needs(): FontNeed[] {
    return this.#needsFor([undefined, ...this.#first]);
  }

  /** Ends when what has come of a sheet can be measured as it will be shown. */
  async loadFor(unit: SentUnit): Promise<void> {
    const needs = this.#needsFor(changesIn(unit));
    if (needs.length > 0) await loadStandInFonts(needs);
  }

  /** Those that nobody has asked for yet. */
  #needsFor(changes: readonly FontChange[]): FontNeed[] {
    const needs: FontNeed[] = [];
    const ask = (name: string, bold: boolean | undefined, italic: boolean | undefined) => {
      const key = `${bold} ${italic} ${name}`;
      if (this.#asked.has(key)) return;
      this.#asked.add(key);
      const isSaid = bold !== undefined && italic !== undefined;
      needs.push({ families: [name], text: this.#characters, ...(isSaid && { bold, italic }) });
    };
    const ofAllFonts = new Map<string, FontChange>();
    for (const change of changes) {
      const { name, bold, italic } = change ?? {};
      if (name === undefined) ofAllFonts.set(`${bold} ${italic}`, change);
      else ask(name, bold, italic);
    }
    for (const { bold, italic } of [...ofAllFonts.values()].map((change) => change ?? {}))
      for (const font of this.#fonts) ask(font.name, bold ?? font.bold, italic ?? font.italic);
    return needs;
  }
}

function fontsOfParts({ runs = [] }: RichText): FontChange[] {
  return runs.map(({ font }) => font);
}

function changesIn(unit: SentUnit): FontChange[] {
  switch (unit.kind) {
    case "begun":
      return tableFonts(unit.worksheet);
    case "finished":
      return [];
    case "packed":
    case "rows": {
      const cells =
        unit.kind === "rows" ? unit.rows.flatMap((row) => row.cells) : unit.packed.others;
      return cells.flatMap(({ value }) => (value.type === "text" ? fontsOfParts(value) : []));
    }
  }
}

function tableFonts({ tables = [] }: Worksheet): FontChange[] {
  return tables.flatMap(({ parts }) => parts.map(({ font }) => font));
}
