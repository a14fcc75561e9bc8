// The web interface's paths. A request's path is taken apart once and compared
// with this table; a segment in braces stands for an identifier.

import type { Call, Command, Query } from "../call.ts";
import { Changes } from "../changes.ts";
import { fail, notFound } from "../failure.ts";
import { type Arguments, optionalText, record, text } from "../input.ts";
import { requireRole } from "../workspace/access.ts";
import { accountRoutes } from "./account.ts";
import { activityRoutes } from "./activity.ts";
import { agentRoutes } from "./agents.ts";
import { approvalRoutes } from "./approvals.ts";
import { billingRoutes } from "./billing.ts";
import { computerRoutes } from "./computers.ts";
import { connectorRoutes } from "./connectors.ts";
import { groupRoutes } from "./groups.ts";
import { marketplaceRoutes } from "./marketplace.ts";
import { scheduledTaskRoutes } from "./scheduled-tasks.ts";
import { workspaceRoutes } from "./workspaces.ts";

/**
 * What every handler is given, put together by handle once the path has matched.
 */
export interface WebRequest {
  readonly call: Call;
  /** Checked: the account belongs to it. "" when the request named none. */
  readonly workspaceId: string;
  /**
   * The values for the segments in braces, from left to right. For
   * "groups/{id}/members/{memberId}" the group is ids[0] and the member ids[1].
   */
  readonly ids: readonly string[];
  readonly body: Arguments;
  /**
   * From the path's search part and the separate query argument together.
   */
  readonly query: Arguments;
  /**
   * Handlers note here what they changed.
   */
  readonly changes: Changes;
}

export type WebHandler = (request: WebRequest) => unknown;
export type WebRoutes = Readonly<Record<string, WebHandler>>;

interface Route {
  readonly method: string;
  readonly segments: readonly string[];
  readonly handle: WebHandler;
}

/**
 * The order counts: the first route that fits wins, so a table further up hides an equal path
 * further down. A key such as "DELETE api/app/groups/{id}" is split at its space into the method
 * and the segments api, app, groups and {id}.
 */
const routes: readonly Route[] = [
  activityRoutes,
  groupRoutes,
  workspaceRoutes,
  agentRoutes,
  marketplaceRoutes,
  scheduledTaskRoutes,
  computerRoutes,
  approvalRoutes,
  connectorRoutes,
  billingRoutes,
  accountRoutes,
].flatMap((table) =>
  Object.entries(table).map(([key, handle]) => {
    const [method = "", path = ""] = key.split(" ");
    return { method, segments: path.split("/"), handle };
  }),
);

/** Decoded once. Anything that could mean another path than it says is refused. */
function readPath(path: string): { segments: string[]; query: Arguments } {
  // Cuts at the first question mark; any later one belongs to the search part. The s flag lets the
  // dot take in line breaks as well.
  const [, place = "", search = ""] = /^([^?]*)\??(.*)$/s.exec(path) ?? [];
  const refuse = () =>
    fail("validation", "invalid_path", "The path is not one of the web interface's");
  if (!place.startsWith("/api/")) refuse();
  try {
    // Splitting comes before decoding, so an encoded slash can't add a segment. It turns up inside
    // one instead and is refused below.
    const segments = place.slice(1).split("/").map(decodeURIComponent);
    // An empty part comes from a doubled slash or one at the end.
    const odd = segments.some(
      (part) => part === "" || part === "." || part === ".." || /[\\/\0]/.test(part),
    );
    // If a name is repeated in the search part, the last value stands.
    return odd ? refuse() : { segments, query: Object.fromEntries(new URLSearchParams(search)) };
  } catch {
    // decodeURIComponent throws on a broken escape such as "%zz". A refusal from inside the try
    // lands here too and is simply made again.
    return refuse();
  }
}

/**
 * Gives the identifiers, or undefined when the route doesn't fit. A last segment {path...} takes
 * one or more parts and joins them: files/{path...} against files/a/b gives "a/b".
 */
function match({ segments }: Route, given: readonly string[]): string[] | undefined {
  const rest = segments.at(-1) === "{path...}";
  if (rest ? given.length < segments.length : given.length !== segments.length) return undefined;
  const ids: string[] = [];
  for (const [index, wanted] of segments.entries()) {
    if (wanted === "{path...}") return [...ids, given.slice(index).join("/")];
    const part = given[index] ?? "";
    if (wanted.startsWith("{")) ids.push(part);
    else if (wanted !== part) return undefined;
  }
  return ids;
}

function handle(call: Call, args: Arguments, changes: Changes, readOnly: boolean): unknown {
  // A query is held to GET whatever method its arguments name, so it can't reach a handler that
  // writes.
  const method = readOnly ? "GET" : text(args, "method");
  const { segments, query } = readPath(text(args, "path"));
  const workspaceId = optionalText(args, "workspaceId") ?? "";
  // A request without a workspace goes on unchecked. Handlers that need one have to see to ""
  // themselves.
  if (workspaceId !== "") requireRole(call.store, workspaceId, call.account.id);
  for (const route of routes) {
    // A route without braces gives an empty array, which is truthy; only undefined means that it
    // doesn't fit.
    const ids = route.method === method ? match(route, segments) : undefined;
    if (!ids) continue;
    const body = record(args.body);
    // Where both name the same key, the query argument wins over the path's search part.
    return route.handle({
      call,
      workspaceId,
      ids,
      body,
      query: { ...query, ...record(args.query) },
      changes,
    });
  }
  return notFound(`${method} /${segments.join("/")}`);
}

/** Reading changes nothing, so there is nobody to tell. */
export const apiRequestQuery: Query = (call, args) => handle(call, args, new Changes(), true);
export const apiRequestCommand: Command = (call, args, changes) =>
  handle(call, args, changes, false);
