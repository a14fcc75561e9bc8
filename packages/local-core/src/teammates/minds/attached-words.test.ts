/*
 * Keeps files of many kinds in a test core and reads them back through `wordsOfFile`, comparing
 * the words or the reason why there are none. One core, signed in before the first test, serves
 * them all and is discarded at the end. Small PDFs are put together here, while the Word document
 * comes from the fixtures of the parsers. Later tests follow a long text from stretch to stretch
 * by the number that each answer names, and two call `readWords` directly to see what the reading
 * itself hands over.
 */
import { readFileSync } from "node:fs";
import { deflateSync } from "node:zlib";
import { zipSync } from "fflate";
import { afterAll, beforeAll, expect, test } from "vitest";
import { readWords } from "../../office/office-work.ts";
import { TestCore } from "../../test-core.ts";
import { wordsOfFile } from "./attached-words.ts";

let home: TestCore;
beforeAll(async () => {
  home = new TestCore();
  await home.signIn();
});
afterAll(() => home.discard());

const stored = (name: string) =>
  readFileSync(new URL(`../../../../parsers/src/${name}`, import.meta.url));

/** One page that says "Plant an oak.", as plain as the format allows. */
const pdf = (filter = "", text = "BT /F1 12 Tf 72 720 Td (Plant an oak.) Tj ET") => {
  // The place in this list is the object's number, counted from 1, and the references such as "4 0
  // R" rely on it: a new object belongs at the end.
  const objects = [
    "<</Type/Catalog/Pages 2 0 R>>",
    "<</Type/Pages/Kids[3 0 R]/Count 1>>",
    "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 4 0 R/Resources<</Font<</F1 5 0 R>>>>>>",
    `<</Length ${text.length}${filter}>>stream\n${text}\nendstream`,
    "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
  ];
  const body = objects.map((object, index) => `${index + 1} 0 obj${object}endobj\n`).join("");
  return Buffer.from(`%PDF-1.4\n${body}trailer<</Root 1 0 R>>`, "latin1");
};

/** Two bytes become 128 blanks, after two other filters have made 16 million of a few. */
const gigabyte = pdf(
  "/Filter[/FlateDecode/FlateDecode/RunLengthDecode]",
  deflateSync(deflateSync(Buffer.alloc(2 ** 24, Buffer.of(129, 32)))).toString("latin1"),
);

/**
 * The first two bytes are the mark of little-endian UTF-16. Without it, the zero bytes between the
 * letters would look like those of a file that is no text.
 */
const utf16 = Buffer.concat([Buffer.from([0xff, 0xfe]), Buffer.from("Grün", "utf16le")]);

const isLinux = process.platform === "linux";

test.each<[string, string, Uint8Array, string]>([
  ["a PDF", "plan.pdf", pdf(), "Plant an oak."],
  ["a document without a type", "plan.doc", stored("doc/fixtures/plan.doc"), "# Quarterly plan"],
  ["a text of another country", "a.csv", Buffer.from("Gr\xfcn;1", "latin1"), "Grün;1"],
  ["a table of text that is named a workbook", "a.xls", Buffer.from("Oak\t3"), "Oak\t3"],
  ["a word that ends in an accent", "a.txt", Buffer.from("Caf\xe9", "latin1"), "Café"],
  ["a text of two bytes a letter", "a.txt", utf16, "Grün"],
  ["a long text", "a.log", Buffer.from("ä".repeat(1e5)), "ä\n… (the rest is left out)"],
  ["an empty file", "a.txt", Buffer.from(""), "(There is no text in it.)"],
  ["a program", "a.bin", Buffer.from([1, 0, 2]), "can't be read here: application/octet-stream"],
  // Other systems let it have its memory, and end it for its time.
  ["a page that unfolds to a gigabyte", "a.pdf", gigabyte, isLinux ? "more memory" : "too long"],
  ["a document of 1991", "a.doc", Buffer.from([0xdb, 0xa5, 0x2d, 0, 0, 0]), "before 1997"],
  ["a workbook of 1992", "a.xls", Buffer.from([9, 4, 6, 0, 0, 0, 16, 0, 0, 0]), "before 1997"],
  ["a damaged document", "a.docx", Buffer.from("PK\0 no"), "The file can't be read. It is damaged"],
])("%s is read, or says why not", async (_name, name, bytes, expected) => {
  // Every row gets the same type, which says nothing, so the kind has to come from the name and
  // the bytes.
  const mimeType = "application/octet-stream";
  const { core } = home;
  const accountId = core.activeAccount?.id ?? "";
  const place = { accountId, workspaceId: null, conversationId: null };
  const file = core.files.keepBytes({ ...place, name, mimeType }, bytes);
  expect(await wordsOfFile(core, file)).toContain(expected);
});

