// Connectors reach other services, and this core reaches none.

import type { GroupConnectorCards } from "../../../../apps/desktop/shared/records/approvals.ts";
import type { ConnectorCatalogue } from "../../../../apps/desktop/shared/records/connectors.ts";
import { takesPart } from "../conversation/access.ts";
import { notFound } from "../failure.ts";
import type { WebHandler, WebRoutes } from "./routes.ts";

const noRequest: WebHandler = () => notFound("The request");

export const connectorRoutes: WebRoutes = {
  "GET api/app/connectors": (): ConnectorCatalogue => ({
    configured: false,
    connectors: [],
    categories: [],
  }),
  "GET api/app/connector-accounts": () => ({ accounts: [] }),
  "GET api/app/connector-servers": () => ({ servers: [] }),
  "DELETE api/app/connector-grants/{id}": () => notFound("The grant"),
  "GET api/app/groups/{id}/connector-cards": ({ call, ids }): GroupConnectorCards => {
    if (!takesPart(call.store, `group:${ids[0]}`, call.account.id)) notFound("The group");
    return { approvals: [], requests: [] };
  },
  "GET api/app/connector-requests/{id}": noRequest,
  "POST api/app/connector-requests/{id}/open": noRequest,
  "POST api/app/connector-requests/{id}/cancel": noRequest,
  "POST api/app/connector-requests/{id}/recheck": noRequest,
};
