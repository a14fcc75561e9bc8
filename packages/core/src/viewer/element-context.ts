// What the reader has selected in a document: text, an element that was clicked, or
// whatever else the viewer counts. The viewer composes that context; here changes are
// noticed and told once, and clicked elements are found and outlined.

import type { DocumentFormat, FormatTypes } from "./document-format.ts";
import { paintElementOutline } from "./element-layer.ts";
import type { UnitSlot } from "./page-slot.ts";
import { pointOnUnit } from "./unit-point.ts";

interface ContextMenuRequest<Context> {
  readonly originalEvent: MouseEvent;
  /** What was selected at the pointer. */
  readonly getContext: () => Promise<Context | undefined>;
}

export interface ElementContextOptions<Context> {
  readonly enableTextSelection?: boolean | undefined;
  readonly enableElementSelection?: boolean | undefined;
  /** Gets a copy of its own. */
  readonly onSelectionContextChange?: ((context: Context | undefined) => void) | undefined;
  readonly onContextMenu?: ((request: ContextMenuRequest<Context>) => void) | undefined;
}

export interface ElementContextHooks<Types extends FormatTypes> {
  readonly wrapper: HTMLElement;
  readonly format: Pick<DocumentFormat<Types>, "hitTest" | "outline" | "textContext">;
  readonly options: ElementContextOptions<Types["context"]>;
  slots(): ReadonlyMap<number, UnitSlot>;
  document(): Types["document"] | undefined;
  getContext(): Types["context"] | undefined;
  reportError(error: unknown): void;
}

export class ElementContextController<Types extends FormatTypes> {
  readonly #hooks: ElementContextHooks<Types>;
  readonly #listeners = new AbortController();
  #element: Types["element"] | undefined;
  #lastKey = contextKey(undefined);

  constructor(hooks: ElementContextHooks<Types>) {
    this.#hooks = hooks;
    const { wrapper, options } = hooks;
    const { signal } = this.#listeners;
    const { enableTextSelection, enableElementSelection, onContextMenu } = options;
    if (enableTextSelection && this.#isHeard) {
      const { ownerDocument } = wrapper;
      ownerDocument.addEventListener("selectionchange", () => this.emitChange(), { signal });
    }
    if (enableElementSelection) {
      wrapper.addEventListener("click", (event) => this.#onClick(event), { signal });
    }
    if (onContextMenu) {
      const onMenu = (originalEvent: MouseEvent) => {
        let context: Promise<Types["context"] | undefined> | undefined;
        const getContext = () => {
          context ??= Promise.resolve(this.resolveContextAt(originalEvent));
          return context;
        };
        onContextMenu({ originalEvent, getContext });
      };
      wrapper.addEventListener("contextmenu", onMenu, { signal });
    }
  }

  get element(): Types["element"] | undefined {
    return this.#element;
  }

  /** To ask what is selected has the page lay out all that is new on it. */
  get #isHeard(): boolean {
    const { onSelectionContextChange, enableElementSelection } = this.#hooks.options;
    return onSelectionContextChange !== undefined || enableElementSelection === true;
  }

  /** Tells the viewer's user, unless nothing has changed. Selected text replaces an element. */
  emitChange(): void {
    if (!this.#isHeard) return;
    const { getContext, options } = this.#hooks;
    const context = getContext();
    if (context?.kind === "text") this.clear();
    const key = contextKey(context);
    if (key === this.#lastKey) return;
    this.#lastKey = key;
    options.onSelectionContextChange?.(structuredClone(context));
  }

  /** Forgets the chosen element without telling anybody. */
  clear(): void {
    this.#element = undefined;
    this.#redrawOutlines();
  }

  redrawOutline({ unit, elementLayer }: UnitSlot): void {
    const { document, format } = this.#hooks;
    const shown = document();
    const element = this.#element;
    const rect = shown && element ? format.outline(shown, unit, element) : undefined;
    paintElementOutline(elementLayer, rect);
  }

  /** Selects the element under the event, unless text is selected. */
  resolveContextAt(event: MouseEvent): Types["context"] | undefined {
    const { document, format, options, wrapper, getContext } = this.#hooks;
    const shown = document();
    if (!shown || this.#listeners.signal.aborted) return undefined;
    const selection = wrapper.ownerDocument.getSelection();
    const isTextSelected =
      options.enableTextSelection && format.textContext(wrapper, selection, {}) !== undefined;
    if (!isTextSelected && options.enableElementSelection) {
      const point = pointOnUnit(this.#hooks.slots(), event);
      this.#element = point && format.hitTest(shown, point.slot, point.x, point.y);
      this.#redrawOutlines();
    }
    this.emitChange();
    return getContext();
  }

  destroy(): void {
    this.#listeners.abort();
    this.#element = undefined;
  }

  #onClick(event: MouseEvent): void {
    if (event.defaultPrevented || event.button !== 0) return;
    try {
      this.resolveContextAt(event);
    } catch (error) {
      this.#hooks.reportError(error);
    }
  }

  #redrawOutlines(): void {
    for (const slot of this.#hooks.slots().values()) this.redrawOutline(slot);
  }
}

function contextKey(context: unknown): string {
  return JSON.stringify(context ?? null);
}
