// A native view lies above the page, and so above menus and dialogs, too. It has to
// give way to them.

const overlays = [
  ...[
    "dialog-overlay",
    "dialog-content",
    "alert-dialog-overlay",
    "alert-dialog-content",
    "sheet-overlay",
    "sheet-content",
    "dropdown-menu-content",
    "dropdown-menu-sub-content",
    "context-menu-content",
    "context-menu-sub-content",
    "popover-content",
    "select-content",
    "tooltip-content",
  ].map((slot) => `[data-slot="${slot}"]`),
  '[aria-live="polite"] > div',
  ...["dialog", "alertdialog", "menu", "listbox", "tooltip"].map((role) => `[role="${role}"]`),
].join();

/** Edges may touch, and lie a pixel over each other. */
function overlaps(one: DOMRect, other: DOMRect): boolean {
  return (
    one.right > other.left + 1 &&
    other.right > one.left + 1 &&
    one.bottom > other.top + 1 &&
    other.bottom > one.top + 1
  );
}

/**
 * Looks for overlays again only after the page has changed: a view asks on every frame,
 * and a long conversation has many elements.
 */
export class OverlayWatch {
  #found: readonly Element[] | undefined;
  readonly #changes = new MutationObserver(() => {
    this.#found = undefined;
  });

  constructor() {
    this.#changes.observe(document, {
      childList: true,
      subtree: true,
      attributes: true,
      attributeFilter: ["data-slot", "role", "aria-live"],
    });
  }

  isViewCovered(host: Element, place: DOMRect): boolean {
    this.#found ??= [...document.querySelectorAll(overlays)].filter((one) => !one.contains(host));
    return this.#found.some((overlay) => overlaps(overlay.getBoundingClientRect(), place));
  }

  stop(): void {
    this.#changes.disconnect();
  }
}
