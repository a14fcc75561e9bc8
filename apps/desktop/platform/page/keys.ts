// Keys meet the host before the page: first an open menu's own, then the chord that
// is held back, then the application menu's accelerators. Works in every frame, as
// the keys go to the one that has the focus. Views and pages of our own may answer the last first.

import { isBack } from "@orvane/protocol/back-key";
import { MENU_KEY, RECORDS_KEYS } from "@orvane/protocol/bridge";
import { TAKEN_BY_INPUT_METHOD } from "@orvane/protocol/input-method";
import { zoomStepOf } from "@orvane/protocol/zoom-keys";
import { isChord, type KeyChord } from "../accelerators.ts";
import { isInField } from "./layer.ts";
import { endsMenu, type PageMenus } from "./menus.ts";
import {
  type HostOrder,
  type OfKind,
  PRESSED_BY_HOST,
  type PressedKey,
  type RelayReport,
} from "./relay-messages.ts";
import type { PageViews } from "./views.ts";

export class PageKeys {
  heldChord: KeyChord | undefined;
  /** This order goes to the frames of views. */
  escape: OfKind<HostOrder, "watchEscape"> | undefined;
  watched: OfKind<HostOrder, "watchKeys"> = { kind: "watchKeys", keys: [], blocked: [], find: [] };
  /** The window's, around this frame. */
  isMenuOpen = false;
  /** Goes back within the page of a view; false when there is nowhere to go. */
  goBack = () => false;
  /** Pressed in this frame while others, from before it had the focus, are still on their way. */
  #late: PressedKey[] | undefined;

  readonly #report: (report: RelayReport) => void;
  readonly #menus: PageMenus | undefined;
  readonly #views: PageViews | undefined;

  constructor(report: (report: RelayReport) => void, menus?: PageMenus, views?: PageViews) {
    this.#report = report;
    this.#menus = menus;
    this.#views = views;
    // Only the person's own: a script in a frame could act any other.
    const left = (event: KeyboardEvent) => event.isTrusted && this.#left(event);
    const down = (event: KeyboardEvent) => {
      // Comes behind what the content has at the window, too.
      removeEventListener("keydown", left);
      addEventListener("keydown", left);
      if (event.isTrusted) this.#down(event);
    };
    addEventListener("keydown", down, { capture: true });
    const up = (event: KeyboardEvent) => {
      if (!event.isTrusted) return;
      menus?.keyUp(event);
      report({ kind: "keyUp" });
    };
    if (menus) addEventListener("keyup", up, { capture: true });
  }

  /** From here on, only what the host presses is heard in this frame, until none is late. */
  holdKeys(): void {
    this.#late = [];
  }

  takeLateKeys(): readonly PressedKey[] {
    const keys = this.#late ?? [];
    this.#late = keys.length > 0 ? [] : undefined;
    return keys;
  }

  #down(event: KeyboardEvent): void {
    if (event.key === FOR_BROWSER) {
      event.stopImmediatePropagation();
      if (event.keyCode !== ESCAPE || !this.#views?.hasSearched) return;
      // Somebody was quick to open the search bar again, for what came next.
      event.preventDefault();
      this.#report({ kind: "search" });
      return;
    }
    const isMenus = this.#menus ? this.#menus.keyDown(event) : this.#isForMenu(event);
    const searcher = isMenus ? undefined : this.#views?.searcher;
    if (searcher === "browser" && this.#views?.isReady && this.#isFind(event)) {
      event.stopImmediatePropagation();
      this.#views.searched();
      this.#report({ kind: "search" });
    } else if (
      isMenus ||
      this.#isLate(event) ||
      this.#isSent(event, searcher) ||
      this.#isTaken(event)
    ) {
      event.preventDefault();
      event.stopImmediatePropagation();
    } else if (this.escape?.use !== "offered") this.#keepFromBrowser(event);
  }

