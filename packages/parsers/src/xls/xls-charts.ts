// Charts of a workbook. They are told as markup, and read by those who read newer charts;
// the cells that they name are asked for under names that stand for nothing but a list.

import type { ChartModel } from "@orvane/core/chart/chart-model";
import { noResourceUsage } from "@orvane/core/errors/resource-limit-record";
import { builtInFormat } from "@orvane/core/excel-number-format/built-in-formats";
import type { CellReader } from "../chart/cell-points.ts";
import { readChart } from "../chart/read-chart.ts";
import { drawingContext, type StoredPicture } from "../drawing/drawing-context.ts";
import { plainTheme, standardColorMap } from "../drawing/theme.ts";
import { type OfficeParts, Relationships } from "../package/office-package.ts";
import { columnsOf, emptyPoint, pointReader, rowsOf } from "../xlsx/referenced-cells.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { chartMarkup } from "./chart-markup.ts";
import { readChartNodes } from "./chart-records.ts";
import type { XlsCells } from "./xls-cells.ts";
import { paletteColor } from "./xls-colors.ts";
import { type NamedArea, readAreas } from "./xls-formulas.ts";
import type { XlsGlobals } from "./xls-globals.ts";
import type { SheetFrame } from "./xls-sheet.ts";

export interface ChartCells {
  /** By its place in the workbook's list. */
  readonly sheetAt: (place: number) => NamedSheet | undefined;
  /** Of the workbook; they are named by their place, which counts from 1. */
  readonly pictures: readonly (StoredPicture | undefined)[];
}

export interface NamedSheet {
  readonly cells: XlsCells;
  readonly frame: SheetFrame;
}

/** Charts of worksheets stand on a ground of their own, which their part's place tells. */
const chartPart = "xl/chart";

/** `start` is behind the record that begins the chart's stream. */
export function readXlsChart(
  stream: Uint8Array,
  start: number,
  globals: XlsGlobals,
  { sheetAt, pictures }: ChartCells,
): ChartModel | undefined {
  const { edition, palette, fontOf, styles } = globals;
  const areas = new Map<string, readonly NamedArea[]>();
  const markup = chartMarkup(readChartNodes(stream, start), {
    ...{ edition, fontOf },
    formatOf: (id) =>
      styles.numFmts.find(({ numFmtId }) => numFmtId === id)?.formatCode ?? builtInFormat(id),
    schemeColor: (index) => paletteColor(palette, index) ?? undefined,
    linkPicture: (index) => (pictures[index - 1] ? String(index) : undefined),
    nameCells: (formula) => {
      const named = readAreas(formula, globals);
      if (named.length === 0) return undefined;
      const name = String(areas.size);
      areas.set(name, named);
      return name;
    },
  });
  if (!markup) return undefined;
  const pointOf = pointReader(styles, () => globals.sharedStrings);
  const columns = <Point>(
    name: string,
    read: (sheet: NamedSheet | undefined, row: number, column: number) => Point,
  ) =>
    columnsOf(areas.get(name) ?? [], (area, column) => {
      const sheet = area.sheet === undefined ? undefined : sheetAt(area.sheet);
      return rowsOf(area).map((row) => read(sheet, row, column));
    });
  const cells: CellReader = {
    read: (name) =>
      columns(name, (sheet, row, column) => {
        const cell = sheet?.cells.cellAt(row, column);
        return cell ? pointOf(cell) : emptyPoint;
      }),
    readHidden: (name) =>
      columns(name, (sheet, row, column) =>
        Boolean(sheet?.cells.isHidden(row) || sheet?.frame.colWidths[column] === 0),
      ),
  };
  const context = drawingContext(plainTheme, standardColorMap, () => undefined);
  return readChart(new ChartParts(markup, pictures), chartPart, context, cells);
}

/** A file that holds nothing but one chart, and the pictures that it names. */
class ChartParts implements OfficeParts {
  readonly usage = noResourceUsage;
  readonly partNames = [chartPart];
  private readonly relationships: Relationships;

  constructor(
    private readonly chart: XmlElement,
    private readonly pictures: ChartCells["pictures"],
  ) {
    this.relationships = new Relationships(
      pictures.map((picture, index) => ({
        ...{ id: String(index + 1), kind: "image" },
        ...(picture && { part: picture.imagePath }),
      })),
    );
  }

  beginOperation(): void {}

  readXml(part: string): XmlElement {
    if (part !== chartPart) throw new Error(`The chart has no part ${part}`);
    return this.chart;
  }

  relationshipsOf(part: string): Relationships {
    return part === chartPart ? this.relationships : new Relationships([]);
  }

  read(part: string): Uint8Array<ArrayBuffer> {
    throw new Error(`The chart has no part ${part}`);
  }

  pictureTypeOf(part: string): string {
    return this.pictures.find((picture) => picture?.imagePath === part)?.mimeType ?? "";
  }
}
