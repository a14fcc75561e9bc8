// Live queries that views share: the same question asked twice is one query with
// one subscription. The last one to let go ends it a turn later, so that a view
// that takes over finds it running.

import type { CoreTopic } from "@orvane/protocol/core-events";
import { LiveQuery, type QueryName } from "./live-query.ts";
import { type CoreTransport, listen, onePerTransport, transportFor } from "./transport.ts";

export interface SharedQueryEntry {
  readonly key: string;
  /** The account that asks. */
  readonly scopeKey: string;
  readonly controller: LiveQuery;
  refs: number;
  /** The conversation that the core may close when nobody looks any more. */
  readonly closeConvStreamId?: string;
}

const entriesOf = onePerTransport(() => new Map<string, SharedQueryEntry>());

/**
 * Every query that runs, shared or not. All are asked again when the core says that events may have
 * been missed, which it may do as soon as the first one is on its way.
 */
export const liveQueriesOf = onePerTransport((transport) => {
  const live = new Set<LiveQuery>();
  listen(transport, ["resync"], ({ rev }) => {
    for (const query of live) void query.refetch(rev);
  });
  return live;
});

export function sharedQueryEntry(
  transport: CoreTransport,
  scopeKey: string,
  name: QueryName,
  params: object,
  topics: readonly CoreTopic[],
): SharedQueryEntry {
  const key = [scopeKey, name, JSON.stringify(params), topics.join("\0")].join("\x01");
  const entries = entriesOf(transport);
  const known = entries.get(key);
  if (known) return known;
  const { convStreamId } = params as { readonly convStreamId?: unknown };
  const closes = name === "conv.open" && typeof convStreamId === "string" && convStreamId !== "";
  const entry: SharedQueryEntry = {
    key,
    scopeKey,
    controller: new LiveQuery({ transport, topics: [...topics], name, params }),
    refs: 0,
    ...(closes && { closeConvStreamId: convStreamId }),
  };
  entries.set(key, entry);
  return entry;
}

export function acquireSharedQuery(transport: CoreTransport, entry: SharedQueryEntry): () => void {
  const entries = entriesOf(transport);
  const live = liveQueriesOf(transport);
  entry.refs += 1;
  if (entry.refs === 1) {
    if (!entries.has(entry.key)) entries.set(entry.key, entry);
    live.add(entry.controller);
    entry.controller.start();
  }
  return () => {
    entry.refs -= 1;
    if (entry.refs > 0) return;
    setTimeout(() => {
      if (entry.refs > 0 || !live.delete(entry.controller)) return;
      entry.controller.dispose();
      if (entries.get(entry.key) === entry) entries.delete(entry.key);
      closeUnseen(transport, entry);
    });
  };
}

/** Another account that has taken the page may show the same conversation, and goes on hearing of it. */
function closeUnseen(
  transport: CoreTransport,
  { scopeKey, closeConvStreamId: convStreamId }: SharedQueryEntry,
): void {
  if (convStreamId === undefined) return;
  const others = [...entriesOf(transport).values()];
  if (others.some((one) => one.refs > 0 && one.closeConvStreamId === convStreamId)) return;
  const opener = scopeKey === "" ? transport : transportFor(scopeKey, transport);
  void opener.command("conv.close", { convStreamId });
}
