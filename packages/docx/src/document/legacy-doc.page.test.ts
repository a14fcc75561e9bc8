/*
 * Opens .doc files through DocxDocument.load with legacyDoc among the options, and checks what
 * comes of each: a laid-out document, a question for a password, or a refusal. Failures are told
 * apart by the code of the rejected error. Documents that do open are destroyed at the end of
 * their test.
 */
import { expect, test } from "vitest";
import { DocxDocument } from "./docx-document.ts";
import { legacyDoc } from "./legacy-doc.ts";
import { onPage, patient } from "./on-page.fixture.ts";

const plan = new URL("../../../parsers/src/doc/fixtures/plan.doc", import.meta.url).href;
const locked = new URL("../../../parsers/src/protection/fixtures/mixed.doc", import.meta.url).href;

test("a .doc is told by its content, and is laid out with its pictures", patient, async () => {
  // No mode is given here, unlike in the tests below, which lay out on the page.
  const document = await DocxDocument.load(plan, { ...patient, legacyDoc });
  await document.waitUntilLayoutComplete();
  expect(document.pageCount).toBe(3);
  expect(document.comments).toMatchObject([{ author: "Ann Lee" }]);
  document.destroy();
});

test("a protected .doc asks for its password", async () => {
  // Each call loads the file afresh, so a refused password leaves nothing behind for the next
  // attempt.
  const open = (password?: string) => DocxDocument.load(locked, { ...onPage, legacyDoc, password });
  await expect(open()).rejects.toMatchObject({ code: "encrypted" });
  await expect(open("grün 8")).rejects.toMatchObject({ code: "invalid-password" });
  const document = await open("grün 7");
  expect(document.pageCount).toBe(1);
  document.destroy();
});

test("a document of 1991 is too old, not damaged", async () => {
  // The buffer holds these six bytes and no more, so the answer has to come from them alone.
  const { buffer } = Uint8Array.of(0xdb, 0xa5, 0x2d, 0, 0, 0);
  const opened = DocxDocument.load(buffer, { ...onPage, legacyDoc });
  await expect(opened).rejects.toMatchObject({ code: "legacy-binary-format" });
});
