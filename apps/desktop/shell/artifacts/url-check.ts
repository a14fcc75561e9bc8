// Whether an artifact may reach an address. The answer names the very address to
// connect to: a name could lead elsewhere at the next look.

import { lookup } from "node:dns/promises";
import { isIP } from "node:net";
import { networkInterfaces } from "node:os";
import { isPrivateAddress, ownNetworks, withoutBrackets } from "@orvane/protocol/private-address";
import type { PinnedAddress } from "../../platform/forward-request.ts";

export type UrlCheckResult =
  | { readonly allowed: false; readonly reason: string }
  | { readonly allowed: true; readonly pinned: PinnedAddress };

/**
 * Tests or callers can pass their own; it should give every address of the name, since one private
 * address is enough to refuse it.
 */
export type Resolver = (
  hostname: string,
) => Promise<readonly { readonly address: string; readonly family: number }[]>;

const resolveAll: Resolver = (hostname) => lookup(hostname, { all: true, order: "verbatim" });

/**
 * Goes from cheap checks to the costly one: form, protocol, name, and only then DNS. Failures come
 * back as a reason and are not thrown.
 */
export async function checkArtifactUrl(
  url: string,
  resolve: Resolver = resolveAll,
): Promise<UrlCheckResult> {
  const refused = (reason: string) => ({ allowed: false, reason }) as const;
  if (!URL.canParse(url)) return refused("invalid_url");
  const { protocol, hostname } = new URL(url);
  if (protocol !== "https:") return refused(`forbidden_protocol:${protocol}`);
  if (isForbiddenHostname(hostname)) return refused("forbidden_hostname");
  const literal = withoutBrackets(hostname);
  const literalFamily = isIP(literal);
  // An address written out needs no lookup, and isForbiddenHostname has already refused the
  // private ones.
  if (literalFamily !== 0) return allowed(literal, literalFamily);

  const addresses = await resolve(hostname).catch(() => undefined);
  if (!addresses) return refused("dns_lookup_failed");
  const [first] = addresses;
  if (!first) return refused("dns_empty");
  const own = ownNetworks(networkInterfaces());
  const hidden = addresses.find(({ address }) => isPrivateAddress(address, own));
  return hidden
    ? refused(`dns_resolved_private_ip:${hidden.address}`)
    : allowed(first.address, first.family);
}

function allowed(address: string, family: number): UrlCheckResult {
  return { allowed: true, pinned: { address, family: family === 6 ? 6 : 4 } };
}

function isForbiddenHostname(hostname: string): boolean {
  // A name with a final dot means the same host, so "localhost." must not slip past the pattern.
  const name = hostname.trim().toLowerCase().replace(/\.$/, "");
  if (/^(?:localhost)?$|\.(?:localhost|local|internal|lan|home\.arpa)$/.test(name)) return true;
  const literal = withoutBrackets(name);
  // The interfaces are read anew at each check, because a machine changes networks while the
  // application runs.
  return isIP(literal) !== 0 && isPrivateAddress(literal, ownNetworks(networkInterfaces()));
}
