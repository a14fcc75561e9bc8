// The teammates at work: they read, write their answer step by step, and leave it
// as a message. What they say is scripted; how it arrives is not.

import { randomUUID } from "node:crypto";
import type {
  MessageBlock,
  PendingAgentWork,
  StreamingPreview,
} from "@orvane/protocol/records/messages";
import type { Changes } from "../changes.ts";
import {
  conversationById,
  type Place,
  placeIn,
  takesPart,
  threadOf,
} from "../conversation/access.ts";
import { addMessage } from "../conversation/messages.ts";
import { markRead } from "../conversation/read-marks.ts";
import type { LocalCore } from "../core.ts";
import type { AgentRow, MessageRow } from "../store/rows.ts";
import { agentById } from "../workspace/agents.ts";
import { groupById } from "../workspace/groups.ts";
import { expertFor, replyTo } from "./answers/choose.ts";
import { answerBlocks, groupAnswer } from "./answers/message-body.ts";
import type { Reply } from "./answers/reply.ts";
import { agreement } from "./answers/small-talk.ts";
import { askApproval, withoutAllowedWish } from "./approvals.ts";
import { agentsAsked, type Heard } from "./listening.ts";
import type { Script } from "./personas.ts";
import { replyFrom, storedReply } from "./stored-reply.ts";

const READING_MS = 500;
const STEP_MS = 60;
const STEP_CHARACTERS = 24;
/** Groups see that somebody writes, not what. */
const GROUP_WRITING_MS = 1100;
/** Nobody speaks over the one before. */
const GROUP_PAUSE_MS = 900;

/** One answer on its way. Its id becomes the message's. */
export interface Turn {
  readonly id: string;
  readonly place: Place;
  readonly agent: AgentRow;
  readonly reply: Reply;
  readonly answersId: string | null;
  preview: StreamingPreview | null;
  isWriting: boolean;
  timer?: NodeJS.Timeout;
}

interface TurnRow {
  readonly id: string;
  readonly conversation_id: string;
  readonly agent_id: string;
  readonly thread_root_id: string | null;
  readonly answers_id: string | null;
  /** Null from versions that did not keep it. */
  readonly reply: string | null;
}

export class Teammates {
  /** By conversation, in the order in which they were asked. */
  private readonly turns = new Map<string, Turn[]>();

  constructor(private readonly core: LocalCore) {}

  isWorking(conversationId: string): boolean {
    return this.turns.has(conversationId);
  }

  preview(conversationId: string): StreamingPreview | null {
    return this.turns.get(conversationId)?.[0]?.preview ?? null;
  }

  groupWork(conversationId: string): {
    readonly pending: PendingAgentWork[];
    readonly writing: string[];
  } {
    const turns = this.turns.get(conversationId) ?? [];
    return {
      pending: turns.map(({ agent, place, answersId, isWriting }) => ({
        agent_id: agent.id,
        thread_root_id: place.threadRootId,
        reply_to_id: answersId,
        reading: !isWriting,
      })),
      writing: turns.filter(({ isWriting }) => isWriting).map(({ agent }) => agent.id),
    };
  }

  /** Part of the message's own transaction, so that no question is forgotten. */
  hear(place: Place, heard: Heard, changes: Changes): void {
    const inGroup = place.conversation.kind === "group";
    const question = { ...heard, inGroup };
    for (const { agent, reply } of answersOf(
      agentsAsked(this.core.store, place, heard),
      question,
    )) {
      this.speak(this.placeOfAnswer(place, heard), agent, reply, changes, heard.messageId);
    }
  }

  private placeOfAnswer(place: Place, { messageId }: Heard): Place {
    const { conversation, threadRootId } = place;
    if (conversation.kind !== "group" || threadRootId !== null) return place;
    const group = groupById(this.core.store, conversation.group_id ?? "");
    return group.reply_mode === "thread"
      ? placeIn(conversation, threadOf(conversation, messageId))
      : place;
  }

