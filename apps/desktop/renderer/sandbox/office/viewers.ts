// The viewers of documents by their format. Those of texts and decks share most of their code, and
// come with the page. That of sheets is fetched when a document needs it, or while nobody has
// chosen one yet.

import { probeNativeRouteSentinels } from "@orvane/core/fonts/route-sentinels";
import { loadStandInFonts } from "@orvane/core/fonts/stand-in-fonts";
import type { ReadingPlace } from "@orvane/core/viewer/unit-list-viewer";
import type { WorkerAhead } from "@orvane/core/worker/worker-ahead";
import { documentWorker } from "@orvane/docx/document/worker-ahead";
import { paintingWorker, presentationWorker } from "@orvane/pptx/deck/workers-ahead";
import type { ZoomStep } from "@orvane/protocol/zoom-keys";
import type { BookPlace } from "@orvane/xlsx/viewer/xlsx-viewer";
import { workbookWorker } from "@orvane/xlsx/workbook/worker-ahead";
import { createDeckViewer } from "./deck-viewer.ts";
import type { SearchedViewer } from "./find-field.ts";
import { tellZoom } from "./heard-zoom.ts";
import { createTextViewer } from "./text-viewer.ts";

/** What a viewer tells of itself. Units are pages or slides, counted from 0. */
interface ViewerNotices {
  readonly onVisibleUnit: (top: number, count: number, isComplete: boolean) => void;
  readonly onScaleChange: (scale: number) => void;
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

interface ViewerCode {
  readonly workers: readonly WorkerAhead[];
  readonly load: () => CreateViewer | Promise<CreateViewer>;
}

const texts: ViewerCode = { workers: [documentWorker], load: () => createTextViewer };

const viewers = new Map<string, ViewerCode>([
  ["docx", texts],
  ["pptx", { workers: [presentationWorker, paintingWorker], load: () => createDeckViewer }],
  [
    "xlsx",
    {
      workers: [workbookWorker],
      load: async () => (await import("./sheet-viewer.ts")).createSheetViewer,
    },
  ],
]);

export async function loadViewer(format: string): Promise<CreateViewer> {
  const { workers, load } = viewers.get(format) ?? texts;
  for (const worker of workers) worker.prepare();
  return load();
}

/** A page that has no document after so long was started before somebody chose one. */
const CHOOSING_MS = 400;

/**
 * Has ready what documents of any format ask for. Whoever has waited for one already would only
 * wait longer for it.
 */
export async function prepareViewers(signal: AbortSignal): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve, CHOOSING_MS));
  if (signal.aborted) return;
  // The fonts come in parts: one has the usual letters, another "ő" and the like.
  void loadStandInFonts([{ families: ["Calibri", "Cambria", "Symbol"], text: "ő" }]);
  void probeNativeRouteSentinels(document.fonts);
  for (const format of viewers.keys()) {
    await loadViewer(format);
    if (signal.aborted) return;
  }
  const [{ findUsualFonts }] = await Promise.all([
    import("@orvane/docx/document/usual-fonts"),
    // Slides ask for it once the pointer comes.
    import("@orvane/pptx/viewer/slide-hits"),
  ]);
  if (!signal.aborted) requestIdleCallback(findUsualFonts);
}

/** Ends the workers that wait for documents of other formats. */
export function keepViewer(format: string): void {
  for (const [name, { workers }] of viewers)
    if (name !== format) for (const worker of workers) worker.end();
}
