// The text of a draft while it is typed, composed and undone, with its mentions kept
// true all the while.

import { placeAfterChange } from "@orvane/protocol/changed-words";
import type { ComposerMention } from "@orvane/protocol/records/drafts";
import { type ChangeEvent, useEffect, useLayoutEffect, useRef, useState } from "react";
import { useLatest } from "../../data/latest.ts";
import { keepWithText, writeInto } from "../../design/typing-undo.ts";
import { useCaretTracking } from "./caret-tracking.ts";
import type { Span } from "./highlight-overlay.tsx";
import {
  type MentionRanges,
  mentionRangeAtCaret,
  remapMentionRanges,
  shiftMentionRanges,
  snapCaretOutOfMention,
  validMentionRanges,
} from "./mention-edits.ts";

const deletions = {
  deleteContentBackward: "backspace",
  deleteContentForward: "delete",
} as const;

/** Whoever has typed nothing for so long may have gone on at another computer. */
export const WRITING_MS = 5000;

export type DraftText = ReturnType<typeof useDraftText>;

/** `onCaretMove` hears of moves that no typing has caused. */
export function useDraftText(
  first: { readonly text: string; readonly ranges: MentionRanges },
  onCaretMove: () => void,
) {
  const area = useRef<HTMLTextAreaElement>(null);
  const [text, setText] = useState(first.text);
  const [ranges, setRanges] = useState(first.ranges);
  const [caret, setCaret] = useState(text.length);
  const [composition, setComposition] = useState<Span | null>(null);
  const compositionBase = useRef<{ readonly start: number; readonly length: number }>(undefined);
  /** A mention that the next change of the text brings. */
  const arriving = useRef<ComposerMention>(undefined);
  /** The mentions of the text that undo or redo is about to bring back. */
  const returning = useRef<MentionRanges>(undefined);
  const now = useRef({ text, ranges });
  now.current = { text, ranges };

  // The page begins before a text that was kept; people go on behind it.
  useLayoutEffect(() => {
    const element = area.current;
    if (!element) return;
    const end = now.current.text.length;
    element.setSelectionRange(end, end);
    keepWithText(element, () => {
      const { ranges: kept } = now.current;
      return () => {
        returning.current = kept;
      };
    });
  }, []);

  /** Where the caret goes once the text has changed under it. */
  const caretWanted = useRef<Parameters<HTMLTextAreaElement["setSelectionRange"]>>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new text is what moves the caret
  useLayoutEffect(() => {
    const wanted = caretWanted.current;
    caretWanted.current = undefined;
    if (wanted) area.current?.setSelectionRange(...wanted);
  }, [text]);
  /** The text is about to change, and not by typing. What is selected stays so, where it is then. */
  const holdCaret = (placeAfter: (position: number) => number) => {
    const element = area.current;
    if (!element) return;
    const { selectionStart, selectionEnd, selectionDirection } = element;
    caretWanted.current = [
      placeAfter(selectionStart),
      placeAfter(selectionEnd),
      selectionDirection,
    ];
  };

  const typedAt = useRef(Number.NEGATIVE_INFINITY);
  const isWriting = () => document.hasFocus() && performance.now() - typedAt.current < WRITING_MS;
  /**
   * Whoever is writing goes on beside the same words when others come to stand around these, and behind
   * their own last letter when that has gone on from `common`.
   */
  const holdPlace = (next: string, common: string) => {
    const own = now.current.text;
    const element = area.current;
    if (own === "" || next === own || document.activeElement !== element) return;
    if (own !== common) {
      const added = next.length - own.length;
      holdCaret((position) => position + (position < common.length ? 0 : added));
      return;
    }
    const isContinued = next.startsWith(own) && next.charAt(own.length) !== "\n";
    // Whoever comes back from another window or computer goes on behind what they wrote there.
    if ((isWriting() && !isContinued) || element?.selectionEnd !== own.length)
      holdCaret(placeAfterChange(own, next));
  };

  const commit = (nextText: string, nextRanges: MentionRanges) => {
    setText(nextText);
    setRanges(nextRanges);
    now.current = { text: nextText, ranges: nextRanges };
  };
  const focusAt = (position?: number) => {
    requestAnimationFrame(() => {
      area.current?.focus();
      if (position !== undefined) area.current?.setSelectionRange(position, position);
    });
  };
  const replace = (nextText: string, nextRanges: MentionRanges) => {
    commit(nextText, nextRanges);
    setCaret(nextText.length);
    focusAt(nextText.length);
  };
  /** An edit that can be undone. */
  const edit = (start: number, end: number, inserted: string, mention?: ComposerMention) => {
    const element = area.current;
    if (!element) return;
    arriving.current = mention;
    if (writeInto(element, inserted, [start, end])) return;
    arriving.current = undefined;
    const before = now.current;
    const after = before.text.slice(0, start) + inserted + before.text.slice(end);
    const shifted = shiftMentionRanges(before.ranges, { a: start, b: end, n: inserted.length });
    commit(after, validMentionRanges(after, mention ? [...shifted, mention] : shifted));
    focusAt(start + inserted.length);
  };

  const isComposing = () => compositionBase.current !== undefined;
  const awaiting = useRef<(() => void)[]>([]);
  /** An input method whose text changes under it writes its word twice. */
  const whenComposed = (change: () => void) => {
    if (isComposing()) awaiting.current.push(change);
    else change();
  };

  const onChange = ({ target }: ChangeEvent<HTMLTextAreaElement>) => {
    typedAt.current = performance.now();
    const { value, selectionEnd } = target;
    let next =
      returning.current ??
      remapMentionRanges(now.current.text, value, now.current.ranges, selectionEnd);
    returning.current = undefined;
    if (arriving.current) {
      next = validMentionRanges(value, [...next, arriving.current]);
      arriving.current = undefined;
    }
    const base = compositionBase.current;
    commit(value, next);
    if (base)
      setComposition({
        start: base.start,
        end: base.start + Math.max(0, value.length - base.length),
      });
    setCaret(selectionEnd);
  };
  const onCompositionStart = () => {
    const { selectionStart = 0, selectionEnd = 0 } = area.current ?? {};
    compositionBase.current = {
      start: selectionStart,
      length: text.length - (selectionEnd - selectionStart),
    };
    setComposition({ start: selectionStart, end: selectionStart });
  };
  const onCompositionEnd = useLatest(() => {
    compositionBase.current = undefined;
    setComposition(null);
    setTimeout(() => {
      // The next word may have begun already.
      if (!isComposing()) for (const change of awaiting.current.splice(0)) change();
    });
  });
  // The browser doesn't tell it of a box that goes.
  useEffect(() => onCompositionEnd, [onCompositionEnd]);

  useCaretTracking(area, {
    isComposing,
    snap: (position) => snapCaretOutOfMention(text, ranges, position),
    onMove: (position) => {
      if (position === caret || area.current?.value !== text) return;
      setCaret(position);
      onCaretMove();
    },
  });

  // React has no event for what is about to be typed.
  const onBeforeInput = useLatest((event: InputEvent) => {
    const direction = deletions[event.inputType as keyof typeof deletions];
    const element = area.current;
    if (!direction || !element || isComposing()) return;
    if (element.selectionStart !== element.selectionEnd) return;
    const span = mentionRangeAtCaret(text, ranges, element.selectionEnd, direction);
    if (!span) return;
    event.preventDefault();
    edit(span.start, span.end, "");
  });
  useEffect(() => {
    const element = area.current;
    element?.addEventListener("beforeinput", onBeforeInput);
    return () => element?.removeEventListener("beforeinput", onBeforeInput);
  }, [onBeforeInput]);

  return {
    area,
    text,
    ranges,
    caret,
    setCaret,
    composition,
    /** The text as it is by now, drawn or not. */
    latest: () => now.current,
    commit,
    replace,
    edit,
    focusAt,
    holdCaret,
    holdPlace,
    isWriting,
    whenComposed,
    handlers: { onChange, onCompositionStart, onCompositionEnd },
    /** Who comes back from another window may have gone on there. */
    left: () => {
      typedAt.current = Number.NEGATIVE_INFINITY;
    },
  };
}
