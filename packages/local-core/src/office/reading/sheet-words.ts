// A workbook in words, cell by cell: "A2: Oak; B2: $3.00 (=B1*2)". Numbers and dates read as
// people see them; formulas, remarks and what is hidden are told as well.

import type {
  CellComment,
  CellFont,
  CellLink,
  CellValue,
  RichText,
  SheetCell,
  SheetObject,
  SheetRow,
  WorkbookModel,
  Worksheet,
  WorksheetUnit,
} from "@orvane/core/models/workbook";
import { isWebOrMail } from "@orvane/core/web-or-mail";
import { chartText } from "@orvane/parsers/markdown/chart-text";
import { pictureText } from "@orvane/parsers/markdown/markdown-text";
import { numberText } from "@orvane/parsers/markdown/number-text";
import { readableSigns } from "@orvane/parsers/markdown/readable-signs";
import type { PageTexts } from "@orvane/parsers/xlsx/page-texts";
import { CellBook, type CellLook } from "@orvane/xlsx/sheet/cell-book";
import { ConditionalLooks } from "@orvane/xlsx/sheet/conditional-looks";
import { SheetFormulas } from "@orvane/xlsx/sheet/sheet-formulas";
import { movedFormula } from "../sheets/formulas/moved-formula.ts";
import { readableFormula } from "../sheets/formulas/stored-formula.ts";
import { columnName } from "../sheets/sheet.ts";

/**
 * What sheetWords needs of a file, whatever its format. The pieces of a sheet have to come in
 * order: "begun" first, as hidden columns, comments and rules are taken from it before any row is
 * told, then the rows, and "finished" last, as rows that wait for rules are told only then.
 */
export interface WorkbookSource {
  readFrame(): WorkbookModel;
  readPieces(sheet: number): Iterable<WorksheetUnit>;
  readPageTexts(sheet: number): PageTexts | undefined;
}

/** Only who knows the author's country can tell 3/4/2026 from 4/3/2026. */
const unclearDate = /(?<![dm])(?:d{1,2}\\?[/-]m{1,2}|m{1,2}\\?[/-]d{1,2})\\?[/-]y+/i;

/**
 * Works only as far as its caller asks: sheets are read one after the other, and whoever stops
 * early leaves the later ones unread.
 */
export function* sheetWords(source: WorkbookSource): Generator<string> {
  const book = source.readFrame();
  const cells = new CellBook(book, "en-US");
  const names = book.workbook.sheets.map(
    ({ name, state }) => name + (state && state !== "visible" ? " (hidden)" : ""),
  );
  // A long sheet would leave it open whether others follow.
  if (names.length > 1) yield `Sheets: ${names.join("; ")}`;
  for (const [index, name] of names.entries()) {
    yield `## ${name}`;
    // These start anew for each sheet, so that nothing of one sheet is told of the next.
    let hidden: ReadonlySet<number> = new Set();
    let links: readonly CellLink[] = [];
    let comments: readonly CellComment[] = [];
    let texts: readonly string[] = [];
    /** Cells that show where they lead. */
    const addresses = new Set<string>();
    let looks: ConditionalLooks | undefined;
    // Besides giving the text, this notes addresses that are seen in cells. The links can
    // therefore be told only after all rows have gone through it. It asks for looks at each call,
    // so rows that waited get the rules that were opened meanwhile.
    const textOf = (cell: SheetCell) => {
      const own = cells.lookOf(cell.styleIndex);
      const look = looks?.lookAt(cell.row, cell.col, cell, own) ?? own;
      const text = cellText(cell, book, look);
      if (isWebOrMail(text)) addresses.add(text);
      return text;
    };
    let isDamaged = false;
    // One reader for each sheet, as a group's number must not find the first formula of another
    // sheet.
    const formulaOf = formulaReader();
    const wordsOf = (rows: readonly SheetRow[]) =>
      rows.flatMap((row) => rowWords(row, hidden, formulaOf, textOf)).join("\n");
    /** The sheet has rules that change what is read. They may ask for any of its cells. */
    let ruled: Worksheet | undefined;
    const waiting: (readonly SheetRow[])[] = [];
    for (const unit of source.readPieces(index)) {
      if (unit.kind === "begun") {
        hidden = hiddenColumns(unit.worksheet);
        links = unit.worksheet.links ?? [];
        comments = unit.worksheet.comments ?? [];
        // Without such rules each batch of rows is told as it comes; with them, all rows are held
        // in memory until the end of the sheet.
        ruled = changesTexts(unit.worksheet, cells) ? unit.worksheet : undefined;
      } else if (unit.kind === "finished") {
        isDamaged = unit.added.parseError !== undefined;
        texts = writtenTexts(unit.added.objects ?? [], comments);
        // Has to come before the waiting rows are put into words, or they would be told in their
        // own formats. What came at the end of the sheet takes precedence over what was known at
        // its beginning.
        if (ruled) looks = openLooks({ ...ruled, ...unit.added, rows: waiting.flat() }, cells);
        for (const rows of waiting) yield wordsOf(rows);
        yield* afterRows(unit.added);
      } else if (ruled) waiting.push(unit.rows);
      else yield wordsOf(unit.rows);
    }
    // The reason has been told after the rows already; header, boxes, links and comments of such a
    // sheet are left out.
    if (isDamaged) continue;
    const { header = "", footer = "" } = source.readPageTexts(index) ?? {};
    const around = [header && `[Header: ${header}]`, footer && `[Footer: ${footer}]`];
    // Columns of cells count from 1, while columnName counts from 0.
    const remarks = comments.flatMap(({ row, col, messages }) =>
      messages.map(
        ({ author, text }) =>
          `[comment on ${columnName(col - 1)}${row}${author ? ` by ${author}` : ""}: ${text}]`,
      ),
    );
    const boxes = texts.map((text) => `[text box: ${text}]`);
    const others = [...around, ...boxes, ...linkWords(links, addresses), ...remarks].filter(
      (one) => one !== "",
    );
    if (others.length > 0) yield others.join("\n");
  }
}

