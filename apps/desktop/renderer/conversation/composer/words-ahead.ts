// Somebody has chosen a conversation, and writes before it is there. A field out of sight takes
// the words, with all that a field can: corrections, words composed of several keys, and what is
// pasted. Once the conversation shows they go into its composer. If another place is chosen
// first they are kept for the one that they were written for, and nothing is sent.

import { focusWhatShows, isCovered, moveFocusQuietly } from "../../design/focus.ts";
import { isComposingText } from "../../design/keys.ts";
import { takesKeys } from "../../design/stray-keys.ts";
import { writeInto } from "../../design/typing-undo.ts";
import { layOver, putOutOfSight } from "./laid-over.ts";
import { filesFromClipboard, isLongPastedText } from "./pasted-files.ts";

export interface PlaceAhead {
  /** Whether somebody has chosen another place since. */
  readonly isLeft: () => boolean;
  /** Whether its composer is still to come. */
  readonly isAwaited: () => boolean;
  /** Where its messages are written, as soon as that is possible. */
  readonly composer: () => HTMLTextAreaElement | null;
}

export interface WrittenAhead {
  readonly text: string;
  /** Files, and texts so long that they become one. */
  readonly pasted: readonly DataTransfer[];
}

type SendAhead = (message: WrittenAhead) => boolean;
const senders = new WeakMap<HTMLTextAreaElement, SendAhead>();

/** How a composer sends a message beside the draft that it has. False: it belongs to the draft. */
export function sendsAhead(composer: HTMLTextAreaElement, send: SendAhead): void {
  senders.set(composer, send);
}

interface WordsAheadOptions<Place> {
  readonly label: string;
  /** Whether somebody who types there is on the way to a place. */
  readonly isAwaited: (focused: Element | null) => boolean;
  /** That place. */
  readonly place: (focused: Element | null) => Place;
  readonly keep: (place: Place, words: string, files: readonly File[]) => void;
}

/** A conversation that isn't there by then may never be. */
const LATEST_MS = 15_000;

/** Whoever has composed a word is likely to begin the next one within this time. */
const NEXT_WORD_MS = 400;

/** A screen reader whose field is gone looks for another by itself, and doesn't say which. */
const MISSED_MS = 1000;

/** A page that nobody sees has no frames. */
const nextFrame = () =>
  new Promise<void>((resolve) => {
    requestAnimationFrame(() => resolve());
    setTimeout(resolve, 100);
  });

/**
 * Resolves when the page has heard all that was typed while it was busy. An input method that has
 * begun a word forgets it if the focus moves before the page knows of it.
 */
const allHeard = () => scheduler.postTask(() => undefined, { priority: "background" });

/** The clipboard can be read only while its event lasts. */
function copyOf(pasted: DataTransfer): DataTransfer {
  const copy = new DataTransfer();
  for (const type of pasted.types) if (type !== "Files") copy.setData(type, pasted.getData(type));
  for (const file of pasted.files) copy.items.add(file);
  return copy;
}

function paste(composer: HTMLTextAreaElement, clipboardData: DataTransfer): void {
  const event = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
  if (composer.dispatchEvent(event)) writeInto(composer, clipboardData.getData("text/plain"));
}

export class WordsAhead<Place extends PlaceAhead> {
  readonly #options: WordsAheadOptions<Place>;
  readonly #field = document.createElement("textarea");
  #place: Place | null = null;
  #since = 0;
  /** Each was ended with Enter. What is written behind them is in the field. */
  #messages: WrittenAhead[] = [];
  #pasted: DataTransfer[] = [];
  /** Typed for the same place before all that, in another window. */
  #before = "";
  /** An Enter whose text is in the composer, and drawn a frame later. */
  #isEnterDue = false;
  /**
   * An Enter sends what was typed for it, and no draft that was there before, which nobody has
   * seen.
   */
  #hasDraft: boolean | undefined;
  /** Its composer has refused a message. */
  #isKept = false;
  #isWaiting = false;
  #composedAt = Number.NEGATIVE_INFINITY;
  /** Had the focus before the field took it. */
  #origin: Element | null = null;

