// What the command palette offers: places to go to, or conversations to begin.

import { conversationIdOfRow } from "@orvane/protocol/list-news";
import { stripPreviewMarkup } from "@orvane/protocol/preview-text";
import type { ChatSnapshot, SessionMeta } from "@orvane/protocol/records/conversation";
import type { InboxRow, TopicSession } from "@orvane/protocol/records/inbox";
import type { MemberRecord } from "@orvane/protocol/records/workspace";
import { nameFilter } from "@orvane/protocol/search-text";
import type { ShortcutId } from "@orvane/protocol/shortcuts";
import {
  Bot,
  CalendarClock,
  Cpu,
  Keyboard,
  type LucideIcon,
  MessagesSquare,
  Monitor,
  Plus,
  Search,
  Settings,
  SlidersHorizontal,
  Store,
  UsersRound,
  Wallet,
} from "lucide-react";
import { type ReactNode, useEffect, useMemo } from "react";
import { useModelLending } from "../cards/models/lend-model.tsx";
import { useCoreQuery } from "../data/hooks.ts";
import { rowTitle, spotOfRow } from "../data/inbox-rows.ts";
import { useSame } from "../data/merge.ts";
import { localModelName } from "../data/models.ts";
import { peerOf, useOpenDirect, useStartAgentSession } from "../data/open-conversation.ts";
import {
  useGoTo,
  useWorkbenchActions,
  useWorkbenchState,
  useWorkspaceId,
} from "../data/store/workbench-store.tsx";
import { useTopicPages } from "../data/topic-pages.ts";
import { useClearNames } from "../data/unclear-names.ts";
import {
  useInboxRows,
  useTopicsQuery,
  useWorkspaceAgents,
  useWorkspaceIdentity,
  useWorkspaceMembers,
  useWorkspaceRecord,
  type WorkspaceAgent,
} from "../data/workspace.ts";
import { AgentAvatar, Avatar, EntityAvatar } from "../design/avatar/avatar.tsx";
import type { HandOff } from "../design/dialog-focus.ts";
import { focusComposer } from "../design/focus.ts";
import type { PlainTextKey } from "../i18n/catalogs/en.ts";
import { hasText } from "../i18n/catalogs/page-catalogs.ts";
import { useI18n } from "../i18n/provider.tsx";

export interface PaletteOpeners {
  readonly search: (term?: string) => void;
  readonly shortcuts: () => void;
  readonly settings: (tab: string) => void;
}

/**
 * A search goes through the label and the words only. The tag is shown but never matched.
 */
export interface PaletteItem {
  readonly key: string;
  readonly label: string;
  /** Other words by which people look for it. */
  readonly words?: string;
  readonly tag?: string | undefined;
  readonly lead?: ReactNode;
  readonly shortcut?: ShortcutId;
  readonly run: () => unknown;
}

export interface PaletteGroup {
  readonly key: string;
  readonly title: string;
  readonly items: readonly PaletteItem[];
  /** How many there are to choose from until something is looked for. All, by default. */
  readonly atFirst?: number;
  /** Offered whatever is looked for. */
  readonly always?: boolean;
}

/**
 * Limits the list only until something is typed; after that all recent conversations are searched.
 */
const RECENT_SHOWN = 3;

/** There may be thousands of items, so they are made once, and a letter only picks from them. */
export function usePaletteGroups(
  mode: "jump" | "new",
  term: string,
  openers: PaletteOpeners,
  handedOff: HandOff,
): readonly PaletteGroup[] {
  // Only whether there is a term is passed on, so the wider lists are asked for once, at the first
  // letter, and not again with each further one.
  const facts = useFacts(mode === "jump" && term !== "");
  // The term is left out on purpose. The items are kept only as long as the facts, the openers and
  // the hand-off stay the same objects, so a caller that makes new openers on each render would
  // have them all rebuilt for every letter.
  const groups = useMemo(
    () => (mode === "new" ? beginnings(facts, handedOff) : destinations(facts, openers, handedOff)),
    [mode, facts, openers, handedOff],
  );
  return useMemo(() => {
    const found = groups
      .map((group) => ({ ...group, items: matching(group, term) }))
      .filter(({ items }) => items.length > 0);
    // Finding something isn't enough, as the group that is always offered is found for any term.
    // So the items left are matched once more: for "plan the fair" only the two creations may
    // remain, neither is named so, and the words are taken as the start of a message.
    const isName = found.some(({ items }) => items.some(namedLike(term)));
    return mode === "new" && !isName ? [...firstWords(facts, term), ...found] : found;
  }, [mode, facts, groups, term]);
}

function matching(
  { items, atFirst, always = false }: PaletteGroup,
  term: string,
): readonly PaletteItem[] {
  // Without a limit, slice takes undefined as its end and gives all items. A limit of 0 gives
  // none, and the group then drops out until something is typed.
  return always || term === "" ? items.slice(0, atFirst) : items.filter(namedLike(term));
}

