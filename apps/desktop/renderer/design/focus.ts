// Who has the keys: the part of the window in which the user works, a composer, or the
// dialog in front of it all. When what had the focus goes away, something else gets it.

export type FocusZone = "artifact" | "thread" | null;

/** "keep" where the place says nothing, as in menus and dialogs. */
export function focusZoneOf(element: Element | null): FocusZone | "keep" {
  if (!element) return "keep";
  if (element.closest("[data-artifact-panel]")) return "artifact";
  if (element.closest("[data-thread-panel]")) return "thread";
  const floats = element.closest('[data-base-ui-portal], [role="dialog"]') !== null;
  return floats || !element.closest("#root") ? "keep" : null;
}

/** Nobody hears of these moves of the focus: fields do something when they get or lose it. */
export function moveFocusQuietly(move: () => void): void {
  const hush = (event: Event) => event.stopImmediatePropagation();
  const events = ["blur", "focusout", "focus", "focusin"];
  for (const name of events) addEventListener(name, hush, true);
  move();
  for (const name of events) removeEventListener(name, hush, true);
}

const COMPOSER = "textarea[data-composer]";

export type ComposerSurface = "main" | "thread";

const composerIn = (surface: ComposerSurface) =>
  document.querySelector<HTMLElement>(`[data-composer-surface="${surface}"] ${COMPOSER}`);

export function focusComposer(surface: ComposerSurface): void {
  const composer = composerIn(surface);
  composer?.focus();
  if (!composer || document.activeElement !== composer)
    requestAnimationFrame(() => composerIn(surface)?.focus());
}

/**
 * Whoever comes back from a frame or a dialog has the page first, and then a field of it. A screen
 * reader that finds the focus in the message box when it hears of the page says nothing, and goes on
 * taking letters for its commands: so the box waits until the page was heard of, or the next key.
 */
const PAGE_HEARD_MS = 400;

const changesKeys = /^(?:Control|Shift|Alt|AltGraph|Meta|CapsLock)$/;

/** Gives the focus to what is around the message box, and then to that. */
export function comeBack(composer: HTMLElement): void {
  const around = composer.closest("section") ?? document.body;
  around.tabIndex = -1;
  around.focus({ preventScroll: true });
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.target !== around || changesKeys.test(event.key)) return;
    composer.focus({ preventScroll: true });
    event.stopPropagation();
    // What the key writes or deletes follows the focus. All else that it does there is the box's.
    if (!composer.dispatchEvent(new KeyboardEvent("keydown", event))) event.preventDefault();
  };
  around.addEventListener("keydown", onKeyDown);
  const leave = () => {
    around.removeAttribute("tabindex");
    around.removeEventListener("keydown", onKeyDown);
  };
  around.addEventListener("blur", leave, { once: true });
  setTimeout(() => {
    if (document.activeElement === around || isLost()) composer.focus({ preventScroll: true });
  }, PAGE_HEARD_MS);
}

/** The composer of the conversation that the element is part of; null where there is none. */
export function composerNear(element: Element | null): HTMLTextAreaElement | null {
  for (let part = element?.closest("section, aside"); part; ) {
    const composer = part.querySelector<HTMLTextAreaElement>(COMPOSER);
    if (composer) return composer;
    part = part.parentElement?.closest("section, aside");
  }
  return null;
}

/** The keys belong to this composer when nothing else wants them. */
export function composerOf(element: Element | null): HTMLTextAreaElement | null {
  return (
    composerNear(element) ??
    document.querySelector<HTMLTextAreaElement>(`[data-composer-surface="main"] ${COMPOSER}`) ??
    document.querySelector<HTMLTextAreaElement>(COMPOSER)
  );
}

const isSeen = (element: Element) => element.checkVisibility({ visibilityProperty: true });
const isLost = () => document.activeElement === document.body && document.hasFocus();

const OPEN_DIALOG = "[data-slot=dialog-content][data-open]";
const COVERS = `${OPEN_DIALOG}, [role=menu][data-open], [aria-modal=true]:not([data-closed])`;

/** What appears behind a dialog or a menu leaves the focus to it. */
export function isCovered(): boolean {
  return document.querySelector(COVERS) !== null;
}

function frontDialog(): HTMLElement | undefined {
  return [...document.querySelectorAll<HTMLElement>(OPEN_DIALOG)].at(-1);
}

/**
 * Closes the dialog in front as Escape does: one that holds something unsaved asks first.
 * The answer is false when there is none.
 */
export function dismissFrontDialog(): boolean {
  const dialog = frontDialog();
  if (dialog) dismiss(dialog);
  return dialog !== undefined;
}

function dismiss(dialog: HTMLElement): void {
  const key = { key: "Escape", bubbles: true, cancelable: true };
  dialog.dispatchEvent(new KeyboardEvent("keydown", key));
}

