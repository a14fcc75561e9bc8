// A viewer over units that are painted in a few strokes: all that the framework asks of
// a viewer, and nothing else.

import { beginPaint } from "../canvas/paint-turns.ts";
import { BitmapSlotRenderer } from "./bitmap-slot-renderer.ts";
import { CanvasSlotRenderer } from "./canvas-slot-renderer.ts";
import { DocumentOwner, type ViewerDocument } from "./document-owner.ts";
import { createElementLayer } from "./element-layer.ts";
import { ErrorRouter } from "./error-router.ts";
import { FindController } from "./find-controller.ts";
import { FindHighlightPainter } from "./find-highlights.ts";
import { measureTextSlice, percentOf } from "./layer-measures.ts";
import { ViewerLayoutMetrics, type ViewerLayoutOptions } from "./layout-metrics.ts";
import { createPageSlot, defaultPageShadow, type UnitSlot } from "./page-slot.ts";
import { RenderDispatcher } from "./render-dispatcher.ts";
import { ScrollViewport } from "./scroll-viewport.ts";
import type { SlotRender, SlotRenderHooks } from "./slot-currency.ts";
import { SlotPool, type WaitList } from "./slot-pool.ts";
import { plainSlots, SlotPositioner } from "./slot-positioner.ts";
import type { UnitStack } from "./unit-range.ts";
import { uniformUnitRange } from "./unit-range.ts";
import { ViewerLoader } from "./viewer-loader.ts";
import type { ViewerMode } from "./viewer-mode.ts";
import { ViewportNavigator } from "./viewport-navigator.ts";
import { VisibleIndexNotifier } from "./visible-index.ts";
import { ZoomController } from "./zoom-controller.ts";

export const unitWidth = 960;
export const unitHeight = 540;

export class PaintedDocument implements ViewerDocument {
  readonly count: number;
  isDestroyed = false;
  /** Awaited before every paint; throws to make it fail. */
  beforePaint: (unit: number, scale: number) => Promise<void> | undefined = () => undefined;

  constructor(count: number) {
    this.count = count;
  }

  destroy(): void {
    this.isDestroyed = true;
  }
}

export interface PaintedRun {
  readonly text: string;
  readonly font: string;
}

export interface PaintedSlot extends UnitSlot {
  shownUnit: number;
}

export interface PaintedViewerOptions extends ViewerLayoutOptions {
  readonly mode?: ViewerMode;
  readonly refitOnResize?: boolean;
  readonly zoomMax?: number;
  readonly onError?: (error: Error) => void;
  readonly onScaleChange?: (scale: number) => void;
  readonly onVisibleUnit?: (topIndex: number, total: number, complete: boolean) => void;
}

export function unitText(unit: number): string {
  return `Unit ${unit + 1}`;
}

export class PaintedUnitsViewer {
  readonly options: PaintedViewerOptions;
  readonly frame: ScrollViewport;
  readonly pool: SlotPool<PaintedSlot>;
  readonly zoom: ZoomController;
  readonly navigator: ViewportNavigator;
  readonly find: FindController<PaintedRun, number>;
  readonly highlights: FindHighlightPainter<PaintedSlot, PaintedRun, number>;
  readonly #owner = new DocumentOwner<PaintedDocument>("PaintedUnitsViewer");
  readonly #errors: ErrorRouter;
  readonly #metrics: ViewerLayoutMetrics;
  readonly #positioner: SlotPositioner<PaintedSlot>;
  readonly #onCanvas: CanvasSlotRenderer<PaintedSlot, PaintedRun>;
  readonly #onBitmap: BitmapSlotRenderer<PaintedSlot, PaintedRun>;
  readonly #visible: VisibleIndexNotifier;
  readonly #loader: ViewerLoader<PaintedDocument, PaintedDocument>;
  #isFinding = false;
  #isDestroyed = false;

