// What the reader has marked in a document: two places in its text, whatever of it is on the
// page at the moment. What is on the page shows as marked, and copying asks the document, not
// the page. The formats tell where their runs stand, and how they are read.

import type { Point } from "../../canvas/affine.ts";
import { pauses } from "../../next-task.ts";
import type { UnitSlot } from "../page-slot.ts";
import type { TextRun } from "../text-matcher.ts";
import {
  CopiedText,
  type Copy,
  isMarkedAside,
  type LooksOf,
  type MarkedText,
} from "./copied-text.ts";
import { askForCopy } from "./late-copy.ts";
import { LayerMarks, runElement } from "./layer-marks.ts";
import { type RunBox, TextMap } from "./text-map.ts";
import {
  comparePlaces,
  joinRanges,
  type TextPlace,
  type TextRange,
  wholeDocument,
} from "./text-place.ts";
import { type TextGrain, type TextReading, UnitText } from "./unit-text.ts";

export interface TextSelectionHooks<Run extends TextRun> {
  readonly wrapper: HTMLElement;
  readonly reading: TextReading<Run>;
  slots(): ReadonlyMap<number, UnitSlot>;
  unitCount(): number;
  /** Whether the unit has a place in the document as it is shown. */
  hasPlace(unit: number): boolean;
  /** Reads the runs of a unit that is not on the page. The looks of its text take longer. */
  readRuns(unit: number, hasLooks: boolean): Promise<readonly Run[]>;
  readonly looksOf: LooksOf<Run>;
  /** Ends when all units are there. */
  whenComplete(): Promise<void>;
  reveal(unit: number): void;
  /** The marked text is read, but the reader has to copy it once more. */
  onLateCopy(): void;
  reportError(error: unknown): void;
}

interface ShownText<Run extends TextRun> {
  readonly unit: number;
  readonly text: UnitText<Run>;
  /** Made when somebody points at the unit. */
  readonly map: () => TextMap;
}

/** Nobody copies sooner after marking, and whoever is still marking is not held up. */
const READING_DELAY_MS = 200;
/** Of more units than these, only the text is copied: whoever copies waits for it. */
const MOST_WITH_LOOKS = 200;

export class TextSelection<Run extends TextRun> {
  readonly #hooks: TextSelectionHooks<Run>;
  readonly #marks: LayerMarks;
  readonly #shown = new WeakMap<UnitSlot, ShownText<Run>>();
  readonly #listeners = new AbortController();
  /** What was marked first; the rest grows from it. */
  #anchor: TextRange | undefined;
  #focus: TextPlace | undefined;
  /** Whether the reader is on the way to the focus, whose unit is still to be painted. */
  #isFocusAwaited = false;
  #marked: MarkedText | undefined;
  /** The text of what is marked now, once somebody has asked for it. */
  #reading: Promise<Copy | undefined> | undefined;
  #read: Copy | undefined;
  #readingTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(hooks: TextSelectionHooks<Run>) {
    this.#hooks = hooks;
    const { ownerDocument } = hooks.wrapper;
    this.#marks = new LayerMarks(ownerDocument);
    const { signal } = this.#listeners;
    const onChange = () => {
      if (this.#anchor && this.#marks.isReplaced) this.#forget();
    };
    ownerDocument.addEventListener("selectionchange", onChange, { signal });
    ownerDocument.addEventListener("copy", (event) => this.#onCopy(event), { signal });
  }

  get isEmpty(): boolean {
    return this.#marked === undefined;
  }

  /** Nothing while some of it is still to be read. */
  get text(): string | undefined {
    return this.#copy?.text;
  }

  get #copy(): Copy | undefined {
    return this.#read ?? this.#copyOfPage();
  }

  /** The keys go on from here. The ends of the document are told as places on its units. */
  get focus(): TextPlace | undefined {
    const focus = this.#focus;
    if (!focus) return undefined;
    const count = this.#hooks.unitCount();
    const step = focus.unit < 0 ? 1 : -1;
    const isOnUnit = focus.unit >= 0 && focus.unit < count;
    if (isOnUnit && Number.isFinite(focus.run)) return focus;
    const unit = isOnUnit ? focus.unit : this.unitBeside(step > 0 ? -1 : count, step);
    return unit === undefined ? focus : this.entryOf(unit, step);
  }

