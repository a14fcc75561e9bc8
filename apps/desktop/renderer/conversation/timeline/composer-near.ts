/** The composer that belongs to what stands around an element. */
export function composerNear(element: Element | null): HTMLTextAreaElement | null {
  return element?.closest("section, aside")?.querySelector("textarea[data-composer]") ?? null;
}
