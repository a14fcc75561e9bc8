/*
 * Puts one group conversation on screen: header, timeline, connector cards and composer, with a
 * thread panel and an artifact beside them. The snapshot comes from the conv.open query and is
 * joined with the outbox into one state; useConversationSurface takes its parts and returns what
 * the frame, the header's search, the timeline and the composer need. Which thread or artifact is
 * open is kept in the workbench store, so the pane reads it there and changes the thread through
 * openThread and closeThread. Until the snapshot arrives, skeletons stand in for header and list.
 * With neither data nor loading, NoConversation takes the whole place.
 */
import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { GroupMeta, GroupSnapshot } from "@orvane/protocol/records/conversation";
import { Settings } from "lucide-react";
import { useEffect, useMemo } from "react";
import { GroupConnectorCards } from "../../cards/connectors/group-cards.tsx";
import { unlessGone, useCoreQuery } from "../../data/hooks.ts";
import { useOpenDetached } from "../../data/open-conversation.ts";
import { useWorkbenchActions, useWorkbenchState } from "../../data/store/workbench-store.tsx";
import { useAgentsById, useBillingStatus, useInboxRow } from "../../data/workspace.ts";
import { Avatar } from "../../design/avatar/avatar.tsx";
import { focusComposer } from "../../design/focus.ts";
import { HintedButton, headerButton } from "../../design/icon-button.tsx";
import { ConversationKindBadge } from "../../design/kind-badge.tsx";
import type { PlainTextKey } from "../../i18n/catalogs/en.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { ArtifactHost } from "../artifact/artifact-panel.tsx";
import { useOutbox } from "../composer/outgoing.ts";
import { emptyGroup, GroupMessageList } from "../rows/group-list.tsx";
import { ComposerDock } from "./composer-dock.tsx";
import { ConversationSurface, useConversationSurface } from "./conversation-surface.tsx";
import { NoConversation } from "./empty-states.tsx";
import {
  ConversationHeaderActions,
  type HeaderActionsProps,
  HeaderBar,
  unlessTight,
} from "./headers.tsx";
import { BubblesSkeleton, HeaderSkeleton } from "./skeleton.tsx";
import { ThreadPanel } from "./thread-panel.tsx";
import { useWindowTitle } from "./window-title.ts";

interface GroupPaneProps {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
  /**
   * True when the pane has a window to itself: the window then takes the group's name, and nothing
   * here offers to open further windows.
   */
  readonly standaloneWindow: boolean;
  /** The first message of the thread that was asked for. */
  readonly thread?: string;
}

/** The thread beside the group is the one being read or searched. */
function threadClaimsFind(): boolean {
  // The document is asked at the moment of the call, because focus isn't React state. A panel with
  // the hidden attribute doesn't match, so it can't claim the search.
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
  const { openThread, closeThread } = useWorkbenchActions();
  // Both can be set at once. The artifact then goes first: the thread panel stays mounted but
  // hidden, and the list is told that no thread is open.
  const { threadRootId, artifact } = useWorkbenchState((state) => state.activeRightPanel);
  const { data, isLoading } = unlessGone(
    useCoreQuery<"conv.open", GroupSnapshot>([`conv:${convStreamId}`], "conv.open", {
      workspaceId,
      convStreamId,
    }),
  );
  // The stream id is rebuilt from the row to compare it: a group_id of "g7" matches "group:g7".
  // The row gives the pane a name before the snapshot is there.
  const row = useInboxRow(
    workspaceId,
    (one) => one.kind === "group" && `group:${one.group_id}` === convStreamId,
  );
  const agents = useAgentsById();
  const outbox = useOutbox({ workspaceId, convStreamId }, data);
  // The hooks below run on every render, also before the snapshot arrives, so emptyGroup supplies
  // messages and paging fields until then. The outbox is spread in last and wins over a field of
  // the same name.
  const state = useMemo(() => ({ ...(data ?? emptyGroup), outbox }), [data, outbox]);
  const { messages } = state;
  // The cast checks nothing at run time. Null and undefined are both expected, which is why each
  // read below goes through optional chaining or a fallback.
  const meta = data?.meta as GroupMeta | null | undefined;
  const members = meta?.members ?? [];
  const name = meta?.group.name ?? (row?.kind === "group" ? row.name : "");
  useWindowTitle(name, standaloneWindow);
  // One cloud agent among the members is enough. A member whose agent isn't in the map compares
  // undefined with "cloud" and doesn't count.
  const hasCloudAgent = members.some(
    ({ kind, id }) => kind === "agent" && agents.get(id)?.runtime_kind === "cloud",
  );
  const billing = useBillingStatus(workspaceId, hasCloudAgent);
  const openDetached = useOpenDetached();
  const surface = useConversationSurface({
    workspaceId,
    convStreamId,
    standaloneWindow,
    messages,
    outbox: state.outbox,
    hasOlder: state.has_older,
    newer: state.newer,
  });
  // Runs when another thread is asked for, not on every render. Otherwise a thread that somebody
  // closed would open again at once.
  useEffect(() => {
    if (thread) openThread(thread);
  }, [thread, openThread]);
  // Stands below all the hooks, as React needs the same hooks in the same order on each render.
  if (!data && !isLoading)
    return <NoConversation workspaceId={workspaceId} convStreamId={convStreamId} />;

  // Relies on an id that begins with "group:", so "group:g7" gives "g7". The thread ids built
  // below use this bare form.
  const groupId = convStreamId.slice("group:".length);
  // One function serves the group and its threads, and both windows get the group's name. Being
  // undefined in a standalone window, it also takes away the header's button and the list's
  // handler.
  const openWindow = standaloneWindow
    ? undefined
    : (id: ConvStreamId) => openDetached(workspaceId, id, name);
  return (
    <ConversationSurface
      frame={surface.frame}
      name={name}
      isLoading={!data}
      claimFind={() => !threadClaimsFind()}
      header={
        data ? (
          <GroupHeader
            name={name}
            meta={meta}
            standaloneWindow={standaloneWindow}
            actions={{
              ...surface.search,
              onOpenWindow: openWindow && (() => openWindow(convStreamId)),
            }}
          />
        ) : (
          <HeaderSkeleton />
        )
      }
      panels={
        <>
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
        </>
      }
    >
      {data ? (
        <GroupMessageList
          {...surface.timeline}
          key={convStreamId}
          state={state}
          members={members}
          delivery={surface.delivery}
          onReply={surface.reply}
          onQuote={surface.quote}
          onOpenThread={({ id }) => {
            // The thread is opened in the store before focus is requested, and focus is meant for
            // the thread's composer, not the group's.
            openThread(id);
            focusComposer("thread");
          }}
          onOpenThreadWindow={openWindow && (({ id }) => openWindow(`thread:${groupId}:${id}`))}
          openThread={artifact ? null : (threadRootId ?? null)}
          // Whoever is alone there would wait for answers.
          head={
            (messages.length === 0 || members.length < 2) &&
            !state.loading &&
            meta && <GroupIntro meta={meta} />
          }
        />
      ) : (
        <BubblesSkeleton />
      )}
      {(!threadRootId || artifact) && (
        <GroupConnectorCards
          groupId={groupId}
          groupName={name}
          workspaceId={workspaceId}
          onOpenFile={surface.delivery.rows.onOpenFile}
        />
      )}
      <ComposerDock
        {...surface.composer}
        surface="group"
        billing={billing}
        members={members}
        canMentionAll={meta?.group.can.mention_everyone ?? false}
      />
    </ConversationSurface>
  );
}

