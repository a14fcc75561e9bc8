import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { GroupMeta, GroupSnapshot } from "@orvane/protocol/records/conversation";
import type { DraftData, ReplyTarget } from "@orvane/protocol/records/drafts";
import type { GroupMessage } from "@orvane/protocol/records/messages";
import { Settings } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { GroupConnectorCards } from "../../cards/connectors/group-cards.tsx";
import { useCoreCommand, useCoreQuery } from "../../data/hooks.ts";
import { useOpenDetached } from "../../data/open-conversation.ts";
import { useWorkbenchActions, useWorkbenchState } from "../../data/store/workbench-store.tsx";
import { useAgentsById, useBillingStatus, useInboxRow } from "../../data/workspace.ts";
import { Avatar } from "../../design/avatar/avatar.tsx";
import { focusComposer } from "../../design/focus.ts";
import { headerButton } from "../../design/icon-button-look.ts";
import { ConversationKindBadge } from "../../design/kind-badge.tsx";
import { TooltipHint } from "../../design/tooltip.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { ArtifactHost } from "../artifact/artifact-panel.tsx";
import { useMessageRowProps } from "../blocks/row-callbacks.ts";
import { DropHint } from "../composer/drop-hint.tsx";
import { useFileDropZone } from "../composer/drop-zone.ts";
import type { StageFiles } from "../composer/staging.ts";
import { useConversationMedia } from "../files/media-list.ts";
import { PendingAgentRows, useGroupRows } from "../rows/group-list.tsx";
import { GroupOutbox, UnsentBanner } from "../rows/outbox-rows.tsx";
import { useTargetMessage } from "../rows/session-list.tsx";
import type { QuoteRequest } from "../timeline/message-actions.ts";
import { MessageTimeline } from "../timeline/message-timeline.tsx";
import { ComposerDock } from "./composer-dock.tsx";
import { ConversationFind } from "./conversation-find.tsx";
import { NoConversation } from "./empty-states.tsx";
import { ConversationHeaderActions, HeaderBar } from "./headers.tsx";
import { ConversationSkeleton } from "./skeleton.tsx";
import { ThreadPanel } from "./thread-panel.tsx";

interface GroupPaneProps {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
  readonly standaloneWindow: boolean;
  /** The first message of the thread that was asked for. */
  readonly thread?: string;
}

const noMessages: readonly GroupMessage[] = [];

/** The thread beside the group is the one being read or searched. */
function threadClaimsFind(): boolean {
  const panel = document.querySelector("[data-thread-panel]:not([hidden])");
  return (
    panel !== null &&
    (panel.contains(document.activeElement) ||
      panel.querySelector("[data-local-search-bar]") !== null)
  );
}

