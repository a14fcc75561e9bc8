// Ways into a conversation. Each remembers the workspace that it was asked in: an
// answer that comes after the user went elsewhere opens nothing.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { InboxSnapshot } from "@orvane/protocol/records/inbox";
import type { MemberRecord } from "@orvane/protocol/records/workspace";
import { useCallback } from "react";
import { useCoreTransport } from "./core-provider.tsx";
import { conversationIdOfRow } from "./inbox-rows.ts";
import { useWorkbenchActions } from "./store/workbench-store.tsx";
import type { CoreTransport } from "./transport.ts";
import { useWorkspaceAgents } from "./workspace.ts";

export interface Peer {
  readonly user_id: string;
  readonly name: string;
  readonly email: string;
  readonly image: string | null;
}

export function peerOf({ user_id, name, email, image }: MemberRecord): Peer {
  return { user_id, name: name || email, email, image };
}

async function prepare(
  transport: CoreTransport,
  name: string,
  params: object,
): Promise<ConvStreamId | undefined> {
  const result = await transport.command(name, params);
  return result.ok ? (result.data as { convStreamId: ConvStreamId }).convStreamId : undefined;
}

export function prepareSession(
  transport: CoreTransport,
  workspaceId: string,
  agent: object,
  sessionId: string = crypto.randomUUID(),
): Promise<ConvStreamId | undefined> {
  return prepare(transport, "conv.prepareSession", { workspaceId, sessionId, agent });
}

export function prepareDirect(
  transport: CoreTransport,
  workspaceId: string,
  peer: Peer,
): Promise<ConvStreamId | undefined> {
  return prepare(transport, "conv.prepareDirect", { workspaceId, peer });
}

async function readInbox(
  transport: CoreTransport,
  workspaceId: string,
): Promise<InboxSnapshot["rows"]> {
  const result = await transport.query("inbox.open", { workspaceId });
  return result.ok ? (result.data as InboxSnapshot).rows : [];
}

/** The direct conversation with somebody: the one that exists, or a new one. */
async function directWith(
  transport: CoreTransport,
  workspaceId: string,
  peer: Peer,
): Promise<ConvStreamId | undefined> {
  const rows = await readInbox(transport, workspaceId);
  const row = rows.find((known) => known.kind === "direct" && known.peer.user_id === peer.user_id);
  return row ? conversationIdOfRow(row) : prepareDirect(transport, workspaceId, peer);
}

/** "direct:" and a person becomes their conversation; any other id stays as it is. */
export async function resolveDirectConversation(
  transport: CoreTransport,
  workspaceId: string,
  convStreamId: ConvStreamId,
): Promise<ConvStreamId> {
  if (!convStreamId.startsWith("direct:")) return convStreamId;
  const wanted = convStreamId.slice("direct:".length);
  const rows = await readInbox(transport, workspaceId);
  const row = rows.find(
    (known) =>
      known.kind === "direct" && (known.direct_id === wanted || known.peer.user_id === wanted),
  );
  if (row) return conversationIdOfRow(row);
  const members = await transport.query("members.get", { workspaceId });
  const found = members.ok
    ? (members.data as { members: readonly MemberRecord[] }).members.find(
        ({ user_id }) => user_id === wanted,
      )
    : undefined;
  return (found && (await prepareDirect(transport, workspaceId, peerOf(found)))) ?? convStreamId;
}

/** Opens what the step finds, unless the user has left the workspace meanwhile. */
function useOpener() {
  const { targetWorkspaceId, selectConversation } = useWorkbenchActions();
  return useCallback(
    async (find: (workspaceId: string) => Promise<ConvStreamId | undefined>) => {
      const workspaceId = targetWorkspaceId();
      const found = await find(workspaceId);
      if (found && targetWorkspaceId() === workspaceId) selectConversation(found);
    },
    [targetWorkspaceId, selectConversation],
  );
}