interface GroupHeaderProps {
  readonly name: string;
  /**
   * While this is missing the name is still shown, but both ways to the settings are disabled and
   * the member count is left out.
   */
  readonly meta: GroupMeta | null | undefined;
  readonly standaloneWindow: boolean;
  readonly actions: HeaderActionsProps;
}

function GroupHeader({ name, meta, standaloneWindow, actions }: GroupHeaderProps) {
  const { t } = useI18n();
  const { setGroupSettingsOpen } = useWorkbenchActions();
  // The name and the gear button share this handler. It only sets a flag in the workbench store;
  // the settings aren't rendered by this header.
  const openSettings = () => setGroupSettingsOpen(true);
  return (
    <HeaderBar standaloneWindow={standaloneWindow}>
      <h1 className="min-w-0">
        <button
          type="button"
          disabled={!meta}
          onClick={openSettings}
          className="flex max-w-full items-center gap-2 rounded-lg py-1 pr-2 pl-1 font-semibold enabled:hover:bg-accent"
        >
          <Avatar name={name} avatar={meta?.group.avatar} fallback="room" />
          <span className="truncate">{name}</span>
          <span className={`flex items-center gap-2 font-normal ${unlessTight}`}>
            <ConversationKindBadge kind="group" visibility={meta?.group.visibility} />
            {meta && <span className="text-muted-foreground">({meta.members.length})</span>}
          </span>
        </button>
      </h1>
      <span className="ml-auto" />
      <ConversationHeaderActions {...actions} />
      <HintedButton
        label={t("settings.chat.group_settings")}
        disabled={!meta}
        onClick={openSettings}
        className={headerButton}
      >
        <Settings />
      </HintedButton>
    </HeaderBar>
  );
}

function GroupIntro({ meta: { group, members } }: { readonly meta: GroupMeta }) {
  const { t } = useI18n();
  const visibility = group.visibility;
  // The template keeps the literal type of visibility, so the compiler can check each key built
  // from it against PlainTextKey. A new visibility without its texts would fail to compile.
  const empty = `settings.chat.group_empty_${visibility}` as const;
  const hasAgent = members.some(({ kind }) => kind === "agent");
  // Four lines with an agent in the group, three without. The two agent lines are the same for
  // each visibility, the others depend on it. No key occurs twice, so the keys also serve as React
  // keys.
  const lines: readonly PlainTextKey[] = [
    `${empty}_line1`,
    `${empty}_line2`,
    ...(hasAgent
      ? (["settings.chat.group_empty_line3", "settings.chat.group_empty_line4"] as const)
      : ([`${empty}_no_agents_line3`] as const)),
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
