// Redraws comments and the lines that join them to their cards, at most once a frame for
// every unit.

import type {
  CommentGeometry,
  CommentRect,
  CommentThreadGeometry,
  MarginSide,
} from "./comments/comment-geometry.ts";
import type { UnitSlot } from "./page-slot.ts";

export interface ConnectorOptions {
  /** "bezier" by default. */
  readonly route?: string | undefined;
  /** "solid" by default. */
  readonly stroke?: string | undefined;
  readonly color?: string | undefined;
  readonly activeColor?: string | undefined;
}

export interface CommentDecoration {
  /** The unit and its margin. */
  readonly surfaceBounds: CommentRect;
  /** The unit alone. */
  readonly contentBounds: CommentRect;
  readonly side: MarginSide;
  readonly threads: readonly CommentThreadGeometry[];
}

/** The part of the comment module that draws connectors. */
export interface ConnectorRuntime {
  buildReadOnlyCommentDecoration(
    layer: HTMLElement,
    decoration: CommentDecoration,
    style: ConnectorOptions,
  ): void;
  /** The threads as they show when the margin is scrolled so far. */
  projectReadOnlyCommentMarginScroll(
    geometry: CommentGeometry,
    scrollTop: number,
  ): readonly CommentThreadGeometry[];
}

export interface ConnectorHooks<Slot extends UnitSlot> {
  slots(): ReadonlyMap<number, Slot>;
  scale(): number;
  ownerWindow(): Window;
  width(unit: number): number;
  height(unit: number): number;
  side(): MarginSide;
  marginExtent(): number;
  connectorOptions(): ConnectorOptions | undefined;
  /** Nothing until the comment module is loaded. */
  runtime(): ConnectorRuntime | undefined;
  redrawComments(unit: number, slot: Slot): void;
}

interface RedrawRequest<Slot> {
  readonly slot: Slot;
  readonly connectorsOnly: boolean;
}

export class ConnectorPainter<Slot extends UnitSlot> {
  readonly #hooks: ConnectorHooks<Slot>;
  readonly #requests = new Map<number, RedrawRequest<Slot>>();
  #frame: number | undefined;

  constructor(hooks: ConnectorHooks<Slot>) {
    this.#hooks = hooks;
  }

  drawConnectors(unit: number, slot: Slot): void {
    const hooks = this.#hooks;
    const { commentDecorationLayer, commentMargin, commentGeometry } = slot;
    const options = hooks.connectorOptions();
    const runtime = hooks.runtime();
    if (!commentDecorationLayer || !commentMargin || !commentGeometry) return;
    if (!options || !runtime) return;

    const side = hooks.side();
    const extent = hooks.marginExtent();
    const contentBounds = { x: 0, y: 0, width: hooks.width(unit), height: hooks.height(unit) };
    const surfaceBounds = {
      ...contentBounds,
      x: side === "left" ? -extent : 0,
      width: contentBounds.width + extent,
    };
    const threads = runtime.projectReadOnlyCommentMarginScroll(
      commentGeometry,
      commentMargin.scrollTop,
    );
    runtime.buildReadOnlyCommentDecoration(
      commentDecorationLayer,
      { surfaceBounds, contentBounds, side, threads },
      { ...options, route: options.route ?? "bezier", stroke: options.stroke ?? "solid" },
    );
  }

  /** A request for everything is never narrowed by a later one for connectors. */
  schedule(unit: number, slot: Slot, connectorsOnly = false): void {
    const earlier = this.#requests.get(unit);
    const isNarrow = connectorsOnly && (earlier?.slot !== slot || earlier.connectorsOnly);
    this.#requests.set(unit, { slot, connectorsOnly: isNarrow });
    this.#frame ??= this.#hooks.ownerWindow().requestAnimationFrame(() => this.#redraw());
  }

  destroy(): void {
    if (this.#frame !== undefined) this.#hooks.ownerWindow().cancelAnimationFrame(this.#frame);
    this.#frame = undefined;
    this.#requests.clear();
  }

  #redraw(): void {
    const hooks = this.#hooks;
    const requests = [...this.#requests];
    this.#requests.clear();
    this.#frame = undefined;
    for (const [unit, { slot, connectorsOnly }] of requests) {
      if (hooks.slots().get(unit) !== slot || slot.renderedScale !== hooks.scale()) continue;
      if (connectorsOnly) this.drawConnectors(unit, slot);
      else hooks.redrawComments(unit, slot);
    }
  }
}
