// A server that somebody picked or named.

import { knownServers, readServerAddress, type ServerChoice } from "@orvane/connectors";

export type Chosen = Pick<ServerChoice, "connector" | "title" | "address" | "accountId">;

/** Called by its host: what a server says of itself could be anybody's name. */
export function serverAt(typed: string): Chosen {
  const address = readServerAddress(typed);
  const known = knownServers.find((one) => new URL(one.address).href === address.href);
  if (known) return { connector: known.name, title: known.title, address };
  const path = address.pathname.replace(/^\/(?:mcp|sse)?\/?$/, "");
  const title = `${address.host}${path}`;
  const name = `${address.host}${address.pathname}${address.search}`;
  return { connector: `mcp_${name.replace(/[^a-z\d]+/gi, "-")}`, title, address };
}