const withoutBlanks = (text: string) => text.replace(/\s+/g, "");

/** What is written on shapes. Comments that always stand open are among these, with their author. */
const writtenTexts = (
  objects: readonly SheetObject[],
  comments: readonly CellComment[],
): readonly string[] => {
  // A box may repeat a comment with or without its author, and with other line breaks. For "first"
  // by Ann, both "first" and "Ann:\nfirst" are dropped, while a box that says more than the
  // comment stays.
  const told = new Set(
    comments.flatMap(({ messages }) =>
      messages.flatMap(({ author, text }) => [text, `${author}:${text}`].map(withoutBlanks)),
    ),
  );
  return objects.flatMap(({ elements }) =>
    elements.flatMap((element) => {
      // Elements that aren't shapes, or have no text, give no paragraphs and so an empty text,
      // which is dropped below.
      const { paragraphs = [] } = (element.type === "shape" && element.textBody) || {};
      const lines = paragraphs.map(({ runs }) =>
        runs
          .map((run) =>
            run.type === "text" ? readableSigns(run.text, run.fontFamily, run.fontFamilySym) : "\n",
          )
          .join(""),
      );
      const text = lines.join("\n").trim();
      return text === "" || told.has(withoutBlanks(text)) ? [] : [text];
    }),
  );
};

/** Colours aren't told. */
const changesTexts = ({ conditionalFormats }: Worksheet, cells: CellBook): boolean =>
  conditionalFormats.some(({ rule }) => {
    if (rule.kind === "scale" || rule.kind === "bar" || rule.kind === "icons") return false;
    // A change that the rule itself carries goes before the one its dxfId points to.
    const { numberFormat, font } = rule.change ?? cells.changeOf(rule.dxfId);
    return numberFormat !== undefined || font?.strike;
  });

/** For each sheet: the whole file has to be read in some seconds. */
const MOST_MS_OF_RULES = 2000;

function openLooks(worksheet: Worksheet, cells: CellBook): ConditionalLooks {
  const looks = new ConditionalLooks(worksheet, cells, new SheetFormulas(worksheet, cells));
  looks.grantTime(MOST_MS_OF_RULES);
  return looks;
}

const linkWords = (links: readonly CellLink[], shown: ReadonlySet<string>): readonly string[] =>
  links.flatMap(({ range, target }) => {
    const address = target.kind === "external" ? target.url : target.ref;
    const isShown = shown.has(address) || shown.has(address.replace(/\/$/, ""));
    const place = `${columnName(range.startCol - 1)}${range.startRow}`;
    return isShown ? [] : [`[link on ${place}: ${address}]`];
  });

function hiddenColumns({ colWidths }: Worksheet): ReadonlySet<number> {
  // A width of 0 stands for a hidden column. The keys of an object are strings, and have to be
  // numbers to be found by cell.col.
  return new Set(
    Object.entries(colWidths).flatMap(([column, width]) => (width === 0 ? [Number(column)] : [])),
  );
}

