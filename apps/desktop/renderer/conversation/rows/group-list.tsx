// The messages of a group or a thread, as items of a timeline.

import type { GroupMeta } from "@orvane/protocol/records/conversation";
import type { ReplyTarget } from "@orvane/protocol/records/drafts";
import type { GroupMessage, PendingAgentWork } from "@orvane/protocol/records/messages";
import { type ReactNode, useMemo } from "react";
import { useLatest } from "../../data/latest.ts";
import { cutText, messagePreviewText } from "../../data/text-preview.ts";
import { MessageErrorBoundary } from "../../prose/error-boundaries.tsx";
import type { MessageRowCallbacks } from "../blocks/row-callbacks.ts";
import { DayDivider } from "../timeline/furniture.tsx";
import type { MessageActions, QuoteRequest } from "../timeline/message-actions.ts";
import { isNewDay, useDayLabel } from "./days.ts";
import { GroupMessageRow } from "./group-row.tsx";
import { groupSenderKey } from "./group-text.ts";
import { estimateTextHeight } from "./heights.ts";
import { AgentProgressRow } from "./progress-rows.tsx";
import { useMessageRowLabel } from "./session-list.tsx";

interface PendingAgentRowsProps {
  readonly pending: readonly PendingAgentWork[];
  readonly writing: readonly string[];
  readonly members: GroupMeta["members"];
  /** The thread that is shown; null for the group's own messages. */
  readonly threadRootId: string | null;
}

export function PendingAgentRows({
  pending,
  writing,
  members,
  threadRootId,
}: PendingAgentRowsProps) {
  return pending
    .filter(({ thread_root_id: root }) => root === threadRootId)
    .map(({ agent_id: agentId, reply_to_id: replyTo, reading, waiting }) => {
      const member = members.find(({ kind, id }) => kind === "agent" && id === agentId);
      if (!member) return null;
      const stage = writing.includes(agentId)
        ? "responding"
        : reading
          ? "reading"
          : waiting
            ? "waiting"
            : "working";
      return (
        <AgentProgressRow
          key={`${agentId} ${replyTo}`}
          agentName={member.name}
          avatar={member.avatar}
          stage={stage}
          group
        />
      );
    });
}

interface GroupRowOptions {
  readonly reply: (target: ReplyTarget) => void;
  readonly quote: (request: QuoteRequest) => void;
  /** Absent inside a thread. */
  readonly thread?: (message: GroupMessage) => void;
  readonly threadWindow?: ((message: GroupMessage) => void) | undefined;
  readonly openThread?: string | null;
  /** The message that a thread answers. */
  readonly root?: GroupMessage | null;
}

export function useGroupRows(
  messages: readonly GroupMessage[],
  rows: MessageRowCallbacks,
  { reply, quote, thread, threadWindow, openThread = null, root = null }: GroupRowOptions,
) {
  const dayLabel = useDayLabel();
  const rowLabel = useMessageRowLabel();
  const byId = useMemo(() => new Map(messages.map((message) => [message.id, message])), [messages]);
  const replyTo = useLatest(({ id, sender, content }: GroupMessage) =>
    reply({
      message_id: id,
      sender_name: sender.name,
      sender_kind: sender.kind === "agent" ? "agent" : "member",
      excerpt: cutText(messagePreviewText(content), 80),
    }),
  );
  const openThreadOf = useLatest((message: GroupMessage) => thread?.(message));
  /** A reply right below what it answers, by the same sender, needs no quote. */
  const quotedBy = (message: GroupMessage, index: number): GroupMessage | null => {
    if (!message.reply_to_id) return null;
    const sender = groupSenderKey(message.sender);
    for (let at = index - 1; at >= 0; at -= 1) {
      const above = messages[at];
      if (!above || groupSenderKey(above.sender) !== sender) break;
      if (above.id === message.reply_to_id) return null;
    }
    return byId.get(message.reply_to_id) ?? null;
  };
  const renderItem = (index: number, keyBar: ReactNode) => {
    const message = messages[index];
    if (!message) return null;
    const previous = messages[index - 1];
    const newDay = isNewDay(message.created_at, previous?.created_at);
    const isLocal = rows.lookupAgent(message.sender.id)?.runtime_kind === "local";
    const badge = message.sender.kind !== "agent" ? "human" : isLocal ? "local" : undefined;
    return (
      <>
        {newDay && <DayDivider label={dayLabel(message.created_at)} />}
        <MessageErrorBoundary message={message}>
          <GroupMessageRow
            message={message}
            prev={newDay ? null : (previous ?? null)}
            quoted={quotedBy(message, index)}
            senderBadge={badge}
            onReplyMessage={replyTo}
            onOpenThread={thread && openThreadOf}
            threadOpen={message.id === openThread}
            rows={rows}
            keyBar={keyBar}
          />
        </MessageErrorBoundary>
      </>
    );
  };
  const estimateSize = (index: number) => {
    const message = messages[index];
    const images = message?.attachments?.images?.length ?? 0;
    return (
      48 +
      estimateTextHeight(message?.content ?? "") +
      260 * images +
      (message?.ui ? 320 : 0) +
      (message?.reply_count ? 80 : 0)
    );
  };
  const actionsOf = useLatest((id: string): MessageActions | null => {
    const message = root?.id === id ? root : byId.get(id);
    if (!message || message.system_event) return null;
    const { content: text, sender, reactions } = message;
    const canOpenThread = message !== root && !message.thread_root_id;
    const { onToggleReaction } = rows;
    return {
      label: rowLabel(sender.name, text),
      text,
      reply: () => replyTo(message),
      quote: text.trim()
        ? () => quote({ text, messageId: id, senderName: sender.name })
        : undefined,
      thread: thread && canOpenThread ? () => thread(message) : undefined,
      threadWindow: threadWindow && canOpenThread ? () => threadWindow(message) : undefined,
      react:
        reactions && onToggleReaction
          ? (emoji, source) => onToggleReaction(id, emoji, source)
          : undefined,
    };
  });
  return { renderItem, estimateSize, actionsOf, replyTo };
}
