// Gives the worker that paints a deck what only the page has.

import type { SourceFonts } from "@orvane/core/fonts/sources/source-fonts";
import type { ImageLoader } from "@orvane/core/image/fetch-picture";
import { defaultSvgDecoder } from "@orvane/core/image/svg-decoder";
import type { DeckBootstrap } from "@orvane/core/models/slide";
import type { ViewerModeOptions } from "@orvane/core/worker/viewer-mode";
import type { OfficeFonts } from "@orvane/drawing/fonts/office-fonts";
import type { DeckSettings } from "./painting-calls.ts";
import { SlidePainter, type SlidePainterSetup } from "./slide-painter.ts";

/**
 * `startPaintingWorker` becomes `startWorker` in the setup; without it, the painter takes a worker
 * from its own supply.
 */
export interface PainterOptions extends ViewerModeOptions, Pick<SlidePainterSetup, "timeoutMs"> {
  readonly startPaintingWorker?: SlidePainterSetup["startWorker"];
}

export interface DeckSources {
  readonly facts: DeckBootstrap;
  readonly settings: DeckSettings;
  readonly sourceFonts: SourceFonts;
  readonly officeFonts: OfficeFonts;
  readonly fetchImage: ImageLoader;
}

/**
 * Splits what is known of the deck in two: `deck` is data to be posted to the worker, while `page`
 * holds functions that stay here and answer the worker's calls.
 */
export function createDeckPainter(
  options: PainterOptions,
  { facts, settings, sourceFonts, officeFonts, fetchImage }: DeckSources,
): SlidePainter {
  const { math, tiff, timeoutMs, startPaintingWorker: startWorker } = options;
  const { svgDecoder = defaultSvgDecoder } = options;
  const { slideWidth, slideHeight } = facts;
  // Functions cannot be posted, so the worker hears only whether there is a renderer and then uses
  // the one that it imports itself.
  const hasRenderers = { hasMath: math !== undefined, hasTiff: tiff !== undefined };
  return new SlidePainter({
    startWorker,
    timeoutMs,
    deck: {
      slideWidth,
      slideHeight,
      settings,
      ...hasRenderers,
      hasFontSources: sourceFonts.hasSources,
    },
    page: {
      readPart: ({ path, type }) => fetchImage(path, type),
      decodeSvg: ({ part, target }) => svgDecoder(part, target),
      // The names are read after `ensure` has settled, so that the answer can hold what these
      // needs brought in. Only the two collections are returned, as the answer is posted.
      async findFonts(needs) {
        await sourceFonts.ensure(needs, settings.cjkFallback);
        const { names, fallbackNames } = sourceFonts;
        return { names, fallbackNames };
      },
      findOfficeFonts: (requests) => officeFonts.find(requests),
    },
  });
}
