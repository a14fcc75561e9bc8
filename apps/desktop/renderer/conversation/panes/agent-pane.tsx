// A conversation with an agent, or with one person.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { SessionMeta } from "@orvane/protocol/records/conversation";
import type { DraftData } from "@orvane/protocol/records/drafts";
import type { ChatMessage, OutboxItem } from "@orvane/protocol/records/messages";
import { useEffect, useMemo, useRef, useState } from "react";
import { UiSubmitProvider } from "../../cards/submit-provider.tsx";
import { useCoreCommand, useCoreQuery } from "../../data/hooks.ts";
import { useOpenDetached, useStartAgentSession } from "../../data/open-conversation.ts";
import { useWorkbenchActions, useWorkspaceId } from "../../data/store/workbench-store.tsx";
import {
  useAgentMap,
  useAgentsById,
  useBillingStatus,
  useInboxRow,
  useWorkspaceIdentity,
  type WorkspaceAgent,
} from "../../data/workspace.ts";
import { Avatar } from "../../design/avatar/avatar.tsx";
import { Button } from "../../design/button.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { PersonPopover } from "../../prose/people/person-card.tsx";
import { ArtifactHost } from "../artifact/artifact-panel.tsx";
import { useMessageRowProps } from "../blocks/row-callbacks.ts";
import { DropHint } from "../composer/drop-hint.tsx";
import { useFileDropZone } from "../composer/drop-zone.ts";
import { ComposerFrame } from "../composer/frame.tsx";
import type { StageFiles } from "../composer/staging.ts";
import { useConversationMedia } from "../files/media-list.ts";
import { groupAgentRuns } from "../rows/agent-runs.ts";
import { UnsentBanner } from "../rows/outbox-rows.tsx";
import { SessionMessageList, useTargetMessage } from "../rows/session-list.tsx";
import type { QuoteRequest } from "../timeline/message-actions.ts";
import { AgentIntro } from "./agent-intro.tsx";
import { type ChatIdentity, chatIdentity, isRowOf, useChat } from "./agent-pane-state.ts";
import { AgentTail } from "./agent-tail.tsx";
import { ArchivedNotice } from "./archived-notice.tsx";
import { ComposerDock } from "./composer-dock.tsx";
import { ConversationFind } from "./conversation-find.tsx";
import { NoConversation, StartConversation } from "./empty-states.tsx";
import { ConversationHeaderActions, HeaderBar } from "./headers.tsx";
import { LocalAgentIssueBanner, useLocalAgentIssue } from "./local-agent.tsx";
import { SessionHeader } from "./session-header.tsx";
import { BubblesSkeleton, ConversationSkeleton } from "./skeleton.tsx";

interface AgentPaneProps {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
  readonly standaloneWindow: boolean;
}

const noMessages: readonly ChatMessage[] = [];
const noOutbox: readonly OutboxItem[] = [];

/** A direct conversation may first be named by the person; the inbox knows its own id. */
function useOwnDirectId(
  { isDirect, id, row }: ChatIdentity,
  convStreamId: ConvStreamId,
  standaloneWindow: boolean,
): void {
  const workspaceId = useWorkspaceId();
  const { leave } = useWorkbenchActions();
  const directId = row?.kind === "direct" ? row.direct_id : undefined;
  useEffect(() => {
    if (!isDirect || standaloneWindow || directId === undefined || directId === id) return;
    leave(convStreamId, { workspaceId, convStreamId: `direct:${directId}` });
  }, [isDirect, standaloneWindow, directId, id, convStreamId, workspaceId, leave]);
}

