// A key that is held down goes on wherever the focus goes meanwhile. The Enter that opens a
// conversation would send the draft that waits there, and what deletes one text would begin with the
// next. Keys that do such things count only where they were pressed.

const doesSomething = /^(?: |Enter|Escape|Backspace|Delete)$/;

let pressed: { readonly code: string; readonly focused: Element | null } | undefined;

function onKeyDown(event: KeyboardEvent): void {
  const { key, code, repeat } = event;
  const focused = document.activeElement;
  if (!repeat) pressed = { code, focused };
  else if (doesSomething.test(key) && (pressed?.code !== code || pressed.focused !== focused)) {
    event.preventDefault();
    event.stopImmediatePropagation();
  }
}

/** To be called before anything else listens. */
export function keepHeldKeys(): void {
  addEventListener("keydown", onKeyDown, true);
  // The Enter that closes another window may go on here.
  addEventListener("blur", () => {
    pressed = undefined;
  });
}