  /** A paint has brought the text of a unit. */
  show(slot: UnitSlot, runs: readonly Run[], boxes: () => readonly RunBox[]): void {
    let map: TextMap | undefined;
    this.#shown.set(slot, {
      unit: slot.unit,
      text: new UnitText(runs, this.#hooks.reading),
      map: () => {
        map ??= new TextMap(boxes());
        return map;
      },
    });
    this.refresh();
    if (!this.#isFocusAwaited || this.focus?.unit !== slot.unit) return;
    this.#isFocusAwaited = false;
    this.#scrollToFocus();
  }

  /** Marks what is on the page now. */
  refresh(): void {
    if (this.#marked) this.#mark(this.#marked);
  }

  textOf(unit: number): UnitText<Run> | undefined {
    return this.#shownAt(unit)?.text;
  }

  mapOf(unit: number): TextMap | undefined {
    const map = this.#shownAt(unit)?.map();
    return map?.isEmpty ? undefined : map;
  }

  /** The next unit that is shown, or the one before; nothing at the document's end. */
  unitBeside(unit: number, step: 1 | -1): number | undefined {
    const { unitCount, hasPlace } = this.#hooks;
    for (let next = unit + step; next >= 0 && next < unitCount(); next += step) {
      if (hasPlace(next)) return next;
    }
    return undefined;
  }

  /** Whether the text of a unit will be on the page once somebody goes there. */
  isAwaited(unit: number): boolean {
    return !this.textOf(unit) && !this.#hooks.slots().get(unit)?.hasFailed;
  }

  /** Where the text of a unit is entered on the way forward, or on the way back. */
  entryOf(unit: number, step: 1 | -1): TextPlace {
    const text = this.textOf(unit);
    const run = text?.properEdge(step > 0 ? -1 : 1) ?? -1;
    const { length } = text?.runs[run]?.text ?? "";
    if (run < 0) return { unit, run: step > 0 ? 0 : Number.POSITIVE_INFINITY, letter: 0 };
    return { unit, run, letter: step > 0 ? 0 : length };
  }

  /** The place that a pointer means, also beside all text. */
  placeAt({ x, y }: Point, wanted: "gap" | "letter" = "gap"): TextPlace | undefined {
    let nearest: { readonly unit: number; readonly box: DOMRect } | undefined;
    let least = Number.POSITIVE_INFINITY;
    for (const [unit, { wrapper }] of this.#hooks.slots()) {
      const box = wrapper.getBoundingClientRect();
      const away = Math.max(box.top - y, 0, y - box.bottom);
      if (away < least) [nearest, least] = [{ unit, box }, away];
    }
    if (!nearest) return undefined;
    const { unit, box } = nearest;
    const point = { x: (x - box.left) / box.width, y: (y - box.top) / box.height };
    const { text } = this.#shownAt(unit) ?? {};
    // Who has begun in the text means a header only when pointing right at it.
    const isProper =
      this.#anchor && this.#asideAt(this.#anchor.start) === undefined && this.#focus !== undefined;
    const isMeant = (run: number) => !isProper || text?.asideOf({ run, letter: 0 }) === undefined;
    const place = this.mapOf(unit)?.placeAt(point, isMeant, wanted);
    if (place) return { unit, ...place };
    return { unit, run: point.y < 0.5 ? 0 : Number.POSITIVE_INFINITY, letter: 0 };
  }

  begin(place: TextPlace, grain: TextGrain): void {
    const anchor = this.#around(place, grain);
    this.#anchor = anchor;
    this.#focus = anchor.end;
    this.#select(anchor);
  }

  /** Moves the end that the reader holds. */
  extend(place: TextPlace, grain: TextGrain = "letter"): void {
    const anchor = this.#anchor ?? { start: place, end: place };
    const there = this.#around(place, grain);
    this.#anchor = anchor;
    this.#focus = comparePlaces(there.start, anchor.start) < 0 ? there.start : there.end;
    this.#select(joinRanges(anchor, there));
  }

  selectAll(): void {
    this.#anchor = { start: wholeDocument.start, end: wholeDocument.start };
    this.#focus = wholeDocument.end;
    this.#select(wholeDocument);
  }

  /** Brings the end that the reader holds into view. */
  revealFocus(): void {
    const { focus } = this;
    this.#isFocusAwaited = !this.#scrollToFocus();
    if (focus && this.#isFocusAwaited) this.#hooks.reveal(focus.unit);
  }

  clear(): void {
    this.#forget();
    this.#marks.mark(undefined, undefined);
  }

  destroy(): void {
    this.#listeners.abort();
    this.clear();
  }

  /** Nothing happens while the text around it isn't on the page. */
  #scrollToFocus(): boolean {
    const { focus } = this;
    const slot = focus && this.#hooks.slots().get(focus.unit);
    const element = slot?.textLayer && runElement(slot.textLayer, focus!.run);
    element?.scrollIntoView({ block: "nearest", inline: "nearest" });
    return element !== undefined;
  }

  #shownAt(unit: number): ShownText<Run> | undefined {
    const slot = this.#hooks.slots().get(unit);
    const shown = slot && this.#shown.get(slot);
    return shown?.unit === unit ? shown : undefined;
  }

