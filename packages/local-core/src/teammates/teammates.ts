// The teammates at work: they read, write their answer step by step, and leave
// it as a message. What they say is scripted; how it arrives is not.

import { randomUUID } from "node:crypto";
import type {
  PendingAgentWork,
  StreamingPreview,
} from "../../../../apps/desktop/shared/records/messages.ts";
import type { Changes } from "../changes.ts";
import { addMessage, type ChatBody, groupPeople, groupRow, plainTextOf } from "../conversations.ts";
import type { LocalCore } from "../core.ts";
import { record } from "../input.ts";
import type { AgentRow, ConversationRow, FileRow, MessageRow } from "../rows.ts";
import { markRead, tellUnread } from "../unread.ts";
import { type Reply, replyTo } from "./replies.ts";

const STEP_MS = 60;
const THINKING_MS = 450;
const STEP_CHARACTERS = 24;

export interface Heard {
  readonly content: string;
  readonly threadRootId: string | null;
  readonly files: readonly FileRow[];
  readonly entities: unknown;
}

interface Turn {
  readonly agent: AgentRow;
  readonly threadRootId: string | null;
  preview: StreamingPreview | null;
  writing: boolean;
  timer: NodeJS.Timeout | undefined;
}

export class Teammates {
  private readonly turns = new Map<string, Turn[]>();
  private stopped = false;

  constructor(private readonly core: LocalCore) {}

  isWorking(conversationId: string): boolean {
    return this.turns.has(conversationId);
  }

  preview(conversationId: string): StreamingPreview | null {
    return this.turns.get(conversationId)?.[0]?.preview ?? null;
  }

  groupWork(conversationId: string): { pending: PendingAgentWork[]; writing: string[] } {
    const turns = this.turns.get(conversationId) ?? [];
    return {
      pending: turns.map(({ agent, threadRootId, writing }) => ({
        agent_id: agent.id,
        thread_root_id: threadRootId,
        reading: !writing,
      })),
      writing: turns.filter(({ writing }) => writing).map(({ agent }) => agent.id),
    };
  }

  /** Everybody who is asked begins a turn once the question is on disk. */
  answer(conversation: ConversationRow, heard: Heard): void {
    if (conversation.kind === "direct") return;
    const asked =
      conversation.kind === "session"
        ? this.agents([conversation.agent_id ?? ""])
        : this.askedIn(conversation, heard);
    for (const agent of asked) this.begin(conversation, agent, heard);
  }

  private agents(ids: readonly string[]): AgentRow[] {
    return this.core.store
      .prepare<[string], AgentRow>(
        "SELECT * FROM agents WHERE archived_at IS NULL AND id IN (SELECT value FROM json_each(?))",
      )
      .all(JSON.stringify(ids));
  }

  private askedIn(conversation: ConversationRow, { content, entities }: Heard): AgentRow[] {
    const group = groupRow(this.core.store, conversation.id.slice("group:".length));
    const agents = groupPeople(this.core.store, group).filter(({ kind }) => kind === "agent");
    const mentions = (Array.isArray(entities) ? entities : []).map(record);
    const everybody = mentions.some(({ kind }) => kind === "all");
    const named = agents.filter(
      ({ id, name, muted }) =>
        !muted &&
        (everybody ||
          mentions.some((mention) => mention.id === id) ||
          content.includes(`@${name}`)),
    );
    const speaksUp =
      named.length === 0 && group.reply_mode === "stream"
        ? agents.filter(({ muted }) => !muted).slice(0, 1)
        : [];
    return this.agents([...named, ...speaksUp].map(({ id }) => id));
  }

  private begin(conversation: ConversationRow, agent: AgentRow, heard: Heard): void {
    const turn: Turn = {
      agent,
      threadRootId: heard.threadRootId,
      preview: null,
      writing: false,
      timer: undefined,
    };
    const others = this.turns.get(conversation.id);
    if (others) others.push(turn);
    else this.turns.set(conversation.id, [turn]);
    this.core.setState(`turn:${conversation.id}`, agent.id);
    const reply = replyTo(agent, heard);
    const messageId = randomUUID();
    const show = (content: string, stage: string) => {
      turn.preview = {
        message_id: messageId,
        sender_name: agent.callsign,
        content,
        ui: null,
        stage,
      };
    };
    show("", "working");

    let shown = 0;
    const step = () => {
      if (this.stopped) return;
      if (shown >= reply.text.length || conversation.kind === "group") {
        this.finish(conversation, turn, reply, messageId);
        return;
      }
      shown = nextStop(reply.text, shown + STEP_CHARACTERS);
      turn.writing = true;
      show(reply.text.slice(0, shown), "responding");
      this.tellPreview(conversation.id, turn.preview);
      turn.timer = setTimeout(step, STEP_MS);
    };
    turn.timer = setTimeout(() => {
      turn.writing = true;
      this.tell(conversation, turn);
      turn.timer = setTimeout(step, conversation.kind === "group" ? 900 : STEP_MS);
    }, THINKING_MS);
  }

  private tell(conversation: ConversationRow, turn: Turn): void {
    if (conversation.kind === "session") this.tellPreview(conversation.id, turn.preview);
    else this.core.change((changes) => this.tellGroup(conversation, turn, changes));
  }

  private tellGroup(conversation: ConversationRow, { threadRootId }: Turn, changes: Changes): void {
    changes.conversation(conversation.id);
    if (threadRootId !== null)
      changes.conversation(`thread:${conversation.id.slice("group:".length)}:${threadRootId}`);
  }

  private tellPreview(convStreamId: string, preview: StreamingPreview | null): void {
    this.core.change((changes) =>
      changes.tell(`conv:${convStreamId}`, "preview_snapshot", { convStreamId, preview }),
    );
  }