/** Whether that is what somebody looks for who types this. */
export function namedLike(term: string): (item: PaletteItem) => boolean {
  // The term is prepared once here, and the function returned is used for every item.
  const isWanted = nameFilter(term);
  return ({ label, words = "" }) => isWanted(label, words);
}

type Facts = ReturnType<typeof useFacts>;

/** All that can be found by its name, and what can be done with it. */
function useFacts(isSearched: boolean) {
  const { t } = useI18n();
  const agents = useWorkspaceAgents();
  const me = useWorkspaceIdentity()?.user_id;
  const can = useWorkspaceRecord()?.can;
  // The hooks are called inside the literal, so each entry must stay unconditional to keep their
  // order. What a person may do counts as not allowed until the workspace's record is there.
  return useSame({
    t,
    workbench: useWorkbenchActions(),
    goTo: useGoTo(),
    agents,
    rows: useInboxRows(isSearched),
    topics: useTopics(isSearched),
    others: useWorkspaceMembers().filter(({ user_id }) => user_id !== me),
    current: useCurrentAgent(agents),
    canCreateAgent: can?.create_agent ?? false,
    canSeeCredits: can?.view_workspace_usage ?? false,
    startSession: useStartAgentSession(),
    openDirect: useOpenDirect(),
    clearName: useClearNames(),
    lendModel: useModelLending()?.open,
  });
}

/** All of them, once something is looked for. */
function useTopics(isSearched: boolean): readonly TopicSession[] | undefined {
  const { data } = useTopicsQuery(useWorkspaceId(), undefined, isSearched);
  const { items, hasMore, loadMore } = useTopicPages(null, data);
  const isMoreWanted = isSearched && hasMore;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each time the list has grown
  useEffect(() => {
    // Each page that arrives makes the list longer, which runs the effect again and asks for the
    // next one, until there are no more or the term is cleared.
    if (isMoreWanted) void loadMore();
  }, [isMoreWanted, items?.length]);
  return items;
}

/** The agent of the session that is shown, unless it answers nobody any more. */
function useCurrentAgent(agents: readonly WorkspaceAgent[]): WorkspaceAgent | undefined {
  const workspaceId = useWorkspaceId();
  const convStreamId = useWorkbenchState((state) => state.activeConvStreamId);
  const page = useWorkbenchState((state) => state.page);
  // A conversation can remain active while a page is shown in its place, and then there is no
  // current agent.
  const isSession = !page && convStreamId?.startsWith("session:") === true;
  // A hook can't be skipped, so the query is switched off when no session is shown, and the empty
  // id is only there to satisfy the types.
  const { data } = useCoreQuery<"conv.open", ChatSnapshot>(
    [`conv:${convStreamId}`],
    "conv.open",
    { workspaceId, convStreamId: convStreamId ?? "" },
    { enabled: isSession },
  );
  if (!isSession) return undefined;
  const meta = data?.meta as SessionMeta | null | undefined;
  // Gives the very object out of the list, because others compare it with ===. Before the session
  // is loaded the id is undefined and matches nobody.
  return agents.find(({ id, can_talk }) => can_talk && id === meta?.agent.id);
}

function personItem(
  { openDirect, clearName }: Facts,
  prefix: string,
  member: MemberRecord,
  tag?: string,
): PaletteItem {
  // The address stands in for a missing name, in the label as well as in the picture's initial.
  // The prefix keeps the keys of people apart from those of other items.
  const name = member.name || member.email;
  return {
    key: `${prefix}-${member.user_id}`,
    label: clearName(member) || name,
    tag,
    lead: <EntityAvatar kind="person" name={name} src={member.image} size="xs" />,
    run: () => openDirect(peerOf(member)),
  };
}

/** A place or a command. The catalogs have other words by which people look for some of them. */
function place(
  { t }: Facts,
  key: string,
  label: PlainTextKey,
  Icon: LucideIcon,
  run: () => void,
): PaletteItem {
  // The item's key is part of the catalog's key: "new-group" looks for
  // "desktop.palette.new-group_words". Renaming an item therefore loses its other words unless the
  // catalogs are changed too. Where there are none, the label alone is matched.
  const words = `desktop.palette.${key}_words`;
  return {
    key,
    label: t(label),
    words: hasText(words) ? t(words) : "",
    lead: <Icon className="size-4" />,
    run,
  };
}

