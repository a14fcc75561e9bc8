// An .xls as its viewer reads it: first what all its sheets share, then one sheet at a time.

import type {
  CellChange,
  ConditionalFormat,
  SheetAnchor,
  SheetChart,
  SheetRow,
  WorkbookModel,
  Worksheet,
} from "@orvane/core/models/workbook";
import { CompoundFile } from "../compound/compound-file.ts";
import type { StoredPicture } from "../drawing/drawing-context.ts";
import { type ArtPicture, readPictureList } from "../office-art/art-pictures.ts";
import { artType, findArtRecord } from "../office-art/art-records.ts";
import { NotOoxmlError } from "../package/parser-limits.ts";
import { XlsCells } from "./xls-cells.ts";
import { readXlsChart } from "./xls-charts.ts";
import { readXlsConditions } from "./xls-conditions.ts";
import { readDrawings } from "./xls-drawings.ts";
import { readGlobals, type StoredSheet, type XlsGlobals } from "./xls-globals.ts";
import { recordAt, recordType, scanSheet, type XlsRecord } from "./xls-records.ts";
import { collectRecords, readXlsFrame } from "./xls-sheet.ts";

const conditionTypes: ReadonlySet<number> = new Set([
  recordType.condition,
  recordType.conditionRule,
]);
const emuPerPoint = 12_700;
/** A digit of the usual font is 7 pixels wide. */
const emuPerDigit = 7 * 9525;

const sheetCorner: SheetAnchor = { from: { col: 0, colOff: 0, row: 0, rowOff: 0 } };

export class XlsSource {
  readonly #stream: Uint8Array;
  readonly #globals: XlsGlobals;
  readonly #pictures: readonly (ArtPicture | undefined)[];
  readonly #storedPictures: readonly (StoredPicture | undefined)[];
  readonly #cells = new Map<number, XlsCells>();
  readonly #conditions: readonly (readonly ConditionalFormat[])[];
  readonly #changes: CellChange[] = [];

  constructor(bytes: Uint8Array) {
    const file = CompoundFile.open(bytes);
    // Some files hold both, for older programs; the newer one has more to say.
    const stream = file?.read("Workbook") ?? file?.read("Book");
    if (!stream) throw new NotOoxmlError("The file holds no workbook");
    this.#stream = stream;
    this.#globals = readGlobals(stream);
    const { sheets, drawingGroup } = this.#globals;
    this.#conditions = sheets.map((sheet) => this.#readConditions(sheet));
    this.#pictures = readPictureList(findArtRecord(drawingGroup, artType.drawingGroup));
    this.#storedPictures = this.#pictures.map(
      (picture, index) => picture && { imagePath: String(index), mimeType: picture.mimeType },
    );
  }

  readFrame(): WorkbookModel {
    const { sheets, activeSheet, date1904, styles, sharedStrings } = this.#globals;
    return {
      workbook: {
        sheets: sheets.map(({ name, sheetId, rId, state }) => ({
          ...{ name, sheetId, rId },
          ...(state && { state }),
        })),
        activeSheet: Math.max(
          0,
          sheets.findIndex(({ place }) => place === activeSheet),
        ),
        ...(date1904 && { date1904 }),
      },
      styles: { ...styles, dxfs: this.#changes },
      sharedStrings,
    };
  }

  rowsOf(index: number): Iterable<SheetRow> {
    return this.#cellsOf(this.#sheetAt(index)).rows();
  }

  /** Without its rows. */
  worksheetOf(index: number): Worksheet {
    const sheet = this.#sheetAt(index);
    const { name } = sheet;
    const start = this.#startOf(sheet);
    const records = collectRecords(this.#stream, start);
    const frame = { name, rows: [], ...readXlsFrame(records) };
    if (sheet.isChart) {
      const chart = this.#readChart(start);
      const charts = chart ? [{ chart, anchor: sheetCorner }] : [];
      return { ...frame, isChart: true, conditionalFormats: [], images: [], charts };
    }
    const cells = this.#cellsOf(sheet);
    const drawings = readDrawings(
      records.get(recordType.drawing) ?? [],
      records.get(recordType.object) ?? [],
      {
        widthOf: (column) => (frame.colWidths[column + 1] ?? frame.defaultColWidth) * emuPerDigit,
        heightOf: (row) => (cells.heightOf(row + 1) ?? frame.defaultRowHeight) * emuPerPoint,
        pictureAt: (number) => this.#storedPictures[number - 1],
        readChart: (at) => this.#readChart(recordAt(this.#stream, at)?.end ?? at),
      },
    );
    const conditionalFormats = this.#conditions[index] ?? [];
    return { ...frame, conditionalFormats, ...drawings };
  }

  read(part: string): Uint8Array<ArrayBuffer> {
    const picture = this.#pictures[Number(part)];
    if (!picture) throw new Error(`The file has no part ${part}`);
    return new Uint8Array(picture.read());
  }

  #sheetAt(index: number): StoredSheet {
    const sheet = this.#globals.sheets[index];
    if (!sheet) throw new Error(`The workbook has no sheet ${index}`);
    return sheet;
  }

  /** Behind the record that begins the sheet. */
  #startOf({ at, name }: StoredSheet): number {
    const beginning = recordAt(this.#stream, at);
    if (beginning?.type !== recordType.beginning) throw new Error(`${name} has no beginning`);
    return beginning.end;
  }

  #cellsOf(sheet: StoredSheet): XlsCells {
    const known = this.#cells.get(sheet.place);
    if (known) return known;
    const cells = new XlsCells(this.#stream, this.#startOf(sheet), this.#globals);
    this.#cells.set(sheet.place, cells);
    return cells;
  }

  #readChart(start: number): SheetChart["chart"] | undefined {
    const sheetAt = (place: number) =>
      this.#globals.sheets.find((sheet) => sheet.place === place && !sheet.isChart);
    return readXlsChart(this.#stream, start, this.#globals, {
      cellsOf: (place) => {
        const sheet = sheetAt(place);
        return sheet && this.#cellsOf(sheet);
      },
      isColumnHidden: () => false,
      pictures: this.#storedPictures,
    });
  }

  #readConditions(sheet: StoredSheet): readonly ConditionalFormat[] {
    const conditions: XlsRecord[] = [];
    const { end } = recordAt(this.#stream, sheet.at) ?? { end: this.#stream.length };
    scanSheet(this.#stream, end, (type, at) => {
      const record = conditionTypes.has(type) ? recordAt(this.#stream, at) : undefined;
      if (record) conditions.push(record);
    });
    return readXlsConditions(conditions, this.#globals, (change) => {
      return this.#changes.push(change) - 1;
    });
  }
}
