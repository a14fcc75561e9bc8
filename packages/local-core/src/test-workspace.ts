// A workspace that has been lived in: groups with threads, and topics with all teammates.

import { conversationById, placeIn, threadOf } from "./conversation/access.ts";
import { addSession } from "./conversation/beginnings.ts";
import { addMessage } from "./conversation/messages.ts";
import type { TestCore } from "./test-core.ts";
import { addGroup } from "./workspace/groups.ts";

export interface WorkspaceSize {
  readonly groups: number;
  readonly topics: number;
}

export function fillWorkspace(
  { core }: TestCore,
  workspaceId: string,
  { groups, topics }: WorkspaceSize,
): void {
  const { store } = core;
  const ownerId = core.activeAccount?.id ?? "";
  const agents = store.all<{ id: string; callsign: string }>(
    "SELECT id, callsign FROM agents WHERE workspace_id = ?",
    workspaceId,
  );
  let now = Date.now() - (groups + topics) * 3000;
  const say = (streamId: string, conversationId: string, words: string, index: number) => {
    const { id, callsign: name } = agents[index % agents.length] ?? { id: "", callsign: "" };
    const place = placeIn(conversationById(store, conversationId), streamId);
    const isGroup = conversationId.startsWith("group:");
    const body = isGroup
      ? { content: words, entities: [] }
      : { blocks: [{ type: "text", text: words } as const] };
    now += 1000;
    return addMessage(store, place, { author: { kind: "agent", id, name }, body, now });
  };
  store.transaction(() => {
    for (let index = 0; index < groups; index += 1) {
      const group = addGroup(store, {
        workspace_id: workspaceId,
        name: `Group ${index}`,
        visibility: "public",
        created_by: ownerId,
        created_at: now,
      });
      const id = `group:${group.id}`;
      const root = say(id, id, `What group ${index} is about`, index);
      for (let reply = 0; reply < 3; reply += 1)
        say(threadOf({ group_id: group.id }, root.id), id, `Reply ${reply}`, index + reply);
    }
    for (let index = 0; index < topics; index += 1) {
      const id = `session:topic-${index}`;
      addSession(store, {
        id,
        workspace_id: workspaceId,
        owner_id: ownerId,
        agent_id: agents[index % agents.length]?.id ?? "",
        title: `Topic ${index}`,
        last_activity_at: now,
      });
      say(id, id, `What topic ${index} came to`, index);
    }
    // Nearly everything has been read.
    store.run(
      `INSERT OR REPLACE INTO read_marks (account_id, conversation_id, seq)
       SELECT ?, id, last_seq FROM conversations WHERE rowid % 50 <> 0 AND last_seq > 0`,
      ownerId,
    );
  });
}
