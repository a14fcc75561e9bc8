// The viewers of documents by their format. Each is fetched when a document needs it.

import { mathRenderer } from "@orvane/core/equations/math-renderer";
import type { PartFailure } from "@orvane/core/errors/part-failure-log";
import { probeNativeRouteSentinels } from "@orvane/core/fonts/route-sentinels";
import { loadStandInFonts } from "@orvane/core/fonts/stand-in-fonts";
import { tiffCodec } from "@orvane/core/image/tiff-codec";
import { englishWords, type PaintedWords } from "@orvane/core/painted-words";
import type { ReadingPlace } from "@orvane/core/viewer/unit-list-viewer";
import type { WorkerAhead } from "@orvane/core/worker/worker-ahead";
import { documentWorker } from "@orvane/docx/document/worker-ahead";
import { paintingWorker, presentationWorker } from "@orvane/pptx/deck/workers-ahead";
import type { ZoomStep } from "@orvane/protocol/zoom-keys";
import { englishNotes, type SheetNoteTexts } from "@orvane/xlsx/viewer/sheet-notes";
import type { BookPlace } from "@orvane/xlsx/viewer/xlsx-viewer";
import { workbookWorker } from "@orvane/xlsx/workbook/worker-ahead";
import type { SearchedViewer } from "./find-field.ts";
import { tellZoom } from "./heard-zoom.ts";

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

/** The page's theme, for what is painted and takes no styles. */
function pageColors() {
  const style = getComputedStyle(document.documentElement);
  const color = (name: string) => style.getPropertyValue(`--${name}`).trim();
  return {
    ground: color("muted"),
    line: color("border"),
    strongLine: color("strong"),
    text: color("muted-foreground"),
    picked: color("primary"),
  };
}

interface ViewerRequest {
  /** Texts by the names that the page's address gives them. */
  readonly texts: URLSearchParams;
  readonly password: string | undefined;
}

export type CreateViewer = (
  host: HTMLElement,
  notices: ViewerNotices,
  request: ViewerRequest,
) => DocumentViewer;

function namesUnits(texts: URLSearchParams) {
  const name = texts.get("unit") ?? "";
  return (number: number, count: number) =>
    name.replace("{number}", String(number)).replace("{count}", String(count));
}

/** Whatever the address leaves out is said in English. */
function paintedWords(texts: URLSearchParams): PaintedWords {
  const words = Object.entries(englishWords).map(([name, usual]) => [
    name,
    texts.get(name) ?? usual,
  ]);
  return { ...englishWords, ...Object.fromEntries(words) };
}

const MEBIBYTE = 1024 * 1024;

/** A view is ended that takes more than 512 MB, also while its worker reads a sheet. */
const sheetLimits = {
  maxRows: 1_048_576,
  maxCells: 1_500_000,
  maxOwnedUtf8Bytes: 48 * MEBIBYTE,
  maxJsonBytes: 120 * MEBIBYTE,
};

function sheetNotes(texts: URLSearchParams): Partial<SheetNoteTexts> {
  const names = Object.keys(englishNotes) as (keyof SheetNoteTexts)[];
  return Object.fromEntries(names.map((name) => [name, texts.get(name) ?? englishNotes[name]]));
}

function documentOptions(format: string, { texts, password }: ViewerRequest) {
  return {
    password,
    regionalFormat: texts.get("region") || "auto",
    words: paintedWords(texts),
    errorPlaceholder: { title: texts.get("failed") ?? "" },
    tiff: tiffCodec,
    onError: (error: Error) => console.warn(`[OfficeSandbox] ${format} render error:`, error),
  };
}

function pagedOptions(format: string, request: ViewerRequest) {
  return {
    ...documentOptions(format, request),
    enableTextSelection: true,
    progressiveLayout: true,
    background: "transparent",
    gap: 16,
    /** Leaves room for the control bar. */
    paddingBottom: 64,
    comments: true,
    nameUnit: namesUnits(request.texts),
    math: mathRenderer,
    onPartFailure: (failure: PartFailure) =>
      console.warn(
        "[OfficeSandbox] a part of the document can't be shown:",
        JSON.stringify(failure),
      ),
  };
}

/** What most documents ask for, while it is still on its way. */
function prepare(...workers: readonly WorkerAhead[]): void {
  for (const worker of workers) worker.prepare();
  // The fonts come in parts: one has the usual letters, another "ő" and the like.
  void loadStandInFonts([{ families: ["Calibri", "Cambria", "Symbol"], text: "ő" }]);
  void probeNativeRouteSentinels(document.fonts);
}

export const viewers = new Map<string, () => Promise<CreateViewer>>([
  [
    "docx",
    async () => {
      prepare(documentWorker);
      const [{ DocxScrollViewer }, { legacyDoc }, { findUsualFonts }] = await Promise.all([
        import("@orvane/docx"),
        import("@orvane/docx/document/legacy-doc"),
        import("@orvane/docx/document/usual-fonts"),
      ]);
      requestIdleCallback(findUsualFonts);
      return (host, { onVisibleUnit, ...notices }, request) =>
        new DocxScrollViewer(host, {
          ...pagedOptions("docx", request),
          legacyDoc,
          // Nobody shall agree to what they never noticed.
          showTrackedChanges: true,
          onVisiblePageChange: onVisibleUnit,
          ...notices,
        });
    },
  ],
  [
    "pptx",
    async () => {
      prepare(presentationWorker, paintingWorker);
      const [{ PptxScrollViewer }, { legacyPpt }] = await Promise.all([
        import("@orvane/pptx"),
        import("@orvane/pptx/deck/legacy-ppt"),
      ]);
      return (host, { onVisibleUnit, ...notices }, request) => {
        const { texts } = request;
        return new PptxScrollViewer(host, {
          ...pagedOptions("pptx", request),
          legacyPpt,
          enableMediaPlayback: true,
          hiddenSlideMode: "dim",
          loadingLabel: texts.get("loadingSlide") ?? "",
          mediaLabels: {
            playVideo: texts.get("playVideo") ?? "",
            playAudio: texts.get("playAudio") ?? "",
            unplayable: texts.get("unplayable") ?? "",
          },
          onVisibleSlideChange: onVisibleUnit,
          ...notices,
        });
      };
    },
  ],
  [
    "xlsx",
    async () => {
      prepare(workbookWorker);
      const [{ XlsxViewer }, { legacyXls }] = await Promise.all([
        import("@orvane/xlsx"),
        import("@orvane/xlsx/workbook/legacy-xls"),
      ]);
      return (host, { onLateCopy, onCutCopy }, request) => {
        const { texts } = request;
        const viewer = new XlsxViewer(host, {
          ...documentOptions("xlsx", request),
          legacyXls,
          notes: sheetNotes(texts),
          zoomLabel: texts.get("zoom") ?? "",
          showZoomSlider: true,
          frame: pageColors(),
          onLateCopy,
          onCutCopy,
          xlsxWorksheetLimits: sheetLimits,
        });
        return Object.assign(viewer, { showTheme: () => viewer.setFrame(pageColors()) });
      };
    },
  ],
]);
