// Keys meet the host before the page: first an open menu's own, then the chord that
// is held back, then the application menu's accelerators. Works in every frame, as
// the keys go to the one that has the focus. Views and pages of our own may answer the last first.

import { isBack } from "@orvane/protocol/back-key";
import { MENU_KEY, RECORDS_KEYS } from "@orvane/protocol/bridge";
import { TAKEN_BY_INPUT_METHOD } from "@orvane/protocol/input-method";
import { zoomStepOf } from "@orvane/protocol/zoom-keys";
import { isChord, type KeyChord } from "../accelerators.ts";
import { isInField } from "./layer.ts";
import type { PageMenus } from "./menus.ts";
import { modifierKeys, pressedKey } from "./pressed-key.ts";
import type { HostOrder, RelayReport } from "./relay-messages.ts";
import type { EnteredView, PageViews } from "./views.ts";

type Order<Kind extends HostOrder["kind"]> = Extract<HostOrder, { kind: Kind }>;

export class PageKeys {
  heldChord: KeyChord | undefined;
  /** This order goes to the frames of views. */
  escape: Order<"watchEscape"> | undefined;
  watched: Order<"watchKeys"> = { kind: "watchKeys", keys: [], blocked: [], find: [] };
  /** Goes back within the page of a view; false when there is nowhere to go. */
  goBack = () => false;
  /** Words are typed for a viewer that the focus has yet to reach. */
  #isLooking = false;

  readonly #report: (report: RelayReport) => void;
  readonly #menus: PageMenus | undefined;
  readonly #views: PageViews | undefined;

  constructor(report: (report: RelayReport) => void, menus?: PageMenus, views?: PageViews) {
    this.#report = report;
    this.#menus = menus;
    this.#views = views;
    if (views)
      views.press = (view, key) => report({ kind: "keyForView", view, key, isBack: false });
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
    const turnAway = ({ isTrusted }: Event) => {
      if (!isTrusted) return;
      this.#isLooking = false;
      this.#views?.forgetAhead();
    };
    addEventListener("pointerdown", turnAway, { capture: true });
  }

  #down(event: KeyboardEvent): void {
    if (this.#views && isForSearchBar(event)) {
      event.stopImmediatePropagation();
      if (!this.#views.hasSearched) return;
      // Somebody was quick to open it again, for what came next.
      event.preventDefault();
      this.#report({ kind: "search" });
      return;
    }
    const isMenus = this.#menus?.keyDown(event) === true;
    const isAhead = !isMenus && this.#isAhead(event);
    const view = isMenus || isAhead ? undefined : this.#viewFor(event);
    const isBrowsers = view?.isSearched || (!isAhead && this.#views?.searcher === "browser");
    if (isBrowsers && this.#isFind(event)) {
      event.stopImmediatePropagation();
      if (view) this.#views?.enter(view);
      this.#views?.searched();
      this.#report({ kind: "search" });
    } else if (view) {
      event.preventDefault();
      event.stopImmediatePropagation();
      this.#views?.send(view.name, pressedKey(event));
    } else if (isMenus || isAhead || this.#isTooEarly(event) || this.#isTaken(event)) {
      event.preventDefault();
      event.stopImmediatePropagation();
    } else if (this.escape?.use !== "offered") this.#keepFromBrowser(event);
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

  #viewFor(event: KeyboardEvent): EnteredView | undefined {
    const isMeant = this.#isToRead(event) || zoomStepOf(event) || this.#isNext(event);
    return isMeant ? this.#views?.around : undefined;
  }

  /** What follows a key for a view is for it, too, though the focus has yet to get there. */
  #isNext(event: KeyboardEvent): boolean {
    if (!this.#views?.isSending || event.keyCode === TAKEN_BY_INPUT_METHOD) return false;
    const isOwn = modifierKeys.has(event.key) || event.key === "Escape" || event.key === "Tab";
    return !isOwn && !this.watched.keys.some(({ chord }) => isChord(chord, event));
  }

  /** Whoever looks for words in a file that is on its way may have typed them before it is there. */
  #isAhead(event: KeyboardEvent): boolean {
    const isFirst = this.#isFind(event);
    if (!this.#isLooking && !isFirst) return false;
    const { key, keyCode } = event;
    const isMeant = keyCode !== TAKEN_BY_INPUT_METHOD && this.#views?.searcher === "viewer";
    this.#isLooking = isMeant && (isFirst || keysAhead.test(key));
    if (!this.#isLooking) return false;
    const isChord = event.ctrlKey || event.metaKey;
    if (!modifierKeys.has(key) && (isFirst || !isChord))
      this.#views?.lookAhead(pressedKey(event), isFirst);
    // The next one closes what is around the file.
    if (key === "Escape") this.#isLooking = false;
    return true;
  }

  /** To mark all of a file on its way would mark all that is around it. */
  #isTooEarly(event: KeyboardEvent): boolean {
    return selectsAll(event) && this.#views?.searcher !== undefined;
  }

  #isToRead(event: KeyboardEvent): boolean {
    if (event.altKey) return false;
    return selectsAll(event) || readingKeys.has(event.key) || this.#isFind(event);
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

/** Letters, what changes them, and what looks for them. */
const keysAhead = /^(?:.|Backspace|Enter|Escape|Alt|AltGraph|CapsLock|Control|Meta|Shift)$/u;
const readingKeys = new Set([
  ...["ArrowUp", "ArrowDown", "ArrowLeft", "ArrowRight"],
  ...["PageUp", "PageDown", "Home", "End", " "],
]);

/** The host closes the browser's search bar by this, which no keyboard sends. */
function isForSearchBar({ key, keyCode }: KeyboardEvent): boolean {
  return key === "Unidentified" && keyCode === 27;
}

function selectsAll({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
  return key.toLowerCase() === "a" && (ctrlKey || metaKey) && !altKey;
}

function isBare({ ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): boolean {
  return !ctrlKey && !metaKey && !altKey && !shiftKey;
}
