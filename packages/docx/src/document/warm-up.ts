// Code runs several times as fast once it has run. A worker that is started before its document
// has come lays out and paints a page of its own meanwhile, which nobody sees.

import type { Paragraph } from "@orvane/core/models/word-text";
import { DocumentCore } from "./document-core.ts";

const words = "Somebody will soon read a document here. ";

export async function warmUp(): Promise<void> {
  const paragraph: Paragraph = {
    type: "paragraph",
    runs: [{ type: "text", text: words.repeat(20), fontSize: 10, fontFamily: "Calibri" }],
  };
  const section = {
    pageWidth: 595,
    pageHeight: 842,
    headerDistance: 36,
    footerDistance: 36,
    marginTop: 72,
    marginRight: 72,
    marginBottom: 72,
    marginLeft: 72,
  };
  const document = { body: [], section };
  const reader = {
    frame: Promise.resolve({ document }),
    async *readPieces() {
      yield { body: Array.from({ length: 10 }, () => ({ ...paragraph })) };
    },
    readPart: () => Promise.reject(new Error("There is no file")),
  };
  const settings = {
    regionalFormat: "en",
    words: undefined,
    cjkFallback: undefined,
    keepsFootnotesWhole: false,
    internalLimitScale: 1,
    restsInLayout: true,
  };
  const core = await DocumentCore.open(reader, settings, {
    math: undefined,
    tiff: undefined,
    lineHeightRatio: () => undefined,
    page: {
      onUsage() {},
      onPages() {},
      findFonts: async () => ({
        names: new Map(),
        fallbackNames: new Set(),
        faces: [],
        metrics: [],
      }),
      findFaceNames: async () => new Map(),
    },
  });
  const view = { currentDateMs: 0, showTrackedChanges: false };
  await core.layOut({ layout: 1, view, announceFrom: 1 });
  const [width, height] = [595, 842];
  const area = { x: 0, y: 0, width, height };
  const painted = await core.paint({ id: 1, page: 0, width, height, dpr: 1, area });
  painted?.picture.close();
  await core.readPage(0);
}
