// Puts a file into the composer of another conversation. Nothing is sent: the user
// adds words there, and sends it.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { conversationIdOfRow } from "@orvane/protocol/list-news";
import type { AvatarValue } from "@orvane/protocol/records/avatar";
import type { InboxRow } from "@orvane/protocol/records/inbox";
import type { MemberRecord } from "@orvane/protocol/records/workspace";
import { nameFilter } from "@orvane/protocol/search-text";
import { useMemo, useState } from "react";
import { imageAvatar } from "../../data/avatar-image.ts";
import { type CoreCalls, useCoreCalls, useCoreCommand } from "../../data/hooks.ts";
import { rowAvatar, rowTitle } from "../../data/inbox-rows.ts";
import { peerOf, prepareDirect, prepareSession } from "../../data/open-conversation.ts";
import type { ForwardTarget } from "../../data/store/media.ts";
import {
  useGoTo,
  useWorkbenchActions,
  useWorkbenchState,
  useWorkspaceId,
} from "../../data/store/workbench-store.tsx";
import { useClearNames } from "../../data/unclear-names.ts";
import {
  useInboxRows,
  useWorkspaceAgents,
  useWorkspaceIdentity,
  useWorkspaceMembers,
  type WorkspaceAgent,
} from "../../data/workspace.ts";
import { Avatar } from "../../design/avatar/avatar.tsx";
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from "../../design/dialog.tsx";
import { isComposingEvent } from "../../design/keys.ts";
import { Spinner } from "../../design/message-status.tsx";
import { SearchField } from "../../design/search-field.tsx";
import { useToast } from "../../design/toast.tsx";
import { useI18n } from "../../i18n/provider.tsx";

interface ForwardEntry {
  /**
   * Serves as the React key and as the mark of the entry being forwarded, so it must be unique
   * across existing and new conversations.
   */
  readonly key: string;
  /**
   * What the list shows and what the search is matched against; `name` is only for the avatar.
   */
  readonly label: string;
  /** The person or thing that the avatar stands for. */
  readonly name: string;
  readonly kind: InboxRow["kind"];
  readonly avatar: AvatarValue | null;
  /** Begins the conversation where there is none yet. */
  readonly open: (core: CoreCalls, workspaceId: string) => Promise<ConvStreamId | undefined>;
}

interface Workspace {
  readonly rows: readonly InboxRow[];
  readonly agents: readonly WorkspaceAgent[];
  readonly members: readonly MemberRecord[];
  readonly viewerId: string | undefined;
  readonly clearName: ReturnType<typeof useClearNames>;
}

