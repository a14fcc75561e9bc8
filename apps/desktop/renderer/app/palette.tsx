// Everything by name: conversations, places and commands.

import {
  Bot,
  CalendarClock,
  Keyboard,
  MessagesSquare,
  Monitor,
  Plus,
  Search,
  Settings,
  Store,
  UsersRound,
  Wallet,
} from "lucide-react";
import type { KeyboardEvent, ReactNode } from "react";
import { useState } from "react";
import type { ChatSnapshot, SessionMeta } from "../../shared/records/conversation.ts";
import type { InboxRow } from "../../shared/records/inbox.ts";
import type { ShortcutId } from "../../shared/shortcuts.ts";
import { useCoreQuery } from "../data/hooks.ts";
import { conversationIdOfRow, rowTitle } from "../data/inbox-rows.ts";
import { peerOf, useOpenDirect, useStartAgentSession } from "../data/open-conversation.ts";
import { useWorkbenchOverlays, useWorkbenchStore } from "../data/store/workbench-store.tsx";
import {
  useInbox,
  useWorkspaceAgents,
  useWorkspaceIdentity,
  useWorkspaceMembers,
  useWorkspaceRecord,
  type WorkspaceAgent,
} from "../data/workspace.ts";
import { AgentAvatar, Avatar, EntityAvatar } from "../design/avatar/avatar.tsx";
import { Dialog, DialogContent, DialogTitle } from "../design/dialog.tsx";
import { Kbd } from "../design/kbd.tsx";
import { shortcutText } from "../design/keys.ts";
import { useListboxNavigation } from "../design/listbox.ts";
import { useI18n } from "../i18n/provider.tsx";
import { type HandOff, useDialogFocusReturn } from "./shell/focus-return.ts";

export interface PaletteOpeners {
  readonly search: (term?: string) => void;
  readonly shortcuts: () => void;
  readonly settings: (tab: string) => void;
}

interface Item {
  readonly key: string;
  readonly label: string;
  readonly tag?: string | undefined;
  readonly lead?: ReactNode;
  readonly shortcut?: ShortcutId;
  readonly run: () => unknown;
}

interface Group {
  readonly key: string;
  readonly title: string;
  readonly items: readonly Item[];
}

interface CommandPaletteProps {
  readonly openers: PaletteOpeners;
  readonly handedOff: HandOff;
}

const RECENT_SHOWN = 3;

export function CommandPalette({ openers, handedOff }: CommandPaletteProps) {
  const { commandPaletteOpen: open, paletteMode: mode } = useWorkbenchOverlays();
  const { setCommandPaletteOpen } = useWorkbenchStore();
  const [text, setText] = useState("");
  const [lastMode, setLastMode] = useState(mode);
  if (lastMode !== mode) {
    setLastMode(mode);
    setText("");
  }
  const finalFocus = useDialogFocusReturn(open, handedOff);
  return (
    <Dialog open={open} onOpenChange={setCommandPaletteOpen}>
      <DialogContent
        showCloseButton={false}
        finalFocus={finalFocus}
        className="top-[14%] translate-y-0 gap-0 overflow-hidden p-0 sm:max-w-[560px]"
      >
        <PaletteContent
          openers={openers}
          handedOff={handedOff}
          mode={mode}
          text={text}
          onText={setText}
        />
      </DialogContent>
    </Dialog>
  );
}

interface PaletteContentProps extends CommandPaletteProps {
  readonly mode: "jump" | "new";
  readonly text: string;
  readonly onText: (text: string) => void;
}

