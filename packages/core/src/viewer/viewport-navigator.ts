// Takes the viewport to a unit or to a point of one.

import type { UnitColumn } from "./unit-range.ts";

export interface NavigatorHooks {
  readonly scrollHost: HTMLElement;
  readonly column: UnitColumn;
  /** Whether the zoom is known, and with it where everything lies. */
  established(): boolean;
  /** The distance of a unit from the host's left edge. */
  left(position: number): number;
  mount(): void;
}

export interface ScrollOptions {
  readonly behavior?: ScrollBehavior | undefined;
}

export class ViewportNavigator {
  readonly #hooks: NavigatorHooks;

  constructor(hooks: NavigatorHooks) {
    this.#hooks = hooks;
  }

  /** Shows the unit's top; the nearest unit's when there is no such one. */
  scrollToUnit(position: number, options?: ScrollOptions): void {
    const { column, established } = this.#hooks;
    if (column.count() === 0 || !established()) return;
    const nearest = Math.min(Math.max(position, 0), column.count() - 1);
    this.#scrollTo({ top: column.offset(nearest) }, options);
  }

  /** Centres a point of a unit, given in CSS pixels from its top left corner. */
  scrollToPoint(position: number, x: number, y: number, options?: ScrollOptions): void {
    const { scrollHost, column, left } = this.#hooks;
    const { clientWidth, clientHeight } = scrollHost;
    const top = column.offset(position) + y - clientHeight / 2;
    this.#scrollTo({ top, left: left(position) + x - clientWidth / 2 }, options);
  }

  #scrollTo(target: ScrollToOptions, { behavior = "auto" }: ScrollOptions = {}): void {
    // The browser keeps the target within what can be scrolled.
    this.#hooks.scrollHost.scrollTo({ ...target, behavior });
    this.#hooks.mount();
  }
}
