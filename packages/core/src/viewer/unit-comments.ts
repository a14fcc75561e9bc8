// The comments beside the units of a list: whether there are any, how they are shown, and
// which one the reader has picked. What draws them is fetched when it is needed.

import { CommentMargin } from "./comment-margin.ts";
import type { CommentGeometry, MarginSide } from "./comments/comment-geometry.ts";
import {
  type ConnectorOptions,
  ConnectorPainter,
  type ConnectorRuntime,
} from "./connector-painter.ts";
import type { ErrorRouter } from "./error-router.ts";
import { type CommentLayers, createCommentLayers, type UnitSlot } from "./page-slot.ts";

export interface CommentOptions {
  readonly includeResolved?: boolean;
  /** Cards in the margin; on by default. */
  readonly cards?: boolean;
  /** Numbers on the unit; on by default. */
  readonly markers?: boolean;
  /** Lines from the unit to the cards; none by default. */
  readonly connectors?: ConnectorOptions;
  /** By default the cards stand at the side to which text runs. */
  readonly side?: MarginSide;
}

export interface ActiveComment {
  readonly unit: number;
  readonly id: string;
}

export interface CommentLook {
  readonly activeId: string | undefined;
  readonly zoom: number;
  readonly cardSize: ReturnType<CommentMargin["cardSize"]>;
  readonly showsMarkers: boolean;
  readonly includeResolved: boolean;
  readonly onSetActive: (id: string, active: boolean) => void;
  /** Called when the margin is scrolled. */
  readonly onScroll: (() => void) | undefined;
}

export interface CommentRuntime extends ConnectorRuntime {
  /** Magnifies the cards until they are built anew. */
  previewReadOnlyCommentMargin(margin: HTMLElement, zoom: number): void;
  /** Draws marks and cards of the slot's unit. */
  drawComments(slot: UnitSlot, look: CommentLook): CommentGeometry | undefined;
}

/** How a format of documents shows its comments. */
export interface CommentFormat {
  /** Both at zoom 1, in CSS pixels. */
  readonly cardWidth: number;
  readonly fontSizePx: number;
  loadRuntime(): Promise<CommentRuntime>;
  /** Whether the document has any that would be shown. */
  hasComments(includeResolved: boolean): boolean;
}

export interface UnitCommentHooks {
  readonly container: HTMLElement;
  readonly scrollHost: HTMLElement;
  readonly spacer: HTMLElement;
  readonly errors: ErrorRouter;
  readonly format: CommentFormat;
  slots(): ReadonlyMap<number, UnitSlot>;
  /** 1 while it is not known. */
  zoom(): number;
  /** The size of a unit as it is shown. */
  width(unit: number): number;
  height(unit: number): number;
  /** The margin has come or gone. */
  onMarginChange(): void;
  /** The reader has picked another comment, or none. */
  onActiveChange(): void;
}

export class UnitComments {
  readonly margin: CommentMargin;
  readonly #options: CommentOptions;
  readonly #hooks: UnitCommentHooks;
  readonly #connectors: ConnectorPainter;
  #runtime: CommentRuntime | undefined;
  #loading: Promise<void> | undefined;
  #active: ActiveComment | undefined;
  /** How far the view was moved aside for a card, and from where. */
  #aside: { readonly from: number; readonly to: number } | undefined;
  #hasComments = false;

