// Events say what is new, so that the many who show something needn't ask for all of it
// again. Whoever holds an answer puts the news in; what comes out is what they would be given
// if they asked.

import { withConversationNews } from "./conversation-news.ts";
import type { DomainEvent } from "./core-events.ts";
import type { PageQueries } from "./core-operations.ts";
import { withInboxNews, withMember } from "./list-news.ts";

/** Undefined when the event doesn't say it all: then the query has to be asked again. */
export function withNews(name: string, data: unknown, { kind, payload }: DomainEvent): unknown {
  if (name === "conv.open" && kind === "conversation_changed") {
    const snapshot = data as PageQueries["conv.open"]["answer"];
    return payload.convStreamId === snapshot.conv_stream_id
      ? withConversationNews(snapshot, payload)
      : undefined;
  }
  if (name === "inbox.open" && kind === "inbox_changed" && isNews(payload))
    return withInboxNews(data as PageQueries["inbox.open"]["answer"], payload);
  if (name === "members.get" && kind === "members_changed" && isNews(payload)) {
    const { members } = data as PageQueries["members.get"]["answer"];
    return { members: withMember(members, payload.member) };
  }
  return undefined;
}

/** Older cores, and changes of many kinds at once, say no more than that something changed. */
function isNews<Payload extends object>(
  payload: Payload,
): payload is Exclude<Payload, Readonly<Record<string, never>>> {
  return Object.keys(payload).length > 0;
}
