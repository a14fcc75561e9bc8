// Shows the pages of a document in one list that scrolls and zooms. Only what is near the
// viewport is mounted and painted; pages that are still being laid out join the list as
// they come.

import { CanvasSlotRenderer } from "@orvane/core/viewer/canvas-slot-renderer";
import { DocumentOwner } from "@orvane/core/viewer/document-owner";
import { createElementLayer } from "@orvane/core/viewer/element-layer";
import { ErrorRouter } from "@orvane/core/viewer/error-router";
import { openExternalHyperlink } from "@orvane/core/viewer/external-link";
import { FindController, type FindMatch } from "@orvane/core/viewer/find-controller";
import { FindHighlightPainter } from "@orvane/core/viewer/find-highlights";
import { ViewerLayoutMetrics, type ViewerLayoutOptions } from "@orvane/core/viewer/layout-metrics";
import {
  createPageSlot,
  defaultPageShadow,
  type PageShadow,
  type UnitSlot,
} from "@orvane/core/viewer/page-slot";
import { RenderDispatcher } from "@orvane/core/viewer/render-dispatcher";
import { ScrollViewport } from "@orvane/core/viewer/scroll-viewport";
import { SlotPool, type WaitList } from "@orvane/core/viewer/slot-pool";
import { plainSlots, SlotPositioner } from "@orvane/core/viewer/slot-positioner";
import type { FindOptions } from "@orvane/core/viewer/text-matcher";
import { ViewerLoader } from "@orvane/core/viewer/viewer-loader";
import { type ScrollOptions, ViewportNavigator } from "@orvane/core/viewer/viewport-navigator";
import { VisibleIndexNotifier } from "@orvane/core/viewer/visible-index";
import { ZoomController } from "@orvane/core/viewer/zoom-controller";
import { DocxDocument, type DocxLoadOptions } from "../document/docx-document.ts";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import { collectPageRuns, type PageRun } from "../paint/page-runs.ts";
import { renderDocumentPage } from "../paint/render-page.ts";
import {
  buildHighlightLayer,
  buildTextLayer,
  type HighlightColors,
  type PageHyperlink,
} from "./page-layers.ts";
import { PageStack } from "./page-stack.ts";

export interface DocxScrollViewerOptions extends DocxLoadOptions, ViewerLayoutOptions {
  readonly enableTextSelection?: boolean;
  /** Zooms by the wheel while Ctrl is held; on by default. */
  readonly enableZoom?: boolean;
  /** Keeps the zoom relative to the viewer's width; on by default. */
  readonly refitOnResize?: boolean;
  /** 0.1 and 4 by default. */
  readonly zoomMin?: number;
  readonly zoomMax?: number;
  readonly background?: string;
  readonly pageShadow?: PageShadow;
  readonly findHighlightColors?: HighlightColors;
  readonly onScaleChange?: (scale: number) => void;
  /** Also told when more pages have been laid out. */
  readonly onVisiblePageChange?: (
    topPage: number,
    pageCount: number,
    layoutComplete: boolean,
  ) => void;
  /** Failures that reject no promise. */
  readonly onError?: (error: Error) => void;
}

export interface PageLocation {
  readonly page: number;
}

interface DocumentPageSlot extends UnitSlot {
  shownIndex: number;
  /** The page that is shown or being painted. */
  shownPage: LaidOutPage | undefined;
}

const viewerName = "DocxScrollViewer";
const settleDelayMs = 150;

export class DocxScrollViewer {
  readonly #options: DocxScrollViewerOptions;
  readonly #errors: ErrorRouter;
  readonly #owner = new DocumentOwner<DocxDocument>(viewerName);
  readonly #viewport: ScrollViewport;
  readonly #metrics: ViewerLayoutMetrics;
  readonly #stack: PageStack;
  readonly #zoom: ZoomController;
  readonly #positioner: SlotPositioner<DocumentPageSlot>;
  readonly #pool: SlotPool<DocumentPageSlot>;
  readonly #painter: CanvasSlotRenderer<DocumentPageSlot, PageRun>;
  readonly #navigator: ViewportNavigator;
  readonly #visible: VisibleIndexNotifier;
  readonly #find: FindController<PageRun, PageLocation>;
  readonly #highlights: FindHighlightPainter<DocumentPageSlot, PageRun, PageLocation>;
  readonly #loader: ViewerLoader<string | ArrayBuffer, DocxDocument>;
  #stopFollowing = () => {};
  #isFinding = false;
  readonly #life = new AbortController();

