// The activity feed. Reading all of it marks only what the feed had shown.

import type { ActivityFeed, ActivityFilter } from "@orvane/protocol/records/activity";
import { type LatestActivity, latestActivity } from "../conversation/latest-activity.ts";
import { markRead } from "../conversation/read-marks.ts";
import { optionalText, wholeNumber } from "../input.ts";
import { requireRole } from "../workspace/access.ts";
import type { WebRequest, WebRoutes } from "./routes.ts";

/**
 * Both routes come through here, so the role is checked for reading and for marking alike. The
 * filter may stand in the query or in the body, and a value that isn't known counts as "all".
 */
function wanted({ call, workspaceId, query, body }: WebRequest): LatestActivity[] {
  requireRole(call.store, workspaceId, call.account.id);
  const asked = optionalText(query, "filter") ?? optionalText(body, "filter");
  const filter: ActivityFilter = asked === "unread" || asked === "related" ? asked : "all";
  return latestActivity(call.store, { accountId: call.account.id, workspaceId }, filter);
}

export const activityRoutes: WebRoutes = {
  "GET api/app/activity": (request): ActivityFeed => ({
    entries: wanted(request).map(({ entry }) => entry),
    snapshot: request.call.store.value<number>("SELECT coalesce(max(seq), 0) FROM messages") ?? 0,
  }),
  "POST api/app/activity/read": (request) => {
    const { call, body, changes } = request;
    // The `seq` that the feed gave out as its snapshot comes back as the bound for `markRead`:
    // with 40, a message numbered 41 that came meanwhile lies beyond it. Without a snapshot the
    // bound is 0.
    const upTo = wholeNumber(body, "snapshot") ?? 0;
    for (const { conversationId, entry } of wanted(request)) {
      if (entry.has_unread) markRead(call.store, call.account.id, conversationId, changes, upTo);
    }
    return {};
  },
};
