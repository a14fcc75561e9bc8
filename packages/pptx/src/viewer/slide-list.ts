// The list of slides that a viewer scrolls and zooms. Only what is near the viewport is
// mounted and painted. Slides that are still being read have their place from the
// beginning, and appear in it as they come.

import type { Point } from "@orvane/core/canvas/affine";
import type { Slide } from "@orvane/core/models/slide";
import { ViewerLayoutMetrics, type ViewerLayoutOptions } from "@orvane/core/viewer/layout-metrics";
import { createPageSlot, defaultPageShadow, type PageShadow } from "@orvane/core/viewer/page-slot";
import { RenderDispatcher } from "@orvane/core/viewer/render-dispatcher";
import { ScrollViewport } from "@orvane/core/viewer/scroll-viewport";
import { SlotPool, type WaitList } from "@orvane/core/viewer/slot-pool";
import { SlotPositioner } from "@orvane/core/viewer/slot-positioner";
import { type ScrollOptions, ViewportNavigator } from "@orvane/core/viewer/viewport-navigator";
import { ZoomController } from "@orvane/core/viewer/zoom-controller";
import { type HiddenSlideMode, ShownSlides } from "./shown-slides.ts";
import { type SlideCommentOptions, SlideComments } from "./slide-comments.ts";
import { SlideMedia } from "./slide-media.ts";
import { createSlidePainter, type SlidePainter, type SlidePainterHooks } from "./slide-painter.ts";
import { createSlideSlot, releaseMedia, type SlideSlot } from "./slide-slot.ts";
import { emuPerCssPixel, SlideStack } from "./slide-stack.ts";
import type { SlideViewerOptions } from "./viewer-options.ts";

export interface SlideListOptions extends SlideViewerOptions, ViewerLayoutOptions {
  /** Zooms by the wheel while Ctrl is held; on by default. */
  readonly enableZoom?: boolean;
  /** Keeps the zoom relative to the viewer's width; on by default. */
  readonly refitOnResize?: boolean;
  readonly background?: string;
  readonly pageShadow?: PageShadow;
  /** How many slides beyond the visible ones can be played; 1 by default. */
  readonly mediaOverscan?: number;
  /** Shown beside the slides; off by default. */
  readonly comments?: boolean | SlideCommentOptions;
}

export interface SlideListHooks
  extends Pick<SlidePainterHooks, "errors" | "deck" | "wantsRuns" | "onPainted"> {
  redrawOutline(slide: number, slot: SlideSlot): void;
  /** The reader has picked another comment, or none. */
  onActiveChange(): void;
  /** After every change of what is in sight. */
  onMounted(): void;
}

/** What is at the top of the viewport: a slide, and how much of it has scrolled away. */
export interface TopAnchor {
  /**
   * An index among the deck's slides, not a position in the list, so it still holds after slides
   * are left out.
   */
  readonly slide: number;
  /**
   * In pixels of scrolling; negative when the viewport starts above the slide's top edge.
   */
  readonly offset: number;
}

/**
 * Milliseconds handed to the pool with a request to settle, which has slides painted for the new
 * zoom; previews serve until then.
 */
const settleDelayMs = 150;

/**
 * Ties together the parts that lay out, mount and paint slides. `shown` says which slides have a
 * place, `stack` turns places and zoom into pixels, the pool keeps slots for the range in sight,
 * and the painter fills them. The parts reach one another through functions, as some are made
 * later than those that use them. `layOut` is the way in for a new deck and for changes of what is
 * shown; `showAvailable` is for slides that arrive afterwards.
 */