  constructor(container: HTMLElement, options: PaintedViewerOptions = {}) {
    this.options = options;
    this.#errors = new ErrorRouter("PaintedUnitsViewer", options.onError);
    this.frame = new ScrollViewport(container, {
      comments: false,
      onScroll: () => {
        if (this.zoom.established) this.pool.mount(undefined, false);
      },
      onOutsideComment: () => {},
    });
    const { scrollHost, spacer } = this.frame;
    this.#metrics = new ViewerLayoutMetrics({ options, container, scrollHost });
    const metrics = this.#metrics;
    const padLeft = () => metrics.horizontalPadding().left;

    const stack: UnitStack = {
      count: () => this.#owner.current?.count ?? 0,
      offset: (unit) => metrics.verticalPadding().leading + unit * (this.#height() + metrics.gap()),
      height: () => this.#height(),
      indexAt: (offset) => this.#rangeAt(offset, 0, 0).topIndex,
      totalHeight: () => this.#rangeAt(0, 0, 0).totalHeight,
    };

    this.zoom = new ZoomController({
      ...stack,
      scrollHost,
      spacer,
      zoomMax: options.zoomMax,
      refitOnResize: options.refitOnResize,
      baseScale: () => metrics.fitWidth() / unitWidth,
      fitWidthPx: () => metrics.fitWidth(),
      fitContentSize: () => ({ contentWidth: unitWidth, contentHeight: unitHeight }),
      padLeft,
      // All heights follow from the zoom.
      recomputeHeights: () => {},
      syncSpacerWidth: () => this.#syncSpacerWidth(),
      invalidateRender: () => this.pool.renderEpoch++,
      preview: () => this.pool.preview(),
      scheduleSettle: () => this.pool.scheduleSettle(150),
      relayout: () => this.relayout(),
      mountVisible: () => this.pool.mount(),
      onScaleChange: options.onScaleChange,
    });

    this.#positioner = new SlotPositioner(plainSlots);
    const position = (unit: number, slot: PaintedSlot) =>
      this.#positioner.position(unit, slot, {
        top: stack.offset(unit),
        width: this.#width(),
        height: this.#height(),
        hostWidth: scrollHost.clientWidth,
        padLeft: padLeft(),
      });

    const { mode = "main" } = options;
    this.pool = new SlotPool<PaintedSlot>({
      spacer,
      count: stack.count,
      range: () => this.#rangeAt(scrollHost.scrollTop, scrollHost.clientHeight, metrics.overscan()),
      scale: () => this.zoom.scale,
      syncSpacerWidth: () => this.#syncSpacerWidth(),
      createSlot: () => {
        const parts = createPageSlot(scrollHost, true, defaultPageShadow);
        scrollHost.append(parts.wrapper);
        return {
          ...parts,
          elementLayer: createElementLayer(parts.wrapper, false),
          commentMargin: undefined,
          commentDecorationLayer: undefined,
          commentGeometry: undefined,
          dispatcher: new RenderDispatcher(parts.canvas, mode === "worker"),
          renderedScale: -1,
          shownUnit: -1,
        };
      },
      attachSlot: (slot) => scrollHost.append(slot.wrapper),
      resetSlot: (slot) => {
        slot.dispatcher.destroy();
        slot.dispatcher = new RenderDispatcher(slot.canvas, mode === "worker");
        this.#positioner.reset(slot);
        slot.renderedScale = -1;
        slot.shownUnit = -1;
        slot.wrapper.remove();
      },
      positionSlot: position,
      renderSlot: (unit, slot, report) => {
        slot.shownUnit = unit;
        return mode === "worker"
          ? this.#onBitmap.render(unit, slot, report)
          : this.#onCanvas.render(unit, slot, report);
      },
      previewSlot: (unit, slot) => {
        position(unit, slot);
        this.#positioner.preview(slot, this.#width(), this.#height(), this.zoom.scale);
      },
      settleSlot: (unit, slot) => {
        if (mode === "worker") void this.#onBitmap.render(unit, slot);
        else void this.#onCanvas.settle(unit, slot);
      },
      onRange: (range) => this.#visible.publish(range, stack.count(), true),
    });

