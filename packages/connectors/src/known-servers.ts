// Servers that need no more than their address: they let a program register itself.
// Whoever must be registered by hand beforehand isn't here.

import type { appConnectors } from "@orvane/protocol/connector-names";

export interface KnownServer {
  /** The name that connectors have everywhere. "mcp_" marks servers of this protocol. */
  readonly name: (typeof appConnectors)[number];
  readonly title: string;
  readonly address: string;
}

export const knownServers: readonly KnownServer[] = [
  { name: "mcp_linear", title: "Linear", address: "https://mcp.linear.app/mcp" },
  { name: "mcp_notion", title: "Notion", address: "https://mcp.notion.com/mcp" },
  { name: "mcp_sentry", title: "Sentry", address: "https://mcp.sentry.dev/mcp" },
  { name: "mcp_stripe", title: "Stripe", address: "https://mcp.stripe.com/" },
];
