// The frames of views, above the page's content and below its menus and dialogs. Who listens, or
// goes by Tab, finds them behind the page, which ends with the panel that they lie in.

import { AWAITS_VIEW, PUT_AWAY, VIEW_SLOT, WANTS_FOCUS } from "@orvane/protocol/bridge";
import { featurePolicy, mayGuest, sandboxOf } from "@orvane/protocol/guest-rights";
import { element, focusedElement, Layer } from "./layer.ts";
import type { HostOrder, OfKind, PressedKey } from "./relay-messages.ts";
import { searchAlone } from "./search-alone.ts";

export class PageViews {
  readonly #frames = new Map<string, HTMLIFrameElement>();
  /** Those that the browser searches. */
  readonly #searched = new WeakSet<HTMLElement>();
  /** Those that may ask for the focus. */
  readonly #asking = new WeakSet<HTMLIFrameElement>();
  /** Those whose page hears keys. */
  readonly #ready = new WeakSet<HTMLIFrameElement>();
  /** Where the page has given them a place: the slots that its elements name. */
  readonly #slots = new WeakMap<HTMLIFrameElement, string>();
  /** For the view that the focus is around, which has yet to come, or to get the focus. */
  #keys: PressedKey[] = [];
  /** They begin with a search, and its words follow. */
  #isSearch = false;
  /** The view that is about to get the focus. */
  #called: HTMLIFrameElement | undefined;
  #endSearch = () => {};
  /** What the browser was last asked to search. */
  #lastSearched: HTMLIFrameElement | undefined;
  /** Where one was last: the next comes to the same place, and may fill it before it is seen. */
  #size = { width: "480px", height: "100vh" };
  /** The page has its body by the time that it shows anything in it. */
  #layer: Layer | undefined;

  readonly #call: (view: string) => void;