/** Every conversation in which one can write, then whoever has none yet. */
function forwardEntries(workspace: Workspace): ForwardEntry[] {
  const { rows, agents, members, viewerId, clearName } = workspace;
  // Agent and user ids share one set. Groups add `undefined`, which matches no id. It is built
  // from all rows, before any are filtered out, so a counterpart with a hidden row isn't offered
  // again as new.
  const met = new Set(rows.map(counterpartOf));
  // This excludes by name: a session is dropped only if its agent is listed and can't talk. Direct
  // rows work the other way round, and need their peer among the members.
  const silentAgents = new Set(agents.filter((agent) => !agent.can_talk).map(({ id }) => id));
  const here = new Set(members.map(({ user_id: id }) => id));
  // Conversations with archived agents, and with people who have left, have no composer.
  const isOpen = (row: InboxRow) =>
    row.kind === "direct"
      ? here.has(row.peer.user_id)
      : row.kind === "group" || !silentAgents.has(row.agent.id);
  const newAgents = agents.filter(({ id, can_talk }) => can_talk && !met.has(id));
  // Leaves out the viewer, who is a member too, and everyone who already has a direct row.
  const newPeers = members.filter(({ user_id: id }) => id !== viewerId && !met.has(id)).map(peerOf);
  return [
    ...rows
      .filter((row) => rowTitle(row) && isOpen(row))
      .map((row): ForwardEntry => {
        // The conversation's own id. Entries for new conversations carry a `new-agent:` or
        // `new-dm:` prefix, which keeps their keys apart from these.
        const key = conversationIdOfRow(row);
        // Several sessions can belong to one agent, so the title is added to tell them apart and
        // to make it searchable: agent "Oak" with title "Budget" reads "Oak · Budget".
        const title = row.kind === "session" && row.title ? ` · ${row.title}` : "";
        const name = rowTitle(row);
        return {
          key,
          label: row.kind === "direct" ? clearName(row.peer) : name + title,
          name,
          kind: row.kind,
          avatar: rowAvatar(row),
          // The conversation exists already, so its id is the answer and the core isn't asked.
          open: async () => key,
        };
      }),
    ...newAgents.map(
      (agent): ForwardEntry => ({
        key: `new-agent:${agent.id}`,
        label: agent.name,
        name: agent.name,
        kind: "session",
        avatar: agent.avatar,
        // Runs only when the entry is chosen; building the list begins no conversations.
        open: (core, workspaceId) => prepareSession(core, workspaceId, agent),
      }),
    ),
    ...newPeers.map(
      (peer): ForwardEntry => ({
        key: `new-dm:${peer.user_id}`,
        label: clearName(peer),
        name: peer.name,
        kind: "direct",
        avatar: imageAvatar(peer.image),
        open: (core, workspaceId) => prepareDirect(core, workspaceId, peer),
      }),
    ),
  ];
}

/**
 * The id of the one agent or person on the other side; a group has no single one.
 */
function counterpartOf(row: InboxRow): string | undefined {
  return row.kind === "session"
    ? row.agent.id
    : row.kind === "direct"
      ? row.peer.user_id
      : undefined;
}

/**
 * Indexed by the row's kind, for new conversations as well: `tag` is the translation key shown at
 * the end of the line, `fallback` is handed to the avatar.
 */
const kinds = {
  session: { tag: "settings.chat.badge_agent", fallback: "agent" },
  group: { tag: "settings.chat.badge_group", fallback: "room" },
  direct: { tag: "desktop.palette.kind_direct", fallback: "person" },
} as const;

/**
 * Holds the pending key above the list, because the dialog itself must refuse to close while a
 * file is on its way. The content is mounted only while there is a target, so each opening starts
 * with an empty search.
 */
export function ForwardAttachmentDialog() {
  const forwardTarget = useWorkbenchState((state) => state.forwardTarget);
  const { closeForwardDialog } = useWorkbenchActions();
  const { t } = useI18n();
  // Key of the entry being forwarded, or null when none is.
  const [pending, setPending] = useState<string | null>(null);
  return (
    <Dialog
      open={forwardTarget !== null}
      onOpenChange={(open) => !open && pending === null && closeForwardDialog()}
    >
      {forwardTarget && (
        <DialogContent>
          <DialogHeader>
            <DialogTitle>{t("desktop.forward.title")}</DialogTitle>
            <DialogDescription>
              {t("desktop.forward.description", { name: forwardTarget.name })}
            </DialogDescription>
          </DialogHeader>
          <Conversations target={forwardTarget} pending={pending} setPending={setPending} />
        </DialogContent>
      )}
    </Dialog>
  );
}

interface ConversationsProps {
  readonly target: ForwardTarget;
  readonly pending: string | null;
  readonly setPending: (key: string | null) => void;
}

