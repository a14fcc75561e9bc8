/*
 * Checks that Markdown is written lazily: the header of the last section comes out before any body
 * text, and damage at the very end shows only once the rest is asked for.
 */
import { defaultResourcePolicy } from "@orvane/core/worker/resource-policy";
import { expect, test } from "vitest";
import { OfficePackage } from "../package/office-package.ts";
import { documentFile, paragraph, part, run } from "./document.fixture.ts";
import { writeMarkdown } from "./markdown.ts";

test("a long text begins with its last header, and is read no further than it is asked for", () => {
  const changed = "<w:sectPrChange><w:sectPr/></w:sectPrChange>";
  // Once, the first page had a header of its own.
  const unseen = '<w:headerReference w:type="first" r:id="old"/>';
  // The earlier section nests a second `w:sectPr` in this one, so finding the end takes counting
  // depth. No `w:titlePg` is set, hence "Wishes" must not appear.
  const section = `<w:sectPr>${unseen}<w:headerReference r:id="top"/>${changed}</w:sectPr>`;
  const text = paragraph(run("First")) + paragraph(run("More")).repeat(2000);
  // Whoever reads it whole gets no word of it.
  const unclosed = "<w:p><w:r>";
  const file = documentFile(
    `<w:sdt><w:sdtContent>${text}${paragraph("", section)}</w:sdtContent></w:sdt>${unclosed}`,
    {
      links: ["top header top.xml", "old header old.xml"],
      files: {
        "word/top.xml": part("w:hdr", paragraph(run("Plans"))),
        "word/old.xml": part("w:hdr", paragraph(run("Wishes"))),
      },
    },
  );
  const words = writeMarkdown(new OfficePackage(file, defaultResourcePolicy));
  expect([words.next().value, words.next().value]).toEqual(["[Header: Plans]", "First"]);
  // Spreading asks for all that is left and so runs into the unclosed paragraph.
  expect(() => [...words]).toThrow("not well-formed");
});
