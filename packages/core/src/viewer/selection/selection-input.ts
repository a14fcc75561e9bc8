// Marks text with the mouse and the keys, as readers know it: a click, a second and a third
// one, dragging beyond the edge or while the wheel turns, and Shift.

import type { TextRun } from "../text-matcher.ts";
import { type TextPlace, wholeDocument } from "./text-place.ts";
import type { TextSelection } from "./text-selection.ts";
import type { TextGrain } from "./unit-text.ts";

export interface SelectionInputHooks<Run extends TextRun> {
  readonly wrapper: HTMLElement;
  /** Scrolls when the pointer is dragged to its edge. */
  readonly scrollHost: HTMLElement | undefined;
  readonly selection: TextSelection<Run>;
}

/** These have uses of their own for the mouse. */
const others = "button,input,textarea,select,video,audio,[contenteditable],[data-ooxml-comment-id]";
const grains: readonly TextGrain[] = ["letter", "word", "passage"];
/** What the arrows mean in lines that run down or up. */
const turnedArrows: Readonly<Record<"down" | "up", Readonly<Record<string, string>>>> = {
  down: {
    ArrowDown: "ArrowRight",
    ArrowUp: "ArrowLeft",
    ArrowLeft: "ArrowDown",
    ArrowRight: "ArrowUp",
  },
  up: {
    ArrowUp: "ArrowRight",
    ArrowDown: "ArrowLeft",
    ArrowRight: "ArrowDown",
    ArrowLeft: "ArrowUp",
  },
};
const EDGE_PX = 12;
/** Each frame scrolls by this share of the way beyond the edge. */
const SCROLL_SHARE = 0.25;
const MOST_SCROLL_PX = 60;

export class SelectionInput<Run extends TextRun> {
  readonly #hooks: SelectionInputHooks<Run>;
  readonly #listeners = new AbortController();
  #drag: AbortController | undefined;
  #grain: TextGrain = "letter";
  #pointer = { x: 0, y: 0 };
  #frame: number | undefined;
  /** Where lines are left for others, above or below: they may be shorter. */
  #column: number | undefined;

