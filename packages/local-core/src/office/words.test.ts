/*
 * Gives wordsOfOffice a file of each type that it knows, stored or made on the spot, and looks for
 * a few words in the result. Files that can't be read, or are of another type, must give undefined
 * instead of an error.
 */
import { readFileSync } from "node:fs";
import { recordType } from "@orvane/parsers/xls/xls-records";
import { record, words, writtenWorkbook } from "@orvane/parsers/xls/xls-records.fixture";
import { expect, test } from "vitest";
import { DOCUMENT_TYPE, textDocument } from "./document.ts";
import { presentation, SLIDES_TYPE } from "./slides.ts";
import { wordsOfOffice } from "./words.ts";
import { WORKBOOK_TYPE, workbook } from "./workbook.ts";

/**
 * 27 columns, so that "last" lands in AA, the first with two letters. The 24 empty cells before it
 * must not show up.
 */
const sheet = {
  name: "Trees",
  columns: [{ title: "Tree", width: 9 }, ...Array(26).fill({ title: "", width: 9 })],
  rows: [
    ["Oak", 3],
    ["Elm", { formula: "B2*2", result: 6 }, ...Array(24).fill(""), "last"],
  ],
  totals: [],
};

/**
 * The label lies in row 0 and column 1, both counted from 0, which makes it B1.
 */
const older = writtenWorkbook({
  isOlder: true,
  sheets: [[record(recordType.label, ...words(0, 1, 0, 3), "Ash")]],
});

const stored = (name: string) =>
  readFileSync(new URL(`../../../parsers/src/${name}`, import.meta.url));

test.each([
  ["application/msword", stored("doc/fixtures/plan.doc"), ["Quarterly plan", "1. One"]],
  ["application/vnd.ms-powerpoint", stored("ppt/fixtures/plans.ppt"), ["Plans", "1. One"]],
  [DOCUMENT_TYPE, textDocument("Plan", "", [{ text: "Plant them." }]), ["Plan", "Plant them."]],
  [
    SLIDES_TYPE,
    presentation({ title: "Ours", subtitle: "" }, [{ title: "Why", points: ["Shade"] }]),
    ["Ours", "Shade"],
  ],
  [WORKBOOK_TYPE, workbook(sheet), ["## Trees", "A2: Oak; B2: 3", "A3: Elm; B3: 6; AA3: last"]],
  ["application/vnd.ms-excel", older, ["## Sheet 1", "B1: Ash"]],
])("a file of the type %s is told in words", async (type, bytes, expected) => {
  // The limit of 1000 characters matters to the workbooks only.
  const told = await wordsOfOffice(type, bytes, 1000);
  for (const word of expected) expect(told).toContain(word);
});

test("what is no document is none of them", async () => {
  // It starts like a ZIP archive but isn't one, so the parser's failure has to be caught.
  expect(await wordsOfOffice(DOCUMENT_TYPE, Buffer.from("PK no"), 1000)).toBeUndefined();
  expect(await wordsOfOffice("application/pdf", Buffer.from("%PDF"), 1000)).toBeUndefined();
});