function Conversations({ target, pending, setPending }: ConversationsProps) {
  const { t } = useI18n();
  const [search, setSearch] = useState("");
  // The hook learns only whether there is a search, not its words; the matching is done below, on
  // the labels.
  const rows = useInboxRows(search.trim() !== "");
  const agents = useWorkspaceAgents();
  const members = useWorkspaceMembers();
  const viewerId = useWorkspaceIdentity()?.user_id;
  const clearName = useClearNames();
  // Typing only filters this list. It is built again when one of its sources changes.
  const entries = useMemo(
    () => forwardEntries({ rows, agents, members, viewerId, clearName }),
    [rows, agents, members, viewerId, clearName],
  );
  const forward = useForward(target);
  const isWanted = nameFilter(search);
  const found = entries.filter(({ label }) => isWanted(label));
  // `finally` clears the pending key on success, on refusal and on a thrown error; otherwise every
  // button would stay disabled and the dialog couldn't be closed. The setter belongs to the
  // parent, which outlasts this list, so clearing it also works after the dialog has closed.
  const choose = async (entry: ForwardEntry) => {
    setPending(entry.key);
    try {
      await forward(entry);
    } finally {
      setPending(null);
    }
  };
  return (
    <>
      <SearchField
        autoFocus
        size="md"
        aria-label={t("desktop.forward.search_placeholder")}
        placeholder={t("desktop.forward.search_placeholder")}
        value={search}
        onValueChange={setSearch}
        onKeyDown={(event) => {
          // With a blank search there is no first entry, so Enter in the untouched field can't
          // send the file to whichever conversation happens to be on top.
          const [first] = search.trim() ? found : [];
          // An Enter that only confirms text in an input method must not choose a conversation.
          if (event.key !== "Enter" || isComposingEvent(event.nativeEvent)) return;
          event.preventDefault();
          // The buttons are disabled while one entry is pending, but the field is not, so a second
          // Enter has to be stopped here.
          if (first && pending === null) void choose(first);
        }}
      />
      <div className="-mx-2 max-h-72 overflow-y-auto">
        {found.length === 0 && (
          <p className="px-2 py-6 text-center text-muted-foreground">
            {t("desktop.state.no_results_title")}
          </p>
        )}
        {found.map((entry) => (
          <button
            key={entry.key}
            type="button"
            disabled={pending !== null}
            onClick={() => void choose(entry)}
            className="flex h-9 w-full items-center gap-2.5 rounded-lg px-2 text-left hover:bg-accent disabled:opacity-60"
          >
            <Avatar
              size="xs"
              name={entry.name}
              avatar={entry.avatar}
              fallback={kinds[entry.kind].fallback}
            />
            <span title={entry.label} className="min-w-0 grow truncate">
              {entry.label}
            </span>
            <span className="shrink-0 text-muted-foreground text-xs">
              {pending === entry.key ? <Spinner size={14} /> : t(kinds[entry.kind].tag)}
            </span>
          </button>
        ))}
      </div>
    </>
  );
}

/** Leads to the conversation when the file is in its composer, and stays here when not. */
function useForward({ url, name, mimeType }: ForwardTarget) {
  const { t } = useI18n();
  const toast = useToast();
  const core = useCoreCalls();
  const workspaceId = useWorkspaceId();
  const goTo = useGoTo();
  const { closeForwardDialog, closeMediaViewer } = useWorkbenchActions();
  const { execute } = useCoreCommand("conv.forwardAttachment");
  // Each step needs the one before: the conversation must have an id before the file can be put
  // into its composer, and the user is led there only once that has succeeded.
  return async (entry: ForwardEntry) => {
    // No id means that the conversation couldn't be had; the dialog then stays open for another
    // choice.
    const convStreamId = await entry.open(core, workspaceId);
    if (!convStreamId) return;
    const { ok } = await execute({
      workspaceId,
      convStreamId,
      url,
      name,
      mimeType: mimeType || "application/octet-stream",
    });
    // A refused command leaves the dialog, the viewer and the current conversation as they were.
    if (!ok) return;
    // Both the dialog and the media viewer are closed before moving on, so that neither is left
    // over the composer that now holds the file.
    closeForwardDialog();
    closeMediaViewer();
    goTo({ convStreamId: convStreamId });
    toast.success(t("desktop.forward.sent_to_composer", { target: entry.label }));
  };
}
