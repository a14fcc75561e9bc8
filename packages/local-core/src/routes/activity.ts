// The activity feed. Reading all of it leaves unread what came after it was shown.

import type { ActivityFeed } from "@orvane/protocol/records/activity";
import { latestActivity, unreadStreams } from "../conversation/latest-activity.ts";
import { markRead } from "../conversation/read-marks.ts";
import { wholeNumber } from "../input.ts";
import { requireRole } from "../workspace/access.ts";
import type { WebHandlers, WebRequest } from "./web-request.ts";

function readerOf({ call, workspaceId }: WebRequest) {
  requireRole(call.store, workspaceId, call.account.id);
  return { accountId: call.account.id, workspaceId };
}

export const activityRoutes = {
  "GET /api/app/activity": (request): ActivityFeed => ({
    entries: latestActivity(request.call.store, readerOf(request), request.query.filter ?? "all"),
    snapshot: request.call.store.value<number>("SELECT coalesce(max(seq), 0) FROM messages") ?? 0,
  }),
  "POST /api/app/activity/read": (request) => {
    const { body, changes } = request;
    const { store } = request.call;
    const reader = readerOf(request);
    const upTo = wholeNumber(body, "snapshot") ?? 0;
    // The feed ends somewhere. What is unread behind its end is part of all of it, too.
    const filter = body.filter === "related" ? "related" : "all";
    for (const id of unreadStreams(store, reader, filter))
      markRead(store, reader.accountId, id, changes, upTo);
  },
} satisfies Partial<WebHandlers>;
