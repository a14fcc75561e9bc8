// The messages of a group or a thread, as items of a timeline.

import { type ConvStreamId, containingConversation } from "@orvane/protocol/conv-stream-id";
import { lineBeginning } from "@orvane/protocol/cut-text";
import { stripPreviewMarkup } from "@orvane/protocol/preview-text";
import type { GroupMeta, GroupSnapshot } from "@orvane/protocol/records/conversation";
import type { ReplyTarget } from "@orvane/protocol/records/drafts";
import type {
  AnsweredMessage,
  GroupMessage,
  PendingAgentWork,
} from "@orvane/protocol/records/messages";
import { type ReactNode, useMemo } from "react";
import { cardAsShown } from "../../cards/card/state-cache.ts";
import { inAppCardUrl } from "../../cards/html/card-url.ts";
import { useCoreCommand } from "../../data/hooks.ts";
import { useLatest } from "../../data/latest.ts";
import { clearName, useUnclearNames } from "../../data/unclear-names.ts";
import { useWorkspaceIdentity } from "../../data/workspace.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { MessageErrorBoundary } from "../../prose/error-boundaries.tsx";
import { quotableText } from "../../prose/mentions/ranges.ts";
import type { MessageRowCallbacks } from "../blocks/row-callbacks.ts";
import { DayDivider } from "../timeline/furniture.tsx";
import type { MessageActions, QuoteRequest } from "../timeline/message-actions.ts";
import { MessageTimeline, type TimelineWiring } from "../timeline/message-timeline.tsx";
import { isNewDay, useClockTime, useDayLabel } from "./days.ts";
import { GroupMessageRow, isOwnMessage } from "./group-row.tsx";
import { groupSenderKey, useGroupContents, useMessageLine } from "./group-text.ts";
import { estimateTextHeight } from "./heights.ts";
import { useMessageRowLabel } from "./message-label.ts";
import { GroupOutbox } from "./outbox-rows.tsx";
import { AgentProgressRow } from "./progress-rows.tsx";
import { reactTo } from "./row-frame.tsx";

interface PendingAgentRowsProps {
  readonly pending: readonly PendingAgentWork[];
  readonly writing: readonly string[];
  readonly members: GroupMeta["members"];
  /** The thread that is shown; null for the group's own messages. */
  readonly threadRootId: string | null;
  readonly onStop: (answer: {
    readonly agentId: string;
    readonly replyToId: string | null;
  }) => void;
}

/**
 * Draws a progress row for each pending answer that belongs to the shown timeline and whose agent
 * is still listed among the members. The parent passes the whole pending list, and the choice
 * between the group and one thread is made here.
 */
function PendingAgentRows({
  pending,
  writing,
  members,
  threadRootId,
  onStop,
}: PendingAgentRowsProps) {
  const { t } = useI18n();
  const viewerId = useWorkspaceIdentity()?.user_id;
  // Words for whom an agent waits on. The viewer gets undefined, so the row receives no such text
  // when the wait is on them. Another user is named if found among the members, and an unknown id
  // or a member without a name gives the general wording.
  const waitingFor = (id: string | undefined) => {
    if (id !== undefined && id === viewerId) return undefined;
    const name = members.find((member) => member.kind === "user" && member.id === id)?.name;
    return name
      ? t("desktop.conversation.waiting_for_person", { name })
      : t("desktop.conversation.waiting_in_group");
  };
  // The comparison is strict. With threadRootId null only work whose root is null passes, so work
  // inside a thread stays out of the group's own timeline, and a thread shows just its own.
  return pending
    .filter(({ thread_root_id: root }) => root === threadRootId)
    .map(({ agent_id: agentId, reply_to_id: replyToId = null, reading, waiting, asking, asks }) => {
      const member = members.find(({ kind, id }) => kind === "agent" && id === agentId);
      // An agent that is not among the members has no name or avatar to show, so its work gets no
      // row.
      if (!member) return null;
      // The first match wins, so the order is a ranking. An agent that is listed in writing and
      // still has reading set shows as responding, and working is what remains when no flag is
      // set.
      const stage = writing.includes(agentId)
        ? "responding"
        : asking
          ? "asking"
          : reading
            ? "reading"
            : waiting
              ? "waiting"
              : "working";
      // The key joins agent and answered message, because one agent can have several answers
      // pending in the same timeline. Work that answers no message has null in the second place.
      return (
        <AgentProgressRow
          key={`${agentId} ${replyToId}`}
          agentName={member.name}
          avatar={member.avatar}
          stage={stage}
          waiting={waitingFor(asks)}
          onStop={() => onStop({ agentId, replyToId })}
          group
        />
      );
    });
}

/**
 * What the list draws, without the stream id. The list takes the conversation from
 * timeline.cacheKey instead.
 */
export type GroupState = Omit<GroupSnapshot, "conv_stream_id" | "meta">;

/** The state before anything is known of the group. */
export const emptyGroup: GroupState = {
  messages: [],
  outbox: [],
  pending: [],
  writing: [],
  has_older: false,
  loading: true,
};

