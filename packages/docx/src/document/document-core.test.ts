import { defaultResourcePolicy } from "@orvane/core/worker/resource-policy";
import { documentFile } from "@orvane/parsers/docx/document.fixture";
import { DocxSource } from "@orvane/parsers/docx/docx-source";
import { OfficePackage } from "@orvane/parsers/package/office-package";
import { expect, test } from "vitest";
import type { PageNews } from "./document-calls.ts";
import { DocumentCore } from "./document-core.ts";

const page = (width: number) => `<w:sectPr><w:pgSz w:w="${width * 20}" w:h="8000"/></w:sectPr>`;
const paragraphs = (count: number) => "<w:p><w:r><w:t>text</w:t></w:r></w:p>".repeat(count);

async function open(body: string) {
  const source = new DocxSource(new OfficePackage(documentFile(body), defaultResourcePolicy));
  let piecesRead = 0;
  const news: (PageNews & { readonly piecesRead: number })[] = [];
  const reader = {
    frame: Promise.resolve(source.readFrame()),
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
    keepsFootnotesWhole: false,
    internalLimitScale: 1,
    restsInLayout: true,
    words: undefined,
  };
  const nothing = { names: new Map(), fallbackNames: new Set<string>(), faces: [], metrics: [] };
  const core = await DocumentCore.open(reader, settings, {
    math: undefined,
    tiff: undefined,
    lineHeightRatio: () => undefined,
    page: {
      onUsage() {},
      onPages: (told) => news.push({ ...told, piecesRead }),
      findFonts: async () => nothing,
      findFaceNames: async () => new Map(),
    },
  });
  const view = { currentDateMs: 0, showTrackedChanges: false };
  await core.layOut({ layout: 1, view, announceFrom: 1 });
  return { news, piecesRead };
}

test("the first page of a long text is there before the rest is read, in its own section", async () => {
  const first = `<w:p><w:pPr>${page(500)}</w:pPr></w:p>`;
  const { news, piecesRead } = await open(paragraphs(900) + first + paragraphs(400) + page(300));
  const [beginning] = news;
  const whole = news.at(-1)!;
  expect(beginning!.pages.map(({ widthPt }) => widthPt)).toEqual([500]);
  expect(beginning!.piecesRead).toBeLessThan(piecesRead / 2);
  expect([beginning!.isComplete, whole.isComplete]).toEqual([false, true]);
});

test("a page that more text may still change waits for it", async () => {
  const { news, piecesRead } = await open(
    `<w:tbl>${`<w:tr><w:tc>${paragraphs(1)}</w:tc></w:tr>`.repeat(1200)}</w:tbl>`,
  );
  expect(news[0]!.piecesRead).toBe(piecesRead);
});
