// The messages of a session or a direct conversation, as items of a timeline.

import type { AvatarValue } from "@orvane/protocol/records/avatar";
import type { ChatMessage, MessageBlock } from "@orvane/protocol/records/messages";
import { type ReactNode, useMemo } from "react";
import { wordsOfCard } from "../../cards/actions/card-frame.tsx";
import { cardIdOf, isCardNotice } from "../../cards/chat-card-switch.tsx";
import { useLatest } from "../../data/latest.ts";
import { useAgentsById } from "../../data/workspace.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { MessageErrorBoundary } from "../../prose/error-boundaries.tsx";
import { quotableText } from "../../prose/mentions/ranges.ts";
import { messageToMarkdown } from "../blocks/message-markdown.ts";
import type { MessageRowCallbacks } from "../blocks/row-callbacks.ts";
import { DayDivider } from "../timeline/furniture.tsx";
import type { MessageActions } from "../timeline/message-actions.ts";
import { MessageTimeline, type TimelineWiring } from "../timeline/message-timeline.tsx";
import { isNewDay, useClockTime, useDayLabel } from "./days.ts";
import { estimateTextHeight } from "./heights.ts";
import { useMessageRowLabel, useSessionContents } from "./message-label.ts";
import { reactTo } from "./row-frame.tsx";
import {
  AgentMessageRow,
  OwnMessageRow,
  PeerMessageRow,
  type SessionRowProps,
  SystemMessageRow,
} from "./session-rows.tsx";
import { useWrittenSoFar } from "./written-so-far.ts";

/**
 * A rough height for the timeline's estimateSize, where a message starts at 40: with one "ui"
 * block and one plain notice it comes to 40 + 320 + 24 = 384.
 */
function blockHeight(block: MessageBlock): number {
  if (block.type === "text") return estimateTextHeight(block.text);
  if (block.type === "notice") return "approval" in block || "request" in block ? 200 : 24;
  // Types outside this small table count as 24.
  return { ui: 320, attachment: 260 }[block.type as string] ?? 24;
}

interface SessionMessageListProps extends TimelineWiring {
  /** The messages after their runs were grouped. */
  readonly messages: readonly ChatMessage[];
  /** The answer that is being written, without its words. */
  readonly arriving?: ChatMessage | undefined;
  /** Messages on their way, which the answer will follow. */
  readonly beforeArriving?: ReactNode;
  /**
   * Stands for messages without an authorId; the others look theirs up among the agents.
   */
  readonly avatar: AvatarValue | null;
  readonly rows: MessageRowCallbacks;
  readonly tail: ReactNode;
}

