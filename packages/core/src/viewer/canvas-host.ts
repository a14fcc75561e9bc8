// Puts a caller's canvas into a wrapper that layers can lie in, and puts it back as it
// was.

export interface CanvasHostOptions {
  readonly wrapperCssText: string;
  /** Shows the canvas as a block unless it has a display of its own. */
  readonly forceDisplayBlock?: boolean;
  /** What is put back besides the canvas's place; "display" by default. */
  readonly restoreMode?: "display" | "style-and-bitmap";
}

export class CanvasHostWrapper {
  readonly canvas: HTMLCanvasElement;
  readonly options: CanvasHostOptions;
  readonly wrapper: HTMLElement;
  readonly #parent: ParentNode | null;
  readonly #nextSibling: ChildNode | null;
  readonly #display: string;
  readonly #style: string | null;
  readonly #width: number;
  readonly #height: number;
  #isRestored = false;

  constructor(canvas: HTMLCanvasElement, options: CanvasHostOptions) {
    this.canvas = canvas;
    this.options = options;
    this.#parent = canvas.parentNode;
    this.#nextSibling = canvas.nextSibling;
    this.#display = canvas.style.display;
    this.#style = canvas.getAttribute("style");
    this.#width = canvas.width;
    this.#height = canvas.height;

    this.wrapper = canvas.ownerDocument.createElement("div");
    this.wrapper.style.cssText = options.wrapperCssText;
    if (options.forceDisplayBlock && !this.#display) canvas.style.display = "block";
    canvas.replaceWith(this.wrapper);
    this.wrapper.append(canvas);
  }

  get restored(): boolean {
    return this.#isRestored;
  }

  restore(): void {
    if (this.#isRestored) return;
    this.#isRestored = true;
    const { canvas } = this;
    if (this.#parent) {
      const isInPlace = this.#nextSibling?.parentNode === this.#parent;
      this.#parent.insertBefore(canvas, isInPlace ? this.#nextSibling : null);
    } else {
      canvas.remove();
    }
    this.wrapper.remove();
    if (this.options.restoreMode !== "style-and-bitmap") {
      canvas.style.display = this.#display;
      return;
    }
    // Removed without being written first, the attribute may stay behind empty.
    canvas.setAttribute("style", this.#style ?? "");
    if (this.#style === null) canvas.removeAttribute("style");
    canvas.width = this.#width;
    canvas.height = this.#height;
  }
}
