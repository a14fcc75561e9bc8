// A conversation with an agent, or with one person.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { SessionMeta } from "@orvane/protocol/records/conversation";
import type { ChatMessage } from "@orvane/protocol/records/messages";
import { useEffect, useMemo, useRef } from "react";
import { UiSubmitProvider } from "../../cards/submit-provider.tsx";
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
import type { PersonActions } from "../../prose/people/person-actions.ts";
import { PersonPopover } from "../../prose/people/person-card.tsx";
import { ArtifactHost } from "../artifact/artifact-panel.tsx";
import { ComposerFrame } from "../composer/frame.tsx";
import { useOutbox } from "../composer/outgoing.ts";
import { groupAgentRuns } from "../rows/agent-runs.ts";
import { SessionMessageList } from "../rows/session-list.tsx";
import { AgentIntro, StarterPrompts } from "./agent-intro.tsx";
import {
  type Arriving,
  type ChatIdentity,
  chatIdentity,
  isRowOf,
  useChat,
} from "./agent-pane-state.ts";
import { AgentTail, OutboxRows } from "./agent-tail.tsx";
import { ArchivedNotice } from "./archived-notice.tsx";
import { ComposerDock } from "./composer-dock.tsx";
import { ConversationSurface, useConversationSurface } from "./conversation-surface.tsx";
import { NoConversation, StartConversation } from "./empty-states.tsx";
import { ConversationHeaderActions, type HeaderActionsProps, HeaderBar } from "./headers.tsx";
import { FetchingNote, LocalAgentIssueBanner, useLocalAgentIssue } from "./local-agent.tsx";
import { SessionHeader } from "./session-header.tsx";
import { BubblesSkeleton, ConversationSkeleton } from "./skeleton.tsx";
import { useWindowTitle } from "./window-title.ts";

interface AgentPaneProps {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
  readonly standaloneWindow: boolean;
}

const noMessages: readonly ChatMessage[] = [];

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
  const { snapshot, isLoading } = useChat(workspaceId, convStreamId);
  const inboxRow = useInboxRow(workspaceId, (one) => isRowOf(one, convStreamId));
  const agents = useAgentsById();
  const viewer = useWorkspaceIdentity();
  const identity = chatIdentity(convStreamId, snapshot, inboxRow);
  const { isDirect, agent, peer, row, name } = identity;
  useOwnDirectId(identity, convStreamId, standaloneWindow);
  useWindowTitle(name, standaloneWindow);

  const record = useAgentMap(workspaceId).get(agent?.id ?? "");
  const profile = agent && agents.get(agent.id);
  const archived = Boolean(record?.archived_at);
  const canWrite = identity.writable && !archived;
  const messages = snapshot?.messages ?? noMessages;
  const outbox = useOutbox(convStreamId, snapshot);
  const grouped = useMemo(() => groupAgentRuns(messages), [messages]);
  const arriving = useArrivingMessage(snapshot?.arriving ?? null, agent?.id);
  const surface = useConversationSurface({
    workspaceId,
    convStreamId,
    standaloneWindow,
    agentId: agent?.id,
    canWrite,
    messages,
    outbox,
    hasOlder: snapshot?.has_older ?? false,
  });
  const { rows } = surface.delivery;
  const shownRows = useMemo(
    () => (canWrite ? rows : { ...rows, onToggleReaction: undefined }),
    [rows, canWrite],
  );
  const localAgent = useLocalAgentIssue(record);
  const billing = useBillingStatus(workspaceId, profile?.runtime_kind === "cloud");
  const openDetached = useOpenDetached();
  const { openSettings } = useWorkbenchActions();
  const setText = useRef<(text: string) => void>(null);

  if (isLoading && !snapshot) return <ConversationSkeleton />;
  if (!snapshot || (!agent && !peer))
    return <NoConversation workspaceId={workspaceId} convStreamId={convStreamId} />;

  const isRunning = row?.kind === "session" && row.running;
  const busy =
    !archived &&
    agent !== undefined &&
    ((snapshot.pending ?? null) !== null || snapshot.isStreaming || isRunning);
  const isEmpty = grouped.length === 0 && outbox.length === 0 && !busy;
  const last = grouped.at(-1);
  // It has begun the conversation by itself. What another agent asked of it is no beginning.
  const isUnanswered =
    canWrite &&
    !busy &&
    outbox.length === 0 &&
    !snapshot.has_older &&
    messages.every(
      ({ author, authorId = agent?.id }) => author === "agent" && authorId === agent?.id,
    );
  const continues =
    agent !== undefined &&
    outbox.length === 0 &&
    last?.author === "agent" &&
    (!last.authorName || last.authorName === agent.name);
  const onTheirWay = <OutboxRows {...surface.delivery} outbox={outbox} />;
  const actions = {
    ...surface.search,
    onOpenWindow: standaloneWindow
      ? undefined
      : () => openDetached(workspaceId, convStreamId, name),
  };
  return (
    <ConversationSurface
      frame={surface.frame}
      name={name}
      header={
        agent ? (
          <SessionHeader
            {...actions}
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
            hasOlder={snapshot.has_older}
            standaloneWindow={standaloneWindow}
          />
        ) : (
          <DirectHeader
            name={name}
            peer={peer}
            people={rows.people}
            standaloneWindow={standaloneWindow}
            actions={actions}
          />
        )
      }
      panels={<ArtifactHost workspaceId={workspaceId} standaloneWindow={standaloneWindow} />}
    >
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
      {isEmpty && !snapshot.loading && !agent && (
        <StartConversation workspaceId={workspaceId} name={name} />
      )}
      {!isEmpty && (
        <UiSubmitProvider
          workspaceId={workspaceId}
          convStreamId={convStreamId}
          messages={messages}
          outbox={outbox}
          writable={canWrite}
        >
          <SessionMessageList
            {...surface.timeline}
            key={convStreamId}
            messages={grouped}
            arriving={arriving}
            beforeArriving={outbox.length > 0 && onTheirWay}
            avatar={profile?.avatar ?? agent?.avatar ?? null}
            rows={shownRows}
            tail={
              <>
                {!arriving && onTheirWay}
                <AgentTail
                  workspaceId={workspaceId}
                  convStreamId={convStreamId}
                  rows={rows}
                  agentName={name}
                  busy={busy}
                  avatar={profile?.avatar ?? agent?.avatar}
                  continues={continues}
                  agentProfile={profile ?? (agent && unlisted(agent))}
                />
                {isUnanswered && (
                  <div className="w-full max-w-lg py-4 pl-11">
                    <StarterPrompts
                      prompts={record?.starter_prompts}
                      onSelect={(prompt) => setText.current?.(prompt)}
                    />
                  </div>
                )}
              </>
            }
          />
        </UiSubmitProvider>
      )}
      {archived && agent && (
        <ArchivedNotice
          workspaceId={workspaceId}
          agentId={agent.id}
          canEdit={record?.can.edit ?? false}
        />
      )}
      {!archived && !canWrite && <ReadOnlyNotice isDirect={isDirect} agentId={agent?.id} />}
      {canWrite && (
        <ComposerDock
          {...surface.composer}
          surface={isDirect ? "direct" : "session"}
          billing={billing}
          setTextRef={setText}
          agentName={agent?.name}
          peerName={peer?.name}
          sendDisabled={localAgent.issue !== null}
          notice={
            localAgent.issue ? (
              <LocalAgentIssueBanner
                issue={localAgent.issue}
                canEditAgent={record?.can.edit ?? false}
                onEditAgent={
                  rows.onOpenAgentProfile && agent && (() => rows.onOpenAgentProfile?.(agent.id))
                }
                onManageComputers={standaloneWindow ? undefined : () => openSettings("computers")}
                onRefreshed={() => void localAgent.refetch()}
              />
            ) : (
              localAgent.fetching && <FetchingNote name={localAgent.fetching} />
            )
          }
        />
      )}
    </ConversationSurface>
  );
}

