/**
 * A press inside a view that lies above the page never reaches it. An open popup is
 * told by a press on its own backdrop, and closes.
 */
export function dispatchInertBackdropClick(): void {
  const backdrop = document.querySelector("[data-base-ui-inert]");
  if (!backdrop) return;
  const options = { bubbles: true, cancelable: true };
  for (const kind of ["pointerdown", "mousedown", "pointerup", "mouseup", "click"])
    backdrop.dispatchEvent(new PointerEvent(kind, options));
}
