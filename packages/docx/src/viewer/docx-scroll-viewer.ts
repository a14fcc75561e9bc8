// Shows all pages of a document in one list that scrolls and zooms. Pages that are still
// being laid out join the list as they come.

import type { SelectionContextOptions } from "@orvane/core/viewer/document-format";
import type { UnitListOptions } from "@orvane/core/viewer/unit-list";
import { UnitListViewer } from "@orvane/core/viewer/unit-list-viewer";
import type { ScrollOptions } from "@orvane/core/viewer/viewport-navigator";
import type { DocxDocument } from "../document/docx-document.ts";
import { commentText } from "./comment-texts.ts";
import type { PageSelectionContext } from "./page-context.ts";
import {
  PageFormat,
  type PageTypes,
  type PageViewerOptions,
  PIXELS_PER_PT,
} from "./page-format.ts";

export interface DocxScrollViewerOptions extends PageViewerOptions, UnitListOptions {
  /** Called when another page comes in sight, and when more pages have been laid out. */
  readonly onVisiblePageChange?: (
    topPage: number,
    pageCount: number,
    layoutComplete: boolean,
  ) => void;
}

export interface GoToCommentOptions extends ScrollOptions {
  /** Where to look for what the comment is about; by default on the first page that shows some of it. */
  readonly pageIndex?: number | undefined;
}

export class DocxScrollViewer extends UnitListViewer<PageTypes, DocxScrollViewerOptions> {
  readonly #pages: PageFormat;
  /** Counts the comments that were asked for; only the last is shown. */
  #navigation = 0;

  /** A borrowed document stays its lender's; see `fromDocument`. */
  constructor(
    container: HTMLElement,
    options: DocxScrollViewerOptions = {},
    borrowed?: DocxDocument,
  ) {
    const format = new PageFormat(options);
    super({
      format,
      name: "DocxScrollViewer",
      container,
      options,
      borrowed,
      onVisibleUnitChange: options.onVisiblePageChange,
      borrowedMessage:
        "DocxScrollViewer.load() is unsupported on a Viewer created by fromDocument(); the borrowed document is already loaded.",
      canvasMessage:
        "DocxScrollViewer takes a container element (e.g. a <div>), not a <canvas> — the viewer creates and manages its own canvases. Pass a block container; for the single-page canvas API use DocxViewer.",
    });
    this.#pages = format;
  }

  /** A viewer of a document that is loaded already, and that stays the caller's. */
  static fromDocument(
    container: HTMLElement,
    document: DocxDocument,
    options?: DocxScrollViewerOptions,
  ): DocxScrollViewer {
    const viewer = new DocxScrollViewer(container, options, document);
    viewer.relayout();
    return viewer;
  }

  get pageCount(): number {
    return this.unitCount;
  }

  get topVisiblePage(): number {
    return this.list.topUnit;
  }

  scrollToPage(index: number, options?: ScrollOptions): void {
    this.scrollToUnit(index, options);
  }

  /** Shows a comment and picks it; false when there is none, or nothing is seen of its text. */
  async goToComment(commentId: string, options: GoToCommentOptions = {}): Promise<boolean> {
    this.assertAlive();
    const navigation = ++this.#navigation;
    const { document } = this;
    const comment = document?.comments.find(({ id }) => id === commentId);
    if (!document || comment?.parentId !== undefined || !comment) return false;
    const { pageIndex } = options;
    // No layout brings these.
    if (pageIndex !== undefined && !(Number.isInteger(pageIndex) && pageIndex >= 0)) return false;
    const findPage = () => {
      const page = pageIndex ?? document.getCommentPage(commentId);
      return page !== undefined && document.pageSize(page) ? page : undefined;
    };
    let page = findPage();
    if (page === undefined && !document.layoutComplete) {
      await this.waitUntilLayoutComplete();
      this.assertAlive();
      if (navigation !== this.#navigation || document !== this.document) return false;
      page = findPage();
    }
    if (page === undefined) return false;
    const [area] = (await document.readPage(page))?.comments.get(commentId) ?? [];
    this.assertAlive();
    if (!area || navigation !== this.#navigation || document !== this.document) return false;
    const { xPt, yPt, widthPt, heightPt } = area.rect;
    const x = (xPt + widthPt / 2) * PIXELS_PER_PT;
    this.list.goToPoint(page, x, (yPt + heightPt / 2) * PIXELS_PER_PT, options);
    this.list.comments?.setActive({ unit: page, id: commentId });
    return true;
  }

  /** The comment that the reader has picked, or else what is selected. */
  override getSelectionContext(
    options: SelectionContextOptions = {},
  ): PageSelectionContext | undefined {
    const selected = super.getSelectionContext(options);
    const { activeComment } = this;
    const comment = this.document?.comments.find(({ id }) => id === activeComment?.id);
    if (!activeComment || !comment) return selected;
    const { id: commentId, author } = comment;
    const text = commentText(comment).slice(0, options.maxTextCharacters);
    return { kind: "comment", pageIndex: activeComment.unit, commentId, author, text };
  }

  get hasTrackedChanges(): boolean {
    return this.document?.hasTrackedChanges ?? false;
  }

  /** Ends when the document is laid out with its changes shown, or without. */
  async setShowTrackedChanges(show: boolean): Promise<void> {
    this.assertAlive();
    // What was found stands elsewhere then.
    this.clearFind();
    await this.errors.ownBackgroundLifecycle(() => this.#pages.showChanges(this.document, show));
  }
}
