// What a link means to the application: a conversation, a person, a file … or
// nothing that it could show itself. Never fails.

import { SERVICE_HOSTS, SERVICE_ORIGIN } from "./service.ts";

export interface LinkSettings {
  /** Links that begin with "/" are read against it. */
  readonly baseOrigin: string;
  /** The hosts whose links lead into the application. */
  readonly hosts: readonly string[];
}

/** The service's own addresses, which hold until an account names others. */
export const serviceLinks: LinkSettings = {
  baseOrigin: SERVICE_ORIGIN,
  hosts: SERVICE_HOSTS,
};

/** The system opens links with this scheme with the application. */
export const linkScheme = (stage: string) =>
  stage === "dev" ? "orvane-desktop-dev" : "orvane-desktop";

interface InWorkspace {
  readonly workspaceId: string | null;
}

export type ResolvedLink =
  | { readonly kind: "unsupported"; readonly canOpenDetached: false; readonly raw: string }
  | { readonly kind: "external_browser"; readonly canOpenDetached: false; readonly url: string }
  | {
      readonly kind: "file_attachment";
      readonly canOpenDetached: true;
      readonly filePath: string;
      readonly fileName?: string;
      readonly mode?: string;
    }
  | ({
      readonly kind: "settings";
      readonly canOpenDetached: false;
      readonly tab: string;
      readonly computerId?: string;
    } & InWorkspace)
  | ({
      readonly kind: "conversation";
      readonly canOpenDetached: true;
      readonly convStreamId: string;
      readonly messageId?: string;
      readonly threadRootId?: string;
    } & InWorkspace)
  | ({
      readonly kind: "member_person";
      readonly canOpenDetached: true;
      readonly userId: string;
    } & InWorkspace)
  | ({
      readonly kind: "member_agent";
      readonly canOpenDetached: true;
      readonly agentId: string;
    } & InWorkspace)
  | ({ readonly kind: "scheduled"; readonly canOpenDetached: false } & InWorkspace)
  | ({
      readonly kind: "marketplace";
      readonly canOpenDetached: false;
      readonly entryId?: string;
    } & InWorkspace);

const outsideRoutes = /^\/app\/(?:connectors|pricing|checkout|admin)(?:\/|$)/;

export function resolveAppLink(
  text: string,
  currentWorkspaceId: string | null,
  { baseOrigin, hosts }: LinkSettings,
): ResolvedLink {
  const unsupported: ResolvedLink = { kind: "unsupported", canOpenDetached: false, raw: text };
  const trimmed = text.trim();
  const base = trimmed.startsWith("/") ? baseOrigin : undefined;
  if (trimmed === "" || !URL.canParse(trimmed, base)) return unsupported;
  const url = new URL(trimmed, base);
  const outside: ResolvedLink = { kind: "external_browser", canOpenDetached: false, url: url.href };
  if (url.protocol === "mailto:") return outside;
  if (!/^https?:$/.test(url.protocol)) return unsupported;
  if (!hosts.includes(url.host)) return outside;

  const path = url.pathname.replace(/(?<!\/)\/+$/, "") || "/";
  const query = (name: string) => url.searchParams.get(name) ?? undefined;
  if (/^\/api\/(?:app\/files|storage\/file)\//.test(path)) {
    const fileName = query("name");
    const mode = query("mode");
    return {
      kind: "file_attachment",
      canOpenDetached: true,
      filePath: path,
      ...(fileName !== undefined && { fileName }),
      ...(mode !== undefined && { mode }),
    };
  }
  try {
    const place = placeOf(path, currentWorkspaceId);
    return targetOf(place.route, place.workspaceId, query) ?? outside;
  } catch {
    // A segment with a broken escape names nothing.
    return unsupported;
  }
}

function placeOf(path: string, currentWorkspaceId: string | null) {
  const [, workspace, rest = ""] = /^\/app\/w\/([^/]+)(\/.*)?$/.exec(path) ?? [];
  return workspace === undefined
    ? { workspaceId: currentWorkspaceId, route: path }
    : { workspaceId: decodeURIComponent(workspace), route: `/app${rest}` };
}

function targetOf(
  route: string,
  workspaceId: string | null,
  query: (name: string) => string | undefined,
): ResolvedLink | undefined {
  if (outsideRoutes.test(route)) return undefined;
  const tab = query("settings");
  if (tab && (route === "/app" || route === "/app/chat")) {
    const computerId = query("computer");
    return {
      kind: "settings",
      canOpenDetached: false,
      workspaceId,
      tab,
      ...(computerId !== undefined && { computerId }),
    };
  }

  const segments = (pattern: RegExp) => pattern.exec(route)?.slice(1).map(decodeURIComponent);
  const conversation = (convStreamId: string, threadRootId?: string): ResolvedLink => {
    const messageId = query("msg");
    return {
      kind: "conversation",
      canOpenDetached: true,
      workspaceId,
      convStreamId,
      ...(messageId !== undefined && { messageId }),
      ...(threadRootId !== undefined && { threadRootId }),
    };
  };

  const group = segments(/^\/app\/chat\/group\/([^/]+)$/);
  if (group) {
    const thread = query("thread");
    return conversation(thread ? `thread:${group[0]}:${thread}` : `group:${group[0]}`, thread);
  }
  const direct = segments(/^\/app\/chat\/dm\/([^/]+)$/);
  if (direct) return conversation(`direct:${direct[0]}`);
  const session = segments(/^\/app\/chat\/([^/]+)\/([^/]+)$/);
  if (session) return conversation(`session:${session[1]}`);

  const [userId] = segments(/^\/app\/members\/people\/([^/]+)$/) ?? [];
  if (userId) return { kind: "member_person", canOpenDetached: true, workspaceId, userId };
  const [agentId] = segments(/^\/app\/members\/(?!api$)([^/]+)$/) ?? [];
  if (agentId) return { kind: "member_agent", canOpenDetached: true, workspaceId, agentId };
  if (route === "/app/scheduled") return { kind: "scheduled", canOpenDetached: false, workspaceId };
  if (route === "/app/agent-marketplace") {
    const entryId = query("entry");
    return {
      kind: "marketplace",
      canOpenDetached: false,
      workspaceId,
      ...(entryId !== undefined && { entryId }),
    };
  }
  return undefined;
}
