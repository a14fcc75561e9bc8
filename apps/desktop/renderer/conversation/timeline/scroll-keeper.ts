// Keeps a timeline where its reader left it: at the newest message, at a message
// that was jumped to, or at the line being read, whatever grows or arrives above.
//
// Rows above the line turn out higher or lower than estimated while the reader
// scrolls towards them. Writing the scroll offset then would stop the scrolling, so
// the drawn rows are shifted instead, and the offset is put right when all is still.

import {
  anchorDrift,
  captureScrollAnchor,
  READING_LINE,
  restoreScrollAnchor,
  type ScrollAnchor,
} from "./scroll-anchor.ts";
import { measuredSizeCache, rowAt, rowStarts } from "./virtual-rows.ts";

const PINNED_DISTANCE = 64;
const PILL_DISTANCE = 240;
const USER_SCROLL_MS = 500;
const RESIZE_HOLD_MS = 180;
const STILL_AFTER_MS = 150;

/** The row that decides which others are drawn. */
export type Focus =
  { readonly place: "end" } | { readonly place: "top" | "middle"; readonly id: string };

interface Elements {
  readonly scroller: HTMLElement;
  readonly content: HTMLElement;
  readonly list: HTMLElement;
  readonly rows: HTMLElement;
}

interface Listener {
  readonly onFocus: (focus: Focus) => void;
  readonly onPill: (shown: boolean) => void;
}

/** Moves when the content grows, and also when the window for it shrinks. */
function endOf({ scrollHeight, clientHeight }: Element): number {
  return scrollHeight - clientHeight;
}