  /** What a menu does may be done by a key, which overtakes the news that the menu is closed. */
  #isForMenu(event: KeyboardEvent): boolean {
    if (!this.isMenuOpen || event.location === PRESSED_BY_HOST) return false;
    const isMenus = !endsMenu(event);
    this.#report({ kind: "menuKey", key: isMenus ? event.key : "Escape" });
    return isMenus;
  }

  #isLate(event: KeyboardEvent): boolean {
    if (!this.#late || event.location === PRESSED_BY_HOST) return false;
    if (!modifierKeys.has(event.key)) this.#late.push(pressedKey(event));
    return true;
  }

  /** Whoever has just opened a file reads it by keyboard, though the focus is around it. */
  #isSent(event: KeyboardEvent, searcher: PageViews["searcher"]): boolean {
    const views = this.#views;
    if (!views || !searcher || event.keyCode === TAKEN_BY_INPUT_METHOD) return false;
    if (event.key === "Escape") return views.forgetKeys();
    const isMeant =
      this.#isToRead(event) || zoomStepOf(event) || (views.isSending && this.#isNext(event));
    if (isMeant) views.send(pressedKey(event), this.#isFind(event));
    return Boolean(isMeant);
  }

  /** The content has seen the key. */
  #left(event: KeyboardEvent): void {
    if (event.defaultPrevented) return;
    // Viewers of ours have answered it. What the browser shows would grow with the whole window.
    const step = this.escape?.isSearched ? zoomStepOf(event) : undefined;
    if (step) {
      event.preventDefault();
      this.#report({ kind: "zoom", step });
    }
    if (this.escape?.use !== "offered") return;
    if (!event.isComposing && this.#isForOwner(event, "taken")) event.preventDefault();
    else this.#keepFromBrowser(event);
  }

  #keepFromBrowser(event: KeyboardEvent): void {
    if (this.watched.blocked.some((chord) => isChord(chord, event))) event.preventDefault();
  }

  #isTaken(event: KeyboardEvent): boolean {
    if (event.keyCode === TAKEN_BY_INPUT_METHOD) return false;
    if (event.repeat && this.heldChord && isChord(this.heldChord, event)) {
      this.#report({ kind: "chordRepeated" });
      return true;
    }
    if (this.#isRecorded(event)) return false;
    const use = this.escape?.use;
    return use !== "offered" && this.#isForOwner(event, use);
  }

  /** Only pages of ours may keep keys for themselves. They hear of the close key in their own way. */
  #isRecorded(event: KeyboardEvent): boolean {
    const isCloseKey = this.heldChord !== undefined && isChord(this.heldChord, event);
    const isOurs = this.#menus !== undefined;
    return isOurs && !isCloseKey && document.activeElement?.hasAttribute(RECORDS_KEYS) === true;
  }

  #isFind(event: KeyboardEvent): boolean {
    return this.watched.find.some((chord) => isChord(chord, event));
  }

  /** What follows a key for a view is for it, too, though the focus has yet to get there. */
  #isNext(event: KeyboardEvent): boolean {
    const isOwn = modifierKeys.has(event.key) || event.key === "Tab";
    return !isOwn && !this.watched.keys.some(({ chord }) => isChord(chord, event));
  }

  #isToRead(event: KeyboardEvent): boolean {
    if (event.altKey) return false;
    return (
      readingKeys.has(event.key) ||
      isOfText("a", event) ||
      copiesNothing(event) ||
      this.#isFind(event)
    );
  }

  #isForOwner(event: KeyboardEvent, use: "taken" | "shared" | undefined): boolean {
    if (isBack(event) && this.goBack()) return true;
    if (this.escape?.isSearched && this.#isFind(event)) {
      this.#report({ kind: "search" });
      return false;
    }
    // What can't be searched has no search. The one of the conversation beside it would find nothing.
    if (this.escape && this.#isFind(event)) return true;
    if (use && event.key === "Escape" && isBare(event)) {
      if (use === "taken" || !isInField()) this.#report({ kind: "escape" });
      return use === "taken";
    }
    const key = this.watched.keys.find(({ chord }) => isChord(chord, event));
    if (key && !this.#isAnswered(event))
      this.#report({ kind: "menuChosen", item: key.item, byAccelerator: true });
    return key !== undefined;
  }

  /** The way to the shell and back takes a while, in which people type on. */
  #isAnswered(event: KeyboardEvent): boolean {
    // On its way up from the document, whoever captures it comes first. At the window itself, all
    // listeners have their turn in the order in which they came.
    return this.#menus !== undefined && !document.dispatchEvent(new KeyboardEvent(MENU_KEY, event));
  }
}

/** The host zooms by such keys, and closes the browser's search bar. */
const FOR_BROWSER = "Unidentified";
const ESCAPE = 27;
const modifierKeys = new Set(["Alt", "AltGraph", "CapsLock", "Control", "Meta", "Shift"]);
const readingKeys = new Set([
  ...["ArrowUp", "ArrowDown", "ArrowLeft", "ArrowRight"],
  ...["PageUp", "PageDown", "Home", "End", " "],
]);

function isOfText(letter: string, { key, ctrlKey, metaKey }: KeyboardEvent): boolean {
  return key.toLowerCase() === letter && (ctrlKey || metaKey);
}

/** The view was just pressed, and has yet to get the focus. */
function copiesNothing(event: KeyboardEvent): boolean {
  return isOfText("c", event) && getSelection()?.isCollapsed !== false;
}

function isBare({ ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): boolean {
  return !ctrlKey && !metaKey && !altKey && !shiftKey;
}

function pressedKey(event: KeyboardEvent): PressedKey {
  const { key, code, keyCode, repeat, altKey, ctrlKey, metaKey, shiftKey } = event;
  const held = [altKey, ctrlKey, metaKey, shiftKey];
  const modifiers = held.reduce((sum, isHeld, bit) => sum + (isHeld ? 2 ** bit : 0), 0);
  return { key, code, windowsVirtualKeyCode: keyCode, autoRepeat: repeat, modifiers };
}
