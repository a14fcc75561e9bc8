// The activity feed. Reading all of it marks only what the feed had shown.

import type { ActivityFeed, ActivityFilter } from "@orvane/protocol/records/activity";
import { type LatestActivity, latestActivity } from "../conversation/latest-activity.ts";
import { markRead } from "../conversation/read-marks.ts";
import { optionalText, type Unchecked, wholeNumber } from "../input.ts";
import { requireRole } from "../workspace/access.ts";
import type { WebHandlers, WebRequest } from "./web-request.ts";

function wanted(
  { call, workspaceId }: WebRequest,
  asked: Unchecked<{ readonly filter: ActivityFilter }>,
): LatestActivity[] {
  requireRole(call.store, workspaceId, call.account.id);
  const name = optionalText(asked, "filter");
  const filter: ActivityFilter = name === "unread" || name === "related" ? name : "all";
  return latestActivity(call.store, { accountId: call.account.id, workspaceId }, filter);
}

export const activityRoutes = {
  "GET /api/app/activity": (request): ActivityFeed => ({
    entries: wanted(request, request.query).map(({ entry }) => entry),
    snapshot: request.call.store.value<number>("SELECT coalesce(max(seq), 0) FROM messages") ?? 0,
  }),
  "POST /api/app/activity/read": (request) => {
    const { call, body, changes } = request;
    const upTo = wholeNumber(body, "snapshot") ?? 0;
    for (const { conversationId, entry } of wanted(request, body)) {
      if (entry.has_unread) markRead(call.store, call.account.id, conversationId, changes, upTo);
    }
    return {};
  },
} satisfies Partial<WebHandlers>;
