// Takes the viewport to a unit or to a point of one, and tells what a point of the
// viewport shows.

import { shareAbove, type UnitStack } from "./unit-range.ts";

export interface NavigatorHooks extends UnitStack {
  readonly scrollHost: HTMLElement;
  readonly spacer: HTMLElement;
  /** Whether the zoom is known, and with it where everything lies. */
  established(): boolean;
  width(position: number): number;
  padLeft(): number;
  /** How far a comment margin on the left pushes the units. */
  marginOrigin(): number;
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
    const count = this.#hooks.count();
    if (count === 0 || !this.#hooks.established()) return;
    const nearest = Math.min(Math.max(position, 0), count - 1);
    this.#scrollTo({ top: this.#hooks.offset(nearest) }, options);
  }

  /** Centres a point of a unit, given in CSS pixels from its top left corner. */
  scrollToPoint(position: number, x: number, y: number, options?: ScrollOptions): void {
    const hooks = this.#hooks;
    const { clientWidth, clientHeight } = hooks.scrollHost;
    const centred = (clientWidth - hooks.width(position)) / 2;
    const unitLeft = Math.max(hooks.padLeft(), centred) + hooks.marginOrigin();
    const top = hooks.offset(position) + y - clientHeight / 2;
    this.#scrollTo({ top, left: unitLeft + x - clientWidth / 2 }, options);
  }

  contentAtViewportY(y: number): { readonly unit: number; readonly frac: number } {
    const absolute = this.#hooks.scrollHost.scrollTop + y;
    const unit = this.#hooks.indexAt(absolute);
    return { unit, frac: shareAbove(this.#hooks, unit, absolute) };
  }

  viewportYOf(unit: number, frac: number): number {
    const hooks = this.#hooks;
    return hooks.offset(unit) + frac * hooks.height(unit) - hooks.scrollHost.scrollTop;
  }

  #scrollTo(target: ScrollToOptions, { behavior = "auto" }: ScrollOptions = {}): void {
    // The browser keeps the target within what can be scrolled.
    this.#hooks.scrollHost.scrollTo({ ...target, behavior });
    this.#hooks.mount();
  }
}