test.each<[string, string, Uint8Array]>([
  ["text", "a.txt", Buffer.from("0123456789\u{1f333}bcdefgh")],
  ["document", "plan.doc", stored("doc/fixtures/plan.doc")],
])("a long %s is read on to its end, with each letter once", async (_kind, name, bytes) => {
  const { core } = home;
  const accountId = core.activeAccount?.id ?? "";
  const place = { accountId, workspaceId: null, conversationId: null };
  const file = core.files.keepBytes({ ...place, name, mimeType: "" }, bytes);
  const whole = await wordsOfFile(core, file);
  // A third of the text and four letters more, so that a cut may fall a little short and the four
  // rounds below still reach the end. The first text has 19 UTF-16 units, which gives 11: that
  // limit lies between the two halves of the tree, and a half lost or told twice would show in the
  // comparison.
  const most = Math.ceil(whole.length / 3) + 4;
  let [read, from] = ["", 0];
  for (let times = 0; times < 4; times += 1) {
    const told = await wordsOfFile(core, file, { from, most });
    // Takes the words apart from the two closing lines and picks out the number to go on from. The
    // last stretch has no such lines, so nothing matches: all of it counts as words, and the loop
    // ends.
    const [, part = told, next] = /^([\s\S]*)\n… [^\n]*\n.*"from": (\d+)\)$/.exec(told) ?? [];
    read += part;
    if (next === undefined) break;
    from = Number(next);
  }
  expect(read).toBe(whole);
  // A beginning this far out is first brought back to 4,000,000, which still lies beyond the end
  // of both texts.
  expect(await wordsOfFile(core, file, { from: 1e9 })).toContain(`only ${whole.length} letters`);
});

test("whoever wants the end of an endless text hears where the reading ends", async () => {
  const { core } = home;
  const accountId = core.activeAccount?.id ?? "";
  const place = { accountId, workspaceId: null, conversationId: null };
  const bytes = Buffer.alloc(4_100_000, "a");
  const file = core.files.keepBytes({ ...place, name: "a.log", mimeType: "" }, bytes);
  // The wanted beginning is brought back to letter 4,000,000. After 30,000 letters the next would
  // be 4,030,000, where no reading can begin, so the answer names no number to go on from.
  const told = await wordsOfFile(core, file, { from: 4_090_000 });
  expect(told).toContain("(This begins with letter 4000000. What follows can't be read here.)");
});

test("no more than is wanted of a long page comes to the core", async () => {
  const page = pdf("", `BT /F1 12 Tf (${"oak ".repeat(10_000)}) Tj ET`);
  const { text } = await readWords(["ann"], "pdf", async () => page, 10);
  // The page has 40,000 letters and 10 are asked for. A few more must come, because `wordsIn` sees
  // only from the length of a document's text that something is left.
  expect(text.length).toBeGreaterThan(10);
  expect(text.length).toBeLessThan(10_000);
});

test("a workbook with more than can be read isn't called damaged", async () => {
  // 70 million zeros pack into a small file, so it is the unpacking that goes beyond the limit and
  // not the size of the workbook.
  const parts = { "[Content_Types].xml": new Uint8Array(70_000_000) };
  const { trouble } = await readWords(["ann"], "sheets", async () => zipSync(parts), 10);
  expect(trouble).toContain("more memory");
});
