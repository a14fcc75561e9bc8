// Where a document is laid out and painted: in its worker, or on the page.

import { followFaces } from "@orvane/core/fonts/face-registry";
import { defaultSvgDecoder } from "@orvane/core/image/svg-decoder";
import type { DocumentPiece } from "@orvane/core/models/document-pieces";
import { pauses } from "@orvane/core/next-task";
import { DocumentWorker } from "@orvane/core/worker/document-worker";
import type { ResourcePolicy } from "@orvane/core/worker/resource-policy";
import type { ViewerModeOptions } from "@orvane/core/worker/viewer-mode";
import type { WordFrame } from "@orvane/parsers/docx/docx-source";
import { SourceReader } from "@orvane/parsers/source/source-reader";
import { createLineHeightProbe, measureLineHeights } from "../text/shaping/face-line-probes.ts";
import type {
  DocumentCalls,
  DocumentFacts,
  DocumentSettings,
  PageCalls,
  WorkerCalls,
  WorkerHelp,
} from "./document-calls.ts";
import type { PageFonts } from "./page-fonts.ts";

/** They take the page a few milliseconds. */
const LINES_AT_ONCE = 20;

export interface HostedDocument {
  readonly facts: DocumentFacts;
  readonly calls: DocumentCalls;
}

/**
 * Handed out at once, while the document is still opening, so that it can be stopped before
 * `opened` settles.
 */
export interface DocumentHost {
  readonly opened: Promise<HostedDocument>;
  /** It has gone down, or was stopped. */
  readonly isStopped: boolean;
  stop(reason: Error): void;
}

export interface HostSetup
  extends Omit<ViewerModeOptions, "mode">,
    Pick<PageCalls, "onUsage" | "onPages"> {
  readonly file: ArrayBuffer | Blob;
  readonly limits: ResourcePolicy;
  readonly settings: DocumentSettings;
  readonly fonts: PageFonts;
  startWorker(): Worker;
  /** Nobody needs it any more; it has forgotten its document. */
  giveBack(worker: Worker): void;
  /** The longest silence of the worker while an answer is due. */
  readonly timeoutMs: number | undefined;
}

/**
 * The worker holds the file, lays out and paints; the page answers what needs its own document:
 * finding fonts, measuring lines and decoding SVG. Calls therefore run both ways over one
 * connection.
 */
export function openInWorker(setup: HostSetup): DocumentHost {
  const { file, limits, settings, fonts, math, tiff, timeoutMs, onUsage, onPages } = setup;
  const { svgDecoder = defaultSvgDecoder } = setup;
  const pageCalls: PageCalls & WorkerHelp = {
    onUsage,
    onPages,
    // The worker constant is declared further down, which works because this runs only once the
    // worker asks. The bytes of an embedded font come from the worker, as the file was sent there.
    findFonts: (query) => fonts.find(query, (font) => worker.call("readFont", font)),
    findFaceNames: (needs) => fonts.faceNames(needs),
    onSignOfLife() {},
    async measureLines(lines) {
      const heights: (number | undefined)[] = [];
      const pause = pauses();
      // Fifty lines are measured as 20, 20 and 10, with a chance to rest after each batch. The
      // heights keep the order of the lines, which is how the asker matches them up.
      for (let at = 0; at < lines.length; at += LINES_AT_ONCE) {
        heights.push(...measureLineHeights(document, lines.slice(at, at + LINES_AT_ONCE)));
        const rest = pause();
        if (rest) await rest;
      }
      return heights;
    },
    decodeSvg: ({ part, target }) => svgDecoder(part, target),
  };
  const worker = new DocumentWorker<WorkerCalls>(setup.startWorker(), { timeoutMs, pageCalls });
  // Begins before the document is opened, so that no face that joins or leaves the page meanwhile
  // escapes the worker.
  const stopFollowing = followFaces(document.fonts, {
    add: (face) => worker.tell("addFace", face),
    remove: (id) => worker.tell("removeFace", id),
  });
  // Renderers contain functions, which cannot be posted to a worker, so it is told only whether
  // there are any.
  const order = { hasMath: math !== undefined, hasTiff: tiff !== undefined };
  const facts = worker.call("openDocument", { file, limits, settings, ...order });
  const calls: DocumentCalls = {
    layOut: (layout) => worker.call("layOut", layout),
    paint: (paint) => worker.call("paint", paint),
    giveUp: (paint) => worker.tell("giveUp", paint),
    readPage: (page) => worker.call("readPage", page),
    readText: (page) => worker.call("readText", page),
    readNotes: () => worker.call("readNotes", undefined),
    readRevisions: () => worker.call("readRevisions", undefined),
  };
  return {
    opened: facts.then((known) => ({ facts: known, calls })),
    get isStopped() {
      return worker.isStopped;
    },
    stop(reason) {
      // Comes first, so that no news of faces goes to a worker that is being released. The worker
      // is given back only if the release yields one; otherwise there is nothing to reuse.
      stopFollowing();
      worker.release("close", reason).then((free) => free && setup.giveBack(free));
    },
  };
}

/** The file is read in a worker all the same. */
export function openOnPage(setup: HostSetup): DocumentHost {
  // Layout and painting run on the page here, but the setup and the resulting host have the same
  // shape as with a worker, so callers need not tell them apart.
  const { file, settings, fonts, onUsage, onPages, math, tiff } = setup;
  const { threeD, regionMap, chartEx, svgDecoder } = setup;
  const reader = new SourceReader<WordFrame, void, DocumentPiece>(file, setup);
  const stopping = new AbortController();
  const { signal } = stopping;
  const open = async (): Promise<HostedDocument> => {
    // Loaded only when a document is opened this way, which keeps the layout code out of this
    // module's static imports.
    const { DocumentCore } = await import("./document-core.ts");
    const core = await DocumentCore.open(reader, settings, {
      math,
      tiff,
      svgDecoder,
      threeD,
      regionMap,
      chartEx,
      signal,
      lineHeightRatio: createLineHeightProbe(document),
      page: {
        onUsage,
        onPages,
        findFonts: (query) => fonts.find(query, (font) => reader.readFont(font)),
        findFaceNames: (needs) => fonts.faceNames(needs),
      },
    });
    // Closing raises the core's turn, so a running layout finds itself unwanted and ends. Until
    // the core exists, the signal handed to `open` is all there is to stop.
    signal.addEventListener("abort", () => core.close());
    // The core implements the calls itself, so they are plain method calls without messages.
    return { facts: core.facts, calls: core };
  };
  return {
    opened: open(),
    get isStopped() {
      // True only after `stop`; a crash of the reader's worker does not show here.
      return signal.aborted;
    },
    stop(reason) {
      reader.close();
      stopping.abort(reason);
    },
  };
}