export class ScrollKeeper {
  pinned: boolean;
  jumpTarget: string | null = null;
  private anchor: ScrollAnchor | null = null;
  private elements: Elements | undefined;
  private ids: readonly string[] = [];
  private from = 0;
  private heights = new Map<string, number>();
  private estimate: (index: number) => number = () => 0;
  private starts: Float64Array = new Float64Array(1);
  private shift = 0;
  private lastOffset = 0;
  private lastEnd = 0;
  private touchedAt = Number.NEGATIVE_INFINITY;
  private scrolledAt = Number.NEGATIVE_INFINITY;
  private holdUntil = 0;
  private seenWidth = 0;
  private pointerHeld = false;
  private stillTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    pinned: boolean,
    private readonly listener: Listener,
  ) {
    this.pinned = pinned;
  }

  /** Before drawing: the rows and their heights as far as they are known. */
  layOut(
    cacheKey: string,
    ids: readonly string[],
    estimate: (index: number) => number,
  ): Float64Array {
    this.heights = measuredSizeCache(cacheKey);
    this.ids = ids;
    this.estimate = estimate;
    this.starts = rowStarts(ids.length, (index) => this.heightOf(index));
    return this.starts;
  }

  private heightOf(index: number): number {
    return this.heights.get(this.ids[index] ?? "") ?? this.estimate(index);
  }

  attach(elements: Elements): () => void {
    this.elements = elements;
    const observer = new ResizeObserver(() => this.settle());
    const { scroller, content, list, rows } = elements;
    // Not the list and what holds it: their heights are written here.
    const others = [...content.children].filter((element) => element !== list);
    for (const element of [scroller, rows, ...others]) observer.observe(element);
    const release = () => {
      this.pointerHeld = false;
    };
    addEventListener("pointerup", release);
    addEventListener("pointercancel", release);
    return () => {
      observer.disconnect();
      clearTimeout(this.stillTimer);
      removeEventListener("pointerup", release);
      removeEventListener("pointercancel", release);
      this.elements = undefined;
    };
  }

  /** After drawing: the rows from here on are in the page. */
  drawn(from: number): void {
    this.from = from;
    this.settle();
  }

  private get isHeld(): boolean {
    return performance.now() < this.holdUntil;
  }

  private checkWidth(scroller: HTMLElement): void {
    const { clientWidth: width } = scroller;
    if (this.seenWidth > 0 && Math.abs(width - this.seenWidth) > 0.5) {
      this.holdUntil = performance.now() + RESIZE_HOLD_MS;
    }
    if (width > 0) this.seenWidth = width;
  }

  private measure({ rows }: Elements): void {
    let changed = false;
    for (const [index, row] of [...rows.children].entries()) {
      const id = this.ids[this.from + index];
      const { height } = row.getBoundingClientRect();
      if (id === undefined || height === 0 || this.heights.get(id) === height) continue;
      this.heights.set(id, height);
      changed = true;
    }
    if (changed) this.starts = rowStarts(this.ids.length, (index) => this.heightOf(index));
  }

  private place({ list, rows }: Elements): void {
    list.style.height = `${this.starts.at(-1) ?? 0}px`;
    rows.style.transform = `translateY(${(this.starts[this.from] ?? 0) + this.shift}px)`;
  }

  /** Puts right what a change of heights has moved. */
  settle(): void {
    const { elements } = this;
    if (!elements || elements.scroller.clientHeight === 0) return;
    const { scroller, content } = elements;
    this.checkWidth(scroller);
    this.measure(elements);
    this.place(elements);
    if (this.jumpTarget !== null) {
      this.centre(this.jumpTarget);
    } else if (this.pinned) {
      this.shift = 0;
      this.place(elements);
      if (endOf(scroller) !== this.lastEnd) this.toEnd("instant");
    } else if (this.anchor && this.isHeld) {
      if (restoreScrollAnchor(scroller, content, this.anchor)) this.lastOffset = scroller.scrollTop;
    } else if (this.anchor) {
      this.correct(elements, anchorDrift(scroller, content, this.anchor) ?? 0);
    } else {
      this.anchor = captureScrollAnchor(scroller, content);
    }
    this.lastEnd = endOf(scroller);
  }

  private correct(elements: Elements, drift: number): void {
    if (Math.abs(drift) <= 0.5) return;
    const { scroller } = elements;
    const isMoving = performance.now() - this.scrolledAt < STILL_AFTER_MS && !this.isHeld;
    if (isMoving && scroller.scrollTop > scroller.clientHeight) {
      this.shift -= drift;
      this.place(elements);
    } else {
      scroller.scrollTop += drift;
      this.lastOffset = scroller.scrollTop;
    }
  }

  /** Gives the shift of the rows back to the scroll offset; nothing moves on the screen. */
  private comeToRest = (): void => {
    const { elements, shift } = this;
    if (!elements || shift === 0) return;
    this.shift = 0;
    this.place(elements);
    elements.scroller.scrollTop -= shift;
    this.lastOffset = elements.scroller.scrollTop;
  };

  touch = (): void => {
    this.touchedAt = performance.now();
    this.holdUntil = 0;
    this.jumpTarget = null;
  };

  press = (): void => {
    this.touch();
    this.pointerHeld = true;
  };

  scrolled = (): void => {
    const { elements } = this;
    if (!elements) return;
    const { scroller, content } = elements;
    const { scrollTop: offset } = scroller;
    const distance = scroller.scrollHeight - offset - scroller.clientHeight;
    this.checkWidth(scroller);
    if (!this.isHeld) {
      const isReader = this.pointerHeld || performance.now() - this.touchedAt < USER_SCROLL_MS;
      if (isReader) this.scrolledAt = performance.now();
      if (distance < PINNED_DISTANCE) {
        this.pinned = true;
        this.anchor = null;
      } else if (isReader && offset < this.lastOffset - 1) {
        this.pinned = false;
      }
      if (!this.pinned && this.jumpTarget === null)
        this.anchor = captureScrollAnchor(scroller, content);
    }
    this.lastOffset = offset;
    this.listener.onPill(distance > PILL_DISTANCE);
    this.follow(elements);
    clearTimeout(this.stillTimer);
    this.stillTimer = setTimeout(this.comeToRest, STILL_AFTER_MS);
    if (offset < scroller.clientHeight) this.comeToRest();
  };

  /** Tells which row is at the top now, or that the end is shown. */
  private follow({ scroller, list, rows }: Elements): void {
    if (this.jumpTarget !== null) return;
    if (
      this.pinned &&
      scroller.scrollHeight - scroller.scrollTop - scroller.clientHeight < PINNED_DISTANCE
    ) {
      this.listener.onFocus({ place: "end" });
      return;
    }
    const line = scroller.getBoundingClientRect().top + READING_LINE;
    const view = rows.getBoundingClientRect();
    const isDrawn = view.top <= line && view.bottom > line;
    if (!isDrawn && rows.childElementCount > 0) {
      // The reader went past all that is drawn: rows are looked up by their places.
      this.shift = 0;
      this.anchor = null;
    }
    const start = list.getBoundingClientRect().top + this.shift;
    const id = this.ids[rowAt(this.starts, line - start)];
    if (id !== undefined) this.listener.onFocus({ place: "top", id });
  }

  toEnd(behavior: ScrollBehavior): void {
    const { elements } = this;
    if (!elements) return;
    const { scroller } = elements;
    this.jumpTarget = null;
    this.anchor = null;
    this.pinned = true;
    scroller.scrollTo({ top: scroller.scrollHeight, behavior });
    if (behavior === "instant") this.lastOffset = scroller.scrollTop;
  }

  unpin(): void {
    const { elements } = this;
    this.pinned = false;
    this.anchor = elements ? captureScrollAnchor(elements.scroller, elements.content) : null;
  }

  rowOf(messageId: string): HTMLElement | null {
    return (
      this.elements?.scroller.querySelector<HTMLElement>(
        `[data-message-id="${CSS.escape(messageId)}"]`,
      ) ?? null
    );
  }

  /** Moves the list no farther than the row needs; the reader asked for it. */
  show(row: Element): void {
    this.touch();
    row.scrollIntoView({ block: "nearest" });
    this.scrolled();
  }

  centre(messageId: string): boolean {
    const row = this.rowOf(messageId);
    const scroller = this.elements?.scroller;
    if (!row || !scroller) return false;
    const middle = (element: Element) => {
      const { top, height } = element.getBoundingClientRect();
      return top + height / 2;
    };
    const distance = middle(row) - middle(scroller);
    if (Math.abs(distance) > 2) scroller.scrollTop += distance;
    this.lastOffset = scroller.scrollTop;
    return true;
  }

  /** The jumped-to message is found, or given up. */
  endJump(messageId: string): void {
    if (this.jumpTarget === messageId) this.jumpTarget = null;
    if (!this.pinned && this.elements) {
      this.anchor = captureScrollAnchor(this.elements.scroller, this.elements.content);
      this.scrolled();
    }
  }
}
