// Keys go where the person has clicked, or has gone by Tab. The browser lets a page in a
// frame take the focus whenever its script likes, and with it what somebody is typing
// elsewhere. So whoever had the focus gets it back, and a page that goes on is stopped.

import { TAKEN_BY_INPUT_METHOD } from "@orvane/protocol/input-method";
import { focusedElement } from "./layer.ts";
import { isSameKey, letterOf, modifierKeys, pressedKey } from "./pressed-key.ts";
import type { HostOrder, PressedViewKey } from "./relay-messages.ts";

/** What a frame tells the window around it. No page knows these texts. */
const news = {
  /** Its document has come, and hears keys. */
  came: "ORVANE_BRIDGE_KEY came",
  pressed: "ORVANE_BRIDGE_KEY pressed",
  /** Tab leads on from it, perhaps into another frame. */
  leaving: "ORVANE_BRIDGE_KEY leaving",
  left: "ORVANE_BRIDGE_KEY left",
  /** The focus has come there by a press. */
  entered: "ORVANE_BRIDGE_KEY entered",
  /** It came in another way, and the frame waits for a word before its page hears a key. */
  asking: "ORVANE_BRIDGE_KEY asking",
};
/**
 * The name of frames that the browser's own viewer fills, which can't bear messages. It holds only
 * in the window that made them: any page can name itself so.
 */
export const PDF_FRAME = "pdf";
/** Before a key that was pressed while the frame didn't know the focus to be there by right. */
const TYPED = "ORVANE_BRIDGE_KEY typed ";
/** What the window tells a frame: the focus is there by right. Nobody else can speak for it. */
const YOURS = "orvane: yours";
/** The same, of a key that the window has heard for the frame, and that comes by way of the host. */
const COMING = "orvane: a key is coming";

interface TypedKey {
  readonly key: PressedViewKey;
  /** What another place's key was about to type when the focus went to the frame. */
  readonly isLetterOnly: boolean;
}

/** A page may reach for the focus this often, as many do when they open, and never gets it. */
const MOST_TRIES = 2;
/** A frame that hasn't said in this time how it came by the focus hangs. */
const HUNG_MS = 1000;

/** What a frame says once it has the focus. It said before that if somebody pressed there. */
interface FocusWord {
  readonly source: Window;
  readonly frame: Window;
  readonly isByPress: boolean;
}

export class FocusKeeper {
  /** Who has the focus by right: an element of the page, or a frame. */
  #holder: Element | null = null;
  /** The frame that was pressed since, or any if the person goes by Tab. */
  #next: Window | "any" | "searched" | undefined;
  /** Of the frame that has the focus, or is about to. The browser may tell us later than the frame. */
  #word: FocusWord | undefined;
  #patience: ReturnType<typeof setTimeout> | undefined;
  /** Whoever had the focus in a frame means the page by now. */
  #isBack = false;
  /** It had to give the focus back, and may yet tell of a press. */
  #refused: HTMLIFrameElement | undefined;
  /** The host is about to bring the focus to this one. */
  #awaited: HTMLIFrameElement | undefined;
  /** Keys of frames that had yet to know whose they are. */
  #typed: (TypedKey & { readonly source: MessageEventSource | null })[] = [];
  /** Where they belong: others may have come after them by then. */
  #caret = 0;
  /** What had the focus before a frame that was refused it, until the frame has heard so. */
  readonly #robbed = new WeakMap<Window, Element | null>();
  readonly #tries = new WeakMap<HTMLIFrameElement, number>();
  readonly #viewers = new WeakSet<HTMLIFrameElement>();
  /** Whose document has come. */
  readonly #hearing = new WeakSet<MessageEventSource>();

  /** A frame has the focus by right, but was yet to hear so when this was pressed there. */
  onKey = (_frame: HTMLIFrameElement, _key: PressedViewKey) => {};

  /** Keys were on their way to this frame, and the person has turned to something else. */
  onTurn = (_frame: HTMLIFrameElement) => {};

  /** Whether the browser searches this one. */
  isSearched = (_frame: HTMLIFrameElement) => false;

  readonly #stop: (frame: HTMLIFrameElement) => void;

