// Keeps the window of a timeline where its reader is, whatever grows or arrives around.
//
// Rows above the line turn out higher or lower than estimated while the reader
// scrolls towards them. Writing the scroll offset then would stop the scrolling, so
// the drawn rows are shifted instead, and the offset is put right when all is still.

import { Signal } from "@orvane/protocol/signal";
import { findWords, markWords, unfold } from "./found-words.ts";
import { ReaderTouch } from "./reader-touch.ts";
import { afterRemovals, atEnd, isSameReading, type Reading } from "./reading-place.ts";
import {
  anchorDrift,
  captureScrollAnchor,
  READING_LINE,
  restoreScrollAnchor,
  type ScrollAnchor,
} from "./scroll-anchor.ts";
import { measuredSizeCache, rowAt, rowStarts, rowsAround } from "./virtual-rows.ts";

const END_REACHED = 64;
const FAR_UP = 240;
/** A long message that was jumped to has this much room above it. */
const START_MARGIN = 40;
const RESIZE_HOLD_MS = 180;
const STILL_AFTER_MS = 150;

interface Elements {
  readonly scroller: HTMLElement;
  readonly content: HTMLElement;
  readonly list: HTMLElement;
  readonly rows: HTMLElement;
}

/** Moves when the content grows, and also when the window for it shrinks. */
function endOf({ scrollHeight, clientHeight }: Element): number {
  return scrollHeight - clientHeight;
}

function topOf(element: Element): number {
  return element.getBoundingClientRect().top;
}

function middleOf(place: Element | Range): number {
  const { top, height } = place.getBoundingClientRect();
  return top + height / 2;
}

export class ScrollKeeper {
  #reading: Reading = atEnd;
  /** The very piece of text at the reading line, once it is known. */
  #anchor: ScrollAnchor | null = null;
  /** The place of the words that were looked for. */
  #found: Range | undefined;
  #isFarUp = false;
  #shortfalls = 0;
  readonly #news = new Signal();
  readonly subscribe = this.#news.on;

  #elements: Elements | undefined;
  #ids: readonly string[] = [];
  #from = 0;
  viewHeight = innerHeight;
  /** Whoever comes to the end of older messages reads on from there, and isn't led to the latest. */
  endsEarlier = false;
  #heights = new Map<string, number>();
  #estimate: (index: number) => number = () => 0;
  #starts: Float64Array = new Float64Array(1);
  #shift = 0;

  #lastOffset = 0;
  #lastEnd = 0;
  #newest: string | undefined;
  #mustGlide = false;
  #isUnfolding = false;
  readonly #touch = new ReaderTouch();
  #scrolledAt = Number.NEGATIVE_INFINITY;
  #holdUntil = 0;
  #seenWidth = 0;
  #stillTimer: ReturnType<typeof setTimeout> | undefined;

  getReading = (): Reading => this.#reading;
  /** So far above the end that a way back is offered. */
  getIsFarUp = (): boolean => this.#isFarUp;

  /** Goes up when rows turned out lower than estimated, and more of them are needed. */
  getShortfalls = (): number => this.#shortfalls;

