/*
 * Holds the parts that message rows share: spacing, bubble width, the hover bar, the time, the
 * copy button and the reactions. The hover bar and the reaction chips both get their handler from
 * reactTo, so they agree on whether a message can take a reaction. rowGap ties a row's padding to
 * a CSS variable of the same size, for what is placed against its top.
 */
import type { ChatMessage } from "@orvane/protocol/records/messages";
import type { ReactNode } from "react";
import { mergeClassNames } from "../../design/class-names.ts";
import { CopyMessageButton } from "../blocks/copy-message.tsx";
import { messageToMarkdown } from "../blocks/message-markdown.ts";
import type { MessageRowCallbacks } from "../blocks/row-callbacks.ts";
import { ReactionAddButton, type ReactionSource } from "../reactions/reaction-button.tsx";
import { ReactionChips } from "../reactions/reaction-chips.tsx";
import { hoverBar } from "../timeline/hover-rail.tsx";
import { useClockTime } from "./days.ts";

/** Text that a selection passes over when it is quoted. */
export const notQuoted = { "data-selection-ignore": "" };

/**
 * The 75% applies once the container, not the window, is wide enough.
 */
export const bubbleWidth = "max-w-[85%] @2xl:max-w-[75%]";

/** A row's space above, and the same value for what floats at its top. */
export function rowGap(
  gap: "flush" | "dm-turn" | "dm-run" | "turn-part" | "group-turn" | "group-run" | "after-thread",
): string {
  // Each class is written out whole, because Tailwind generates only the class names it finds in
  // the source; one put together from gap would have no style.
  const gaps = {
    flush: "pt-0 [--row-gap:0px]",
    "dm-turn": "pt-dm-turn [--row-gap:var(--spacing-dm-turn)]",
    "dm-run": "pt-dm-run [--row-gap:var(--spacing-dm-run)]",
    "turn-part": "pt-turn-part [--row-gap:var(--spacing-turn-part)]",
    "group-turn": "pt-group-turn [--row-gap:var(--spacing-group-turn)]",
    "group-run": "pt-group-run [--row-gap:var(--spacing-group-run)]",
    "after-thread": "pt-after-thread [--row-gap:var(--spacing-after-thread)]",
  };
  return gaps[gap];
}

/** Puts a reaction to the message, or takes it back; undefined where nobody reacts. */
export function reactTo(
  { id, reactions }: Pick<ChatMessage, "id" | "reactions">,
  { onToggleReaction }: Pick<MessageRowCallbacks, "onToggleReaction">,
) {
  // An empty list of reactions passes, so a first reaction can be added; a message without the
  // list can't take one.
  if (!reactions || !onToggleReaction) return undefined;
  return (emoji: string, source: ReactionSource) => onToggleReaction(id, emoji, source);
}

interface RowHoverActionsProps {
  readonly message: Pick<ChatMessage, "id" | "reactions">;
  readonly rows: MessageRowCallbacks;
  readonly keyBar?: ReactNode;
  readonly className?: string;
  readonly children?: ReactNode;
}

export function RowHoverActions({
  message,
  rows,
  keyBar,
  className,
  children,
}: RowHoverActionsProps) {
  // A given key bar replaces everything, the children too.
  if (keyBar) return keyBar;
  const react = reactTo(message, rows);
  // Without this, a bar with nothing in it would be drawn.
  if (!react && !children) return null;
  return (
    <div className={mergeClassNames(hoverBar, className)}>
      {children}
      {react && <ReactionAddButton keys="+" onPick={react} />}
    </div>
  );
}

export function CopyRowButton({
  message,
  rows,
}: {
  readonly message: ChatMessage;
  readonly rows: MessageRowCallbacks;
}) {
  return (
    <CopyMessageButton
      text={messageToMarkdown(message)}
      isByAgent={message.author === "agent"}
      copyShortcut={rows.copyShortcut}
    />
  );
}

export function RowTime({ at }: { readonly at: string }) {
  // notQuoted keeps the time out of a quoted selection.
  const clockTime = useClockTime();
  return (
    <time {...notQuoted} dateTime={at} className="text-faint-foreground text-xs tabular-nums">
      {clockTime(at)}
    </time>
  );
}

interface MessageReactionsProps {
  readonly message: Pick<ChatMessage, "id" | "reactions">;
  readonly rows: MessageRowCallbacks;
  readonly align?: "start" | "end";
}

export function MessageReactions({ message, rows, align = "start" }: MessageReactionsProps) {
  return (
    <ReactionChips
      reactions={message.reactions}
      viewerUserId={rows.viewerUserId}
      align={align}
      onToggleReaction={reactTo(message, rows)}
    />
  );
}
