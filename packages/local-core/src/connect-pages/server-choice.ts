// A server that somebody picked or named.

import { knownServers, readServerAddress } from "@orvane/connectors";
import type { ChosenServer } from "@orvane/protocol/records/connectors";

/** Called by its host: what a server says of itself could be anybody's name. */
export function serverAt(typed: string): ChosenServer {
  const address = readServerAddress(typed);
  const known = knownServers.find((one) => new URL(one.address).href === address.href);
  if (known) return { connector: known.name, title: known.title, url: address.href };
  const path = address.pathname.replace(/^\/(?:mcp|sse)?\/?$/, "");
  const title = `${address.host}${path}`;
  const name = `${address.host}${address.pathname}${address.search}`;
  return { connector: `mcp_${name.replace(/[^a-z\d]+/gi, "-")}`, title, url: address.href };
}