  constructor(options: WordsAheadOptions<Place>) {
    this.#options = options;
    const field = this.#field;
    field.ariaLabel = options.label;
    field.tabIndex = -1;
    field.dataset.ahead = "";
    field.className =
      "pointer-events-none fixed bottom-0 left-1/2 h-12 w-60 resize-none opacity-0 outline-none";
    field.addEventListener("focus", ({ relatedTarget }) => {
      this.#origin = relatedTarget as Element | null;
      this.#begin(field);
    });
    // It may still have the focus when the place has been reached or left.
    for (const name of ["beforeinput", "paste"])
      field.addEventListener(name, () => this.#begin(field));
    field.addEventListener("keydown", (event) => this.#leaveByTab(event));
    field.addEventListener("keypress", (event) => {
      if (event.key !== "Enter" || event.shiftKey) return;
      event.preventDefault();
      if (field.value || this.#pasted.length > 0) this.#messages.push(this.#takeField());
    });
    field.addEventListener("compositionend", () => {
      this.#composedAt = performance.now();
    });
    field.addEventListener("paste", (event) => {
      const data = event.clipboardData;
      const becomesFile = isLongPastedText(data?.getData("text/plain") ?? "");
      if (!data || !(becomesFile || filesFromClipboard(data, []).length > 0)) return;
      event.preventDefault();
      this.#pasted.push(copyOf(data));
    });
  }

  /** The field, if whoever types there is ahead of the place that they write for. */
  standIn = (focused: Element | null): HTMLTextAreaElement | null => {
    // What was written before goes in first.
    const isBehind = this.#hasWords() && focused === this.#place?.composer();
    if (!isBehind && !this.#options.isAwaited(focused)) return null;
    this.#begin(focused);
    return this.#field;
  };

  /** To be called whenever somebody may have chosen another place. */
  look(): void {
    if (this.#place?.isLeft()) this.keep();
    const focused = document.activeElement;
    const isFree = focused?.matches("[data-composer]") === true || !takesKeys(focused);
    if (!(isFree || focused === this.#field) || isCovered()) return;
    // A field must have the focus before the first key of a composed word.
    if (this.#options.isAwaited(focused)) this.standIn(focused)?.focus({ preventScroll: true });
  }

  addBefore(words: string): void {
    this.#begin(document.activeElement);
    this.#before += words;
  }

  /** Gives what waits to the place that it was written for. Nothing is sent. */
  keep(): void {
    const place = this.#place;
    const written = [...this.#messages, this.#takeField()].map((one) => this.#withBefore(one));
    this.#forget();
    const files: File[] = [];
    const wordsOf = (data: DataTransfer) => {
      const names = files.map(({ name }) => name);
      const pasted = filesFromClipboard(data, names);
      files.push(...pasted);
      return pasted.length > 0 ? "" : data.getData("text/plain");
    };
    const words = written.map(({ text, pasted }) => text + pasted.map(wordsOf).join("")).join("\n");
    if (place && (words || files.length > 0)) this.#options.keep(place, words, files);
  }

  dispose(): void {
    this.#forget();
    this.#field.remove();
  }

  #hasWords(): boolean {
    const isWritten = this.#field.value !== "" || this.#pasted.length > 0;
    return isWritten || this.#before !== "" || this.#messages.length > 0 || this.#isEnterDue;
  }

  /** To be called for whatever goes first. */
  #withBefore(written: WrittenAhead): WrittenAhead {
    const text = this.#before + written.text;
    this.#before = "";
    return { ...written, text };
  }

  #takeField(): WrittenAhead {
    const written = { text: this.#field.value, pasted: this.#pasted };
    this.#field.value = "";
    this.#pasted = [];
    return written;
  }

  #forget(): void {
    putOutOfSight(this.#field);
    this.#place = null;
    this.#messages = [];
    this.#before = "";
    this.#isEnterDue = false;
    this.#hasDraft = undefined;
    this.#isKept = false;
  }

  #begin(focused: Element | null): void {
    if (this.#place) return;
    this.#place = this.#options.place(focused);
    this.#since = performance.now();
    if (!this.#isWaiting) void this.#wait();
  }

  /** Where the key leads to depends on the message box, and not on where this field lies. */
  #leaveByTab(event: KeyboardEvent): void {
    const composer = this.#place?.composer();
    if (event.key !== "Tab" || !composer || this.#messages.length > 0) return;
    this.#hand(composer);
    if (!composer.dispatchEvent(new KeyboardEvent("keydown", event))) event.preventDefault();
  }

  async #wait(): Promise<void> {
    this.#isWaiting = true;
    // Screen readers would come upon it as a second message box, so it is there only meanwhile.
    document.body.append(this.#field);
    while (this.#place) {
      await nextFrame();
      const drawn = this.#place?.composer();
      await allHeard();
      if (!this.#isComposing()) this.#step(drawn);
      else if (drawn && document.activeElement === this.#field) layOver(this.#field, drawn);
    }
    this.#isWaiting = false;
    this.#leave();
  }

  /** An input method forgets what it was just given if the focus moves, also between two words. */
  #isComposing(): boolean {
    const isEnded = this.#isEnterDue || this.#messages.length > 0;
    const isHere = document.activeElement === this.#field && !isEnded;
    return isComposingText() || (isHere && performance.now() - this.#composedAt < NEXT_WORD_MS);
  }

  /** What is typed from here on is for no place that comes later. */
  #leave(): void {
    if (document.activeElement === this.#field) {
      this.#field.blur();
      // A place without a composer leaves people in the list from which they chose it.
      if (this.#origin?.isConnected) (this.#origin as HTMLElement).focus({ preventScroll: true });
      else focusWhatShows();
    }
    setTimeout(() => this.#isWaiting || this.#field.remove(), MISSED_MS);
  }

  /** A composer that came after `drawn` is the next step's. */
  #step(drawn: HTMLTextAreaElement | null | undefined): void {
    const composer = this.#place?.composer();
    const isLate = performance.now() - this.#since > LATEST_MS;
    if (this.#place?.isLeft()) this.keep();
    else if (composer) {
      if (composer === drawn) this.#hand(composer);
    } else if (isLate || this.#place?.isAwaited() === false) this.keep();
  }

  #isSentBeside(composer: HTMLTextAreaElement, message: WrittenAhead): boolean {
    if (!this.#hasDraft) return false;
    this.#isKept ||= senders.get(composer)?.(message) !== true;
    return !this.#isKept;
  }

  /** One step a frame: what is written is drawn before it is sent. */
  #hand(composer: HTMLTextAreaElement): void {
    putOutOfSight(this.#field);
    const focused = document.activeElement as HTMLElement | null;
    const isFree = focused === null || focused.closest("[data-closed]") !== null;
    const isElsewhere = !isFree && ![this.#field, composer, document.body].includes(focused);
    const hand = () => {
      composer.focus({ preventScroll: true });
      if (document.activeElement !== composer) return;
      const isDone = this.#handNext(composer);
      if (isElsewhere || !isDone) focused?.focus({ preventScroll: true });
    };
    // Whoever has gone on to something else stays there. Heard of, that would select the text of a
    // field, for the next letter to replace.
    if (isElsewhere) moveFocusQuietly(hand);
    else hand();
  }

  /** Answers whether that was all. */
  #handNext(composer: HTMLTextAreaElement): boolean {
    this.#hasDraft ??= composer.dataset.begun !== undefined;
    const isDone = !this.#isEnterDue && this.#messages.length === 0;
    if (this.#isEnterDue) {
      this.#isEnterDue = false;
      const enter = { key: "Enter", bubbles: true, cancelable: true };
      composer.dispatchEvent(new KeyboardEvent("keydown", enter));
    } else {
      const next = this.#messages.shift();
      const message = next && this.#withBefore(next);
      if (!message || !this.#isSentBeside(composer, message)) {
        const { text, pasted } = message ?? this.#withBefore(this.#takeField());
        for (const data of pasted) paste(composer, data);
        const line = message && this.#isKept ? `${text}\n` : text;
        if (line) writeInto(composer, line);
        this.#isEnterDue = message !== undefined && !this.#isKept;
      }
    }
    if (isDone) this.#forget();
    return isDone;
  }
}
