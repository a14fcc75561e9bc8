// Answers the web interface's routes. A request's path is taken apart once and compared
// with the names in the table; a segment in braces stands for an identifier.

import type { ApiRequest } from "@orvane/protocol/web-routes";
import type { Call, LastingCommand, Query } from "../call.ts";
import { Changes } from "../changes.ts";
import { fail, notFound } from "../failure.ts";
import { longestField } from "../house-rules.ts";
import { type Arguments, type Given, optionalText, readInput, record, text } from "../input.ts";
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
import { groupRoutes } from "./groups.ts";
import { marketplaceRoutes } from "./marketplace.ts";
import { scheduledTaskRoutes } from "./scheduled-tasks.ts";
import { sessionRoutes } from "./sessions.ts";
import type { WebHandlers, WebRequest } from "./web-request.ts";
import { type WorkspaceRouteNeeds, workspaceRoutes } from "./workspaces.ts";

interface Route {
  readonly name: string;
  readonly method: string;
  readonly segments: readonly string[];
  /** Fixed parts of the query, which tell two routes of one path apart. */
  readonly fixed: Arguments;
  readonly handle: Handle | { readonly lasts: Handle };
}

type Handle = (
  request: WebRequest<never, WebNeeds> & { readonly query: object; readonly body: object },
) => unknown;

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

export const routes = Object.entries(handlers).map(([name, handle]): Route => {
  const [method = "", address = ""] = name.split(" /");
  const [path = "", query = ""] = address.split("?");
  return {
    name,
    method,
    segments: path.split("/"),
    fixed: Object.fromEntries(new URLSearchParams(query)),
    handle: handle as Route["handle"],
  };
});

/** Lists of ids stand in some. */
const LONGEST_PATH = 100_000;

/** Decoded once. Anything that could mean another path than it says is refused. */
function readPath(path: string): { segments: string[]; query: Arguments } {
  const [, place = "", search = ""] = /^([^?]*)\??(.*)$/s.exec(path) ?? [];
  const refuse = () =>
    fail("validation", "invalid_path", "The path is not one of the web interface's");
  if (!place.startsWith("/api/") || path.length > LONGEST_PATH) refuse();
  try {
    const segments = place.slice(1).split("/").map(decodeURIComponent);
    const odd = segments.some(
      (part) => part === "" || part === "." || part === ".." || /[\\/\0]/.test(part),
    );
    return odd ? refuse() : { segments, query: Object.fromEntries(new URLSearchParams(search)) };
  } catch {
    return refuse();
  }
}

/** The identifiers of a path that is the route's. */
function match({ segments }: Route, given: readonly string[]): Record<string, string> | undefined {
  const rest = segments.at(-1) === "{path...}";
  if (rest ? given.length < segments.length : given.length !== segments.length) return undefined;
  const params: Record<string, string> = {};
  for (const [index, wanted] of segments.entries()) {
    if (wanted === "{path...}") return { ...params, path: given.slice(index).join("/") };
    const part = given[index] ?? "";
    if (wanted.startsWith("{")) params[wanted.slice(1, -1)] = part;
    else if (wanted !== part) return undefined;
  }
  return params;
}

interface Found {
  readonly route: Route;
  readonly params: Readonly<Record<string, string>>;
  readonly query: Arguments;
}

export function findRoute(args: Given<ApiRequest>, method: string): Found | undefined {
  const { segments, query: inPath } = readPath(text(args, "path"));
  const query = { ...inPath, ...record(args.query) };
  for (const route of routes) {
    const isMeant = Object.entries(route.fixed).every(
      ([name, value]) => `${query[name]}` === value,
    );
    const params = route.method === method && isMeant ? match(route, segments) : undefined;
    if (params) return { route, params, query };
  }
  return undefined;
}

interface Asked extends Omit<Parameters<Handle>[0], "changes"> {
  readonly handle: Route["handle"];
}

function find(call: Call<WebNeeds>, args: Given<ApiRequest>, method: string): Asked {
  const { route, params, query } =
    findRoute(args, method) ?? notFound(`${method} ${text(args, "path")}`);
  requireReach(call.caller, sharedRoutes, route.name);
  const workspaceId = optionalText(args, "workspaceId") ?? "";
  if (workspaceId !== "") requireRole(call.store, workspaceId, call.account.id);
  const { handle } = route;
  const body = readInput(route.name, "body", args.body);
  requireShort(body);
  const asked = readInput(route.name, "query", query);
  return { handle, call, workspaceId, params, body, query: asked };
}

function requireShort(body: Arguments): void {
  for (const [name, value] of Object.entries(body)) {
    const longest = longestField(name);
    if (typeof value === "string" && value.length > longest)
      fail("validation", "invalid_argument", `${name} has at most ${longest} characters`);
  }
}

/** Reading changes nothing, so there is nobody to tell. */
export const apiRequestQuery: Query<"api.request", WebNeeds> = (call, args) => {
  const { handle, ...request } = find(call, args, "GET");
  const answer = typeof handle === "function" && handle({ ...request, changes: new Changes() });
  call.caller.gotList(text(args, "path"));
  return answer;
};

export const apiRequestCommand: LastingCommand<"api.request", WebNeeds> = async (call, args) => {
  const { handle, ...request } = find(call, args, text(args, "method"));
  return typeof handle === "function"
    ? call.core.change((changes) => handle({ ...request, changes }))
    : handle.lasts({ ...request, changes: new Changes() });
};
