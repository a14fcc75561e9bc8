// Opens a document in its worker, for a page that only shows it. What takes a page is asked of
// that one.

import { mathRenderer } from "@orvane/core/equations/math-renderer";
import type { MirroredFaces } from "@orvane/core/fonts/mirrored-faces";
import { tiffCodec } from "@orvane/core/image/tiff-codec";
import type { DocumentPiece } from "@orvane/core/models/document-pieces";
import type { CallPort } from "@orvane/core/worker/call-port";
import type { ResourcePolicy } from "@orvane/core/worker/resource-policy";
import type { WordFrame } from "@orvane/parsers/docx/docx-source";
import type { SourceCalls } from "@orvane/parsers/source/serve-source";
import { SourceHere } from "@orvane/parsers/source/source-here";
import { AskedLineHeights } from "./asked-line-heights.ts";
import type { OpenOrder, PageCalls, WorkerHelp } from "./document-calls.ts";
import { DocumentCore } from "./document-core.ts";

/**
 * Only call is needed of the port, so anything that has it can stand in for the page.
 */
export type WayToPage = Pick<CallPort<PageCalls & WorkerHelp>, "call">;

export async function openBeside(
  { file, limits, settings, hasMath, hasTiff }: OpenOrder,
  source: SourceCalls<void, ResourcePolicy>,
  faces: MirroredFaces,
  page: WayToPage,
): Promise<DocumentCore> {
  /** The faces that an answer names were posted before it. */
  const withFaces = async <Answer>(answer: Promise<Answer>): Promise<Answer> => {
    // The order matters: once the answer is here, its faces have arrived too, and loaded() can
    // wait for them. Asked earlier, it could miss those still on their way.
    const found = await answer;
    await faces.loaded();
    return found;
  };
  // Serves both the reader and the core, and nobody waits for the page's reply.
  const onUsage: PageCalls["onUsage"] = (usage) => void page.call("onUsage", usage);
  // A Blob is read into memory whole before the reader gets it; anything else is passed on as it
  // is.
  const input = { file: file instanceof Blob ? await file.arrayBuffer() : file, limits };
  const reader = new SourceHere<WordFrame, void, DocumentPiece>(source, input, onUsage);
  // The core gets this twice: its ratio answers for single lines, while openDocument uses the
  // object itself to gather questions and await learn() before it builds the layout source.
  const askedLines = new AskedLineHeights((lines) => page.call("measureLines", lines));
  return DocumentCore.open(reader, settings, {
    math: hasMath ? mathRenderer : undefined,
    tiff: hasTiff ? tiffCodec : undefined,
    svgDecoder: (part, { targetWidthPx, targetHeightPx, maxRetainedPixels }) => {
      // Only these three fields go to the page, whatever else the options carry.
      const target = { targetWidthPx, targetHeightPx, maxRetainedPixels };
      return page.call("decodeSvg", { part, target });
    },
    lineHeightRatio: askedLines.ratio,
    askedLines,
    page: {
      onUsage,
      onPages: (news) => void page.call("onPages", news),
      // Text is shaped with the faces found here, so the answer is held back until they are
      // loaded.
      findFonts: (query) => withFaces(page.call("findFonts", query)),
      findFaceNames: (needs) => withFaces(page.call("findFaceNames", needs)),
    },
  });
}
