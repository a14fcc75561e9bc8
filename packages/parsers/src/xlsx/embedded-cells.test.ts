/*
 * Checks, through the reading of a whole chart part, that values missing from a chart come from
 * the workbook embedded with it, and that a damaged workbook costs the chart only its values. Both
 * tests share one chart, whose two series refer to the same cells and store no values.
 */
import { expect, test, vi } from "vitest";
import { element, readPart } from "../chart/chart.fixture.ts";
import { OfficePackage } from "../package/office-package.ts";
import { workbookFile } from "./workbook.fixture.ts";

const reference = "<c:numRef><c:f>'Sheet 1'!A1:A2</c:f></c:numRef>";
const chart = element(
  "c:chartSpace",
  `<c:chart><c:plotArea><c:barChart><c:ser><c:val>${reference}</c:val></c:ser><c:ser><c:val>${reference}</c:val></c:ser></c:barChart></c:plotArea></c:chart>`,
);
const links = ["data package ../embeddings/data.xlsx"];
const valuesIn = (workbook: Uint8Array) =>
  readPart(chart, { links, parts: { "ppt/embeddings/data.xlsx": workbook } })?.series[0]?.values;

test("a chart on a slide finds values that it doesn't store in its own workbook", () => {
  const rows = "<row><c><v>3</v></c></row><row><c><v>4</v></c></row>";
  expect(valuesIn(workbookFile({ sheets: [`<sheetData>${rows}</sheetData>`] }))).toEqual([3, 4]);
});

test("a damaged workbook is read once, and leaves the chart without values", () => {
  const read = vi.spyOn(OfficePackage.prototype, "read");
  // The second series asks again after the first has failed, so a repeated attempt would show up
  // as a second read.
  expect(valuesIn(new Uint8Array(9))).toEqual([]);
  // Copied before mockRestore, which clears the recorded calls.
  const parts = read.mock.calls.map(([part]) => part);
  read.mockRestore();
  expect(parts.filter((part) => part.endsWith("data.xlsx"))).toHaveLength(1);
});