  constructor(hooks: SelectionInputHooks<Run>) {
    this.#hooks = hooks;
    const { wrapper, scrollHost } = hooks;
    const { signal } = this.#listeners;
    const focused = scrollHost ?? wrapper;
    if (focused.tabIndex < 0) focused.tabIndex = 0;
    focused.style.outlineOffset = "-2px";
    focused.addEventListener("blur", () => (focused.style.outline = ""), { signal });
    wrapper.addEventListener("mousedown", (event) => this.#onPress(event), { signal });
    const { ownerDocument } = wrapper;
    ownerDocument.addEventListener("keydown", (event) => this.#onKey(event), { signal });
    ownerDocument.addEventListener("selectstart", (event) => this.#onSelect(event), { signal });
  }

  destroy(): void {
    this.#endDrag();
    this.#listeners.abort();
  }

  #onPress(event: MouseEvent): void {
    const { selection, wrapper, scrollHost } = this.#hooks;
    const { target, button, detail, shiftKey } = event;
    if (button !== 0 || event.defaultPrevented || !(target instanceof Element)) return;
    if (target.closest(others)) {
      if (target.closest("[data-ooxml-comment-id]")) selection.clear();
      return;
    }
    if (scrollHost && isOnScrollbar(event, scrollHost)) return;
    this.#pointer = { x: event.clientX, y: event.clientY };
    this.#column = undefined;
    const isLonger = shiftKey && selection.focus !== undefined;
    if (!isLonger) selection.clear();
    this.#grain = isLonger ? "letter" : grains[Math.min(detail, grains.length) - 1]!;
    const place = this.#place();
    if (!place) return;
    // The browser would begin a selection of its own, and take the focus to nowhere.
    event.preventDefault();
    const focused = scrollHost ?? wrapper;
    // Only who comes by keyboard has to be told where they are.
    focused.style.outline = "none";
    focused.focus({ preventScroll: true });
    if (isLonger) selection.extend(place);
    else selection.begin(place, this.#grain);
    this.#beginDrag();
  }

  #place(): TextPlace | undefined {
    return this.#hooks.selection.placeAt(
      this.#pointer,
      this.#grain === "letter" ? "gap" : "letter",
    );
  }

  #beginDrag(): void {
    this.#endDrag();
    const drag = new AbortController();
    const { signal } = drag;
    this.#drag = drag;
    const { wrapper, scrollHost } = this.#hooks;
    const { ownerDocument } = wrapper;
    const onMove = ({ clientX: x, clientY: y, buttons }: MouseEvent) => {
      // The button was let go where nobody could tell.
      if ((buttons & 1) === 0) return this.#endDrag();
      if (x === this.#pointer.x && y === this.#pointer.y) return;
      this.#pointer = { x, y };
      this.#follow();
      this.#scrollOn();
    };
    ownerDocument.addEventListener("mousemove", onMove, { signal });
    const onRelease = () => {
      this.#endDrag();
      if (!this.#hooks.selection.isEmpty) this.#ignoreClick();
    };
    ownerDocument.addEventListener("mouseup", onRelease, { signal });
    scrollHost?.addEventListener("scroll", () => this.#follow(), { signal });
  }

  /** Whoever has marked a part of a link wants to stay. */
  #ignoreClick(): void {
    const release = new AbortController();
    const { signal } = release;
    const ignore = (event: Event) => {
      event.preventDefault();
      event.stopPropagation();
    };
    this.#hooks.wrapper.addEventListener("click", ignore, { capture: true, signal });
    // The click follows at once, if at all.
    setTimeout(() => release.abort());
  }

  #endDrag(): void {
    this.#drag?.abort();
    this.#drag = undefined;
    if (this.#frame !== undefined) cancelAnimationFrame(this.#frame);
    this.#frame = undefined;
  }

  #follow(): void {
    const place = this.#place();
    if (place) this.#hooks.selection.extend(place, this.#grain);
  }

  /** This goes on as long as the pointer stays at the edge or beyond it. */
  #scrollOn(): void {
    const { scrollHost } = this.#hooks;
    if (!scrollHost || this.#frame !== undefined) return;
    const step = () => {
      this.#frame = undefined;
      const { left, right, top, bottom } = scrollHost.getBoundingClientRect();
      const x = beyond(this.#pointer.x, left, right);
      const y = beyond(this.#pointer.y, top, bottom);
      if (!this.#drag || (x === 0 && y === 0)) return;
      scrollHost.scrollBy(x, y);
      this.#frame = requestAnimationFrame(step);
    };
    step();
  }

  /** "Select all", however it was asked for. */
  #onSelect(event: Event): void {
    const { wrapper, selection } = this.#hooks;
    const { body, documentElement, activeElement } = wrapper.ownerDocument;
    const isAll = [body, documentElement, wrapper.ownerDocument].includes(event.target as never);
    if (!isAll || !(activeElement === body || wrapper.contains(activeElement))) return;
    // The same event tells that a press beside the document begins a selection there.
    if (documentElement.matches("html:active")) return;
    event.preventDefault();
    selection.selectAll();
  }

  #onKey(event: KeyboardEvent): void {
    const { wrapper, selection } = this.#hooks;
    const { key, shiftKey, ctrlKey, metaKey, altKey, target, defaultPrevented } = event;
    const isHere = target === wrapper.ownerDocument.body || wrapper.contains(target as Node);
    if (defaultPrevented || !isHere || (target as Element).closest(others)) return;
    if ((ctrlKey || metaKey) && !shiftKey && !altKey && key.toLowerCase() === "a") {
      event.preventDefault();
      selection.selectAll();
      return;
    }
    // These keys lead to other conversations when Alt is held.
    const isForOwner = altKey && (key === "ArrowUp" || key === "ArrowDown");
    if (!shiftKey || !selection.focus || isForOwner) return;
    const place = this.#moved(selection.focus, key, ctrlKey || altKey);
    if (!place) return;
    event.preventDefault();
    selection.extend(place);
    selection.revealFocus();
  }

  /** Nothing for keys that move nothing. */
  #moved(from: TextPlace, pressed: string, isFar: boolean): TextPlace | undefined {
    const { selection } = this.#hooks;
    const { unit } = from;
    const map = selection.mapOf(unit);
    const course = map?.courseOf(from) ?? "level";
    const key = (course !== "level" && turnedArrows[course][pressed]) || pressed;
    const isUpright = key === "ArrowUp" || key === "ArrowDown";
    if (!isUpright) this.#column = undefined;
    const isEdge = key === "Home" || key === "End";
    if (isEdge && isFar) return key === "Home" ? wholeDocument.start : wholeDocument.end;
    // What stands around a place is known once it is on the page; until then keys lead there.
    if (selection.isAwaited(unit)) return isEdge || key.startsWith("Arrow") ? from : undefined;
    switch (key) {
      case "ArrowLeft":
      case "ArrowRight": {
        const isForward = (key === "ArrowRight") !== (map?.isRightToLeft(from) ?? false);
        const step = isForward ? 1 : -1;
        const next = selection.textOf(unit)?.step(from, isFar ? "word" : "letter", step);
        return next ? { unit, ...next } : this.#beside(from, step);
      }
      case "ArrowUp":
      case "ArrowDown": {
        const step = key === "ArrowDown" ? 1 : -1;
        this.#column ??= map?.xOf(from) ?? 0;
        const next = map?.placeInNextLine(from, step, this.#column);
        return next ? { unit, ...next } : this.#beside(from, step, this.#column);
      }
      case "Home":
      case "End": {
        const ends = map?.lineEnds(from.run);
        return ends && { unit, ...ends[key === "Home" ? 0 : 1] };
      }
      default:
        return undefined;
    }
  }

  /** The place lies in the next unit, or the one before. */
  #beside(from: TextPlace, step: 1 | -1, column?: number): TextPlace {
    const { selection } = this.#hooks;
    const unit = selection.unitBeside(from.unit, step);
    if (unit === undefined) return from;
    const entry = selection.entryOf(unit, step);
    const inLine = column !== undefined && selection.mapOf(unit)?.placeInLine(entry.run, column);
    return inLine ? { unit, ...inLine } : entry;
  }
}

function beyond(value: number, start: number, end: number): number {
  const way = Math.min(0, value - start - EDGE_PX) + Math.max(0, value - end + EDGE_PX);
  const scrolled = Math.min(Math.abs(way) * SCROLL_SHARE + 5, MOST_SCROLL_PX);
  return way === 0 ? 0 : Math.sign(way) * scrolled;
}

function isOnScrollbar({ clientX, clientY }: MouseEvent, host: HTMLElement): boolean {
  const { left, top } = host.getBoundingClientRect();
  return clientX >= left + host.clientWidth || clientY >= top + host.clientHeight;
}
