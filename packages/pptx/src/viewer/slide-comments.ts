// The comments beside the slides of a list: whether there are any, how they are shown,
// and which one the reader has picked. What draws them is fetched when it is needed.

import { CommentMargin } from "@orvane/core/viewer/comment-margin";
import type { MarginSide } from "@orvane/core/viewer/comments/comment-geometry";
import { type ConnectorOptions, ConnectorPainter } from "@orvane/core/viewer/connector-painter";
import type { ErrorRouter } from "@orvane/core/viewer/error-router";
import { createCommentLayers } from "@orvane/core/viewer/page-slot";
import type { PptxPresentation } from "../deck/pptx-presentation.ts";
import {
  anchoredElementIds,
  commentIndexOf,
  isShownComment,
  pptxCommentId,
} from "./comment-places.ts";
import type { SlideSlot } from "./slide-slot.ts";

export interface SlideCommentOptions {
  readonly includeResolved?: boolean;
  /** Cards in the margin; on by default. */
  readonly cards?: boolean;
  /** Numbers on the slide; on by default. */
  readonly markers?: boolean;
  /** Lines from the slide to the cards; none by default. */
  readonly connectors?: ConnectorOptions;
  /** By default the one to which text runs. */
  readonly side?: MarginSide;
}

export interface SlideCommentHooks {
  readonly container: HTMLElement;
  readonly scrollHost: HTMLElement;
  readonly spacer: HTMLElement;
  readonly errors: ErrorRouter;
  deck(): PptxPresentation | undefined;
  slots(): ReadonlyMap<number, SlideSlot>;
  /** 1 while it is not known. */
  zoom(): number;
  /** Of slides, in CSS pixels. */
  width(): number;
  height(): number;
  syncSpacerWidth(): void;
  onActiveChange(): void;
}

interface ActiveComment {
  readonly slide: number;
  /** Among the slide's comments. */
  readonly index: number;
}

type CommentRuntime = typeof import("./comment-runtime.ts");

/** At zoom 1, in CSS pixels. */
const cardWidth = 440;

export class SlideComments {
  readonly isEnabled: boolean;
  readonly margin: CommentMargin;
  readonly #options: SlideCommentOptions;
  readonly #hooks: SlideCommentHooks;
  readonly #connectors: ConnectorPainter<SlideSlot>;
  #runtime: CommentRuntime | undefined;
  #active: ActiveComment | undefined;
  #hasComments = false;
  /** The first slide that was not looked at yet. */
  #frontier = 0;

  constructor(option: boolean | SlideCommentOptions, hooks: SlideCommentHooks) {
    this.isEnabled = option !== false;
    this.#options = typeof option === "object" ? option : {};
    this.#hooks = hooks;
    const { cards = true, side, connectors } = this.#options;
    this.margin = new CommentMargin({
      ...hooks,
      enabled: () => this.isEnabled,
      cards: () => cards,
      hasDisplayableComments: () => this.#hasComments,
      requestedSide: () => side,
      gapPx: 12,
      widthPx: cardWidth,
      fontSizePx: 20,
    });
    this.#connectors = new ConnectorPainter({
      ...hooks,
      scale: hooks.zoom,
      ownerWindow: () => window,
      side: () => this.margin.side(),
      marginExtent: () => this.margin.extent(),
      connectorOptions: () => connectors,
      runtime: () => this.#runtime,
      redrawComments: (slide, slot) => this.#redraw(slide, slot),
    });
    if (this.isEnabled) this.#loadRuntime();
  }

  get active(): ActiveComment | undefined {
    return this.#active;
  }

  createLayers(wrapper: HTMLElement) {
    const { cards = true, connectors } = this.#options;
    const sync = (margin: HTMLElement) => this.margin.syncMargin(margin);
    return createCommentLayers(wrapper, this.isEnabled, cards, connectors !== undefined, sync);
  }

  /** Looks for comments on the slides that have come since. */
  scan(): void {
    const deck = this.#hooks.deck();
    if (!this.isEnabled || this.#hasComments || !deck) return;
    const { includeResolved = false } = this.#options;
    for (; this.#frontier < deck.availableSlideCount && !this.#hasComments; this.#frontier++) {
      const comments = deck.getComments(this.#frontier);
      this.#hasComments = comments.some((comment) => isShownComment(comment, includeResolved));
    }
    if (!this.#hasComments) return;
    this.#hooks.syncSpacerWidth();
    this.#redrawAll();
  }

  /** Draws the comments of a slide that is on the page. */
  async show(slide: number, slot: SlideSlot): Promise<void> {
    const deck = this.#hooks.deck();
    if (!this.isEnabled || !deck) return;
    const ids = anchoredElementIds(deck.getComments(slide));
    const elements = ids.length > 0 ? await deck.getElementBoundsByIds(slide, ids) : [];
    if (slot.shownSlide !== slide || deck !== this.#hooks.deck()) return;
    slot.commentElements = elements;
    this.#redraw(slide, slot);
  }

  preview(margin: HTMLElement, ratio: number): void {
    this.#runtime?.previewReadOnlyCommentMargin(margin, ratio);
  }

  setActive(active: ActiveComment | undefined): void {
    const previous = this.#active;
    if (active?.slide === previous?.slide && active?.index === previous?.index) return;
    this.#active = active;
    this.#redrawAll();
    this.#hooks.onActiveChange();
  }

  forget(): void {
    this.#active = undefined;
    this.#hasComments = false;
    this.#frontier = 0;
  }

  destroy(): void {
    this.#connectors.destroy();
    this.margin.destroy();
  }

  #loadRuntime(): void {
    import("./comment-runtime.ts").then(
      (runtime) => {
        this.#runtime = runtime;
        this.#redrawAll();
      },
      (error) => this.#hooks.errors.report(error),
    );
  }

  #redrawAll(): void {
    for (const [slide, slot] of this.#hooks.slots()) this.#redraw(slide, slot);
  }

  #redraw(slide: number, slot: SlideSlot): void {
    const deck = this.#hooks.deck();
    const { wrapper, markerLayer, commentMargin, commentElements } = slot;
    this.margin.syncMargin(commentMargin);
    if (!this.#runtime || !deck || !markerLayer || !commentElements) return;
    const { markers = true, includeResolved = false, connectors } = this.#options;
    slot.commentGeometry = this.#runtime.buildPptxCommentMargin(
      { wrapper, markerLayer, margin: commentMargin },
      {
        slideIndex: slide,
        slideWidth: deck.slideWidth,
        slideHeight: deck.slideHeight,
        comments: deck.getComments(slide),
        elements: commentElements,
        includeResolved,
      },
      {
        activeId: this.#active && pptxCommentId(this.#active.slide, this.#active.index),
        zoom: this.#hooks.zoom(),
        cardWidth,
        showsMarkers: markers,
        onSetActive: (id, isActive) =>
          this.setActive(isActive ? { slide, index: commentIndexOf(id) } : undefined),
        onScroll: connectors && (() => this.#connectors.schedule(slide, slot, true)),
      },
    );
    this.#connectors.drawConnectors(slide, slot);
  }
}
