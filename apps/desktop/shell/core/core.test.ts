import type { DomainEvent } from "@orvane/protocol/core-events";
import { afterEach, expect, test, vi } from "vitest";
import { coreOptions, openTestCore } from "../test-core-module.ts";
import { createFallbackCore } from "./fallback-core.ts";
import { openCoreHost } from "./open-core-host.ts";

afterEach(() => void vi.restoreAllMocks());

const context = { windowId: "main", traceId: "t" };

test("broken events and a failing listener cost no later event", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const heard: DomainEvent[] = [];
  let say = (_text: string) => {};
  const queries: string[][] = [];
  const core = await openTestCore(
    {
      onEvent: (callback) => {
        say = callback;
      },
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
  for (const text of ["", "{", ...events]) say(text);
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
  expect(await core.query(context, "inbox.open")).toMatchObject({ rev: 10 });
  expect(heard).toMatchObject([{ topic: "resync", rev: 6 }]);
  expect(languages).toEqual([["ja"], ["ja"]]);
  core.kill(new Error("out of memory"));
  expect(failures).toEqual([false, true]);
});

test("only without its module a development build takes the small core", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const missing = { modulePath: null, developmentCoreWanted: false };
  const core = await openCoreHost(coreOptions(), missing);
  expect(await core.query(context, "auth.getBootstrap")).toMatchObject({ rev: 1 });
  const packaged = coreOptions({ packaged: true });
  await expect(openCoreHost(packaged, missing)).rejects.toThrow("desktop-napi binary not found");
});

test("the small core counts its revisions and resolves the language afresh", async () => {
  const heard: DomainEvent[] = [];
  const core = createFallbackCore(
    coreOptions({ onDomainEvent: (event) => void heard.push(event) }),
  );
  const revs: unknown[] = [];
  const run = async (name: string, args: object) => {
    const result = await core.command(context, name, args);
    revs.push(result.ok && result.rev);
  };
  await run("auth.setPendingInviteCode", { code: "x" });
  await run("settings.setAppearance", { theme: "dark" });
  await run("settings.setAppearance", { locale: "system" });
  expect([revs, heard.map(({ rev }) => rev)]).toEqual([[2, 3, 5], [4]]);
  core.setSystemLanguages(["ja-JP"]);
  expect(await core.query(context, "settings.getLanguage")).toMatchObject({
    data: { preference: "system", locale: "ja", launch_locale: "en" },
  });
  expect(await core.command(context, "conv.sendMessage")).toMatchObject({
    error: { category: "internal", code: "NATIVE_CORE_REQUIRED" },
  });
});
