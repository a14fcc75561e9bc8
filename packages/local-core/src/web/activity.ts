import type { InboxRow } from "../../../../apps/desktop/shared/records/inbox.ts";
import * as inbox from "../operations/inbox.ts";
import { markRead } from "../unread.ts";
import type { WebRequest, WebRoutes } from "./routes.ts";

function identity(row: InboxRow) {
  switch (row.kind) {
    case "session":
      return {
        id: row.session_id,
        source: row.agent.name,
        avatar: row.agent.avatar,
        title: row.title ?? "",
      };
    case "direct":
      return { id: row.direct_id, source: row.peer.name, avatar: row.peer.image, title: "" };
    case "group":
      return { id: row.group_id, source: row.name, avatar: row.avatar, title: "" };
  }
}

function entriesOf({ call, workspaceId, query, body }: WebRequest) {
  const { rows } = inbox.open(call, { workspaceId }) as { rows: readonly InboxRow[] };
  const filter = query.filter ?? body.filter;
  return rows
    .filter(
      ({ unread, kind, preview }) =>
        preview !== "" &&
        (filter !== "unread" || unread) &&
        (filter !== "related" || kind !== "group"),
    )
    .sort((left, right) => right.last_activity_at - left.last_activity_at)
    .map((row) => {
      const facts = identity(row);
      return {
        key: `${row.kind}:${facts.id}`,
        kind: row.kind,
        ...facts,
        updated_at: row.last_activity_at,
        title_error: null,
        preview: row.preview,
        preview_error: null,
        preview_sender: row.kind === "group" ? (row.preview_sender?.name ?? "") : "",
        preview_entities: [],
        has_unread: row.unread,
        unread_count: row.unread ? 1 : 0,
      };
    });
}

export const activityRoutes: WebRoutes = {
  "GET api/app/activity": (request) => ({
    entries: entriesOf(request),
    snapshot: request.call.core.revision,
  }),
  "POST api/app/activity/read": (request) => {
    const { call, changes } = request;
    for (const { key, has_unread } of entriesOf(request)) {
      if (has_unread) markRead(call.core, call.account.id, key, changes);
    }
    return {};
  },
};
