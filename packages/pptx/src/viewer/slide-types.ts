// What the viewers of documents deal with when the document is a deck.

import type { DocumentLink, FormatTypes } from "@orvane/core/viewer/document-format";
import type { SlideTextRunReport } from "@orvane/drawing/paint/element-text-run";
import type { PptxPresentation, SlideFailure } from "../deck/pptx-presentation.ts";
import type { SlideElementContext, SlideSelectionContext } from "./slide-context.ts";

export interface SlideLocation {
  readonly slide: number;
}

export type SlideLink = DocumentLink & {
  /** Where a link within the deck leads; nowhere without it. */
  readonly slideIndex?: number;
};

export interface SlideTypes extends FormatTypes {
  readonly failure: SlideFailure;
  readonly document: PptxPresentation;
  readonly run: SlideTextRunReport;
  readonly location: SlideLocation;
  readonly link: SlideLink;
  readonly element: SlideElementContext;
  readonly context: SlideSelectionContext;
}
