// The service whose links lead into the application. It follows the account: a
// service of one's own has its own address.

import { type ResolvedLink, resolveAppLink } from "@orvane/protocol/app-links";

export const DEFAULT_WEB_ORIGIN = "https://orvane.app";
const builtInOrigins = [DEFAULT_WEB_ORIGIN, "https://www.orvane.app"];
/** The hosts of the service itself, whichever the account uses. */
export const serviceHosts: readonly string[] = builtInOrigins.map((origin) => new URL(origin).host);

let baseOrigin = DEFAULT_WEB_ORIGIN;
let hosts: readonly string[] = serviceHosts;

export function setWebOrigin(origin?: string | null): void {
  const text = origin?.trim() ?? "";
  const parsed = URL.canParse(text) ? new URL(text) : undefined;
  const isOwn =
    parsed !== undefined && parsed.origin !== "null" && !builtInOrigins.includes(parsed.origin);
  baseOrigin = isOwn ? parsed.origin : DEFAULT_WEB_ORIGIN;
  hosts = isOwn ? [parsed.host] : serviceHosts;
}

export function webOrigin(): string {
  return baseOrigin;
}

export function isOwnHost(host: string): boolean {
  return hosts.includes(host);
}

export function resolveLink(text: string, workspaceId: string | null | undefined): ResolvedLink {
  return resolveAppLink(text, workspaceId ?? null, { baseOrigin, hosts });
}
