// What only a service has: linked computers and browsers, connectors, billing,
// tasks. Lists are empty, and what would act on an entry says that there is none.

import { hostname } from "node:os";
import { fail, notFound } from "../failure.ts";
import { membersOf, requireRole } from "../people.ts";
import type { WebHandler, WebRoutes } from "./routes.ts";

/**
 * A conflict, not a missing entry: it answers for the paths that add a computer as well as for
 * those that name one.
 */
const noComputer: WebHandler = () =>
  fail("conflict", "computer_offline", "No computer is linked to this workspace");
/**
 * Gives one wording for tasks, browsers, grants, approvals and requests alike, whatever id was
 * asked for.
 */
const nothingThere: WebHandler = () => notFound("The entry");

/**
 * Gives many paths the same refusal. Each path is a whole key, method included, in the form that
 * routes.ts splits at the space.
 */
function refusals(handler: WebHandler, ...paths: string[]): WebRoutes {
  // The same function stands behind every key; that works because neither refusal reads the
  // request.
  return Object.fromEntries(paths.map((path) => [path, handler]));
}

/**
 * Three kinds of answers are laid into one table: fixed empty lists, a few built from what is
 * known here, and the refusals spread in at the end. A later key replaces an equal one without a
 * word, so a path that gets a real answer has to leave the refusals too. This computer is always
 * listed as online with its permissions off; until an install_id is stored, "this-computer" serves
 * as both of its ids, and the name is asked of the system on each request.
 */
export const serviceRoutes: WebRoutes = {
  "GET api/app/scheduled-tasks": () => ({ tasks: [] }),
  "GET api/app/computers": () => ({ computers: [] }),
  "GET api/app/me/browsers": () => ({ browsers: [] }),
  "GET api/app/me/computers": ({ call }) => ({
    computers: [
      {
        id: call.core.state("install_id") ?? "this-computer",
        install_id: call.core.state("install_id") ?? "this-computer",
        name: hostname(),
        online: true,
        auto_allow_read: false,
        auto_allow_all: false,
        screen_enabled: false,
      },
    ],
  }),
  "GET api/app/connectors": () => ({ configured: false, connectors: [], categories: [] }),
  "GET api/app/connector-accounts": () => ({ accounts: [] }),
  "GET api/app/connector-servers": () => ({ servers: [] }),
  "GET api/app/billing/ledger": () => ({ entries: [], next_cursor: null }),
  "GET api/app/billing/members": ({ call, workspaceId }) => {
    // The members' list is the one billing path here that checks a role; the ledger next to it is
    // empty for everybody. Without a named workspace this check still runs, with "" as the id.
    requireRole(call.store, workspaceId, call.account.id, "owner", "admin");
    // The two amounts come after the spread, so they win over fields of the same name in the
    // member. "0" is a string, as in billing.ts, and null stands for a limit that isn't set.
    return {
      members: membersOf(call.store, workspaceId).map((member) => ({
        ...member,
        used: "0",
        limit: null,
      })),
    };
  },
  ...refusals(
    noComputer,
    "POST api/app/computers",
    "PATCH api/app/computers/{id}",
    "DELETE api/app/computers/{id}",
    "POST api/app/computers/{id}/reconnect",
    "POST api/app/computers/{id}/refresh",
    "POST api/app/computers/{id}/update",
    "PUT api/app/computers/{id}/auto-allow",
    "POST api/app/computers/{id}/agents",
    "DELETE api/app/computers/{id}/agents/{agentId}",
  ),
  ...refusals(
    nothingThere,
    "PATCH api/app/scheduled-tasks/{id}",
    "POST api/app/scheduled-tasks/{id}/run",
    "DELETE api/app/scheduled-tasks/{id}",
    "GET api/app/scheduled-tasks/{id}/runs",
    "PATCH api/app/me/computers/{id}",
    "PUT api/app/me/browsers/{id}/auto-allow",
    "DELETE api/app/me/browsers/{id}/sites",
    "DELETE api/app/me/browsers/{id}",
    "DELETE api/app/connector-grants/{id}",
    "PATCH api/app/billing/members/{userId}",
    ...["computer-approvals", "connector-approvals", "marketplace-approvals"].flatMap((kind) => [
      `GET api/app/${kind}/{id}`,
      `POST api/app/${kind}/{id}/approve`,
      `POST api/app/${kind}/{id}/reject`,
    ]),
    "GET api/app/connector-requests/{id}",
    "POST api/app/connector-requests/{id}/open",
    "POST api/app/connector-requests/{id}/cancel",
    "POST api/app/connector-requests/{id}/recheck",
  ),
};
