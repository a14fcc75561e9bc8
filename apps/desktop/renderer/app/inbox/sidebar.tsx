// The list of conversations, in one of three modes.

import { type ConvStreamId, containingConversation } from "@orvane/protocol/conv-stream-id";
import { conversationIdOfRow, inboxRowKey } from "@orvane/protocol/list-news";
import type { SessionMeta } from "@orvane/protocol/records/conversation";
import type { InboxRow } from "@orvane/protocol/records/inbox";
import { useMemo, useRef, useState } from "react";
import { useApiQuery, useCoreCommand, useCoreSelection } from "../../data/hooks.ts";
import { spotOfRow } from "../../data/inbox-rows.ts";
import { mergePreservingIdentity } from "../../data/merge.ts";
import { useOpenAgentSession } from "../../data/open-conversation.ts";
import { usePricingPageOpener } from "../../data/pricing.ts";
import { conversationInFront } from "../../data/store/right-panel.ts";
import { useGoTo, useWorkbenchState, useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { readStored, writeStored } from "../../data/stored.ts";
import { useTopicPages } from "../../data/topic-pages.ts";
import {
  useBillingStatus,
  useInbox,
  useTopicsQuery,
  useWorkspaceAgents,
  useWorkspaceIdentity,
  useWorkspaceRecord,
} from "../../data/workspace.ts";
import { asOneStop } from "../../design/arrow-keys.ts";
import { mergeClassNames } from "../../design/class-names.ts";
import { FailedPlace } from "../../design/load-failure.tsx";
import { usePanelHotkey } from "../../design/panel-hotkey.ts";
import { EmptyState } from "../../design/states.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { InviteDialog } from "../invite/invite-dialog.tsx";
import { ActivityList, NoConversations } from "./activity.tsx";
import { Conversations, LoadOlder } from "./conversations.tsx";
import { FreePlanCard, InboxListSkeleton, MarketplaceNavRow, MembersNavRow } from "./foot.tsx";
import { type ActivityFilter, type DisplayMode, SidebarHeader } from "./header.tsx";
import {
  type CurrentPlace,
  type Direction,
  neighbourRow,
  type OrderedRows,
  orderRows,
  unreadRow,
} from "./order.ts";
import { useSpokenMarks } from "./spoken-marks.ts";
import { useSteadyOrder } from "./steady-order.ts";
import { TopicSections, useArchivedOpen } from "./topics.tsx";

/**
 * One shared array, not a new one for each render: `useSameRows` depends on the identity of its
 * input and would otherwise compute again on every render without data.
 */
const noRows: readonly InboxRow[] = [];
/**
 * The chosen mode is kept under this key; with another key, earlier choices would no longer be
 * found.
 */
const MODE_KEY = "orvane.chat.display-mode";

/**
 * Whatever is stored but is not a known mode, or nothing at all, leads to "conversations", so the
 * rest of the code can rely on one of three values.
 */
function storedMode(): DisplayMode {
  const stored = readStored(MODE_KEY);
  return stored === "topics" || stored === "activity" ? stored : "conversations";
}

/** What is shown, or about to be. */
function useCurrentConversation(): ConvStreamId | null {
  return useWorkbenchState(({ activeWorkspaceId, activeConvStreamId, page, goingTo }) => {
    // A move that is under way counts only if it leads into the active workspace; one into another
    // workspace must not mark a row here.
    const next = goingTo?.workspaceId === activeWorkspaceId ? goingTo.convStreamId : null;
    // While a page is open, or the move is marked `retry`, the conversation behind it is not
    // current: only the target counts, and without a target the answer is null.
    if (page || goingTo?.retry) return next;
    // The target goes before the open conversation, so the list marks the new row before the move
    // is done. The open one is traced to the conversation that contains it, since the rows are
    // compared by that id.
    return next ?? (activeConvStreamId && containingConversation(activeConvStreamId));
  });
}

/**
 * Finds the conversation and, for a session, its agent. `isActiveRow` needs the agent to light a
 * row when the open session is not the one the row stands for.
 */
function useCurrentPlace(rows: readonly InboxRow[]): CurrentPlace {
  const workspaceId = useWorkspaceId();
  const convStreamId = useCurrentConversation();
  const isSession = convStreamId?.startsWith("session:") ?? false;
  const row = rows.find((one) => conversationIdOfRow(one) === convStreamId);
  const listedId = row?.kind === "session" ? row.agent.id : null;
  // The agent comes from the opened conversation once its data is there; until then the listed row
  // supplies it. A session that is neither loaded nor listed gives null. For other kinds the
  // selection is disabled, so the empty id is not used for a request.
  const agentId = useCoreSelection(
    [`conv:${convStreamId}`],
    "conv.open",
    { workspaceId, convStreamId: convStreamId ?? "" },
    ({ data }) => (data?.meta as SessionMeta | null | undefined)?.agent.id ?? listedId,
    { enabled: isSession },
  );
  // For anything but a session the agent is dropped, so that no session row is lit beside a direct
  // or group conversation.
  return { convStreamId, agentId: isSession ? agentId : null };
}

/**
 * Holds the mode, the filter and the invite dialog's state, and puts the header, the list and the
 * navigation under each other. In activity mode the conversation list is hidden with a class and
 * not unmounted: its keys go on working, and it keeps its state. The activity list, by contrast,
 * exists only in its own mode.
 */
export function InboxSidebar() {
  const workspaceId = useWorkspaceId();
  const page = useWorkbenchState((state) => state.page?.kind);
  const goTo = useGoTo();
  const { t } = useI18n();
  // The function itself is passed, not its result, so storage is read on the first render only.
  const [mode, setMode] = useState(storedMode);
  const [filter, setFilter] = useState<ActivityFilter>("all");
  const [inviting, setInviting] = useState(false);
  // The feed is asked for here and not in `Activity`, because the header needs it as well, to know
  // whether there is anything to mark as read. In the other modes the query is disabled.
  const feed = useActivity(filter, mode === "activity");
  const { execute: markRead } = useCoreCommand("POST /api/app/activity/read");
  const canInvite = useWorkspaceRecord()?.can.invite ?? false;
  const billing = useBillingStatus(workspaceId, true);
  const openPricing = usePricingPageOpener();

  // Sends the filter and the snapshot that came with the feed, so the request refers to the list
  // as it was loaded. Without data there is no snapshot and nothing is sent. The header gets this
  // handler only while some entry is unread.
  const readAll = () => {
    if (!feed.data) return;
    const { snapshot } = feed.data;
    void markRead({ workspaceId, body: { filter, q: "", snapshot } });
  };
  return (
    <div className="@container flex min-h-0 grow flex-col overflow-y-auto">
      <SidebarHeader
        mode={mode}
        onMode={(next) => {
          // State changes what is on screen now; the stored value is what the next mount starts
          // with.
          setMode(next);
          writeStored(MODE_KEY, next);
        }}
        filter={filter}
        onFilter={setFilter}
        onReadAll={feed.data?.entries.some((entry) => entry.has_unread) ? readAll : undefined}
      />
      <div
        ref={asOneStop}
        data-scroller=""
        className={mergeClassNames(
          // The list keeps its place itself.
          "min-h-36 grow overflow-y-auto px-2 pb-2 [overflow-anchor:none]",
          mode === "activity" && "hidden",
        )}
      >
        <InboxList byTopic={mode === "topics"} />
      </div>
      {mode === "activity" && (
        <div ref={asOneStop} className="min-h-36 grow overflow-y-auto px-2 pb-2">
          {filter !== "all" && feed.data?.entries.length === 0 ? (
            <NothingThere filter={filter} />
          ) : (
            <Activity feed={feed} />
          )}
        </div>
      )}
      <nav aria-label={t("settings.chat.nav_members")} className="flex flex-col gap-0.5 px-2 pb-2">
        {billing?.plan === "free" && (
          <FreePlanCard onPurchase={() => openPricing("sidebar_purchase")} />
        )}
        <MarketplaceNavRow
          active={page === "marketplace"}
          onOpen={() => goTo({ page: { kind: "marketplace" } })}
        />
        <MembersNavRow
          active={page === "members" || page === "agent-detail" || page === "person-detail"}
          canInvite={canInvite}
          onOpen={() => goTo({ page: { kind: "members" } })}
          onInvite={() => setInviting(true)}
        />
      </nav>
      {canInvite && (
        <InviteDialog open={inviting} onOpenChange={setInviting} location="chat_list" />
      )}
    </div>
  );
}

/** The keys lead through the list while it is hidden, too. */
function InboxList({ byTopic }: { readonly byTopic: boolean }) {
  // All hooks stand above the early returns. React needs the same hooks in each render, and the
  // keys must be bound in topic mode and after a failed load, too.
  const inbox = useInbox(useWorkspaceId());
  const latest = inbox.data?.rows ?? noRows;
  // Unchanged records are kept first, and the order is steadied on top of them. From here on
  // `rows` is what is shown and what the keys walk through, while `latest` is the list just as the
  // query gave it.
  const rows = useSteadyOrder(useSameRows(latest));
  const current = useCurrentPlace(rows);
  useSpokenMarks(latest, current.convStreamId);
  const archivedAgentIds = useArchivedAgentIds();
  // The list and the keys share this one result, so a key leads to the row that is seen next to
  // the current one.
  const ordered = orderRows(rows, archivedAgentIds);
  const [archivedOpen, setArchivedOpen] = useArchivedOpen(current.agentId, archivedAgentIds);
  useConversationKeys(ordered, archivedOpen, current);
  if (byTopic) return <Topics current={current} />;
  // Asked only after the topic mode, which has a query and a failure of its own.
  if (inbox.isError) return <FailedPlace query={inbox} compact />;
  return (
    <Conversations
      snapshot={inbox.data}
      loading={inbox.isLoading}
      ordered={ordered}
      current={current}
      archivedOpen={archivedOpen}
      onToggleArchived={() => setArchivedOpen(!archivedOpen)}
    />
  );
}

/**
 * The filter leaves nothing, though there may be conversations, and approvals that were seen
 * and still wait.
 */
function NothingThere({ filter }: { readonly filter: "related" | "unread" }) {
  // The filter "all" is ruled out by the type; the caller checks for it before it draws this.
  const { t } = useI18n();
  const title = t(filter === "unread" ? "desktop.inbox.all_read" : "settings.chat.activity_empty");
  const kind = filter === "unread" ? "done" : "empty";
  return <EmptyState kind={kind} title={title} description="" compact />;
}

/**
 * The list shows itself as loading only while there are no entries yet; a later reload leaves the
 * old ones standing. What is marked as current also depends on the right inspector, since a
 * conversation can be open there.
 */
function Activity({ feed }: { readonly feed: ReturnType<typeof useActivity> }) {
  const viewer = useWorkspaceIdentity();
  const convStreamId = useCurrentConversation();
  const rightInspector = useWorkbenchState((state) => state.rightInspector);
  const goTo = useGoTo();
  // A failed query takes the place of the whole list, even if entries from an earlier load are
  // still there.
  if (feed.isError) return <FailedPlace query={feed} compact />;
  return (
    <ActivityList
      items={feed.data?.entries ?? []}
      loading={feed.isLoading && !feed.data}
      current={conversationInFront(convStreamId, rightInspector)}
      viewerUserId={viewer?.user_id}
      onOpen={(id) => goTo({ convStreamId: id as ConvStreamId })}
    />
  );
}

/**
 * The filter is part of the query, so each filter has a result of its own.
 */
function useActivity(filter: ActivityFilter, enabled: boolean) {
  const workspaceId = useWorkspaceId();
  return useApiQuery(
    "GET /api/app/activity",
    { workspaceId, query: { filter } },
    { topics: [`inbox:${workspaceId}`], enabled },
  );
}

/**
 * The list by topic, with its own query and pages. The order of the checks matters: an empty list
 * may be called empty only when it is neither loading nor failed, because `topics` is an empty
 * array in those cases as well.
 */
function Topics({ current }: { readonly current: CurrentPlace }) {
  const activeWorkspaceId = useWorkspaceId();
  const found = useTopicsQuery(activeWorkspaceId);
  const { items: topics = [], hasMore, loading, loadMore } = useTopicPages(null, found.data);
  const archivedAgentIds = useArchivedAgentIds();
  const openSession = useOpenAgentSession();
  if (found.isLoading && !found.data) return <InboxListSkeleton />;
  if (found.isError) return <FailedPlace query={found} compact />;
  if (topics.length === 0) return <NoConversations />;
  return (
    <>
      <TopicSections
        topics={topics}
        hasMore={hasMore}
        activeSessionId={/^session:(.+)/.exec(current.convStreamId ?? "")?.[1] ?? null}
        activeAgentId={current.agentId}
        archivedAgentIds={archivedAgentIds}
        onOpen={(sessionId, agentId) => openSession(agentId, sessionId)}
      />
      {hasMore && <LoadOlder pending={loading} onLoad={() => void loadMore()} />}
    </>
  );
}

/**
 * Gives a new set on every render, so it must not be used as a dependency that is meant to stay
 * the same.
 */
function useArchivedAgentIds(): ReadonlySet<string> {
  return new Set(useWorkspaceAgents().flatMap(({ id, archived }) => (archived ? [id] : [])));
}

/**
 * Binds four keys: two go to the neighbouring row and stop at the ends, two go to the next unread
 * row and wrap round. They walk through the rows in the order of `orderRows`, whatever mode is
 * shown.
 */
function useConversationKeys(
  { visible, archived }: OrderedRows,
  archivedOpen: boolean,
  current: CurrentPlace,
): void {
  const goTo = useGoTo();
  // No row means no move: at the end of the list, or with nothing unread, the key does nothing.
  const go = (row: InboxRow | undefined) => row && goTo(spotOfRow(row));
  // Archived rows can be reached only while their section is open, or the keys would lead to rows
  // that are not to be seen.
  const reachable = archivedOpen ? [...visible, ...archived] : visible;
  const step = (direction: Direction) => () => go(neighbourRow(reachable, current, direction));
  // Archived rows are left out even when open; they show no unread mark either.
  const stepUnread = (direction: Direction) => () => go(unreadRow(visible, current, direction));
  usePanelHotkey("previous_conversation", "previousConversation", step(-1), { navigation: true });
  usePanelHotkey("next_conversation", "nextConversation", step(1), { navigation: true });
  usePanelHotkey("previous_unread", "previousUnread", stepUnread(-1), { navigation: true });
  usePanelHotkey("next_unread", "nextUnread", stepUnread(1), { navigation: true });
}

/** A row that moved in the list, but did not change, stays the very same record. */
function useSameRows(rows: readonly InboxRow[]): readonly InboxRow[] {
  // Holds the records of the last run by key. It is a ref because a change to it must not cause a
  // render.
  const known = useRef<ReadonlyMap<string, InboxRow>>(new Map());
  return useMemo(() => {
    const next = new Map(
      rows.map((row) => {
        // The key finds the earlier record wherever the row stood before. Two rows with one key
        // would become one: a map keeps the place of the first and the record of the last.
        const key = inboxRowKey(row);
        return [key, mergePreservingIdentity(known.current.get(key), row)];
      }),
    );
    // Replaced only after all rows were merged against the old map. Since the new map holds just
    // the present rows, one that left the list is forgotten and starts afresh if it returns.
    known.current = next;
    return [...next.values()];
  }, [rows]);
}