  speak(
    place: Place,
    agent: AgentRow,
    wanted: Reply,
    changes: Changes,
    answersId: string | null = null,
  ): void {
    const { conversation } = place;
    const reply = withoutAllowedWish(this.core.store, { conversation, agent }, wanted);
    const turn = { id: randomUUID(), place, agent, reply, answersId };
    this.core.store.run(
      `INSERT INTO turns (id, conversation_id, agent_id, thread_root_id, answers_id, reply)
       VALUES (?, ?, ?, ?, ?, ?)`,
      turn.id,
      place.conversation.id,
      agent.id,
      place.threadRootId,
      answersId,
      storedReply(reply),
    );
    changes.conversation(place.streamId);
    changes.inbox(place.conversation.workspace_id);
    changes.afterwards(() => this.begin(turn));
  }

  private begin(waitingTurn: Omit<Turn, "preview" | "isWriting">): void {
    const turn: Turn = { ...waitingTurn, preview: null, isWriting: false };
    const { conversation } = turn.place;
    const waiting = this.turns.get(conversation.id);
    if (waiting) waiting.push(turn);
    else this.turns.set(conversation.id, [turn]);
    // One at a time where two people talk; all at once where many do.
    if (conversation.kind === "group" || !waiting) this.read(turn);
  }

  private read(turn: Turn): void {
    const isGroup = turn.place.conversation.kind === "group";
    if (!isGroup) this.show(turn, "", "working");
    const before = (this.turns.get(turn.place.conversation.id) ?? []).indexOf(turn);
    const reading = READING_MS + (isGroup ? before * GROUP_PAUSE_MS : 0);
    turn.timer = setTimeout(() => {
      turn.isWriting = true;
      if (isGroup) {
        this.core.announce((changes) => changes.conversation(turn.place.streamId));
        turn.timer = setTimeout(() => this.finish(turn), GROUP_WRITING_MS);
      } else {
        this.write(turn, 0);
      }
    }, reading);
  }

  private write(turn: Turn, from: number): void {
    const { text } = turn.reply;
    if (from >= text.length) {
      this.finish(turn);
      return;
    }
    const end = nextStop(text, from + STEP_CHARACTERS);
    this.show(turn, text.slice(0, end), "responding");
    turn.timer = setTimeout(() => this.write(turn, end), STEP_MS);
  }

  private show(turn: Turn, content: string, stage: string): void {
    const { id: convStreamId } = turn.place.conversation;
    turn.preview = {
      message_id: turn.id,
      sender_name: turn.agent.callsign,
      content,
      ui: null,
      stage,
    };
    this.core.announce((changes) =>
      changes.tell(`conv:${convStreamId}`, "preview_snapshot", {
        convStreamId,
        preview: turn.preview,
      }),
    );
  }

  private finish(turn: Turn): void {
    const { conversation } = turn.place;
    const left = (this.turns.get(conversation.id) ?? []).filter((other) => other !== turn);
    if (left.length > 0) this.turns.set(conversation.id, left);
    else this.turns.delete(conversation.id);
    const isKept = this.core.attempt(() => this.core.change((changes) => this.keep(turn, changes)));
    // The next start takes it up again.
    if (!isKept) this.core.announce((changes) => this.tellEnd(turn, changes));
    const [next] = left;
    if (next && conversation.kind !== "group") this.read(next);
  }

  private keep(turn: Turn, changes: Changes): void {
    // The conversation may be gone by now, and its turns with it.
    if (this.core.store.run("DELETE FROM turns WHERE id = ?", turn.id) === 0) return;
    const message = this.leaveMessage(turn, changes);
    this.tellEnd(turn, changes);
    this.notify(turn, message, changes);
  }

  private tellEnd({ place: { conversation, streamId } }: Turn, changes: Changes): void {
    changes.conversation(streamId);
    changes.tell(`conv:${conversation.id}`, "preview_snapshot", {
      convStreamId: conversation.id,
      preview: null,
    });
    changes.inbox(conversation.workspace_id);
  }

