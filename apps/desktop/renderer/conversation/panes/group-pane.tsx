import { type ReactNode, useMemo, useRef, useState } from "react";
import type { ConvStreamId } from "../../../shared/conv-stream-id.ts";
import type { GroupMeta, GroupSnapshot } from "../../../shared/records/conversation.ts";
import type { DraftData, ReplyTarget } from "../../../shared/records/drafts.ts";
import type { GroupMessage, PendingAgentWork } from "../../../shared/records/messages.ts";
import { useCoreCommand, useCoreQuery } from "../../data/hooks.ts";
import { useOpenDetached } from "../../data/open-conversation.ts";
import { useWorkbenchStore } from "../../data/store/workbench-store.tsx";
import { cutText, messagePreviewText } from "../../data/text-preview.ts";
import { useAgentsById, useBillingStatus, useInbox } from "../../data/workspace.ts";
import { Avatar } from "../../design/avatar/avatar.tsx";
import { shortcutText } from "../../design/keys.ts";
import { ConversationKindBadge } from "../../design/kind-badge.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { DropHint } from "../composer/drop-hint.tsx";
import { useFileDropZone } from "../composer/drop-zone.ts";
import type { StageFiles } from "../composer/staging.ts";
import { MessageErrorBoundary } from "../prose/error-boundaries.tsx";
import { isNewDay, useDayLabel } from "../rows/days.ts";
import { GroupMessageRow } from "../rows/group-row.tsx";
import { groupSenderKey } from "../rows/group-text.ts";
import { estimateTextHeight } from "../rows/heights.ts";
import { useLatest } from "../rows/latest.ts";
import { OutboxMessageRow, UnsentBanner } from "../rows/outbox-rows.tsx";
import { AgentProgressRow } from "../rows/progress-rows.tsx";
import { useMessageRowProps } from "../rows/row-callbacks.ts";
import { useMessageRowLabel, useTargetMessage } from "../rows/session-list.tsx";
import { DayDivider } from "../timeline/furniture.tsx";
import type { MessageActions, QuoteRequest } from "../timeline/message-actions.ts";
import { MessageTimeline } from "../timeline/message-timeline.tsx";
import { ComposerDock } from "./composer-dock.tsx";
import { ConversationFind } from "./conversation-find.tsx";
import { NoConversation } from "./empty-states.tsx";
import { ConversationHeaderActions, HeaderBar } from "./headers.tsx";
import { ConversationSkeleton } from "./skeleton.tsx";

interface GroupPaneProps {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
  readonly standaloneWindow: boolean;
  /** The first message of the thread that was asked for. */
  readonly thread?: string;
}

const noMessages: readonly GroupMessage[] = [];

