/*
 * Draws the list of people offered for an "@" as a popover above the composer, building only the
 * rows in sight, since the list can be long. The parent owns the active index; here the active row
 * is scrolled into view and a clicked candidate goes to `onSelect`. Focus stays in the text area,
 * so the active option is shown by `aria-selected` and can be found by an id made of the menu's id
 * and its index.
 */
import { UsersRound } from "lucide-react";
import { useLayoutEffect, useRef } from "react";
import { AgentAvatar, Avatar } from "../../design/avatar/avatar.tsx";
import { useLinesInSight } from "../../design/lines-in-sight.ts";
import { useI18n } from "../../i18n/provider.tsx";
import type { MentionCandidate } from "./mention-query.ts";

interface MentionMenuProps {
  readonly menuId: string;
  readonly candidates: readonly MentionCandidate[];
  readonly activeIndex: number;
  readonly onSelect: (candidate: MentionCandidate) => void;
}

/**
 * Pixels, the same as `h-9` on the option below (2.25rem at a root size of 16 px). Change both
 * together, as the rows in sight are worked out from this number.
 */
const ROW_HEIGHT = 36;

/**
 * The index counts in the whole list, not in the drawn slice, so the third candidate of menu `m`
 * is `m-2` however far the list is scrolled.
 */
export function mentionOptionId(menuId: string, index: number): string {
  return `${menuId}-${index}`;
}

export function MentionMenu({ menuId, candidates, activeIndex, onSelect }: MentionMenuProps) {
  const { t } = useI18n();
  const list = useRef<HTMLDivElement>(null);
  // A group may have a thousand members.
  const size = { lines: candidates.length, titleHeight: 0 };
  // All rows form one section without a title, hence the 0 passed to `toDraw`, `reveal` and
  // `holder`.
  const { look, toDraw, holder, reveal } = useLinesInSight(list, [size], ROW_HEIGHT);
  const [first, after] = toDraw(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the active option moves with either
  useLayoutEffect(() => reveal(0, activeIndex), [activeIndex, candidates]);
  return (
    <div
      ref={list}
      id={menuId}
      role="listbox"
      aria-label={t("desktop.composer.mention_menu")}
      onScroll={look}
      className="absolute bottom-full left-0 z-30 mb-2 max-h-[min(16.5rem,40vh)] w-80 max-w-full overflow-y-auto rounded-xl bg-popover p-1 shadow-float ring-1 ring-border"
    >
      <div role="presentation" style={holder(0)}>
        {candidates.slice(first, after).map((candidate, at) => {
          // When `first` is 20, the third drawn row has `at` 2 and index 22, which is what
          // `activeIndex` counts in.
          const index = first + at;
          return (
            // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/useFocusableInteractive: the text area keeps the focus and has the keys
            <div
              key={`${candidate.kind}:${candidate.id}`}
              id={mentionOptionId(menuId, index)}
              role="option"
              aria-selected={index === activeIndex}
              onMouseDown={(event) => event.preventDefault()}
              onClick={() => onSelect(candidate)}
              className="flex h-9 items-center gap-2.5 rounded-lg px-2 hover:bg-accent/60 aria-selected:bg-accent"
            >
              <CandidateFace candidate={candidate} />
              <span className="truncate font-medium">{candidate.name}</span>
              {candidate.kind === "agent" ? (
                <span className="ml-auto shrink-0 rounded bg-muted px-1.5 text-muted-foreground text-xs">
                  {candidate.subtitle}
                </span>
              ) : (
                <span className="ml-auto max-w-2/3 shrink-0 truncate text-muted-foreground text-xs">
                  {candidate.subtitle}
                </span>
              )}
            </div>
          );
        })}
      </div>
    </div>
  );
}

/**
 * Agents and members have avatars; the kind that is left, "all", has none and gets an icon.
 */
function CandidateFace({
  candidate: { kind, name, avatar },
}: {
  readonly candidate: MentionCandidate;
}) {
  if (kind === "agent") return <AgentAvatar name={name} avatar={avatar} size="xs" />;
  if (kind === "member") return <Avatar name={name} avatar={avatar} size="xs" fallback="person" />;
  return (
    <span className="flex size-4 items-center justify-center rounded-full bg-mention-pill text-white">
      <UsersRound className="size-2.5" />
    </span>
  );
}
