// Ways into a conversation that must be found or made first.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { conversationIdOfRow } from "@orvane/protocol/list-news";
import type { InboxRow } from "@orvane/protocol/records/inbox";
import type { MemberRecord } from "@orvane/protocol/records/workspace";
import { useCallback, useMemo } from "react";
import { useScopeKey } from "./core-provider.tsx";
import { type CoreCalls, useCoreCalls, useCoreCommand } from "./hooks.ts";
import { openingWindows } from "./opening-windows.ts";
import type { Page } from "./store/place.ts";
import { useGoTo, useWorkbenchActions, useWorkspaceId } from "./store/workbench-store.tsx";
import { useWorkspaceAgents } from "./workspace.ts";

export interface Peer {
  readonly user_id: string;
  readonly name: string;
  readonly email: string;
  readonly image: string | null;
}

/**
 * An empty name falls back to the address, so a peer has something to show as long as either is
 * filled in.
 */
export function peerOf({ user_id, name, email, image }: MemberRecord): Peer {
  return { user_id, name: name || email, email, image };
}

/**
 * Without a session id a random one is made, which begins a new session; with one, that very
 * session is prepared. A refused command gives undefined, so callers must expect to have no
 * conversation.
 */
export async function prepareSession(
  core: CoreCalls,
  workspaceId: string,
  agent: { readonly id: string },
  sessionId: string = crypto.randomUUID(),
): Promise<ConvStreamId | undefined> {
  const params = { workspaceId, sessionId, agent };
  const result = await core.command("conv.prepareSession", params);
  return result.ok ? result.data.convStreamId : undefined;
}

export async function prepareDirect(
  core: CoreCalls,
  workspaceId: string,
  peer: Peer,
): Promise<ConvStreamId | undefined> {
  const result = await core.command("conv.prepareDirect", { workspaceId, peer });
  return result.ok ? result.data.convStreamId : undefined;
}

/**
 * Looks in the inbox for the first row that fits. A failed query gives undefined just as a missing
 * row does, so callers then go on to prepare the conversation.
 */
async function listed(
  core: CoreCalls,
  workspaceId: string,
  isWanted: (row: InboxRow) => boolean,
): Promise<ConvStreamId | undefined> {
  const result = await core.query("inbox.open", { workspaceId });
  const row = result.ok && result.data.rows.find(isWanted);
  return row ? conversationIdOfRow(row) : undefined;
}

/** The direct conversation with somebody: the one that exists, or a new one. */
async function directWith(
  core: CoreCalls,
  workspaceId: string,
  peer: Peer,
): Promise<ConvStreamId | undefined> {
  const isTheirs = (row: InboxRow) => row.kind === "direct" && row.peer.user_id === peer.user_id;
  return (await listed(core, workspaceId, isTheirs)) ?? prepareDirect(core, workspaceId, peer);
}

/** "direct:" and a person becomes their conversation; any other id stays as it is. */
export async function resolveDirectConversation(
  core: CoreCalls,
  workspaceId: string,
  convStreamId: ConvStreamId,
): Promise<ConvStreamId> {
  if (!convStreamId.startsWith("direct:")) return convStreamId;
  // What follows the prefix may be the id of the conversation or that of the person: "direct:u7"
  // fits a row whose direct_id or whose peer's user_id is "u7".
  const wanted = convStreamId.slice("direct:".length);
  const known = await listed(
    core,
    workspaceId,
    (row) => row.kind === "direct" && [row.direct_id, row.peer.user_id].includes(wanted),
  );
  if (known) return known;
  // Only when no row fits is the rest taken as a member's id, since preparing needs the peer's
  // name and picture as well.
  const members = await core.query("members.get", { workspaceId });
  const found = members.ok
    ? members.data.members.find(({ user_id }) => user_id === wanted)
    : undefined;
  // When there is no such member, or preparing fails, the id goes back as it came, so the caller
  // gets an id in any case.
  return (found && (await prepareDirect(core, workspaceId, peerOf(found)))) ?? convStreamId;
}

export function useOpenDirect(): (peer: Peer) => void {
  const core = useCoreCalls();
  const workspaceId = useWorkspaceId();
  const goTo = useGoTo();
  // The search runs inside goTo as its find step, so nothing is asked of the core until goTo calls
  // it.
  return useCallback(
    (peer) => goTo({ makes: peer.user_id, find: () => directWith(core, workspaceId, peer) }),
    [core, workspaceId, goTo],
  );
}

