// Where the units of a document are painted: on the page's own thread, or in a worker.

import type { ChartRenderers } from "../chart/prepare-chart.ts";
import { type MathRenderer, mathRenderer } from "../equations/math-renderer.ts";
import type { TiffCodec } from "../image/decode-image.ts";
import type { SvgDecoder } from "../image/svg-picture.ts";
import { tiffCodec } from "../image/tiff-codec.ts";
import type { LoadMode } from "./resource-metrics.ts";

export interface ViewerModeOptions extends ChartRenderers {
  /** By default this is a worker, if that can do all that is asked for. */
  readonly mode?: LoadMode | undefined;
  readonly math?: MathRenderer | undefined;
  readonly tiff?: TiffCodec | undefined;
  /** Draws SVG pictures. By default the page does, which can't go on before each is drawn. */
  readonly svgDecoder?: SvgDecoder | undefined;
}

/** A worker has renderers of its own, and cannot be given those of the embedding page. */
export function resolveViewerMode(options: ViewerModeOptions): LoadMode {
  const { mode, math = mathRenderer, tiff = tiffCodec, threeD, regionMap, chartEx } = options;
  const hasOwnRenderers = math === mathRenderer && tiff === tiffCodec;
  const canWorkBeside = hasOwnRenderers && !threeD && !regionMap && !chartEx;
  return mode !== "main" && canWorkBeside ? "worker" : "main";
}