  constructor(options: CommentOptions, hooks: UnitCommentHooks) {
    this.#options = options;
    this.#hooks = hooks;
    const { cards = true, side, connectors } = options;
    const { cardWidth: widthPx, fontSizePx } = hooks.format;
    this.margin = new CommentMargin({
      ...hooks,
      isShown: () => cards && this.#hasComments,
      requestedSide: side,
      gapPx: 12,
      widthPx,
      fontSizePx,
    });
    this.#connectors = new ConnectorPainter({
      ...hooks,
      margin: this.margin,
      options: connectors,
      runtime: () => this.#runtime,
      redrawComments: (slot) => this.redraw(slot),
    });
  }

  get active(): ActiveComment | undefined {
    return this.#active;
  }

  createLayers(wrapper: HTMLElement): CommentLayers {
    const { cards = true, connectors } = this.#options;
    return createCommentLayers(wrapper, { cards, connectors: connectors !== undefined });
  }

  /** Looks for comments after every change of the document. */
  refresh(): void {
    const { format, onMarginChange } = this.#hooks;
    const hasComments = format.hasComments(this.#options.includeResolved ?? false);
    if (hasComments === this.#hasComments) return;
    this.#hasComments = hasComments;
    if (hasComments) this.#loadRuntime();
    onMarginChange();
    this.#redrawAll();
  }

  #loadRuntime(): void {
    const { format, errors } = this.#hooks;
    this.#loading ??= format.loadRuntime().then(
      (runtime) => {
        this.#runtime = runtime;
        this.#redrawAll();
      },
      (error) => errors.report(error),
    );
  }

  redraw(slot: UnitSlot): void {
    const { margin, markerLayer } = slot.comments;
    this.margin.syncMargin(margin);
    // To measure where they would stand has the page lay out all that is new on it.
    if (!this.#hasComments) {
      emptyCommentLayers(slot);
      return;
    }
    if (!this.#runtime || slot.shown === undefined) return;
    const { markers = true, includeResolved = false, connectors } = this.#options;
    const restoreFocus = keepFocus(slot.wrapper);
    slot.commentGeometry = this.#runtime.drawComments(slot, {
      activeId: this.#active?.id,
      zoom: this.#hooks.zoom(),
      cardSize: this.margin.cardSize(),
      showsMarkers: markers,
      includeResolved,
      onSetActive: (id, isActive) => this.setActive(isActive ? { unit: slot.unit, id } : undefined),
      onScroll: connectors && (() => this.#connectors.schedule(slot, true)),
    });
    restoreFocus();
    if (markerLayer) markerLayer.style.transform = "";
    setVisibility(slot.comments, "visible");
    this.#connectors.drawConnectors(slot);
  }

  /** Stretches what is drawn, until it is drawn anew. */
  preview(slot: UnitSlot, ratio: number | undefined): void {
    // Nothing is known yet about the comments of a unit that was never painted.
    setVisibility(slot.comments, ratio === undefined ? "hidden" : "visible");
    if (ratio === undefined) return;
    const { margin, markerLayer } = slot.comments;
    if (margin) this.#runtime?.previewReadOnlyCommentMargin(margin, this.margin.cardSize().zoom);
    const markers = markerLayer?.querySelectorAll<HTMLElement>("[data-ooxml-comment-marker]");
    for (const marker of markers ?? []) {
      marker.style.transform = `translate(-50%,-50%) scale(${ratio})`;
    }
  }

  setActive(active: ActiveComment | undefined): void {
    const previous = this.#active;
    if (active?.unit === previous?.unit && active?.id === previous?.id) return;
    this.#active = active;
    this.#redrawAll();
    if (active) this.#moveAside(active);
    else this.#moveBack();
    this.#hooks.onActiveChange();
  }

  #moveAside(active: ActiveComment): void {
    const { scrollHost } = this.#hooks;
    const { scrollLeft } = scrollHost;
    this.#showCard(active);
    if (scrollHost.scrollLeft === scrollLeft) return;
    const from = this.#aside?.to === scrollLeft ? this.#aside.from : scrollLeft;
    this.#aside = { from, to: scrollHost.scrollLeft };
  }

  /** Who leaves a remark reads on, with the beginnings of the lines. */
  #moveBack(): void {
    const { scrollHost } = this.#hooks;
    if (this.#aside?.to === scrollHost.scrollLeft) scrollHost.scrollLeft = this.#aside.from;
    this.#aside = undefined;
  }

  /**
   * The card lies beside what is seen if the view is narrow, and far below its comment if there
   * are many.
   */
  #showCard({ unit, id }: ActiveComment): void {
    const { scrollHost, slots } = this.#hooks;
    const slot = slots().get(unit);
    const margin = slot?.comments.margin;
    const card = margin?.querySelector(`[data-ooxml-comment-id="${CSS.escape(id)}"]`);
    if (!slot || !margin || !card) return;
    const { left, right, top, height } = card.getBoundingClientRect();
    const view = scrollHost.getBoundingClientRect();
    const start = view.left + scrollHost.clientLeft;
    const end = start + scrollHost.clientWidth;
    if (right > end) scrollHost.scrollLeft += right - end;
    else if (left < start) scrollHost.scrollLeft -= start - left;

    const bounds = margin.getBoundingClientRect();
    const bottom = view.top + scrollHost.clientHeight;
    const middle = top + height / 2;
    if (middle > Math.max(bounds.top, view.top) && middle < Math.min(bounds.bottom, bottom)) return;
    const thread = slot.commentGeometry?.threads.find(({ occurrenceKey }) => occurrenceKey === id);
    const anchorTop = slot.wrapper.getBoundingClientRect().top + (thread?.anchorRects[0]?.y ?? 0);
    margin.scrollTop += top - anchorTop;
    // The last cards end with the margin, which may reach below the view.
    const below = card.getBoundingClientRect().bottom - bottom;
    if (below > 0) scrollHost.scrollTop += below;
  }

  /** Another document is about to be shown. */
  forget(): void {
    this.#active = undefined;
  }

  destroy(): void {
    this.#connectors.destroy();
  }

  #redrawAll(): void {
    for (const slot of this.#hooks.slots().values()) this.redraw(slot);
  }
}

export function emptyCommentLayers(slot: UnitSlot): void {
  const { margin, markerLayer, decorationLayer } = slot.comments;
  for (const layer of [margin, markerLayer, decorationLayer]) layer?.replaceChildren();
  slot.commentGeometry = undefined;
}

/** Marks and cards are made anew; the one that had the focus gets it back. */
function keepFocus(wrapper: HTMLElement): () => void {
  const { activeElement } = wrapper.ownerDocument;
  const { ooxmlCommentId: id, ooxmlCommentMarker } =
    activeElement instanceof HTMLElement && wrapper.contains(activeElement)
      ? activeElement.dataset
      : {};
  if (id === undefined) return () => {};
  const marker = "[data-ooxml-comment-marker]";
  const kind = ooxmlCommentMarker === undefined ? `:not(${marker})` : marker;
  return () =>
    wrapper
      .querySelector<HTMLElement>(`[data-ooxml-comment-id="${CSS.escape(id)}"]${kind}`)
      ?.focus({ preventScroll: true });
}

function setVisibility(layers: CommentLayers, visibility: "hidden" | "visible"): void {
  for (const layer of Object.values(layers)) layer.style.visibility = visibility;
}