  #asideAt(place: TextPlace): string | undefined {
    return this.textOf(place.unit)?.asideOf(place);
  }

  #around(place: TextPlace, grain: TextGrain): TextRange {
    const { unit } = place;
    const [start, end] = this.textOf(unit)?.around(place, grain) ?? [place, place];
    const range = { start: { unit, ...start }, end: { unit, ...end } };
    if (grain !== "passage" || this.#asideAt(place) !== undefined) return range;
    return { start: this.#passageEdge(range.start, -1), end: this.#passageEdge(range.end, 1) };
  }

  /** A paragraph may have begun on the page before, and go on on the next. */
  #passageEdge(edge: TextPlace, step: 1 | -1): TextPlace {
    const unit = this.unitBeside(edge.unit, step) ?? -1;
    const [own, other] = [this.textOf(edge.unit), this.textOf(unit)];
    if (!own || !other || own.properEdge(step) !== edge.run) return edge;
    const run = other.properEdge(step > 0 ? -1 : 1);
    const [near, far] = [own.runs[edge.run], other.runs[run]];
    if (!near || !far) return edge;
    const pair = step > 0 ? ([near, far] as const) : ([far, near] as const);
    if (this.#hooks.reading.textBetween(...pair) !== "") return edge;
    const [start, end] = other.around({ run, letter: 0 }, "passage");
    return this.#passageEdge({ unit, ...(step > 0 ? end : start) }, step);
  }

  #select({ start, end }: TextRange): void {
    this.#stopReading();
    this.#isFocusAwaited = false;
    const isNothing = comparePlaces(start, end) === 0;
    const previous = this.#marked;
    const asideOf = (place: TextPlace, known?: TextPlace, aside?: string) =>
      this.textOf(place.unit)
        ? this.#asideAt(place)
        : known && comparePlaces(place, known) === 0
          ? aside
          : undefined;
    this.#marked = isNothing
      ? undefined
      : {
          start,
          end,
          startsAside: asideOf(start, previous?.start, previous?.startsAside),
          endsAside: asideOf(end, previous?.end, previous?.endsAside),
        };
    if (!this.#marked) {
      this.#marks.mark(undefined, undefined);
      this.#setMarginsSelectable(true);
      return;
    }
    this.#mark(this.#marked);
    if (this.#isOnPage(this.#marked)) return;
    this.#readingTimer = setTimeout(() => this.#readAll(), READING_DELAY_MS);
  }

  #mark(marked: MarkedText): void {
    const { start, end } = marked;
    const layers = [...this.#hooks.slots()]
      .filter(([unit]) => unit >= start.unit && unit <= end.unit)
      .toSorted(([one], [other]) => one - other)
      .flatMap(([unit, { textLayer: element }]) => {
        const runs = this.textOf(unit)?.runs;
        return element?.firstChild && runs && runs.length > 0 ? { unit, element, runs } : [];
      });
    this.#setMarginsSelectable(false);
    for (const { unit, element } of layers) {
      this.#marks.leaveOut(element, (aside) => !isMarkedAside(marked, unit, aside));
    }
    const [first, last] = [layers[0], layers.at(-1)];
    this.#marks.mark(
      first && { ...first, from: first.unit === start.unit ? start : undefined },
      last && { ...last, to: last.unit === end.unit ? end : undefined },
    );
  }

  /** Comments stand between the pages, and are no part of the text. */
  #setMarginsSelectable(isSelectable: boolean): void {
    for (const { comments } of this.#hooks.slots().values()) {
      if (comments.margin) comments.margin.style.userSelect = isSelectable ? "" : "none";
    }
  }

  #forget(): void {
    this.#stopReading();
    this.#anchor = undefined;
    this.#focus = undefined;
    this.#marked = undefined;
    this.#setMarginsSelectable(true);
  }

  #stopReading(): void {
    clearTimeout(this.#readingTimer);
    this.#reading = undefined;
    this.#read = undefined;
  }

  #markedUnits({ start, end }: TextRange): number[] {
    const first = Math.max(0, start.unit);
    const count = Math.min(end.unit + 1, this.#hooks.unitCount()) - first;
    return Array.from({ length: Math.max(0, count) }, (_, index) => first + index).filter((unit) =>
      this.#hooks.hasPlace(unit),
    );
  }

  #isOnPage(marked: MarkedText): boolean {
    return (
      marked.end.unit < this.#hooks.unitCount() &&
      this.#markedUnits(marked).every((unit) => this.textOf(unit) !== undefined)
    );
  }

  /** Nothing when some of the marked text has to be read first. */
  #copyOfPage(): Copy | undefined {
    const marked = this.#marked;
    if (!marked || !this.#isOnPage(marked)) return undefined;
    const copied = new CopiedText(marked, this.#hooks.reading, this.#hooks.looksOf);
    for (const unit of this.#markedUnits(marked)) copied.add(unit, this.textOf(unit)!);
    return copied.end();
  }

  /** Nothing when something else has been marked meanwhile. */
  #readAll(): Promise<Copy | undefined> {
    const reading = this.#reading ?? this.#readMarked();
    this.#reading = reading;
    reading.catch((error) => {
      if (this.#reading === reading) this.#reading = undefined;
      this.#hooks.reportError(error);
    });
    return reading;
  }

  async #readMarked(): Promise<Copy | undefined> {
    const marked = this.#marked;
    if (!marked) return undefined;
    const { reading, whenComplete, looksOf } = this.#hooks;
    if (marked.end.unit >= this.#hooks.unitCount()) await whenComplete();
    const units = this.#markedUnits(marked);
    const hasLooks = units.length <= MOST_WITH_LOOKS;
    const copied = new CopiedText(marked, reading, hasLooks ? looksOf : () => undefined);
    const pause = pauses();
    for (const unit of units) {
      if (marked !== this.#marked) return undefined;
      const text = this.textOf(unit) ?? { runs: await this.#hooks.readRuns(unit, hasLooks) };
      copied.add(unit, text);
      await pause();
    }
    if (marked !== this.#marked) return undefined;
    this.#read = copied.end();
    return this.#read;
  }

  #onCopy(event: ClipboardEvent): void {
    const { wrapper } = this.#hooks;
    const { target } = event;
    const isHere = target === wrapper.ownerDocument.body || wrapper.contains(target as Node | null);
    if (event.defaultPrevented || !this.#marked || !isHere) return;
    event.preventDefault();
    const copy = this.#copy;
    if (copy) {
      // Pages without text leave what was copied before.
      if (copy.text !== "") event.clipboardData?.setData("text/plain", copy.text);
      if (copy.html !== "") event.clipboardData?.setData("text/html", copy.html);
      return;
    }
    this.#readAll().then(
      (read) => {
        if (read === undefined) return;
        const isCopied = askForCopy(wrapper.ownerDocument, (again) => this.#onCopy(again));
        if (!isCopied) this.#hooks.onLateCopy();
      },
      () => {},
    );
  }
}
