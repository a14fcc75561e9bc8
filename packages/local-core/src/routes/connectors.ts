// The servers that somebody can connect, their accounts, and what those are allowed for.

import { type Account, knownServers } from "@orvane/connectors";
import { connectPageAddress } from "@orvane/protocol/connect-page";
import { translate } from "@orvane/protocol/i18n/messages";
import type { ConnectorServer } from "@orvane/protocol/records/connectors";
import { OWN_SERVER } from "../connect-pages/connect-pages.ts";
import {
  beginConnection,
  finishConnection,
  offerConnection,
} from "../connect-pages/connections.ts";
import { connectTexts } from "../connect-pages/texts.ts";
import { takesPart } from "../conversation/access.ts";
import { notFound } from "../failure.ts";
import { record } from "../input.ts";
import { findApproval, openQuestions, openRequest } from "../teammates/approvals.ts";
import { cancelRequest } from "../teammates/decisions.ts";
import { accountRecords, takeBackGrant } from "../teammates/grants.ts";
import { wishFor } from "../teammates/offered-tools.ts";
import type { RequestNeeds } from "../teammates/requests.ts";
import { personLocale } from "../teammates/spoken/spoken.ts";
import type { TeammateTools } from "../teammates/tools.ts";
import { ownerKey } from "../workspace/owner-key.ts";
import type { WebHandlers, WebRequest } from "./web-request.ts";

/**
 * Serves both reading a request and rechecking it: a recheck just reads the record again.
 */
const readRequest = ({ call, params }: WebRequest<"id">) =>
  findApproval(call, "request", params.id).record;

/**
 * The key joins workspace and caller, so the routes built on this work with the caller's accounts
 * in this workspace, not with those of colleagues.
 */
const accountsOf = ({ call, workspaceId }: Omit<WebRequest<never, RequestNeeds>, "changes">) =>
  call.core.connectors.accounts(ownerKey(workspaceId, call.account.id));

/**
 * Searches only the caller's own accounts, so somebody else's account id ends as "not found", just
 * like one that doesn't exist. Disconnecting and calling a tool both rely on this for their access
 * check.
 */
const ownAccount = (request: Omit<WebRequest<"id", RequestNeeds>, "changes">): Account =>
  accountsOf(request).find(({ id }) => id === request.params.id) ?? notFound("The account");

export interface ConnectorRouteNeeds extends RequestNeeds {
  readonly tools: TeammateTools;
}

export const connectorRoutes = {
  "GET /api/app/connectors": ({ call }) => {
    // Only the entry for a person's own server is translated, into the caller's language. Known
    // servers keep the titles they come with, and the own entry is placed after them.
    const locale = personLocale(call.core, call.account.id);
    const text = (key: string) => translate(connectTexts, locale, key);
    const own = { name: OWN_SERVER, title: text("own"), description: text("own_hint") };
    return {
      configured: true,
      connectors: [...knownServers.map(({ name, title }) => ({ name, title })), own],
      categories: [],
    };
  },
  "GET /api/app/connector-accounts": (request) => ({
    accounts: accountRecords(request.call, request.workspaceId, accountsOf(request)),
  }),
  "DELETE /api/app/connector-accounts/{id}": {
    lasts: async (request) => ({
      told: await request.call.core.connectors.disconnect(ownAccount(request).id),
    }),
  },
  "GET /api/app/connector-tools": (request) => ({
    accounts: accountsOf(request)
      .filter(({ isExpired }) => !isExpired)
      .map(({ id, connector, title, name, address, tools }) => {
        // Expired accounts were dropped above, so their tools aren't offered, though the accounts
        // still appear in the list of accounts. The address goes out under the name `url`.
        return { id, connector, title, name, url: address, tools };
      }),
  }),
  "POST /api/app/connector-accounts/{id}/call": {
    lasts: async (request) => {
      const { body, call } = request;
      const account = ownAccount(request);
      // The tool is chosen by its `print`, and only among this account's tools. A print that
      // matches none of them ends as "not found" before anything runs.
      const tool = account.tools.find(({ print }) => print === body.print) ?? notFound("The tool");
      const { outcome, answer } = await call.core.tools.run(
        wishFor({ account, tool }, record(body.input)),
      );
      // Raw bytes don't survive JSON as such, so they are taken out of each file and sent as
      // base64 in `data`: the bytes 1, 2, 3 become "AQID". The file's other fields pass through
      // unchanged.
      const files = answer.files.map(({ bytes, ...file }) => {
        return { ...file, data: Buffer.from(bytes).toString("base64") };
      });
      return { outcome, text: answer.text, files };
    },
  },
  "GET /api/app/connector-servers": (request) => ({
    servers: accountsOf(request).map(serverRecord),
  }),
  "DELETE /api/app/connector-grants/{id}": ({ call, workspaceId, params, changes }) => {
    takeBackGrant(call, "connector", workspaceId, params.id, changes);
  },
  "GET /api/app/groups/{id}/connector-cards": ({ call, params }) => {
    // The path carries the bare id, while conversations are stored with a prefix: "7" becomes
    // "group:7". Somebody who takes no part is told "not found", which doesn't give away that the
    // group exists.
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
  "GET /api/app/connection": ({ query: fields, ...request }) =>
    offerConnection({ ...request, fields }),
  "POST /api/app/connection": {
    // The body is handed on as `fields`, just as the GET route does with its query, so the
    // connection functions read their input under one name.
    lasts: ({ body: fields, ...request }) => beginConnection({ ...request, fields }),
  },
  "POST /api/app/connection/finish": {
    lasts: ({ body: fields, ...request }) => finishConnection({ ...request, fields }),
  },
} satisfies Partial<WebHandlers<ConnectorRouteNeeds>>;

/** What a server calls itself could be anybody's name: its host stands below it. */
function serverRecord({ connector, title, toldName, address }: Account): ConnectorServer {
  // An empty `toldName` falls back to the title as well, because of `||`. The host includes a port
  // that isn't the scheme's default, and an address that can't be parsed makes `new URL` throw.
  return {
    name: connector,
    title: toldName || title,
    host: new URL(address).host,
    url: address,
  };
}