/** A group and an agent, made in dialogs that take over from the palette. */
function creations(facts: Facts, handedOff: HandOff): readonly PaletteItem[] {
  const { workbench, canCreateAgent } = facts;
  // The flag is set before the dialog is opened, so it already tells of the hand-over when the
  // dialog appears.
  const handOver = (open: (shown: boolean) => void) => () => {
    handedOff.current = true;
    open(true);
  };
  const openGroup = handOver(workbench.setNewChatOpen);
  const openAgent = handOver(workbench.setCreateAgentOpen);
  return [
    place(facts, "new-group", "settings.chat.new_group", MessagesSquare, openGroup),
    ...(canCreateAgent
      ? [place(facts, "new-agent", "settings.chat.new_agent", Bot, openAgent)]
      : []),
  ];
}

/** The agent of the conversation in front, then those whom the person wrote to last. */
function agentsToWriteTo({ agents, rows, current }: Facts): readonly WorkspaceAgent[] {
  // Lower comes first: -1 for the current agent, then the place of its first session in the inbox,
  // and the number of rows for those without one. With rows of a group, Moss and Fern, and Reed as
  // the current agent, Reed gets -1, Moss 1, Fern 2 and all the rest 3.
  const firstRow = (agent: WorkspaceAgent) => {
    if (agent === current) return -1;
    const index = rows.findIndex((row) => row.kind === "session" && row.agent.id === agent.id);
    return index < 0 ? rows.length : index;
  };
  // The sort is stable, so agents without a session keep the order they came in.
  return agents
    .filter((agent) => agent.can_talk)
    .toSorted((left, right) => firstRow(left) - firstRow(right));
}

/** Whoever types no name has begun to write. The new topic's message box goes on with that. */
function firstWords(facts: Facts, words: string): PaletteGroup[] {
  const { t, startSession } = facts;
  // Only the likeliest agent is offered, the first of that order. If there is none to talk to, the
  // group is left out. The item is added after the filtering, so its label needn't match what was
  // typed.
  const items = agentsToWriteTo(facts)
    .slice(0, 1)
    .map((agent) => ({
      key: "first-words",
      label: t("desktop.palette.new_topic_with", { name: agent.name }),
      lead: <AgentAvatar name={agent.name} avatar={agent.avatar} size="xs" />,
      run: () => startSession(agent.id, words),
    }));
  return items.length > 0 ? [{ key: "words", title: t("settings.chat.new_topic"), items }] : [];
}

/**
 * No group here has a limit, so everybody one can write to is listed before anything is typed.
 */
function beginnings(facts: Facts, handedOff: HandOff): PaletteGroup[] {
  const { t, others, current, startSession } = facts;
  // The current agent, if there is one, heads the list and is the only one with a tag. These start
  // with an empty message, unlike the item made of the first words.
  const topics = agentsToWriteTo(facts).map((agent) => ({
    key: `new-topic-${agent.id}`,
    label: agent.name,
    tag: agent === current ? t("desktop.palette.current") : undefined,
    lead: <AgentAvatar name={agent.name} avatar={agent.avatar} size="xs" />,
    run: () => startSession(agent.id, ""),
  }));
  return [
    { key: "topics", title: t("settings.chat.new_topic"), items: topics },
    {
      key: "direct",
      title: t("desktop.palette.kind_direct"),
      items: others.map((member) => personItem(facts, "new-dm", member)),
    },
    {
      key: "other",
      title: t("desktop.palette.group_other"),
      items: creations(facts, handedOff),
      always: true,
    },
  ];
}

/**
 * With sessions and groups dealt with, only direct conversations are left, and those have a peer.
 */
function rowLead(row: InboxRow): ReactNode {
  if (row.kind === "session")
    return <AgentAvatar name={row.agent.name} avatar={row.agent.avatar} size="xs" />;
  if (row.kind === "group")
    return <Avatar name={row.name} avatar={row.avatar} size="xs" fallback="room" />;
  return <EntityAvatar kind="person" name={row.peer.name} src={row.peer.image} size="xs" />;
}

