// What the cells of all sheets share: their looks, texts and number formats.

import { shortDateCode } from "@orvane/core/excel-number-format/built-in-dates";
import { builtInFormat } from "@orvane/core/excel-number-format/built-in-formats";
import { formatCellNumber, formatCellText } from "@orvane/core/excel-number-format/format-number";
import type { TextFill } from "@orvane/core/excel-number-format/formatted-text";
import { generalCellText, isGeneralCode } from "@orvane/core/excel-number-format/general-section";
import { numberColor } from "@orvane/core/excel-number-format/section-choice";
import { type CjkLanguage, cjkLanguageOfFamily } from "@orvane/core/fonts/cjk-language";
import { NamedFormulas } from "@orvane/core/formulas/named-formulas";
import { storedValue } from "@orvane/core/formulas/stored-value";
import type { Value } from "@orvane/core/formulas/values";
import type {
  CellBorders,
  CellChange,
  CellFill,
  CellFont,
  CellFormat,
  CellValue,
  RichText,
  WorkbookModel,
} from "@orvane/core/models/workbook";
import { numberSeparators } from "@orvane/core/number-symbols/separators";

export interface CellLook {
  readonly format: CellFormat;
  readonly font: CellFont;
  readonly fill: CellFill;
  readonly borders: CellBorders;
  readonly numberFormat: string;
}

export interface CellText extends RichText {
  /** Where the cell does not say how it is aligned. */
  readonly side: "left" | "center" | "right";
  /** The colour that the number format asks for. */
  readonly color?: string;
  /** Numbers are never cut. */
  readonly isNumber?: boolean;
  /** Numbers may lose decimals. This gives the text in so many characters. */
  readonly shorter?: (room: number) => string | undefined;
  /** What is repeated until the text is as wide as its cell. */
  readonly fill?: TextFill;
}

export class CellBook {
  readonly #model: WorkbookModel;
  readonly #looks = new Map<number, CellLook>();
  readonly #fonts: readonly CellFont[];
  readonly #language: CjkLanguage | undefined;
  readonly #numberFormats: ReadonlyMap<number, string>;
  readonly painted = new PaintedTexts(this);
  readonly names: NamedFormulas;

  readonly regionalFormat: string;