export function useOpenDirect(): (peer: Peer) => Promise<void> {
  const transport = useCoreTransport();
  const open = useOpener();
  return useCallback(
    (peer) => open((workspaceId) => directWith(transport, workspaceId, peer)),
    [transport, open],
  );
}

/**
 * With a text, also an empty one, a new conversation whose composer holds it; without
 * one the agent's latest conversation, if there is any.
 */
export function useStartAgentSession(): (agentId: string, text?: string) => Promise<void> {
  const transport = useCoreTransport();
  const agents = useWorkspaceAgents();
  const open = useOpener();
  return useCallback(
    (agentId, text) =>
      open(async (workspaceId) => {
        if (text === undefined) {
          const rows = await readInbox(transport, workspaceId);
          const row = rows.find((known) => known.kind === "session" && known.agent.id === agentId);
          if (row) return conversationIdOfRow(row);
        }
        const agent = agents.find(({ id }) => id === agentId);
        const convStreamId = agent && (await prepareSession(transport, workspaceId, agent));
        if (convStreamId && text) {
          await transport.command("conv.saveDraft", {
            workspaceId,
            convStreamId,
            text,
            entities: [],
          });
        }
        return convStreamId;
      }),
    [transport, agents, open],
  );
}

export function useOpenAgentSession(): (agentId: string, sessionId: string) => Promise<void> {
  const transport = useCoreTransport();
  const agents = useWorkspaceAgents();
  const open = useOpener();
  return useCallback(
    (agentId, sessionId) =>
      open(async (workspaceId) => {
        const convStreamId = `session:${sessionId}`;
        const rows = await readInbox(transport, workspaceId);
        const agent = agents.find(({ id }) => id === agentId);
        if (agent && !rows.some((row) => conversationIdOfRow(row) === convStreamId)) {
          await prepareSession(transport, workspaceId, agent, sessionId);
        }
        return convStreamId;
      }),
    [transport, agents, open],
  );
}

/** True when the workspace is shown afterwards. "" stands for the one that is. */
export function useActivateWorkspace(): (workspaceId: string) => Promise<boolean> {
  const transport = useCoreTransport();
  const { targetWorkspaceId, setActiveWorkspaceId } = useWorkbenchActions();
  return useCallback(
    async (workspaceId) => {
      if (workspaceId === "" || workspaceId === targetWorkspaceId()) return true;
      const { ok } = await transport.command("workspace.activate", { workspaceId });
      if (ok) setActiveWorkspaceId(workspaceId);
      return ok;
    },
    [transport, targetWorkspaceId, setActiveWorkspaceId],
  );
}

/** Opens a conversation of any workspace, in one step and at a message if one is named. */
export function useOpenConversation(): (
  workspaceId: string,
  convStreamId: ConvStreamId,
  messageId?: string,
) => Promise<void> {
  const transport = useCoreTransport();
  const { targetWorkspaceId, openIn } = useWorkbenchActions();
  return useCallback(
    async (workspaceId, convStreamId, messageId) => {
      const asked = targetWorkspaceId();
      const place = workspaceId || asked;
      if (place !== asked) {
        const { ok } = await transport.command("workspace.activate", { workspaceId: place });
        if (!ok) return;
      }
      const found = await resolveDirectConversation(transport, place, convStreamId);
      if (targetWorkspaceId() === asked) openIn(place, found, messageId);
    },
    [transport, targetWorkspaceId, openIn],
  );
}

export function useOpenDetached(): (
  workspaceId: string,
  convStreamId: ConvStreamId,
  title?: string,
) => void {
  const transport = useCoreTransport();
  return useCallback(
    (workspaceId, convStreamId, title) => {
      const route = `/conv/${encodeURIComponent(convStreamId)}`;
      void transport.command("window.openDetached", {
        targetKey: convStreamId,
        workspaceId,
        route,
        title,
      });
    },
    [transport],
  );
}