  private finish(conversation: ConversationRow, turn: Turn, reply: Reply, messageId: string): void {
    const left = (this.turns.get(conversation.id) ?? []).filter((other) => other !== turn);
    if (left.length > 0) this.turns.set(conversation.id, left);
    else this.turns.delete(conversation.id);
    this.core.change((changes) => {
      const message = this.store(conversation, turn, reply, messageId);
      if (left.length === 0) this.core.setState(`turn:${conversation.id}`, null);
      this.tellDelivered(conversation, turn, message, changes);
    });
    if (conversation.kind === "session") this.tellPreview(conversation.id, null);
  }

  private store(conversation: ConversationRow, turn: Turn, reply: Reply, id: string): MessageRow {
    const { agent, threadRootId } = turn;
    const { store, files } = this.core;
    const place = {
      workspaceId: conversation.workspace_id,
      accountId: conversation.owner_id ?? this.core.activeAccount?.id ?? "",
    };
    const made = (reply.files ?? []).map(({ bytes, ...file }) =>
      files.keepBytes({ ...file, ...place }, bytes),
    );
    const author = { kind: "agent", id: agent.id, name: agent.callsign } as const;
    const base = { id, conversationId: conversation.id, threadRootId, author, now: Date.now() };
    if (conversation.kind === "group") {
      return addMessage(store, {
        ...base,
        plainText: reply.text,
        body: {
          content: reply.text,
          ...(reply.error && { error: { code: reply.error } }),
          ...(made.length > 0 && {
            attachments: {
              files: made.map((file) => ({
                name: file.name,
                url: files.url(file),
                size: file.size,
              })),
            },
          }),
        },
      });
    }
    const body: ChatBody = {
      blocks: [
        ...(reply.text === "" ? [] : [{ type: "text", text: reply.text } as const]),
        ...(reply.blocks ?? []),
        ...made.map(
          (file) =>
            ({
              type: "attachment",
              name: file.name,
              url: files.url(file),
              size: `${Math.ceil(file.size / 1024)} KB`,
            }) as const,
        ),
        ...(reply.error ? [{ type: "notice", key: "turn_error", code: reply.error } as const] : []),
      ],
    };
    return addMessage(store, { ...base, plainText: plainTextOf(body.blocks), body });
  }

  private tellDelivered(
    conversation: ConversationRow,
    turn: Turn,
    message: MessageRow,
    changes: Changes,
  ): void {
    const { core } = this;
    const reader = core.activeAccount;
    this.tellGroup(conversation, turn, changes);
    changes.inbox(conversation.workspace_id);
    changes.lists("/api/app/activity");
    if (!reader) return;
    if (core.reading.isRead(conversation.id)) {
      markRead(core, reader.id, conversation.id, changes);
      return;
    }
    tellUnread(core, reader.id, changes);
    const rowKey =
      conversation.kind === "session" ? `agent:${conversation.agent_id}` : conversation.id;
    const muted = core.store
      .prepare(
        "SELECT muted FROM row_preferences WHERE account_id = ? AND workspace_id = ? AND row_key = ?",
      )
      .pluck()
      .get(reader.id, conversation.workspace_id, rowKey);
    if (muted === 1) return;
    changes.tell("notice", "notification_due", {
      kind: "message",
      count: 1,
      name: turn.agent.callsign,
      preview: message.plain_text.slice(0, 200),
      workspaceId: conversation.workspace_id,
      convStreamId: conversation.id,
    });
  }

  /** Turns that the end of an earlier run cut off say so, instead of never ending. */
  endInterruptedTurns(): void {
    const { store } = this.core;
    const cut = store
      .prepare<[], { conversation: string; agent: string }>(
        "DELETE FROM state WHERE key LIKE 'turn:%' RETURNING substr(key, 6) AS conversation, value AS agent",
      )
      .all();
    for (const { conversation, agent: agentId } of cut) {
      const [agent] = this.agents([agentId]);
      if (!agent) continue;
      const author = { kind: "agent", id: agent.id, name: agent.callsign } as const;
      const error = "interrupted";
      addMessage(store, {
        conversationId: conversation,
        author,
        now: Date.now(),
        plainText: "",
        body: conversation.startsWith("group:")
          ? { content: "", error: { code: error } }
          : { blocks: [{ type: "notice", key: "turn_error", code: error, recoveryHint: true }] },
      });
    }
  }

  cardHtml(convStreamId: string, messageId: string, blockIdx: number): string | null {
    const row = this.core.store
      .prepare<[string, string], Pick<MessageRow, "body">>(
        "SELECT body FROM messages WHERE id = ? AND conversation_id = ?",
      )
      .get(messageId, convStreamId);
    const blocks = row ? ((JSON.parse(row.body) as Partial<ChatBody>).blocks ?? []) : [];
    return (
      blocks.flatMap((block) => (block.type === "ui" ? htmlNodes(block.spec) : []))[blockIdx] ??
      null
    );
  }

  stop(): void {
    this.stopped = true;
    for (const turn of [...this.turns.values()].flat()) clearTimeout(turn.timer);
  }
}

function htmlNodes(node: unknown): string[] {
  if (Array.isArray(node)) return node.flatMap(htmlNodes);
  if (typeof node !== "object" || node === null) return [];
  const { type, html } = node as { type?: unknown; html?: unknown };
  const own = type === "html" && typeof html === "string" ? [html] : [];
  return [
    ...own,
    ...Object.values(node).flatMap((value) => (typeof value === "object" ? htmlNodes(value) : [])),
  ];
}

/** Not inside a character or a word, as people write. */
function nextStop(text: string, from: number): number {
  if (from >= text.length) return text.length;
  const space = text.indexOf(" ", from);
  return space < 0 || space - from > 40 ? text.length : space;
}
