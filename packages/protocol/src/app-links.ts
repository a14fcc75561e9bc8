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

type LinkTarget =
  | { readonly kind: "unsupported"; readonly raw: string }
  | { readonly kind: "external_browser"; readonly url: string }
  | {
      readonly kind: "file_attachment";
      readonly filePath: string;
      readonly fileName?: string;
      readonly mode?: string;
    }
  | (PlaceInside & { readonly workspaceId: string | null });

type PlaceInside =
  | { readonly kind: "settings"; readonly tab: string; readonly computerId?: string }
  | {
      readonly kind: "conversation";
      readonly convStreamId: string;
      readonly messageId?: string;
      readonly threadRootId?: string;
    }
  | { readonly kind: "member_person"; readonly userId: string }
  | { readonly kind: "member_agent"; readonly agentId: string }
  | { readonly kind: "scheduled" }
  | { readonly kind: "marketplace"; readonly entryId?: string };

/**
 * Whether a link can open detached follows from its kind alone.
 */
export type ResolvedLink = LinkTarget & { readonly canOpenDetached: boolean };

const DETACHABLE = ["file_attachment", "conversation", "member_person", "member_agent"];

/**
 * Tested against the route without its workspace, so "/app/w/W1/admin" counts, too. The end of the
 * pattern keeps a longer name such as "/app/pricing-x" from matching.
 */
const outsideRoutes = /^\/app\/(?:connectors|pricing|checkout|admin)(?:\/|$)/;

export function resolveAppLink(
  text: string,
  currentWorkspaceId: string | null,
  settings: LinkSettings,
): ResolvedLink {
  const target = targetOf(text, currentWorkspaceId, settings);
  return { ...target, canOpenDetached: DETACHABLE.includes(target.kind) };
}

function targetOf(
  text: string,
  currentWorkspaceId: string | null,
  { baseOrigin, hosts }: LinkSettings,
): LinkTarget {
  const unsupported = { kind: "unsupported", raw: text } as const;
  const trimmed = text.trim();
  // Without a leading slash there is no base, so "app/chat" can't be parsed and is unsupported.
  // "//example.com/x" does get the base but keeps its own host, which the check of hosts below
  // sees.
  const base = trimmed.startsWith("/") ? baseOrigin : undefined;
  if (trimmed === "" || !URL.canParse(trimmed, base)) return unsupported;
  const url = new URL(trimmed, base);
  const outside = { kind: "external_browser", url: url.href } as const;
  if (url.protocol === "mailto:") return outside;
  if (!/^https?:$/.test(url.protocol)) return unsupported;
  // `host` includes a port unless it is the scheme's default, so "orvane.app:444" is not
  // "orvane.app" and goes to the browser.
  if (!hosts.includes(url.host)) return outside;

  // Drops slashes at the end. The lookbehind lets a match begin only at the first slash of a row,
  // which keeps the work linear for a long row that something else follows.
  const path = url.pathname.replace(/(?<!\/)\/+$/, "") || "/";
  const query = (name: string) => url.searchParams.get(name) ?? undefined;
  // The file's path stays percent-encoded, unlike the ids below.
  if (/^\/api\/(?:app\/files|storage\/file)\//.test(path))
    return {
      kind: "file_attachment",
      filePath: path,
      fileName: query("name"),
      mode: query("mode"),
    };
  try {
    const { route, workspaceId } = placeOf(path, currentWorkspaceId);
    const place = placeInside(route, query);
    return place ? { ...place, workspaceId } : outside;
  } catch {
    // A segment with a broken escape names nothing.
    return unsupported;
  }
}

/**
 * Takes the workspace out of the path, so that routes are matched in one form:
 * "/app/w/W1/chat/dm/U1" gives "W1" and "/app/chat/dm/U1". A path that names no workspace keeps
 * its form and belongs to the current one.
 */
function placeOf(path: string, currentWorkspaceId: string | null) {
  const [, workspace, rest = ""] = /^\/app\/w\/([^/]+)(\/.*)?$/.exec(path) ?? [];
  return workspace === undefined
    ? { workspaceId: currentWorkspaceId, route: path }
    : { workspaceId: decodeURIComponent(workspace), route: `/app${rest}` };
}

function placeInside(
  route: string,
  query: (name: string) => string | undefined,
): PlaceInside | undefined {
  if (outsideRoutes.test(route)) return undefined;
  const tab = query("settings");
  // An empty `settings` is passed over, and the route is then read as if it weren't there.
  if (tab && (route === "/app" || route === "/app/chat"))
    return { kind: "settings", tab, computerId: query("computer") };

  // Segments are split first and decoded afterwards, so "a%2Fb" remains one id, "a/b". A broken
  // escape throws here, which `targetOf` catches.
  const segments = (pattern: RegExp) => pattern.exec(route)?.slice(1).map(decodeURIComponent);
  const conversation = (convStreamId: string, threadRootId?: string): PlaceInside => ({
    kind: "conversation",
    convStreamId,
    messageId: query("msg"),
    threadRootId,
  });

  const group = segments(/^\/app\/chat\/group\/([^/]+)$/);
  if (group) {
    const thread = query("thread");
    // "G" with the thread "T" becomes "thread:G:T"; without a thread, or with an empty one, it is
    // "group:G".
    return conversation(thread ? `thread:${group[0]}:${thread}` : `group:${group[0]}`, thread);
  }
  const direct = segments(/^\/app\/chat\/dm\/([^/]+)$/);
  if (direct) return conversation(`direct:${direct[0]}`);
  // This pattern would also match the group and direct routes, so it has to come after them. Of
  // the two segments only the second names the session: "/app/chat/A/S" gives "session:S".
  const session = segments(/^\/app\/chat\/([^/]+)\/([^/]+)$/);
  if (session) return conversation(`session:${session[1]}`);

  const [userId] = segments(/^\/app\/members\/people\/([^/]+)$/) ?? [];
  if (userId) return { kind: "member_person", userId };
  // Only the exact name "api" is shut out. "people" without a further segment is an agent's id, as
  // the pattern for persons needs one more.
  const [agentId] = segments(/^\/app\/members\/(?!api$)([^/]+)$/) ?? [];
  if (agentId) return { kind: "member_agent", agentId };
  if (route === "/app/scheduled") return { kind: "scheduled" };
  if (route === "/app/agent-marketplace") return { kind: "marketplace", entryId: query("entry") };
  return undefined;
}
