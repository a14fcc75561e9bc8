// A small workspace for tests: one agent, one colleague, one conversation.

import type { ChatSnapshot } from "@orvane/protocol/records/conversation";
import type { SessionInboxRow } from "@orvane/protocol/records/inbox";
import type { ChatMessage } from "@orvane/protocol/records/messages";
import type { WorkspaceShell } from "@orvane/protocol/records/workspace";

/**
 * The ids here are repeated elsewhere and have to agree: "a1" and "u1" in the accounts of
 * bootstrap, "w1" as the active workspace.
 */
export const shell: WorkspaceShell = {
  workspaces: [
    {
      id: "w1",
      name: "Orchard",
      avatar: null,
      unread: false,
      role: "owner",
      member_count: 2,
      can: {
        invite: true,
        create_agent: true,
        edit: true,
        delete: true,
        manage_spending: true,
        manage_limits: true,
        view_workspace_usage: true,
      },
    },
  ],
  identity: {
    origin: "https://orvane.app",
    account_key: "a1",
    user_id: "u1",
    name: "Ada",
    email: "ada@example.com",
    avatar_url: null,
    guest: false,
  },
  active_workspace_id: "w1",
  online: true,
  auth_state: "signed_in",
};

/**
 * Holds the same shell object that "workspace.getShell" answers with, so both tell of one state. A
 * test that needs another shell has to replace both, as orchardCore does.
 */
export const bootstrap = {
  stage: "dev",
  version: "1.0.0",
  build: 1,
  locale: "en",
  theme: "light",
  accounts: [{ account_key: "a1", origin: "https://orvane.app", user_id: "u1" }],
  left_accounts: [],
  active_account_key: "a1",
  shell,
  pending_invite_code: null,
};

/**
 * Shared by rows, messages and snapshots, so that the agent's name agrees in all three.
 */
const fern = { id: "g1", name: "Fern", avatar: null };

/**
 * Only the id is required; fields are spread last and win over the defaults. The time of last
 * activity is taken anew at each call.
 */
export function sessionRow(id: string, fields: Partial<SessionInboxRow> = {}): SessionInboxRow {
  return {
    kind: "session",
    session_id: id,
    agent: fern,
    title: null,
    preview: "Hello",
    running: false,
    channel: null,
    last_delivery_seq: 1,
    unread: false,
    pinned: false,
    muted: false,
    last_activity_at: Date.now(),
    ...fields,
  };
}

/**
 * Any author but "human" is shown as Fern. The time is fixed, so messages made here can't be told
 * apart or ordered by it.
 */
export function message(id: string, author: ChatMessage["author"], text: string): ChatMessage {
  return {
    id,
    author,
    authorName: author === "human" ? "You" : fern.name,
    createdAt: "2026-03-02T10:00:00Z",
    blocks: [{ type: "text", text }],
    reactions: [],
  };
}

/**
 * The default stream id "session:s1" belongs to the row "s1" in workspaceAnswers. For another
 * conversation, pass conv_stream_id and meta together, or the title and agent stay those of this
 * one.
 */
export function snapshot(
  messages: readonly ChatMessage[],
  fields: Partial<ChatSnapshot> = {},
): ChatSnapshot {
  return {
    conv_stream_id: "session:s1",
    meta: { agent: fern, title: "Apples" },
    messages,
    outbox: [],
    has_older: false,
    loading: false,
    pending: null,
    streaming_preview: null,
    ...fields,
  };
}

/**
 * Each call builds a new record, so one test can replace answers without touching another's. The
 * shell and bootstrap inside are shared, though, and must be replaced, not changed in place. An
 * answer is a plain value or, as for "api.request", a function of the request; the loose value
 * type leaves room for both.
 */
export function workspaceAnswers(
  messages: readonly ChatMessage[] = [message("m1", "agent", "Hello there")],
) {
  return {
    "auth.getBootstrap": bootstrap,
    "workspace.getShell": shell,
    "workspace.activate": null,
    "inbox.open": {
      rows: [sessionRow("s1")],
      has_more: false,
      unsent_previews: {},
      draft_previews: {},
    },
    "conv.open": snapshot(messages) as ChatSnapshot,
    "conv.close": null,
    "conv.saveDraft": null,
    "conv.sendMessage": null as unknown,
    "conv.topics": { sessions: [], next_cursor: null },
    "agents.get": { agents: [] },
    "members.get": { members: [] },
    "billing.get": { enabled: true, plan: "pro", balance: "0", depleted: false },
    "api.request": ({ path }: { path: string }) =>
      path.includes("connectors") ? { configured: false, connectors: [] } : {},
    "analytics.track": null,
  } as Record<string, unknown>;
}
