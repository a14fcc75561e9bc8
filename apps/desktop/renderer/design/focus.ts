// Where the user is working: in the main area, the thread or the file beside it.

export type FocusZone = "artifact" | "thread" | null;

/** "keep" where the place says nothing, as in menus and dialogs. */
export function focusZoneOf(element: Element | null): FocusZone | "keep" {
  if (!element) return "keep";
  if (element.closest("[data-artifact-panel]")) return "artifact";
  if (element.closest("[data-thread-panel]")) return "thread";
  return !element.closest("#root") || element.closest('[role="dialog"]') ? "keep" : null;
}

export type ComposerSurface = "main" | "thread";

export function focusComposer(surface: ComposerSurface): void {
  const find = () =>
    document.querySelector<HTMLElement>(
      `[data-composer-surface="${surface}"] textarea[data-composer]`,
    );
  const composer = find();
  composer?.focus();
  if (!composer || document.activeElement !== composer)
    requestAnimationFrame(() => find()?.focus());
}