  constructor(container: HTMLElement, options: DocxScrollViewerOptions = {}) {
    if (container.tagName === "CANVAS") {
      throw new Error("DocxScrollViewer takes a container element (e.g. a <div>), not a <canvas>");
    }
    this.#options = options;
    this.#errors = new ErrorRouter(viewerName, options.onError);
    this.#viewport = new ScrollViewport(container, {
      background: options.background,
      comments: false,
      onScroll: () => {
        if (this.#zoom.established) this.#pool.mount(undefined, false);
      },
      onOutsideComment: () => {},
    });
    const { scrollHost, spacer } = this.#viewport;
    this.#metrics = new ViewerLayoutMetrics({ options, container, scrollHost });
    const padLeft = () => this.#metrics.horizontalPadding().left;
    const document = () => this.#owner.current;
    this.#stack = new PageStack({
      metrics: this.#metrics,
      document,
      scale: () => this.#zoom.scale,
    });
    const stack = this.#stack;
    this.#zoom = new ZoomController({
      ...stack,
      scrollHost,
      spacer,
      zoomMin: options.zoomMin,
      zoomMax: options.zoomMax,
      refitOnResize: options.refitOnResize,
      baseScale: () => {
        const { contentWidth = 0 } = stack.widestPage() ?? {};
        return contentWidth > 0 ? this.#metrics.fitWidth() / contentWidth : 0;
      },
      fitWidthPx: () => this.#metrics.fitWidth(),
      fitContentSize: () => stack.widestPage(),
      padLeft,
      recomputeHeights: () => stack.measure(),
      syncSpacerWidth: () => this.#syncSpacerWidth(),
      invalidateRender: () => this.#pool.renderEpoch++,
      preview: () => this.#pool.preview(),
      scheduleSettle: () => this.#pool.scheduleSettle(settleDelayMs),
      relayout: () => this.#layOut(),
      mountVisible: () => this.#pool.mount(),
      onScaleChange: (scale) => options.onScaleChange?.(scale),
    });
    this.#positioner = new SlotPositioner(plainSlots);
    this.#pool = this.#createPool();
    this.#painter = this.#createPainter();
    this.#navigator = new ViewportNavigator({
      ...stack,
      scrollHost,
      spacer,
      established: () => this.#zoom.established,
      padLeft,
      marginOrigin: () => 0,
      mount: () => this.#pool.mount(),
    });
    this.#visible = new VisibleIndexNotifier((...notice) =>
      options.onVisiblePageChange?.(...notice),
    );
    this.#find = new FindController({
      count: stack.count,
      collectRuns: async (index) => {
        const page = document()?.pageAt(index);
        return page ? collectPageRuns(page) : [];
      },
      location: (page) => ({ page }),
      startsPassage: (previous, run) => previous.paragraph.id !== run.paragraph.id,
    });
    this.#highlights = new FindHighlightPainter({
      slots: () => this.#pool.slots,
      active: () => this.#isFinding,
      runs: (page) => this.#find.unitRuns(page),
      setRuns: (page, runs) => this.#find.setUnitRuns(page, runs),
      paint: (index, { highlightLayer }, runs) => {
        const page = document()?.pageAt(index);
        const found = this.#find.unitHighlights(index);
        const { findHighlightColors } = options;
        if (page) buildHighlightLayer(highlightLayer, page, runs, found, findHighlightColors);
      },
      reveal: (page) => this.scrollToPage(page),
      unitOf: ({ page }) => page,
    });
    this.#loader = this.#createLoader();
    this.#zoom.bind(container, options.enableZoom !== false);
  }

  /** Ends when the pages in sight are painted. */
  load(source: string | ArrayBuffer): Promise<void> {
    return this.#loader.load(source);
  }

  get pageCount(): number {
    return this.#stack.count();
  }

  get topVisiblePage(): number {
    return this.#pool.lastRange?.topIndex ?? 0;
  }

  get layoutComplete(): boolean {
    return this.#owner.current?.layoutComplete ?? true;
  }

  scrollToPage(index: number, options?: ScrollOptions): void {
    this.#navigator.scrollToUnit(index, options);
  }

  getScale(): number {
    return this.#zoom.getScale();
  }

  setScale(scale: number): void {
    this.#zoom.setScale(scale);
  }

  zoomIn(): void {
    this.#zoom.zoomIn();
  }

  zoomOut(): void {
    this.#zoom.zoomOut();
  }

  fitWidth(): void {
    this.#zoom.fit("width");
  }

  fitPage(): void {
    this.#zoom.fit("page");
  }

  /** Waits for all pages. */
  async findText(query: string, options?: FindOptions): Promise<FindMatch<PageLocation>[]> {
    const document = this.#owner.current;
    if (!document) return [];
    if (!document.layoutComplete) {
      await this.#errors.ownBackgroundLifecycle(() => document.waitUntilLayoutComplete());
    }
    this.#isFinding = query !== "";
    const matches = await this.#errors.ownAwaitable(() => this.#find.find(query, options));
    this.#highlights.redrawAll();
    return matches;
  }

  findNext(): FindMatch<PageLocation> | undefined {
    return this.#highlights.activate(this.#find.next());
  }

  findPrev(): FindMatch<PageLocation> | undefined {
    return this.#highlights.activate(this.#find.prev());
  }

  clearFind(): void {
    this.#isFinding = false;
    this.#find.invalidate();
    this.#highlights.redrawAll();
  }

  destroy(): void {
    if (this.#life.signal.aborted) return;
    this.#life.abort();
    this.#errors.close();
    this.#stopFollowing();
    this.#highlights.destroy();
    this.#pool.destroy();
    this.#zoom.destroy();
    this.#viewport.destroy();
    this.#owner.close();
  }

  #createPool(): SlotPool<DocumentPageSlot> {
    const { scrollHost, spacer } = this.#viewport;
    const stack = this.#stack;
    const position = (page: number, slot: DocumentPageSlot) =>
      this.#positioner.position(page, slot, {
        top: stack.offset(page),
        width: stack.width(page),
        height: stack.height(page),
        hostWidth: scrollHost.clientWidth,
        padLeft: this.#metrics.horizontalPadding().left,
      });
    return new SlotPool({
      spacer,
      count: stack.count,
      range: () =>
        stack.rangeAt(scrollHost.scrollTop, scrollHost.clientHeight, this.#metrics.overscan()),
      scale: () => this.#zoom.scale,
      syncSpacerWidth: () => this.#syncSpacerWidth(),
      createSlot: () => this.#createSlot(),
      attachSlot: (slot) => scrollHost.append(slot.wrapper),
      resetSlot: (slot) => {
        slot.dispatcher.destroy();
        slot.dispatcher = new RenderDispatcher(slot.canvas, false);
        this.#positioner.reset(slot);
        slot.shownIndex = -1;
        slot.shownPage = undefined;
        slot.renderedScale = -1;
        slot.wrapper.remove();
      },
      positionSlot: position,
      renderSlot: (page, slot, report) => this.#renderSlot(page, slot, report),
      previewSlot: (page, slot) => {
        position(page, slot);
        const [width, height] = [stack.width(page), stack.height(page)];
        this.#positioner.preview(slot, width, height, this.#zoom.scale);
      },
      settleSlot: (page, slot) => void this.#painter.settle(page, slot),
      onRange: (range) => this.#visible.publish(range, stack.count(), this.layoutComplete),
    });
  }

  #createSlot(): DocumentPageSlot {
    const { scrollHost } = this.#viewport;
    const { enableTextSelection = false, pageShadow = defaultPageShadow } = this.#options;
    const parts = createPageSlot(scrollHost, enableTextSelection, pageShadow);
    scrollHost.append(parts.wrapper);
    return {
      ...parts,
      elementLayer: createElementLayer(parts.wrapper, false),
      commentMargin: undefined,
      commentDecorationLayer: undefined,
      commentGeometry: undefined,
      dispatcher: new RenderDispatcher(parts.canvas, false),
      renderedScale: -1,
      shownIndex: -1,
      shownPage: undefined,
    };
  }

  #createPainter(): CanvasSlotRenderer<DocumentPageSlot, PageRun> {
    const document = () => this.#owner.current;
    return new CanvasSlotRenderer({
      slots: () => this.#pool.slots,
      epoch: () => this.#pool.renderEpoch,
      scale: () => this.#zoom.scale,
      width: this.#stack.width,
      dpr: () => this.#metrics.dpr(),
      slotIndex: ({ shownIndex }) => shownIndex,
      token: () => 0,
      nextToken: () => 0,
      shadow: () => this.#options.pageShadow ?? defaultPageShadow,
      wantRuns: ({ textLayer }) => textLayer !== undefined || this.#isFinding,
      render: async ({ unit, canvas, width, dpr }, onRun) => {
        const shown = document();
        const page = shown?.pageAt(unit);
        if (!shown || !page) return;
        await renderDocumentPage(canvas, page, { width, dpr, pictures: shown.pictures });
        if (onRun) for (const run of collectPageRuns(page)) onRun(run);
      },
      commitRuns: (index, slot, runs, width) => {
        const page = document()?.pageAt(index);
        if (!runs || !page) return;
        if (slot.textLayer) {
          const follow = (link: PageHyperlink) => this.#follow(link);
          buildTextLayer(slot.textLayer, page, runs, width / page.widthPt, follow);
        }
        this.#highlights.refreshRuns(index, runs);
        this.#highlights.redrawSlot(index, slot);
      },
      reportError: (error) => this.#errors.report(error),
    });
  }

  #createLoader(): ViewerLoader<string | ArrayBuffer, DocxDocument> {
    return new ViewerLoader({
      name: viewerName,
      owner: this.#owner,
      borrowed: false,
      borrowedMessage: "",
      destroyed: () => this.#life.signal.aborted,
      acquire: (source, overtaken) => {
        const signal = AbortSignal.any([overtaken, this.#life.signal]);
        return DocxDocument.load(source, this.#options, signal);
      },
      beforeReplace: () => {
        this.#stopFollowing();
        this.clearFind();
        for (const [page, slot] of this.#pool.slots) this.#pool.recycleSlot(page, slot);
        this.#visible.resetIndex();
      },
      afterReplace: (document) => this.#followLayout(document),
      mountOpeningWindow: () => {
        const paints: WaitList = [];
        this.#layOut(paints);
        return Promise.all(paints);
      },
      selectionChanged: () => {},
    });
  }

  #followLayout({ publications }: DocxDocument): void {
    this.#stopFollowing = publications.subscribe(
      ({ error }) => {
        if (error) this.#errors.reportBackground(error, false);
        else this.#showNewPages();
      },
      (error) => this.#errors.report(error),
    );
  }

  /** Paints again what a later pass of the layout has changed. */
  #showNewPages(): void {
    this.#layOut();
    for (const [page, slot] of this.#pool.slots) void this.#renderSlot(page, slot, true);
  }

  #layOut(paints?: WaitList): void {
    this.#stack.measure();
    if (!this.#zoom.established) {
      if (!this.#zoom.establishBase()) return;
      this.#stack.measure();
    }
    this.#pool.syncSpacer();
    this.#pool.mount(paints);
  }

  #renderSlot(index: number, slot: DocumentPageSlot, report: boolean): Promise<void> | undefined {
    const page = this.#owner.current?.pageAt(index);
    if (!page || slot.shownPage === page) return undefined;
    slot.shownIndex = index;
    slot.shownPage = page;
    return this.#painter.render(index, slot, report);
  }

  #syncSpacerWidth(): void {
    const { left, right } = this.#metrics.horizontalPadding();
    const { contentWidth = 0 } = this.#stack.widestPage() ?? {};
    const width = contentWidth * this.#zoom.scale + left + right;
    this.#viewport.spacer.style.width = `${width}px`;
  }

  #follow(link: PageHyperlink): void {
    if (link.kind === "external") {
      openExternalHyperlink(link.url);
      return;
    }
    const page = this.#owner.current?.pageOfBookmark(link.ref);
    if (page !== undefined) this.scrollToPage(page);
  }
}