/** Knows everything by name, and so is there only while the palette is. */
function PaletteContent({ openers, handedOff, mode, text, onText }: PaletteContentProps) {
  const { t } = useI18n();
  const { setCommandPaletteOpen } = useWorkbenchStore();
  const term = text.trim();
  const filter = term.toLowerCase();
  const groups = usePaletteGroups(mode, filter, openers, handedOff).filter(
    ({ items }) => items.length > 0,
  );
  const searchItem: Item = {
    key: "search-messages",
    label: t("desktop.palette.search_messages_for", { query: term }),
    lead: <Search className="size-4" />,
    shortcut: "searchMessages",
    run: () => openers.search(term),
  };
  const items = groups.length > 0 ? groups.flatMap((group) => group.items) : [searchItem];
  const list = useListboxNavigation(items.length, `${mode} ${text}`);

  const run = (item: Item | undefined) => {
    if (!item) return;
    setCommandPaletteOpen(false);
    item.run();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (!list.onKeyDown(event)) return;
    event.preventDefault();
    run(items[list.index]);
  };
  const drawItem = (item: Item) => {
    const index = items.indexOf(item);
    return (
      <button
        type="button"
        key={item.key}
        {...list.itemProps(index)}
        onClick={() => run(item)}
        className="flex h-9 w-full items-center gap-2.5 rounded-lg px-2.5 text-left data-chosen:bg-accent [&>svg]:text-muted-foreground"
      >
        <span className="flex w-5 shrink-0 justify-center">{item.lead}</span>
        <span className="truncate">{item.label}</span>
        {item.tag && <span className="shrink-0 text-faint-foreground text-xs">{item.tag}</span>}
        {item.shortcut && <Kbd className="ml-auto">{shortcutText(item.shortcut)}</Kbd>}
      </button>
    );
  };
  const enter = groups.length === 0 ? "key_search" : mode === "new" ? "key_new" : "key_open";
  return (
    <>
      <DialogTitle className="sr-only">{t("desktop.palette.title")}</DialogTitle>
      <div className="flex h-12 items-center gap-2.5 border-b px-4">
        <Search className="size-4 shrink-0 text-muted-foreground" />
        {mode === "new" && (
          <span className="rounded-md bg-primary-soft px-2 py-0.5 font-medium text-link text-xs">
            {t("desktop.shortcuts.new")}
          </span>
        )}
        <input
          // biome-ignore lint/a11y/noAutofocus: the palette is there to be typed into
          autoFocus
          aria-label={t("desktop.palette.title")}
          placeholder={t(
            mode === "new" ? "desktop.palette.new_placeholder" : "desktop.palette.placeholder",
          )}
          value={text}
          onChange={(event) => onText(event.target.value)}
          onFocus={(event) => event.target.select()}
          onKeyDown={onKeyDown}
          {...list.inputProps}
          className="min-w-0 grow bg-transparent text-sm outline-none placeholder:text-faint-foreground"
        />
        <Kbd>esc</Kbd>
      </div>
      <div className="h-[438px] max-h-[55vh] overflow-y-auto p-2">
        {groups.length === 0 && (
          <div role="status" className="px-4 py-8 text-center">
            <p className="font-medium">{t("desktop.palette.no_results", { query: term })}</p>
            <p className="text-muted-foreground">{t("desktop.palette.no_results_hint")}</p>
          </div>
        )}
        <div {...list.listProps}>
          {groups.length === 0
            ? drawItem(searchItem)
            : groups.map((group) => (
                // biome-ignore lint/a11y/useSemanticElements: a group of options
                <div key={group.key} role="group" aria-label={group.title}>
                  <div
                    aria-hidden="true"
                    className="px-2.5 pt-2 pb-1 text-muted-foreground text-xs"
                  >
                    {group.title}
                  </div>
                  {group.items.map(drawItem)}
                </div>
              ))}
        </div>
      </div>
      <div className="flex h-9 items-center gap-4 border-t px-4 whitespace-nowrap text-muted-foreground text-xs [&>span]:flex [&>span]:items-center [&>span]:gap-1.5">
        <span>
          <Kbd>↑</Kbd>
          <Kbd>↓</Kbd> {t("desktop.palette.key_choose")}
        </span>
        <span>
          <Kbd>↵</Kbd> {t(`desktop.palette.${enter}`)}
        </span>
        <span>
          <Kbd>esc</Kbd> {t("common.components.close")}
        </span>
        <span className="ml-auto">
          <Kbd>{shortcutText("shortcuts")}</Kbd> {t("desktop.palette.all_shortcuts")}
        </span>
      </div>
    </>
  );
}

