// Who has the keys: the part of the window in which the user works, a composer, or the
// dialog in front of it all. When what had the focus goes away, something else gets it.

import { LISTENED_TO } from "@orvane/protocol/bridge";
import { flushSync } from "react-dom";
import { forgetPressed } from "./held-keys.ts";

/** "keep" where the place says nothing, as in menus and dialogs. */
export function focusZoneOf(element: Element | null): "artifact" | "keep" | null {
  if (!element) return "keep";
  if (element.closest("[data-artifact-panel]")) return "artifact";
  const floats = element.closest('[data-base-ui-portal], [role="dialog"]') !== null;
  return floats || !element.closest("#root") ? "keep" : null;
}

/** The conversation beside which somebody works, in a thread or a file. */
let besideConversation: Element | null | undefined;

export const worksBeside = (): boolean => besideConversation?.isConnected === true;

function follow(element: Element | null): void {
  if (focusZoneOf(element) === "keep") return;
  besideConversation = element?.closest(
    "[data-artifact-panel], [data-thread-panel]",
  )?.parentElement;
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

const composerIn = (surface: ComposerSurface, place: ParentNode = document) =>
  place.querySelector<HTMLTextAreaElement>(`[data-composer-surface="${surface}"] ${COMPOSER}`);

export function focusComposer(surface: ComposerSurface): void {
  const composer = composerIn(surface);
  composer?.focus();
  if (!composer || document.activeElement !== composer)
    requestAnimationFrame(() => composerIn(surface)?.focus());
}

/** So long a screen reader may take to hear of the focus: no event tells. */
const HEARD_MS = 400;

const changesKeys = /^(?:Control|Shift|Alt|AltGraph|Meta|CapsLock)$/;

/**
 * A place for the focus on its way to the message box. When its place goes away, or it comes back
 * from a frame, a screen reader looks for the next one by itself, and finds the box: news that this
 * has the focus tell it nothing then, and it goes on taking letters for its commands. This place it
 * can't have found. All keys are the page's in an application, and an item without a name is silent.
 */
function placeBefore(composer: HTMLElement): HTMLElement {
  const application = document.createElement("div");
  application.role = "application";
  application.className = "absolute";
  const place = document.createElement("div");
  place.role = "menuitem";
  place.className = "outline-none";
  place.tabIndex = -1;
  application.append(place);
  composer.before(application);
  // The box is heard of before this is gone.
  const leave = () => setTimeout(() => application.remove(), HEARD_MS);
  place.addEventListener("blur", leave, { once: true });
  return place;
}

/** Gives the focus to the message box: to whoever listens, by way of a place before it. */
function comeBack(composer: HTMLElement): void {
  if (!document.documentElement.hasAttribute(LISTENED_TO)) {
    composer.focus({ preventScroll: true });
    return;
  }
  const place = placeBefore(composer);
  place.focus({ preventScroll: true });
  place.addEventListener("keydown", (event) => {
    if (changesKeys.test(event.key)) return;
    composer.focus({ preventScroll: true });
    event.stopPropagation();
    // What the key writes or deletes follows the focus. All else that it does there is the box's.
    if (!composer.dispatchEvent(new KeyboardEvent("keydown", event))) event.preventDefault();
  });
  setTimeout(() => {
    if (document.activeElement === place || isLost()) composer.focus({ preventScroll: true });
  }, HEARD_MS);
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
export function currentComposer(): HTMLTextAreaElement | null {
  const thread = besideConversation && composerIn("thread", besideConversation);
  if (thread && isSeen(thread)) return thread;
  return composerIn("main") ?? document.querySelector<HTMLTextAreaElement>(COMPOSER);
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
  return frontDialog() ?? currentComposer();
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

/** For buttons that go away when they are pressed, or can't be pressed again. */
export const leavesWhenPressed = { "data-leaves": "" };

function pressAndLeave(event: MouseEvent): void {
  const isByKeys = event.isTrusted && event.detail === 0;
  const button = isByKeys && (event.target as Element).closest("[data-leaves]");
  const composer = button && !isCovered() && currentComposer();
  if (composer) comeBack(composer);
}

/** Closes what stands beside a conversation, and goes to the message box that is in sight then. */
export function leaveBy(close: () => void, click?: Pick<UIEvent, "detail">): void {
  // What is typed meanwhile would go with the frame that closes.
  window.focus();
  flushSync(close);
  const composer = currentComposer();
  // Only a mouse counts its clicks. Whoever has it in hand need not wait.
  if (click?.detail) composer?.focus({ preventScroll: true });
  else if (composer) comeBack(composer);
}

/**
 * Leaves nobody without the focus. The browser drops it when what had it goes away or
 * is disabled, and tells so by a blur that leads nowhere.
 */
export function keepFocus(): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  const replace = (lost: HTMLElement) => {
    if (signal.aborted || !isLost()) return;
    if (!lost.isConnected || !isSeen(lost)) {
      forgetPressed();
      const composer = currentComposer();
      if (composer && isSeen(composer) && !isCovered()) comeBack(composer);
      else focusWhatShows();
    }
    if (!lost.isConnected || !lost.matches(":disabled")) return;
    // It comes back, or goes once its work is done.
    const whenDone = new MutationObserver(() => {
      if (lost.isConnected && lost.matches(":disabled")) return;
      whenDone.disconnect();
      if (!lost.isConnected) replace(lost);
      else if (isLost()) lost.focus();
    });
    whenDone.observe(document, { subtree: true, childList: true, attributeFilter: ["disabled"] });
  };
  const onFocusOut = ({ target, relatedTarget }: FocusEvent) => {
    if (relatedTarget || !(target instanceof HTMLElement)) return;
    // Whoever took it away may give it to something else in the same frame or the next.
    requestAnimationFrame(() => requestAnimationFrame(() => replace(target)));
  };
  const onTurn = ({ target }: Event) => follow(target instanceof Element ? target : null);
  follow(document.activeElement);
  // A screen reader presses what has no focus.
  for (const turn of ["focusin", "pointerdown", "click"])
    document.addEventListener(turn, onTurn, { signal, capture: true });
  document.addEventListener("focusout", onFocusOut, { signal });
  document.addEventListener("click", pressAndLeave, { signal, capture: true });
  // Presses in the view of a file never reach the page.
  const off = window.orvane?.artifactView.onPointerDown(() =>
    follow(document.querySelector("[data-artifact-panel]")),
  );
  return () => {
    listening.abort();
    off?.();
  };
}
