// Keys go where the person has clicked, or has gone by Tab. The browser lets a page in a
// frame take the focus whenever its script likes, and with it what somebody is typing
// elsewhere. So whoever had the focus gets it back, and a page that goes on is stopped.

import { focusedElement } from "./layer.ts";

/** What a frame tells the window around it. No page knows these texts. */
const news = {
  pressed: "ORVANE_BRIDGE_KEY pressed",
  /** Tab leads on from it, perhaps into another frame. */
  leaving: "ORVANE_BRIDGE_KEY leaving",
  moved: "ORVANE_BRIDGE_KEY moved",
};

/** A page may reach for the focus this often, as many do when they open, and never gets it. */
const MOST_TRIES = 2;
/** The browser gives the focus to a frame before the frame has heard of the press. */
const PRESS_MS = 150;

export class FocusKeeper {
  /** Who has the focus by right: an element of the page, or a frame. */
  #holder: Element | null = null;
  /** The frame that was pressed since, or any if the person goes by Tab. */
  #next: Window | "any" | undefined;
  /** It had to give the focus back, and may yet tell of a press. */
  #refused: HTMLIFrameElement | undefined;
  readonly #tries = new WeakMap<HTMLIFrameElement, number>();

  readonly #stop: (frame: HTMLIFrameElement) => void;

  constructor(stop: (frame: HTMLIFrameElement) => void) {
    this.#stop = stop;
    addEventListener("focusin", () => this.#ownFocus(), { capture: true });
    addEventListener("blur", () => {
      // The focus is still on its way, and would go on if it was taken back in this moment.
      setTimeout(() => this.#look());
    });
    const own = (isTabbing: boolean) => {
      this.#next = isTabbing ? "any" : undefined;
      this.#refused = undefined;
    };
    const keyDown = (event: KeyboardEvent) => {
      own(isTab(event));
      // A Tab that the page uses itself, say to complete a name, leads nowhere.
      setTimeout(() => event.defaultPrevented && own(false));
    };
    addEventListener("keydown", keyDown, { capture: true });
    addEventListener("pointerdown", () => own(false), { capture: true });
    addEventListener("message", (event) => this.#hear(event), { capture: true });
  }

  give(frame: HTMLIFrameElement): void {
    this.#holder = frame;
    frame.focus();
  }

  #ownFocus(): void {
    const focused = focusedElement();
    if (isFrame(focused)) return;
    this.#holder = focused;
    this.#next = undefined;
  }

  #hear(event: MessageEvent): void {
    const { data, source } = event;
    if (!Object.values(news).includes(data)) return;
    event.stopImmediatePropagation();
    if (data === news.leaving) this.#next = "any";
    if (data === news.pressed) {
      this.#next = outermostFrame(source as Window);
      const refused = this.#refused;
      if (refused?.contentWindow === this.#next) {
        this.#refused = undefined;
        this.#tries.delete(refused);
        this.give(refused);
      }
    }
    this.#look();
  }

  #look(isLast = false): void {
    const frame = focusedElement();
    if (!isFrame(frame)) {
      this.#holder = frame;
      return;
    }
    if (frame === this.#holder) return;
    if (this.#next === "any" || this.#next === frame.contentWindow) {
      this.#holder = frame;
      this.#next = undefined;
    } else if (frame.matches(":hover") && !isLast) setTimeout(() => this.#look(true), PRESS_MS);
    else this.#refuse(frame);
  }

  #refuse(frame: HTMLIFrameElement): void {
    const tries = (this.#tries.get(frame) ?? 0) + 1;
    this.#tries.set(frame, tries);
    frame.blur();
    if (this.#holder instanceof HTMLElement) this.#holder.focus({ preventScroll: true });
    this.#refused = frame;
    if (tries > MOST_TRIES) this.#stop(frame);
  }
}

/** Called in every frame of a window. */
export function tellFocusKeeper(): void {
  const tell = (text: string) => window.top?.postMessage(text, "*");
  const pressed = ({ isTrusted }: Event) => isTrusted && tell(news.pressed);
  addEventListener("pointerdown", pressed, { capture: true });
  addEventListener("keydown", (event) => isTab(event) && tell(news.leaving), { capture: true });
  // The window may have been out of use meanwhile, or another frame had the focus.
  addEventListener("focus", () => tell(news.moved));
  addEventListener("blur", () => tell(news.moved));
}

function isFrame(element: Element | null): element is HTMLIFrameElement {
  return element instanceof HTMLIFrameElement;
}

function isTab({ isTrusted, key }: KeyboardEvent): boolean {
  return isTrusted && key === "Tab";
}

/** Frames in it belong to it. */
function outermostFrame(inner: Window): Window {
  let outermost = inner;
  while (outermost.parent !== window && outermost.parent !== outermost)
    outermost = outermost.parent;
  return outermost;
}
