// The frames of views, above the page's content and below its menus and dialogs. Who listens, or
// goes by Tab, finds them behind the page, which ends with the panel that they lie in.

import { AWAITS_VIEW, PUT_AWAY, VIEW_SLOT, WANTS_FOCUS } from "@orvane/protocol/bridge";
import { featurePolicy, mayGuest, sandboxOf } from "@orvane/protocol/guest-rights";
import { type FocusKeeper, PDF_FRAME } from "./focus-keeper.ts";
import { element, focusedElement, Layer } from "./layer.ts";
import type { HostOrder, PressedViewKey } from "./relay-messages.ts";
import { searchAlone } from "./search-alone.ts";

type Order<Kind extends HostOrder["kind"]> = Extract<HostOrder, { kind: Kind }>;

export interface EnteredView {
  readonly name: string;
  readonly isSearched: boolean;
}

export class PageViews {
  readonly #frames = new Map<string, HTMLIFrameElement>();
  /** The names of those that the browser searches. */
  readonly #searched = new Set<string>();
  /** Those that may ask for the focus. */
  readonly #asking = new Set<HTMLIFrameElement>();
  /** Viewers whose page has yet to come, and hears no keys before. */
  readonly #coming = new Set<HTMLIFrameElement>();
  /** Those whose process waits alone, so that what loads first is not their page. */
  readonly #empty = new WeakSet<HTMLIFrameElement>();
  /** Where the page has given them a place: the slots that its elements name. */
  readonly #slots = new Map<HTMLIFrameElement, string>();
  /** Somebody looks for words in a file, and its viewer has yet to come. */
  #ahead: PressedViewKey[] = [];
  #endSearch = () => {};
  /** What the browser was last asked to search: a view, or the place that waits for one. */
  #searchedPlace: Element | null = null;
  /** Where one was last: the next comes to the same place, and may fill it before it is seen. */
  #size = { width: "480px", height: "100vh" };
  /** The page has its body by the time that it shows anything in it. */
  #layer: Layer | undefined;

  /** The host takes this key to a view, and the focus with it. */
  press = (_view: string, _key: PressedViewKey) => {};

  readonly #focus: FocusKeeper;

