// Events say what is new, so that the many who show something needn't ask for all of it
// again. Whoever holds an answer puts the news in; what comes out is what they would be given
// if they asked.

import { withConversationNews } from "./conversation-news.ts";
import type { DomainEvent } from "./core-events.ts";
import type { PageQueries } from "./core-operations.ts";
import { withInboxNews, withMember } from "./list-news.ts";

type PutIn<Name extends keyof PageQueries> = (
  answer: PageQueries[Name]["answer"],
  event: DomainEvent,
) => PageQueries[Name]["answer"] | undefined;

const putIn = {
  "conv.open": (snapshot, { kind, payload }) =>
    kind === "conversation_changed" && payload.convStreamId === snapshot.conv_stream_id
      ? withConversationNews(snapshot, payload)
      : undefined,
  "inbox.open": (inbox, { kind, payload }) =>
    kind === "inbox_changed" && isNews(payload) ? withInboxNews(inbox, payload) : undefined,
  "members.get": ({ members }, { kind, payload }) =>
    kind === "members_changed" && isNews(payload)
      ? { members: withMember(members, payload.member) }
      : undefined,
} satisfies { readonly [Name in keyof PageQueries]?: PutIn<Name> };

/** The queries whose answers news are put into. */
export type QueryWithNews = keyof typeof putIn;

const hasNews = (name: string): name is QueryWithNews => Object.hasOwn(putIn, name);

/** Undefined when the event doesn't say it all: then the query has to be asked again. */
export function withNews(name: string, data: unknown, event: DomainEvent): unknown {
  return hasNews(name) ? (putIn[name] as PutIn<QueryWithNews>)(data as never, event) : undefined;
}

/** Older cores, and changes of many kinds at once, say no more than that something changed. */
function isNews<Payload extends object>(
  payload: Payload,
): payload is Exclude<Payload, Readonly<Record<string, never>>> {
  return Object.keys(payload).length > 0;
}
