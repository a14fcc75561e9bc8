// The shell stands around every page of an account, and the way to other accounts leads
// through it. So there always is one: where its service says something else in its place, by
// a fault or on purpose, the one before holds.

import { readAnswer } from "@orvane/protocol/reading";
import type { WorkspaceShell } from "@orvane/protocol/records/workspace";
import { record } from "../input.ts";

/** More than anybody is in. Each has its mark in the window. */
const MOST_WORKSPACES = 200;

export function readShell(
  said: unknown,
  origin: string,
  known: WorkspaceShell = emptyShell,
): WorkspaceShell {
  const shell = readAnswer("workspace.getShell", said) as WorkspaceShell | undefined;
  const { workspaces } = record(said);
  // Nobody has left a workspace because its service can't name it.
  const isWhole = Array.isArray(workspaces) && workspaces.length === shell?.workspaces.length;
  const { identity, workspaces: all, ...rest } = shell && isWhole ? shell : known;
  const believed = all.filter(
    ({ id }, index) => index < MOST_WORKSPACES || id === rest.active_workspace_id,
  );
  return { ...rest, workspaces: believed, identity: { ...identity, origin } };
}

const emptyShell: WorkspaceShell = {
  workspaces: [],
  identity: {
    origin: "",
    account_key: "",
    user_id: "",
    name: "",
    email: "",
    avatar_url: null,
    guest: false,
  },
  active_workspace_id: "",
  online: true,
  auth_state: "signed_in",
};
