// Turns typing into searches: a moment after the last key, at once for Enter or an
// emptied field, and never amid a composition.

export interface SearchInputDebouncer {
  readonly change: (text: string) => void;
  readonly compositionStart: () => void;
  readonly compositionEnd: (text: string) => void;
  readonly enter: () => void;
  readonly cancel: () => void;
}

export function createSearchInputDebouncer(
  emit: (text: string) => void,
  delayMs = 300,
): SearchInputDebouncer {
  let text = "";
  let composing = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const cancel = () => clearTimeout(timer);
  const schedule = () => {
    cancel();
    if (composing) return;
    if (text.trim()) timer = setTimeout(() => emit(text), delayMs);
    else emit(text);
  };
  return {
    change(next) {
      text = next;
      schedule();
    },
    compositionStart() {
      composing = true;
      cancel();
    },
    compositionEnd(next) {
      composing = false;
      text = next;
      schedule();
    },
    enter() {
      if (composing) return;
      cancel();
      emit(text);
    },
    cancel,
  };
}
