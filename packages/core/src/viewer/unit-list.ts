// The list of units (pages or slides) that a viewer scrolls and zooms. Only what is near
// the viewport is mounted and painted.

import { type CanvasSlotHooks, CanvasSlotRenderer } from "./canvas-slot-renderer.ts";
import { CloseUps } from "./close-ups.ts";
import type { ErrorRouter } from "./error-router.ts";
import {
  defaultDevicePixelRatio,
  ViewerLayoutMetrics,
  type ViewerLayoutOptions,
} from "./layout-metrics.ts";
import {
  createPageSlot,
  defaultPageShadow,
  type PageShadow,
  type SlotFeatures,
  type UnitSlot,
} from "./page-slot.ts";
import { ScrollViewport } from "./scroll-viewport.ts";
import { SlotPool, type WaitList } from "./slot-pool.ts";
import { SlotPositioner } from "./slot-positioner.ts";
import { type CommentFormat, type CommentOptions, UnitComments } from "./unit-comments.ts";
import { shareAbove, UnitColumn, type UnitRange } from "./unit-range.ts";
import { type ScrollOptions, ViewportNavigator } from "./viewport-navigator.ts";
import { ZoomController, type ZoomOptions } from "./zoom-controller.ts";
import type { ContentSize } from "./zoom-steps.ts";

export interface UnitListOptions extends ViewerLayoutOptions, ZoomOptions {
  readonly background?: string | undefined;
  readonly pageShadow?: PageShadow | undefined;
  /** Names a unit by its place, from 1, among so many. */
  readonly nameUnit?: ((number: number, count: number) => string) | undefined;
  /** Comments are shown beside the units if this is set. */
  readonly comments?: boolean | CommentOptions | undefined;
}

/** Which units have a place in the list, in the order of the document. */
export interface UnitPlaces {
  readonly count: number;
  unitAt(place: number): number;
  /** A unit that is left out has the place of the next one, or of the one before it. */
  nearestPlace(unit: number, backwards?: boolean): number;
  has(unit: number): boolean;
}

export interface UnitListHooks<Run>
  extends Pick<CanvasSlotHooks<Run>, "contentOf" | "wantsRuns" | "paint" | "onPainted"> {
  readonly errors: ErrorRouter;
  readonly places: UnitPlaces;
  readonly features: SlotFeatures;
  readonly commentFormat: CommentFormat | undefined;
  /** Whether units are still to come that wait for what is shown. */
  isHeldUp(): boolean;
  /** The size at zoom 1. */
  sizeOf(unit: number): ContentSize;
  /** A slot has been given its place. */
  onPlaced(slot: UnitSlot): void;
  /** The slot's unit has scrolled away. */
  onRecycled(slot: UnitSlot): void;
  /** The reader has picked another comment, or none. */
  onActiveCommentChange(): void;
  /** Called after every change of what is in sight. */
  onMounted(range: UnitRange): void;
}

/** What is at the top of the viewport: a unit, and how much of it has scrolled away. */
export interface TopAnchor {
  readonly unit: number;
  readonly share: number;
  /** CSS pixels above the unit's top. */
  readonly before: number;
}

const SETTLE_DELAY_MS = 150;

export class UnitList<Run> {
  readonly viewport: ScrollViewport;
  readonly column: UnitColumn;
  readonly zoom: ZoomController;
  readonly comments: UnitComments | undefined;
  readonly #hooks: UnitListHooks<Run>;
  readonly #nameUnit: UnitListOptions["nameUnit"];
  readonly #metrics: ViewerLayoutMetrics;
  readonly #pool: SlotPool;
  readonly #positioner: SlotPositioner;
  readonly #painter: CanvasSlotRenderer<Run>;
  readonly #closeUps: CloseUps;
  readonly #navigator: ViewportNavigator;
  /** The units by their places, as they were when the list was laid out. */
  #units: readonly number[] = [];
  #dpr: number;

