// A workbook's package and what all its sheets share: theme, styles and texts.

import { isSameSheet, quotedSheet } from "@orvane/core/formulas/sheet-names";
import type {
  CellRange,
  NamedFormula,
  RichText,
  SheetRef,
  SheetRow,
} from "@orvane/core/models/workbook";
import { type DrawingContext, drawingContext, pictureFinder } from "../drawing/drawing-context.ts";
import { plainTheme, readTheme, standardColorMap, type Theme } from "../drawing/theme.ts";
import type { OfficePackage } from "../package/office-package.ts";
import { NotOoxmlError } from "../package/parser-limits.ts";
import { unlessUnreadable } from "../source/coded-failure.ts";
import {
  attribute,
  booleanAttribute,
  child,
  childrenOf,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";
import { CellColors } from "./cell-colors.ts";
import { readFilteredRanges } from "./filtered-ranges.ts";
import { BookResults } from "./missing-results.ts";
import { readRichText } from "./rich-text.ts";
import { readRows } from "./sheet-cells.ts";
import { type NamedTable, readNamedTables, withPlaces } from "./table-references.ts";

/** Longer lists take seconds to compute anew, and are seldom filled in by half. */
const MOST_BYTES_OF_FORM = 512 * 1024;

export class WorkbookFile {
  readonly root: XmlElement;
  readonly theme: Theme;
  readonly colors: CellColors;
  readonly sheets: readonly SheetRef[];
  /** Of formulas that were stored without any. */
  readonly results = new BookResults(this);
  readonly #part: string;
  #names: readonly NamedFormula[] | undefined;

  readonly file: OfficePackage;

  constructor(file: OfficePackage) {
    this.file = file;
    const part = file.relationshipsOf("").firstPart("officeDocument");
    const root = part === undefined ? undefined : file.readXml(part);
    if (part === undefined || root?.name !== "x:workbook") {
      throw new NotOoxmlError("The package holds no workbook");
    }
    this.#part = part;
    this.root = root;
    const theme = this.readFirst("theme");
    this.theme = theme ? readTheme(theme) : plainTheme;
    this.colors = new CellColors(this.theme, this.readFirst("styles"));
    this.sheets = childrenOf(child(root, "x:sheets"), "x:sheet").map((sheet, index) => {
      const state = attribute(sheet, "state");
      return {
        name: attribute(sheet, "name") ?? `Sheet${index + 1}`,
        sheetId: numberAttribute(sheet, "sheetId") ?? index + 1,
        rId: attribute(sheet, "r:id") ?? "",
        ...((state === "hidden" || state === "veryHidden") && { state }),
      };
    });
  }

  /** Those that ask for columns of tables name their cells instead, as all formulas can. */
  get names(): readonly NamedFormula[] {
    this.#names ??= withTablePlaces(readNames(this.root), () => this.readNamedTables());
    return this.#names;
  }

  get usesDate1904(): boolean {
    return booleanAttribute(child(this.root, "x:workbookPr"), "date1904") ?? false;
  }

  /** Its author leaves them to whoever opens it. */
  get wantsResults(): boolean {
    const calculation = child(this.root, "x:calcPr");
    // Programs that compute nothing often don't say so.
    const isUnsaid = !calculation || numberAttribute(calculation, "calcId") === 0;
    return isUnsaid || this.#asksForResults;
  }

  get #asksForResults(): boolean {
    return booleanAttribute(child(this.root, "x:calcPr"), "fullCalcOnLoad") ?? false;
  }

  /** Rounded or repeated steps would come to something else here. */
  hasOldResultsOn(sheet: string): boolean {
    const calculation = child(this.root, "x:calcPr");
    const isPlain =
      booleanAttribute(calculation, "fullPrecision") !== false &&
      !booleanAttribute(calculation, "iterate");
    return this.#asksForResults && isPlain && !this.isLong(sheet);
  }

  mayBeComputed(sheet: string): boolean {
    return !this.#asksForResults && this.isLong(sheet);
  }

  /** What is stored for such a sheet holds, unless it stands for nothing. */
  isLong(sheet: string): boolean {
    const part = this.partOfSheetNamed(sheet);
    return part !== undefined && this.file.declaredBytesOf(part) > MOST_BYTES_OF_FORM;
  }

  get activeSheet(): number {
    const view = child(child(this.root, "x:bookViews"), "x:workbookView");
    return numberAttribute(view, "activeTab") ?? 0;
  }

  readSharedStrings(): RichText[] {
    const items = childrenOf(this.readFirst("sharedStrings"), "x:si");
    return items.map((item) => readRichText(item, this.colors));
  }

  firstPart(kind: string): string | undefined {
    return this.file.relationshipsOf(this.#part).firstPart(kind);
  }

  readFirst(kind: string): XmlElement | undefined {
    const part = this.firstPart(kind);
    return part === undefined ? undefined : this.file.readXml(part);
  }

  /** Undefined for a sheet that isn't there. */
  rowsOf(name: string): Iterable<SheetRow> | undefined {
    const rows = this.storedRowsOf(name);
    return rows && this.results.addTo(name, rows);
  }

  readNamedTables(): NamedTable[] {
    return readNamedTables(this);
  }

  filteredRangesOf(name: string): CellRange[] {
    const part = this.partOfSheetNamed(name);
    return part === undefined ? [] : readFilteredRanges(this.file, part);
  }

  /** Some of their formulas may lack results. */
  storedRowsOf(name: string): Iterable<SheetRow> | undefined {
    const part = this.partOfSheetNamed(name);
    if (part === undefined) return undefined;
    return readRows(this.file.readLongXml(part, "x:sheetData", { item: "row" }).children, this);
  }

  /** Undefined for a sheet that the package does not have. */
  partOfSheet({ rId }: SheetRef): string | undefined {
    return this.file.relationshipsOf(this.#part).partOf(rId);
  }

  partOfSheetNamed(name: string): string | undefined {
    const sheet = this.sheets.find((one) => isSameSheet(one.name, name));
    return sheet && this.partOfSheet(sheet);
  }

  /** What a range on one of the sheets is called on all others. */
  fullRange(range: string, sheetPart: string): string {
    const own = this.sheets.find((sheet) => this.partOfSheet(sheet) === sheetPart);
    return range.includes("!") ? range : `${quotedSheet(own?.name ?? "")}!${range}`;
  }

  drawingContextOf(part: string): DrawingContext {
    return drawingContext(this.theme, standardColorMap, pictureFinder(this.file, part));
  }
}

function withTablePlaces(
  names: readonly NamedFormula[],
  readTables: () => readonly NamedTable[],
): readonly NamedFormula[] {
  const mayAskForTable = ({ formula }: NamedFormula) => /[\p{L}\p{N}_.]\[/u.test(formula);
  if (!names.some(mayAskForTable)) return names;
  const tables = unlessUnreadable(readTables);
  const nowhere = { row: 0, col: 0 };
  return names.map((name) =>
    mayAskForTable(name)
      ? { ...name, formula: withPlaces(name.formula, "", nowhere, tables) }
      : name,
  );
}

function readNames(root: XmlElement): NamedFormula[] {
  const definitions = childrenOf(child(root, "x:definedNames"), "x:definedName");
  return definitions.flatMap((definition) => {
    const name = attribute(definition, "name") ?? "";
    const sheet = numberAttribute(definition, "localSheetId");
    // Those of the program itself name filters and printed pages.
    if (name === "" || name.startsWith("_xlnm.")) return [];
    return [{ name, formula: definition.text, ...(sheet !== undefined && { sheet }) }];
  });
}