export function GroupConversationPane({
  workspaceId,
  convStreamId,
  standaloneWindow,
}: GroupPaneProps) {
  const { t } = useI18n();
  const store = useWorkbenchStore();
  const topics = [`conv:${convStreamId}`];
  const conversation = useCoreQuery<GroupSnapshot>(topics, "conv.open", {
    workspaceId,
    convStreamId,
  });
  const draft = useCoreQuery<DraftData>(topics, "conv.getDraft", { workspaceId, convStreamId });
  const row = useInbox(workspaceId).data?.rows.find(
    (one) => one.kind === "group" && `group:${one.group_id}` === convStreamId,
  );
  const agents = useAgentsById();
  const snapshot = conversation.data;
  const meta = snapshot?.meta as GroupMeta | null | undefined;
  const group = meta?.group;
  const members = meta?.members ?? [];
  const name = group?.name ?? (row?.kind === "group" ? row.name : "");
  const hasCloudAgent = members.some(
    ({ kind, id }) => kind === "agent" && agents.get(id)?.runtime_kind === "cloud",
  );
  const billing = useBillingStatus(workspaceId, hasCloudAgent);
  const { rows, retry, discard } = useMessageRowProps(workspaceId, convStreamId, standaloneWindow);
  const { execute: loadOlder } = useCoreCommand("conv.loadOlder");
  const openDetached = useOpenDetached();
  const [searchOpen, setSearchOpen] = useState(false);
  const [pendingQuote, setPendingQuote] = useState<QuoteRequest | null>(null);
  const [pendingReply, setPendingReply] = useState<ReplyTarget | null>(null);
  const scroller = useRef<HTMLDivElement>(null);
  const stageFiles = useRef<StageFiles>(null);
  const target = useTargetMessage(convStreamId);
  const messages = snapshot?.messages ?? noMessages;
  const list = useGroupRows(messages, rows, setPendingReply, setPendingQuote);
  const { isDragOver, dropZoneProps } = useFileDropZone({
    disabled: !draft.data,
    onDropFiles: (files) => void stageFiles.current?.(files),
  });
  if (conversation.isLoading && !snapshot) return <ConversationSkeleton />;
  if (!snapshot) return <NoConversation />;

  const { outbox } = snapshot;
  const failed = outbox.filter(({ status }) => status === "failed").length;
  const jumpTo = (messageId: string) => store.scrollToMessage(convStreamId, messageId);
  return (
    <section aria-label={name} className="relative flex min-w-0 grow flex-col" {...dropZoneProps}>
      <HeaderBar standaloneWindow={standaloneWindow}>
        <Avatar name={name} avatar={group?.avatar} fallback="room" />
        <h1 className="ml-1 truncate font-semibold">{name}</h1>
        <ConversationKindBadge kind="group" visibility={group?.visibility ?? "public"} />
        {meta && <span className="text-muted-foreground">({members.length})</span>}
        <span className="ml-auto" />
        <ConversationHeaderActions
          searchOpen={searchOpen}
          onToggleSearch={() => setSearchOpen(!searchOpen)}
          onOpenWindow={
            standaloneWindow ? undefined : () => openDetached(workspaceId, convStreamId, name)
          }
        />
      </HeaderBar>
      <ConversationFind
        {...{ workspaceId, convStreamId }}
        open={searchOpen}
        onOpenChange={setSearchOpen}
        onJump={jumpTo}
      />
      {failed > 0 && (
        <UnsentBanner
          count={failed}
          onClick={() =>
            scroller.current?.scrollTo({ top: scroller.current.scrollHeight, behavior: "smooth" })
          }
        />
      )}
      <MessageTimeline
        key={convStreamId}
        scrollerRef={scroller}
        cacheKey={convStreamId}
        items={messages}
        {...list}
        hasOlder={snapshot.has_older}
        onLoadOlder={async () => (await loadOlder({ workspaceId, convStreamId })).ok}
        loadLabel={t("settings.chat.group_load_earlier")}
        target={target}
        onQuote={setPendingQuote}
        outboxCount={outbox.length}
        head={messages.length === 0 && !snapshot.loading && meta && <GroupIntro meta={meta} />}
        tail={
          <>
            {outbox.map((item) => (
              <OutboxMessageRow
                key={item.local_id}
                outboxItem={item}
                rows={rows}
                onRetryOutbox={retry}
                onDeleteOutbox={discard}
              />
            ))}
            <PendingAgentRows
              pending={snapshot.pending}
              writing={snapshot.writing}
              members={members}
            />
          </>
        }
      />
      <ComposerDock
        workspaceId={workspaceId}
        convStreamId={convStreamId}
        surface="group"
        draft={draft}
        billing={billing}
        members={members}
        canMentionAll={group?.can.mention_everyone ?? false}
        pendingReply={pendingReply}
        onConsumePendingReply={() => setPendingReply(null)}
        pendingQuote={pendingQuote}
        onConsumePendingQuote={() => setPendingQuote(null)}
        onJumpToMessage={jumpTo}
        onOpenFile={rows.onOpenFile}
        stageFilesRef={stageFiles}
      />
      {isDragOver && <DropHint />}
    </section>
  );
}

function GroupIntro({ meta: { group, members } }: { readonly meta: GroupMeta }) {
  const { t } = useI18n();
  const visibility = group.visibility ?? "public";
  const empty = `settings.chat.group_empty_${visibility}`;
  const hasAgent = members.some(({ kind }) => kind === "agent");
  const lines = [
    `${empty}_line1`,
    `${empty}_line2`,
    ...(hasAgent
      ? ["settings.chat.group_empty_line3", "settings.chat.group_empty_line4"]
      : [`${empty}_no_agents_line3`]),
  ];
  return (
    <div className="flex flex-col items-center gap-1.5 px-8 py-10 text-center text-muted-foreground">
      {lines.map((line) => (
        <p key={line} className="first:font-medium first:text-foreground">
          {t(line)}
        </p>
      ))}
    </div>
  );
}

interface PendingAgentRowsProps {
  readonly pending: readonly PendingAgentWork[];
  readonly writing: readonly string[];
  readonly members: GroupMeta["members"];
}

export function PendingAgentRows({ pending, writing, members }: PendingAgentRowsProps) {
  return pending
    .filter(({ thread_root_id: root }) => root === null)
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
        />
      );
    });
}

function useGroupRows(
  messages: readonly GroupMessage[],
  rows: ReturnType<typeof useMessageRowProps>["rows"],
  reply: (target: ReplyTarget) => void,
  quote: (request: QuoteRequest) => void,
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
            replyShortcut={shortcutText("messageReply")}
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
    return 48 + estimateTextHeight(message?.content ?? "") + 260 * images + (message?.ui ? 320 : 0);
  };
  const actionsOf = useLatest((id: string): MessageActions | null => {
    const message = byId.get(id);
    if (!message || message.system_event) return null;
    const { content: text, sender, reactions } = message;
    const { onToggleReaction } = rows;
    return {
      label: rowLabel(sender.name, text),
      text,
      reply: () => replyTo(message),
      quote: text.trim()
        ? () => quote({ text, messageId: id, senderName: sender.name })
        : undefined,
      react:
        reactions && onToggleReaction
          ? (emoji, source) => onToggleReaction(id, emoji, source)
          : undefined,
    };
  });
  return { renderItem, estimateSize, actionsOf };
}