/**
 * The timeline's wiring passes through the list untouched except for onQuote, which is declared
 * again here because actionsOf calls it too.
 */
interface GroupMessageListProps extends Omit<TimelineWiring, "onQuote"> {
  readonly state: GroupState;
  readonly members: GroupMeta["members"];
  /**
   * What the outbox rows need apart from the three props that the list works out itself. Its rows
   * callbacks also serve every message row, so both act on the same conversation.
   */
  readonly delivery: Omit<Parameters<typeof GroupOutbox>[0], "outbox" | "last" | "rightRail">;
  readonly onReply: (target: ReplyTarget) => void;
  readonly onQuote: (request: QuoteRequest) => void;
  /** Absent inside a thread. */
  readonly onOpenThread?: (message: GroupMessage) => void;
  readonly onOpenThreadWindow?: ((message: GroupMessage) => void) | undefined;
  readonly openThread?: string | null;
  /** The message that a thread answers; null until it is known. */
  readonly thread?: { readonly rootId: string; readonly root: GroupMessage | null };
  readonly head?: ReactNode;
}

/**
 * Shows a group's messages, or the replies of one thread when thread is given, in a
 * MessageTimeline. Rows are drawn by index through renderItem, while actions are looked up by
 * message id through actionsOf. A thread's root stands in the head and is not looked for in
 * state.messages alone, which is why lookups by id also try root.
 */
export function GroupMessageList({
  state,
  members,
  delivery,
  onReply,
  onQuote,
  onOpenThread,
  onOpenThreadWindow,
  openThread = null,
  thread,
  head,
  ...timeline
}: GroupMessageListProps) {
  const { t } = useI18n();
  const { execute: stop } = useCoreCommand("conv.stopAnswers");
  const { messages } = state;
  const { rows } = delivery;
  // Undefined outside a thread and null while the root is not known yet. The lookups below treat
  // both as no root.
  const root = thread?.root;
  // The first message belongs to the group, and so do the pages in its cards.
  const rootRows = useMemo(
    () => ({ ...rows, cardSrc: inAppCardUrl(containingConversation(timeline.cacheKey)) }),
    [rows, timeline.cacheKey],
  );
  const unclearNames = useUnclearNames();
  const dayLabel = useDayLabel();
  const clockTime = useClockTime();
  const rowLabel = useMessageRowLabel();
  const lineOf = useMessageLine();
  const contentsOf = useGroupContents();
  // Rebuilt only when the messages array is a new one. Changing the array in place would leave
  // quotes and actions with old messages.
  const byId = useMemo(() => new Map(messages.map((message) => [message.id, message])), [messages]);
  // The excerpt is the beginning of the message's line, so a message with no words is quoted by
  // its files or card. Every sender that is not an agent counts as a member, and one without a
  // name gets the former-member wording.
  const replyTo = useLatest((message: GroupMessage) =>
    onReply({
      message_id: message.id,
      sender_name:
        clearName(unclearNames, message.sender) || t("settings.chat.group_former_member"),
      sender_kind: message.sender.kind === "agent" ? "agent" : "member",
      excerpt: lineBeginning(stripPreviewMarkup(lineOf(message))),
    }),
  );
  const openThreadOf = useLatest((message: GroupMessage) => onOpenThread?.(message));
  /** A reply right below what it answers, by the same sender, needs no quote. */
  const quotedBy = (message: GroupMessage, index: number): AnsweredMessage | null => {
    const { reply_to_id: id, reply_to: elsewhere = null } = message;
    if (!id) return null;
    const sender = groupSenderKey(message.sender);
    // Walks up through the unbroken run of rows by the same sender. If three rows in a row are by
    // one sender and the third answers the first, the walk passes the second, finds the first and
    // drops the quote. A row by somebody else in between ends the walk, and the quote is shown.
    for (let at = index - 1; at >= 0; at -= 1) {
      const above = messages[at];
      if (!above || groupSenderKey(above.sender) !== sender) break;
      if (above.id === id) return null;
    }
    // A loaded message comes first, then the thread's root, and last the copy that came with the
    // reply, which serves for messages that are not loaded. With none of these there is no quote.
    return byId.get(id) ?? (root?.id === id ? root : elsewhere);
  };
  const renderItem = (index: number, keyBar: ReactNode) => {
    const message = messages[index];
    if (!message) return null;
    // For index 0 this is undefined, which isNewDay takes as a new day, so the first loaded row
    // always has a divider.
    const previous = messages[index - 1];
    // A new day also hides the previous row from GroupMessageRow, so the sender's face and name
    // are drawn again below the divider even if the same sender goes on.
    const newDay = isNewDay(message.created_at, previous?.created_at);
    const isLocal = rows.lookupAgent(message.sender.id)?.runtime_kind === "local";
    // The kind is tested first, so the result of lookupAgent matters for agents only. An agent
    // that is unknown or does not run locally gets no badge.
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
            unclearNames={unclearNames}
            onReplyMessage={replyTo}
            onOpenThread={onOpenThread && openThreadOf}
            threadOpen={message.id === openThread}
            rows={rows}
            keyBar={keyBar}
          />
        </MessageErrorBoundary>
      </>
    );
  };
  // A guess in pixels from the content alone. One line of 240 characters with two images gives 48
  // + 3 * 24 + 2 * 260 = 640. An index without a message gives 60, which is 48 and half a line for
  // the empty text.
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
  // Gathers what can be done with one message. Null means no actions, for an id that is not loaded
  // and for system events. An action that does not apply is undefined, so a reader must test each
  // one before calling it.
  const actionsOf = useLatest((id: string): MessageActions | null => {
    // The root is tried before the map so that the comparison with root below holds by identity,
    // even if the same message is also among the items.
    const message = root?.id === id ? root : byId.get(id);
    if (!message || message.system_event) return null;
    // Text of nothing but white space leaves quote undefined further down, as for a message that
    // holds only files.
    const { content: text, sender } = message;
    // Threads do not nest: neither the root of the shown thread nor a message that already lies in
    // a thread can open one.
    const canOpenThread = message !== root && !message.thread_root_id;
    const senderName = clearName(unclearNames, sender);
    // The card goes through cardAsShown first, so the label is made from the result of that and
    // not from the spec in the message.
    const { label, spoken } = rowLabel(
      senderName,
      contentsOf({ ...message, ui: cardAsShown(message.ui) }),
    );
    // Own messages get no spoken text.
    return {
      label,
      // A function, so the day is worded when it is asked for.
      when: () => `${dayLabel(message.created_at)} ${clockTime(message.created_at)}`,
      spoken: isOwnMessage(message, rows) ? undefined : spoken,
      text,
      isByAgent: sender.kind === "agent",
      reply: () => replyTo(message),
      quote: text.trim()
        ? () =>
            onQuote({
              text: quotableText(text, message.entities, sender.kind === "agent"),
              messageId: id,
              senderName,
            })
        : undefined,
      thread: onOpenThread && canOpenThread ? () => onOpenThread(message) : undefined,
      threadWindow:
        onOpenThreadWindow && canOpenThread ? () => onOpenThreadWindow(message) : undefined,
      react: reactTo(message, rows),
    };
  });
  // The wiring is spread first, so the props after it win. The class name is spread in for a
  // thread only, which keeps an undefined one from replacing a value from the wiring.
  return (
    <MessageTimeline
      {...timeline}
      items={messages}
      renderItem={renderItem}
      estimateSize={estimateSize}
      loadLabel={t("settings.chat.group_load_earlier")}
      actionsOf={actionsOf}
      onQuote={onQuote}
      rootId={thread?.rootId}
      {...(thread && { className: "w-full px-4" })}
      head={
        thread
          ? (keyBar) => (
              <ThreadHead
                root={thread.root}
                replies={messages.length}
                rows={rootRows}
                keyBar={keyBar}
                onReply={replyTo}
              />
            )
          : head
      }
      tail={
        <>
          <GroupOutbox
            {...delivery}
            outbox={state.outbox}
            last={messages.at(-1) ?? null}
            rightRail={thread ? "narrow" : "wide"}
          />
          <PendingAgentRows
            pending={state.pending}
            writing={state.writing}
            members={members}
            threadRootId={thread?.rootId ?? null}
            onStop={(answer) => {
              // The cast relies on cacheKey being the stream id of this conversation, as the card
              // addresses of the root row do above.
              const convStreamId = timeline.cacheKey as ConvStreamId;
              // The answer carries both the agent and the message it replies to, so the command
              // names one answer and not merely an agent.
              void stop({ workspaceId: rows.currentWorkspaceId, convStreamId, ...answer });
            }}
          />
        </>
      }
    />
  );
}

