// What both viewers of slides can be told.

import type { ErrorPlaceholderOption } from "@orvane/core/errors/placeholder-option";
import type { ImageResourceOptions } from "@orvane/core/image/image-targets";
import type { PptxLoadOptions, SlideFailure } from "../deck/pptx-presentation.ts";
import type { SlideDim } from "./hidden-slide-dim.ts";
import type { HiddenSlideMode } from "./shown-slides.ts";
import type { SlideSelectionContext } from "./slide-context.ts";
import type { FindHighlightColors } from "./slide-highlight-layer.ts";
import type { ResolvedHyperlink } from "./slide-hyperlinks.ts";

export interface SlideViewerOptions extends PptxLoadOptions {
  /** CSS pixels that slides are fitted into; by default what the viewer has. */
  readonly width?: number;
  readonly dpr?: number;
  /** 0.1 and 4 by default. */
  readonly zoomMin?: number;
  readonly zoomMax?: number;
  /** "show" by default. */
  readonly hiddenSlideMode?: HiddenSlideMode;
  readonly hiddenSlideDim?: Partial<SlideDim>;
  readonly enableTextSelection?: boolean;
  readonly enableElementSelection?: boolean;
  /** Films and sounds can be played. */
  readonly enableMediaPlayback?: boolean;
  /** On by default. */
  readonly enableHyperlinks?: boolean;
  /** How many CSS pixels beside a line still hit it; 6 by default. */
  readonly elementHitTolerance?: number;
  readonly findHighlightColors?: FindHighlightColors;
  /** Stands in place of slides that cannot be read. */
  readonly errorPlaceholder?: ErrorPlaceholderOption;
  readonly imageResources?: ImageResourceOptions;
  readonly onScaleChange?: (scale: number) => void;
  /** Failures that reject no promise. */
  readonly onError?: (error: Error) => void;
  /** Once for each slide. */
  readonly onPartFailure?: (failure: SlideFailure) => void;
  readonly onSelectionContextChange?: (context: SlideSelectionContext | undefined) => void;
  readonly onContextMenu?: (menu: SlideContextMenu) => void;
  /** Takes the place of what the viewer does with links. */
  readonly onHyperlinkClick?: (link: ResolvedHyperlink) => void;
}

export interface SlideContextMenu {
  readonly originalEvent: MouseEvent;
  /** What was selected at the pointer. */
  readonly getContext: () => Promise<SlideSelectionContext | undefined>;
}

export function checkHitTolerance({ elementHitTolerance = 6 }: SlideViewerOptions): number {
  if (!Number.isFinite(elementHitTolerance) || elementHitTolerance < 0) {
    throw new RangeError("elementHitTolerance must be a finite non-negative number.");
  }
  return elementHitTolerance;
}
