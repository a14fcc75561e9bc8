// The servers that somebody can connect, their accounts, and what those are allowed for.

import { type Account, type Connectors, knownServers } from "@orvane/connectors";
import { connectPageAddress } from "@orvane/protocol/connect-page";
import { translate } from "@orvane/protocol/i18n/messages";
import type { ConnectorServer } from "@orvane/protocol/records/connectors";
import { OWN_SERVER } from "../connect-pages/connect-pages.ts";
import { connectTexts } from "../connect-pages/texts.ts";
import { takesPart } from "../conversation/access.ts";
import { notFound } from "../failure.ts";
import type { Answering } from "../teammates/answering.ts";
import { findApproval, openQuestions, openRequest } from "../teammates/approvals.ts";
import { cancelRequest } from "../teammates/decisions.ts";
import { accountRecords, takeBackGrant } from "../teammates/grants.ts";
import type { Services } from "../visited-services/services.ts";
import { ownerKey } from "../workspace/owner-key.ts";
import type { WebHandlers, WebRequest } from "./web-request.ts";

export interface ConnectorRouteNeeds {
  readonly connectors: Connectors;
  readonly services: Services | undefined;
  readonly teammates: Answering;
}

const readRequest = ({ call, params }: WebRequest<"id">) =>
  findApproval(call, "request", params.id).record;

const accountsOf = ({ call, workspaceId }: WebRequest<never, ConnectorRouteNeeds>) =>
  call.core.connectors.accounts(ownerKey(workspaceId, call.account.id));

export const connectorRoutes = {
  "GET /api/app/connectors": ({ call }) => {
    const text = (key: string) => translate(connectTexts, call.core.preferences.locale, key);
    const own = { name: OWN_SERVER, title: text("own"), description: text("own_hint") };
    return {
      // Accounts of other services are connected where the workspace's own core runs.
      configured: call.core.services?.active === undefined,
      connectors: [...knownServers.map(({ name, title }) => ({ name, title })), own],
      categories: [],
    };
  },
  "GET /api/app/connector-accounts": (request) => ({
    accounts: accountRecords(request.call, request.workspaceId, accountsOf(request)),
  }),
  "DELETE /api/app/connector-accounts/{id}": {
    lasts: async ({ call, workspaceId, params }) => {
      const { connectors } = call.core;
      const own = connectors.accounts(ownerKey(workspaceId, call.account.id));
      const account = own.find(({ id }) => id === params.id) ?? notFound("The account");
      return { told: await connectors.disconnect(account.id) };
    },
  },
  "GET /api/app/connector-servers": (request) => ({
    servers: accountsOf(request).map(serverRecord),
  }),
  "DELETE /api/app/connector-grants/{id}": ({ call, workspaceId, params, changes }) => {
    takeBackGrant(call, "connector", workspaceId, params.id, changes);
    return {};
  },
  "GET /api/app/groups/{id}/connector-cards": ({ call, params }) => {
    const conversationId = `group:${params.id}`;
    if (!takesPart(call.store, conversationId, call.account.id)) notFound("The group");
    return openQuestions(call, conversationId);
  },
  "GET /api/app/connector-requests/{id}": readRequest,
  "POST /api/app/connector-requests/{id}/recheck": readRequest,
  "POST /api/app/connector-requests/{id}/open": ({ call, workspaceId, params, changes }) => ({
    request: openRequest(call, params.id, changes),
    url: connectPageAddress({ workspaceId, request: params.id }),
  }),
  "POST /api/app/connector-requests/{id}/cancel": ({ call, params, changes }) =>
    cancelRequest(call, params.id, changes),
} satisfies Partial<WebHandlers<ConnectorRouteNeeds>>;

/** What a server calls itself could be anybody's name: its host stands below it. */
function serverRecord({ connector, title, toldName, address }: Account): ConnectorServer {
  return {
    name: connector,
    title: toldName || title,
    host: new URL(address).host,
    url: address,
  };
}
