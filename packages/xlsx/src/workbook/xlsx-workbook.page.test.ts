import { elementsOn, workbookFile } from "@orvane/parsers/xlsx/workbook.fixture";
import { expect, test } from "vitest";
import { XlsxWorkbook } from "./xlsx-workbook.ts";

test("a picture on a long sheet is still found when all of the sheet is read", async () => {
  const rows = "<row><c><v>1</v></c></row>".repeat(60_000);
  const picture = { svg: '<svg xmlns="http://www.w3.org/2000/svg"/>', crop: "", transform: "" };
  const file = workbookFile({ sheets: [`<sheetData>${rows}</sheetData>`], picture });
  const workbook = await XlsxWorkbook.load(file.slice().buffer);
  const { worksheet } = await workbook.openSheet(0);
  expect(worksheet.rows).toHaveLength(60_000);
  const { imagePath, mimeType } = elementsOn(worksheet, "picture")[0]!;
  expect(await (await workbook.fetchImage(imagePath, mimeType)).text()).toBe(picture.svg);
  workbook.destroy();
});
