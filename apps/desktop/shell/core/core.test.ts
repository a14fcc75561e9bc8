import type { DomainEvent } from "@orvane/protocol/core-protocol";
import { afterEach, expect, test, vi } from "vitest";
import type { CoreHostOptions } from "./core-host.ts";
import { createFallbackCore } from "./fallback-core.ts";
import { type NativeCore, startNativeCore } from "./native-core.ts";
import { openCoreHost } from "./open-core-host.ts";

afterEach(() => void vi.restoreAllMocks());

const context = { windowId: "main", traceId: "t" };
function optionsHearing(
  heard: DomainEvent[],
  change: Partial<CoreHostOptions> = {},
): CoreHostOptions {
  return {
    businessDataDir: "/data",
    logsDir: "/logs",
    stage: "dev",
    version: "1.0.0",
    packaged: false,
    systemLanguages: ["en"],
    crashReporting: null,
    analytics: null,
    onDomainEvent: (event) => void heard.push(event),
    ...change,
  };
}

test("broken events and a failing listener cost no later event", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const heard: DomainEvent[] = [];
  let say = (_text: string) => {};
  const queries: string[][] = [];
  const native = {
    onEvent: (callback: typeof say) => {
      say = callback;
    },
    runStartupMigration: () => Promise.reject(new Error("old data is broken")),
    query: async (...args: string[]) => {
      queries.push(args);
      return '{"ok":true,"rev":1,"data":null}';
    },
  } as unknown as NativeCore;
  const options = optionsHearing(heard, {
    onDomainEvent(event) {
      if (event.kind === "fails") throw new Error("a listener broke");
      heard.push(event);
    },
  });
  const core = await startNativeCore(options, { createCore: async () => native }, "test");
  for (const text of ["", "{", '{"kind":"fails"}', '{"kind":"good"}']) say(text);
  expect(heard).toEqual([{ kind: "good" }]);
  expect(await core.query(context, "inbox.open")).toMatchObject({ ok: true });
  expect(queries).toEqual([[JSON.stringify(context), "inbox.open", "{}"]]);
});

test("without its module a development build goes on, and a packaged one fails", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const missing = { modulePath: null, developmentCoreWanted: false };
  const core = await openCoreHost(optionsHearing([]), missing);
  expect(await core.query(context, "auth.getBootstrap")).toMatchObject({ rev: 1 });
  const packaged = optionsHearing([], { packaged: true });
  await expect(openCoreHost(packaged, missing)).rejects.toThrow("desktop-napi binary not found");
});

test("the small core counts its revisions and resolves the language afresh", async () => {
  const heard: DomainEvent[] = [];
  const core = createFallbackCore(optionsHearing(heard));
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
