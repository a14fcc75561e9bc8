/*
 * Stands in for a view by noting what it is told: loaded paths pile up in a list, while the place
 * and the scroll position keep just the latest value. Preparing marks the view as empty until
 * something is loaded. News from the view comes from a test, which fires the public signals that
 * the shell listens to.
 */
import { Signal } from "@orvane/protocol/signal";
import type { Rect, View, ViewOptions } from "./host.ts";

/** A view in memory, which ends when a test wants it to. */
export class MemoryView implements View {
  readonly loaded: string[] = [];
  readonly gone = new Signal<[reason: string]>();
  readonly input = new Signal<["mouseDown" | "keyDown"]>();
  readonly escape = new Signal();
  readonly link = new Signal<[url: string]>();
  readonly download = new Signal<[{ url: string; suggestedName: string }]>();
  readonly scroll = new Signal<[top: number]>();
  scrolledTo: number | undefined;
  placed: Rect | null = null;
  focused = false;
  isEmpty = false;
  picture: string | null = null;
  #closed = false;

  readonly options: ViewOptions;

  constructor(options: ViewOptions) {
    this.options = options;
  }

  async prepare(): Promise<void> {
    this.isEmpty = true;
  }
  async load(path: string): Promise<void> {
    this.isEmpty = false;
    this.loaded.push(path);
  }
  place(bounds: Rect | null): void {
    this.placed = bounds;
  }
  scrollTo(top: number): void {
    this.scrolledTo = top;
  }
  hasFocus = () => this.focused;
  capture = async () => this.picture;
  close(): void {
    this.#closed = true;
  }
  /**
   * Closes first, so a listener of `onGone` already finds `isClosed()` true. A plain `close()`
   * fires nothing.
   */
  end(reason: string): void {
    this.close();
    this.gone.fire(reason);
  }
  isClosed = () => this.#closed;
  onGone = this.gone.on;
  onInput = this.input.on;
  onEscape = this.escape.on;
  onScroll = this.scroll.on;
  onLink = this.link.on;
  onDownload = this.download.on;
}
