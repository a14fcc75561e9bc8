// A conversation with an agent, or with one person.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { type RefObject, useEffect, useRef } from "react";
import { imageAvatar } from "../../data/avatar-image.ts";
import { useOpenDetached } from "../../data/open-conversation.ts";
import { useWorkbenchActions, useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useBillingStatus, useWorkspaceIdentity } from "../../data/workspace.ts";
import { Avatar } from "../../design/avatar/avatar.tsx";
import { ConversationKindBadge } from "../../design/kind-badge.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import type { PersonActions } from "../../prose/people/person-actions.ts";
import { PersonPopover } from "../../prose/people/person-card.tsx";
import { ArtifactHost } from "../artifact/artifact-panel.tsx";
import { AgentIntro } from "./agent-intro.tsx";
import { type Chat, type ChatIdentity, isEmptyChat, useChat } from "./agent-pane-state.ts";
import { ChatFoot } from "./chat-foot.tsx";
import { ChatMessages } from "./chat-messages.tsx";
import { ConversationSurface, useConversationSurface } from "./conversation-surface.tsx";
import { NoConversation, StartConversation } from "./empty-states.tsx";
import { ConversationHeaderActions, type HeaderActionsProps, HeaderBar } from "./headers.tsx";
import { useLocalAgentIssue } from "./local-agent.tsx";
import { SessionHeader } from "./session-header.tsx";
import { BubblesSkeleton, HeaderSkeleton } from "./skeleton.tsx";
import { useWindowTitle } from "./window-title.ts";

interface AgentPaneProps {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
  readonly standaloneWindow: boolean;
}

/** A direct conversation may first be named by the person; the inbox knows its own id. */
function useOwnDirectId(
  { isDirect, id, row }: ChatIdentity,
  convStreamId: ConvStreamId,
  standaloneWindow: boolean,
): void {
  const workspaceId = useWorkspaceId();
  const { leave } = useWorkbenchActions();
  // Undefined until the inbox row is known, and for a session; the effect below then waits.
  const directId = row?.kind === "direct" ? row.direct_id : undefined;
  useEffect(() => {
    // Opened as "direct:u1" with a row whose direct_id is "d1", the pane goes on to "direct:d1".
    // There id and directId are equal, so the effect stops and cannot loop. A standalone window
    // keeps the id that it was opened with.
    if (!isDirect || standaloneWindow || directId === undefined || directId === id) return;
    leave(convStreamId, { workspaceId, convStreamId: `direct:${directId}` });
  }, [isDirect, standaloneWindow, directId, id, convStreamId, workspaceId, leave]);
}

export function AgentConversationPane({
  workspaceId,
  convStreamId,
  standaloneWindow,
}: AgentPaneProps) {
  // The one source for header, messages and foot; they get this object or parts of it, so they
  // agree on who is there and whether writing is allowed.
  const chat = useChat(workspaceId, convStreamId);
  const { agent, record, profile, name, canWrite, messages, outbox, hasOlder, newer } = chat;
  useOwnDirectId(chat, convStreamId, standaloneWindow);
  useWindowTitle(name, standaloneWindow);
  // Receives the ungrouped messages; the grouped ones go to the list through `chat`.
  const surface = useConversationSurface({
    workspaceId,
    convStreamId,
    standaloneWindow,
    agentId: agent?.id,
    canWrite,
    messages,
    outbox,
    hasOlder,
    newer,
  });
  const localAgent = useLocalAgentIssue(record);
  // The second argument is false while the profile is unknown, and for an agent whose runtime is
  // not the cloud.
  const billing = useBillingStatus(workspaceId, profile?.runtime_kind === "cloud");
  const openDetached = useOpenDetached();
  // Links siblings without a redraw: the foot hands it to the composer dock, and the starter
  // prompts in the intro or below the messages call what it holds. It is null at first and without
  // a composer, so a caller has to allow for null.
  const setText = useRef<(text: string) => void>(null);

  // During the first load isMissing is true as well, so without the second test each conversation
  // would flash as not found. This return must stay below the hooks above, since React needs them
  // to run in the same order on each draw.
  if (chat.isMissing && !chat.isLoading)
    return <NoConversation workspaceId={workspaceId} convStreamId={convStreamId} />;

  // Shared by both headers. A standalone window gets no onOpenWindow, as it already is a window of
  // its own.
  const actions = {
    ...surface.search,
    onOpenWindow: standaloneWindow
      ? undefined
      : () => openDetached(workspaceId, convStreamId, name),
  };
  // Past the loading state a conversation that is not missing has an agent or a peer, so the
  // direct header is reached only with a peer. The artifact host and the foot are handed over in
  // each state, also while the skeletons stand in for header and messages.
  return (
    <ConversationSurface
      frame={surface.frame}
      name={name}
      title={chat.title}
      isLoading={chat.isLoading}
      header={
        chat.isLoading ? (
          <HeaderSkeleton />
        ) : agent ? (
          <SessionHeader
            {...actions}
            workspaceId={workspaceId}
            sessionId={chat.id}
            agent={agent}
            agentProfile={profile}
            canEditAgent={record?.can.edit ?? false}
            archived={chat.archived}
            title={chat.title}
            deletable={chat.deletable}
            busy={chat.busy}
            messageCount={messages.length}
            hasOlder={hasOlder}
            standaloneWindow={standaloneWindow}
          />
        ) : (
          <DirectHeader
            name={name}
            peer={chat.peer}
            people={surface.delivery.rows.people}
            standaloneWindow={standaloneWindow}
            actions={actions}
          />
        )
      }
      panels={<ArtifactHost workspaceId={workspaceId} standaloneWindow={standaloneWindow} />}
    >
      {isEmptyChat(chat) ? (
        <EmptyChat workspaceId={workspaceId} chat={chat} setTextRef={setText} />
      ) : (
        <ChatMessages
          workspaceId={workspaceId}
          convStreamId={convStreamId}
          chat={chat}
          surface={surface}
          setTextRef={setText}
        />
      )}
      <ChatFoot
        workspaceId={workspaceId}
        chat={chat}
        surface={surface}
        billing={billing}
        localAgent={localAgent}
        setTextRef={setText}
        standaloneWindow={standaloneWindow}
      />
    </ConversationSurface>
  );
}