  constructor(focus: FocusKeeper) {
    this.#focus = focus;
    focus.isSearched = (frame) => this.#searched.has(this.nameOf(frame) ?? "");
    addEventListener("message", ({ source, data }) => {
      if (data !== WANTS_FOCUS) return;
      const frame = [...this.#asking].find(({ contentWindow }) => contentWindow === source);
      if (frame && this.#isAround(document.activeElement, frame)) this.#focus.give(frame);
    });
  }

  /** The view that the focus is around. */
  get around(): EnteredView | undefined {
    const { activeElement } = document;
    // Keys that nobody in particular gets scroll what was clicked last.
    if (activeElement === document.body) return undefined;
    for (const [name, frame] of this.#frames) {
      if (!this.#isAround(activeElement, frame) || isCovered(frame)) continue;
      if (this.#coming.has(frame) || !this.#focus.hearsKeys(frame)) return undefined;
      return { name, isSearched: this.#searched.has(name) };
    }
    return undefined;
  }

  enter({ name }: EnteredView): void {
    const frame = this.#frames.get(name);
    if (frame) this.#focus.give(frame);
  }

  /**
   * A view gets a key, and soon the focus. Until then, the page hears all that is typed: once it
   * gave the focus away itself, keys on their way to the page would be lost.
   */
  send(name: string, key: PressedViewKey): void {
    const frame = this.#frames.get(name);
    if (!frame) return;
    this.#focus.expectKey(frame);
    this.press(name, key);
  }

  get isSending(): boolean {
    return this.#focus.isAwaited;
  }

  /**
   * Who searches what the focus is around. The view may have yet to come, or the focus to reach it.
   */
  get searcher(): "viewer" | "browser" | undefined {
    const { activeElement } = document;
    if (!activeElement || activeElement === document.body) return undefined;
    const frame = this.#searchedFrame;
    if (frame) return this.#asking.has(frame) ? "viewer" : "browser";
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
  #placeOf(view: Element): Element | null {
    return view instanceof HTMLIFrameElement ? placeOf(this.#slots.get(view)) : view;
  }

  /** The viewer gets a key of somebody who looks for words, as soon as it is there. */
  lookAhead(key: PressedViewKey, isFirst: boolean): void {
    if (isFirst) this.#ahead = [];
    if (key.key === "Escape" && this.#ahead.length > 0) {
      this.forgetAhead();
      return;
    }
    this.#ahead.push(key);
    this.#giveAhead();
  }

  /** Whoever turns to something else looks for nothing there. */
  forgetAhead(): void {
    this.#ahead = [];
  }

  #giveAhead(): void {
    const frame = this.#ahead.length > 0 ? this.#searchedFrame : undefined;
    if (!frame || this.#coming.has(frame) || !this.#asking.has(frame)) return;
    const name = this.nameOf(frame) ?? "";
    for (const key of this.#ahead.splice(0)) this.send(name, key);
  }

  /** The browser is about to search a view, which may be on its way. */
  searched(): void {
    this.#endSearch();
    this.#searchedPlace = this.#searchedFrame ?? awaiting(document.activeElement) ?? null;
    this.#layer ??= new Layer();
    const place = this.#searchedPlace && this.#placeOf(this.#searchedPlace);
    const around = place?.closest<HTMLElement>("[tabindex]") ?? null;
    this.#focus.letGo();
    this.#endSearch = searchAlone(this.#layer, around, () => this.#focus.searching());
  }

  /** Whether what the browser was last asked to search is there, or still on its way. */
  get hasSearched(): boolean {
    const place = this.#searchedPlace;
    if (place instanceof HTMLIFrameElement)
      return place.isConnected && place.style.visibility !== "hidden" && !this.#isLeft(place);
    return place !== null && awaiting(document)?.getAttribute(AWAITS_VIEW) === "browser";
  }

  open(order: Order<"openView">): void {
    const { view, slot, url, background, content, isSearched, isEmpty } = order;
    const known = this.#frames.get(view);
    if (known) {
      known.style.background = background;
      this.#empty.delete(known);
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
    if (content === "pdf") frame.name = PDF_FRAME;
    else frame.sandbox.value = sandboxOf(content);
    frame.allow = featurePolicy(content, document);
    if (mayGuest(content, "focus")) {
      this.#asking.add(frame);
      this.#focus.trust(frame);
    }
    if (content === "viewer") this.#coming.add(frame);
    if (isEmpty) this.#empty.add(frame);
    frame.addEventListener("load", () => {
      if (this.#empty.has(frame)) return;
      this.#coming.delete(frame);
      this.#giveAhead();
    });
    if (slot !== undefined) frame.dataset.slot = slot;
    if (isSearched) this.#searched.add(view);
    this.#frames.set(view, frame);
    this.#hideFromSearch();
    this.#layer ??= new Layer();
    this.#layer.add(frame);
  }

  place({ view, bounds, name = "" }: Order<"placeView">): void {
    const frame = this.#frames.get(view);
    if (!frame) return;
    frame.title = name;
    const wasHidden = frame.style.visibility === "hidden";
    frame.style.visibility = bounds ? "visible" : "hidden";
    if (!bounds && !wasHidden) frame.contentWindow?.postMessage(PUT_AWAY, "*");
    this.#hideFromSearch();
    const { slot } = frame.dataset;
    if (slot !== undefined && placeOf(slot)) this.#slots.set(frame, slot);
    if (!bounds) return;
    frame.style.translate = `${unzoomed(bounds.x)} ${unzoomed(bounds.y)}`;
    this.#size = { width: unzoomed(bounds.width), height: unzoomed(bounds.height) };
    Object.assign(frame.style, this.#size);
    // One that comes back may still have something to fill in, and answers with the same.
    if (wasHidden) frame.contentWindow?.postMessage(WANTS_FOCUS, "*");
    if (wasHidden) this.#giveAhead();
  }

  /** Its page is laid out anew in the same place, as if the browser had zoomed it alone. */
  zoom({ view, factor }: Order<"zoomView">): void {
    this.#frames.get(view)?.style.setProperty("--view-zoom", String(factor));
  }

  /**
   * The browser searches every frame that has a size, also where nobody sees it. Without a height,
   * what stands in it keeps its lines, and its reader the place.
   */
  #hideFromSearch(): void {
    const all = [...this.#frames];
    const isSeen = (frame: HTMLElement) => frame.style.visibility !== "hidden";
    const isSearching = all.some(([name, frame]) => this.#searched.has(name) && isSeen(frame));
    for (const [, frame] of all)
      if (!isSeen(frame)) frame.style.height = isSearching ? "0" : this.#size.height;
  }

  frameOf(sender: Window): HTMLIFrameElement | undefined {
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

  close({ view }: Order<"closeView">): void {
    const frame = this.#frames.get(view);
    frame?.remove();
    if (frame) this.#asking.delete(frame);
    if (frame) this.#coming.delete(frame);
    if (frame) this.#slots.delete(frame);
    this.#frames.delete(view);
    this.#searched.delete(view);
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