/** Closes one dialog after the other, up to one that asks about something unsaved. */
export async function dismissDialogs(): Promise<void> {
  for (const dialog of [...document.querySelectorAll<HTMLElement>(OPEN_DIALOG)].reverse()) {
    if (dialog.matches(OPEN_DIALOG)) dismiss(dialog);
    await new Promise(requestAnimationFrame);
    if (dialog.isConnected && dialog.matches(OPEN_DIALOG)) return;
  }
}

/** The last dialog, or the message box. */
function frontOf(): HTMLElement | null {
  return frontDialog() ?? composerOf(null);
}

/** A conversation that opens or comes back takes the focus some frames later. */
const LATEST_MS = 500;

/**
 * The focus goes to what is in front. On a page without a message box that is its first
 * control.
 */
export function focusWhatShows(since = performance.now()): void {
  frontOf()?.focus();
  if (!isLost()) return;
  if (performance.now() - since < LATEST_MS) {
    requestAnimationFrame(() => isLost() && focusWhatShows(since));
    return;
  }
  const controls = document.querySelectorAll<HTMLElement>(
    "main :is(button, input, textarea):enabled:not([tabindex='-1'])",
  );
  const seen = [...controls].filter(isSeen);
  // A list at the side led to what is shown beside it.
  (seen.find((control) => !control.closest("aside")) ?? seen[0])?.focus();
}

/**
 * So long it may take until a screen reader has heard where the focus is: no event tells. One that
 * hears first that its place is gone looks for another by itself, and takes the next letters for
 * commands. That is what a wrong guess costs.
 */
const PLACE_HEARD_MS = 150;

/** Goes to the message box, and does then what takes away the place that had the focus. */
function leaveFirst(composer: HTMLElement, leave: () => void): void {
  composer.focus({ preventScroll: true });
  const end = () => {
    clearTimeout(timer);
    for (const name of inputs) removeEventListener(name, end, true);
    leave();
  };
  // What somebody does next counts on it. A key that comes here is none of a screen reader's.
  const inputs = ["keydown", "pointerdown", "pagehide"];
  for (const name of inputs) addEventListener(name, end, true);
  const timer = setTimeout(end, PLACE_HEARD_MS);
}

/** For buttons that go away when they are pressed, or can't be pressed again. */
export const leavesWhenPressed = { "data-leaves": "" };
/** For those that answer a question, which may be another one a moment later. They wait for the core. */
export const leavesWhenAnswered = { "data-leaves": "answered" };

/** A popover stands elsewhere in the page than the message that it belongs to. */
function placeOf(button: Element): Element {
  const popup = button.closest("[data-slot=popover-content]");
  return (popup && document.querySelector(`[aria-controls="${popup.id}"]`)) ?? button;
}

function pressAndLeave(event: MouseEvent): void {
  const isByKeys = event.isTrusted && event.detail === 0;
  const button = isByKeys && (event.target as Element).closest<HTMLElement>("[data-leaves]");
  const composer = button && !isCovered() && composerOf(placeOf(button));
  if (!composer) return;
  if (button.dataset.leaves === "answered") {
    composer.focus({ preventScroll: true });
    return;
  }
  event.stopPropagation();
  leaveFirst(composer, () => button.click());
}

/** Closes what stands beside a message box, and goes to that. */
export function leaveFor(surface: ComposerSurface, close: () => void): void {
  const composer = composerIn(surface);
  // Nobody else need wait.
  const isByKeys = document.documentElement.dataset.kbdNav !== undefined;
  if (isByKeys && composer && isSeen(composer)) leaveFirst(composer, close);
  else {
    close();
    focusComposer(surface);
  }
}

/**
 * Leaves nobody without the focus. The browser drops it when what had it goes away or
 * is disabled, and tells so by a blur that leads nowhere.
 */
export function keepFocus(): () => void {
  const replace = (lost: HTMLElement, composer: HTMLElement | null) => {
    if (!isLost()) return;
    if (!lost.isConnected || !isSeen(lost)) {
      if (composer && isSeen(composer) && !isCovered()) comeBack(composer);
      else focusWhatShows();
    }
    if (!lost.isConnected || !lost.matches(":disabled")) return;
    // It comes back, or goes once its work is done.
    const whenDone = new MutationObserver(() => {
      if (lost.isConnected && lost.matches(":disabled")) return;
      whenDone.disconnect();
      if (!lost.isConnected) replace(lost, composer);
      else if (isLost()) lost.focus();
    });
    whenDone.observe(document, { subtree: true, childList: true, attributeFilter: ["disabled"] });
  };
  const onFocusOut = ({ target, relatedTarget }: FocusEvent) => {
    if (relatedTarget || !(target instanceof HTMLElement)) return;
    // Nobody can tell any more whose it was once it has gone.
    const composer = composerOf(target);
    // Whoever took it away may give it to something else in the same frame or the next.
    requestAnimationFrame(() => requestAnimationFrame(() => replace(target, composer)));
  };
  document.addEventListener("focusout", onFocusOut);
  document.addEventListener("click", pressAndLeave, true);
  return () => {
    document.removeEventListener("focusout", onFocusOut);
    document.removeEventListener("click", pressAndLeave, true);
  };
}
