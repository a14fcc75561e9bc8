/*
 * Runs shared queries against a fake transport that writes subscriptions, their ends and commands
 * to a log, so that the tests can check what reached the core and in which order. Each test gets a
 * new transport, and with it a new set of shared entries, as these are kept per transport.
 * Releases take effect only a timer turn later, which is why the tests await `turn` before they
 * read the log.
 */
import type { CoreResult } from "@orvane/protocol/core-protocol";
import { beforeEach, expect, test, vi } from "vitest";
import { askForWindow } from "./preload.ts";
import { acquireSharedQuery, liveQueriesOf, sharedQueryEntry } from "./shared-queries.ts";
import type { CoreTransport } from "./transport.ts";

const answer: CoreResult = { ok: true, rev: 1, data: "data" };
/**
 * Five milliseconds outlast the timer without delay in which a last release ends its query.
 */
const turn = () => new Promise((resolve) => setTimeout(resolve, 5));

let log: string[];
let transport: CoreTransport;
beforeEach(() => {
  log = [];
  transport = {
    query: async () => answer,
    command: async (name, params, forAccount) => {
      // The cast holds because the command expected in these tests, conv.close, carries a
      // convStreamId.
      log.push(`${name} ${(params as { convStreamId: string }).convStreamId} for ${forAccount}`);
      return answer;
    },
    subscribeAndQuery: async (_topics, name) => {
      log.push(`subscribe ${name}`);
      return { result: answer, unsubscribe: () => log.push(`unsubscribe ${name}`) };
    },
    subscribe: async () => () => undefined,
    pushAudio: () => undefined,
  };
});

const entryOf = (params: Readonly<Record<string, unknown>>, scope = "account") =>
  sharedQueryEntry(transport, scope, "conv.open", params, ["conv:a"]);

test("two views of a conversation share it, and it is closed once the last is gone", async () => {
  const first = acquireSharedQuery(transport, entryOf({ convStreamId: "a" }));
  const second = acquireSharedQuery(transport, entryOf({ convStreamId: "a" }));
  await turn();
  first();
  await turn();
  // The first release only takes the count from 2 to 1, so no timer is set.
  expect(log).toEqual(["subscribe conv.open"]);
  second();
  await turn();
  // The query is disposed of before the conversation is closed, and the log shows that order.
  expect(log).toEqual(["subscribe conv.open", "unsubscribe conv.open", "conv.close a for account"]);
  expect(liveQueriesOf(transport).size).toBe(0);
});

test("a view that takes over in the same turn finds the query running", async () => {
  const entry = entryOf({ convStreamId: "a" });
  // Acquired and released at once: the count is 0 when the timer is set, but back at 1 when it
  // runs, so the query lives on. The second start must not subscribe again.
  acquireSharedQuery(transport, entry)();
  const release = acquireSharedQuery(transport, entryOf({ convStreamId: "a" }));
  await turn();
  expect(log).toEqual(["subscribe conv.open"]);

  release();
  await turn();
  // Whoever kept the entry starts it again, and shows what it had meanwhile.
  acquireSharedQuery(transport, entry);
  // The entry left the map with its last release, but its controller kept the data. Acquiring it
  // puts the same object back, which the next line finds.
  expect(entry.controller.getSnapshot()).toMatchObject({ status: "success", data: "data" });
  expect(entryOf({ convStreamId: "a" })).toBe(entry);
});

test("an account that takes the page keeps open what it shows as well", async () => {
  const left = acquireSharedQuery(transport, entryOf({ convStreamId: "a" }));
  const taken = acquireSharedQuery(transport, entryOf({ convStreamId: "a" }, "other"));
  left();
  await turn();
  // Only closings are looked at, since the first account's own subscription does end here.
  expect(log.filter((line) => line.startsWith("conv.close"))).toEqual([]);
  taken();
  await turn();
  expect(log.at(-1)).toBe("conv.close a for other");
});

test("accounts never share, and what names no conversation closes none", async () => {
  expect(entryOf({ convStreamId: "a" }, "other")).not.toBe(entryOf({ convStreamId: "a" }));
  // An empty id leaves closeConvStreamId unset, so the query ends without a conv.close.
  acquireSharedQuery(transport, entryOf({ convStreamId: "" }))();
  await turn();
  expect(log).toEqual(["subscribe conv.open", "unsubscribe conv.open"]);
});

test("what a window asked for first ends once another account has the page", async () => {
  askForWindow(transport, "ann", "detached", "w1", "session:a");
  // Nothing is released by hand: asking for another account is what ends Ann's query.
  askForWindow(transport, "ben", "detached", "w2", "session:b");
  await turn();
  // Should Ann come back, what she shows is asked for anew: nobody told of it meanwhile.
  expect(log.filter((line) => line.startsWith("conv.close"))).toEqual([
    "conv.close session:a for ann",
  ]);
});

test("a service that connects before the page is drawn has its first answers asked anew", async () => {
  const asked = vi.spyOn(transport, "query");
  const heard = vi.spyOn(transport, "subscribe");
  askForWindow(transport, "ann", "detached", "w1", "session:a");
  const event = { rev: 2, topic: "resync", kind: "connected", payload: {} } as const;
  // Plays the core: the fake never sends events, so the listener that was handed to `subscribe` is
  // called directly. The spies have to be in place before the window is asked for, or that call
  // would be missed.
  for (const [topics, hear] of heard.mock.calls) if (topics.includes("resync")) hear(event);
  await turn();
  expect(asked).toHaveBeenCalledWith("conv.open", { workspaceId: "w1", convStreamId: "session:a" });
});