function destinations(facts: Facts, openers: PaletteOpeners, handedOff: HandOff): PaletteGroup[] {
  const { t, workbench, goTo, agents, rows, others, current, lendModel } = facts;
  // Undefined until the topics have arrived, which counts as none.
  const topics = (facts.topics ?? []).flatMap(({ id, title, agent }) => {
    const label = stripPreviewMarkup(title ?? "");
    const item = {
      key: `topic-${id}`,
      label,
      tag: agent.name,
      lead: <AgentAvatar name={agent.name} avatar={agent.avatar} size="xs" />,
      run: () => goTo({ convStreamId: `session:${id}` }),
    };
    // A topic without a title, or with nothing left of it once the markup is gone, has nothing to
    // be found by and is left out.
    return label ? [item] : [];
  });
  const titleOf = (row: InboxRow) =>
    row.kind === "direct" ? facts.clearName(row.peer) : rowTitle(row);
  const tags = {
    session: t("settings.chat.badge_agent"),
    group: t("settings.chat.badge_group"),
    direct: t("desktop.palette.kind_direct"),
  };
  // The conversation's id serves as the key. A row that yields no title gets the text for a former
  // member, so no item is without a label.
  const recent = rows.map((row) => ({
    key: conversationIdOfRow(row),
    label: titleOf(row) || t("settings.chat.group_former_member"),
    tag: tags[row.kind],
    lead: rowLead(row),
    run: () => {
      // The active conversation is read when the item is run and not when it is made. The items
      // thus needn't be rebuilt whenever another conversation comes to the front.
      const convStreamId = conversationIdOfRow(row);
      // One that is open already takes no focus by itself.
      if (workbench.getState().activeConvStreamId === convStreamId) focusComposer("main");
      goTo(spotOfRow(row));
    },
  }));
  const page = (
    kind: "members" | "marketplace" | "scheduled",
    label: PlainTextKey,
    icon: LucideIcon,
  ) => place(facts, kind, label, icon, () => goTo({ page: { kind } }));
  // Their number is also the limit of the group they are in, so they have to come first there.
  const places = [
    page("members", "settings.chat.nav_members", UsersRound),
    page("marketplace", "agent-marketplace.title", Store),
    page("scheduled", "settings.scheduled.title", CalendarClock),
  ];
  // People with a direct conversation in the inbox are already among the recent ones. Leaving them
  // out below keeps the same person from being found twice.
  const inList = new Set(rows.flatMap((row) => (row.kind === "direct" ? [row.peer.user_id] : [])));
  // The key doubles as the name of the settings tab unless another one is given.
  const setting = (key: string, label: PlainTextKey, icon: LucideIcon, tab = key) =>
    place(facts, key, label, icon, () => openers.settings(tab));
  // These follow the places in their group and lie beyond its limit, so they turn up only in a
  // search. Usage and the lending of models are offered only where the facts allow them.
  const named = [
    setting("preferences", "settings.account.preferences.title", SlidersHorizontal),
    ...(facts.canSeeCredits ? [setting("usage", "settings.billing.activity", Wallet)] : []),
    ...(lendModel ? [place(facts, "models", "desktop.models.lend", Cpu, lendModel)] : []),
    setting("computers", "settings.computers.title", Monitor),
    ...others
      .filter(({ user_id }) => !inList.has(user_id))
      .map((member) => personItem(facts, "dm-member", member, tags.direct)),
    ...agents.map((agent) => ({
      key: `agent-${agent.id}`,
      label: t("desktop.palette.agent_profile", { name: agent.name }),
      tag: localModelName(t, undefined, agent.model_id) ?? agent.model_id ?? undefined,
      lead: <AgentAvatar name={agent.name} avatar={agent.avatar} size="xs" />,
      // Leads to the profile and not to a conversation, so agents that can't be talked to are
      // listed as well.
      run: () => goTo({ page: { kind: "agent-detail", agentId: agent.id } }),
    })),
  ];
  const newCommand: PaletteItem = {
    key: "new",
    label: current
      ? t("desktop.palette.new_topic_with", { name: current.name })
      : t("desktop.shortcuts.new"),
    lead: <Plus className="size-4" />,
    shortcut: "new",
    // With a session in front this begins a new topic with its agent at once. Otherwise the
    // palette opens again in its other mode, where one picks whom to write to.
    run: () => (current ? facts.startSession(current.id, "") : workbench.openCommandPalette("new")),
  };
  // The id of the shortcut is the item's key as well, so it also decides which other words are
  // looked up.
  const command = (key: ShortcutId, label: PlainTextKey, icon: LucideIcon, run: () => void) => ({
    ...place(facts, key, label, icon, run),
    shortcut: key,
  });
  const commands = [
    newCommand,
    command("searchMessages", "desktop.shortcuts.search_messages", Search, () => openers.search()),
    command("settings", "common.nav.settings", Settings, () => openers.settings("profile")),
    command("shortcuts", "desktop.shortcuts.title", Keyboard, openers.shortcuts),
  ];
  // Until something is typed, at most ten items are shown: three recent conversations, three
  // places and four commands. Creations lie beyond the limit of the commands, and topics have a
  // limit of 0, so a search is needed to bring up either.
  return [
    {
      key: "recent",
      title: t("desktop.palette.group_recent"),
      items: recent,
      atFirst: RECENT_SHOWN,
    },
    {
      key: "go",
      title: t("desktop.menu.go"),
      items: [...places, ...named],
      atFirst: places.length,
    },
    {
      key: "commands",
      title: t("desktop.palette.group_commands"),
      items: [...commands, ...creations(facts, handedOff)],
      atFirst: commands.length,
    },
    { key: "topics", title: t("settings.chat.display_topics"), items: topics, atFirst: 0 },
  ];
}
