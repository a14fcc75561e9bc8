// Answers the web interface's routes.

import type { ApiRequest } from "@orvane/protocol/web-routes";
import type { Call, LastingCommand, Query } from "../call.ts";
import { Changes } from "../changes.ts";
import { fail, notFound } from "../failure.ts";
import { longestField } from "../house-rules.ts";
import { type Arguments, type Given, optionalText, readInput, text } from "../input.ts";
import { requireReach, sharedRoutes } from "../reach.ts";
import type { DecisionNeeds } from "../teammates/decisions.ts";
import { requireRole } from "../workspace/access.ts";
import { type AccountRouteNeeds, accountRoutes } from "./account.ts";
import { activityRoutes } from "./activity.ts";
import { type AgentRouteNeeds, agentRoutes } from "./agents.ts";
import { approvalRoutes } from "./approvals.ts";
import { billingRoutes } from "./billing.ts";
import { type ComputerRouteNeeds, computerRoutes } from "./computers.ts";
import { type ConnectorRouteNeeds, connectorRoutes } from "./connectors.ts";
import { findRoute } from "./find-route.ts";
import { groupRoutes } from "./groups.ts";
import { marketplaceRoutes } from "./marketplace.ts";
import { scheduledTaskRoutes } from "./scheduled-tasks.ts";
import { sessionRoutes } from "./sessions.ts";
import type { WebHandlers, WebRequest } from "./web-request.ts";
import { type WorkspaceRouteNeeds, workspaceRoutes } from "./workspaces.ts";

/**
 * Turns a path and a method into a call of the one handler that answers them. `find` does what
 * reading and changing have in common: it matches the route, checks reach and role, and reads the
 * input, so a handler starts with a checked request. The query and the command then differ in the
 * `changes` they add and in whether the handler runs inside `core.change`.
 */
type Handle = (
  request: WebRequest<never, WebNeeds> & { readonly query: object; readonly body: object },
) => unknown;

/**
 * Joins what the route files ask of the core, so a core that lacks one of these can't be passed
 * in.
 */
export type WebNeeds = AccountRouteNeeds &
  AgentRouteNeeds &
  ComputerRouteNeeds &
  ConnectorRouteNeeds &
  DecisionNeeds &
  WorkspaceRouteNeeds;

/** A route that nobody answers doesn't compile. */
const handlers: WebHandlers<WebNeeds> = {
  ...activityRoutes,
  ...groupRoutes,
  ...sessionRoutes,
  ...workspaceRoutes,
  ...agentRoutes,
  ...marketplaceRoutes,
  ...scheduledTaskRoutes,
  ...computerRoutes,
  ...approvalRoutes,
  ...connectorRoutes,
  ...billingRoutes,
  ...accountRoutes,
};

/**
 * `changes` is left out because the query and the command each supply their own. A handler wrapped
 * in `lasts` is one that must not run inside `core.change`.
 */
interface Asked extends Omit<Parameters<Handle>[0], "changes"> {
  readonly handle: Handle | { readonly lasts: Handle };
}

function find(call: Call<WebNeeds>, args: Given<ApiRequest>, method: string): Asked {
  const { route, params, query } =
    findRoute(args, method) ?? notFound(`${method} ${text(args, "path")}`);
  // Reach is settled before the workspace is looked at, and both before the body is read.
  requireReach(call.caller, sharedRoutes, route.name);
  const workspaceId = optionalText(args, "workspaceId") ?? "";
  // An empty id skips this check, so handlers that need a role ask for it themselves.
  if (workspaceId !== "") requireRole(call.store, workspaceId, call.account.id);
  const handle = handlers[route.name] as Asked["handle"];
  const body = readInput(route.name, "body", args.body);
  requireShort(body);
  const asked = readInput(route.name, "query", query);
  return { handle, call, workspaceId, params, body, query: asked };
}

function requireShort(body: Arguments): void {
  for (const [name, value] of Object.entries(body)) {
    // The limit hangs on the field's name, and a text of exactly that length passes. Only strings
    // at the top of the body are measured, not those inside lists or objects.
    const longest = longestField(name);
    if (typeof value === "string" && value.length > longest)
      fail("validation", "invalid_argument", `${name} has at most ${longest} characters`);
  }
}

/** Reading changes nothing, so there is nobody to tell. */
export const apiRequestQuery: Query<"api.request", WebNeeds> = (call, args) => {
  const { handle, ...request } = find(call, args, "GET");
  const answer = typeof handle === "function" && handle({ ...request, changes: new Changes() });
  // Comes after the handler, so a read that threw isn't noted as a list the caller got.
  call.caller.gotList(text(args, "path"));
  return answer;
};

export const apiRequestCommand: LastingCommand<"api.request", WebNeeds> = async (call, args) => {
  const { handle, ...request } = find(call, args, text(args, "method"));
  // A lasting handler gets a `Changes` of its own, as no surrounding change provides one.
  return typeof handle === "function"
    ? call.core.change((changes) => handle({ ...request, changes }))
    : handle.lasts({ ...request, changes: new Changes() });
};
