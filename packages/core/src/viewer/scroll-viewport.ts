// The scrolling frame of a viewer: a host that scrolls, and in it a spacer that is as
// large as the whole stack of units. Slots lie beside the spacer, each in its place.

export interface ScrollViewportOptions {
  readonly background?: string | undefined;
  readonly onScroll: () => void;
  /** The reader has pressed something that is no comment. */
  readonly onOutsideComment?: (() => void) | undefined;
}

export class ScrollViewport {
  readonly wrapper: HTMLElement;
  readonly scrollHost: HTMLElement;
  readonly spacer: HTMLElement;
  readonly #listeners = new AbortController();

  constructor(container: HTMLElement, options: ScrollViewportOptions) {
    const document = container.ownerDocument;
    this.wrapper = document.createElement("div");
    this.wrapper.style.cssText = "position:relative;width:100%;height:100%;overflow:hidden";
    this.scrollHost = document.createElement("div");
    this.scrollHost.style.cssText =
      "position:absolute;inset:0;overflow:auto;scrollbar-gutter:stable";
    if (options.background) this.scrollHost.style.background = options.background;
    this.spacer = document.createElement("div");
    this.spacer.style.cssText =
      "position:absolute;top:0;left:0;width:1px;height:0;pointer-events:none";
    this.scrollHost.append(this.spacer);
    this.wrapper.append(this.scrollHost);
    container.append(this.wrapper);

    const { signal } = this.#listeners;
    this.scrollHost.addEventListener("scroll", options.onScroll, { signal, passive: true });
    const { onOutsideComment } = options;
    if (!onOutsideComment) return;
    const onPointerDown = ({ target }: PointerEvent): void => {
      const comment = target instanceof Element && target.closest("[data-ooxml-comment-id]");
      if (!comment || !this.wrapper.contains(comment)) onOutsideComment();
    };
    document.addEventListener("pointerdown", onPointerDown, { signal });
  }

  destroy(): void {
    this.#listeners.abort();
    this.wrapper.remove();
  }
}
