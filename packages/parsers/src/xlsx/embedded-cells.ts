// Charts in documents and on slides bring a workbook with them. It is only opened for a chart
// that doesn't store the values of its cells.

import { defaultResourcePolicy } from "@orvane/core/worker/resource-policy";
import type { CellReader } from "../chart/cell-points.ts";
import { OfficePackage, type OfficeParts } from "../package/office-package.ts";
import { isUnreadable } from "../source/coded-failure.ts";
import { cellReader } from "./referenced-cells.ts";
import { WorkbookFile } from "./workbook-file.ts";

type ReadCells = CellReader["read"];

export function embeddedCells(file: OfficeParts, chartPart: string): CellReader {
  let readCells: ReadCells | undefined;
  return {
    read: (formula) => {
      try {
        readCells ??= openCells(file, chartPart);
        return readCells(formula);
      } catch (failure) {
        // The rest of the chart can be shown without them, and has no need to try again.
        readCells = () => [];
        if (isUnreadable(failure)) return [];
        throw failure;
      }
    },
    // The chart was made without a look at what is hidden there.
    readHidden: () => [],
  };
}

function openCells(file: OfficeParts, chartPart: string): ReadCells {
  const workbook = file.relationshipsOf(chartPart).firstPart("package");
  if (workbook === undefined) return () => [];
  const embedded = new OfficePackage(file.read(workbook).slice(), defaultResourcePolicy);
  return cellReader(new WorkbookFile(embedded)).read;
}
