// Paints slides beside the page. Slides come once and stay; what takes a page (pictures of the
// file, SVG, the choice of fonts) is asked of it.

import { takePicture } from "@orvane/core/canvas/canvas-size";
import { supersedePaints } from "@orvane/core/canvas/paint-turns";
import { mathRenderer } from "@orvane/core/equations/math-renderer";
import type { WorkerErrorPayload } from "@orvane/core/errors/error-details";
import { normalizeWorkerError } from "@orvane/core/errors/worker-error-record";
import { MirroredFaces } from "@orvane/core/fonts/mirrored-faces";
import { nameSourceFaces, type SourceFaceNames } from "@orvane/core/fonts/sources/source-fonts";
import type { FontNeed } from "@orvane/core/fonts/stand-in-fonts";
import { tiffCodec } from "@orvane/core/image/tiff-codec";
import type { Slide } from "@orvane/core/models/slide";
import { serveDocument } from "@orvane/core/worker/serve-document";
import {
  type OfficeFontAnswers,
  officeFontRequests,
  resolveOfficeFontRoutes,
} from "@orvane/drawing/fonts/office-fonts";
import type { SlideTextRunReport } from "@orvane/drawing/paint/element-text-run";
import type { TableExtent } from "@orvane/drawing/paint/paint-table";
import type { RenderSlideOptions } from "@orvane/drawing/paint/render-options";
import { renderSlide } from "@orvane/drawing/paint/render-slide";
import type { SlideFontSources } from "@orvane/drawing/slide-paint-context";
import type { PageCalls, PaintedDeck, PaintingCalls } from "./painting-calls.ts";

const faces = new MirroredFaces();
/**
 * By the index of the slide. An order without JSON relies on an earlier one for the same index
 * having filled this.
 */
const slides = new Map<number, Slide>();
/** What is being painted, by the identifiers of the orders. */
const canvases = new Map<number, OffscreenCanvas>();
/**
 * Both are set by `open` and read by `paint`, so `open` has to be the first call; `SlidePainter`
 * posts it as soon as it has a worker.
 */
let deck: Pick<PaintedDeck, "slideWidth" | "slideHeight">;
let deckOptions: RenderSlideOptions;

const calls: PaintingCalls = {
  open(opened) {
    deck = opened;
    deckOptions = optionsOf(opened);
  },
  addFace: (face) => faces.add(face),
  removeFace: (id) => faces.remove(id),

  // What is left in `options` is the size, the density, the area, the dimming and the picture
  // resources. They are spread after the deck's options and so win over them.
  async paint({ id, index, slide, wantsRuns, wantsPicture, ...options }) {
    if (slide) slides.set(index, JSON.parse(slide));
    const runs: SlideTextRunReport[] = [];
    const tables = new Map<number, TableExtent>();
    const pictureFailures: WorkerErrorPayload[] = [];
    // Each order gets a canvas of its own, so that giving up one identifier leaves the other
    // paints alone.
    const canvas = new OffscreenCanvas(1, 1);
    canvases.set(id, canvas);
    let isPainted = false;
    try {
      // Faces that were posted before this order must be there before text is measured, or lines
      // would be broken by the widths of another font.
      await faces.loaded();
      await renderSlide(
        canvas,
        slides.get(index)!,
        deck.slideWidth,
        deck.slideHeight,
        {
          ...deckOptions,
          ...(!wantsPicture && { fetchImage: undefined, fetchMedia: undefined }),
          ...options,
          // The page's callbacks cannot cross over, so what they would be told is collected here
          // and posted with the answer.
          onTableExtent: (element, extent) => tables.set(element, extent),
          // Errors travel as plain records, which the page turns back with `decodeWorkerError`.
          onPictureFailure: (error) => pictureFailures.push(normalizeWorkerError(error)),
          onPaintComplete: () => {
            isPainted = true;
          },
        },
        wantsRuns ? (run) => runs.push(run) : undefined,
      );
    } finally {
      // Also after a failure; otherwise the map would keep the canvas of every paint that threw.
      canvases.delete(id);
    }
    // `renderSlide` also returns when it was superseded, so returning is no proof of a finished
    // picture; only `onPaintComplete` is.
    if (!isPainted) return undefined;
    // Spreading `false` adds nothing, so an order for the text alone is answered without a
    // `picture`.
    const picture = wantsPicture && { picture: await takePicture(canvas) };
    return { ...picture, runs: JSON.stringify(runs), tables, pictureFailures };
  },

  // The order may already have been answered when this arrives; then its canvas is gone and
  // nothing happens.
  giveUp(id) {
    const canvas = canvases.get(id);
    if (canvas) supersedePaints(canvas);
  },
};

/**
 * `optionsOf` uses `page` only inside functions that run after `open`, so it may be declared this
 * late.
 */
const page = serveDocument<PaintingCalls, PageCalls>(calls);

/**
 * Turns the posted flags back into functions: some are the worker's own, the others ask the page.
 */
function optionsOf({
  settings,
  hasMath,
  hasTiff,
  hasFontSources,
}: PaintedDeck): RenderSlideOptions {
  // One map for the whole deck, handed to every resolution of routes, so it must not be made anew
  // for each slide.
  const answers: OfficeFontAnswers = new Map();
  return {
    ...settings,
    math: hasMath ? mathRenderer : undefined,
    tiff: hasTiff ? tiffCodec : undefined,
    fetchImage: (path, type) => page.call("readPart", { path, type }),
    fetchMedia: (path) => page.call("readPart", { path, type: "" }),
    // The target is copied field by field, so that only these three numbers are posted, whatever
    // else the caller's object carries.
    svgDecoder: (part, { targetWidthPx, targetHeightPx, maxRetainedPixels }) => {
      const target = { targetWidthPx, targetHeightPx, maxRetainedPixels };
      return page.call("decodeSvg", { part, target });
    },
    officeFonts: {
      routesFor: (bodies, theme) =>
        resolveOfficeFontRoutes(answers, officeFontRequests(bodies, theme), (requests) =>
          faces.loadedWith(page.call("findOfficeFonts", requests)),
        ),
    },
    fontSources: hasFontSources ? fontSources() : undefined,
  };
}

/**
 * `names` is handed out as the very map that `learn` fills. Replacing `known.names` instead of
 * adding to it would leave its holders with an outdated one.
 */
function fontSources(): SlideFontSources {
  const known = { names: new Map<string, string>(), fallbackNames: new Set<string>() };
  const learn = ({ names, fallbackNames }: SourceFaceNames) => {
    for (const [family, name] of names) known.names.set(family, name);
    for (const name of fallbackNames) known.fallbackNames.add(name);
  };
  return {
    names: known.names,
    // The needs are spread into an array because not every iterable can be posted. What the page
    // answers is learned only once the faces that go with it are loaded.
    ensure: async (needs: Iterable<FontNeed>) =>
      learn(await faces.loadedWith(page.call("findFonts", [...needs]))),
    rewriteFamilies: (families) => nameSourceFaces(families, known),
  };
}
