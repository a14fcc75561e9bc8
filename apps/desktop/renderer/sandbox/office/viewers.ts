// What the page of a document knows of its viewer, whatever the format.

import type { MayOpenLink } from "@orvane/core/viewer/external-link";
import type { ReadingPlace } from "@orvane/core/viewer/unit-list-viewer";
import type { ZoomStep } from "@orvane/protocol/zoom-keys";
import type { BookPlace } from "@orvane/xlsx/viewer/xlsx-viewer";
import type { SearchedViewer } from "./find-field.ts";
import { tellZoom } from "./heard-zoom.ts";

/** What a viewer tells of itself. Units are pages or slides, counted from 0. */
interface ViewerNotices {
  readonly onVisibleUnit: (top: number, count: number, isComplete: boolean) => void;
  readonly onScaleChange: (scale: number) => void;
  readonly mayOpenLink: MayOpenLink;
  readonly onLateCopy: () => void;
  /** What is said then. */
  readonly onCutCopy: (note: string) => void;
}

export interface DocumentViewer {
  load(document: ArrayBuffer): Promise<void>;
  zoomIn(): void;
  zoomOut(): void;
  fitWidth(): void;
  getScale(): number;
  /** Shows the theme of the page, where styles alone don't do it. */
  showTheme?(): void;
  /** Goes to where the last link was followed; false when there is none left. */
  goBack(): boolean;
  /** Sounds and films rest where they are. */
  pauseMedia?(): void;
  destroy(): void;
}

/** Scrolls through the units of a document, and leaves the controls for it to the page. */
export interface UnitViewer extends DocumentViewer, SearchedViewer {
  /** The one that fills most of the view. */
  readonly mainUnit: number;
  readonly readingPlace: ReadingPlace | undefined;
  goToPlace(place: ReadingPlace): Promise<void>;
  scrollToUnit(unit: number, options: ScrollOptions): void;
}

/** Shows one sheet at a time, with controls of its own. */
interface SheetViewer extends DocumentViewer, SearchedViewer {
  readonly readingPlace: BookPlace | undefined;
  goToPlace(place: BookPlace): Promise<void>;
  addTool(button: HTMLElement): void;
}

/** Shows what the authors of a document have changed, or the text without it. */
interface ReviewedViewer extends DocumentViewer {
  readonly hasTrackedChanges: boolean;
  setShowTrackedChanges(show: boolean): Promise<void>;
}

export function zoomDocument(viewer: DocumentViewer, step: ZoomStep): void {
  if (step === "in") viewer.zoomIn();
  else if (step === "out") viewer.zoomOut();
  else viewer.fitWidth();
  tellZoom(viewer.getScale());
}

export function isUnderReview(viewer: DocumentViewer): viewer is ReviewedViewer {
  return "hasTrackedChanges" in viewer && viewer.hasTrackedChanges === true;
}

export function hasUnits(viewer: DocumentViewer): viewer is UnitViewer {
  return "scrollToUnit" in viewer;
}

export function hasSheets(viewer: DocumentViewer): viewer is SheetViewer {
  return "addTool" in viewer;
}

export interface ViewerRequest {
  /** Texts by the names that the page's address gives them. */
  readonly texts: URLSearchParams;
  readonly password: string | undefined;
}

export type CreateViewer = (
  host: HTMLElement,
  notices: ViewerNotices,
  request: ViewerRequest,
) => DocumentViewer;

/** The viewers that a page has, by their format. */
export interface Viewers {
  load(format: string): Promise<CreateViewer>;
  /** Has ready what documents of any format ask for, if nobody chooses one before long. */
  prepare(isChosen: AbortSignal): Promise<void>;
  /** Ends the workers that wait for documents of other formats. */
  keep(format: string): void;
}
