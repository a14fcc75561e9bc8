// What callers from other computers may ask for. All else is about the computer that the
// core runs on, and refused, whoever asks: what is new is, until it is listed here.

import type { CoreCommands, CoreQueries } from "@orvane/protocol/core-operations";
import type { WebRouteName } from "@orvane/protocol/web-routes";
import type { Caller } from "./caller.ts";
import { fail } from "./failure.ts";

/** Called before anything of what was asked is looked at. */
export function requireReach(caller: Caller, shared: ReadonlySet<string>, name: string): void {
  // Whoever sits at the computer that the core runs on may ask for everything, and isn't held to
  // the lists below.
  if (caller.isHere) return;
  // Comes before the list, so an ended sign-in hears that it has ended whatever it asks for, and
  // not that the operation is forbidden.
  if (!caller.account) fail("auth", "signed_out", "This sign-in has ended");
  // The set is handed in, so the same check serves queries, commands and routes. A name that is in
  // none of them is refused without the operation being run.
  if (!shared.has(name))
    fail("permission", "forbidden", "Only the computer that holds the workspace can do that");
}

/**
 * The inner type only takes names of real queries, so a misspelt one doesn't compile, while the
 * outer type lets any string be looked up. Being listed only gets a call past requireReach: the
 * operation still has to check the caller's role, as members.get and agents.get do through
 * requireRole.
 */
export const sharedQueries: ReadonlySet<string> = new Set<keyof CoreQueries>([
  "workspace.getShell",
  "workspace.list",
  "members.get",
  "agents.get",
  "billing.get",
  "conv.open",
  "conv.getDraft",
  "conv.topics",
  "inbox.open",
  "search.queryLocal",
  "speech.getCapabilities",
  "api.request",
]);

/**
 * "api.request" is in both sets, as reading routes come as a query and changing ones as a command.
 * It says nothing about the single route: reach.test.ts expects those that sharedRoutes leaves out
 * to fail. The same test calls each name here with somebody else's identifiers, so a new entry is
 * tried without further work.
 */
export const sharedCommands: ReadonlySet<string> = new Set<keyof CoreCommands>([
  "settings.setAppearance",
  "settings.setTimeZone",
  "workspace.activate",
  "conv.loadOlder",
  "conv.close",
  "conv.prepareSession",
  "conv.prepareDirect",
  "conv.sendMessage",
  "conv.answerAgain",
  "conv.stopAnswers",
  "conv.saveDraft",
  "conv.stageAttachment",
  "conv.cancelStagedAttachment",
  "conv.toggleReaction",
  "conv.retryOutbox",
  "conv.deleteOutbox",
  "inbox.loadMore",
  "inbox.setPreference",
  "speech.transcribeFile",
  "transfer.upload",
  "api.request",
]);

/**
 * Names are compared as whole strings, method and placeholders included, so sharing the GET of a
 * path doesn't share its DELETE, and a variant with a fixed query needs an entry of its own. "POST
 * /api/auth/sign-in-link" isn't here: codes to sign in with are only given out at the computer
 * itself.
 */
export const sharedRoutes: ReadonlySet<string> = new Set<WebRouteName>([
  "GET /api/app/activity",
  "POST /api/app/activity/read",
  "GET /api/app/groups",
  "POST /api/app/groups",
  "PATCH /api/app/groups/{id}",
  "DELETE /api/app/groups/{id}",
  "POST /api/app/groups/{id}/members",
  "DELETE /api/app/groups/{id}/members/{memberId}",
  "PUT /api/app/groups/{id}/seats/{agentId}",
  "GET /api/app/groups/{id}/connector-cards",
  "DELETE /api/app/sessions/{id}",

  "POST /api/app/workspaces",
  "PATCH /api/app/workspaces/{id}",
  "DELETE /api/app/workspaces/{id}",
  "GET /api/app/workspaces/{id}/invites",
  "POST /api/app/workspaces/{id}/invites",
  "DELETE /api/app/workspaces/{id}/invites/{inviteId}",
  "GET /api/app/workspaces/{id}/invite-joins",
  "PATCH /api/app/workspaces/{id}/members/{userId}",
  "DELETE /api/app/workspaces/{id}/members/{userId}",
  "GET /api/app/views/member/{userId}",

  "POST /api/app/agents",
  "GET /api/app/agents/{id}",
  "PATCH /api/app/agents/{id}",
  "DELETE /api/app/agents/{id}",
  "GET /api/app/agents/{id}/assets",
  "GET /api/app/agents/{id}/asks",
  "GET /api/app/agents/{id}/learnings",
  "GET /api/app/agents/{id}/resources",
  "GET /api/app/agents/{id}/resources/{path...}",
  "PUT /api/app/agents/{id}/resources/{path...}",
  "DELETE /api/app/agents/{id}/resources/{path...}",
  "GET /api/app/models",
  "GET /api/app/agent-marketplace/config",
  "GET /api/app/agent-marketplace",
  "POST /api/app/agent-marketplace/{id}/use",

  "GET /api/app/scheduled-tasks?orphaned=true",
  "GET /api/app/scheduled-tasks",
  "PATCH /api/app/scheduled-tasks/{id}",
  "POST /api/app/scheduled-tasks/{id}/run",
  "DELETE /api/app/scheduled-tasks/{id}",
  "GET /api/app/scheduled-tasks/{id}/runs",

  "GET /api/app/computers",
  "PATCH /api/app/computers/{id}",
  "DELETE /api/app/computers/{id}",
  "GET /api/app/computer-approvals/{id}",
  "POST /api/app/computer-approvals/{id}/approve",
  "POST /api/app/computer-approvals/{id}/reject",
  "GET /api/app/connector-approvals/{id}",
  "POST /api/app/connector-approvals/{id}/approve",
  "POST /api/app/connector-approvals/{id}/reject",
  "GET /api/app/marketplace-approvals/{id}",
  "POST /api/app/marketplace-approvals/{id}/approve",
  "POST /api/app/marketplace-approvals/{id}/reject",

  "GET /api/app/billing/ledger",
  "GET /api/app/billing/members",
  "PATCH /api/app/billing/members/{userId}",

  "PATCH /api/app/me",
  "GET /api/app/me/deletion",
  "DELETE /api/app/me",
  "GET /api/auth/list-sessions",
  "POST /api/auth/revoke-session",
  "POST /api/auth/revoke-other-sessions",
]);
