// Lists the pictures that a chart is filled with, and tells how large and with what
// effects each is to be decoded.

import type { Duotone, ImageFill } from "../../../drawingml/drawing-records.ts";
import { EMU_PER_PIXEL } from "../../../drawingml/emu.ts";
import { OoxmlDecodedImageLimitError } from "../../../errors/coded-errors.ts";
import { imageTargetSize } from "../../../image/image-targets.ts";
import { isCropped } from "../../../image/source-crop.ts";
import type { ChartModel } from "../../chart-model.ts";
import type {
  ChartFillUsage,
  ChartHost,
  ChartPictureRecipe,
  ChartPictureSize,
} from "../../chart-pictures.ts";
import { chartImageFillNeedsRenderedSize } from "./picture-keys.ts";

/**
 * The index is that of the chart in the list handed in, not that of the fill.
 */
type IsWanted = (usage: ChartFillUsage, chartIndex: number) => boolean;

const MOST_RENDERED_SIZES = 1024;

/** Fills stand in many places of a chart; markers have theirs under one name. */
function findImageFills(chart: ChartModel): { readonly fill: ImageFill; readonly key: string }[] {
  const found: { fill: ImageFill; key: string }[] = [];
  // An object that several members share is listed once, under the name by which it is reached
  // first. This also ends the search when objects refer to each other in a circle.
  const seen = new Set<object>();
  const waiting: { value: object; key: string }[] = [{ value: chart, key: "" }];
  // The last one pushed is taken first, so the fills do not come in the order in which the chart
  // holds them.
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const { value, key } = next;
    if (seen.has(value)) continue;
    seen.add(value);
    // A fill is an end point: its own members are not searched.
    if (isImageFill(value)) {
      found.push({ fill: value, key });
      continue;
    }
    for (const [name, member] of Object.entries(value)) {
      // Typed arrays hold only numbers, and walking through them entry by entry would be wasted
      // work.
      if (typeof member !== "object" || member === null || ArrayBuffer.isView(member)) continue;
      // Entries of a list keep the name of the list, since their own names are just "0", "1" and
      // so on. A fill that is a member of such an entry gets that member's name, such as
      // "markerFill".
      waiting.push({ value: member, key: Array.isArray(value) ? key : name });
    }
  }
  return found;
}

function isImageFill(value: object): value is ImageFill {
  return "fillType" in value && value.fillType === "image";
}

/**
 * Pictures with effects keep their natural size as tiles do, so `chartImageFillUsageSize` gives
 * neither a target in pixels.
 */
function usageOf(fill: ImageFill): ChartFillUsage {
  return {
    fill,
    // Tiles are as large as the picture itself.
    preserveNaturalSize: fill.tile !== undefined || chartImageFillNeedsRenderedSize(fill),
    hasSourceCrop: isCropped(fill.srcRect),
  };
}

export function collectChartImageFillUsages(chart: ChartModel): ChartFillUsage[] {
  return findImageFills(chart).map(({ fill }) => usageOf(fill));
}

export function collectChartImageFillUsagesForCharts(
  charts: readonly ChartModel[],
  isWanted: IsWanted,
): ChartFillUsage[] {
  return charts.flatMap((chart, index) =>
    collectChartImageFillUsages(chart).filter((usage) => isWanted(usage, index)),
  );
}

export function collectChartMarkerImageFills(chart: ChartModel): ImageFill[] {
  // The name recorded by the search is all that tells a marker's fill from the others.
  return findImageFills(chart).flatMap(({ fill, key }) => (key === "markerFill" ? [fill] : []));
}

export function collectChartMarkerImageFillsForCharts(charts: readonly ChartModel[]): ImageFill[] {
  return charts.flatMap(collectChartMarkerImageFills);
}

/** No fill of a chart is larger than the chart. */
export function chartImageFillUsageSize(
  { fill, preserveNaturalSize }: ChartFillUsage,
  { widthPt, heightPt, targetWidthPx, targetHeightPx }: Required<ChartPictureSize>,
): ChartPictureSize | undefined {
  // Written as a negation so that NaN is turned away along with zero and negative sizes.
  if (!(widthPt > 0 && heightPt > 0)) return undefined;
  if (preserveNaturalSize) return { widthPt, heightPt };
  // The crop goes in as well, because the target is for the whole picture while only a part of it
  // may show. Without a target there is no size at all.
  const target = imageTargetSize(targetWidthPx, targetHeightPx, fill.srcRect);
  return target && { widthPt, heightPt, ...target };
}

export function chartImageFillPixelTransform(
  fill: ImageFill,
  host?: ChartHost,
): Duotone | ChartPictureRecipe | undefined {
  const { blipEffects = [], duotone, rotWithShape } = fill;
  // Without effects the host does not matter, and what is left is the duotone or nothing.
  if (!chartImageFillNeedsRenderedSize(fill)) return duotone;
  // A picture that does not turn with its shape is given a rotation of 0, but keeps the flips of
  // the host. Without a host, rotation and flips stay undefined.
  return {
    effects: blipEffects,
    duotone,
    emuPerPixelX: EMU_PER_PIXEL,
    emuPerPixelY: EMU_PER_PIXEL,
    hostRotation: rotWithShape === false ? 0 : host?.rotation,
    hostFlipH: host?.flipH,
    hostFlipV: host?.flipV,
  };
}

export function assertChartFillRenderedSizeCount(count: number): void {
  // The limit itself still passes: 1024 sizes are accepted, 1025 are not.
  if (count > MOST_RENDERED_SIZES) {
    throw new OoxmlDecodedImageLimitError("image-effect-count", MOST_RENDERED_SIZES, count);
  }
}
