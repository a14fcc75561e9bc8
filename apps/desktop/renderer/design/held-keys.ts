// A key that is held down goes on wherever the focus goes meanwhile. The Enter that opens a
// conversation would send the draft that waits there, and what deletes one text would begin with the
// next. Keys that do such things count only where they were pressed.

const doesSomething = /^(?: |Enter|Escape|Backspace|Delete)$/;

/** An Enter that follows so soon was meant for the same button: nobody reads a draft in that time. */
const TWICE_MS = 300;

let pressed:
  | { readonly code: string; readonly focused: Element | null; readonly at: number }
  | undefined;

function onKeyDown(event: KeyboardEvent): void {
  const { key, code, repeat, timeStamp: at } = event;
  const focused = document.activeElement;
  // It comes once more, to the message box.
  if (focused?.matches("[data-leads-to-composer]")) return;
  const isTwice = key === "Enter" && pressed?.code === code && at - pressed.at < TWICE_MS;
  if (!repeat && !(isTwice && focused?.matches("[data-composer]"))) pressed = { code, focused, at };
  else if (doesSomething.test(key) && (pressed?.code !== code || pressed.focused !== focused)) {
    event.preventDefault();
    event.stopImmediatePropagation();
  }
}

/** To be called before anything else listens. */
export function keepHeldKeys(): void {
  addEventListener("keydown", onKeyDown, true);
  // Whoever has written since then means what stands there.
  addEventListener("input", () => {
    if (pressed) pressed = { ...pressed, at: Number.NEGATIVE_INFINITY };
  });
  // The Enter that closes another window may go on here.
  addEventListener("blur", () => {
    pressed = undefined;
  });
}
