/**
 * A press inside a view that lies above the page never reaches it. An open popup is
 * told by a press on its own backdrop, and closes.
 */
export function dispatchInertBackdropClick(): void {
  const backdrop = document.querySelector("[data-base-ui-inert]");
  if (!backdrop) return;
  const options = { bubbles: true, cancelable: true };
  backdrop.dispatchEvent(new PointerEvent("pointerdown", options));
  backdrop.dispatchEvent(new MouseEvent("mousedown", options));
  backdrop.dispatchEvent(new PointerEvent("pointerup", options));
  backdrop.dispatchEvent(new MouseEvent("mouseup", options));
  backdrop.dispatchEvent(new MouseEvent("click", options));
}