  private leaveMessage(turn: Turn, changes: Changes): MessageRow {
    const { store } = this.core;
    const { id, place, agent, reply } = turn;
    const { conversation } = place;
    const files = (reply.files ?? []).map(({ bytes, name, mimeType }) =>
      this.core.files.keepBytes(
        {
          name,
          mimeType,
          accountId: conversation.owner_id ?? this.core.activeAccount?.id ?? "",
          workspaceId: conversation.workspace_id,
          conversationId: conversation.id,
        },
        bytes,
      ),
    );
    if (reply.task) this.core.tasks.add(conversation, agent, reply.task, changes);
    const author = { kind: "agent", id: agent.id, name: agent.callsign } as const;
    const body =
      conversation.kind === "group"
        ? groupAnswer(reply, files)
        : { blocks: [...answerBlocks(reply, files, id), ...this.wishBlocks(turn)] };
    return addMessage(store, place, { id, author, body, now: Date.now() });
  }

  private wishBlocks({ place, agent, reply }: Turn): MessageBlock[] {
    return reply.wish
      ? [askApproval(this.core, { conversation: place.conversation, agent }, reply.wish)]
      : [];
  }

  /** The person at this computer reads it, or is told of it. */
  private notify({ place, agent }: Turn, message: MessageRow, changes: Changes): void {
    const { store, open } = this.core;
    const { id, workspace_id, kind, agent_id } = place.conversation;
    const reader = this.core.activeAccount;
    if (!reader || !takesPart(store, id, reader.id)) return;
    if (open.beingRead().has(id)) {
      markRead(store, reader.id, id, changes);
      return;
    }
    const isMuted = store.value<number>(
      "SELECT muted FROM row_preferences WHERE account_id = ? AND workspace_id = ? AND row_key = ?",
      reader.id,
      workspace_id,
      kind === "session" ? `agent:${agent_id}` : id,
    );
    if (isMuted === 1) return;
    const isMentioned = store.value(
      "SELECT 1 FROM mentions WHERE seq = ? AND account_id = ?",
      message.seq,
      reader.id,
    );
    changes.tell("notices", "notification_due", {
      kind: isMentioned ? "mention" : "message",
      count: 1,
      name: agent.callsign,
      preview: message.plain_text.slice(0, 300),
      workspaceId: workspace_id,
      convStreamId: id,
    });
  }

  /** Takes up what waited for an answer when the last run ended. */
  resume(): void {
    const { store } = this.core;
    for (const row of store.all<TurnRow>("SELECT * FROM turns ORDER BY rowid")) {
      const agent = agentById(store, row.agent_id);
      const conversation = conversationById(store, row.conversation_id);
      const { thread_root_id: root, answers_id: answersId } = row;
      const place = placeIn(conversation, root === null ? undefined : threadOf(conversation, root));
      const reply = row.reply === null ? { text: "", error: "interrupted" } : replyFrom(row.reply);
      this.begin({ id: row.id, place, agent, reply, answersId });
    }
  }

  stop(): void {
    for (const turn of [...this.turns.values()].flat()) clearTimeout(turn.timer);
    this.turns.clear();
  }
}

/** Asked together, the one who knows answers, and the others leave it at a word. */
function answersOf(agents: readonly AgentRow[], heard: Heard & { readonly inGroup: boolean }) {
  const expert = expertFor(heard.content);
  const hasExpert = agents.length > 1 && agents.some(({ script }) => script === expert);
  const rank = ({ script }: AgentRow) => Number(hasExpert && script !== expert);
  return [...agents]
    .sort((left, right) => rank(left) - rank(right))
    .map((agent) => {
      const question = { ...heard, script: agent.script as Script };
      return { agent, reply: rank(agent) === 0 ? replyTo(question) : agreement(question) };
    });
}

/** The end of the word, as people write. */
function nextStop(text: string, from: number): number {
  const space = text.slice(from, from + 40).search(/\s/);
  return from >= text.length || space < 0 ? Math.min(text.length, from + 40) : from + space;
}
