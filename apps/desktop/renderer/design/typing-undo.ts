// The browser takes back a whole run of typing at once, unless something else writes to the field
// meanwhile. React does: with each letter it notes the text as the field's default, too.

/** While it has the focus, a field hears nothing of its default value. No form here is reset to it. */
export function keepTypingTogether(): void {
  const isField = (target: EventTarget | null) =>
    target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
  document.addEventListener("focusin", ({ target }) => {
    if (!isField(target)) return;
    const defaultValue = { configurable: true, get: () => target.value, set: () => undefined };
    Object.defineProperty(target, "defaultValue", defaultValue);
  });
  document.addEventListener("focusout", ({ target }) => {
    if (isField(target)) Reflect.deleteProperty(target, "defaultValue");
  });
}