/** The message that an answer will be. Its words come to its own row, many times a second. */
function useArrivingMessage(
  arriving: Arriving | null,
  authorId: string | undefined,
): ChatMessage | undefined {
  return useMemo(
    () =>
      arriving
        ? {
            ...arriving,
            author: "agent",
            ...(authorId !== undefined && { authorId }),
            createdAt: new Date().toISOString(),
            blocks: [],
            streaming: true,
          }
        : undefined,
    [arriving, authorId],
  );
}

interface DirectHeaderProps {
  readonly name: string;
  readonly peer: ChatIdentity["peer"];
  readonly people: PersonActions;
  readonly standaloneWindow: boolean;
  readonly actions: HeaderActionsProps;
}

function DirectHeader({ peer, people, standaloneWindow, actions, ...props }: DirectHeaderProps) {
  const { t } = useI18n();
  const name = props.name || t("settings.chat.group_former_member");
  return (
    <HeaderBar standaloneWindow={standaloneWindow}>
      <h1>
        <PersonPopover
          userId={peer?.user_id}
          name={name}
          image={peer?.image}
          actions={people}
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
      </h1>
      <span className="ml-auto" />
      <ConversationHeaderActions {...actions} />
    </HeaderBar>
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
    computer_id: null,
    archived: false,
    can_talk: true,
  };
}

interface ReadOnlyNoticeProps {
  readonly isDirect: boolean;
  readonly agentId: string | undefined;
}

function ReadOnlyNotice({ isDirect, agentId }: ReadOnlyNoticeProps) {
  const { t } = useI18n();
  const startSession = useStartAgentSession();
  return (
    <ComposerFrame>
      <div className="flex items-center justify-center gap-3 rounded-2xl border border-dashed px-4 py-3 text-muted-foreground">
        {t(isDirect ? "settings.threads.direct_peer_left" : "settings.threads.read_only_hint")}
        {agentId && (
          <Button size="sm" variant="outline" onClick={() => startSession(agentId, "")}>
            {t("settings.threads.read_only_start_own")}
          </Button>
        )}
      </div>
    </ComposerFrame>
  );
}
