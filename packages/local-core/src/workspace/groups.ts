import { randomUUID } from "node:crypto";
import type { GroupVisibility } from "@orvane/protocol/records/groups";
import { notFound } from "../failure.ts";
import { type GroupRow, toStored } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { leads, roleIn } from "./access.ts";

export function groupById(store: Store, id: string): GroupRow {
  return store.get<GroupRow>("SELECT * FROM groups WHERE id = ?", id) ?? notFound("The group");
}

export function leadsGroup(store: Store, group: GroupRow, accountId: string): boolean {
  return group.created_by === accountId || leads(roleIn(store, group.workspace_id, accountId));
}

export interface NewGroupRow {
  readonly workspaceId: string;
  readonly name: string;
  readonly avatar?: unknown;
  readonly visibility: GroupVisibility;
  readonly createdBy: string;
  readonly now: number;
}

export function addGroup(store: Store, group: NewGroupRow): GroupRow {
  const id = randomUUID();
  const row = store.get<GroupRow>(
    `INSERT INTO groups (id, workspace_id, name, avatar, visibility, created_by, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?) RETURNING *`,
    id,
    group.workspaceId,
    group.name,
    toStored(group.avatar),
    group.visibility,
    group.createdBy,
    group.now,
  ) as GroupRow;
  store.run(
    `INSERT INTO conversations (id, workspace_id, kind, group_id, last_activity_at)
     VALUES (?, ?, 'group', ?, ?)`,
    `group:${id}`,
    group.workspaceId,
    id,
    group.now,
  );
  return row;
}

export function addGroupMember(
  store: Store,
  groupId: string,
  kind: "agent" | "user",
  personId: string,
): boolean {
  const added = store.run(
    "INSERT OR IGNORE INTO group_members (member_id, group_id, kind, person_id) VALUES (?, ?, ?, ?)",
    randomUUID(),
    groupId,
    kind,
    personId,
  );
  return added > 0;
}