interface ThreadHeadProps {
  /**
   * While this is null only the line with the count is drawn.
   */
  readonly root: GroupMessage | null;
  readonly replies: number;
  readonly rows: MessageRowCallbacks;
  readonly keyBar: ReactNode;
  readonly onReply: (message: GroupMessage) => void;
}

/**
 * The top of a thread: its root, then a line with the number of replies. The root row gets no
 * onOpenThread, so it offers no button for a thread and no summary of the replies that already
 * stand below it.
 */
function ThreadHead({ root, replies, rows, keyBar, onReply }: ThreadHeadProps) {
  const { t } = useI18n();
  const unclearNames = useUnclearNames();
  // The larger number wins, since either can lag behind. A root that counts 5 with 3 loaded gives
  // 5, a root that still counts 5 with 6 loaded gives 6, and without a root the loaded ones count.
  const count = Math.max(root?.reply_count ?? 0, replies);
  return (
    <>
      {root && (
        <MessageErrorBoundary message={root}>
          <GroupMessageRow
            message={root}
            prev={null}
            quoted={null}
            unclearNames={unclearNames}
            onReplyMessage={onReply}
            rows={rows}
            keyBar={keyBar}
          />
        </MessageErrorBoundary>
      )}
      <div className="flex items-center gap-3 pt-4 text-muted-foreground text-xs">
        {t("settings.chat.group_thread_replies", { count })}
        <span className="h-px grow bg-border" />
      </div>
    </>
  );
}
