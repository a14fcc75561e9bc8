// Whether a list scrolls because its reader does, and not by itself. The page hears of a scroll
// only in the frame after it, and on a busy machine long after the touch.

const SCROLL_AFTER_MS = 500;

export class ReaderTouch {
  #touchedAt = Number.NEGATIVE_INFINITY;
  #isUnanswered = false;
  /** While the pointer is held down. A click scrolls nothing. */
  #pressed: "click" | "drag" | undefined;
  #isRoaming = false;

  /** The list may have scrolled, and the page not have heard of it yet. */
  get isUnanswered(): boolean {
    return this.#isUnanswered || this.#isRoaming;
  }

  /**
   * After a click of the middle button the list goes where the pointer goes, until something
   * else is pressed.
   */
  get isRoaming(): boolean {
    return this.#isRoaming;
  }

  get isScrolling(): boolean {
    return (
      this.#pressed !== undefined ||
      this.#isRoaming ||
      this.#isUnanswered ||
      performance.now() - this.#touchedAt < SCROLL_AFTER_MS
    );
  }

  /** The pointer may be let go, and keys be pressed, outside of the list. */
  watch(): () => void {
    const watching = new AbortController();
    const { signal } = watching;
    const release = () => this.#release();
    addEventListener("pointerup", release, { signal });
    addEventListener("pointercancel", release, { signal });
    const stopRoaming = () => {
      this.#isRoaming = false;
    };
    addEventListener("pointerdown", stopRoaming, { signal, capture: true });
    addEventListener("keydown", stopRoaming, { signal, capture: true });
    return () => watching.abort();
  }

  note(): void {
    this.#touchedAt = performance.now();
    this.#isUnanswered = true;
  }

  press(mayScroll: boolean): void {
    this.#pressed = mayScroll ? "drag" : "click";
  }

  roam(): void {
    this.#isRoaming = true;
  }

  /** The list has scrolled. */
  answer(): void {
    this.#isUnanswered = false;
  }

  forget(): void {
    this.#isUnanswered = false;
    this.#touchedAt = Number.NEGATIVE_INFINITY;
  }

  #release(): void {
    const pressed = this.#pressed;
    this.#pressed = undefined;
    if (pressed === "click") this.forget();
    if (pressed !== "drag") return;
    // A press that moves nothing soon is no scrolling: the list moves by itself after that.
    const pressedAt = this.#touchedAt;
    setTimeout(() => {
      if (this.#touchedAt === pressedAt) this.#isUnanswered = false;
    }, SCROLL_AFTER_MS);
  }
}
