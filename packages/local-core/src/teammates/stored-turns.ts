// The store keeps each answer that is on its way until its message is there, so that the
// next start takes up what was cut off.

import { conversationById, placeIn, threadOf } from "../conversation/access.ts";
import type { AgentRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { agentById } from "../workspace/agents.ts";
import type { MadeFile, Reply } from "./answers/reply.ts";
import { askerOf } from "./asker.ts";
import type { TaskNote } from "./minds/mind.ts";
import { MAYBE_DONE } from "./minds/tool-uses.ts";
import type { NewTurn, Turn } from "./turns.ts";

interface TurnRow {
  readonly id: string;
  readonly conversation_id: string;
  readonly agent_id: string;
  readonly thread_root_id: string | null;
  readonly answers_id: string | null;
  /** Null while it is thought out, and from versions that did not keep it. */
  readonly reply: string | null;
  readonly note: string | null;
  /** What there was of an answer that had begun. */
  readonly draft: string | null;
}

export function keepTurn(store: Store, turn: NewTurn): void {
  const { id, place, agent, answersId, reply, note } = turn;
  store.insert("turns", {
    id,
    conversation_id: place.conversation.id,
    agent_id: agent.id,
    thread_root_id: place.threadRootId,
    answers_id: answersId,
    reply: reply && storedReply(reply),
    note: note && JSON.stringify(note),
  });
}

/** A draft is written anew every few seconds. */
const MOST_BYTES_OF_DRAFT = 2 * 1024 * 1024;

export function keepDraft(store: Store, { id, draft, note, cutOff }: Turn): void {
  const { files = [], ...reply } = cutOff?.() ?? draft?.reply ?? { text: "" };
  // Whoever has only waited for a model begins anew.
  const hasBegun = draft?.stage !== "retrying" || reply.text !== "" || reply.uses?.length;
  const size = files.reduce((sum, { bytes }) => sum + bytes.length, 0);
  const text = hasBegun
    ? storedReply(size > MOST_BYTES_OF_DRAFT ? reply : { ...reply, files })
    : null;
  const noted = note && JSON.stringify(note);
  store.run("UPDATE turns SET draft = ?, note = ? WHERE id = ?", text, noted, id);
}

/** Says whether it was still there: a deleted conversation takes its turns with it. */
export const dropTurn = (store: Store, { id }: Pick<Turn, "id">): boolean =>
  store.run("DELETE FROM turns WHERE id = ?", id) > 0;

/** What waited for an answer when the last run ended. Those that had begun come first, as then. */
export function cutOffTurns(store: Store): NewTurn[] {
  return store.all<TurnRow>("SELECT * FROM turns ORDER BY draft IS NULL, rowid").map((row) => {
    const agent = agentById(store, row.agent_id);
    const conversation = conversationById(store, row.conversation_id);
    const { thread_root_id: root, answers_id: answersId } = row;
    const place = placeIn(conversation, root === null ? undefined : threadOf(conversation, root));
    const note = row.note === null ? null : (JSON.parse(row.note) as TaskNote);
    const turn = { id: row.id, place, agent, answersId, note };
    const reply = row.reply === null ? interrupted(row, agent) : replyFrom(row.reply);
    const hasWords = reply?.text !== "" || !reply.uses?.length;
    // It goes on with a yes: whoever is told to ask again has it done twice.
    if (reply && hasWords && isWaitedFor(store, row.id)) {
      const { error: _, ...said } = reply;
      const waiting = { text: "", personId: askerOf(store, turn) };
      return { ...turn, answersId: null, reply: said, note: waiting };
    }
    return { ...turn, reply };
  });
}

/** In a group, the question of an answer has a place of its own, and is still open there. */
const isWaitedFor = (store: Store, turnId: string): boolean =>
  store.has(
    `SELECT 1 FROM approvals WHERE status = 'pending' AND record ->> '$.turnId' = ?
       AND record ->> '$.wish.elsewhere.id' IS NULL`,
    turnId,
  );

/** An answer that had begun ends where it stood, so that nothing is done twice. */
function interrupted({ draft }: TurnRow, { program, folder }: AgentRow): Reply | null {
  if (draft === null) return null;
  // A member's own computer, where our agent has no folder, may have run all the time.
  const wasHere = program !== null && folder !== null;
  const reply = replyFrom(draft);
  const isMaybeDone = reply.uses?.some(({ answer }) => answer === MAYBE_DONE);
  const error = wasHere ? "local_interrupted" : isMaybeDone ? "maybe_done" : "interrupted";
  return { ...reply, error };
}

type StoredFile = Omit<MadeFile, "bytes"> & { readonly base64: string };

function storedReply({ files, ...reply }: Reply): string {
  const stored = files?.map(
    ({ bytes, ...file }): StoredFile => ({
      ...file,
      base64: Buffer.from(bytes).toString("base64"),
    }),
  );
  return JSON.stringify({ ...reply, ...(stored && { files: stored }) });
}

function replyFrom(text: string): Reply {
  const { files, ...reply } = JSON.parse(text) as Omit<Reply, "files"> & {
    readonly files?: readonly StoredFile[];
  };
  const made = files?.map(
    ({ base64, ...file }): MadeFile => ({ ...file, bytes: Buffer.from(base64, "base64") }),
  );
  return { ...reply, ...(made && { files: made }) };
}
