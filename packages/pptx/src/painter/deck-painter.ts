// Decides whether a deck can be painted in a worker, and gives that worker what only the page
// has.

import { mathRenderer } from "@orvane/core/equations/math-renderer";
import type { SourceFonts } from "@orvane/core/fonts/sources/source-fonts";
import type { ImageLoader } from "@orvane/core/image/fetch-picture";
import { defaultSvgDecoder } from "@orvane/core/image/svg-picture";
import { tiffCodec } from "@orvane/core/image/tiff-codec";
import type { DeckBootstrap } from "@orvane/core/models/slide";
import type { OfficeFonts } from "../fonts/office-fonts.ts";
import type { RenderSlideOptions } from "../paint/render-options.ts";
import type { DeckSettings } from "./painting-calls.ts";
import { SlidePainter, type SlidePainterSetup } from "./slide-painter.ts";

export interface PainterOptions
  extends Pick<RenderSlideOptions, "math" | "tiff" | "threeD" | "regionMap" | "chartEx">,
    Pick<SlidePainterSetup, "timeoutMs"> {
  /** Where slides are painted. By default in a worker, if that can do all that is asked for. */
  readonly mode?: "main" | "worker" | undefined;
  readonly startPaintingWorker?: SlidePainterSetup["startWorker"];
}

/** A worker has renderers of its own, and cannot be given those of the embedding page. */
export function canPaintBeside(options: PainterOptions): boolean {
  const { mode, math = mathRenderer, tiff = tiffCodec, threeD, regionMap, chartEx } = options;
  const hasOwnRenderers = math === mathRenderer && tiff === tiffCodec;
  return mode !== "main" && hasOwnRenderers && !threeD && !regionMap && !chartEx;
}

export interface DeckSources {
  readonly facts: DeckBootstrap;
  readonly settings: DeckSettings;
  readonly sourceFonts: SourceFonts;
  readonly officeFonts: OfficeFonts;
  readonly fetchImage: ImageLoader;
}

export function createDeckPainter(
  { math, tiff, timeoutMs, startPaintingWorker: startWorker }: PainterOptions,
  { facts, settings, sourceFonts, officeFonts, fetchImage }: DeckSources,
): SlidePainter {
  const { slideWidth, slideHeight } = facts;
  const hasRenderers = { hasMath: math !== undefined, hasTiff: tiff !== undefined };
  return new SlidePainter({
    ...{ startWorker, timeoutMs },
    deck: {
      ...{ slideWidth, slideHeight, settings, ...hasRenderers },
      hasFontSources: sourceFonts.hasSources,
    },
    page: {
      readPart: ({ path, type }) => fetchImage(path, type),
      decodeSvg: ({ part, target }) => defaultSvgDecoder(part, target),
      async findFonts(needs) {
        await sourceFonts.ensure(needs, settings.cjkFallback);
        const { names, fallbackNames } = sourceFonts;
        return { names, fallbackNames };
      },
      findOfficeFonts: (requests) => officeFonts.find(requests),
    },
  });
}
