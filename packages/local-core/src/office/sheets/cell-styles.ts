// The looks of a sheet's cells. Each is written once, and cells name it by its number.

import { getOrMake } from "@orvane/core/get-or-make";
import { escapeXml, schemas } from "../package.ts";
import type { NumberLook } from "./number-looks.ts";

/**
 * Styles are told apart by their JSON, so callers should build them with the same order of
 * properties; another order gives a second entry with the same look.
 */
export interface CellStyle {
  readonly look: NumberLook;
  readonly font: "plain" | "bold" | "link" | "header";
  readonly side: "left" | "center" | "right";
  readonly isWrapped?: boolean;
  /** Its row has several lines, which are read from the first on. */
  readonly isTall?: boolean;
  /** The first of the lines that sum up stands below a rule. */
  readonly line: "row" | "total" | "none";
}

const accent = "3C50E0";

/**
 * The XML that stands before size and colour in a font. A key added here also needs a place in
 * fontNames.
 */
const fonts = {
  plain: "",
  bold: "<b/>",
  link: "<u/>",
  header: "<b/>",
} as const;
const fontColors: Readonly<Partial<Record<CellStyle["font"], string>>> = {
  link: accent,
  header: "FFFFFF",
};
/**
 * The position is the fontId in the file. "plain" has to stay first, as the style of empty cells
 * names font 0.
 */
const fontNames = ["plain", "bold", "link", "header"] as const;
/**
 * The position is the borderId, so this order must match that of the borders written out in xml.
 */
const lines = ["none", "row", "total"] as const;

/** Below these numbers, formats are those that every program has. */
const FIRST_OWN_FORMAT = 164;

/**
 * Collects styles while cells are written. The xml has to be read after the last indexOf, or cells
 * would name styles that the file lacks.
 */
export class CellStyles {
  readonly #styles = new Map<string, number>();
  readonly #formats = new Map<string, number>();
  /** The first one is that of all cells in which nothing stands yet. */
  readonly #written = ['<xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/>'];

  indexOf(style: CellStyle): number {
    const key = JSON.stringify(style);
    const known = this.#styles.get(key);
    if (known !== undefined) return known;
    // Taken before the push, so it is the place that the new entry gets. The first style asked for
    // is 1, as 0 is already there.
    const index = this.#written.length;
    this.#styles.set(key, index);
    this.#written.push(this.#xmlOf(style));
    return index;
  }

  #xmlOf({ look, font, side, line, isWrapped, isTall }: CellStyle): string {
    const isHeader = font === "header";
    // Centred cells get no indent, which belongs to text that starts at a side.
    const alignment = [
      `horizontal="${side}"`,
      `vertical="${isTall ? "top" : "center"}"`,
      ...(isWrapped ? ['wrapText="1"'] : []),
      ...(side === "center" ? [] : ['indent="1"']),
    ].join(" ");
    // Fill 2 is the accent colour of headers; spreadsheet programs keep fills 0 and 1 for
    // themselves, which is why xml writes "none" and "gray125" first.
    return `<xf numFmtId="${this.#formatOf(look)}" fontId="${fontNames.indexOf(font)}" fillId="${isHeader ? 2 : 0}" borderId="${lines.indexOf(line)}" xfId="0" applyNumberFormat="1" applyFont="1" applyFill="1" applyBorder="1" applyAlignment="1"><alignment ${alignment}/></xf>`;
  }

  /**
   * A number is the id of a built-in format and is used as it is. A text is a format code: the
   * first new one gets 164, the next 165, and a repeated one its old id.
   */
  #formatOf(look: NumberLook): number {
    if (typeof look === "number") return look;
    return getOrMake(this.#formats, look, () => FIRST_OWN_FORMAT + this.#formats.size);
  }

  get xml(): string {
    const formats = [...this.#formats].map(
      ([code, id]) => `<numFmt numFmtId="${id}" formatCode="${escapeXml(code)}"/>`,
    );
    const fontXml = fontNames.map((name) => {
      const color = fontColors[name];
      return `<font>${fonts[name]}<sz val="11"/>${color ? `<color rgb="FF${color}"/>` : ""}<name val="Calibri"/><family val="2"/></font>`;
    });
    // The order of these parts is fixed by the format. Without own formats, numFmts is left out
    // altogether.
    return `<styleSheet xmlns="${schemas}/spreadsheetml/2006/main">${formats.length > 0 ? `<numFmts count="${formats.length}">${formats.join("")}</numFmts>` : ""}<fonts count="${fontXml.length}">${fontXml.join("")}</fonts><fills count="3"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill><fill><patternFill patternType="solid"><fgColor rgb="FF${accent}"/></patternFill></fill></fills><borders count="3"><border/><border><bottom style="thin"><color rgb="FFE4E6F0"/></bottom></border><border><top style="medium"><color rgb="FF${accent}"/></top></border></borders><cellStyleXfs count="1"><xf/></cellStyleXfs><cellXfs count="${this.#written.length}">${this.#written.join("")}</cellXfs><cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles></styleSheet>`;
  }
}
