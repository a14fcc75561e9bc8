// Shows one page at a time, on a canvas that stays its caller's.

import { LoadingOverlay } from "@orvane/core/viewer/loading-overlay";
import { UnitViewer, type UnitViewerOptions } from "@orvane/core/viewer/unit-viewer";
import type { DocxDocument } from "../document/docx-document.ts";
import { PageFormat, type PageTypes, type PageViewerOptions } from "./page-format.ts";

export interface DocxViewerOptions extends PageViewerOptions, UnitViewerOptions<PageTypes> {
  /** Called when another page is shown, and when more pages have been laid out. */
  readonly onPageChange?: (page: number, pageCount: number, layoutComplete: boolean) => void;
}

export class DocxViewer extends UnitViewer<PageTypes, DocxViewerOptions> {
  readonly #pages: PageFormat;
  /** A borrowed document stays its lender's; see `fromDocument`. */
  constructor(canvas: HTMLCanvasElement, options: DocxViewerOptions = {}, borrowed?: DocxDocument) {
    const format = new PageFormat(options);
    format.createLoading = createLoadingIndicator;
    super({
      format,
      name: "DocxViewer",
      canvas,
      options,
      borrowed,
      onUnitChange: options.onPageChange,
      borrowedMessage:
        "DocxViewer.load() is unsupported on a Viewer created by fromDocument(); the borrowed document is already loaded.",
    });
    this.#pages = format;
  }

  /** A viewer of a document that is loaded already; it shows nothing until it is asked to. */
  static fromDocument(
    canvas: HTMLCanvasElement,
    document: DocxDocument,
    options?: DocxViewerOptions,
  ): DocxViewer {
    return new DocxViewer(canvas, options, document);
  }

  get pageCount(): number {
    return this.unitCount;
  }

  get currentPage(): number {
    return this.currentUnit;
  }

  /** Waits for a page that is still to come; in place of one that there is not, shows the last. */
  goToPage(index: number): Promise<void> {
    return this.show(async () => {
      const wanted = Math.max(0, Math.trunc(index) || 0);
      const { document } = this;
      if (document && !document.layoutComplete) await this.waitFor(document, wanted);
      return Math.min(wanted, this.pageCount - 1);
    });
  }

  nextPage(): Promise<void> {
    return this.goToPage(this.currentPage + 1);
  }

  prevPage(): Promise<void> {
    return this.goToPage(this.currentPage - 1);
  }

  async setShowTrackedChanges(show: boolean): Promise<void> {
    this.assertAlive();
    // What was found stands elsewhere then.
    this.clearFind();
    await this.errors.ownBackgroundLifecycle(() => this.#pages.showChanges(this.document, show));
  }
}

function createLoadingIndicator(wrapper: HTMLElement): LoadingOverlay {
  const overlay = new LoadingOverlay(wrapper, "Loading page");
  const progress = wrapper.ownerDocument.createElement("progress");
  progress.ariaHidden = "true";
  overlay.layer.append(progress);
  return overlay;
}
