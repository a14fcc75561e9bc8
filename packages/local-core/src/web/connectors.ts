// Connectors reach other services, and this core reaches none. What people allowed for
// them is kept all the same, and can be taken back.

import type { GroupConnectorCards } from "@orvane/protocol/records/approvals";
import type { ConnectorCatalogue } from "@orvane/protocol/records/connectors";
import { takesPart } from "../conversation/access.ts";
import { fail, notFound } from "../failure.ts";
import { cancelRequest, findApproval } from "../teammates/approvals.ts";
import { accountsWithGrants, takeBackGrant } from "../teammates/grants.ts";
import type { WebHandlers, WebRequest } from "./routes.ts";

/**
 * Serves both reading and recheck: with no service to ask, a recheck can do no more than return
 * the stored record.
 */
const readRequest = ({ call, params }: WebRequest<"id">) =>
  findApproval(call, "request", params.id).record;

/**
 * The catalogue counts as configured once an account with grants is kept, even though its list of
 * connectors stays empty. Both answers take the accounts from accountsWithGrants, so they agree.
 */
export const connectorRoutes = {
  "GET /api/app/connectors": ({ call, workspaceId }): ConnectorCatalogue => ({
    configured: accountsWithGrants(call, workspaceId).length > 0,
    connectors: [],
    categories: [],
  }),
  "GET /api/app/connector-accounts": ({ call, workspaceId }) => ({
    accounts: accountsWithGrants(call, workspaceId),
  }),
  "GET /api/app/connector-servers": () => ({ servers: [] }),
  "DELETE /api/app/connector-grants/{id}": ({ call, workspaceId, params, changes }) => {
    // The workspace goes along with the grant's id, and takeBackGrant gets the changes to report
    // on as well.
    takeBackGrant(call, workspaceId, params.id, changes);
    return {};
  },
  "GET /api/app/groups/{id}/connector-cards": ({ call, params }): GroupConnectorCards => {
    // Outsiders hear that the group is not found, not that they are barred from it. Those who take
    // part get two empty lists.
    if (!takesPart(call.store, `group:${params.id}`, call.account.id)) notFound("The group");
    return { approvals: [], requests: [] };
  },
  "GET /api/app/connector-requests/{id}": readRequest,
  "POST /api/app/connector-requests/{id}/recheck": readRequest,
  "POST /api/app/connector-requests/{id}/open": (request) => {
    // The record is dropped; the call is there for its failure. A request that can't be found is
    // reported as such before the answer that nothing can be connected.
    readRequest(request);
    fail("not_found", "connectors_not_configured", "No service can be connected here");
  },
  "POST /api/app/connector-requests/{id}/cancel": ({ call, params, changes }) =>
    cancelRequest(call, params.id, changes),
} satisfies Partial<WebHandlers>;