  /** Answers whether the rows are drawn for it anew. */
  #read(reading: Reading): boolean {
    if (isSameReading(this.#reading, reading)) return false;
    this.#reading = reading;
    this.#anchor = null;
    this.#found = undefined;
    this.#news.fire();
    return true;
  }

  /** Called before drawing, with the rows and their heights as far as they are known. */
  layOut(
    cacheKey: string,
    ids: readonly string[],
    estimate: (index: number) => number,
  ): Float64Array {
    const heights = measuredSizeCache(cacheKey);
    this.#estimate = estimate;
    if (ids === this.#ids && heights === this.#heights) return this.#starts;
    this.#heights = heights;
    this.#reading = afterRemovals(this.#reading, this.#ids, ids);
    this.#ids = ids;
    this.#starts = rowStarts(ids.length, (index) => this.#heightOf(index));
    return this.#starts;
  }

  #heightOf(index: number): number {
    return this.#heights.get(this.#ids[index] ?? "") ?? this.#estimate(index);
  }

  attach(elements: Elements): () => void {
    this.#elements = elements;
    const observer = new ResizeObserver(() => this.#settle());
    const { scroller, content, list, rows } = elements;
    // Not the list and what holds it: their heights are written here.
    const others = [...content.children].filter((element) => element !== list);
    for (const element of [scroller, rows, ...others]) observer.observe(element);
    const ignoreTouch = this.#touch.watch();
    return () => {
      observer.disconnect();
      clearTimeout(this.#stillTimer);
      ignoreTouch();
      this.#elements = undefined;
    };
  }

  /** Called after drawing: the rows from here on are in the page. */
  drawn(from: number): void {
    this.#from = from;
    this.#settle();
  }

  get #isHeld(): boolean {
    return performance.now() < this.#holdUntil;
  }

  #checkWidth(scroller: HTMLElement): void {
    const { clientWidth: width } = scroller;
    if (this.#seenWidth > 0 && Math.abs(width - this.#seenWidth) > 0.5) {
      this.#holdUntil = performance.now() + RESIZE_HOLD_MS;
    }
    if (width > 0) this.#seenWidth = width;
  }

  #measure({ rows }: Elements): void {
    let firstChanged: number | undefined;
    for (const [place, row] of [...rows.children].entries()) {
      const index = this.#from + place;
      const id = this.#ids[index];
      const { height } = row.getBoundingClientRect();
      if (id === undefined || height === 0 || this.#heights.get(id) === height) continue;
      this.#heights.set(id, height);
      firstChanged ??= index;
    }
    if (firstChanged === undefined) return;
    const before = { starts: this.#starts, firstChanged };
    this.#starts = rowStarts(this.#ids.length, (index) => this.#heightOf(index), before);
  }

  /** A list that ended above the view, if only for a moment, would be scrolled to its end. */
  #place({ list, rows }: Elements, leastHeight = 0): void {
    const height = (this.#starts.at(-1) ?? 0) + this.#shift;
    list.style.height = `${Math.max(height, leastHeight)}px`;
    rows.style.transform = `translateY(${(this.#starts[this.#from] ?? 0) + this.#shift}px)`;
  }

  /** Puts right what a change of heights has moved. */
  #settle(): void {
    const elements = this.#elements;
    const reading = this.#reading;
    if (!elements) return;
    const { scroller } = elements;
    if (scroller.clientHeight === 0) {
      // Hidden: whatever comes meanwhile counts when it shows again.
      this.#lastEnd = Number.NaN;
      return;
    }
    this.viewHeight = scroller.clientHeight;
    this.#checkWidth(scroller);
    this.#measure(elements);
    if (reading.at === "end") this.#shift = 0;
    this.#place(elements, reading.at === "line" ? elements.list.offsetHeight : 0);
    if (reading.at === "end") this.#keepEnd(elements);
    else if (reading.at === "line") {
      this.#keepLine(elements);
      this.#place(elements);
    } else if (!this.#keepMessage(reading) && !this.#ids.includes(reading.id)) this.readLine();
    this.#lastEnd = endOf(scroller);
  }

  #scrollTo(offset: number): void {
    const elements = this.#elements;
    if (!elements) return;
    elements.scroller.scrollTop = offset;
    this.#lastOffset = elements.scroller.scrollTop;
  }

  #keepEnd({ scroller, rows }: Elements): void {
    const end = endOf(scroller);
    const newest = this.#ids.at(-1);
    // A single message is all there is to read, whenever it came.
    const isNew = newest !== this.#newest && (this.#newest !== undefined || this.#ids.length === 1);
    this.#newest = newest;
    const isUnfolded = this.#isUnfolding && !isNew && end > this.#lastEnd;
    if (isNew || isUnfolded) this.#isUnfolding = false;
    if (newest && isNew && !this.#mustGlide && this.#keepStart(newest, scroller)) return;
    if (this.#mustGlide) {
      this.#mustGlide = false;
      const firstDrawn = scroller.scrollTop + topOf(rows) - topOf(scroller);
      this.#scrollTo(Math.max(scroller.scrollTop, Math.min(firstDrawn, end)));
      scroller.scrollTo({ top: end, behavior: "smooth" });
    } else if (isUnfolded) {
      if (end - scroller.scrollTop >= END_REACHED) this.readLine();
    } else if (!this.#hasLeft(scroller) || (isNew && this.#isOwn(newest))) {
      // The page itself moves a list up that is shorter for a moment, whatever height it has then.
      const wasMoved = scroller.scrollTop < this.#lastOffset - 1;
      if (end !== this.#lastEnd || wasMoved) this.#scrollTo(end);
    }
    const needed = rowsAround(this.#starts, this.#ids.length - 1, "end", this.viewHeight, 0);
    if (needed.from < this.#from) {
      this.#shortfalls += 1;
      this.#news.fire();
    }
  }

  #isOwn(id: string | undefined): boolean {
    return id !== undefined && this.rowOf(id)?.dataset.own !== undefined;
  }

  /** The reader has scrolled up, and the page will only hear of it in the next frame. */
  #hasLeft(scroller: HTMLElement): boolean {
    const { scrollTop } = scroller;
    return this.#touch.isUnanswered && scrollTop < Math.min(this.#lastOffset, endOf(scroller)) - 1;
  }

  /**
   * What arrives whole and fills more than the view is read from its start. After a message
   * of their own people wait for the answer, which comes at the end.
   */
  #keepStart(id: string, scroller: HTMLElement): boolean {
    const row = this.rowOf(id);
    if (!row || this.#isOwn(id)) return false;
    const top = topOf(row) - topOf(scroller);
    const rise = endOf(scroller) - scroller.scrollTop;
    if (top < 0 || top >= rise) return false;
    this.#scrollTo(scroller.scrollTop + top - READING_LINE);
    this.readLine();
    return true;
  }

  #keepLine(elements: Elements): void {
    const { scroller, content } = elements;
    if (!this.#anchor) {
      this.#anchor = captureScrollAnchor(scroller, content);
    } else if (this.#isHeld) {
      if (restoreScrollAnchor(scroller, content, this.#anchor))
        this.#lastOffset = scroller.scrollTop;
    } else if (this.#touch.isUnanswered && scroller.scrollTop !== this.#lastOffset) {
      // The reader has scrolled, and the page will only hear of it in the next frame.
      this.#keepGrowth(elements);
      this.#lastOffset = scroller.scrollTop;
      this.#anchor = captureScrollAnchor(scroller, content);
    } else {
      this.#correct(elements, anchorDrift(scroller, content, this.#anchor) ?? 0);
    }
    // Rows turned out lower than estimated, and more of them are needed.
    if (this.#from > 0 && topOf(elements.rows) > topOf(scroller) + READING_LINE) this.readLine();
  }

  #correct(elements: Elements, drift: number): void {
    if (Math.abs(drift) <= 0.5) return;
    const { scroller } = elements;
    const isMoving = performance.now() - this.#scrolledAt < STILL_AFTER_MS && !this.#isHeld;
    if (isMoving && scroller.scrollTop > scroller.clientHeight) {
      this.#shift -= drift;
      this.#place(elements);
    } else this.#scrollTo(scroller.scrollTop + drift);
  }

  /** What grew above the line since the last look is told apart from what was scrolled. */
  #keepGrowth(elements: Elements): void {
    const { scroller, content } = elements;
    if (this.#reading.at !== "line" || !this.#anchor) return;
    const drift = anchorDrift(scroller, content, this.#anchor);
    if (drift === undefined) return;
    const scrolled = scroller.scrollTop - this.#lastOffset;
    this.#scrolledAt = performance.now();
    this.#correct(elements, drift + scrolled);
  }

  /** False while its row isn't in the page. */
  #keepMessage({ id, words }: Extract<Reading, { at: "message" }>): boolean {
    const row = this.rowOf(id);
    const scroller = this.#elements?.scroller;
    if (!row || !scroller) return false;
    const found = words === undefined ? undefined : this.#findIn(row, words);
    const isLong = row.offsetHeight > scroller.clientHeight;
    const distance =
      isLong && !found
        ? topOf(row) - topOf(scroller) - START_MARGIN
        : middleOf(isLong && found ? found : row) - middleOf(scroller);
    if (Math.abs(distance) > 2) this.#scrollTo(scroller.scrollTop + distance);
    return true;
  }

  #findIn(row: Element, words: string): Range | undefined {
    if (this.#found && !this.#found.collapsed && row.contains(this.#found.startContainer))
      return this.#found;
    const ranges = findWords(row, words);
    unfold(ranges);
    markWords(ranges);
    this.#found = ranges[0];
    return this.#found;
  }

  /** Gives the shift of the rows back to the scroll offset; nothing moves on the screen. */
  #comeToRest = (): void => {
    const elements = this.#elements;
    const shift = this.#shift;
    if (!elements || shift === 0) return;
    // A scroll that the page hasn't heard of yet would be taken for its own.
    if (this.#touch.isUnanswered && elements.scroller.scrollTop !== this.#lastOffset) return;
    const offset = elements.scroller.scrollTop - shift;
    this.#shift = 0;
    this.#place(elements);
    this.#scrollTo(offset);
  };

  /** What the reader does may scroll. */
  touch = (): void => {
    this.#touch.note();
    this.#holdUntil = 0;
  };

  /** Whoever works with a message doesn't want it moved to the middle again. */
  work = (mayScroll = true): void => {
    if (mayScroll) this.touch();
    else this.#touch.forget();
    if (this.#reading.at === "message") this.readLine();
  };

  /** A click on what stands in the list scrolls nothing, however soon the list moves after it. */
  press = (mayScroll: boolean): void => {
    this.work();
    this.#touch.press(mayScroll);
  };

  roam(): void {
    this.#touch.roam();
  }

  /** What the reader unfolds grows downwards: they read on where they are, and not at its end. */
  unfold(): void {
    if (this.#reading.at === "end") this.#isUnfolding = true;
    else this.readLine();
  }

  scrolled = (): void => {
    const elements = this.#elements;
    if (!elements) return;
    const { scroller } = elements;
    this.#checkWidth(scroller);
    const isReader = this.#touch.isScrolling;
    if (scroller.scrollTop !== this.#lastOffset) this.#touch.answer();
    if (isReader && !this.#isHeld) this.#keepGrowth(elements);
    const { scrollTop: offset } = scroller;
    const distance = endOf(scroller) - offset;
    // Out of sight of the rows at the end something must be drawn, whoever led there.
    const isFar = distance > scroller.clientHeight && !Number.isNaN(this.#lastEnd);
    const { at } = this.#reading;
    // An offset that was written here is no scrolling of the reader's.
    const staysAtMessage = at === "message" && !(isReader && offset !== this.#lastOffset);
    if (!this.#isHeld && !staysAtMessage) {
      if (isReader) this.#scrolledAt = performance.now();
      // Roaming begins slowly, and would be drawn back to the end each time that text arrives.
      const roamsUp = this.#touch.isRoaming && offset < this.#lastOffset - 1;
      if (distance < END_REACHED && !roamsUp && !this.endsEarlier) this.#read(atEnd);
      else if (at !== "end" || ((isReader || isFar) && offset < this.#lastOffset - 1))
        this.readLine();
    }
    this.#lastOffset = offset;
    if (distance > FAR_UP !== this.#isFarUp) {
      this.#isFarUp = !this.#isFarUp;
      this.#news.fire();
    }
    clearTimeout(this.#stillTimer);
    this.#stillTimer = setTimeout(this.#comeToRest, STILL_AFTER_MS);
    if (offset < scroller.clientHeight) this.#comeToRest();
  };

  /** What stands at the line is read, and stays there. */
  readLine(): void {
    const elements = this.#elements;
    if (!elements) return;
    const { scroller, content, list, rows } = elements;
    const { top, bottom } = scroller.getBoundingClientRect();
    const line = top + READING_LINE;
    const drawn = rows.getBoundingClientRect();
    const isPastRows = drawn.bottom <= line || (drawn.top >= bottom && this.#from > 0);
    // Where nothing is drawn rows are looked up by their places.
    if (isPastRows) this.#shift = 0;
    const start = list.getBoundingClientRect().top + this.#shift;
    const id = this.#ids[rowAt(this.#starts, line - start)];
    if (id !== undefined) this.#read({ at: "line", id });
    this.#anchor = isPastRows ? null : captureScrollAnchor(scroller, content);
  }

  /** Whatever the reader did before, from here on they want to see what comes. */
  toEnd = (): void => {
    this.#touch.forget();
    this.#mustGlide = true;
    if (!this.#read(atEnd)) this.#settle();
  };

  toMessage(id: string, words?: string): void {
    this.#found = undefined;
    if (!this.#read({ at: "message", id, words })) this.#settle();
  }

  /** A message that was jumped to and stands at the end gives way to what comes after it. */
  leaveMessage(id: string): void {
    markWords();
    const elements = this.#elements;
    const reading = this.#reading;
    if (!elements || this.endsEarlier || reading.at !== "message" || reading.id !== id) return;
    if (endOf(elements.scroller) - elements.scroller.scrollTop < END_REACHED) this.#read(atEnd);
  }

  rowOf(messageId: string): HTMLElement | null {
    return (
      this.#elements?.scroller.querySelector<HTMLElement>(
        `[data-message-id="${CSS.escape(messageId)}"]`,
      ) ?? null
    );
  }

  /** Moves the list no farther than the row needs; the reader asked for it. */
  show(row: Element): void {
    this.work();
    row.scrollIntoView({ block: "nearest" });
    this.scrolled();
  }
}
