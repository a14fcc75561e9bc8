// What the reader has selected in a document: text, an element that was clicked, or
// whatever else the viewer counts. The viewer composes that context; here changes are
// noticed and told once, and clicked elements are found and outlined.

import { type OutlineRect, paintElementOutline } from "./element-layer.ts";
import type { UnitSlot } from "./page-slot.ts";

/** `Found` is what a hit test says about an element, `Context` what the viewer's user is told. */
export interface ElementContextHooks<Slot extends UnitSlot, Resource, Found, Context> {
  readonly wrapper: HTMLElement;
  readonly scrollHost: HTMLElement;
  slots(): ReadonlyMap<number, Slot>;
  /** The document that is shown. */
  resource(): Resource | undefined;
  textSelectionEnabled(): boolean;
  elementSelectionEnabled(): boolean;
  textSelected(): boolean;
  getContext(): Context | undefined;
  /** The element at a point that is given in fractions of the unit. */
  hitTest(
    resource: Resource,
    unit: number,
    x: number,
    y: number,
    canvasWidth: number,
  ): Promise<Found | undefined>;
  /** Nothing when the element lies on another unit. */
  outline(resource: Resource, unit: number, element: Found): OutlineRect | undefined;
  /** Gets a copy of its own. */
  onChange(context: Context | undefined): void;
  /** `getContext` looks at the place of the event when it is first called. */
  onContextMenu?(event: MouseEvent, getContext: () => Promise<Context | undefined>): void;
  reportError(error: unknown): void;
}

export class ElementContextController<
  Slot extends UnitSlot,
  Resource,
  Found,
  Context extends { readonly kind?: unknown },
> {
  readonly #hooks: ElementContextHooks<Slot, Resource, Found, Context>;
  readonly #listeners = new AbortController();
  #elementContext: Found | undefined;
  /** Raised by whatever makes a running hit test pointless. */
  #generation = 0;
  #lastKey = contextKey(undefined);

  constructor(hooks: ElementContextHooks<Slot, Resource, Found, Context>) {
    this.#hooks = hooks;
  }

  get elementContext(): Found | undefined {
    return this.#elementContext;
  }

  bind(changesWanted: boolean, contextMenuWanted: boolean): void {
    const hooks = this.#hooks;
    const { signal } = this.#listeners;
    const selectsElements = hooks.elementSelectionEnabled();
    if (hooks.textSelectionEnabled() && (changesWanted || selectsElements)) {
      const { ownerDocument } = hooks.wrapper;
      ownerDocument.addEventListener("selectionchange", () => this.emitChange(), { signal });
    }
    if (selectsElements) {
      const onClick = (event: MouseEvent) => {
        this.onElementClick(event).catch((error) => hooks.reportError(error));
      };
      hooks.scrollHost.addEventListener("click", onClick, { signal });
    }
    if (contextMenuWanted) {
      const onContextMenu = (event: MouseEvent) => {
        let context: Promise<Context | undefined> | undefined;
        hooks.onContextMenu?.(event, () => {
          context ??= this.resolveContextAt(event);
          return context;
        });
      };
      hooks.scrollHost.addEventListener("contextmenu", onContextMenu, { signal });
    }
  }

  /** Tells the viewer's user, unless nothing has changed. Selected text replaces an element. */
  emitChange(): void {
    const context = this.#hooks.getContext();
    if (context?.kind === "text") {
      this.clearElementContext();
      this.redrawOutlines();
    }
    const key = contextKey(context);
    if (key === this.#lastKey) return;
    this.#lastKey = key;
    this.#hooks.onChange(structuredClone(context));
  }

  setElementContext(element: Found | undefined): void {
    this.#elementContext = structuredClone(element);
    this.redrawOutlines();
    this.emitChange();
  }

  invalidateElementContext(notify = true): void {
    this.clearElementContext();
    this.redrawOutlines();
    if (notify) this.emitChange();
  }

  /** Nothing is redrawn and nobody is told. */
  clearElementContext(): void {
    this.#generation++;
    this.#elementContext = undefined;
  }

  redrawOutlines(): void {
    for (const [unit, slot] of this.#hooks.slots()) this.redrawOutlineForSlot(unit, slot);
  }

  redrawOutlineForSlot(unit: number, slot: Slot): void {
    const resource = this.#hooks.resource();
    const element = this.#elementContext;
    const rect = resource && element && this.#hooks.outline(resource, unit, element);
    paintElementOutline(slot.elementLayer, rect);
  }

  async onElementClick(event: MouseEvent): Promise<void> {
    if (!event.defaultPrevented && event.button === 0) await this.resolveContextAt(event);
  }

  /** Selects the element under the event, unless text is selected. */
  async resolveContextAt(event: MouseEvent): Promise<Context | undefined> {
    const hooks = this.#hooks;
    const resource = hooks.resource();
    if (!resource || this.#listeners.signal.aborted) return undefined;
    if (hooks.textSelectionEnabled() && hooks.textSelected()) {
      this.emitChange();
      return hooks.getContext();
    }
    if (!hooks.elementSelectionEnabled()) return hooks.getContext();
    const point = this.#unitPointAt(event);
    if (!point) {
      this.invalidateElementContext();
      return undefined;
    }

    const generation = ++this.#generation;
    const isStale = () => generation !== this.#generation || resource !== hooks.resource();
    let element: Found | undefined;
    try {
      element = await hooks.hitTest(resource, point.unit, point.x, point.y, point.canvasWidth);
    } catch (error) {
      if (isStale()) return undefined;
      throw error;
    }
    if (isStale()) return undefined;
    this.setElementContext(element);
    return hooks.getContext();
  }

  destroy(): void {
    this.#listeners.abort();
    this.clearElementContext();
  }

  #unitPointAt({ target, clientX, clientY }: MouseEvent) {
    for (const [unit, { wrapper, canvas }] of this.#hooks.slots()) {
      if (!(target instanceof Node) || !wrapper.contains(target)) continue;
      const box = canvas.getBoundingClientRect();
      const x = (clientX - box.left) / box.width;
      const y = (clientY - box.top) / box.height;
      // An empty box gives no number, and so no point either.
      const isInside = x >= 0 && x <= 1 && y >= 0 && y <= 1;
      return isInside ? { unit, x, y, canvasWidth: box.width } : undefined;
    }
    return undefined;
  }
}

function contextKey(context: unknown): string {
  return JSON.stringify(context ?? null);
}
