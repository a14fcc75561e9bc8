// What finds the elements under the pointer is fetched once there is one: many only look at a
// document, or go through it by keys. The first move and the first click are answered all the same.

export interface PointerCode {
  load(): Promise<unknown>;
  onFailure(error: unknown): void;
}

/** Waits for the pointer until the function that it gives back is called. */
export function loadForPointer(wrapper: HTMLElement, code: PointerCode): () => void {
  const listeners = new AbortController();
  const { signal } = listeners;
  let loading: Promise<void> | undefined;
  let latest: PointerEvent | undefined;
  let hasFailed = false;
  let isRepeating = false;
  const repeat = (event: MouseEvent, type: string) => {
    isRepeating = true;
    event.target?.dispatchEvent(new PointerEvent(type, event));
    isRepeating = false;
  };
  const begin = () => {
    loading ??= code.load().then(
      () => {
        listeners.abort();
        if (latest) repeat(latest, "pointermove");
      },
      (error) => {
        loading = undefined;
        hasFailed = true;
        code.onFailure(error);
      },
    );
    return loading;
  };
  const onMove = (event: PointerEvent) => {
    latest = event;
    // Each further move would fail, and tell of it. A click tries again.
    if (!hasFailed) void begin();
  };
  const onClick = async (event: MouseEvent) => {
    // The controls of a player answer only the person's own click.
    if ((event.target as Element).closest("video, audio")) return;
    // Whoever has marked text wants to copy it.
    if (isRepeating || wrapper.ownerDocument.getSelection()?.isCollapsed === false) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    await begin();
    repeat(event, "click");
  };
  wrapper.addEventListener("pointerover", onMove, { signal });
  wrapper.addEventListener("pointermove", onMove, { signal });
  wrapper.addEventListener("click", onClick, { capture: true, signal });
  return () => listeners.abort();
}