export class SlideList {
  readonly shown = new ShownSlides();
  readonly viewport: ScrollViewport;
  readonly stack: SlideStack;
  readonly zoom: ZoomController;
  readonly comments: SlideComments;
  readonly #options: SlideListOptions;
  readonly #hooks: SlideListHooks;
  readonly #metrics: ViewerLayoutMetrics;
  readonly #pool: SlotPool<SlideSlot>;
  readonly #positioner: SlotPositioner<SlideSlot>;
  readonly #painter: SlidePainter;
  readonly #pageShadow: PageShadow;
  readonly #navigator: ViewportNavigator;
  /**
   * Starts from the options and changes with `setHiddenMode`. Layout and painter read it here, not
   * from the options.
   */
  #hiddenMode: HiddenSlideMode;
  /** Why the slides that are still missing will not come. */
  #readFailure: Error | undefined;

  constructor(container: HTMLElement, options: SlideListOptions, hooks: SlideListHooks) {
    this.#options = options;
    this.#hooks = hooks;
    this.#hiddenMode = options.hiddenSlideMode ?? "show";
    this.#pageShadow = options.pageShadow ?? defaultPageShadow;
    this.viewport = new ScrollViewport(container, {
      background: options.background,
      comments: Boolean(options.comments),
      onScroll: () => {
        // Before the zoom is established there are no heights from which to tell what is in sight.
        if (this.zoom.established) this.#pool.mount(undefined, false);
      },
      onOutsideComment: () => this.comments.setActive(undefined),
    });
    const { scrollHost, spacer } = this.viewport;
    this.#metrics = new ViewerLayoutMetrics({ options, container, scrollHost });
    const metrics = this.#metrics;
    const padLeft = () => metrics.horizontalPadding().left;
    this.stack = new SlideStack({
      metrics,
      shown: this.shown,
      deck: hooks.deck,
      // A function, because the zoom is made after the stack and takes its measures from it.
      scale: () => this.zoom.scale,
    });
    const { stack } = this;

    // The spread copies own properties and nothing from the prototype, so whatever the controller
    // takes from the stack has to be a field there. The same goes for the navigator below.
    this.zoom = new ZoomController({
      ...stack,
      scrollHost,
      spacer,
      zoomMin: options.zoomMin,
      zoomMax: options.zoomMax,
      refitOnResize: options.refitOnResize,
      // The scale at which a slide fills the available width: 1200 pixels for a slide of 960 give
      // 1.25. Without a natural width the answer is 0 instead of a division by zero.
      baseScale: () => {
        const { contentWidth } = stack.naturalSize();
        return contentWidth > 0 ? metrics.fitWidth() / contentWidth : 0;
      },
      fitWidthPx: () => metrics.fitWidth(),
      fitContentSize: () => stack.naturalSize(),
      padLeft,
      // All heights follow from the zoom.
      recomputeHeights: () => {},
      syncSpacerWidth: () => this.#syncSpacerWidth(),
      // The painter reads this count, by which work begun before the change can be told from work
      // begun after it.
      invalidateRender: () => this.#pool.renderEpoch++,
      preview: () => this.#pool.preview(),
      scheduleSettle: () => this.#pool.scheduleSettle(settleDelayMs),
      relayout: () => this.layOut(),
      mountVisible: () => this.#pool.mount(),
      onScaleChange: (scale) => options.onScaleChange?.(scale),
    });

    this.comments = new SlideComments(options.comments ?? false, {
      ...hooks,
      container,
      scrollHost,
      spacer,
      slots: () => this.#pool.slots,
      zoom: () => this.zoom.scale,
      width: stack.width,
      height: stack.height,
      syncSpacerWidth: () => this.#syncSpacerWidth(),
    });
    const { comments } = this;
    this.#positioner = new SlotPositioner({
      syncMargin: (margin) => comments.margin.syncMargin(margin),
      marginExtent: () => comments.margin.extent(),
      marginSide: () => comments.margin.side(),
      commentsEnabled: () => comments.isEnabled,
      redrawOutline: hooks.redrawOutline,
      markerLayer: (slot) => slot.markerLayer,
      previewMargin: (margin, ratio) => comments.preview(margin, ratio),
      disposeMargin: (margin) => margin.replaceChildren(),
      disposeDecoration: (layer) => layer.replaceChildren(),
    });
    // Goes by the slide's position among those shown. With slide 1 left out, slide 3 (counted from
    // 0) lies at position 2.
    const position = (slide: number, slot: SlideSlot) =>
      this.#positioner.position(slide, slot, {
        top: stack.offset(this.shown.nearestPosition(slide)),
        width: stack.width(),
        height: stack.height(),
        hostWidth: scrollHost.clientWidth,
        padLeft: padLeft(),
      });

    this.#pool = new SlotPool({
      spacer,
      count: stack.count,
      range: () => stack.rangeAt(scrollHost.scrollTop, scrollHost.clientHeight, metrics.overscan()),
      // The pool's range runs over places in the list, while its slots are kept by slide index;
      // this leads from one to the other.
      unitAt: (place) => this.shown.slideAt(place),
      scale: () => this.zoom.scale,
      syncSpacerWidth: () => this.#syncSpacerWidth(),
      createSlot: () => this.#createSlot(),
      attachSlot: (slot) => scrollHost.append(slot.wrapper),
      resetSlot: (slot) => this.#resetSlot(slot),
      positionSlot: position,
      renderSlot: (slide, slot, report) => this.#renderSlot(slide, slot, report),
      previewSlot: (slide, slot) => {
        position(slide, slot);
        this.#positioner.preview(slot, stack.width(), stack.height(), this.zoom.scale);
      },
      settleSlot: (slide, slot) => {
        // A slot whose slide is still being read has nothing to sharpen. `#renderSlot` paints it
        // when the slide comes, at the scale of that time.
        if (slot.shownSlide === slide) void this.#painter.settle(slide, slot);
      },
      // Slides that are still being read are not waited for, and without a deck none are.
      awaitInitialRender: (slide) => slide < (hooks.deck()?.availableSlideCount ?? 0),
      onRange: () => {
        // Goes before the hook, which thus finds the players of the new range in place.
        this.#syncMedia();
        hooks.onMounted();
      },
    });

    this.#painter = createSlidePainter(
      {
        ...hooks,
        shadow: this.#pageShadow,
        slots: () => this.#pool.slots,
        epoch: () => this.#pool.renderEpoch,
        scale: () => this.zoom.scale,
        width: stack.width,
        hiddenMode: () => this.#hiddenMode,
        // Replaces the hook from the spread above, and so has to call it. Comments follow the
        // painting on their own; nobody waits for them, so their failure is reported here.
        onPainted: (slide, slot, runs) => {
          hooks.onPainted(slide, slot, runs);
          comments.show(slide, slot).catch((error) => hooks.errors.report(error));
        },
        // Asked for at the time of painting, since `showAvailable` and `clear` change it.
        readFailure: () => this.#readFailure,
      },
      options,
    );
    this.#navigator = new ViewportNavigator({
      ...stack,
      scrollHost,
      spacer,
      established: () => this.zoom.established,
      padLeft,
      marginOrigin: () => comments.margin.originPx,
      mount: () => this.#pool.mount(),
    });
    // Comes last, when the pool and the comments that the zoom's callbacks reach for exist.
    this.zoom.bind(container, options.enableZoom !== false);
  }

  get slots(): ReadonlyMap<number, SlideSlot> {
    return this.#pool.slots;
  }

  get topSlide(): number {
    // `topIndex` is a place in the list and has to be turned into a slide. Before anything was
    // mounted, the first place counts.
    return this.shown.slideAt(this.#pool.lastRange?.topIndex ?? 0);
  }

  get hiddenMode(): HiddenSlideMode {
    return this.#hiddenMode;
  }

  /** Collects the paints that it causes, whose failures are then the caller's. */
  setHiddenMode(mode: HiddenSlideMode, paints: WaitList): void {
    // Taken before the mode changes, because the new layout moves the offsets by which it is
    // measured.
    const anchor = this.#topAnchor();
    // Going to or from "dim" changes how hidden slides are painted; other changes concern whether
    // they have a place.
    const changesDim = mode === "dim" || this.#hiddenMode === "dim";
    this.#hiddenMode = mode;
    const deck = this.#hooks.deck();
    // The mode is kept all the same, and the next `layOut` with a deck goes by it.
    if (!deck) return;
    for (const [slide, slot] of this.#pool.slots) {
      // An emptied slot is painted again by the mount in `layOut`. Left as it is, it would count
      // as showing its slide already, and keep the old look.
      if (changesDim && deck.isHidden(slide)) this.#pool.recycleSlot(slide, slot);
    }
    this.layOut(paints, anchor);
  }

  /** Without an anchor, the list stays scrolled as far as it is. */
  layOut(paints?: WaitList, anchor?: TopAnchor): void {
    const deck = this.#hooks.deck();
    if (!deck) return;
    // The stack's positions rest on this list, so it is brought up to date before anything is
    // measured.
    this.shown.update(deck, this.#hiddenMode);
    this.comments.scan();
    // As long as no base scale can be had, nothing is mounted; a later call tries again.
    if (!this.zoom.established && !this.zoom.establishBase()) return;
    // The spacer needs its new height before the anchor is restored, or the browser would cut the
    // scroll position to the old height. Mounting goes last, as it looks at the scroll position to
    // find what is in sight.
    this.#pool.syncSpacer();
    if (anchor) this.#restore(anchor);
    this.#pool.mount(paints);
  }

  /**
   * Looks at the slides that have come since, and shows those that are in sight. With a
   * failure no more will come, and all that are missing say why.
   */
  showAvailable(failure?: Error): void {
    // Set before the slots are gone through: `#renderSlot` asks for it to tell a slide that is
    // still coming from one that will not come.
    this.#readFailure = failure;
    this.comments.scan();
    this.refreshPlaces();
    // Slots that show their slide already are passed over, so this paints those that were waiting.
    for (const [slide, slot] of this.#pool.slots) void this.#renderSlot(slide, slot, true);
    this.#syncMedia();
  }

  /** Leaves out the hidden slides that were found since; the reader stays where they are. */
  refreshPlaces(): void {
    const deck = this.#hooks.deck();
    // Has to come before `update`, which changes the positions that the anchor is measured by.
    // When nothing has changed, the layout is left alone.
    const anchor = this.#topAnchor();
    if (deck && this.shown.update(deck, this.#hiddenMode)) this.layOut(undefined, anchor);
  }

  goTo(slide: number, backwards: boolean, options?: ScrollOptions): void {
    // A slide that is left out has no position of its own; `backwards` bears on which neighbour
    // takes its place.
    this.#navigator.scrollToUnit(this.shown.nearestPosition(slide, backwards), options);
  }

  /** Centres a point of a slide, given in EMU from its corner. */
  goToPoint(slide: number, { x, y }: Point, options?: ScrollOptions): void {
    // CSS pixels for one EMU at the present zoom. With 9525 EMU to the pixel and a zoom of 1.5, a
    // point 952,500 EMU from the corner lies 150 pixels from it.
    const pixels = this.zoom.scale / emuPerCssPixel;
    const position = this.shown.nearestPosition(slide);
    this.#navigator.scrollToPoint(position, x * pixels, y * pixels, options);
  }

  /** Lets go of the deck that was shown. */
  clear(): void {
    this.shown.forget();
    this.comments.forget();
    // Otherwise slides of the next deck that are still being read would be painted as failed.
    this.#readFailure = undefined;
    for (const [slide, slot] of this.#pool.slots) this.#pool.recycleSlot(slide, slot);
  }

  destroy(): void {
    this.#pool.destroy();
    this.zoom.destroy();
    this.comments.destroy();
    this.viewport.destroy();
  }

  /**
   * Undefined before the zoom is established or while no slide is shown; `layOut` then leaves the
   * scroll position alone.
   */
  #topAnchor(): TopAnchor | undefined {
    if (!this.zoom.established || this.stack.count() === 0) return undefined;
    const { scrollTop } = this.viewport.scrollHost;
    const position = this.stack.indexAt(scrollTop);
    return { slide: this.shown.slideAt(position), offset: scrollTop - this.stack.offset(position) };
  }

  #restore({ slide, offset }: TopAnchor): void {
    const position = this.shown.nearestPosition(slide);
    const isStillThere = this.shown.slideAt(position) === slide;
    // In place of a slide that is gone, the next one shows from its top.
    this.viewport.scrollHost.scrollTop =
      this.stack.offset(position) + (isStillThere ? offset : Math.min(offset, 0));
  }

  #syncSpacerWidth(): void {
    const { left, right } = this.#metrics.horizontalPadding();
    this.comments.margin.syncSpacerWidth(this.stack.width(), left, right);
  }

  #createSlot(): SlideSlot {
    const { scrollHost } = this.viewport;
    const { enableTextSelection = false, enableElementSelection } = this.#options;
    const parts = createPageSlot(scrollHost, enableTextSelection, this.#pageShadow);
    scrollHost.append(parts.wrapper);
    const commentLayers = this.comments.createLayers(parts.wrapper);
    return createSlideSlot(parts, enableElementSelection, commentLayers);
  }

  /**
   * Makes a slot fit for another slide. Players and paints of the old slide are ended first, and
   * the dispatcher, once destroyed, is replaced by a new one for the same canvas.
   */
  #resetSlot(slot: SlideSlot): void {
    releaseMedia(slot);
    slot.dispatcher.destroy();
    slot.dispatcher = new RenderDispatcher(slot.canvas, false);
    this.#positioner.reset(slot);
    slot.loading.setLoading(false);
    slot.commentElements = undefined;
    slot.commentGeometry = undefined;
    // No slide has this index, so the next `#renderSlot` paints even if the slot gets the same
    // slide back.
    slot.shownSlide = -1;
    slot.renderedScale = -1;
    slot.wrapper.remove();
  }

  /**
   * Returns undefined when there is nothing to paint: no deck, a slide that is shown already, or
   * one that is still being read.
   */
  #renderSlot(slide: number, slot: SlideSlot, report: boolean): Promise<void> | undefined {
    const deck = this.#hooks.deck();
    if (!deck || slot.shownSlide === slide) return undefined;
    // With 4 slides available, index 3 is painted and index 4 shows the loading sign. After a
    // failure index 4 is painted too, with the reason.
    const isComing = slide >= deck.availableSlideCount && !this.#readFailure;
    slot.loading.setLoading(isComing);
    if (isComing) return undefined;
    // Set before the painting has finished, so that a second call in the meantime doesn't start
    // another.
    slot.shownSlide = slide;
    return this.#painter.render(slide, slot, report);
  }

  #syncMedia(): void {
    const deck = this.#hooks.deck();
    const { enableMediaPlayback, mediaOverscan = 1 } = this.#options;
    if (!enableMediaPlayback || !deck) return;
    // Slides that have not been read count as having no media; `showAvailable` comes back here
    // when they arrive.
    const slots = [...this.#pool.slots].filter(([slide]) => hasMedia(deck.slideAt(slide)));
    if (slots.length === 0) return;
    const { scrollTop, clientHeight } = this.viewport.scrollHost;
    // A range of its own, since slides may be mounted further out than their media are kept ready.
    const near = this.stack.rangeAt(scrollTop, clientHeight, mediaOverscan);
    for (const [slide, slot] of slots) {
      const position = this.shown.nearestPosition(slide);
      // Both ends belong to the range. Beyond it the players are let go, though the slide may stay
      // mounted.
      if (position < near.start || position > near.end) {
        releaseMedia(slot);
      } else {
        // Media that are there already are kept, so a film plays on while the reader scrolls
        // nearby.
        slot.media ??= new SlideMedia(deck, slide, slot.wrapper, (error) =>
          this.#hooks.errors.report(error),
        );
      }
    }
  }
}

function hasMedia(slide: Slide | undefined): boolean {
  return slide?.elements.some(({ type }) => type === "media") ?? false;
}
