// The activity feed. Reading all of it leaves unread what came after it was shown.

import type { ActivityFeed, ActivityFilter } from "@orvane/protocol/records/activity";
import { type LatestActivity, latestActivity } from "../conversation/latest-activity.ts";
import { markRead, unreadConversations } from "../conversation/read-marks.ts";
import { optionalText, type Unchecked, wholeNumber } from "../input.ts";
import { requireRole } from "../workspace/access.ts";
import type { WebHandlers, WebRequest } from "./web-request.ts";

type Asked = Unchecked<{ readonly filter: ActivityFilter }>;

function filterOf(asked: Asked): ActivityFilter {
  const name = optionalText(asked, "filter");
  return name === "unread" || name === "related" ? name : "all";
}

function wanted({ call, workspaceId }: WebRequest, asked: Asked): LatestActivity[] {
  requireRole(call.store, workspaceId, call.account.id);
  const reader = { accountId: call.account.id, workspaceId };
  return latestActivity(call.store, reader, filterOf(asked));
}

/** The feed ends somewhere. What is unread behind its end is part of all of it, too. */
function unreadIn(request: WebRequest & { readonly body: Asked }): Iterable<string> {
  const { call, workspaceId, body } = request;
  if (filterOf(body) !== "related")
    return unreadConversations(call.store, call.account.id, workspaceId);
  const unread = wanted(request, body).filter(({ entry }) => entry.has_unread);
  return new Set(unread.map(({ conversationId }) => conversationId));
}

export const activityRoutes = {
  "GET /api/app/activity": (request): ActivityFeed => ({
    entries: wanted(request, request.query).map(({ entry }) => entry),
    snapshot: request.call.store.value<number>("SELECT coalesce(max(seq), 0) FROM messages") ?? 0,
  }),
  "POST /api/app/activity/read": (request) => {
    const { call, workspaceId, body, changes } = request;
    requireRole(call.store, workspaceId, call.account.id);
    const upTo = wholeNumber(body, "snapshot") ?? 0;
    for (const id of unreadIn(request)) markRead(call.store, call.account.id, id, changes, upTo);
    return {};
  },
} satisfies Partial<WebHandlers>;