    const renderHooks: SlotRenderHooks<PaintedSlot, PaintedRun> = {
      slots: () => this.pool.slots,
      epoch: () => this.pool.renderEpoch,
      scale: () => this.zoom.scale,
      width: () => this.#width(),
      dpr: () => metrics.dpr(),
      slotIndex: (slot) => slot.shownUnit,
      token: () => 0,
      nextToken: () => 0,
      wantRuns: () => true,
      commitRuns: (unit, slot, runs = []) => {
        slot.textLayer?.replaceChildren(runs.map(({ text }) => text).join("\n"));
        this.highlights.refreshRuns(unit, runs);
        this.highlights.redrawSlot(unit, slot);
      },
      reportError: (error) => this.#errors.report(error),
    };
    this.#onCanvas = new CanvasSlotRenderer({
      ...renderHooks,
      render: (render, onRun) => this.#paint(render, render.canvas, onRun),
      shadow: () => defaultPageShadow,
    });
    this.#onBitmap = new BitmapSlotRenderer({
      ...renderHooks,
      render: async (render, onRun) => {
        const surface = new OffscreenCanvas(1, 1);
        await this.#paint(render, surface, onRun);
        return surface.transferToImageBitmap();
      },
      commitBitmap: ({ dispatcher, dispatchToken, width }, bitmap) =>
        dispatcher.commitBitmap(dispatchToken, bitmap, {
          cssWidth: width,
          cssHeight: (width / unitWidth) * unitHeight,
        }),
      canRetry: () => true,
    });

    this.navigator = new ViewportNavigator({
      ...stack,
      scrollHost,
      spacer,
      established: () => this.zoom.established,
      width: () => this.#width(),
      padLeft,
      marginOrigin: () => 0,
      mount: () => this.pool.mount(),
    });
    this.#visible = new VisibleIndexNotifier((...notice) => options.onVisibleUnit?.(...notice));
    this.find = new FindController({
      count: stack.count,
      collectRuns: async (unit) => [{ text: unitText(unit), font: "16px sans-serif" }],
      location: (unit) => unit,
    });
    this.highlights = new FindHighlightPainter({
      slots: () => this.pool.slots,
      active: () => this.#isFinding,
      runs: (unit) => this.find.unitRuns(unit),
      setRuns: (unit, runs) => this.find.setUnitRuns(unit, runs),
      paint: (unit, { highlightLayer }, runs, measure) => {
        highlightLayer.replaceChildren();
        for (const { slices, active } of this.find.unitHighlights(unit)) {
          for (const { runIndex, start, end } of slices) {
            const { text, font } = runs[runIndex]!;
            const { x, width } = measureTextSlice(text, start, end, measure(font));
            const mark = document.createElement("mark");
            mark.dataset.active = String(active);
            mark.style.left = percentOf(x, this.#width());
            mark.style.width = percentOf(width, this.#width());
            highlightLayer.append(mark);
          }
        }
      },
      reveal: (unit) => this.navigator.scrollToUnit(unit),
      unitOf: (unit) => unit,
    });
    this.#loader = new ViewerLoader({
      name: "PaintedUnitsViewer",
      owner: this.#owner,
      borrowed: false,
      borrowedMessage: "",
      destroyed: () => this.#isDestroyed,
      acquire: async (document) => document,
      beforeReplace: (previous) => {
        this.find.invalidate();
        this.#isFinding = false;
        if (!previous) return;
        for (const [unit, slot] of this.pool.slots) this.pool.recycleSlot(unit, slot);
        this.#visible.reset();
      },
      afterReplace: () => {},
      mountOpeningWindow: () => {
        const opening: WaitList = [];
        this.relayout(opening);
        return Promise.all(opening);
      },
      selectionChanged: () => {},
    });
    this.zoom.bind(container, true);
  }

  load(document: PaintedDocument): Promise<void> {
    return this.#loader.load(document);
  }

  relayout(waitList?: WaitList): void {
    if (!this.#owner.current) return;
    if (!this.zoom.established && !this.zoom.establishBase()) return;
    this.pool.syncSpacer();
    this.pool.mount(waitList);
  }

  async findText(query: string): Promise<number[]> {
    this.#isFinding = query !== "";
    const matches = await this.#errors.ownAwaitable(() => this.find.find(query));
    this.highlights.redrawAll();
    return matches.map(({ location }) => location);
  }

  destroy(): void {
    this.#isDestroyed = true;
    this.#errors.close();
    this.highlights.destroy();
    this.pool.destroy();
    this.zoom.destroy();
    this.#owner.close();
    this.frame.destroy();
  }

  #width(): number {
    return unitWidth * this.zoom.scale;
  }

  #height(): number {
    return unitHeight * this.zoom.scale;
  }

  #rangeAt(offset: number, viewportHeight: number, overscan: number) {
    return uniformUnitRange(
      this.#owner.current?.count ?? 0,
      this.#height(),
      this.#metrics.gap(),
      offset,
      viewportHeight,
      overscan,
      this.#metrics.verticalPadding(),
    );
  }

  #syncSpacerWidth(): void {
    const { left, right } = this.#metrics.horizontalPadding();
    this.frame.spacer.style.width = `${this.#width() + left + right}px`;
  }

  async #paint(
    { unit, scale, width, dpr }: SlotRender<PaintedSlot>,
    canvas: HTMLCanvasElement | OffscreenCanvas,
    onRun: ((run: PaintedRun) => void) | undefined,
  ): Promise<void> {
    const isCurrent = beginPaint(canvas);
    await this.#owner.current?.beforePaint(unit, scale);
    if (!isCurrent()) return;
    canvas.width = Math.round(width * dpr);
    canvas.height = Math.round((width / unitWidth) * unitHeight * dpr);
    if (canvas instanceof HTMLCanvasElement) canvas.style.width = `${width}px`;
    const context = canvas.getContext("2d") as CanvasRenderingContext2D;
    context.scale(canvas.width / unitWidth, canvas.height / unitHeight);
    context.fillStyle = "#fff";
    context.fillRect(0, 0, unitWidth, unitHeight);
    context.fillStyle = `hsl(${unit * 47} 60% 45%)`;
    context.fillRect(0, 0, unitWidth, 90);
    for (let line = 0; line < 12; line++) {
      context.fillRect(60, 150 + line * 28, 840 - ((unit + line * 7) % 9) * 50, 10);
    }
    context.fillStyle = "#fff";
    context.font = "44px sans-serif";
    context.fillText(unitText(unit), 60, 62);
    onRun?.({ text: unitText(unit), font: "44px sans-serif" });
  }
}
