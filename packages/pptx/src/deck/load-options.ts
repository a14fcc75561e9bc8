// What a caller can settle when a deck is loaded. The viewers take the same options and
// hand them on.

import type { MathRenderer } from "@orvane/core/equations/math-renderer";
import type { CjkLanguage } from "@orvane/core/fonts/cjk-language";
import type { TiffCodec } from "@orvane/core/image/decode-image";
import type { ModelSource } from "@orvane/core/source/model-source";
import type { ResourceOptions } from "@orvane/core/worker/resource-metrics";

/** What slides are painted with, beside their own records. */
export interface DeckPaintOptions {
  readonly math?: MathRenderer;
  readonly tiff?: TiffCodec;
  /** For Han characters whose language nothing tells; by default the deck's own. */
  readonly cjkFallback?: CjkLanguage;
  /** The language of numbers and dates, or "auto". */
  readonly regionalFormat?: string;
}

export interface LayoutCallbacks {
  onLayoutProgress?(progress: { readonly committedUnits: number }): void;
  onLayoutPartial?(partial: { readonly availableUnits: number; readonly exact: boolean }): void;
  /** With an error when the remaining slides cannot be had. */
  onLayoutComplete?(error?: Error): void;
}

export interface PptxLoadOptions extends DeckPaintOptions, LayoutCallbacks, ResourceOptions {
  /** The deck is loaded when its first slide is there; the others follow. */
  readonly progressiveLayout?: boolean;
  /** How long the worker may be silent when it has something to answer. */
  readonly workerTimeoutMs?: number;
  /** Readers of other formats; the first that claims a file gets it. */
  readonly legacyPpt?: ModelSource<"pptx">;
  readonly odp?: ModelSource<"pptx">;
}
