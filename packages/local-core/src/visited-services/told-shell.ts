// The shell stands around every page of an account, and the way to other accounts leads
// through it. A service that says something else in its place, by a fault or on purpose, is
// read as far as it makes sense.

import type { WorkspaceRecord, WorkspaceShell } from "@orvane/protocol/records/workspace";
import { type Arguments, flag, optionalText, record, wholeNumber } from "../input.ts";

export function readShell(
  said: unknown,
  origin: string,
  known: WorkspaceShell | null = null,
): WorkspaceShell {
  const shell = record(said);
  const identity = record(shell.identity);
  const told = Array.isArray(shell.workspaces) ? shell.workspaces : [undefined];
  const workspaces = told.map(record).filter((workspace) => optionalText(workspace, "id"));
  // Nobody has left a workspace because its service can't name it.
  if (known && told.length > 0 && workspaces.length === 0) return known;
  return {
    ...plainFields(shell),
    workspaces: workspaces.map((workspace) => readWorkspace(workspace, origin)),
    identity: {
      ...plainFields(identity),
      ...textsOf(identity, ["account_key", "user_id", "name", "email"]),
      origin,
      avatar_url: optionalText(identity, "avatar_url"),
      guest: flag(identity, "guest") ?? false,
    },
    active_workspace_id: optionalText(shell, "active_workspace_id") ?? "",
    online: flag(shell, "online") ?? true,
    auth_state: optionalText(shell, "auth_state") ?? "signed_in",
    ...(flag(shell, "can_create_workspaces") === false && { can_create_workspaces: false }),
  };
}

function readWorkspace(workspace: Arguments, origin: string): WorkspaceRecord {
  const avatar = record(workspace.avatar);
  const { kind, value } = textsOf(avatar, ["kind", "value"]);
  const rights = Object.entries(record(workspace.can)).filter(([, right]) => right === true);
  return {
    ...plainFields(workspace),
    ...textsOf(workspace, ["id"]),
    name: optionalText(workspace, "name") ?? new URL(origin).host,
    avatar:
      kind && value
        ? ({ kind, value, color: optionalText(avatar, "color") } as WorkspaceRecord["avatar"])
        : null,
    unread: flag(workspace, "unread") ?? false,
    role: (optionalText(workspace, "role") ?? "member") as WorkspaceRecord["role"],
    member_count: wholeNumber(workspace, "member_count") ?? 1,
    can: Object.fromEntries(rights) as unknown as WorkspaceRecord["can"],
  };
}

/** Whatever else the service says: no page fails over a number or a text. */
function plainFields(from: Arguments): Arguments {
  return Object.fromEntries(Object.entries(from).filter(([, value]) => typeof value !== "object"));
}

function textsOf<Name extends string>(
  from: Arguments,
  names: readonly Name[],
): Readonly<Record<Name, string>> {
  return Object.fromEntries(names.map((name) => [name, optionalText(from, name) ?? ""])) as Record<
    Name,
    string
  >;
}
