// A file becomes the facts of its deck, and all that its slides are read and painted with.

import { releaseRegisteredFaces } from "@orvane/core/fonts/face-registry";
import { probeNativeRouteSentinels } from "@orvane/core/fonts/route-sentinels";
import { SourceFonts } from "@orvane/core/fonts/sources/source-fonts";
import type { DeckBootstrap, Slide } from "@orvane/core/models/slide";
import { resolveRegionalFormat } from "@orvane/core/regional-format";
import type { PagedLoadOptions } from "@orvane/core/source/load-options";
import { type ModelSource, selectModelSource } from "@orvane/core/source/model-source";
import type { ResourceMetricsRecorder } from "@orvane/core/worker/resource-metrics";
import type { ResourcePolicy } from "@orvane/core/worker/resource-policy";
import { resolveViewerMode } from "@orvane/core/worker/viewer-mode";
import { OfficeFonts } from "@orvane/drawing/fonts/office-fonts";
import type { PictureLoaders } from "@orvane/drawing/paint/picture-places";
import type { RenderSlideOptions } from "@orvane/drawing/paint/render-options";
import { readPackage } from "@orvane/parsers/protection/read-package";
import { SourceReader } from "@orvane/parsers/source/source-reader";
import { createDeckPainter, type PainterOptions } from "../painter/deck-painter.ts";
import type { DeckSettings } from "../painter/painting-calls.ts";
import type { SlidePainter } from "../painter/slide-painter.ts";
import { type DeckFonts, loadDeckFonts } from "./deck-fonts.ts";
import { presentationWorker } from "./workers-ahead.ts";

/**
 * Painting options that a caller may set. The rest, such as fontSources and the fetch functions,
 * openDeck supplies from the deck it has opened.
 */
type SlideExtra =
  "cjkFallback" | "words" | "math" | "tiff" | "svgDecoder" | "threeD" | "regionMap" | "chartEx";

export interface PptxLoadOptions
  extends Pick<RenderSlideOptions, SlideExtra>,
    Pick<PainterOptions, "mode" | "startPaintingWorker">,
    PagedLoadOptions {
  /** Readers of other formats; the first that claims a file gets it. */
  readonly legacyPpt?: ModelSource<"pptx"> | undefined;
  readonly odp?: ModelSource<"pptx"> | undefined;
}

/**
 * These hold for every painting of the deck's slides. The functions stay the same as long
 * as the deck.
 */
export type DeckPaintOptions = RenderSlideOptions & Required<PictureLoaders>;

/**
 * What openDeck hands over with ownership: whoever holds it closes the reader, destroys the
 * painter and releases the fonts, as PptxPresentation.destroy does.
 */
export interface OpenDeck {
  readonly reader: SourceReader<DeckBootstrap, number, Slide>;
  readonly facts: DeckBootstrap;
  readonly fonts: DeckFonts;
  /** The caller releases them. */
  readonly sourceFonts: SourceFonts;
  /** The caller releases these fonts as well. */
  readonly officeFonts: OfficeFonts;
  readonly paintOptions: DeckPaintOptions;
  /** Paints slides in a worker. Without it they are painted on the page's thread. */
  readonly painter: SlidePainter | undefined;
}

/**
 * Unlocks the package, picks the worker that can read it, waits for the deck's facts and its own
 * fonts, and then ties these together into paint options. Slides are not read here; the caller
 * pulls them from the returned reader. A failure once the reader exists closes it before the error
 * is passed on.
 */
export async function openDeck(
  source: string | ArrayBuffer,
  options: PptxLoadOptions,
  resourcePolicy: ResourcePolicy,
  recorder: ResourceMetricsRecorder,
): Promise<OpenDeck> {
  const sourceFonts = new SourceFonts(options.fonts);
  const bytes = await readPackage(source, options.password);
  recorder.setSourceBytes(bytes.byteLength);
  const { legacyPpt, odp, workerTimeoutMs } = options;
  // The order of the list decides when both readers claim the file. Without a claim the result is
  // undefined, and the file is read as .pptx.
  const otherFormat = selectModelSource([legacyPpt, odp], new Uint8Array(bytes));
  recorder.checkpoint("container ready");

  const reader: OpenDeck["reader"] = new SourceReader(bytes, {
    limits: resourcePolicy,
    // A reader of another format brings its own worker; otherwise one is taken from
    // presentationWorker.
    startWorker: () => otherFormat?.startWorker() ?? presentationWorker.take(),
    timeoutMs: workerTimeoutMs,
    onUsage: (usage) => recorder.observeUsage(usage),
  });
  // Declared outside the try block so that the catch block can reach faces that are still loading.
  let ownFonts: Promise<DeckFonts> | undefined;
  try {
    const facts = await reader.frame;
    // The id of an embedded font is the path of its part in the package. The reader must have its
    // frame by now, since the list of fonts comes from there.
    ownFonts = loadDeckFonts(facts, (partPath) => reader.readFont({ partPath }));
    // Both must be done before anything is painted, and neither needs the other, so they run side
    // by side.
    const [fonts] = await Promise.all([ownFonts, probeNativeRouteSentinels(document.fonts)]);
    recorder.checkpoint("presentation preflight ready");
    const officeFonts = new OfficeFonts();
    const { math, tiff, svgDecoder, threeD, regionMap, chartEx } = options;
    // The deck's own language steps in when the option is missing or undefined. The same value
    // goes to the settings and to sourceFonts.ensure, so both choose alike.
    const { cjkFallback = facts.cjkLanguage } = options;
    // These go to the painter as well as into paintOptions, so a slide is painted alike in the
    // worker and on the page. For the row height rule, otherFormat is tested first because a plain
    // .pptx without an odp reader would otherwise compare undefined with undefined and count as
    // ODP.
    const settings: DeckSettings = {
      ...fonts.routes,
      cjkFallback,
      regionalFormat: resolveRegionalFormat(options.regionalFormat),
      words: options.words,
      tableRowHeightRule: otherFormat && otherFormat === odp ? "fixedUnlessSlack" : undefined,
    };
    const paintOptions: DeckPaintOptions = {
      math,
      tiff,
      svgDecoder,
      threeD,
      regionMap,
      chartEx,
      ...settings,
      fontSources: {
        names: sourceFonts.names,
        ensure: (needs) => sourceFonts.ensure(needs, cjkFallback),
        rewriteFamilies: (families) => sourceFonts.rewriteFamilies(families),
      },
      officeFonts,
      // Pictures and media are read from the file when painting asks for them, so the reader has
      // to stay open as long as slides are painted.
      fetchImage: (path, type) => reader.readPart(path, type),
      fetchMedia: (path) => reader.readPart(path, ""),
    };
    const { fetchImage } = paintOptions;
    const sources = { facts, settings, sourceFonts, officeFonts, fetchImage };
    // In any other mode there is no painter, and PptxPresentation paints with renderSlide on the
    // page's thread.
    const painter =
      resolveViewerMode(options) === "worker"
        ? createDeckPainter({ ...options, timeoutMs: workerTimeoutMs }, sources)
        : undefined;
    return { reader, facts, fonts, sourceFonts, officeFonts, paintOptions, painter };
  } catch (error) {
    reader.close();
    // Loading may still be under way, so the faces are released when it ends. The promise is not
    // awaited, which lets the error reach the caller at once.
    void ownFonts?.then(({ faces }) => releaseRegisteredFaces(faces));
    throw error;
  }
}
