// A window shows its first frame, and has the keys, before its page can take them. What is typed
// until then waits here. It is for what the window opens with, and for nothing that is chosen later.

/** What is called for the text ends the wait. */
export function keepTypedEarly(): () => string {
  const typed: string[] = [];
  const listeners = new AbortController();
  const { signal } = listeners;
  const onKey = (event: KeyboardEvent) => {
    const { key, isTrusted, isComposing } = event;
    const isHeld = event.ctrlKey || event.metaKey || event.altKey;
    const isChord = isHeld && !event.getModifierState("AltGraph");
    const isSign = [...key].length === 1;
    if (!isTrusted || isComposing) return;
    // What follows is for the search or whatever else it opens.
    if (isChord && isSign) listeners.abort();
    if (isChord) return;
    if (key === "Backspace") typed.pop();
    else if (key === "Enter") typed.push("\n");
    else if (isSign) typed.push(key);
  };
  const forget = () => {
    typed.length = 0;
    listeners.abort();
  };
  addEventListener("keydown", onKey, { capture: true, signal });
  // Somebody has turned to something that the page shows, such as the way to sign in.
  for (const type of ["pointerdown", "focusin"])
    addEventListener(type, forget, { capture: true, signal });
  return () => {
    const text = typed.join("");
    forget();
    return text.trim() && text;
  };
}