/** How an agent's sessions are found, or begun. */
function useSessionFinders() {
  const core = useCoreCalls();
  const workspaceId = useWorkspaceId();
  const agents = useWorkspaceAgents();
  // The memo keeps the finders the same between renders, which the callback in
  // useStartAgentSession depends on to stay stable.
  return useMemo(() => {
    const agentOf = (agentId: string) => agents.find(({ id }) => id === agentId);
    return {
      // Takes the first session row of this agent, so which one counts as the latest rests on the
      // order of the inbox rows.
      latest: (agentId: string) =>
        listed(core, workspaceId, (row) => row.kind === "session" && row.agent.id === agentId),
      // The id is known beforehand, so it is returned even if the agent is not in the list or
      // preparing fails. Preparing happens only when the inbox has no row for the session.
      async existing(agentId: string, sessionId: string): Promise<ConvStreamId> {
        const convStreamId = `session:${sessionId}`;
        const isIt = (row: InboxRow) => conversationIdOfRow(row) === convStreamId;
        const agent = agentOf(agentId);
        if (agent && !(await listed(core, workspaceId, isIt)))
          await prepareSession(core, workspaceId, agent, sessionId);
        return convStreamId;
      },
      async begun(agentId: string, text = ""): Promise<ConvStreamId | undefined> {
        const agent = agentOf(agentId);
        const convStreamId = agent && (await prepareSession(core, workspaceId, agent));
        // The draft is written before the id is returned, so it has been sent to the core by the
        // time the conversation opens. Empty text needs no draft.
        if (convStreamId && text) {
          const draft = { workspaceId, convStreamId, text, entities: [] };
          await core.command("conv.saveDraft", draft);
        }
        return convStreamId;
      },
    };
  }, [core, workspaceId, agents]);
}

/**
 * If there is a text, also an empty one, a new conversation opens whose composer holds it.
 * Otherwise the agent's latest conversation opens, if there is any.
 */
export function useStartAgentSession(): (agentId: string, text?: string) => void {
  const sessions = useSessionFinders();
  const goTo = useGoTo();
  return useCallback(
    (agentId, text) =>
      goTo({
        makes: agentId,
        // Only an undefined text looks for the latest session. "" skips that and begins a new one,
        // which is why this tests for undefined and not for a falsy value.
        find: async () =>
          (text === undefined ? await sessions.latest(agentId) : undefined) ??
          sessions.begun(agentId, text),
      }),
    [sessions, goTo],
  );
}

export function useOpenAgentSession(): (agentId: string, sessionId: string) => void {
  const sessions = useSessionFinders();
  const goTo = useGoTo();
  return (agentId, sessionId) => goTo({ find: () => sessions.existing(agentId, sessionId) });
}

/** Leads from a deleted session to another one of the agent, or to a new one. */
export function useLeaveSession(): (
  agentId: string,
  sessionId: string,
  nextId: string | undefined,
) => void {
  const workspaceId = useWorkspaceId();
  const { leave } = useWorkbenchActions();
  const sessions = useSessionFinders();
  // The deleted session is named to leave, while find supplies the place to go to instead: the
  // given next session, or a newly begun one when there is none.
  return (agentId, sessionId, nextId) =>
    leave(`session:${sessionId}`, {
      workspaceId,
      find: () =>
        nextId === undefined ? sessions.begun(agentId) : sessions.existing(agentId, nextId),
    });
}

/**
 * Leads to a workspace that a link or a menu names, or to a page of it. It may be gone: the
 * answer is true when it is shown afterwards. "" stands for the one that is.
 */
export function useOpenWorkspace(): (workspaceId: string, page?: Page) => Promise<boolean> {
  const { activate, getState, goTo } = useWorkbenchActions();
  return async (asked, page) => {
    // Read before the await below, as the place may change while the workspace is being activated.
    const { activeWorkspaceId, goingTo } = getState();
    // A move under way counts as the current place. With A active and a move to B pending, ""
    // means B, and asking for A is a real change that needs goTo.
    const current = goingTo?.workspaceId ?? activeWorkspaceId;
    const workspaceId = asked || current;
    if (!(await activate(workspaceId))) return false;
    // Staying in the same workspace without a page needs no move, so what is open there remains.
    if (page || workspaceId !== current) goTo({ workspaceId, page: page ?? null });
    return true;
  };
}

/** Opens a conversation of any workspace, at a message if one is named. */
export function useOpenConversation(): (
  workspaceId: string,
  convStreamId: ConvStreamId,
  messageId?: string,
) => void {
  const core = useCoreCalls();
  const { activate, getState, goTo } = useWorkbenchActions();
  return (asked, convStreamId, messageId) => {
    const { activeWorkspaceId, goingTo } = getState();
    const workspaceId = asked || (goingTo?.workspaceId ?? activeWorkspaceId);
    // Activation comes first: a workspace that can't be activated yields undefined, and no direct
    // conversation is looked up or made in it.
    const find = async () =>
      (await activate(workspaceId))
        ? resolveDirectConversation(core, workspaceId, convStreamId)
        : undefined;
    goTo({ workspaceId, find, messageId });
  };
}

export function useOpenDetached(): (
  workspaceId: string,
  convStreamId: ConvStreamId,
  title?: string,
) => void {
  const { execute } = useCoreCommand("window.openDetached");
  const accountKey = useScopeKey();
  return useCallback(
    (workspaceId, convStreamId, title) => {
      // Conversation ids contain colons, and encoding keeps the id a single path segment:
      // "direct:u7" becomes "direct%3Au7".
      const route = `/conv/${encodeURIComponent(convStreamId)}`;
      // Not awaited: the promise itself is handed on, so that listeners learn of the opening
      // window at once and can wait for its outcome themselves. An undefined title is left out of
      // the command, while "" is passed.
      const shown = execute({
        targetKey: convStreamId,
        accountKey,
        workspaceId,
        route,
        ...(title !== undefined && { title }),
      });
      openingWindows.fire({ workspaceId, convStreamId, shown });
    },
    [execute, accountKey],
  );
}
