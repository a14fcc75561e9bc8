// Accounts are connected on a page in the person's browser. Pages name it by its address
// at the service; the shell has the core show its own page in that one's place.

import { SERVICE_ORIGIN } from "./service.ts";

export interface ConnectPage {
  /** The service whose page it is. */
  readonly origin: string;
  readonly workspaceId: string;
  /** What to connect; without it, the person chooses there. */
  readonly connector?: string;
  /** The teammate's request that this answers. */
  readonly request?: string;
}

export function connectPageAddress(
  { workspaceId, ...query }: Omit<ConnectPage, "origin">,
  origin = SERVICE_ORIGIN,
): string {
  const place = `${origin.replace(/\/+$/, "")}/app/w/${encodeURIComponent(workspaceId)}`;
  return `${place}/connectors/open?${new URLSearchParams(query)}`;
}

export function readConnectPage(address: string): ConnectPage | undefined {
  if (!URL.canParse(address)) return undefined;
  const { origin, pathname, searchParams } = new URL(address);
  const [, workspace] = /^\/app\/w\/([^/%]+)\/connectors\/open$/.exec(pathname) ?? [];
  if (workspace === undefined) return undefined;
  const [connector, request] = [searchParams.get("connector"), searchParams.get("request")];
  return {
    origin,
    workspaceId: workspace,
    ...(connector && { connector }),
    ...(request && { request }),
  };
}
