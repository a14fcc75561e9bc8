// Work that a teammate hands on to colleagues. Each answers the same person, in a conversation
// of its own.

import { randomUUID } from "node:crypto";
import type { NoticeBlock } from "@orvane/protocol/records/messages";
import type { Changes } from "../changes.ts";
import { conversationById, placeIn } from "../conversation/access.ts";
import { addSession } from "../conversation/beginnings.ts";
import { attachmentBlock, titleFrom } from "../conversation/message-bodies.ts";
import { addMessage } from "../conversation/messages.ts";
import type { CoreWith } from "../core-base.ts";
import { filesByKeys } from "../files/file-store.ts";
import type { AgentRow, ConversationRow, FileRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { agentById, mayTalkTo, presentAgents } from "../workspace/agents.ts";
import type { Answering } from "./answering.ts";
import type { MadeFile } from "./answers/reply.ts";
import type { AskingFor } from "./grants.ts";
import type { Task } from "./minds/mind.ts";
import { personLocale, say } from "./spoken/spoken.ts";
import type { ErrandWish } from "./wish.ts";

export interface ErrandNeeds {
  readonly teammates: Answering;
}

/** `made`: what the answer itself brings, as far as it is known. */
export function handOn(
  core: CoreWith<ErrandNeeds>,
  asking: AskingFor,
  { to, message, files }: ErrandWish,
  made: readonly (FileRow | MadeFile)[],
): NoticeBlock {
  // A file with a key is in the store already and is looked up there. One without a key is still
  // part of the answer being given, so it can only be found by its name in `made`.
  const sent = filesByKeys(
    core.store,
    files.flatMap(({ key }) => key ?? []),
  );
  // A name that isn't in `made` adds nothing, not even an undefined, so that the count below falls
  // short.
  const brought = files.flatMap(({ name, key }) =>
    key === undefined ? (made.find((one) => one.name === name) ?? []) : [],
  );
  const along = [...sent, ...brought];
  // Both checks come before the first handTo. With three files wished for and two found, it throws
  // while no colleague has a session yet.
  if (along.length < files.length) throw new Error("One of the files isn't there any more");
  const colleagues = colleaguesFor(core.store, to, asking.ownerId);
  // A colleague who is gone and one whom this person may not talk to look the same here:
  // colleaguesFor leaves out both.
  if (colleagues.length < to.length) throw new Error("One of the colleagues isn't there any more");
  // Every colleague gets a session of their own and the same files, each in a separate
  // core.change.
  const targets = colleagues.map((colleague) => ({
    agentId: colleague.id,
    callsign: colleague.callsign,
    sessionId: handTo(core, asking, colleague, message, along),
  }));
  return { type: "notice", key: "sent_to_agents", targets };
}

/**
 * A colleague's answer has failed. Whoever handed the work on says so where it did, and knows it from
 * then on. Somebody who has written to that colleague, or has it try again, looks there by themselves.
 */
export function tellFailedErrand(
  core: CoreWith<ErrandNeeds>,
  { place, agent, note }: Task,
  changes: Changes,
): void {
  const { store } = core;
  const { id, workspace_id: workspaceId, owner_id: ownerId } = place.conversation;
  // The first message here names the conversation that the work came from, as handTo wrote it
  // there. A single message by a user makes the inner query empty, so no conversation matches and
  // nothing is told.
  const origin = store.get<ConversationRow>(
    `SELECT * FROM conversations WHERE id = (
       SELECT body ->> '$.handed_on_in' FROM messages m WHERE conversation_id = @id AND NOT EXISTS (
         SELECT 1 FROM messages WHERE conversation_id = @id AND author_kind = 'user')
       ORDER BY seq LIMIT 1)`,
    { id },
  );
  // Sessions that nobody handed on end here, as they have no `handed_on_in`. So does an origin
  // without a teammate of its own, since nobody could speak there.
  if (!origin?.agent_id || note?.isAgain) return;
  // Conversation ids carry a prefix that paths don't: "session:abc" becomes "abc".
  const link = `/app/w/${encodeURIComponent(workspaceId)}/chat/${encodeURIComponent(agent.id)}/${encodeURIComponent(id.slice("session:".length))}`;
  const said = { name: agent.callsign, link };
  const text = say(personLocale(core, ownerId ?? ""), "done.colleague_failed", said);
  const teller = agentById(store, origin.agent_id);
  // It is said in the conversation where the work was handed on, by the teammate there, and not in
  // the one that failed.
  core.teammates.speak(placeIn(origin), teller, { reply: { text } }, changes);
}

/** Those who are still there, and whom the person may talk to. */
export const colleaguesFor = (
  store: Store,
  to: ErrandWish["to"],
  ownerId: string,
): readonly AgentRow[] => {
  const ids = to.map(({ agentId }) => agentId);
  // Gives fewer rows than ids when somebody drops out, and doesn't throw. handOn relies on that
  // when it compares the counts.
  return presentAgents(store, ids).filter((found) => mayTalkTo(found, ownerId));
};

/** What an answer brought, by the question that stands below it. */
export const filesAbove = (store: Store, conversationId: string, approvalId: string) =>
  store.all<FileRow>(
    `SELECT f.* FROM messages m JOIN files f ON f.conversation_id = m.conversation_id
     WHERE m.conversation_id = ? AND instr(m.body, ?) > 0 AND instr(m.body, f.key) > 0`,
    conversationId,
    approvalId,
  );

/**
 * Opens a session between the colleague and the person, puts the message and files into it, and
 * has the colleague hear it, all in one change. Gives the bare id, without the "session:" that the
 * conversation's row has.
 */
function handTo(
  core: CoreWith<ErrandNeeds>,
  { agent, ownerId, conversation, question }: Parameters<typeof handOn>[1],
  to: AgentRow,
  message: string,
  along: readonly (FileRow | MadeFile)[],
): string {
  const { store } = core;
  const sessionId = randomUUID();
  core.change((changes) => {
    const id = `session:${sessionId}`;
    const workspaceId = agent.workspace_id;
    // The session comes before all else: the files are kept under its id, and conversationById
    // reads its row back below.
    addSession(store, {
      id,
      workspace_id: workspaceId,
      owner_id: ownerId,
      agent_id: to.id,
      title: titleFrom(message),
    });
    const kept = { accountId: ownerId, workspaceId, conversationId: id };
    // A stored file is kept for the new conversation as well, while one that was only just made
    // has its bytes stored for the first time, in the name of the person.
    const files = along.map((file) =>
      "key" in file
        ? core.files.keepAlso(file, id)
        : core.files.keepBytes({ name: file.name, mimeType: file.mimeType, ...kept }, file.bytes),
    );
    const there = placeIn(conversationById(store, id));
    // The author is the teammate, not a user, which is how tellFailedErrand sees that the person
    // hasn't written here. `question` is what questionOf reads, so deeds of the colleague count
    // towards the same question, and what was done for it already isn't done twice.
    const { id: messageId } = addMessage(store, there, {
      author: { kind: "agent", id: agent.id, name: agent.callsign },
      body: {
        blocks: [{ type: "text", text: message }, ...files.map(attachmentBlock)],
        handed_on_in: conversation.id,
        question,
      },
      now: Date.now(),
    });
    // The person is named as the one to answer, although a teammate wrote the message.
    const heard = { messageId, content: message, entities: [], files, personId: ownerId };
    core.teammates.hear(there, heard, changes);
  });
  return sessionId;
}
