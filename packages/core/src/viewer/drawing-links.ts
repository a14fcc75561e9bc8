// The links of pictures and shapes, such as a logo or a button "Next". They are part of a
// unit's picture, so the pointer's place tells them; links of text have elements of their own.

import type { DocumentFormat, FormatTypes } from "./document-format.ts";
import { canFollow, leadsNowhere } from "./external-link.ts";
import type { UnitSlot } from "./page-slot.ts";
import { addressOf } from "./text-link.ts";
import { pointOnUnit } from "./unit-point.ts";

export interface DrawingLinksHooks<Types extends FormatTypes> {
  readonly wrapper: HTMLElement;
  readonly format: Pick<DocumentFormat<Types>, "linkAt" | "findTarget">;
  slots(): ReadonlyMap<number, UnitSlot>;
  document(): Types["document"] | undefined;
  /** The words are those that were pressed on the drawing. */
  onLink(link: Types["link"], unit: number, words: string): void;
}

/** Lets links in drawings be followed, until the function that it gives back is called. */
export function followDrawingLinks<Types extends FormatTypes>(
  hooks: DrawingLinksHooks<Types>,
): () => void {
  const { wrapper, format } = hooks;
  const listeners = new AbortController();
  const { signal } = listeners;
  const linkUnder = (event: MouseEvent) => {
    const document = hooks.document();
    const point = pointOnUnit(hooks.slots(), event);
    const link = document && point && format.linkAt?.(document, point.slot, point.x, point.y);
    const isDead = document && link && leadsNowhere(format, document, link, point.slot.unit);
    return { slot: point?.slot, link: isDead ? undefined : link };
  };
  const onMove = (event: PointerEvent) => {
    if (event.buttons !== 0) return;
    const { slot, link } = linkUnder(event);
    if (!slot) return;
    const isOffered = link !== undefined && canFollow(link);
    slot.wrapper.style.cursor = isOffered ? "pointer" : "";
    slot.wrapper.title = addressOf(link);
    // Words on a button belong to it.
    const { target } = event;
    if (isOffered && target instanceof HTMLElement && target.style.cursor === "text")
      target.style.cursor = "pointer";
  };
  const onClick = (event: MouseEvent) => {
    if (event.defaultPrevented || event.button !== 0) return;
    // Whoever has marked text wants to copy it.
    if (wrapper.ownerDocument.getSelection()?.isCollapsed === false) return;
    const { slot, link } = linkUnder(event);
    if (slot && link && canFollow(link)) hooks.onLink(link, slot.unit, wordsUnder(event));
  };
  wrapper.addEventListener("pointermove", onMove, { signal });
  wrapper.addEventListener("click", onClick, { signal });
  return () => listeners.abort();
}

/** A drawing's own words are a run of text over it. */
function wordsUnder({ target }: MouseEvent): string {
  const isRun = target instanceof HTMLElement && target.dataset.runIndex !== undefined;
  return isRun ? target.textContent : "";
}
