// Who answers a message: the agent of a session; in a group those who are named,
// those who were spoken with last in a thread, or one who knows the matter and may
// speak up.

import type { Place } from "../conversation/access.ts";
import { mutedAgents } from "../conversation/group-people.ts";
import type { CoreBase } from "../core-base.ts";
import { record } from "../input.ts";
import type { AgentRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { groupById } from "../workspace/groups.ts";
import { expertFor } from "./answers/choose.ts";

export interface Heard {
  readonly messageId: string;
  readonly content: string;
  readonly entities: readonly unknown[];
  readonly files: readonly { readonly name: string; readonly mime_type: string }[];
  readonly firstName: string;
  /** Who said it. */
  readonly personId: string;
}

export function agentsAsked(
  { store, shownPages }: CoreBase,
  place: Place,
  heard: Heard,
): AgentRow[] {
  const { conversation } = place;
  if (conversation.kind === "direct") return [];
  if (conversation.kind === "session") return agentsById(store, [conversation.agent_id ?? ""]);

  const group = groupById(store, conversation.group_id ?? "");
  const present = shownPages.peopleOf(group).filter(({ kind }) => kind === "agent");
  const mentions = heard.entities.map(record);
  const everybody = mentions.some(({ kind }) => kind === "all");
  const named = present.filter(
    ({ id, name }) =>
      everybody ||
      mentions.some((mention) => mention.id === id) ||
      heard.content.includes(`@${name}`),
  );
  if (named.length > 0)
    return agentsById(
      store,
      named.map(({ id }) => id),
    );

  const ids = new Set(present.map(({ id }) => id));
  const partner = place.threadRootId === null ? undefined : lastAgentIn(store, place.threadRootId);
  if (partner && ids.has(partner)) return agentsById(store, [partner]);

  const expert = expertFor(heard.content);
  const muted = new Set(mutedAgents(store, group.id));
  const listening = agentsById(
    store,
    [...ids].filter((id) => !muted.has(id)),
  );
  const isWaiting =
    mentions.length === 0 && (heard.content.includes("?") || heard.files.length > 0);
  const known = listening.find(({ script }) => script === expert) ?? (isWaiting && listening[0]);
  return known ? [known] : [];
}

function agentsById(store: Store, ids: readonly string[]): AgentRow[] {
  return store.all<AgentRow>(
    `SELECT * FROM agents WHERE archived_at IS NULL AND id IN (SELECT value FROM json_each(?))
     ORDER BY created_at, rowid`,
    JSON.stringify(ids),
  );
}

/** Whoever wrote last of the agents, the message that began the thread included. */
function lastAgentIn(store: Store, rootId: string): string | undefined {
  return store.value<string>(
    `SELECT author_id FROM messages WHERE (thread_root_id = @rootId OR id = @rootId)
       AND author_kind = 'agent' ORDER BY seq DESC LIMIT 1`,
    { rootId },
  );
}
