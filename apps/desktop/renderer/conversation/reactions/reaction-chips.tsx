/*
 * Draws a chip with a count for each reaction and, where reactions can be changed, a button to add
 * another. Chips and button report through the same callback, which gets the emoji and its source
 * and decides what a toggle means; nothing is stored here. The names of those who reacted are put
 * into one text that serves as both tooltip and accessible label.
 */
import type { MessageReaction } from "@orvane/protocol/records/messages";
import { mergeClassNames } from "../../design/class-names.ts";
import { TooltipHint } from "../../design/tooltip.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { ReactionAddButton, type ReactionSource } from "./reaction-button.tsx";

const NAMES_SHOWN = 5;

interface ReactionChipsProps {
  readonly reactions?: readonly MessageReaction[] | null | undefined;
  readonly viewerUserId: string;
  /**
   * Without it the chips are still drawn but a click does nothing, and the add button is left out.
   */
  readonly onToggleReaction?: ((emoji: string, source: ReactionSource) => void) | undefined;
  readonly align?: "start" | "end";
  readonly className?: string;
}

export function ReactionChips({
  reactions,
  viewerUserId,
  onToggleReaction,
  align = "start",
  className,
}: ReactionChipsProps) {
  const { t, formatList } = useI18n();
  // Has to stay below the hook call, since hooks must run in the same order on every render.
  if (!reactions?.length) return null;
  const reactorText = ({ by }: MessageReaction) => {
    const isViewer = by.some(({ id }) => id === viewerUserId);
    // People without a name are dropped here and come back as part of the count of others.
    const others = by.flatMap(({ id, name }) => (id !== viewerUserId && name ? [name] : []));
    // The viewer goes first, so the cut to five never removes them.
    const shown = [...(isViewer ? [t("settings.chat.reaction_you")] : []), ...others].slice(
      0,
      NAMES_SHOWN,
    );
    // Counted from everyone who reacted, not from the names. With the viewer and seven named
    // people, five are shown and 3 remain; with the viewer, one named and one nameless person, two
    // are shown and 1 remains.
    const rest = by.length - shown.length;
    if (rest > 0) shown.push(t("settings.chat.reaction_others", { count: rest }));
    return formatList(shown, { type: "conjunction" });
  };
  return (
    <div
      data-selection-ignore=""
      className={mergeClassNames(
        "flex flex-wrap items-center gap-1",
        align === "end" && "justify-end",
        className,
      )}
    >
      {reactions.map((reaction) => {
        const text = reactorText(reaction);
        const isOwn = reaction.by.some(({ id }) => id === viewerUserId);
        return (
          <TooltipHint key={reaction.emoji} content={text}>
            <button
              type="button"
              aria-pressed={isOwn}
              aria-label={`${reaction.emoji} ${text}`}
              onClick={() => onToggleReaction?.(reaction.emoji, "chip")}
              className={mergeClassNames(
                "flex h-6 items-center gap-1 rounded-full px-2 text-xs tabular-nums ring-1",
                isOwn
                  ? "bg-primary-soft text-link ring-primary/40"
                  : "bg-muted text-muted-foreground ring-transparent hover:ring-border",
              )}
            >
              <span className="text-sm">{reaction.emoji}</span>
              {reaction.by.length}
            </button>
          </TooltipHint>
        );
      })}
      {onToggleReaction && (
        <ReactionAddButton
          onPick={onToggleReaction}
          className="size-6 rounded-full [&_svg]:size-3.5"
        />
      )}
    </div>
  );
}