export function AgentConversationPane({
  workspaceId,
  convStreamId,
  standaloneWindow,
}: AgentPaneProps) {
  const { t } = useI18n();
  const { scrollToMessage } = useWorkbenchActions();
  const topics = [`conv:${convStreamId}`];
  const { snapshot, isLoading } = useChat(workspaceId, convStreamId);
  const draft = useCoreQuery<DraftData>(topics, "conv.getDraft", { workspaceId, convStreamId });
  const inboxRow = useInboxRow(workspaceId, (one) => isRowOf(one, convStreamId));
  const agents = useAgentsById();
  const viewer = useWorkspaceIdentity();
  const identity = chatIdentity(convStreamId, snapshot, inboxRow);
  const { isDirect, agent, peer, row, name } = identity;
  useOwnDirectId(identity, convStreamId, standaloneWindow);

  const record = useAgentMap(workspaceId).get(agent?.id ?? "");
  const profile = agent && agents.get(agent.id);
  const archived = Boolean(record?.archived_at);
  const canWrite = identity.writable && !archived;
  const { rows, retry, discard } = useMessageRowProps(
    workspaceId,
    convStreamId,
    standaloneWindow,
    agent?.id,
  );
  const shownRows = useMemo(
    () => (canWrite ? rows : { ...rows, onToggleReaction: undefined }),
    [rows, canWrite],
  );
  const localAgent = useLocalAgentIssue(workspaceId, record);
  const billing = useBillingStatus(workspaceId, profile?.runtime_kind === "cloud");
  const { execute: loadOlder } = useCoreCommand("conv.loadOlder");
  const openDetached = useOpenDetached();

  const [searchOpen, setSearchOpen] = useState(false);
  const [pendingQuote, setPendingQuote] = useState<QuoteRequest | null>(null);
  /** Messages that were delivered at once and never waited in the outbox. */
  const [sent, setSent] = useState(0);
  const scroller = useRef<HTMLDivElement>(null);
  const stageFiles = useRef<StageFiles>(null);
  const setText = useRef<(text: string) => void>(null);
  const target = useTargetMessage(convStreamId);
  const messages = snapshot?.messages ?? noMessages;
  useConversationMedia(convStreamId, messages, snapshot?.outbox);
  const grouped = useMemo(() => groupAgentRuns(messages), [messages]);
  const { isDragOver, dropZoneProps } = useFileDropZone({
    disabled: !canWrite || !draft.data,
    onDropFiles: (files) => void stageFiles.current?.(files),
  });

  if (isLoading && !snapshot) return <ConversationSkeleton />;
  if (!snapshot || (!agent && !peer)) return <NoConversation />;

  const outbox = snapshot.outbox ?? noOutbox;
  const isRunning = row?.kind === "session" && row.running;
  const busy =
    !archived &&
    agent !== undefined &&
    ((snapshot.pending ?? null) !== null || snapshot.isStreaming || isRunning);
  const failed = outbox.filter(({ status }) => status === "failed").length;
  const isEmpty = grouped.length === 0 && outbox.length === 0 && !busy;
  const last = grouped.at(-1);
  const continues =
    agent !== undefined &&
    outbox.length === 0 &&
    last?.author === "agent" &&
    (!last.authorName || last.authorName === agent.name);
  const headerActions = {
    searchOpen,
    onToggleSearch: () => setSearchOpen(!searchOpen),
    onOpenWindow: standaloneWindow
      ? undefined
      : () => openDetached(workspaceId, convStreamId, name),
  };
  return (
    <div className="flex min-h-0 min-w-0 grow">
      <section
        aria-label={name}
        className="relative flex min-w-[min(380px,38%)] grow flex-col"
        {...dropZoneProps}
      >
        {agent ? (
          <SessionHeader
            {...headerActions}
            workspaceId={workspaceId}
            sessionId={identity.id}
            agent={agent}
            agentProfile={profile}
            canEditAgent={record?.can.edit ?? false}
            archived={archived}
            title={identity.title}
            deletable={identity.deletable}
            busy={busy}
            messageCount={messages.length}
            standaloneWindow={standaloneWindow}
          />
        ) : (
          <HeaderBar standaloneWindow={standaloneWindow}>
            <PersonPopover
              userId={peer?.user_id}
              name={name}
              image={peer?.image}
              actions={rows.people}
              trigger={
                <button
                  type="button"
                  className="flex items-center gap-2 rounded-lg py-1 pr-2 pl-1 font-semibold hover:bg-accent"
                >
                  <Avatar
                    name={name}
                    avatar={peer?.image ? { kind: "image", value: peer.image, color: null } : null}
                    fallback="person"
                  />
                  {name}
                </button>
              }
            />
            <span className="ml-auto" />
            <ConversationHeaderActions {...headerActions} />
          </HeaderBar>
        )}
        <ConversationFind
          workspaceId={workspaceId}
          convStreamId={convStreamId}
          open={searchOpen}
          onOpenChange={setSearchOpen}
          onJump={(messageId) => scrollToMessage(convStreamId, messageId)}
        />
        {failed > 0 && (
          <UnsentBanner
            count={failed}
            onClick={() =>
              scroller.current?.scrollTo({ top: scroller.current.scrollHeight, behavior: "smooth" })
            }
          />
        )}
        {isEmpty && snapshot.loading && <BubblesSkeleton />}
        {isEmpty && !snapshot.loading && agent && (
          <AgentIntro
            agent={agent}
            record={record}
            userName={viewer?.name ?? ""}
            canWrite={canWrite}
            setTextRef={setText}
          />
        )}
        {isEmpty && !snapshot.loading && !agent && <StartConversation name={name} />}
        {!isEmpty && (
          <UiSubmitProvider
            workspaceId={workspaceId}
            convStreamId={convStreamId}
            messages={messages}
            outbox={outbox}
            writable={canWrite}
          >
            <SessionMessageList
              key={convStreamId}
              scrollerRef={scroller}
              cacheKey={convStreamId}
              messages={grouped}
              hasOlder={snapshot.has_older}
              onLoadOlder={async () => (await loadOlder({ workspaceId, convStreamId })).ok}
              target={target}
              avatar={profile?.avatar ?? agent?.avatar ?? null}
              rows={shownRows}
              tail={
                <AgentTail
                  workspaceId={workspaceId}
                  convStreamId={convStreamId}
                  messages={messages}
                  outbox={outbox}
                  agentName={name}
                  busy={busy}
                  rows={rows}
                  onRetryOutbox={retry}
                  onDeleteOutbox={discard}
                  avatar={profile?.avatar ?? agent?.avatar}
                  continues={continues}
                  agentProfile={profile ?? (agent && unlisted(agent))}
                />
              }
              outboxCount={outbox.length + sent}
              onQuote={canWrite ? setPendingQuote : undefined}
            />
          </UiSubmitProvider>
        )}
        {archived && agent ? (
          <ArchivedNotice
            workspaceId={workspaceId}
            agentId={agent.id}
            canEdit={record?.can.edit ?? false}
          />
        ) : canWrite ? (
          <ComposerDock
            workspaceId={workspaceId}
            convStreamId={convStreamId}
            surface={isDirect ? "direct" : "session"}
            draft={draft}
            billing={billing}
            pendingQuote={pendingQuote}
            onConsumePendingQuote={() => setPendingQuote(null)}
            onJumpToMessage={(messageId) => scrollToMessage(convStreamId, messageId)}
            onOpenFile={rows.onOpenFile}
            stageFilesRef={stageFiles}
            onSent={() => setSent(sent + 1)}
            setTextRef={setText}
            agentName={agent?.name}
            peerName={peer?.name}
            sendDisabled={localAgent.issue !== null}
            notice={
              localAgent.issue && (
                <LocalAgentIssueBanner
                  workspaceId={workspaceId}
                  issue={localAgent.issue}
                  canEditAgent={record?.can.edit ?? false}
                  onEditAgent={
                    rows.onOpenAgentProfile && agent && (() => rows.onOpenAgentProfile?.(agent.id))
                  }
                  onRefreshed={() => void localAgent.refetch()}
                />
              )
            }
          />
        ) : (
          <ReadOnlyNotice
            agentId={agent?.id}
            text={t(
              isDirect ? "settings.threads.direct_peer_left" : "settings.threads.read_only_hint",
            )}
          />
        )}
        {isDragOver && <DropHint />}
      </section>
      <ArtifactHost workspaceId={workspaceId} standaloneWindow={standaloneWindow} />
    </div>
  );
}

/** An agent that the workspace doesn't list, as far as the conversation knows it. */
function unlisted({ id, name, avatar }: SessionMeta["agent"]): WorkspaceAgent {
  return {
    id,
    name,
    avatar,
    summary: "",
    runtime_kind: "cloud",
    model_id: null,
    archived: false,
  };
}

function ReadOnlyNotice({
  agentId,
  text,
}: {
  readonly agentId: string | undefined;
  readonly text: string;
}) {
  const { t } = useI18n();
  const startSession = useStartAgentSession();
  return (
    <ComposerFrame>
      <div className="flex items-center justify-center gap-3 rounded-2xl border border-dashed px-4 py-3 text-muted-foreground">
        {text}
        {agentId && (
          <Button size="sm" variant="outline" onClick={() => startSession(agentId, "")}>
            {t("settings.threads.read_only_start_own")}
          </Button>
        )}
      </div>
    </ComposerFrame>
  );
}
