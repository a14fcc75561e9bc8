/*
 * Checks that signs are found as plain text, as references and in footnotes.
 */
import { expect, test } from "vitest";
import { documentFile, open } from "../docx/document.fixture.ts";

test("signs are found in every part, however they are written, with those of lists", () => {
  const source = open(
    documentFile("<w:p><w:r><w:t>字&#x4F53;&#25991;𠮷</w:t></w:r></w:p>", {
      footnotes: "<w:footnote><w:p><w:r><w:t>한</w:t></w:r></w:p></w:footnote>",
    }),
  );
  const signs = source.writtenSigns();
  // 七 isn't written above; `findWrittenSigns` adds it with the counting signs.
  const found = Array.from("字体文𠮷한七不", (sign) => signs.has(sign.codePointAt(0)!));
  expect(found).toEqual([true, true, true, true, true, true, false]);
});
