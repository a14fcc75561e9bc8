// The room a viewer has, from its options and its container. Lengths are CSS pixels.

export interface ViewerLayoutOptions {
  /** The distance between units, and every inset that is not given. It is 16 by default. */
  readonly gap?: number | undefined;
  /** Units kept beyond the visible ones, on each side. 1 by default. */
  readonly overscan?: number | undefined;
  readonly paddingTop?: number | undefined;
  readonly paddingBottom?: number | undefined;
  readonly paddingLeft?: number | undefined;
  readonly paddingRight?: number | undefined;
  /** The width that units are fitted into, when it is positive; else the host's. */
  readonly width?: number | undefined;
  /** Device pixels to a CSS pixel; the page's by default. */
  readonly dpr?: number | undefined;
}

export interface ViewerLayoutHooks {
  readonly options: ViewerLayoutOptions;
  readonly container: HTMLElement;
  readonly scrollHost: HTMLElement;
}

export class ViewerLayoutMetrics {
  readonly #hooks: ViewerLayoutHooks;

  constructor(hooks: ViewerLayoutHooks) {
    this.#hooks = hooks;
  }

  gap(): number {
    return this.#hooks.options.gap ?? 16;
  }

  overscan(): number {
    return this.#hooks.options.overscan ?? 1;
  }

  verticalPadding(): { readonly leading: number; readonly trailing: number } {
    const { paddingTop = this.gap(), paddingBottom = this.gap() } = this.#hooks.options;
    return { leading: paddingTop, trailing: paddingBottom };
  }

  horizontalPadding(): { readonly left: number; readonly right: number } {
    const { paddingLeft = this.gap(), paddingRight = this.gap() } = this.#hooks.options;
    return { left: paddingLeft, right: paddingRight };
  }

  /** 0 while there is no room yet. */
  fitWidth(): number {
    const { options, container, scrollHost } = this.#hooks;
    if (options.width && options.width > 0) return options.width;
    const { left, right } = this.horizontalPadding();
    // It is rounded where a pixel of the screen is no whole number of them, as in a browser
    // that zooms. What is a hair too wide would have a scroll bar.
    const rounding = Number.isInteger(defaultDevicePixelRatio()) ? 0 : 0.5;
    const width = (scrollHost.clientWidth || container.clientWidth) - rounding;
    return Math.max(0, width - left - right);
  }

  dpr(): number {
    return this.#hooks.options.dpr ?? defaultDevicePixelRatio();
  }
}

export function defaultDevicePixelRatio(): number {
  return globalThis.devicePixelRatio || 1;
}