export function GroupConversationPane({
  workspaceId,
  convStreamId,
  standaloneWindow,
  thread,
}: GroupPaneProps) {
  const { t } = useI18n();
  const { openThread, closeThread, scrollToMessage, setGroupSettingsOpen } = useWorkbenchActions();
  const topics = [`conv:${convStreamId}`];
  const conversation = useCoreQuery<GroupSnapshot>(topics, "conv.open", {
    workspaceId,
    convStreamId,
  });
  const draft = useCoreQuery<DraftData>(topics, "conv.getDraft", { workspaceId, convStreamId });
  const row = useInboxRow(
    workspaceId,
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
  /** Messages that were delivered at once and never waited in the outbox. */
  const [sent, setSent] = useState(0);
  const scroller = useRef<HTMLDivElement>(null);
  const stageFiles = useRef<StageFiles>(null);
  const target = useTargetMessage(convStreamId);
  const messages = snapshot?.messages ?? noMessages;
  useConversationMedia(convStreamId, messages, snapshot?.outbox);
  const { threadRootId, artifact } = useWorkbenchState((state) => state.activeRightPanel);
  const groupId = convStreamId.slice("group:".length);
  const { replyTo: _, ...list } = useGroupRows(messages, rows, {
    reply: setPendingReply,
    quote: setPendingQuote,
    thread: ({ id }) => {
      openThread(id);
      focusComposer("thread");
    },
    threadWindow: standaloneWindow
      ? undefined
      : ({ id }) => openDetached(workspaceId, `thread:${groupId}:${id}`, name),
    openThread: artifact ? null : (threadRootId ?? null),
  });
  useEffect(() => {
    if (thread) openThread(thread);
  }, [thread, openThread]);
  const { isDragOver, dropZoneProps } = useFileDropZone({
    disabled: !draft.data,
    onDropFiles: (files) => void stageFiles.current?.(files),
  });
  if (conversation.isLoading && !snapshot) return <ConversationSkeleton />;
  if (!snapshot) return <NoConversation />;

  const { outbox } = snapshot;
  const failed = outbox.filter(({ status }) => status === "failed").length;
  const jumpTo = (messageId: string) => scrollToMessage(convStreamId, messageId);
  return (
    <div className="flex min-h-0 min-w-0 grow">
      <section
        aria-label={name}
        className="relative flex min-w-[min(380px,38%)] grow flex-col"
        {...dropZoneProps}
      >
        <HeaderBar standaloneWindow={standaloneWindow}>
          <h1 className="min-w-0">
            <button
              type="button"
              disabled={!meta}
              onClick={() => setGroupSettingsOpen(true)}
              className="flex max-w-full items-center gap-2 rounded-lg py-1 pr-2 pl-1 font-semibold enabled:hover:bg-accent"
            >
              <Avatar name={name} avatar={group?.avatar} fallback="room" />
              <span className="truncate">{name}</span>
              <ConversationKindBadge kind="group" visibility={group?.visibility ?? "public"} />
              {meta && (
                <span className="font-normal text-muted-foreground">({members.length})</span>
              )}
            </button>
          </h1>
          <span className="ml-auto" />
          <ConversationHeaderActions
            searchOpen={searchOpen}
            onToggleSearch={() => setSearchOpen(!searchOpen)}
            onOpenWindow={
              standaloneWindow ? undefined : () => openDetached(workspaceId, convStreamId, name)
            }
          />
          <TooltipHint content={t("settings.chat.group_settings")}>
            <button
              type="button"
              aria-label={t("settings.chat.group_settings")}
              disabled={!meta}
              onClick={() => setGroupSettingsOpen(true)}
              className={headerButton}
            >
              <Settings />
            </button>
          </TooltipHint>
        </HeaderBar>
        <ConversationFind
          {...{ workspaceId, convStreamId }}
          open={searchOpen}
          onOpenChange={setSearchOpen}
          onJump={jumpTo}
          claimFind={() => !threadClaimsFind()}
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
          outboxCount={outbox.length + sent}
          head={messages.length === 0 && !snapshot.loading && meta && <GroupIntro meta={meta} />}
          tail={
            <>
              <GroupOutbox
                outbox={outbox}
                last={messages.at(-1) ?? null}
                rightRail="wide"
                rows={rows}
                onRetryOutbox={retry}
                onDeleteOutbox={discard}
              />
              <PendingAgentRows
                pending={snapshot.pending}
                writing={snapshot.writing}
                members={members}
                threadRootId={null}
              />
            </>
          }
        />
        {!threadRootId && (
          <GroupConnectorCards
            groupId={groupId}
            groupName={name}
            workspaceId={workspaceId}
            onOpenFile={rows.onOpenFile}
          />
        )}
        <ComposerDock
          workspaceId={workspaceId}
          convStreamId={convStreamId}
          surface="group"
          draft={draft}
          billing={billing}
          members={members}
          canMentionAll={group?.can?.mention_everyone ?? false}
          pendingReply={pendingReply}
          onConsumePendingReply={() => setPendingReply(null)}
          pendingQuote={pendingQuote}
          onConsumePendingQuote={() => setPendingQuote(null)}
          onJumpToMessage={jumpTo}
          onOpenFile={rows.onOpenFile}
          stageFilesRef={stageFiles}
          onSent={() => setSent(sent + 1)}
        />
        {isDragOver && <DropHint />}
      </section>
      {threadRootId && (
        <ThreadPanel
          key={threadRootId}
          workspaceId={workspaceId}
          groupId={groupId}
          rootId={threadRootId}
          seedRoot={messages.find(({ id }) => id === threadRootId) ?? null}
          record={meta ?? null}
          billing={billing}
          standaloneWindow={standaloneWindow}
          hidden={artifact !== undefined}
          onClose={closeThread}
        />
      )}
      <ArtifactHost workspaceId={workspaceId} standaloneWindow={standaloneWindow} />
    </div>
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
