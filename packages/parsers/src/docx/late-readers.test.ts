/*
 * Checks that the code for drawings is fetched for just those documents that may need it. Each row
 * builds the bytes of a document and says whether a fetch is expected; the test opens them as a
 * package and hands `prepareReaders` a loader that notes when it is called. The answer and the
 * note are compared together, so that neither can be right alone. The reader kept from an earlier
 * row doesn't hide a later fetch, because the loader is called whenever drawings are expected.
 */
import { defaultResourcePolicy } from "@orvane/core/worker/resource-policy";
import { expect, test } from "vitest";
import { OfficePackage } from "../package/office-package.ts";
import { relationships } from "../package/zip-parts.fixture.ts";
import { documentFile, part } from "./document.fixture.ts";
import * as drawingRuns from "./drawings/drawing-runs.ts";
import { prepareReaders } from "./late-readers.ts";

/**
 * In UTF-16LE a `<` is the bytes 3C 00, so behind the two bytes of the mark a zero falls within
 * the first four, where `holdsDrawings` looks for it.
 */
const wide = (markup: string) => new Uint8Array(Buffer.from(`\ufeff${markup}`, "utf16le"));
/**
 * Holds the words "object", "drawing" and "pict" as plain text. None follows a `<` or a colon, so
 * they must not pass for markup.
 */
const text = "<w:p><w:r><w:t>The object of this drawing, a pict</w:t></w:r></w:p>";
const pict = "<w:p><w:r><w:pict/></w:r></w:p>";
const header = { links: ["r9 header header.xml"] };

// The last row repeats 67 characters 9000 times, which makes 603,000 bytes and passes the limit of
// 524,288. It expects true although nothing in it is drawn.
test.each([
  ["plain text", documentFile(text), false],
  ["a drawing", documentFile("<w:p><w:r><w:drawing/></w:r></w:p>"), true],
  [
    "a prefix of its own",
    documentFile(
      `<x:object xmlns:x="http://schemas.openxmlformats.org/wordprocessingml/2006/main"/>`,
    ),
    true,
  ],
  [
    "a header",
    documentFile(text, { ...header, files: { "word/header.xml": part("w:hdr", pict) } }),
    true,
  ],
  [
    "a header that is written in wide letters",
    documentFile(text, { ...header, files: { "word/header.xml": wide(part("w:hdr", pict)) } }),
    true,
  ],
  [
    "notes below a line",
    documentFile(`<w:p><w:r><w:footnoteReference w:id="2"/></w:r></w:p>`),
    true,
  ],
  [
    "another text inside",
    documentFile(text, { links: ["r9 aFChunk other.html"], files: { "word/other.html": "<p>" } }),
    true,
  ],
  [
    "another text inside a header",
    documentFile(text, {
      ...header,
      files: {
        "word/header.xml": part("w:hdr", '<w:altChunk r:id="c"/>'),
        "word/_rels/header.xml.rels": relationships("c aFChunk other.html"),
        "word/other.html": "<p>",
      },
    }),
    true,
  ],
  [
    "a header whose links can't be read",
    documentFile(text, {
      ...header,
      files: { "word/header.xml": part("w:hdr", text), "word/_rels/header.xml.rels": "<" },
    }),
    false,
  ],
  ["more text than is looked through", documentFile(text.repeat(9000)), true],
])("code for drawings is fetched when it may be needed: %s", async (_name, bytes, expected) => {
  const file = new OfficePackage(bytes, defaultResourcePolicy);
  let isFetched = false;
  const fetch = async () => {
    isFetched = true;
    return drawingRuns;
  };
  expect([await prepareReaders(fetch, file), isFetched]).toEqual([expected, expected]);
});