  constructor(stop: (frame: HTMLIFrameElement) => void) {
    this.#stop = stop;
    addEventListener("focusin", () => this.#ownFocus(), { capture: true });
    addEventListener("blur", () => {
      this.#caret = isTextField(this.#holder) ? (this.#holder.selectionStart ?? 0) : 0;
      // The focus is still on its way, and would go on if it was taken back in this moment.
      setTimeout(() => this.#look());
    });
    // A press in the frame that was refused may yet be told: this key was meant for it, too.
    const keyDown = (event: KeyboardEvent) => {
      // After a Tab nobody may have the focus, which is on its way to a frame.
      const isOnItsWay = this.#next === "any" && document.activeElement === document.body;
      this.#next = isTab(event) || isOnItsWay ? "any" : undefined;
      // A Tab that the page uses itself, say to complete a name, leads nowhere.
      setTimeout(() => {
        if (event.defaultPrevented && this.#next === "any") this.#next = undefined;
      });
    };
    addEventListener("keydown", keyDown, { capture: true });
    const pointerDown = ({ isTrusted }: Event) => {
      // The page acts one of its own to close its menus.
      if (!isTrusted) return;
      this.#isBack = true;
      this.#next = undefined;
      this.#word = undefined;
      this.#refused = undefined;
      this.#turnAway();
    };
    addEventListener("pointerdown", pointerDown, { capture: true });
    addEventListener("message", (event) => this.#hear(event), { capture: true });
  }

  /** The browser's search bar has the keys, and hands them to where it has found something. */
  searching(): void {
    this.#next = "searched";
  }

  /** The frame that has the focus is about to lose it, as it should. */
  letGo(): void {
    this.#isBack = true;
  }

  /**
   * A viewer of ours takes the focus only when somebody reads on in it, as screen readers do without
   * a key or a press. Whoever is typing elsewhere keeps it all the same.
   */
  trust(viewer: HTMLIFrameElement): void {
    this.#viewers.add(viewer);
  }

  /** The host takes a key there, and the focus, unless the person turns elsewhere before. */
  expectKey(frame: HTMLIFrameElement): void {
    this.#awaited = frame;
    if (frame.name !== PDF_FRAME) frame.contentWindow?.postMessage(COMING, "*");
    // Whoever did turn elsewhere gets the focus back, and the frame isn't to blame.
    this.#tries.delete(frame);
  }

  /** A page that never comes would never take the focus, either. */
  hearsKeys({ contentWindow }: HTMLIFrameElement): boolean {
    return contentWindow !== null && this.#hearing.has(contentWindow);
  }

  get isAwaited(): boolean {
    return this.#awaited?.isConnected === true;
  }

  give(frame: HTMLIFrameElement): void {
    this.#awaited = undefined;
    this.#holder = frame;
    if (frame.name !== PDF_FRAME) frame.contentWindow?.postMessage(YOURS, "*");
    frame.focus();
  }

  #ownFocus(): void {
    const focused = focusedElement();
    if (isFrame(focused)) return;
    this.#holder = focused;
    this.#next = undefined;
    this.#turnAway();
  }

  #turnAway(): void {
    const awaited = this.#awaited;
    this.#awaited = undefined;
    if (awaited) this.onTurn(awaited);
  }

  #hear(event: MessageEvent): void {
    const { data, source } = event;
    // The key is put in later, and has another length.
    const [, key] = typeof data === "string" ? data.split(TYPED) : [];
    if (key === undefined && !Object.values(news).includes(data)) return;
    event.stopImmediatePropagation();
    if (data === news.came) {
      if (source) this.#hearing.add(source);
      return;
    }
    const sender = source && outermostFrame(source as Window);
    // A frame that hung tells of keys late. They were for no field that the person is in by now.
    const robbed = sender && this.#robbed.get(sender);
    if (key !== undefined && (!robbed || robbed === this.#holder))
      this.#typed.push({ ...JSON.parse(key), source });
    if (sender && data === news.left) this.#robbed.delete(sender);
    if (data === news.leaving) this.#next = "any";
    if (data === news.left && source === this.#word?.source) this.#word = undefined;
    // A frame may be gone by the time that its word arrives.
    if (sender && (data === news.entered || data === news.asking)) {
      const isByPress = data === news.entered;
      this.#word = { source: source as Window, frame: sender, isByPress };
    }
    if (sender && data === news.pressed) {
      this.#next = sender;
      const refused = this.#refused;
      if (refused?.contentWindow === this.#next) {
        this.#refused = undefined;
        this.#tries.delete(refused);
        this.give(refused);
      }
    }
    this.#look();
    const frame = focusedElement();
    if (!isFrame(frame)) this.#giveLetters();
    if (!isFrame(frame) || frame !== this.#holder) return;
    // They were for this frame, and for no field that has the focus later.
    for (const typed of this.#typed.splice(0))
      if (typed.source === frame.contentWindow && !typed.isLetterOnly) this.onKey(frame, typed.key);
  }

  #giveLetters(): void {
    const letters = this.#typed
      .splice(0)
      .map(({ key }) => letterOf(key))
      .join("");
    const field = this.#holder;
    if (!letters || !isTextField(field)) return;
    const end = field.selectionEnd ?? 0;
    field.setSelectionRange(this.#caret, this.#caret);
    document.execCommand("insertText", false, letters);
    this.#caret += letters.length;
    field.setSelectionRange(end + letters.length, end + letters.length);
  }

  /**
   * The browser says where the focus is, but not why. The frame does, in the order in which things
   * happened there, so that nothing is decided before its word.
   */
  #look(isHung = false): void {
    clearTimeout(this.#patience);
    const frame = focusedElement();
    if (!isFrame(frame)) {
      if (this.#hasDropped(frame)) (this.#holder as HTMLElement).focus({ preventScroll: true });
      else this.#holder = frame;
      return;
    }
    this.#isBack = false;
    const word = this.#word?.frame === frame.contentWindow ? this.#word : undefined;
    if (word) this.#word = undefined;
    if (frame !== this.#holder) {
      const isFound = this.#next === "searched" && this.isSearched(frame);
      const isReadOn = this.#viewers.has(frame) && !isTextField(this.#holder);
      const isPressed = this.#next === frame.contentWindow || word?.isByPress === true;
      const isSent = this.#awaited === frame;
      if (!(isFound || isReadOn || isPressed || isSent || this.#next === "any")) {
        if (word || isHung) this.#refuse(frame);
        else this.#patience = setTimeout(() => this.#look(true), HUNG_MS);
        return;
      }
      this.#holder = frame;
      this.#next = undefined;
      this.#awaited = undefined;
      if (isPressed) this.#typed = [];
    }
    if (word && !word.isByPress && frame.name !== PDF_FRAME) word.source.postMessage(YOURS, "*");
  }

  /**
   * While another frame gets its document, the browser may take the focus from the one that was just
   * pressed, and give it to nobody.
   */
  #hasDropped(focused: Element | null): boolean {
    const isNobodys = focused === document.body && document.hasFocus();
    const isLed = this.#isBack || this.#next === "searched" || this.#next === "any";
    const holder = isNobodys && !isLed && isFrame(this.#holder) ? this.#holder : undefined;
    return holder?.checkVisibility({ visibilityProperty: true }) === true;
  }

  #refuse(frame: HTMLIFrameElement): void {
    const tries = (this.#tries.get(frame) ?? 0) + 1;
    this.#tries.set(frame, tries);
    if (frame.contentWindow) this.#robbed.set(frame.contentWindow, this.#holder);
    frame.blur();
    if (this.#holder instanceof HTMLElement) this.#holder.focus({ preventScroll: true });
    this.#giveLetters();
    this.#refused = frame;
    if (tries > MOST_TRIES) this.#stop(frame);
  }
}

/**
 * Called in every frame of a window, before its page's scripts. They hear no key until the person
 * has pressed there, or the window says that the focus is theirs. Keys that come before go to the
 * window, and back by way of the host if they were for this frame; those behind them do the same,
 * to keep their order. What this returns tells of each that the host is about to send.
 */
export function tellFocusKeeper(
  isOfView: () => boolean,
): (coming: Extract<HostOrder, { kind: "hearKey" }>) => void {
  const tell = (text: string) => window.top?.postMessage(text, "*", [new MessageChannel().port1]);
  const typed = (key: TypedKey) => tell(TYPED + JSON.stringify(key));
  // Scripts of PDFs rest, and nobody else hears the keys.
  const isPdf =
    isPdfFrame() ||
    [location.origin, ...location.ancestorOrigins].some((origin) =>
      origin.startsWith("chrome-extension:"),
    );
  let isOurs = false;
  /** Whether the last key was let through, and so what it types. */
  let isHeard = false;
  let coming: PressedViewKey | undefined;
  /** How many keys have yet to come by way of the host. */
  let away = 0;
  const startAnew = (isByRight: boolean) => {
    isOurs = isByRight;
    isHeard = false;
    coming = undefined;
    away = 0;
  };
  /** The focus comes while the press is still being worked off, unless the page wants none. */
  let isPressed = false;
  const pressed = ({ isTrusted, type }: Event) => {
    if (!isTrusted) return;
    isPressed = true;
    setTimeout(() => {
      isPressed = false;
    });
    if (type === "mousedown") return;
    startAnew(document.hasFocus());
    tell(news.pressed);
  };
  // Whoever lets something go there means that place, too. A finger brings the focus only when it
  // leaves the screen, with the press of a mouse that the browser acts for it.
  for (const type of ["pointerdown", "mousedown", "drop"])
    addEventListener(type, pressed, { capture: true });
  addEventListener(
    "message",
    (event) => {
      // The page can make an event of its own that names the window as its source.
      if (!event.isTrusted || event.source !== window.top) return;
      if (![YOURS, COMING].includes(event.data)) return;
      event.stopImmediatePropagation();
      if (event.data === YOURS) isOurs = true;
      else away += 1;
    },
    { capture: true },
  );
  const onKey = (event: KeyboardEvent) => {
    if (!event.isTrusted) return;
    const isDown = event.type === "keydown";
    const key = pressedKey(event);
    const isComing = isDown && coming !== undefined && isSameKey(coming, key);
    if (isComing) coming = undefined;
    const isNext = isOurs && !(isDown && (coming || away > 0));
    if (isDown) isHeard = isComing || isNext;
    if (isComing || isNext || isPdf) {
      if (isDown && isTab(event)) tell(news.leaving);
      return;
    }
    event.stopImmediatePropagation();
    if (!isDown) return;
    event.preventDefault();
    if (modifierKeys.has(event.key) || event.keyCode === TAKEN_BY_INPUT_METHOD) return;
    if (isOfView() && window.parent === window.top) away += 1;
    typed({ key, isLetterOnly: false });
  };
  // The focus may come between a key and what it types.
  const onLetter = (event: KeyboardEvent) => {
    if (isOurs || isHeard || isPdf || !event.isTrusted) return;
    event.stopImmediatePropagation();
    event.preventDefault();
    typed({ key: pressedKey(event), isLetterOnly: true });
  };
  // An input method hands its words over without keys, and they can't be refused. They come to
  // nobody once no field has the focus.
  const onWords = (event: InputEvent | CompositionEvent) => {
    if (isOurs || isPressed || isHeard || isPdf || !event.isTrusted) return;
    event.stopImmediatePropagation();
    event.preventDefault();
    if (event.target instanceof HTMLElement) event.target.blur();
  };
  addEventListener("keydown", onKey, { capture: true });
  addEventListener("keyup", onKey, { capture: true });
  addEventListener("keypress", onLetter, { capture: true });
  for (const type of ["beforeinput", "compositionstart", "compositionupdate"] as const)
    addEventListener(type, onWords, { capture: true });
  // The window may have been out of use meanwhile, or another frame had the focus.
  addEventListener("focus", ({ isTrusted }) => {
    if (!isTrusted) return;
    if (isPressed) startAnew(true);
    tell(isPressed ? news.entered : news.asking);
  });
  addEventListener("blur", ({ isTrusted }) => {
    if (!isTrusted) return;
    startAnew(false);
    tell(news.left);
  });
  tell(news.came);
  return ({ key }) => {
    coming = key;
    // It may have been faster than the window's word of it.
    away -= 1;
  };
}

/** Whether the browser's own viewer fills this frame of the window. */
export function isPdfFrame(): boolean {
  return window.parent === window.top && document.contentType === "application/pdf";
}

function isFrame(element: Element | null): element is HTMLIFrameElement {
  return element instanceof HTMLIFrameElement;
}

/** Others, such as one for numbers, have no caret to set. */
export function isTextField(
  element: Element | null,
): element is HTMLTextAreaElement | HTMLInputElement {
  const isField = element instanceof HTMLTextAreaElement || element instanceof HTMLInputElement;
  return isField && element.selectionStart !== null;
}

function isTab({ isTrusted, key }: KeyboardEvent): boolean {
  return isTrusted && key === "Tab";
}

/** Frames in it belong to it. One that was taken away has no parent any more. */
export function outermostFrame(inner: Window): Window {
  let outermost = inner;
  while (outermost.parent && outermost.parent !== window && outermost.parent !== outermost)
    outermost = outermost.parent;
  return outermost;
}
