/*
 * Answers what a person asks about workspaces: which ones they belong to, who and what is in them,
 * and which one is active. Each operation that takes a workspaceId goes through requireRole before
 * it reads or writes, so an account without a role there fails first.
 */
import type { Command, Query } from "../core.ts";
import { optionalText, text } from "../input.ts";
import {
  agentRecord,
  agentRowsOf,
  membersOf,
  requireRole,
  shellOf,
  workspacesOf,
} from "../people.ts";

export const getShell: Query = ({ core, store, account }) =>
  shellOf(store, account, core.activeWorkspaceId(account.id));

export const list: Query = ({ store, account }) => workspacesOf(store, account.id);

export const getMembers: Query = ({ store, account }, args) => {
  const workspaceId = text(args, "workspaceId");
  requireRole(store, workspaceId, account.id);
  return { members: membersOf(store, workspaceId) };
};

export const getAgents: Query = ({ store, account }, args) => {
  const workspaceId = text(args, "workspaceId");
  const role = requireRole(store, workspaceId, account.id);
  return {
    agents: agentRowsOf(store, workspaceId).map((agent) => agentRecord(agent, account.id, role)),
  };
};

export const activate: Command = ({ core, store, account }, args, changes) => {
  const workspaceId = optionalText(args, "workspaceId") ?? "";
  requireRole(store, workspaceId, account.id);
  // Comes after requireRole, so the id kept is that of a workspace the account belonged to at that
  // moment. Should that end later, shellOf falls back to another.
  core.setState(`active_workspace:${account.id}`, workspaceId);
  core.tellShell(changes);
};