export function SessionMessageList({
  messages: whole,
  arriving,
  beforeArriving,
  avatar,
  rows,
  onQuote,
  ...timeline
}: SessionMessageListProps) {
  const { t } = useI18n();
  const dayLabel = useDayLabel();
  const clockTime = useClockTime();
  const rowLabel = useMessageRowLabel();
  const contentsOf = useSessionContents();
  const agents = useAgentsById();
  // Made from the whole messages alone, so actionsOf finds nothing for the arriving answer and
  // gives it no actions.
  const byId = useMemo(() => new Map(whole.map((message) => [message.id, message])), [whole]);
  // The arriving answer comes last. renderItem and estimateSize read this list by index, so it has
  // to be the one that the timeline gets as items.
  const messages = useMemo(() => (arriving ? [...whole, arriving] : whole), [whole, arriving]);

  const renderItem = (index: number, keyBar: ReactNode) => {
    const message = messages[index];
    if (!message) return null;
    const previous = messages[index - 1];
    const next = messages[index + 1];
    const newDay = isNewDay(message.createdAt, previous?.createdAt);
    // Compared by identity, so what is on its way stands right above the arriving answer and
    // nowhere else.
    const above = message === arriving && beforeArriving;
    // A missing neighbour counts as another author, so the first message starts a group and the
    // last one ends it.
    const isOther = (other: ChatMessage | undefined) =>
      other?.author !== message.author || other.authorName !== message.authorName;
    // Rows drawn above the arriving answer break its group even when the message before has the
    // same author. For the last message isNewDay would get the same time twice, but isOther has
    // already answered.
    const common = {
      message,
      rows,
      keyBar,
      isGroupStart: newDay || Boolean(above) || isOther(previous),
      isGroupEnd:
        isOther(next) || isNewDay(next?.createdAt ?? message.createdAt, message.createdAt),
      flush: newDay || previous?.author === "system",
    };
    // The divider and the rows on their way stand outside the boundary, so they don't depend on
    // the message's own row. An agent id that isn't known gives null rather than the avatar handed
    // to the list.
    return (
      <>
        {newDay && <DayDivider label={dayLabel(message.createdAt)} />}
        {above}
        <MessageErrorBoundary message={message}>
          <SessionRow
            {...common}
            convStreamId={timeline.cacheKey}
            newDay={newDay}
            isLatest={!next && !timeline.newer}
            avatar={message.authorId ? (agents.get(message.authorId)?.avatar ?? null) : avatar}
          />
        </MessageErrorBoundary>
      </>
    );
  };
  const actionsOf = (id: string): MessageActions | null => {
    const message = byId.get(id);
    if (!message || message.author === "system") return null;
    const text = messageToMarkdown(message);
    // With null, rowLabel gives the text without a name before it; a quote carries the null as its
    // sender.
    const name = message.authorName === "You" ? null : message.authorName;
    const { label, spoken } = rowLabel(name, contentsOf(message));
    const cards = message.blocks.flatMap((block) =>
      block.type === "notice" && isCardNotice(block) ? wordsOfCard(cardIdOf(block)) : [],
    );
    // Parts that don't apply are undefined or left out: a message by a "human" has nothing to be
    // spoken, and one whose markdown is empty can't be quoted.
    return {
      label,
      when: () => `${dayLabel(message.createdAt)} ${clockTime(message.createdAt)}`,
      ...(cards.length > 0 && { labelledBy: cards.join(" ") }),
      spoken: message.author === "human" ? undefined : spoken,
      text,
      isByAgent: message.author === "agent",
      quote:
        text && onQuote
          ? () =>
              onQuote({
                text: quotableText(text, undefined, message.author === "agent"),
                messageId: id,
                senderName: name,
              })
          : undefined,
      react: reactTo(message, rows),
    };
  };
  return (
    <MessageTimeline
      {...timeline}
      items={messages}
      renderItem={renderItem}
      estimateSize={(index) =>
        40 + (messages[index]?.blocks ?? []).reduce((sum, block) => sum + blockHeight(block), 0)
      }
      loadLabel={t("settings.threads.load_earlier")}
      actionsOf={useLatest(actionsOf)}
      onQuote={onQuote}
    />
  );
}

interface ListedRowProps extends SessionRowProps {
  readonly convStreamId: string;
  readonly newDay: boolean;
  readonly isLatest: boolean;
  readonly avatar: AvatarValue | null;
}

/**
 * A component of its own because renderItem is a plain callback, where no hook may be called.
 * useWrittenSoFar gives the message to draw, which has to override the one in given, since the
 * arriving answer is listed without its words.
 */
function SessionRow({ convStreamId, newDay, isLatest, avatar, ...given }: ListedRowProps) {
  const message = useWrittenSoFar(given.message, given.rows.currentWorkspaceId, convStreamId);
  const row = { ...given, message };
  switch (message.author) {
    case "system":
      // Only system rows get newDay as their flush; the others keep the one from common, which
      // also holds after a system message.
      return <SystemMessageRow message={message} flush={newDay} />;
    case "human":
      return <OwnMessageRow {...row} />;
    case "peer":
      return <PeerMessageRow {...row} />;
    default:
      return (
        <AgentMessageRow
          {...row}
          avatar={avatar}
          showName={Boolean(message.authorId)}
          isLatest={isLatest}
        />
      );
  }
}
