// The text of a draft while it is typed, composed and undone, with its mentions kept
// true all the while.

import { placeAfterChange } from "@orvane/protocol/changed-words";
import {
  type MentionRanges,
  shiftMentionRanges,
  validMentionRanges,
} from "@orvane/protocol/mention-ranges";
import type { ComposerMention } from "@orvane/protocol/records/drafts";
import {
  type ChangeEvent,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from "react";
import { useLatest } from "../../data/latest.ts";
import { keepWithText, writeInto } from "../../design/typing-undo.ts";
import { useCaretTracking } from "./caret-tracking.ts";
import { contentJoined, type DraftContent, type DraftPlace } from "./draft-content.ts";
import type { Drafts } from "./drafts.ts";
import type { Span } from "./highlight-overlay.tsx";
import { mentionRangeAtCaret, remapMentionRanges, snapCaretOutOfMention } from "./mention-edits.ts";

const deletions = {
  deleteContentBackward: "backspace",
  deleteContentForward: "delete",
} as const;

export type DraftText = ReturnType<typeof useDraftText>;

/** `onCaretMove` hears of moves that no typing has caused. */
export function useDraftText(place: DraftPlace, drafts: Drafts, onCaretMove: () => void) {
  const { convStreamId: id } = place;
  const area = useRef<HTMLTextAreaElement>(null);
  /**
   * What the field holds while an input method composes: one whose text changes under it writes its
   * word twice. The draft goes on all the same, with what is composed.
   */
  const held = useRef<DraftContent>(undefined);
  const latest = useLatest(() => held.current ?? drafts.read(id));
  const holdPlace = useLatest(() => holdCaretFor(latest().text));
  const { text, ranges } = useSyncExternalStore(
    useCallback(
      (listener) =>
        drafts.subscribe(() => {
          holdPlace();
          listener();
        }),
      [drafts, holdPlace],
    ),
    latest,
  );
  const [, drawAgain] = useState({});
  const [caret, setCaret] = useState(text.length);
  const [composition, setComposition] = useState<Span | null>(null);
  const compositionBase = useRef<{ readonly start: number; readonly length: number }>(undefined);
  /** A mention that the next change of the text brings. */
  const arriving = useRef<ComposerMention>(undefined);
  /** The mentions of the text that undo or redo is about to bring back. */
  const returning = useRef<MentionRanges>(undefined);

  // The page begins before a text that was kept; people go on behind it.
  useLayoutEffect(() => {
    const element = area.current;
    if (!element) return;
    const end = latest().text.length;
    element.setSelectionRange(end, end);
    keepWithText(element, () => {
      const { ranges: kept } = latest();
      return () => {
        returning.current = kept;
      };
    });
  }, [latest]);

  /** Where the caret goes once the text has changed under it. */
  const caretWanted = useRef<Parameters<HTMLTextAreaElement["setSelectionRange"]>>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new text is what moves the caret
  useLayoutEffect(() => {
    const wanted = caretWanted.current;
    caretWanted.current = undefined;
    if (wanted) area.current?.setSelectionRange(...wanted);
  }, [text]);
  /**
   * The text is about to change, and maybe not by typing. Whoever is writing goes on beside the same
   * words then, and what is selected stays so.
   */
  const holdCaretFor = (next: string) => {
    const element = area.current;
    if (!element || document.activeElement !== element) return;
    const { value: own, selectionStart, selectionEnd, selectionDirection } = element;
    if (own === "" || next === own) return;
    const isContinued = next.startsWith(own) && next.charAt(own.length) !== "\n";
    // Whoever comes back from another window or computer goes on behind what they wrote there.
    if (selectionEnd === own.length && (isContinued || !drafts.isWriting(id))) return;
    const placeOf = placeAfterChange(own, next);
    caretWanted.current = [placeOf(selectionStart), placeOf(selectionEnd), selectionDirection];
  };

  const commit = (nextText: string, nextRanges: MentionRanges) => {
    const before = latest();
    const next = { ...before, text: nextText, ranges: nextRanges };
    const draft = contentJoined(drafts.read(id), before, next);
    if (held.current) held.current = next;
    drafts.write(place, draft);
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
    const before = latest();
    const after = before.text.slice(0, start) + inserted + before.text.slice(end);
    const shifted = shiftMentionRanges(before.ranges, { a: start, b: end, n: inserted.length });
    commit(after, validMentionRanges(after, mention ? [...shifted, mention] : shifted));
    focusAt(start + inserted.length);
  };

  const isComposing = () => compositionBase.current !== undefined;

  const onChange = ({ target }: ChangeEvent<HTMLTextAreaElement>) => {
    const { value, selectionEnd } = target;
    let next =
      returning.current ?? remapMentionRanges(latest().text, value, latest().ranges, selectionEnd);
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
    held.current = latest();
    setComposition({ start: selectionStart, end: selectionStart });
  };
  const onCompositionEnd = () => {
    compositionBase.current = undefined;
    setComposition(null);
    setTimeout(() => {
      // The next word may have begun already.
      if (isComposing()) return;
      held.current = undefined;
      holdPlace();
      drawAgain({});
    });
  };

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
    latest,
    commit,
    replace,
    edit,
    focusAt,
    handlers: { onChange, onCompositionStart, onCompositionEnd },
  };
}
