/*
 * Opens .xls files through the same workbook class as .xlsx, with the older reader handed in as an
 * option. Covers sheets, pictures and passwords.
 */
import { elementsOn } from "@orvane/parsers/xlsx/workbook.fixture";
import { expect, test } from "vitest";
import { legacyXls } from "./legacy-xls.ts";
import { XlsxWorkbook } from "./xlsx-workbook.ts";

const sales = new URL("../../../parsers/src/xls/fixtures/sales.xls", import.meta.url).href;
const locked = new URL("../../../parsers/src/protection/fixtures/mixed.xls", import.meta.url).href;

test("an .xls is told by its content, and opens with its pictures", async () => {
  const workbook = await XlsxWorkbook.load(sales, { legacyXls });
  expect(workbook.sheets.map(({ name }) => name)).toEqual(["Data", "Zweites Blatt ü"]);
  const { worksheet } = await workbook.openSheet(0);
  expect(worksheet.rows.length).toBeGreaterThan(20);
  const { imagePath, mimeType } = elementsOn(worksheet, "picture")[0]!;
  // The picture is fetched before destroy(), which closes the reader that delivers it.
  expect((await workbook.fetchImage(imagePath, mimeType)).size).toBeGreaterThan(60);
  workbook.destroy();
});

test("a protected .xls asks for its password", async () => {
  // Each call loads the file anew, so a failed attempt leaves nothing behind for the next. A
  // missing and a wrong password give different codes.
  const open = (password?: string) => XlsxWorkbook.load(locked, { legacyXls, password });
  await expect(open()).rejects.toMatchObject({ code: "encrypted" });
  await expect(open("grün 8")).rejects.toMatchObject({ code: "invalid-password" });
  const workbook = await open("grün 7");
  expect(workbook.sheets).toHaveLength(1);
  workbook.destroy();
});
