// The faces in which the cells of a workbook are set. They are fetched before cells are measured,
// and each is large: a workbook in one font seldom needs more than its upright face.

import { formatCellNumber } from "@orvane/core/excel-number-format/format-number";
import type { FontNeed } from "@orvane/core/fonts/stand-in-fonts";
import type { CellFont, RichText, WorkbookModel, Worksheet } from "@orvane/core/models/workbook";
import type { SentUnit } from "./packed-source.ts";

/** Numbers and headings are written with these in any case. */
const usualCharacters = Array.from({ length: 95 }, (_, at) => 32 + at);

/** What a rule, a table or a part of a text makes of the font of its cell. */
type FontChange = Partial<CellFont> | undefined;
/** Without a word, the cell's own font counts. */
type Said = boolean | undefined;

const faceKey = ({ name, bold, italic }: Partial<CellFont>) => `${bold} ${italic} ${name}`;

export class CellFaces {
  readonly #fonts: readonly CellFont[];
  /** By their codes: a sheet may have a million texts. Fonts come in parts, for some each. */
  readonly #characters = new Set(usualCharacters);
  readonly #asked = new Map<string, Omit<FontNeed, "text">>();
  readonly #first: readonly FontChange[];
  /** A cell may be bold by its table, and slanted by a rule. */
  readonly #bold = new Set<Said>([undefined]);
  readonly #italic = new Set<Said>([undefined]);

  constructor({ styles, sharedStrings }: WorkbookModel, regionalFormat: string) {
    const used = new Set(styles.cellXfs.map(({ fontId }) => fontId));
    const fonts = styles.fonts.filter((_, index) => index === 0 || used.has(index));
    this.#fonts = [...new Map(fonts.map((font) => [faceKey(font), font])).values()];
    this.#addCharacters([
      ...sharedStrings.map(({ text }) => text),
      // Formats write units, and some the names of months.
      ...styles.numFmts.flatMap(({ formatCode }) => [
        formatCode,
        formatCellNumber(1, formatCode, false, regionalFormat).text,
      ]),
      ...styles.dxfs.map(({ numberFormat = "" }) => numberFormat),
    ]);
    this.#first = [...styles.dxfs.map(({ font }) => font), ...sharedStrings.flatMap(fontsOfParts)];
  }

  /** What any sheet may ask for. Cells themselves are read only with their sheets. */
  needs(): FontNeed[] {
    return this.#needsFor(this.#first);
  }

  /** What has come of a sheet can be measured as it will be shown once these are there. */
  needsOf(unit: SentUnit): FontNeed[] {
    const texts = textsIn(unit);
    const text = this.#addCharacters(texts.map((own) => own.text));
    const needs = text ? Array.from(this.#asked.values(), (face) => ({ ...face, text })) : [];
    const changes = [...fontsIn(unit), ...texts.flatMap(fontsOfParts)];
    if (changes.length > 0) needs.push(...this.#needsFor(changes));
    return needs;
  }

  /** Gives back those that no text before had. */
  #addCharacters(texts: readonly string[]): string {
    let added = "";
    for (const text of texts) {
      for (let at = 0; at < text.length; at++) {
        const code = text.codePointAt(at)!;
        if (code > 0xffff) at += 1;
        if (this.#characters.has(code)) continue;
        this.#characters.add(code);
        added += String.fromCodePoint(code);
      }
    }
    return added;
  }

  /** Those that nobody has asked for yet. */
  #needsFor(changes: readonly FontChange[]): FontNeed[] {
    const needs: FontNeed[] = [];
    const text = Array.from(this.#characters, (code) => String.fromCodePoint(code)).join("");
    const ask = (name: string, bold: Said, italic: Said) => {
      const key = faceKey({ name, bold, italic });
      if (this.#asked.has(key)) return;
      const isSaid = bold !== undefined && italic !== undefined;
      const face = { families: [name], ...(isSaid && { bold, italic }) };
      this.#asked.set(key, face);
      needs.push({ ...face, text });
      // It tells how far apart the lines of the others stand.
      ask(name, false, false);
    };
    for (const { name, bold, italic } of changes.map((change) => change ?? {})) {
      if (name !== undefined) ask(name, bold, italic);
      else {
        this.#bold.add(bold);
        this.#italic.add(italic);
      }
    }
    for (const bold of this.#bold)
      for (const italic of this.#italic)
        for (const font of this.#fonts) ask(font.name, bold ?? font.bold, italic ?? font.italic);
    return needs;
  }
}

function fontsOfParts({ runs = [] }: RichText): FontChange[] {
  return runs.map(({ font }) => font);
}

/** Texts that many cells share come with the workbook. */
function textsIn(unit: SentUnit): readonly RichText[] {
  if (unit.kind !== "packed" && unit.kind !== "rows") return [];
  const cells = unit.kind === "rows" ? unit.rows.flatMap((row) => row.cells) : unit.packed.others;
  return cells.flatMap(({ value }) => (value.type === "text" ? [value] : []));
}

function fontsIn(unit: SentUnit): readonly FontChange[] {
  return unit.kind === "begun" ? [...tableFonts(unit.worksheet), ...ruleFonts(unit.worksheet)] : [];
}

function tableFonts({ tables = [] }: Worksheet): FontChange[] {
  return tables.flatMap(({ parts }) => parts.map(({ font }) => font));
}

/** Most rules share their looks with others of the workbook. Newer ones have their own. */
function ruleFonts({ conditionalFormats }: Worksheet): FontChange[] {
  return conditionalFormats.map(({ rule }) => ("change" in rule ? rule.change?.font : undefined));
}
