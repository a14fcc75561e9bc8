/*
 * Checks that pictures can be fetched once a long sheet has been read, and while one is being
 * read, when the worker might otherwise be let go too early.
 */
import { elementsOn, workbookFile } from "@orvane/parsers/xlsx/workbook.fixture";
import { expect, test, vi } from "vitest";
import { XlsxWorkbook } from "./xlsx-workbook.ts";

const longSheet = `<sheetData>${"<row><c><v>1</v></c></row>".repeat(60_000)}</sheetData>`;
const picture = { svg: '<svg xmlns="http://www.w3.org/2000/svg"/>', crop: "", transform: "" };

test("a picture on a long sheet is still found when all of the sheet is read", async () => {
  const file = workbookFile({ sheets: [longSheet], picture });
  // The copy has a buffer of its own, holding just the bytes of the file.
  const workbook = await XlsxWorkbook.load(file.slice().buffer);
  const { worksheet } = await workbook.openSheet(0);
  expect(worksheet.rows).toHaveLength(60_000);
  const { imagePath, mimeType } = elementsOn(worksheet, "picture")[0]!;
  // Another worker would read the whole file once more.
  const begin = vi.spyOn(window, "Worker");
  expect(await (await workbook.fetchImage(imagePath, mimeType)).text()).toBe(picture.svg);
  expect(begin).not.toHaveBeenCalled();
  begin.mockRestore();
  workbook.destroy();
});

test("a picture arrives that is still on its way when the last sheet is read", async () => {
  const file = workbookFile({ sheets: ["", longSheet], picture });
  const workbook = await XlsxWorkbook.load(file.slice().buffer);
  const { worksheet } = await workbook.openSheet(0);
  const { imagePath, mimeType } = elementsOn(worksheet, "picture")[0]!;
  const pictures: Promise<Blob>[] = [];
  // Without a delay the timer asks again and again while the second sheet is read, so some
  // requests fall close to its end.
  const asking = setInterval(() => pictures.push(workbook.fetchImage(imagePath, mimeType)));
  await workbook.openSheet(1);
  clearInterval(asking);
  // The SVG is plain ASCII, so its length in characters equals the size in bytes.
  for (const { size } of await Promise.all(pictures)) expect(size).toBe(picture.svg.length);
  workbook.destroy();
});