/**
 * Tells what is known only once the rows are through. Texts on shapes aren't among it, as they are
 * told later, beside the comments.
 */
function* afterRows(added: Partial<Worksheet>): Generator<string> {
  const { objects = [], parseError, isCut } = added;
  if (parseError) yield `(This sheet can't be read: ${parseError})`;
  if (isCut) yield "(The sheet has more rows.)";
  for (const element of objects.flatMap(({ elements }) => elements)) {
    if (element.type === "chart") yield chartText(element.chart);
    if (element.type === "picture") yield pictureText(element.description);
  }
}

/** Copied formulas are stored once. */
function formulaReader(): (cell: SheetCell) => string | undefined {
  // The cell with the written formula, by the number of its group. Rows have to come in their
  // order, since a copy finds its formula only after that cell was read; otherwise it is told by
  // its value alone.
  const firsts = new Map<number, SheetCell>();
  return (cell) => {
    const { formula, formulaGroup, row, col } = cell;
    if (formulaGroup === undefined) return formula;
    if (formula) firsts.set(formulaGroup, cell);
    const first = firsts.get(formulaGroup);
    // From A2 to A3 the formula moves by 0 columns and 1 row: B2 becomes B3, and $C$1 stays. The
    // first cell itself moves by nothing.
    return first?.formula && movedFormula(first.formula, col - first.col, row - first.row);
  };
}

function rowWords(
  row: SheetRow,
  hidden: ReadonlySet<number>,
  formulaOf: (cell: SheetCell) => string | undefined,
  textOf: (cell: SheetCell) => string,
): string[] {
  const cells = row.cells.flatMap((cell) => {
    const shown = textOf(cell);
    const written = formulaOf(cell);
    const formula = written ? `=${readableFormula(written)}` : "";
    // Cells that have only a look are left out. A row without any other cells gives no line at
    // all, not even that it is hidden.
    if (shown === "" && formula === "") return [];
    const note = hidden.has(cell.col) ? " (hidden column)" : "";
    const nothing = cell.value.type === "empty" ? "no result" : "shows nothing";
    // With both, "2.50 € (=B2*2)"; with a value alone, just that; with a formula alone, the
    // formula and why no value stands beside it.
    const value = shown && formula ? `${shown} (${formula})` : shown || `${formula} (${nothing})`;
    return [`${columnName(cell.col - 1)}${cell.row}: ${value}${note}`];
  });
  return cells.length === 0 ? [] : [`${cells.join("; ")}${row.hidden ? " (hidden row)" : ""}`];
}

/** A price that is struck out holds no longer. */
const struck = (text: string, isStruck: boolean | undefined): string =>
  isStruck && text.trim() !== "" ? `~~${text}~~` : text;

/**
 * A text without runs counts as one run. What a run leaves open comes from the cell's font, but a
 * strike of false is an answer and stays: in a struck cell, such a run isn't struck.
 */
const richWords = ({ text, runs = [{ text }] }: RichText, font: CellFont): string =>
  runs
    .map(({ text: own, font: { name = font.name, strike = font.strike } = {} }) =>
      struck(readableSigns(own, name), strike),
    )
    .join("");

function cellText({ value }: SheetCell, book: WorkbookModel, look: CellLook): string {
  const { font, numberFormat } = look;
  if (value.type === "text") return richWords(value, font);
  // An index that the shared texts don't have reads as an empty text.
  if (value.type === "shared") return richWords(book.sharedStrings[value.si] ?? { text: "" }, font);
  // "dd/mm/yyyy;@" becomes "yyyy-mm-dd;@", and so does a code whose slashes have a backslash
  // before them. "mmm-dd-yyyy" stays, as three letters name the month and leave no doubt. Only the
  // code changes, never the number.
  const code = numberFormat.replace(unclearDate, "yyyy-mm-dd");
  return struck(valueText(value, code, book.workbook.date1904), font.strike);
}

function valueText(
  value: Exclude<CellValue, { type: "text" | "shared" }>,
  code: string,
  date1904: boolean | undefined,
): string {
  // There is no default, so that a new kind of value is noticed by the type check instead of being
  // told as nothing.
  switch (value.type) {
    case "number":
      return numberText(value.number, code, date1904);
    case "boolean":
      return value.boolean ? "TRUE" : "FALSE";
    case "error":
      return value.error;
    case "empty":
      return "";
  }
}
