/*
 * Checks when the first page of a document is told, and what it has to wait for, while the rest of
 * the text is still being read. A real source is wrapped in a reader that counts the pieces taken
 * from it, and each piece of news is kept with the count at that moment. Comparing those counts
 * shows how early a page came. Stub formula renderers note, refuse or hold back their work to
 * bring about particular orders of events.
 */
import type { MathRenderer } from "@orvane/core/equations/math-renderer";
import { defaultResourcePolicy } from "@orvane/core/worker/resource-policy";
import { documentFile } from "@orvane/parsers/docx/document.fixture";
import { DocxSource } from "@orvane/parsers/docx/docx-source";
import { OfficePackage } from "@orvane/parsers/package/office-package";
import { expect, test } from "vitest";
import type { PageNews } from "./document-calls.ts";
import { DocumentCore } from "./document-core.ts";

/**
 * Page sizes are written in twentieths of a point, so a width of 500 becomes 10000 and is read
 * back as 500.
 */
const page = (width: number) => `<w:sectPr><w:pgSz w:w="${width * 20}" w:h="8000"/></w:sectPr>`;
const paragraphs = (count: number) => "<w:p><w:r><w:t>text</w:t></w:r></w:p>".repeat(count);

type LayOut = (layout: number, showTrackedChanges?: boolean) => Promise<void>;

async function open(body: string, math?: MathRenderer, onPages?: (layOut: LayOut) => void) {
  const source = new DocxSource(new OfficePackage(documentFile(body), defaultResourcePolicy));
  let piecesRead = 0;
  const news: (PageNews & { readonly piecesRead: number })[] = [];
  const reader = {
    frame: Promise.resolve(source.readFrame()),
    // The count goes up only when the next piece is asked for, so it tells how far the core has
    // read and not how much there is.
    async *readPieces() {
      for (const piece of source.readPieces()) {
        piecesRead++;
        yield piece;
      }
    },
    readPart: () => Promise.reject(new Error("There are no pictures")),
  };
  const settings = {
    regionalFormat: "en",
    cjkFallback: undefined,
    showTrackedChanges: undefined,
    keepsFootnotesWhole: false,
    internalLimitScale: 1,
    restsInLayout: true,
    isSeenEarly: true,
    words: undefined,
  };
  const nothing = { names: new Map(), fallbackNames: new Set<string>(), faces: [], metrics: [] };
  const core = await DocumentCore.open(reader, settings, {
    math,
    tiff: undefined,
    lineHeightRatio: () => undefined,
    page: {
      onUsage() {},
      onPages(told) {
        // The count is copied now, since it goes on growing after the news.
        news.push({ ...told, piecesRead });
        onPages?.(layOut);
      },
      findFonts: async () => nothing,
      findFaceNames: async () => new Map(),
    },
  });
  const layOut: LayOut = (layout, showTrackedChanges = false) =>
    core.layOut({ layout, view: { currentDateMs: 0, showTrackedChanges }, announceFrom: 1 });
  // The promise is handed out inside an object, so awaiting this function does not wait for the
  // layout as well.
  return { news, laidOut: layOut(1), piecesRead: () => piecesRead };
}

// The width of the first section stands only behind 900 paragraphs. The first page must have it,
// and not the 300 of the last section, with less than half of the pieces read.
test("the first page of a long text is there before the rest is read, in its own section", async () => {
  const first = `<w:p><w:pPr>${page(500)}</w:pPr></w:p>`;
  const body = paragraphs(900) + first + paragraphs(1900) + page(300);
  const { news, laidOut, piecesRead } = await open(body);
  await laidOut;
  const [beginning] = news;
  const whole = news.at(-1)!;
  expect(beginning!.pages.map(({ widthPt }) => widthPt)).toEqual([500]);
  expect(beginning!.piecesRead).toBeLessThan(piecesRead() / 2);
  expect([beginning!.isComplete, whole.isComplete]).toEqual([false, true]);
  // Nobody has to paint it again.
  expect(news.filter(({ from }) => from === 0)).toEqual([beginning]);
});

// A single table of 1200 rows fills the document, and rows still to come can change those already
// there. The first news may therefore come only when all pieces are read.
test("a page that more text may still change waits for it", async () => {
  const { news, laidOut, piecesRead } = await open(
    `<w:tbl>${`<w:tr><w:tc>${paragraphs(1)}</w:tc></w:tr>`.repeat(1200)}</w:tbl>`,
  );
  await laidOut;
  expect(news[0]!.piecesRead).toBe(piecesRead());
});

test("the first page waits for no formula behind it", async () => {
  const formula = (name: string) => `<w:p><m:oMath><m:r><m:t>${name}</m:t></m:r></m:oMath></w:p>`;
  const typeset: string[] = [];
  const math: MathRenderer = {
    loadMathJax: async () => {},
    async mathMLToSvg(mathML) {
      // Notes the one letter of the formula, which tells the two apart.
      typeset.push(/>(\w)</.exec(mathML)?.[1] ?? "");
      return { svg: "", widthEm: 1, ascentEm: 1, descentEm: 0 };
    },
  };
  const body = formula("a") + paragraphs(55) + formula("b") + paragraphs(2700) + page(300);
  const before: string[][] = [];
  // A copy is taken at each piece of news, as the list itself goes on growing.
  const { laidOut } = await open(body, math, () => before.push([...typeset]));
  await laidOut;
  // Only "a" may be typeset before the first news, while both must be in the end. The set allows
  // for a formula that is typeset more than once.
  expect([before[0], new Set(typeset)]).toEqual([["a"], new Set(["a", "b"])]);
});

// The renderer rejects each formula, and the first news must still bring its one page.
test("the first page waits no longer for a formula that can't be had", async () => {
  const math: MathRenderer = {
    loadMathJax: async () => {},
    mathMLToSvg: () => Promise.reject(new Error("No formula can be typeset")),
  };
  const formula = "<w:p><m:oMath><m:r><m:t>a</m:t></m:r></m:oMath></w:p>";
  const { news, laidOut } = await open(formula + paragraphs(2700) + page(300), math);
  await laidOut;
  expect(news[0]!.pages).toHaveLength(1);
});

// The first news starts a second layout that shows changes, and its formula is held back until the
// first layout has ended. The second must then still reach the end of the text and not stop at the
// part that was there when it began.
test("all of a text is shown whose rest comes while its changes are being opened", async () => {
  const formula = "<w:p><m:oMath><m:r><m:t>a</m:t></m:r></m:oMath></w:p>";
  let release = () => {};
  const restIsThere = new Promise<void>((resolve) => {
    release = resolve;
  });
  let second: Promise<void> | undefined;
  let isHeld = false;
  const math: MathRenderer = {
    loadMathJax: async () => {},
    async mathMLToSvg() {
      // Only the first formula after the start of the second layout is held; later ones pass, or
      // the test would wait on them too.
      if (second && !isHeld) {
        isHeld = true;
        await restIsThere;
      }
      return { svg: "", widthEm: 1, ascentEm: 1, descentEm: 0 };
    },
  };
  const { news, laidOut } = await open(formula + paragraphs(2700) + page(300), math, (layOut) => {
    // Later news must not start yet another layout, so the first promise is kept.
    second ??= layOut(2, true);
  });
  await laidOut;
  release();
  await second;
  const { from, pages } = news.at(-1)!;
  // The pages before "from" stay as they were, so the sum is the number of pages in all.
  expect(from + pages.length).toBeGreaterThan(10);
});
