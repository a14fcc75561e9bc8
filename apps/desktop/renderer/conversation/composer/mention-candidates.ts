// Whom the text at the caret may mean, while the user types it.

import { useMemo, useState } from "react";
import { useWorkspaceIdentity } from "../../data/workspace.ts";
import { useI18n } from "../../i18n/provider.tsx";
import type { MentionRanges } from "./mention-edits.ts";
import {
  type ComposerSurface,
  findMentionQuery,
  type MentionMember,
  mentionCandidates,
} from "./mention-query.ts";

interface CandidateOptions {
  readonly surface: ComposerSurface;
  readonly members: readonly MentionMember[];
  readonly canMentionAll: boolean;
  readonly text: string;
  readonly ranges: MentionRanges;
  readonly caret: number;
  readonly isTyping: boolean;
}

/**
 * Works out the query from the text and caret at each render, so only the dismissal and the chosen
 * row are kept as state.
 */
export function useMentionCandidates(options: CandidateOptions) {
  const { surface, members, canMentionAll, text, ranges, caret, isTyping } = options;
  const { t, locale } = useI18n();
  const viewerId = useWorkspaceIdentity()?.user_id;
  // Outlasts changes of text and caret: only a call of offer clears it, so the caller has to make
  // that call when the text changes.
  const [isDismissed, setIsDismissed] = useState(false);
  const [activeIndex, setActiveIndex] = useState(0);
  const query = useMemo(
    () => (isTyping && !isDismissed ? findMentionQuery(text, caret, ranges) : null),
    [isTyping, isDismissed, text, caret, ranges],
  );
  const labels = {
    agent: t("settings.chat.badge_agent"),
    human: t("settings.chat.badge_human"),
    all: t("settings.chat.group_mention_all"),
    allHint: t("desktop.composer.mention_all_hint"),
  };
  const candidates = query
    ? mentionCandidates(surface, query.query, { members, viewerId, canMentionAll, locale, labels })
    : [];

  // Stands for the list by its members and their order. A new array with the same people keeps the
  // chosen row, while any other list starts again at the first.
  const shown = candidates.map(({ kind, id }) => `${kind}:${id}`).join();
  const [lastShown, setLastShown] = useState(shown);
  if (lastShown !== shown) {
    setLastShown(shown);
    setActiveIndex(0);
  }
  return {
    candidates,
    activeIndex,
    active: candidates[activeIndex] ?? candidates[0],
    // Wraps at both ends: with three candidates, a step of -1 from 0 gives (0 - 1 + 3) % 3 = 2.
    // The list must not be empty, as a remainder by zero is NaN.
    step: (by: 1 | -1) =>
      setActiveIndex((activeIndex + by + candidates.length) % candidates.length),
    /** The list stays away until the text changes. */
    dismiss: () => setIsDismissed(true),
    offer: () => setIsDismissed(false),
  };
}
