// Work that a teammate hands on to colleagues. Each answers the same person, in a conversation
// of its own.

import { randomUUID } from "node:crypto";
import type { NoticeBlock } from "@orvane/protocol/records/messages";
import { accountById, firstNameOf } from "../account/accounts.ts";
import { conversationById, placeIn } from "../conversation/access.ts";
import { addSession } from "../conversation/beginnings.ts";
import { attachmentBlock, titleFrom } from "../conversation/message-bodies.ts";
import { addMessage } from "../conversation/messages.ts";
import type { CoreWith } from "../core-base.ts";
import { filesByKeys } from "../files/file-store.ts";
import type { AgentRow, FileRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { mayTalkTo } from "../workspace/agents.ts";
import type { Answering } from "./answering.ts";
import type { ErrandWish, MadeFile } from "./answers/reply.ts";
import type { Asking } from "./grants.ts";

export interface ErrandNeeds {
  readonly teammates: Answering;
}

/** `made`: what the answer itself brings, as far as it is known. */
export function handOn(
  core: CoreWith<ErrandNeeds>,
  asking: Asking,
  { to, message, files }: ErrandWish,
  made: readonly (FileRow | MadeFile)[],
): NoticeBlock {
  const sent = filesByKeys(
    core.store,
    files.flatMap(({ key }) => key ?? []),
  );
  const brought = files.flatMap(({ name, key }) =>
    key === undefined ? (made.find((one) => one.name === name) ?? []) : [],
  );
  const along = [...sent, ...brought];
  if (along.length < files.length) throw new Error("One of the files isn't there any more");
  const colleagues = colleaguesFor(core.store, to, asking.ownerId);
  if (colleagues.length < to.length) throw new Error("One of the colleagues isn't there any more");
  const targets = colleagues.map((colleague) => ({
    agentId: colleague.id,
    callsign: colleague.callsign,
    sessionId: handTo(core, asking, colleague, message, along),
  }));
  return { type: "notice", key: "sent_to_agents", targets };
}

/** Those who are still there, and whom the person may talk to. */
export const colleaguesFor = (
  store: Store,
  to: ErrandWish["to"],
  ownerId: string,
): readonly AgentRow[] =>
  to.flatMap(({ agentId }) => {
    const sql = "SELECT * FROM agents WHERE id = ? AND archived_at IS NULL";
    const found = store.get<AgentRow>(sql, agentId);
    return found && mayTalkTo(found, ownerId) ? [found] : [];
  });

/** What an answer brought, by the question that stands below it. */
export const filesAbove = (store: Store, conversationId: string, approvalId: string) =>
  store.all<FileRow>(
    `SELECT f.* FROM messages m JOIN files f ON f.conversation_id = m.conversation_id
     WHERE m.conversation_id = ? AND instr(m.body, ?) > 0 AND instr(m.body, f.key) > 0`,
    conversationId,
    approvalId,
  );

function handTo(
  core: CoreWith<ErrandNeeds>,
  { agent, ownerId }: Asking,
  to: AgentRow,
  message: string,
  along: readonly (FileRow | MadeFile)[],
): string {
  const { store } = core;
  const sessionId = randomUUID();
  core.change((changes) => {
    const id = `session:${sessionId}`;
    const workspaceId = agent.workspace_id;
    addSession(store, { id, workspaceId, ownerId, agentId: to.id, title: titleFrom(message) });
    const kept = { accountId: ownerId, workspaceId, conversationId: id };
    const files = along.map((file) =>
      "key" in file
        ? core.files.keepAlso(file, id)
        : core.files.keepBytes({ name: file.name, mimeType: file.mimeType, ...kept }, file.bytes),
    );
    const there = placeIn(conversationById(store, id));
    const { id: messageId } = addMessage(store, there, {
      author: { kind: "agent", id: agent.id, name: agent.callsign },
      body: { blocks: [{ type: "text", text: message }, ...files.map(attachmentBlock)] },
      now: Date.now(),
    });
    const owner = accountById(store, ownerId);
    core.teammates.hear(
      there,
      {
        messageId,
        content: message,
        entities: [],
        files,
        personId: ownerId,
        firstName: owner ? firstNameOf(owner) : "",
      },
      changes,
    );
  });
  return sessionId;
}
