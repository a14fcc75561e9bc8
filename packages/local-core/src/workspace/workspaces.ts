/*
 * Stores new workspaces along with their owner, reads the shell and the list for the calling
 * account, and remembers which workspace that account has active.
 */
import { randomUUID } from "node:crypto";
import type { Command, Query } from "../call.ts";
import { text } from "../input.ts";
import type { Store } from "../store/store.ts";
import { requireRole } from "./access.ts";
import { shellOf, workspacesOf } from "./shell.ts";

/**
 * Both rows carry the same `now`, and the new id ties them together.
 */
export function addWorkspace(store: Store, name: string, ownerId: string, now: number): string {
  const id = randomUUID();
  store.insert("workspaces", { id, name, created_at: now });
  store.insert("members", {
    workspace_id: id,
    account_id: ownerId,
    role: "owner",
    created_at: now,
  });
  return id;
}

export const getShell: Query<"workspace.getShell"> = ({ store, account, caller }) =>
  shellOf(store, account, caller.isHere);

export const list: Query<"workspace.list"> = ({ store, account }) =>
  workspacesOf(store, account.id);

export const activate: Command<"workspace.activate"> = ({ core, store, account }, args) => {
  const workspaceId = text(args, "workspaceId");
  // Its result goes unused, so only a throw here keeps the state below unwritten.
  requireRole(store, workspaceId, account.id);
  core.setState(`active_workspace:${account.id}`, workspaceId);
};
