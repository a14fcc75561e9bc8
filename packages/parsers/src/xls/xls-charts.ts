// Charts of a workbook. They are told as markup, and read by those who read newer charts;
// the cells that they name are asked for under names that stand for nothing but a list.

import type { ChartModel } from "@orvane/core/chart/chart-model";
import { builtInFormat } from "@orvane/core/excel-number-format/built-in-formats";
import type { SheetCell } from "@orvane/core/models/workbook";
import type { CellPoint, CellReader } from "../chart/cell-points.ts";
import { readChart } from "../chart/late-charts.ts";
import { drawingContext, type StoredPicture } from "../drawing/drawing-context.ts";
import { plainTheme, standardColorMap } from "../drawing/theme.ts";
import type { ArtSurroundings } from "../office-art/art-markup.ts";
import type { ArtPicture } from "../office-art/art-pictures.ts";
import { Relationships } from "../package/office-package.ts";
import { columnsOf, emptyPoint, pointReader, rowsOf } from "../xlsx/referenced-cells.ts";
import { chartDrawing } from "./chart-drawing.ts";
import { chartMarkup, drawingLink } from "./chart-markup.ts";
import { readChartNodes } from "./chart-records.ts";
import { MadeParts } from "./made-parts.ts";
import { type NamedArea, readAreas } from "./named-areas.ts";
import type { XlsCells } from "./xls-cells.ts";
import type { XlsGlobals } from "./xls-globals.ts";
import { recordType } from "./xls-records.ts";
import { collectRecords, type SheetFrame } from "./xls-sheet.ts";

export interface ChartCells {
  /** Finds a sheet by its place in the workbook's list. */
  readonly sheetAt: (place: number) => NamedSheet | undefined;
  /** The pictures of the workbook. They are named by their place, which counts from 1. */
  readonly pictures: readonly (StoredPicture | undefined)[];
  readonly art: ArtSurroundings;
  /** Holds a picture that only one chart has, under its part's name. */
  readonly keepPicture: (part: string, picture: ArtPicture) => void;
}

interface NamedSheet {
  readonly cells: XlsCells;
  readonly frame: SheetFrame;
}

/** Charts of worksheets stand on a ground of their own, which their part's place tells. */
const chartPart = "xl/chart";
const drawingPart = "xl/drawing";

/**
 * All charts of a sheet may show so many cells together. Their series, records and shapes count
 * with them: a chart whose end is missing has those of all that come behind it.
 */
const MOST_CELLS = 1_000_000;
const CELLS_OF_SOURCE = 150;
const CELLS_OF_SHAPE = 50;

/** The charts of one sheet. */
export class XlsCharts {
  readonly #stream: Uint8Array;
  readonly #globals: XlsGlobals;
  readonly #cells: ChartCells;
  readonly #pictures: Relationships;
  readonly #pointOf: (cell: SheetCell) => CellPoint;
  #room = MOST_CELLS;

  constructor(stream: Uint8Array, globals: XlsGlobals, cells: ChartCells) {
    this.#stream = stream;
    this.#globals = globals;
    this.#cells = cells;
    this.#pointOf = pointReader(globals.styles, () => globals.sharedStrings);
    this.#pictures = new Relationships(
      cells.pictures.map((picture, index) => ({
        id: String(index + 1),
        kind: "image",
        ...(picture && { part: picture.imagePath }),
      })),
    );
  }

  /** `start` is behind the record that begins the chart's stream. */
  read(start: number): ChartModel | undefined {
    if (this.#room <= 0) return undefined;
    const { edition, date1904, fontOf, styles } = this.#globals;
    const areas = new Map<string, readonly NamedArea[]>();
    const own: StoredPicture[] = [];
    const nodes = readChartNodes(this.#stream, start, () => {
      this.#room -= 1;
    });
    const markup = chartMarkup(nodes, {
      ...this.#cells.art,
      edition,
      date1904,
      fontOf,
      formatOf: (id) =>
        styles.numFmts.find(({ numFmtId }) => numFmtId === id)?.formatCode ?? builtInFormat(id),
      nameCells: (formula) => {
        this.#room -= CELLS_OF_SOURCE;
        const named = readAreas(formula, this.#globals);
        // The chart itself remembers what stood in cells that aren't here.
        const isHere = named.every(({ sheet }) => sheet !== undefined);
        if (named.length === 0 || !isHere) return undefined;
        const name = String(areas.size);
        areas.set(name, named);
        return name;
      },
      keepPicture: (place, picture) => {
        const link = `xl/chart/${place}`;
        own.push({ imagePath: link, mimeType: picture.mimeType });
        this.#cells.keepPicture(link, picture);
        return { ...picture, link };
      },
    });
    if (!markup) return undefined;
    const context = drawingContext(plainTheme, standardColorMap, () => undefined);
    const records = collectRecords(this.#stream, start);
    this.#room -= CELLS_OF_SHAPE * (records.get(recordType.object)?.length ?? 0);
    const drawing = chartDrawing(records, nodes, {
      ...this.#cells.art,
      fontOf,
      decode: edition.decode,
      textsOf: (formula) => this.textsOf(formula),
    });
    const links = [
      ...own.map(({ imagePath: part }) => ({ id: part, kind: "image", part })),
      { id: drawingLink, kind: "chartUserShapes", part: drawingPart },
    ];
    const parts = new Map([
      [chartPart, markup],
      [drawingPart, drawing],
    ]);
    const file = new MadeParts(parts, new Relationships(links, this.#pictures), [
      ...this.#cells.pictures,
      ...own,
    ]);
    return readChart(file, chartPart, context, this.#cellReader(areas));
  }

  /** The texts in the cells that a formula on a sheet names, as lists show them. */
  textsOf(formula: Uint8Array, sheet?: number): readonly string[] {
    const areas = new Map([["", readAreas(formula, this.#globals, sheet)]]);
    const [column = []] = this.#cellReader(areas).read("");
    return column.map(({ text = "" }) => text);
  }

  #cellReader(areas: ReadonlyMap<string, readonly NamedArea[]>): CellReader {
    const columns = <Point>(
      name: string,
      read: (sheet: NamedSheet | undefined, row: number, column: number) => Point,
    ) =>
      columnsOf(this.#room > 0 ? (areas.get(name) ?? []) : [], (area, column) => {
        const sheet = area.sheet === undefined ? undefined : this.#cells.sheetAt(area.sheet);
        const rows = rowsOf(area);
        this.#room -= rows.length;
        return rows.map((row) => read(sheet, row, column));
      });
    return {
      usesDate1904: this.#globals.date1904,
      read: (name) =>
        columns(name, (sheet, row, column) => {
          const cell = sheet?.cells.cellAt(row, column);
          return cell ? this.#pointOf(cell) : emptyPoint;
        }),
      readHidden: (name) =>
        columns(name, (sheet, row, column) =>
          Boolean(sheet?.cells.isHidden(row) || sheet?.frame.colWidths[column] === 0),
        ),
    };
  }
}
