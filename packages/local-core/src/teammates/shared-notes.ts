// What an agent tells everybody who talks with it. People who may not change the agent add to
// that, and change nothing of it.

import type { CoreBase } from "../core-base.ts";
import type { Store } from "../store/store.ts";
import { roleIn } from "../workspace/access.ts";
import { mayEdit } from "../workspace/agents.ts";
import type { NoteWish } from "./answers/reply.ts";
import type { Asking } from "./grants.ts";
import { noteLearnings } from "./learnings.ts";
import { deleteForAll, readForAll, writeForAll } from "./note-files.ts";

type Teaching = Pick<Asking, "agent" | "ownerId">;

export const sharedNote = (store: Store, { agent }: Teaching, path: string): string =>
  readForAll(store, { agentId: agent.id, path }) ?? "";

export function requireMayChange(store: Store, { agent, ownerId }: Teaching, path: string): void {
  const isThere = sharedNote(store, { agent, ownerId }, path).trim() !== "";
  if (isThere && !mayEdit(agent, ownerId, roleIn(store, agent.workspace_id, ownerId)))
    throw new Error(
      "Everybody is told this note, and this person may not change it. Others can, who lead the workspace or made you.",
    );
}

export function writeSharedNote(
  core: CoreBase,
  teaching: Teaching,
  { path, content, replaces }: NoteWish,
): void {
  const { store } = core;
  const { agent, ownerId } = teaching;
  requireMayChange(store, teaching, path);
  if (sharedNote(store, teaching, path) !== replaces)
    throw new Error(`${path} holds something else by now`);
  core.change((changes) => {
    const file = { agentId: agent.id, path };
    if (content.trim() === "") deleteForAll(store, file);
    else writeForAll(store, file, content, ownerId);
    if (!content.includes(replaces)) changes.deletesForGood = true;
    noteLearnings(store, agent.id, ownerId, { before: replaces, after: content });
    changes.agentFile(agent.id, path);
  });
}
