// The service whose links lead into the application. It follows the account: a
// service of one's own has its own address.

import { type ResolvedLink, resolveAppLink } from "@orvane/protocol/app-links";
import { SERVICE_HOSTS, SERVICE_ORIGIN } from "@orvane/protocol/service";

let baseOrigin = SERVICE_ORIGIN;
let hosts = SERVICE_HOSTS;

export function setWebOrigin(origin?: string | null): void {
  const text = origin?.trim() ?? "";
  const parsed = URL.canParse(text) ? new URL(text) : undefined;
  const isOwn =
    parsed !== undefined && parsed.origin !== "null" && !SERVICE_HOSTS.includes(parsed.host);
  baseOrigin = isOwn ? parsed.origin : SERVICE_ORIGIN;
  hosts = isOwn ? [parsed.host] : SERVICE_HOSTS;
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
