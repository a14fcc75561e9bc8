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

export function isViewCovered(host: Element, place: DOMRect): boolean {
  for (const overlay of document.querySelectorAll(overlays))
    if (overlaps(overlay.getBoundingClientRect(), place) && !overlay.contains(host)) return true;
  return false;
}
