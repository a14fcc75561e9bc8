// What a document's worker does: it reads the file, and lays out and paints it as well, unless
// the page does that itself. What any document needs comes as one file: whoever asks waits for it.

import { mathRenderer } from "@orvane/core/equations/math-renderer";
import { MirroredFaces } from "@orvane/core/fonts/mirrored-faces";
import { tiffCodec } from "@orvane/core/image/tiff-codec";
import type { DocumentPiece } from "@orvane/core/models/document-pieces";
import type { CallPort } from "@orvane/core/worker/call-port";
import type { ResourcePolicy } from "@orvane/core/worker/resource-policy";
import { serveDocument } from "@orvane/core/worker/serve-document";
import type { WordFrame } from "@orvane/parsers/docx/docx-source";
import {
  type OpenSource,
  type SourceCalls,
  sourceCalls,
} from "@orvane/parsers/source/serve-source";
import { SourceHere } from "@orvane/parsers/source/source-here";
import { AskedLineHeights } from "./asked-line-heights.ts";
import type { OpenOrder, PageCalls, WorkerCalls, WorkerHelp } from "./document-calls.ts";
import { DocumentCore } from "./document-core.ts";

const SIGN_OF_LIFE_MS = 2000;
/** A worker that is asked for nothing for so long was started ahead of its document. */
const IDLE_MS = 400;

export function serveWordDocument(
  open: OpenSource<WordFrame, void, DocumentPiece, ResourcePolicy>,
): void {
  const source = sourceCalls("docx", open);
  const faces = new MirroredFaces();
  // Set once a document is open. Until then, and again after `close`, the calls that need it
  // throw.
  let core: DocumentCore | undefined;
  const warmingUp = new AbortController();
  const opened = (): DocumentCore => {
    if (!core) throw new Error("No document is open");
    return core;
  };
  const page = serveDocument<WorkerCalls, PageCalls & WorkerHelp>({
    ...source,
    addFace: (face) => faces.add(face),
    removeFace: (id) => faces.remove(id),
    // Takes the place of the `open` spread above, to stop the warm-up before the file is read.
    open(order) {
      warmingUp.abort();
      return source.open(order);
    },
    openDocument: (order) =>
      withSignsOfLife(async () => {
        warmingUp.abort();
        core = await openBeside(order, source, faces, page);
        return core.facts;
      }),
    layOut: (order) => withSignsOfLife(() => opened().layOut(order)),
    paint: async (order) => {
      // Waits on the faces first; the core is looked up only afterwards, so a document that was
      // closed meanwhile gives an error and no picture.
      await faces.loaded();
      return opened().paint(order);
    },
    giveUp: (paint) => opened().giveUp(paint),
    readPage: (index) => opened().readPage(index),
    readText: (index) => opened().readText(index),
    readNotes: () => opened().readNotes(),
    readRevisions: () => opened().readRevisions(),
    // The core goes first, while the source and the faces it was opened with still stand. It may
    // be missing, if none was opened.
    close() {
      core?.close();
      core = undefined;
      source.close();
      faces.clear();
    },
  });

  /** Whoever hears nothing for long takes a worker for stuck. */
  async function withSignsOfLife<Result>(work: () => Promise<Result>): Promise<Result> {
    // Work of five seconds sends two signs, after two and after four; short work sends none.
    const timer = setInterval(() => void page.call("onSignOfLife", undefined), SIGN_OF_LIFE_MS);
    try {
      // Without `await` the timer would be cleared as soon as the work had begun.
      return await work();
    } finally {
      clearInterval(timer);
    }
  }

  async function prepare(): Promise<void> {
    const { signal } = warmingUp;
    if (signal.aborted) return;
    const { warmUp } = await import("./warm-up.ts");
    // The signal is looked at again, as a document may have come while the import loaded.
    if (!signal.aborted) await warmUp(signal);
  }
  setTimeout(() => {
    prepare().catch((error) => {
      // An abort may reject too, and is no failure. Anything else is only told, since the worker
      // serves without a warm-up as well.
      if (!warmingUp.signal.aborted) console.warn("[ooxml] the worker is not warmed up:", error);
    });
  }, IDLE_MS);
}

/** The page only shows the document, and is asked for what takes a page. */
async function openBeside(
  { file, limits, settings, hasMath, hasTiff }: OpenOrder,
  source: SourceCalls<void, ResourcePolicy>,
  faces: MirroredFaces,
  page: Pick<CallPort<PageCalls & WorkerHelp>, "call">,
): Promise<DocumentCore> {
  const onUsage: PageCalls["onUsage"] = (usage) => void page.call("onUsage", usage);
  // A blob is read in full first; anything else passes as it is.
  const input = { file: file instanceof Blob ? await file.arrayBuffer() : file, limits };
  const reader = new SourceHere<WordFrame, void, DocumentPiece>(source, input, onUsage);
  // The page measures the lines. The core gets this object both as a whole and through its
  // `ratio`.
  const askedLines = new AskedLineHeights((lines) => page.call("measureLines", lines));
  // Equations and TIFF pictures get their helpers only if the order asks for them.
  return DocumentCore.open(reader, settings, {
    math: hasMath ? mathRenderer : undefined,
    tiff: hasTiff ? tiffCodec : undefined,
    svgDecoder: (part, { targetWidthPx, targetHeightPx, maxRetainedPixels }) => {
      const target = { targetWidthPx, targetHeightPx, maxRetainedPixels };
      return page.call("decodeSvg", { part, target });
    },
    lineHeightRatio: askedLines.ratio,
    askedLines,
    page: {
      onUsage,
      // News is sent without waiting for an answer, while the two below are questions whose
      // answers pass through `faces`.
      onPages: (news) => void page.call("onPages", news),
      findFonts: (query) => faces.loadedWith(page.call("findFonts", query)),
      findFaceNames: (needs) => faces.loadedWith(page.call("findFaceNames", needs)),
    },
  });
}
