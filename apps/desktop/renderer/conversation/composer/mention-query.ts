// Who is meant by the letters after an "@".

import type { MentionRanges } from "@orvane/protocol/mention-ranges";
import type { AvatarValue } from "@orvane/protocol/records/avatar";
import type { ComposerMention } from "@orvane/protocol/records/drafts";
import { foldForSearch, nameFilter } from "@orvane/protocol/search-text";

export type ComposerSurface = "group" | "thread" | "direct" | "session";

/**
 * Only these surfaces offer mentions: in the others `mentionCandidates` answers an empty list.
 */
export function isGroupLikeKind(surface: ComposerSurface): boolean {
  return surface === "group" || surface === "thread";
}

export interface MentionQuery {
  /**
   * Where the "@" stands in the whole text, not in its line; `query` leaves the "@" out.
   */
  readonly triggerOffset: number;
  readonly query: string;
}

export interface MentionMember {
  readonly kind: string;
  readonly id: string;
  readonly name: string;
  readonly avatar?: AvatarValue | null;
}

export interface MentionCandidate {
  readonly id: string;
  readonly name: string;
  readonly kind: ComposerMention["kind"];
  readonly avatar: AvatarValue | null;
  readonly subtitle: string;
}

export function findMentionQuery(
  text: string,
  caret: number,
  ranges: MentionRanges,
): MentionQuery | null {
  // A negative caret would make `slice` count from the end of the text.
  const before = text.slice(0, Math.max(0, caret));
  const line = before.slice(before.lastIndexOf("\n") + 1);
  // A quoted line repeats what others wrote, so an "@" in it asks for nobody.
  if (/^\s*>/.test(line)) return null;
  const query = /(?:^|[^A-Za-z\d_.\-@＠])[@＠]([^\s@＠]*)$/.exec(line)?.[1];
  if (query === undefined) return null;
  const triggerOffset = before.length - query.length - 1;
  // An "@" that already begins a mention isn't asked about again.
  return ranges.some(({ offset }) => offset === triggerOffset) ? null : { triggerOffset, query };
}

/** The word that a mention of everyone puts into the text. */
export function allMentionWord(locale: string): string {
  return /^zh/i.test(locale) ? "所有人" : "all";
}

interface CandidateLabels {
  readonly agent: string;
  readonly human: string;
  readonly all: string;
  readonly allHint: string;
}

interface CandidateOptions {
  readonly members: readonly MentionMember[];
  /** The addresses of people whose names look like another one. */
  readonly unclearNames: ReadonlyMap<string, string>;
  readonly viewerId: string | undefined;
  readonly canMentionAll: boolean;
  readonly locale: string;
  readonly labels: CandidateLabels;
}

/** Agents come first, and names that begin with the letters before those that hold them. */
function rankOf(
  { kind, id, name }: MentionCandidate,
  query: string,
  viewerId: string | undefined,
): number {
  // `query` must be folded already; the caller does it once for all names. Ranks are 0 and 1 for
  // agents, 2 for others who begin with it, 4 for those who only hold it, and one more for the
  // viewer.
  const begins = foldForSearch(name).startsWith(query);
  if (kind === "agent") return begins ? 0 : 1;
  return 2 + (begins ? 0 : 2) + (id === viewerId ? 1 : 0);
}

export function mentionCandidates(
  surface: ComposerSurface,
  query: string,
  { members, unclearNames, viewerId, canMentionAll, locale, labels }: CandidateOptions,
): readonly MentionCandidate[] {
  if (!isGroupLikeKind(surface)) return [];
  const isWanted = nameFilter(query);
  const wanted = foldForSearch(query);
  const candidates = members.flatMap((member): MentionCandidate[] => {
    const name = member.name.trim();
    // The name was trimmed first, so one made of blanks is dropped too.
    if (!name || member.kind === "contact" || !isWanted(name)) return [];
    const isAgent = member.kind === "agent";
    return [
      {
        id: member.id,
        name,
        kind: isAgent ? "agent" : "member",
        avatar: member.avatar ?? null,
        subtitle: isAgent ? labels.agent : (unclearNames.get(member.id) ?? labels.human),
      },
    ];
  });
  // Asked for each pair, `localeCompare` takes a third of a second for a thousand members.
  const names = new Intl.Collator(locale, { sensitivity: "base" });
  // Sorts the new array from `flatMap`, so `members` keeps its order. Equal ranks give 0, and the
  // names decide.
  candidates.sort(
    (left, right) =>
      rankOf(left, wanted, viewerId) - rankOf(right, wanted, viewerId) ||
      names.compare(left.name, right.name),
  );
  // Both fixed words are tried beside the label, so either finds everyone in any language.
  const meansAll = [labels.all, "所有人", "all"].some((word) => isWanted(word));
  if (canMentionAll && meansAll) {
    // Put in after sorting, so it stands first whatever the ranks are.
    candidates.unshift({
      id: "all",
      name: labels.all,
      kind: "all",
      avatar: null,
      subtitle: labels.allHint,
    });
  }
  return candidates;
}