interface EmptyChatProps {
  readonly workspaceId: string;
  readonly chat: Chat;
  readonly setTextRef: RefObject<((text: string) => void) | null>;
}

/**
 * Chooses between three pictures of a chat without messages, and the order matters: waiting comes
 * first, because until the data is there the lack of an agent or of messages proves nothing.
 */
function EmptyChat({ workspaceId, chat, setTextRef }: EmptyChatProps) {
  const viewer = useWorkspaceIdentity();
  const { agent, record, name, canWrite } = chat;
  // isFilling covers the time when the snapshot is there but its first messages are not; without
  // it the intro would show and then give way to the messages.
  if (chat.isLoading || chat.isFilling) return <BubblesSkeleton />;
  // The pane has already turned away a conversation with neither agent nor peer, so no agent means
  // a direct conversation here.
  if (!agent) return <StartConversation workspaceId={workspaceId} name={name} />;
  return (
    <AgentIntro
      agent={agent}
      record={record}
      userName={viewer?.name ?? ""}
      canWrite={canWrite}
      setTextRef={setTextRef}
    />
  );
}

interface DirectHeaderProps {
  readonly name: string;
  readonly peer: ChatIdentity["peer"];
  readonly people: PersonActions;
  readonly standaloneWindow: boolean;
  readonly actions: HeaderActionsProps;
}

/**
 * The name stays in `props`, so that the local `name` can carry the fallback and the bare one is
 * not used by mistake.
 */
function DirectHeader({ peer, people, standaloneWindow, actions, ...props }: DirectHeaderProps) {
  const { t } = useI18n();
  // chatIdentity gives an empty name, not undefined, when none is known, so this has to be || and
  // not ??.
  const name = props.name || t("settings.chat.group_former_member");
  // Name, picture and address together are the trigger of the person's card. Each part of the peer
  // is optional: without an image the avatar falls back to the person kind, and without an email
  // that span is left out.
  return (
    <HeaderBar standaloneWindow={standaloneWindow}>
      <h1 className="flex min-w-0">
        <PersonPopover
          userId={peer?.user_id}
          name={name}
          image={peer?.image}
          actions={people}
          trigger={
            <button
              type="button"
              className="flex min-w-0 items-center gap-2 rounded-lg py-1 pr-2 pl-1 font-semibold hover:bg-accent"
            >
              <Avatar name={name} avatar={imageAvatar(peer?.image)} fallback="person" />
              <span className="truncate">{name}</span>
              <ConversationKindBadge kind="human" />
              {peer?.email && (
                <span className="truncate font-normal text-muted-foreground text-xs">
                  {peer.email}
                </span>
              )}
            </button>
          }
        />
      </h1>
      <span className="ml-auto" />
      <ConversationHeaderActions {...actions} />
    </HeaderBar>
  );
}