  constructor(container: HTMLElement, options: UnitListOptions, hooks: UnitListHooks<Run>) {
    this.#hooks = hooks;
    this.#nameUnit = options.nameUnit;
    const { places, errors } = hooks;
    const { comments: commentOptions = false, pageShadow: shadow = defaultPageShadow } = options;
    this.viewport = new ScrollViewport(container, {
      background: options.background,
      onScroll: () => {
        if (this.zoom.established) this.#pool.mount(undefined, false);
      },
      onOutsideComment: commentOptions ? () => this.comments?.setActive(undefined) : undefined,
    });
    const { scrollHost, spacer } = this.viewport;
    this.#metrics = new ViewerLayoutMetrics({ options, container, scrollHost });
    const metrics = this.#metrics;
    this.#dpr = metrics.dpr();
    const scale = () => this.zoom.scale;
    this.column = new UnitColumn({ metrics, scale });
    const { column } = this;
    const syncSpacer = () => this.#syncSpacer();
    const mount = () => this.#pool.mount();
    this.zoom = new ZoomController({
      options,
      container,
      scrollHost,
      spacer,
      column,
      metrics,
      fittingAll: (...sizes) => this.comments?.margin.fittingZoom(...sizes),
      left: (place) => this.#left(place),
      syncSpacer,
      onZoom: () => {
        this.#pool.invalidate();
        this.#pool.preview();
        this.#pool.scheduleSettle(SETTLE_DELAY_MS);
      },
      onResize: () => {
        if (!this.zoom.established) return this.layOut();
        mount();
        this.#sharpen();
      },
    });
    const width = (unit: number) => column.width(places.nearestPlace(unit));
    const height = (unit: number) => column.height(places.nearestPlace(unit));
    const slots = () => this.#pool.slots;
    if (commentOptions && hooks.commentFormat) {
      this.comments = new UnitComments(commentOptions === true ? {} : commentOptions, {
        container,
        scrollHost,
        spacer,
        errors,
        slots,
        width,
        height,
        format: hooks.commentFormat,
        zoom: () => (this.zoom.established ? this.zoom.scale : 1),
        onMarginChange: () => {
          syncSpacer();
          mount();
        },
        onActiveChange: hooks.onActiveCommentChange,
      });
    }
    const { comments } = this;
    const dpr = () => metrics.dpr();
    const reportError = (error: unknown) => errors.report(error);
    this.#closeUps = new CloseUps({
      scale,
      width,
      height,
      dpr,
      reportError,
      paint: hooks.paint,
      slots: () => slots().values(),
    });
    const closeUps = this.#closeUps;
    this.#positioner = new SlotPositioner(comments);
    this.#painter = new CanvasSlotRenderer({
      ...hooks,
      scale,
      width,
      height,
      shadow,
      reportError,
      dpr: (unit) => closeUps.wholeDpr(unit),
      wantsRuns: hooks.wantsRuns,
      onPainted: (slot, runs, render) => {
        hooks.onPainted(slot, runs, render);
        comments?.redraw(slot);
        closeUps.schedule();
      },
    });
    const { ownerDocument } = container;
    this.#pool = new SlotPool({
      scrollHost,
      count: column.count,
      range: () => this.placesNear(this.#overscan()),
      unitAt: (place) => this.#units[place]!,
      createSlot: () =>
        createPageSlot(ownerDocument, shadow, {
          ...hooks.features,
          ...(comments && { createComments: (wrapper) => comments.createLayers(wrapper) }),
        }),
      emptySlot: (slot) => {
        this.#positioner.reset(slot);
        closeUps.release(slot);
        hooks.onRecycled(slot);
      },
      placeSlot: (unit, slot) => this.#placeSlot(unit, slot),
      showUnit: (unit, slot, report) => this.#painter.show(unit, slot, report),
      stretchSlot: (slot) => {
        this.#positioner.preview(slot, width(slot.unit), height(slot.unit), this.zoom.scale);
        closeUps.stretch(slot);
      },
      isSettled: (slot) => this.#painter.isSettled(slot),
      settleSlot: (slot) => this.#painter.settle(slot),
      onRange: (range) => {
        closeUps.schedule();
        hooks.onMounted(range);
      },
    });
    this.#navigator = new ViewportNavigator({
      scrollHost,
      column,
      mount,
      established: () => this.zoom.established,
      left: (place) => this.#left(place) + (comments?.margin.originPx ?? 0),
    });
    this.zoom.bind();
  }

  get slots(): ReadonlyMap<number, UnitSlot> {
    return this.#pool.slots;
  }

  get topUnit(): number {
    return this.#units[this.#pool.lastRange?.topIndex ?? 0] ?? 0;
  }

  /** The unit that fills most of the view, the upper one of equals, and at the end the last. */
  get mainUnit(): number {
    const { column } = this;
    const { scrollTop, clientHeight, scrollHeight } = this.viewport.scrollHost;
    const bottom = scrollTop + clientHeight;
    const { start, end } = this.placesNear(0);
    if (scrollTop > 0 && bottom > scrollHeight - 1) return this.#units[end] ?? 0;
    let main = start;
    let most = 0;
    for (let place = start; place <= end; place++) {
      const top = column.offset(place);
      const seen = Math.min(top + column.height(place), bottom) - Math.max(top, scrollTop);
      // Scrolled to a unit's top, browsers may stop a fraction of a pixel beside it.
      if (seen <= most + 1) continue;
      main = place;
      most = seen;
    }
    return this.#units[main] ?? 0;
  }

  /** Undefined while nothing has its place. */
  get top(): TopAnchor | undefined {
    return this.#topAnchor();
  }

  /** Takes the reader back to where the top of the view was. */
  returnTo(anchor: TopAnchor): void {
    this.#restore(anchor);
    this.#pool.mount();
  }

  /**
   * Takes the places and sizes as they are now; the reader's place and zoom stay. Collects
   * the paints that it causes, whose failures are then the caller's.
   */
  layOut(paints?: WaitList): void {
    const { places, sizeOf } = this.#hooks;
    const anchor = this.#topAnchor();
    const scale = this.zoom.getScale();
    this.#units = Array.from({ length: places.count }, (_, place) => places.unitAt(place));
    this.column.setSizes(this.#units.map((unit) => sizeOf(unit)));
    if (!this.zoom.rebase()) return;
    this.#syncSpacer();
    if (anchor) this.#restore(anchor);
    const isZoomed = anchor !== undefined && this.zoom.scale !== scale;
    if (isZoomed) this.#pool.invalidate();
    this.#pool.mount(paints);
    if (!isZoomed) return;
    this.#pool.preview();
    this.#pool.scheduleSettle(SETTLE_DELAY_MS);
  }

  /** Paints what has come or changed since. */
  refresh(): void {
    for (const [unit, slot] of this.#pool.slots) void this.#painter.show(unit, slot);
    this.comments?.refresh();
  }

  /** The units that look different, whatever they hold, are mounted anew with the next layout. */
  unmount(looksDifferent: (unit: number) => boolean): void {
    for (const [unit, slot] of this.#pool.slots) {
      if (looksDifferent(unit)) this.#pool.recycleSlot(unit, slot);
    }
  }

  /** The places that the viewport needs when so many more are kept on each side. */
  placesNear(overscan: number): UnitRange {
    const { scrollTop, clientHeight } = this.viewport.scrollHost;
    return this.column.rangeAt(scrollTop, clientHeight, overscan);
  }

  goTo(unit: number, options?: ScrollOptions, backwards = false): void {
    this.#navigator.scrollToUnit(this.#hooks.places.nearestPlace(unit, backwards), options);
  }

  /** Centres a point of a unit, given at zoom 1 from its corner. */
  goToPoint(unit: number, x: number, y: number, options?: ScrollOptions): void {
    const { scale } = this.zoom;
    const place = this.#hooks.places.nearestPlace(unit);
    this.#navigator.scrollToPoint(place, x * scale, y * scale, options);
  }

  /** Lets go of the document that was shown. */
  clear(): void {
    this.comments?.forget();
    this.#pool.recycleAll();
    this.#units = [];
    this.column.setSizes([]);
    this.viewport.scrollHost.scrollTop = 0;
  }

  destroy(): void {
    this.#pool.destroy();
    this.#closeUps.destroy();
    this.zoom.destroy();
    this.comments?.destroy();
    this.viewport.destroy();
  }

  /** What is out of sight comes after the last unit, unless the reader is on the way to it. */
  #overscan(): number {
    const canWait = this.#hooks.isHeldUp() && this.viewport.scrollHost.scrollTop === 0;
    return canWait ? 0 : this.#metrics.overscan();
  }

  /** Paints anew for a screen, or a zoom of the browser, whose pixels have another size. */
  #sharpen(): void {
    const dpr = this.#metrics.dpr();
    if (dpr !== this.#dpr) this.#pool.scheduleSettle(SETTLE_DELAY_MS);
    this.#dpr = dpr;
  }

  #topAnchor(): TopAnchor | undefined {
    const { column } = this;
    if (!this.zoom.established || column.count() === 0) return undefined;
    const { scrollTop } = this.viewport.scrollHost;
    const place = column.indexAt(scrollTop);
    return {
      unit: this.#units[place]!,
      share: shareAbove(column, place, scrollTop),
      before: Math.max(0, column.offset(place) - scrollTop),
    };
  }

  #restore({ unit, share, before }: TopAnchor): void {
    const { column } = this;
    const { places } = this.#hooks;
    const place = places.nearestPlace(unit);
    // In place of a unit that is gone, the next one shows from its top.
    const above = places.has(unit) ? share * column.height(place) : 0;
    this.viewport.scrollHost.scrollTop = column.offset(place) + above - before;
  }

  #syncSpacer(): void {
    const { style } = this.viewport.spacer;
    const { left, right } = this.#metrics.horizontalPadding();
    const margin = this.comments?.margin;
    const widest = (this.column.widest?.contentWidth ?? 0) * this.zoom.scale;
    style.height = `${this.column.totalHeight()}px`;
    style.width = `${widest + (margin?.extent() ?? 0) + left + right}px`;
    margin?.syncOrigin();
  }

  #left(place: number): number {
    const { clientWidth } = this.viewport.scrollHost;
    const dpr = defaultDevicePixelRatio();
    const own = this.#metrics.horizontalPadding();
    const room = clientWidth - this.column.width(place);
    const besides = room - (this.comments?.margin.extent() ?? 0);
    // A hair is lost where widths are rounded.
    const fitsAll = besides > own.left + own.right - 1;
    const left = Math.max(own.left, (fitsAll ? besides : room) / 2);
    return Math.round(left * dpr) / dpr;
  }

  #placeSlot(unit: number, slot: UnitSlot): void {
    const place = this.#hooks.places.nearestPlace(unit);
    const { column } = this;
    this.#positioner.position(slot, {
      top: column.offset(place),
      left: this.#left(place),
      width: column.width(place),
      height: column.height(place),
    });
    if (this.#nameUnit) {
      slot.wrapper.role = "region";
      slot.wrapper.ariaLabel = this.#nameUnit(place + 1, column.count());
    }
    this.#hooks.onPlaced(slot);
  }
}
