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

export interface ChartCells {
  /** Of a sheet by its place in the workbook's list. */
  readonly cellsOf: (sheet: number) => XlsCells | undefined;
  readonly isColumnHidden: (sheet: number, column: number) => boolean;
  /** Of the workbook; they are named by their place, which counts from 1. */
  readonly pictures: readonly (StoredPicture | undefined)[];
}

/** Charts of worksheets stand on a ground of their own, which their part's place tells. */
const chartPart = "xl/chart";

/** `start` is behind the record that begins the chart's stream. */
export function readXlsChart(
  stream: Uint8Array,
  start: number,
  globals: XlsGlobals,
  { cellsOf, isColumnHidden, pictures }: ChartCells,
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
  const cells: CellReader = {
    read: (name) =>
      columnsOf(areas.get(name) ?? [], (area, col) => {
        const sheet = area.sheet === undefined ? undefined : cellsOf(area.sheet);
        return rowsOf(area).map((row) => {
          const cell = sheet?.cellAt(row, col);
          return cell ? pointOf(cell) : emptyPoint;
        });
      }),
    readHidden: (name) =>
      columnsOf(areas.get(name) ?? [], ({ sheet = -1, ...area }, col) => {
        const isHidden = isColumnHidden(sheet, col);
        return rowsOf(area).map((row) => isHidden || (cellsOf(sheet)?.isHidden(row) ?? false));
      }),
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
