// All conversations in one list, those with archived agents folded away below it.

import { conversationIdOfRow, inboxRowKey } from "@orvane/protocol/list-news";
import type { InboxRow, InboxSnapshot } from "@orvane/protocol/records/inbox";
import { useMemo } from "react";
import { useApiQuery, useCoreCommand } from "../../data/hooks.ts";
import { inboxRowStatus, rowTitle, spotOfRow } from "../../data/inbox-rows.ts";
import { useOpenDetached } from "../../data/open-conversation.ts";
import { useGoTo, useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useUnclearNames } from "../../data/unclear-names.ts";
import { useAgentsById, useWorkspaceIdentity } from "../../data/workspace.ts";
import { Spinner } from "../../design/message-status.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { NoConversations } from "./activity.tsx";
import { ConversationRow } from "./conversation-row.tsx";
import { InboxListSkeleton } from "./foot.tsx";
import { type CurrentPlace, isActiveRow, type OrderedRows } from "./order.ts";
import { RowList } from "./row-list.tsx";
import { ConversationRowMenu, type RowActions } from "./row-menu.tsx";
import { ArchivedSection } from "./topics.tsx";

interface ConversationsProps {
  readonly snapshot: InboxSnapshot | undefined;
  readonly loading: boolean;
  readonly ordered: OrderedRows;
  readonly current: CurrentPlace;
  readonly archivedOpen: boolean;
  readonly onToggleArchived: () => void;
}

/**
 * Draws the rows in the order it is given and does no sorting of its own. The snapshot serves only
 * for the rows' status and for whether older ones can be loaded. One menu wraps both lists and
 * therefore gets the visible and the archived rows together.
 */
export function Conversations({
  snapshot,
  loading,
  ordered: { visible, archived },
  current,
  archivedOpen,
  onToggleArchived,
}: ConversationsProps) {
  const workspaceId = useWorkspaceId();
  const { execute: loadMore, pending: loadingMore } = useCoreCommand("inbox.loadMore");
  const actions = useRowActions();
  const agents = useAgentsById();
  const viewer = useWorkspaceIdentity();
  const unclearNames = useUnclearNames();
  const { data } = useApiQuery("GET /api/app/groups", { workspaceId });
  // Until the groups have been fetched this is an empty map, and group rows get an undefined
  // visibility.
  const visibilities = useMemo(
    () => new Map(data?.groups.map(({ id, visibility }) => [id, visibility])),
    [data],
  );

  // Only the first load shows the placeholder. Once a snapshot is there, a later load keeps the
  // rows on screen.
  if (loading && !snapshot) return <InboxListSkeleton />;
  // Asked separately for each of the two lists. It gives undefined when the open conversation is
  // not among the rows passed in.
  const activeKeyIn = (rows: readonly InboxRow[]) => {
    const active = rows.find((row) => isActiveRow(row, current));
    return active && inboxRowKey(active);
  };
  // `ConversationRow` is memoized and compares its props one by one. That is why the status goes
  // in as two plain values, kind and text: an object built during this render would count as
  // changed and redraw the row.
  const drawRow = (row: InboxRow, isArchived = false) => {
    const active = isActiveRow(row, current);
    // Archived rows get no status, so an unread conversation of an archived agent is not shown as
    // unread.
    const status = isArchived ? null : inboxRowStatus(row, snapshot, active);
    // Only sessions have an agent. When it is not in the map, the row is drawn with the runtime
    // kind "cloud".
    const agent = row.kind === "session" ? agents.get(row.agent.id) : undefined;
    return (
      <ConversationRow
        key={inboxRowKey(row)}
        row={row}
        active={active}
        archived={isArchived}
        statusKind={status?.kind}
        statusText={status?.text}
        runtimeKind={agent?.runtime_kind ?? "cloud"}
        visibility={row.kind === "group" ? visibilities.get(row.group_id) : undefined}
        viewerUserId={viewer?.user_id}
        address={row.kind === "direct" ? unclearNames.get(row.peer.user_id) : undefined}
        onOpen={actions.open}
      />
    );
  };
  return (
    <>
      {visible.length + archived.length === 0 && <NoConversations />}
      <ConversationRowMenu rows={[...visible, ...archived]} actions={actions}>
        <RowList
          rows={visible}
          keyOf={inboxRowKey}
          activeKey={activeKeyIn(visible)}
          drawRow={(row) => drawRow(row)}
        />
        {archived.length > 0 && (
          <ArchivedSection
            open={archivedOpen}
            onToggle={onToggleArchived}
            count={archived.length}
            ruled={visible.length > 0}
          >
            <RowList
              rows={archived}
              keyOf={inboxRowKey}
              activeKey={activeKeyIn(archived)}
              drawRow={(row) => drawRow(row, true)}
            />
          </ArchivedSection>
        )}
      </ConversationRowMenu>
      {snapshot?.has_more && (
        <LoadOlder pending={loadingMore} onLoad={() => void loadMore({ workspaceId })} />
      )}
    </>
  );
}

interface LoadOlderProps {
  readonly pending: boolean;
  readonly onLoad: () => void;
}

/**
 * Disabled while a load is pending, so that a second click can't ask for the same older rows
 * again.
 */
export function LoadOlder({ pending, onLoad }: LoadOlderProps) {
  const { t } = useI18n();
  return (
    <button
      type="button"
      disabled={pending}
      onClick={onLoad}
      className="mt-1 flex h-8 w-full items-center justify-center gap-2 rounded-lg text-muted-foreground hover:bg-accent/60"
    >
      {pending && <Spinner size={12} />}
      {t("settings.chat.load_more")}
    </button>
  );
}

/**
 * The object stays the same until one of its four dependencies changes. This matters most for
 * `open`, which is passed to all rows: a new function on each render would defeat their
 * memoization and redraw the whole list.
 */
function useRowActions(): RowActions {
  const workspaceId = useWorkspaceId();
  const goTo = useGoTo();
  const { execute: setPreference } = useCoreCommand("inbox.setPreference");
  const openDetached = useOpenDetached();
  return useMemo(
    () => ({
      open: (row) => goTo(spotOfRow(row)),
      // Sends the opposite of what the row says now, so an unpinned row sends `pinned: true`. The
      // row itself is not altered here; the list changes when the core delivers a new snapshot.
      togglePinned: (row) =>
        void setPreference({ workspaceId, rowKey: inboxRowKey(row), pinned: !row.pinned }),
      toggleMuted: (row) =>
        void setPreference({ workspaceId, rowKey: inboxRowKey(row), muted: !row.muted }),
      openWindow: (row) => openDetached(workspaceId, conversationIdOfRow(row), rowTitle(row)),
    }),
    [workspaceId, goTo, setPreference, openDetached],
  );
}