  /** The host brings the focus to a view that is called, and then asks for its keys. */
  constructor(call: (view: string) => void) {
    this.#call = call;
    addEventListener("message", ({ source, data }) => {
      if (data !== WANTS_FOCUS) return;
      const frame = this.frameOf(source);
      if (!frame || !this.#asking.has(frame)) return;
      if (this.#isAround(document.activeElement, frame)) this.#callFrame(frame);
    });
    // Whoever turns to something else means no view any more.
    const turn = ({ isTrusted }: Event) => {
      if (isTrusted && !(focusedElement() instanceof HTMLIFrameElement)) this.forgetKeys();
    };
    for (const type of ["pointerdown", "focusin"]) addEventListener(type, turn, { capture: true });
  }

  /** Before that, the browser finds nothing in it, and doesn't look again. */
  get isReady(): boolean {
    const frame = this.#searchedFrame;
    return frame !== undefined && this.#ready.has(frame);
  }

  /** A view gets this key, once it is there and has the focus. */
  send(key: PressedKey, isSearch: boolean): void {
    // The words are for the browser's search bar, which takes none from us.
    if (this.#isSearch && this.searcher === "browser") return;
    this.#isSearch ||= isSearch;
    this.#keys.push(key);
    this.#callForKeys();
  }

  /** Whether all that is typed goes where the last key went. */
  get isSending(): boolean {
    return this.#called !== undefined || this.#isSearch;
  }

  /** True if the keys were to search. */
  forgetKeys(): boolean {
    const wasSearch = this.#isSearch;
    this.#keys = [];
    this.#isSearch = false;
    this.#called = undefined;
    return wasSearch;
  }

  #callForKeys(): void {
    const frame = this.#keys.length > 0 ? this.#searchedFrame : undefined;
    if (frame && this.#ready.has(frame)) this.#callFrame(frame);
  }

  #callFrame(frame: HTMLIFrameElement): void {
    if (this.#called === frame) return;
    this.#called = frame;
    this.#call(this.nameOf(frame) ?? "");
  }

  isCalled(view: string): boolean {
    return this.#called !== undefined && this.#called === this.#frames.get(view);
  }

  /** The page hears all that is typed until the browser has taken the focus to the view. */
  async takeKeys(view: string): Promise<readonly PressedKey[]> {
    if (this.isCalled(view) && document.hasFocus() && focusedElement() !== this.#called)
      await new Promise((resolve) => addEventListener("blur", resolve, { once: true }));
    if (!this.isCalled(view)) return [];
    const keys = this.#keys;
    this.forgetKeys();
    return keys;
  }

  /**
   * Who searches what the focus is around. The view may have yet to come, or the focus to reach it.
   */
  get searcher(): "viewer" | "browser" | undefined {
    const { activeElement } = document;
    // Keys that nobody in particular gets scroll what was clicked last.
    if (!activeElement || activeElement === document.body) return undefined;
    const frame = this.#searchedFrame;
    if (frame) return this.#asking.has(frame) ? "viewer" : "browser";
    // What lies over a view has the keys.
    const isCovering = [...this.#frames.values()].some((each) =>
      this.#isAround(activeElement, each),
    );
    if (isCovering) return undefined;
    const place = awaiting(activeElement);
    return place && (place.getAttribute(AWAITS_VIEW) === "viewer" ? "viewer" : "browser");
  }

  get #searchedFrame(): HTMLIFrameElement | undefined {
    const focused = focusedElement();
    const isMeant = (frame: HTMLIFrameElement) =>
      frame === focused || (this.#isAround(document.activeElement, frame) && !isCovered(frame));
    return [...this.#frames.values()].find(isMeant);
  }

  /** Whoever has just opened a view has the focus around it; others are busy elsewhere. */
  #isAround(element: Element | null, frame: HTMLIFrameElement): boolean {
    return surrounds(element, frame) && !this.#isLeft(frame);
  }

  /** The page has let go of it, which the host has yet to hear. */
  #isLeft(frame: HTMLIFrameElement): boolean {
    return this.#slots.has(frame) && !this.#placeOf(frame)?.checkVisibility();
  }

  /** The page's element that a view lies over, or is about to. */
  #placeOf(frame: HTMLIFrameElement): Element | null {
    return placeOf(this.#slots.get(frame));
  }

  /** The browser is about to search a view. */
  searched(): void {
    this.#endSearch();
    this.#lastSearched = this.#searchedFrame;
    this.#layer ??= new Layer();
    const place = this.#lastSearched && this.#placeOf(this.#lastSearched);
    const around = place?.closest<HTMLElement>("[tabindex]") ?? null;
    this.#endSearch = searchAlone(this.#layer, around);
  }

  /** Whether what the browser was last asked to search is still there. */
  get hasSearched(): boolean {
    const frame = this.#lastSearched;
    if (!frame?.isConnected) return false;
    return frame.style.visibility !== "hidden" && !this.#isLeft(frame);
  }

  open(order: OfKind<HostOrder, "openView">): void {
    const { view, slot, url, background, content, isSearched } = order;
    const known = this.#frames.get(view);
    if (known) {
      known.style.background = background;
      this.#ready.delete(known);
      known.src = url;
      return;
    }
    const frame = element("iframe", { className: "view", src: url });
    // Storage of its own, which ends with the frame.
    Object.assign(frame, { credentialless: true });
    frame.style.background = background;
    // The document has yet to come. A page in the other scheme would lay white below it.
    frame.style.colorScheme = "light";
    frame.style.visibility = "hidden";
    Object.assign(frame.style, this.#size);
    if (content !== "pdf") frame.sandbox.value = sandboxOf(content);
    frame.allow = featurePolicy(document);
    if (mayGuest(content, "focus")) this.#asking.add(frame);
    if (slot !== undefined) frame.dataset.slot = slot;
    if (isSearched) this.#searched.add(frame);
    this.#frames.set(view, frame);
    this.#hideFromSearch();
    this.#layer ??= new Layer();
    this.#layer.add(frame);
  }

  ready({ view }: OfKind<HostOrder, "viewReady">): void {
    const frame = this.#frames.get(view);
    if (frame) this.#ready.add(frame);
    this.#callForKeys();
  }

  place({ view, bounds, name = "" }: OfKind<HostOrder, "placeView">): void {
    const frame = this.#frames.get(view);
    if (!frame) return;
    frame.title = name;
    const wasHidden = frame.style.visibility === "hidden";
    frame.style.visibility = bounds ? "visible" : "hidden";
    if (!bounds && !wasHidden) frame.contentWindow?.postMessage(PUT_AWAY, "*");
    this.#hideFromSearch();
    const { slot } = frame.dataset;
    if (slot !== undefined && placeOf(slot)) this.#slots.set(frame, slot);
    if (!bounds && this.#called === frame) this.forgetKeys();
    if (!bounds) return;
    frame.style.translate = `${unzoomed(bounds.x)} ${unzoomed(bounds.y)}`;
    this.#size = { width: unzoomed(bounds.width), height: unzoomed(bounds.height) };
    Object.assign(frame.style, this.#size);
    // One that comes back may still have something to fill in, and answers with the same.
    if (wasHidden) frame.contentWindow?.postMessage(WANTS_FOCUS, "*");
    if (wasHidden) this.#callForKeys();
  }

  /** Its page is laid out anew in the same place, as if the browser had zoomed it alone. */
  zoom({ view, factor }: OfKind<HostOrder, "zoomView">): void {
    this.#frames.get(view)?.style.setProperty("--view-zoom", String(factor));
  }

  /**
   * The browser searches every frame that has a size, also where nobody sees it. Without a height,
   * what stands in it keeps its lines, and its reader the place.
   */
  #hideFromSearch(): void {
    const all = [...this.#frames.values()];
    const isSeen = (frame: HTMLElement) => frame.style.visibility !== "hidden";
    const isSearching = all.some((frame) => this.#searched.has(frame) && isSeen(frame));
    for (const frame of all)
      if (!isSeen(frame)) frame.style.height = isSearching ? "0" : this.#size.height;
  }

  frameOf(sender: MessageEventSource | null): HTMLIFrameElement | undefined {
    return [...this.#frames.values()].find(({ contentWindow }) => contentWindow === sender);
  }

  /** Whether this view shows what strangers wrote, which has nothing to say to the window. */
  isStrange(sender: Window): boolean {
    const frame = this.frameOf(sender);
    return frame !== undefined && !this.#asking.has(frame);
  }

  /** The view that a frame belongs to, if to any. */
  nameOf(frame: HTMLIFrameElement): string | undefined {
    return [...this.#frames].find(([, known]) => known === frame)?.[0];
  }

  close({ view }: OfKind<HostOrder, "closeView">): void {
    if (this.isCalled(view)) this.forgetKeys();
    this.#frames.get(view)?.remove();
    this.#frames.delete(view);
    this.#hideFromSearch();
  }
}

/** A view's zoom counts for the lengths of its frame, too. */
function unzoomed(px: number): string {
  return `calc(${px}px / var(--view-zoom, 1))`;
}

/** The element in whose place a view is about to appear. */
function awaiting(part: ParentNode | null): Element | undefined {
  const places = part?.querySelectorAll(`[${AWAITS_VIEW}]`) ?? [];
  return [...places].find((place) => place.checkVisibility());
}

/** The page's element that gives the view in this slot its place. */
function placeOf(slot = ""): Element | null {
  return document.querySelector(`[${VIEW_SLOT}="${CSS.escape(slot)}"]`);
}

function surrounds(element: Element | null, frame: HTMLElement): boolean {
  if (!element || frame.style.visibility === "hidden") return false;
  const { left, right, top, bottom } = element.getBoundingClientRect();
  const [x, y] = middleOf(frame);
  return x > left && x < right && y > top && y < bottom;
}

/** A dialog or a menu lies over it. */
function isCovered(frame: HTMLElement): boolean {
  const root = frame.getRootNode();
  return root instanceof ShadowRoot && document.elementFromPoint(...middleOf(frame)) !== root.host;
}

function middleOf(frame: HTMLElement): [x: number, y: number] {
  const { left, top, width, height } = frame.getBoundingClientRect();
  return [left + width / 2, top + height / 2];
}