/** The agent of the session that is shown. */
function useCurrentAgent(agents: readonly WorkspaceAgent[]): WorkspaceAgent | undefined {
  const {
    activeWorkspaceId: workspaceId,
    activeConvStreamId: convStreamId,
    mainView,
  } = useWorkbenchStore();
  const isSession =
    mainView.kind === "conversation" && convStreamId?.startsWith("session:") === true;
  const { data } = useCoreQuery<ChatSnapshot>(
    [`conv:${convStreamId}`],
    "conv.open",
    { workspaceId, convStreamId },
    { enabled: isSession },
  );
  if (!isSession) return undefined;
  const meta = data?.meta as SessionMeta | null | undefined;
  return agents.find(({ id }) => id === meta?.agent.id);
}

function rowLead(row: InboxRow): ReactNode {
  if (row.kind === "session")
    return <AgentAvatar name={row.agent.name} avatar={row.agent.avatar} size="xs" />;
  if (row.kind === "group")
    return <Avatar name={row.name} avatar={row.avatar} size="xs" fallback="room" />;
  return <EntityAvatar kind="person" name={row.peer.name} src={row.peer.image} size="xs" />;
}

function usePaletteGroups(
  mode: "jump" | "new",
  filter: string,
  openers: PaletteOpeners,
  handedOff: HandOff,
): readonly Group[] {
  const { t } = useI18n();
  const store = useWorkbenchStore();
  const startSession = useStartAgentSession();
  const { activeWorkspaceId: workspaceId, setMainView } = store;
  const rows = useInbox(workspaceId).data?.rows ?? [];
  const agents = useWorkspaceAgents();
  const viewer = useWorkspaceIdentity();
  const others = useWorkspaceMembers().filter(({ user_id }) => user_id !== viewer?.user_id);
  const canCreateAgent = useWorkspaceRecord()?.can.create_agent ?? false;
  const openDirect = useOpenDirect();
  const current = useCurrentAgent(agents);
  const matching = (items: readonly Item[]) =>
    items.filter(({ label }) => label.toLowerCase().includes(filter));

  const startTopic = (agent: WorkspaceAgent) => startSession(agent.id, "");
  const personItem = (prefix: string, tag?: string) => (member: (typeof others)[number]) => ({
    key: `${prefix}-${member.user_id}`,
    label: member.name || member.email,
    tag,
    lead: (
      <EntityAvatar kind="person" name={member.name || member.email} src={member.image} size="xs" />
    ),
    run: () => openDirect(peerOf(member)),
  });

  if (mode === "new") {
    const firstRow = (agent: WorkspaceAgent) => {
      if (agent === current) return -1;
      const index = rows.findIndex((row) => row.kind === "session" && row.agent.id === agent.id);
      return index < 0 ? rows.length : index;
    };
    const topics = agents
      .filter(({ archived }) => !archived)
      .toSorted((left, right) => firstRow(left) - firstRow(right))
      .map((agent) => ({
        key: `new-topic-${agent.id}`,
        label: agent.name,
        tag: agent === current ? t("desktop.palette.current") : undefined,
        lead: <AgentAvatar name={agent.name} avatar={agent.avatar} size="xs" />,
        run: () => startTopic(agent),
      }));
    const create = (
      key: string,
      label: string,
      lead: ReactNode,
      open: (shown: boolean) => void,
    ): Item => ({
      key,
      label: t(label),
      lead,
      run: () => {
        handedOff.current = true;
        open(true);
      },
    });
    const group = create(
      "new-group",
      "settings.chat.new_group",
      <MessagesSquare className="size-4" />,
      store.setNewChatOpen,
    );
    const agent = create(
      "new-agent",
      "settings.chat.new_agent",
      <Bot className="size-4" />,
      store.setCreateAgentOpen,
    );
    return [
      { key: "topics", title: t("settings.chat.new_topic"), items: matching(topics) },
      {
        key: "direct",
        title: t("desktop.palette.kind_direct"),
        items: matching(others.map(personItem("new-dm"))),
      },
      {
        key: "other",
        title: t("desktop.palette.group_other"),
        items: canCreateAgent ? [group, agent] : [group],
      },
    ];
  }

  const tags = {
    session: t("settings.chat.badge_agent"),
    group: t("settings.chat.badge_group"),
    direct: t("desktop.palette.kind_direct"),
  };
  const recent = matching(
    rows.map((row) => ({
      key: conversationIdOfRow(row),
      label: rowTitle(row),
      tag: tags[row.kind],
      lead: rowLead(row),
      run: () => store.selectConversation(conversationIdOfRow(row)),
    })),
  );
  const place = (key: string, label: string, lead: ReactNode, run: () => void): Item => ({
    key,
    label: t(label),
    lead,
    run,
  });
  const places = [
    place("members", "settings.chat.nav_members", <UsersRound className="size-4" />, () =>
      setMainView({ kind: "members" }),
    ),
    place("marketplace", "agent-marketplace.title", <Store className="size-4" />, () =>
      setMainView({ kind: "marketplace" }),
    ),
    place("scheduled", "settings.scheduled.title", <CalendarClock className="size-4" />, () =>
      setMainView({ kind: "scheduled" }),
    ),
  ];
  const known = new Set(rows.flatMap((row) => (row.kind === "direct" ? [row.peer.user_id] : [])));
  const named = [
    place("settings-billing", "settings.billing.activity", <Wallet className="size-4" />, () =>
      openers.settings("usage"),
    ),
    place("settings-host", "settings.computers.title", <Monitor className="size-4" />, () =>
      openers.settings("computers"),
    ),
    ...others
      .filter(({ user_id }) => !known.has(user_id))
      .map(personItem("dm-member", tags.direct)),
    ...agents.map((agent) => ({
      key: `agent-${agent.id}`,
      label: t("desktop.palette.agent_profile", { name: agent.name }),
      tag: agent.model_id ?? undefined,
      lead: <AgentAvatar name={agent.name} avatar={agent.avatar} size="xs" />,
      run: () => setMainView({ kind: "agent-detail", agentId: agent.id }),
    })),
  ];
  const newCommand: Item = {
    key: "new",
    label: current
      ? t("desktop.palette.new_topic_with", { name: current.name })
      : t("desktop.shortcuts.new"),
    lead: <Plus className="size-4" />,
    shortcut: "new",
    run: () => (current ? startTopic(current) : store.openCommandPalette("new")),
  };
  const command = (key: ShortcutId, label: string, lead: ReactNode, run: () => void): Item => ({
    key,
    label: t(label),
    lead,
    shortcut: key,
    run,
  });
  const commands = [
    newCommand,
    command(
      "searchMessages",
      "desktop.shortcuts.search_messages",
      <Search className="size-4" />,
      () => openers.search(),
    ),
    command("settings", "common.nav.settings", <Settings className="size-4" />, () =>
      openers.settings("profile"),
    ),
    command(
      "shortcuts",
      "desktop.shortcuts.title",
      <Keyboard className="size-4" />,
      openers.shortcuts,
    ),
  ];
  return [
    {
      key: "recent",
      title: t("desktop.palette.group_recent"),
      items: filter ? recent : recent.slice(0, RECENT_SHOWN),
    },
    {
      key: "go",
      title: t("desktop.menu.go"),
      items: matching(filter ? [...places, ...named] : places),
    },
    { key: "commands", title: t("desktop.palette.group_commands"), items: matching(commands) },
  ];
}
