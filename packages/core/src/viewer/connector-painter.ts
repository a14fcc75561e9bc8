// Redraws comments and the lines that join them to their cards, at most once a frame for
// every unit.

import type { CommentMargin } from "./comment-margin.ts";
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

export interface ConnectorHooks {
  readonly margin: Pick<CommentMargin, "side" | "extent">;
  zoom(): number;
  /** Nothing where no connectors are wanted. */
  readonly options: ConnectorOptions | undefined;
  width(unit: number): number;
  height(unit: number): number;
  /** Nothing until the comment module is loaded. */
  runtime(): ConnectorRuntime | undefined;
  redrawComments(slot: UnitSlot): void;
}

export class ConnectorPainter {
  readonly #hooks: ConnectorHooks;
  /** Whether only the connectors of a slot are to be drawn again. */
  readonly #requests = new Map<UnitSlot, boolean>();
  #frame: number | undefined;

  constructor(hooks: ConnectorHooks) {
    this.#hooks = hooks;
  }

  drawConnectors({ unit, comments, commentGeometry }: UnitSlot): void {
    const hooks = this.#hooks;
    const { decorationLayer, margin } = comments;
    const { options } = hooks;
    const runtime = hooks.runtime();
    if (!decorationLayer || !margin || !commentGeometry || !options || !runtime) return;

    const side = hooks.margin.side();
    const extent = hooks.margin.extent();
    const contentBounds = { x: 0, y: 0, width: hooks.width(unit), height: hooks.height(unit) };
    const surfaceBounds = {
      ...contentBounds,
      x: side === "left" ? -extent : 0,
      width: contentBounds.width + extent,
    };
    const threads = runtime.projectReadOnlyCommentMarginScroll(commentGeometry, margin.scrollTop);
    runtime.buildReadOnlyCommentDecoration(
      decorationLayer,
      { surfaceBounds, contentBounds, side, threads },
      { ...options, route: options.route ?? "bezier", stroke: options.stroke ?? "solid" },
    );
  }

  /** A request for everything is never narrowed by a later one for connectors. */
  schedule(slot: UnitSlot, connectorsOnly = false): void {
    this.#requests.set(slot, connectorsOnly && (this.#requests.get(slot) ?? true));
    this.#frame ??= requestAnimationFrame(() => this.#redraw());
  }

  destroy(): void {
    if (this.#frame !== undefined) cancelAnimationFrame(this.#frame);
    this.#requests.clear();
  }

  #redraw(): void {
    const requests = [...this.#requests];
    this.#requests.clear();
    this.#frame = undefined;
    for (const [slot, connectorsOnly] of requests) {
      // All is drawn again anyway after zooming.
      if (slot.unit < 0 || slot.renderedScale !== this.#hooks.zoom()) continue;
      if (connectorsOnly) this.drawConnectors(slot);
      else this.#hooks.redrawComments(slot);
    }
  }
}
