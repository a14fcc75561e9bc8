// Code runs several times as fast once it has run. A worker that is started before its document
// has come reads, lays out and paints a document of its own meanwhile, which nobody sees.

import { releaseRegisteredFaces } from "@orvane/core/fonts/face-registry";
import { defaultFontSet } from "@orvane/core/fonts/font-set";
import { probeNativeRouteSentinels } from "@orvane/core/fonts/route-sentinels";
import type { DocumentPiece } from "@orvane/core/models/document-pieces";
import { defaultResourcePolicy, type ResourcePolicy } from "@orvane/core/worker/resource-policy";
import { DocxSource, type WordFrame } from "@orvane/parsers/docx/docx-source";
import { prepareReaders } from "@orvane/parsers/docx/late-readers";
import { plainDocument } from "@orvane/parsers/docx/plain-document";
import { OfficePackage } from "@orvane/parsers/package/office-package";
import { sourceCalls } from "@orvane/parsers/source/serve-source";
import { SourceHere } from "@orvane/parsers/source/source-here";
import { loadShapes } from "../anchors/late-shapes.ts";
import { DocumentCore } from "./document-core.ts";

/** The document may come soon: a short one has soon been through all of the code. */
const PARAGRAPHS = [10, 120];

/** The signal ends it: whoever waits for a real document comes first. */
export async function warmUp(signal: AbortSignal): Promise<void> {
  // The page sends them with the real document; without them nobody looks for symbols in fonts.
  const sentinels = await probeNativeRouteSentinels(defaultFontSet());
  try {
    for (const paragraphs of PARAGRAPHS) await readThrough(plainDocument(paragraphs), signal);
  } finally {
    releaseRegisteredFaces(sentinels ?? []);
  }
}

async function readThrough(file: ArrayBuffer, signal: AbortSignal): Promise<void> {
  const source = sourceCalls("docx", async (bytes, limits: ResourcePolicy) => {
    const opened = await OfficePackage.open(bytes, limits);
    return new DocxSource(opened, await prepareReaders(loadShapes, opened));
  });
  const input = { file, limits: defaultResourcePolicy };
  const reader = new SourceHere<WordFrame, void, DocumentPiece>(source, input, () => {});
  const settings = {
    regionalFormat: "en",
    words: undefined,
    cjkFallback: undefined,
    showTrackedChanges: undefined,
    keepsFootnotesWhole: false,
    internalLimitScale: 1,
    restsInLayout: true,
    isSeenEarly: true,
  };
  let shown: Promise<void> | undefined;
  const core: DocumentCore = await DocumentCore.open(reader, settings, {
    math: undefined,
    tiff: undefined,
    lineHeightRatio: () => undefined,
    signal,
    page: {
      onUsage() {},
      onPages: () => {
        shown ??= showFirstPage(core);
      },
      findFonts: async () => ({
        names: new Map(),
        fallbackNames: new Set(),
        faces: [],
        metrics: [],
      }),
      findFaceNames: async () => new Map(),
    },
  });
  signal.throwIfAborted();
  signal.addEventListener("abort", () => core.close());
  const view = { currentDateMs: 0, showTrackedChanges: false };
  await core.layOut({ layout: 1, view, announceFrom: 1 });
  await shown;
}

async function showFirstPage(core: DocumentCore): Promise<void> {
  const [width, height] = [595, 842];
  const area = { x: 0, y: 0, width, height };
  const painted = await core.paint({ id: 1, page: 0, width, height, dpr: 1, area });
  painted?.picture.close();
  await core.readPage(0);
}
