// Where a server may be. At home, a person may name any secure address, and a program on this
// very computer. What a server names in turn may lie no nearer than the server itself:
// one from the internet never leads into the network that we stand in. Members of a service
// reach only what is public from its computer, whoever named it.

import { lookup } from "node:dns/promises";
import { isIP } from "node:net";
import { networkInterfaces } from "node:os";
import {
  isLoopbackHost,
  isOwnAddress,
  isPrivateAddress,
  ownNetworks,
  withoutBrackets,
} from "@orvane/protocol/private-address";
import { ConnectorFailure } from "./failure.ts";

const LONGEST_ADDRESS = 2000;

export interface ResolvedAddress {
  readonly address: string;
  readonly family: number;
}

/**
 * Finds the very addresses to connect to, for each request anew: a name could lead elsewhere at the
 * next look. `home` is the server that the person named; it led to the target.
 */
export type FindAddresses = (target: URL, home: URL) => Promise<readonly ResolvedAddress[]>;

export function readServerAddress(typed: string): URL {
  const text = typed.trim();
  const written = /^[a-z][a-z\d+.-]*:\/\//i.test(text) ? text : `https://${text}`;
  if (text === "" || text.length > LONGEST_ADDRESS || !URL.canParse(written)) return refuse();
  const url = new URL(written);
  const isOpen =
    url.protocol === "https:" || (url.protocol === "http:" && isLoopbackHost(url.hostname));
  // A name or password in it would be shown, logged and sent along.
  if (!isOpen || url.username || url.password) return refuse();
  url.hash = "";
  return url;
}

function refuse(): never {
  throw new ConnectorFailure(
    "connector_server_url_invalid",
    "A server has an https address, or is on this computer",
  );
}

/** A name that led to the internet once, and into our network later, was made to do so. */
const publicHosts = new Set<string>();

export const addressesFor: FindAddresses = async (target, home) => {
  const isHome = target.origin === home.origin;
  if (
    !isHome &&
    target.protocol !== "https:" &&
    !(
      target.protocol === "http:" &&
      isLoopbackHost(target.hostname) &&
      isLoopbackHost(home.hostname)
    )
  )
    return tooNear(target);
  const found = await resolve(target);
  if (isLoopbackHost(home.hostname)) return found;
  const interfaces = networkInterfaces();
  const own = ownNetworks(interfaces);
  const isNear = ({ address }: ResolvedAddress) => isPrivateAddress(address, own);
  if (isHome) {
    if (!found.every(isNear)) publicHosts.add(home.host);
    return found;
  }
  const isHomeNear = async () => !publicHosts.has(home.host) && (await resolve(home)).every(isNear);
  if (found.some(({ address }) => isOwnAddress(address, interfaces))) return tooNear(target);
  if (found.some(isNear) && !(await isHomeNear())) return tooNear(target);
  return found;
};

/** `opened`: what whoever runs the service lets its members reach besides, as hosts with ports. */
export const publicAddresses =
  (opened: readonly string[]): FindAddresses =>
  async (target) => {
    const isSecure = target.protocol === "https:";
    // Without a port, the host is that of https.
    const isOpened = opened.includes(target.host) && (isSecure || target.port !== "");
    if (!isOpened && !isSecure) return tooNear(target);
    const found = await resolve(target);
    const own = ownNetworks(networkInterfaces());
    if (!isOpened && found.some(({ address }) => isPrivateAddress(address, own)))
      return tooNear(target);
    return found;
  };

async function resolve({ hostname }: URL): Promise<readonly ResolvedAddress[]> {
  const literal = withoutBrackets(hostname);
  const family = isIP(literal);
  if (family !== 0) return [{ address: literal, family }];
  try {
    return await lookup(hostname, { all: true });
  } catch {
    throw new ConnectorFailure("connector_server_unreachable", `${hostname} has no address`);
  }
}

function tooNear({ host }: URL): never {
  throw new ConnectorFailure(
    "connector_server_not_public",
    `The server leads to ${host}, which is not on the public internet`,
  );
}
