/*
 * Reads the people of a workspace by joining memberships to accounts. One shared SELECT serves
 * both the whole list and a single member, and the query for pages checks the caller's membership
 * before it gives the list.
 */
import type { MemberRecord } from "@orvane/protocol/records/workspace";
import type { Query } from "../call.ts";
import { notFound } from "../failure.ts";
import { text } from "../input.ts";
import type { Store } from "../store/store.ts";
import { requireRole } from "./access.ts";

/**
 * Keyed by the fields of `MemberRecord`, so a field added there doesn't compile until it has a
 * column here.
 */
const columns: Readonly<Record<keyof MemberRecord, string>> = {
  user_id: "a.id",
  name: "a.name",
  email: "a.email",
  image: "a.avatar_url",
  role: "m.role",
  created_at: "m.created_at",
};

/**
 * Ends in its WHERE clause for callers to extend; the workspace's id must stay the first
 * parameter.
 */
const MEMBERS = `SELECT ${Object.entries(columns)
  .map(([field, column]) => `${column} AS ${field}`)
  .join(", ")}
  FROM members m JOIN accounts a ON a.id = m.account_id WHERE m.workspace_id = ?`;

export function membersOf(store: Store, workspaceId: string): MemberRecord[] {
  return store.all<MemberRecord>(`${MEMBERS} ORDER BY m.created_at`, workspaceId);
}

export function memberOf(store: Store, workspaceId: string, accountId: string): MemberRecord {
  return (
    store.get<MemberRecord>(`${MEMBERS} AND m.account_id = ?`, workspaceId, accountId) ??
    notFound("The member")
  );
}

export const getMembers: Query<"members.get"> = ({ core, store, account }, args) => {
  const workspaceId = text(args, "workspaceId");
  requireRole(store, workspaceId, account.id);
  return core.shownToAll.membersOf(workspaceId);
};
