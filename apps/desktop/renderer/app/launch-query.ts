// What the shell asked this page to be, in its address. Read once.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";

export interface LaunchQuery {
  readonly surface: string;
  /** Whose conversation a window of its own shows. */
  readonly accountKey: string | null;
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId | null;
  /** The name of what a window of its own shows, until the page knows that itself. */
  readonly title: string | null;
}

const CONVERSATION_ROUTE = "/conv/";

export function readLaunchQuery(
  search = typeof window === "undefined" ? "" : window.location.search,
): LaunchQuery {
  const parameters = new URLSearchParams(search);
  const route = parameters.get("route") ?? "";
  return {
    surface: parameters.get("surface") ?? "main",
    accountKey: parameters.get("account"),
    workspaceId: parameters.get("workspaceId") ?? "",
    convStreamId: route.startsWith(CONVERSATION_ROUTE)
      ? decode(route.slice(CONVERSATION_ROUTE.length))
      : null,
    title: parameters.get("title"),
  };
}

function decode(text: string): string | null {
  try {
    return decodeURIComponent(text) || null;
  } catch {
    return null;
  }
}
