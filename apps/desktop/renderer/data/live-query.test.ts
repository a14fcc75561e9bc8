/*
 * Drives LiveQuery through a transport whose answers are released by hand, so that events can be
 * placed before, between or after them. Starting a query stores its listener and, like each later
 * fetch, puts a resolver into the shared queue; answer() resolves the oldest and lets the promises
 * run. What is left in the queue shows whether a fetch is still outstanding. The last two tests
 * call mergePreservingIdentity directly, since snapshots depend on it to keep unchanged objects.
 */
import type { CoreEventKind, DomainEvent } from "@orvane/protocol/core-events";
import { type CoreResult, coreFailure } from "@orvane/protocol/core-protocol";
import { beforeEach, expect, test } from "vitest";
import { LiveQuery, type QueryName } from "./live-query.ts";
import { mergePreservingIdentity } from "./merge.ts";
import type { CoreTransport } from "./transport.ts";

let listener: (event: DomainEvent) => void;
let answers: ((result: CoreResult) => void)[];
let released: number;
const transport: CoreTransport = {
  query: () => new Promise((resolve) => answers.push(resolve)),
  subscribeAndQuery: async (_topics, _name, _params, given) => {
    listener = given;
    const result = await new Promise<CoreResult>((resolve) => answers.push(resolve));
    return {
      result,
      unsubscribe: () => {
        released += 1;
      },
    };
  },
  command: async () => coreFailure("internal", "x", "x"),
  subscribe: async () => () => undefined,
  pushAudio: () => undefined,
};
beforeEach(() => {
  answers = [];
  released = 0;
});

const success = (data: unknown, rev: number): CoreResult => ({ ok: true, data, rev });
const event = (rev: number, kind: CoreEventKind = "inbox_changed", payload: object = {}) =>
  ({ rev, topic: "inbox:w", kind, payload }) as DomainEvent;
