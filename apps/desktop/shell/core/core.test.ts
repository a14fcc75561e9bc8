/*
 * Runs a core host over hand-written core functions and checks what reaches the host's callers and
 * listeners. openTestCore takes two objects here: the functions that play the core, and the host
 * callbacks being watched. The first test covers failures around events; the second follows
 * revision numbers, repeated settings and failure reports across a restart.
 */
import type { DomainEvent } from "@orvane/protocol/core-events";
import { afterEach, expect, test, vi } from "vitest";
import { openTestCore } from "../test-core.ts";

afterEach(() => void vi.restoreAllMocks());

const context = { windowId: "main", traceId: "t" };

test("a listener that fails costs no later event", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const heard: DomainEvent[] = [];
  // Replaced once the host subscribes through onEvent; from then on the test can send raw event
  // text as the core would.
  let say = (_text: string) => {};
  const queries: unknown[][] = [];
  const core = await openTestCore(
    {
      onEvent: (callback) => {
        say = callback;
      },
      // A rejected migration must not keep the query below from being answered.
      runStartupMigration: () => Promise.reject(new Error("old data is broken")),
      query: async (...args) => {
        queries.push(args);
        return '{"ok":true,"rev":1,"data":null}';
      },
    },
    {
      onDomainEvent(event) {
        if (event.kind === "inbox_changed") throw new Error("a listener broke");
        heard.push(event);
      },
    },
  );
  const events = ['{"kind":"inbox_changed","rev":2}', '{"kind":"list_changed","rev":3}'];
  for (const text of events) say(text);
  expect(await core.query(context, "inbox.open")).toMatchObject({ ok: true });
  expect(heard).toEqual([{ kind: "list_changed", rev: 3 }]);
  expect(queries).toEqual([[JSON.stringify(context), "inbox.open", "{}"]]);
});

test("a core that dies is replaced once: pages ask again, and get newer answers", async () => {
  const heard: DomainEvent[] = [];
  const failures: boolean[] = [];
  const languages: unknown[] = [];
  const core = await openTestCore(
    {
      // The promise for "slow" never settles, so kill finds a call still waiting and has to reject
      // it.
      query: async (_context, name) =>
        name === "slow" ? new Promise(() => undefined) : '{"ok":true,"rev":5,"data":null}',
      setSystemLanguages: (tags) => void languages.push(tags),
    },
    {
      onDomainEvent: (event) => void heard.push(event),
      onFailure: (_error, isOver) => void failures.push(isOver),
    },
  );
  core.setSystemLanguages(["ja"]);
  expect(await core.query(context, "inbox.open")).toMatchObject({ rev: 5 });
  const unanswered = core.query(context, "slow");
  core.kill(new Error("out of memory"));
  await expect(unanswered).rejects.toThrow("out of memory");
  // The first core reached 5, so the resync event's own 1 becomes 5 + 1 = 6, and the new core's 5
  // becomes 5 + 5 = 10.
  expect(await core.query(context, "inbox.open")).toMatchObject({ rev: 10 });
  expect(heard).toMatchObject([{ topic: "resync", rev: 6 }]);
  // Set once by the test, yet heard twice: the replacement core is given the languages again.
  expect(languages).toEqual([["ja"], ["ja"]]);
  core.kill(new Error("out of memory"));
  expect(failures).toEqual([false, true]);
});
