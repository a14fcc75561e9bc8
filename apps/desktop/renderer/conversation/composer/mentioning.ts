// Naming somebody in a message: whom the text at the caret may mean while the user types it, and
// what a choice writes.

import { type KeyboardEvent, useMemo, useState } from "react";
import { useUnclearNames } from "../../data/unclear-names.ts";
import { useWorkspaceIdentity } from "../../data/workspace.ts";
import { useI18n } from "../../i18n/provider.tsx";
import type { DraftText } from "./draft-text.ts";
import {
  allMentionWord,
  type ComposerSurface,
  findMentionQuery,
  isGroupLikeKind,
  type MentionCandidate,
  type MentionMember,
  mentionCandidates,
} from "./mention-query.ts";

interface MentioningOptions {
  readonly surface: ComposerSurface;
  readonly members: readonly MentionMember[];
  readonly canMentionAll: boolean;
  readonly draft: DraftText;
  /** Once the list has gone away, it stays away until the text changes. */
  readonly isOffered: boolean;
  readonly setIsOffered: (isOffered: boolean) => void;
}

/**
 * Finds the query at the caret, turns it into candidates, and gives the composer what it needs to
 * draw the list and drive it by keys. An empty `candidates` means that no list is open, and
 * `press` and `takesKey` rely on that.
 */
export function useMentioning(place: MentioningOptions) {
  const { surface, members, canMentionAll, draft, isOffered, setIsOffered } = place;
  const { area, text, ranges, caret } = draft;
  const { t, locale } = useI18n();
  const viewerId = useWorkspaceIdentity()?.user_id;
  const unclearNames = useUnclearNames();
  const [activeIndex, setActiveIndex] = useState(0);
  const isTyping = isOffered && isGroupLikeKind(surface);
  const query = useMemo(
    () => (isTyping ? findMentionQuery(text, caret, ranges) : null),
    [isTyping, text, caret, ranges],
  );
  const labels = {
    agent: t("settings.chat.badge_agent"),
    human: t("settings.chat.badge_human"),
    all: t("settings.chat.group_mention_all"),
    allHint: t("desktop.composer.mention_all_hint"),
  };
  const options = { members, unclearNames, viewerId, canMentionAll, locale, labels };
  const candidates = query ? mentionCandidates(surface, query.query, options) : [];

  // The array is new on each drawing, so the lists are compared by what they hold.
  const shown = candidates.map(({ kind, id }) => `${kind}:${id}`).join();
  const [lastShown, setLastShown] = useState(shown);
  // Set while drawing, so React starts over before anything shows and an old index never marks
  // somebody in a new list. `lastShown` must be set too, or this would repeat without end.
  if (lastShown !== shown) {
    setLastShown(shown);
    setActiveIndex(0);
  }

  const insert = (candidate: MentionCandidate | undefined) => {
    if (!candidate) return;
    const { kind, id, name: shownName } = candidate;
    const found = findMentionQuery(text, caret, ranges);
    if (!found) return;
    // Everyone is written as a word for the locale, not as the label in the list.
    const name = kind === "all" ? allMentionWord(locale) : shownName;
    const offset = found.triggerOffset;
    // The length counts the "@" but not the blank written after the name: 5 for Anna.
    const mention = { type: "mention", kind, id, name, offset, length: name.length + 1 } as const;
    draft.edit(offset, caret, `@${name} `, mention);
    setIsOffered(false);
  };
  /** The button that offers everybody writes an "@", unless there is one. */
  const press = () => {
    const element = area.current;
    // While the list is open, the button closes it.
    if (candidates.length > 0 || !element) {
      setIsOffered(false);
      return;
    }
    element.focus();
    // Read from the field itself, once it has the focus. A selection never counts as a query; the
    // "@" replaces it.
    const { selectionStart, selectionEnd } = element;
    const hasQuery =
      selectionStart === selectionEnd && findMentionQuery(text, selectionStart, ranges);
    if (!hasQuery) {
      // Right behind one of these signs an "@" would start no query, so "mail" becomes "mail @".
      const needsBlank = /[A-Za-z\d_.@-]$/.test(text.slice(0, selectionStart));
      draft.edit(selectionStart, selectionEnd, needsBlank ? " @" : "@");
    }
    // Needed also when nothing was written: the "@" may be there with its list closed.
    setIsOffered(true);
  };
  // Adding the length keeps the remainder from going below zero: from 0 up in a list of 5 is 4.
  const step = (by: 1 | -1) =>
    setActiveIndex((activeIndex + by + candidates.length) % candidates.length);
  /** Answers whether the key was meant for the list. */
  const takesKey = ({ key }: KeyboardEvent): boolean => {
    // With no list open, Enter, Tab and the arrows keep their usual meaning.
    if (candidates.length === 0) return false;
    if (key === "ArrowDown") step(1);
    else if (key === "ArrowUp") step(-1);
    else if (key === "Enter" || key === "Tab") insert(candidates[activeIndex] ?? candidates[0]);
    else if (key === "Escape") setIsOffered(false);
    else return false;
    return true;
  };
  return { candidates, activeIndex, insert, press, takesKey };
}