  constructor(model: WorkbookModel, regionalFormat: string) {
    this.regionalFormat = regionalFormat;
    this.#model = model;
    this.#language = languageOf(model.styles.fonts);
    this.#fonts = inOneLanguage(model.styles.fonts, this.#language);
    this.names = new NamedFormulas(model.workbook.names ?? [], model.workbook.sheets);
    this.#numberFormats = new Map(
      model.styles.numFmts.map(({ numFmtId, formatCode }) => [numFmtId, formatCode]),
    );
  }

  lookOf(styleIndex = 0): CellLook {
    const known = this.#looks.get(styleIndex);
    if (known) return known;
    const { cellXfs, fills, borders } = this.#model.styles;
    const format = cellXfs[styleIndex] ?? cellXfs[0]!;
    const look: CellLook = {
      format,
      font: this.#fonts[format.fontId] ?? this.#fonts[0]!,
      fill: fills[format.fillId] ?? fills[0]!,
      borders: borders[format.borderId] ?? borders[0]!,
      numberFormat: this.#numberFormats.get(format.numFmtId) ?? this.#builtIn(format.numFmtId),
    };
    this.#looks.set(styleIndex, look);
    return look;
  }

  /** Two of them show dates as the reader's country writes them. */
  #builtIn(id: number): string {
    if (id === 14) return shortDateCode(this.regionalFormat);
    if (id === 22) return `${shortDateCode(this.regionalFormat)} h:mm`;
    return builtInFormat(id, this.#language);
  }

  /** The change that a conditional format makes. */
  changeOf(dxfId: number | undefined): CellChange {
    return (dxfId === undefined ? undefined : this.#model.styles.dxfs[dxfId]) ?? {};
  }

  get usesDate1904(): boolean {
    return this.#model.workbook.date1904 ?? false;
  }

  /** What formulas reckon with. */
  valueOf(value: CellValue): Value {
    return storedValue(value, this.#model.sharedStrings);
  }

  textOf(
    value: CellValue,
    { numberFormat, format }: Pick<CellLook, "numberFormat"> & Partial<CellLook>,
  ): CellText | undefined {
    switch (value.type) {
      case "text":
        return writtenText(value, numberFormat);
      case "shared":
        return writtenText(this.#model.sharedStrings[value.si] ?? { text: "" }, numberFormat);
      case "boolean": {
        const [yes, no] = format?.hasCheckBox ? ["☑", "☐"] : ["TRUE", "FALSE"];
        const text = value.boolean ? yes! : no!;
        // A format can only hide it, as authors do below check boxes.
        return formatCellText(text, numberFormat).text === ""
          ? undefined
          : { text, side: "center" };
      }
      case "error":
        return { text: value.error, side: "center" };
      case "number":
        return this.#numberText(value.number, numberFormat);
      case "empty":
        return undefined;
    }
  }

  #numberText(number: number, code: string): CellText {
    const { date1904 } = this.#model.workbook;
    if (isGeneralCode(code)) {
      const { decimal } = numberSeparators(this.regionalFormat);
      const shorter = (room?: number) => generalCellText(number, decimal, room);
      return { text: shorter() ?? "", side: "right", isNumber: true, shorter };
    }
    const shown = formatCellNumber(number, code, date1904, this.regionalFormat);
    const color = numberColor(number, code);
    // A day before the first one, or a number that no condition meets, looks like one that has
    // no room.
    const fill = shown.text === "#" ? { text: "#", at: 1 } : shown.fill;
    return {
      text: shown.text,
      side: code === "@" ? "left" : "right",
      isNumber: true,
      ...(fill && { fill }),
      ...(color?.startsWith("#") && { color }),
    };
  }
}

function languageOf(fonts: readonly CellFont[]): CjkLanguage | undefined {
  return fonts
    .map(({ name, cjkLanguage }) => cjkLanguageOfFamily(name) ?? cjkLanguage)
    .find((known) => known !== undefined);
}

/** Workbooks name a country with some of their fonts, and mean it for Chinese text in all. */
function inOneLanguage(
  fonts: readonly CellFont[],
  language: CjkLanguage | undefined,
): readonly CellFont[] {
  return language ? fonts.map((font) => ({ cjkLanguage: language, ...font })) : fonts;
}

function writtenText(written: RichText, numberFormat: string): CellText {
  const formatted = formatCellText(written.text, numberFormat);
  const hasOwnRuns = formatted.text === written.text && !formatted.fill;
  return { ...(hasOwnRuns && written), ...formatted, side: "left" };
}

/** More than a window shows. */
const MOST_TEXTS = 20_000;

/**
 * The texts of numbers for those who paint them, again and again as a sheet is scrolled. Whoever
 * reads each cell once asks the cell book itself, which keeps none of them.
 */
class PaintedTexts {
  readonly #cells: Pick<CellBook, "textOf">;
  /** Formatted once for each format: nearly all cells keep theirs. */
  readonly #known = new Map<
    CellValue,
    { readonly code: string; readonly text: CellText | undefined }
  >();

  constructor(cells: Pick<CellBook, "textOf">) {
    this.#cells = cells;
  }

  textOf(value: CellValue, look: Pick<CellLook, "numberFormat">): CellText | undefined {
    if (value.type !== "number") return this.#cells.textOf(value, look);
    const known = this.#known.get(value);
    if (known?.code === look.numberFormat) return known.text;
    const text = this.#cells.textOf(value, look);
    if (this.#known.size >= MOST_TEXTS) this.#known.clear();
    this.#known.set(value, { code: look.numberFormat, text });
    return text;
  }
}