/**
 * A timer runs only after the pending promise callbacks, so the query has handled an answer, and
 * sent any follow-up fetch, before the test goes on.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));
const answer = async (result: CoreResult) => {
  answers.shift()?.(result);
  await settle();
};
const start = (name: QueryName = "inbox.open") => {
  const query = new LiveQuery({ transport, topics: ["inbox:w"], name, params: {} });
  query.start();
  return query;
};

test("an event before the first answer fetches again only when the answer is older", async () => {
  const query = start();
  // The event at 5 is held, and the answer at 4 does not cover it, so one fetch starts. The event
  // at 7 then arrives during that fetch, and since the answer at 6 falls short of it, a second one
  // follows.
  listener(event(5));
  await answer(success("old", 4));
  expect(query.getSnapshot()).toMatchObject({ data: "old", isRefetching: true });
  listener(event(7));
  await answer(success("newer", 6));
  await answer(success("newest", 7));
  expect(query.getSnapshot()).toMatchObject({ data: "newest", rev: 7, isRefetching: false });
  expect(answers).toHaveLength(0);

  // Revision 7 is already shown, so an event with the same number is dropped without a fetch.
  listener(event(7));
  expect(answers).toHaveLength(0);
});

test("a missed change is asked for, though later news left the answer alone", async () => {
  const query = start("conv.open");
  listener(event(5, "outbox_changed"));
  // Neither the payload nor the data has a conversation id, so the two match and this event is
  // ignored. Were the revision to move to 6 for it, the fetch owed to the event at 5 would be
  // skipped.
  listener(event(6, "draft_changed"));
  await answer(success({ outbox: ["sending"] }, 4));
  await answer(success({ outbox: [] }, 6));
  expect(query.getSnapshot()).toMatchObject({ data: { outbox: [] }, rev: 6 });
});

test("an older answer never replaces newer data, and a failure keeps it", async () => {
  const query = start("workspace.getShell");
  await answer(success({ a: 1 }, 1));
  void query.refetch();
  await settle();
  // The event waits for the running fetch. Its answer at 3 is newer than the shown 1 and becomes
  // the base, onto which the event at 9 is replayed.
  listener(event(9, "shell_updated", { a: 2 }));
  await answer(success({ a: 1 }, 3));
  expect(query.getSnapshot()).toMatchObject({ data: { a: 2 }, rev: 9 });
  void query.refetch();
  await settle();
  await answer(coreFailure("internal", "down", "down"));
  expect(query.getSnapshot()).toMatchObject({
    status: "success",
    data: { a: 2 },
    error: { code: "down" },
  });
});

test("a change announced while a fetch fails is fetched once more", async () => {
  const query = start();
  listener(event(2));
  // The failure leaves the revision at 0, and the held event at 2 is above that, which is what
  // starts the second try.
  await answer(coreFailure("internal", "offline", "offline"));
  await answer(success("back", 2));
  expect(query.getSnapshot()).toMatchObject({ status: "success", data: "back", error: null });
  expect(answers).toHaveLength(0);
});

test("previews patch their own conversation, drafts leave it alone", async () => {
  const query = start("conv.open");
  await answer(success({ conv_stream_id: "session:a", streaming_preview: null }, 1));
  listener(event(2, "preview_snapshot", { convStreamId: "session:a", preview: { content: "hi" } }));
  // The draft event changes no data, yet it moves the revision from 2 to 3.
  listener(event(3, "draft_changed", { convStreamId: "session:a" }));
  expect(query.getSnapshot()).toMatchObject({
    rev: 3,
    data: { streaming_preview: { content: "hi" } },
  });
  expect(answers).toHaveLength(0);
});

test("what the host tells of its link to one workspace leaves those to others alone", async () => {
  const query = start("host.getStatus");
  const link = (workspace_id: string, state: string) => ({
    workspace_link: { workspace_id, state },
  });
  await answer(success(link("w1", "linked"), 1));
  // Both events have the kind that replaces the whole answer, so only the workspace id keeps the
  // status of w2 from overwriting that of w1.
  listener(event(2, "host_status_changed", link("w2", "off")));
  expect(query.getSnapshot().data).toEqual(link("w1", "linked"));
  listener(event(3, "host_status_changed", link("w1", "off")));
  expect(query.getSnapshot().data).toEqual(link("w1", "off"));
  expect(answers).toHaveLength(0);
});

test("a message that an event brings is put in, and asked for when one before it was missed", async () => {
  const query = start("conv.open");
  const [first, second, fourth] = ["1", "2", "4"].map((id) => ({ id }));
  // The outbox entry with local id 2 is the message about to arrive as id 2, so it has to leave
  // the outbox when that message is put in.
  const outbox = [{ local_id: "2" }, { local_id: "3" }];
  const shown = { conv_stream_id: "group:a", meta: null, has_older: false, outbox };
  await answer(success({ ...shown, messages: [first] }, 1));
  const convStreamId = "group:a";
  const message = { convStreamId, messages: [second], after: "1" };
  // The same message comes twice under two revisions and must still appear once.
  for (const rev of [2, 3]) listener(event(rev, "conversation_changed", message));
  expect(query.getSnapshot()).toMatchObject({
    data: { messages: [first, second], outbox: [{ local_id: "3" }] },
  });
  expect(answers).toHaveLength(0);
  // The event says its message follows 3, but the last one held is 2, so patching would leave a
  // gap and a fetch is queued instead.
  listener(event(4, "conversation_changed", { convStreamId, messages: [fourth], after: "3" }));
  await settle();
  expect(answers).toHaveLength(1);
});

test("a disposed query lets go at once, also of an answer still on its way", async () => {
  const query = start();
  // At this point the query has not yet been handed its unsubscribe function, so the release can
  // only happen when the late answer brings it.
  query.dispose();
  await answer(success("late", 1));
  expect(released).toBe(1);
  expect(query.getSnapshot().data).toBeUndefined();
});

test("what did not change keeps its identity, also when a list is reordered", () => {
  const [a, b] = [
    { id: "a", v: [1] },
    { id: "b", v: [2] },
  ];
  const old = { rows: [a, b], more: false };
  // The clone shares no reference with the original, so toBe passes only if the old object itself
  // is returned.
  const same = mergePreservingIdentity(old, structuredClone(old));
  expect(same).toBe(old);
  const next = mergePreservingIdentity(old, {
    rows: [
      { id: "b", v: [2] },
      { id: "a", v: [3] },
    ],
    more: false,
  });
  expect(next.rows[0]).toBe(b);
  expect(next.rows[1]).not.toBe(a);
});

test("what names one person twice keeps its identity", () => {
  // Both entries have the same id and differ only in start, so the id alone cannot tell them
  // apart.
  const mentions = [
    { id: "a", start: 0 },
    { id: "a", start: 9 },
  ];
  expect(mergePreservingIdentity(mentions, structuredClone(mentions))).toBe(mentions);
});
