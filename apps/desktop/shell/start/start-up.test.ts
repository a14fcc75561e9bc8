import { statSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { MemoryHost } from "../../platform/memory-host.ts";
import { testFolder } from "../test-folder.ts";
import { resolveStage } from "./identity.ts";
import { startApplication } from "./start-up.ts";

// A thread runs what was built, and here is only the source.
vi.mock("./open-core.ts", async () => {
  const { silentCore } = await import("../test-core.ts");
  return { openCore: () => silentCore };
});

afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

test.each([["--inspect=0.0.0.0:9229"], ["-Inspect-brk"], ["--remote-debugging-port=9222"]])(
  "a packaged build refuses %s, and names only the switch",
  async (argument) => {
    const error = vi.spyOn(console, "error").mockReturnValue();
    const host = new MemoryHost({ packaged: true, argv: ["x--inspect", argument] });
    await expect(startApplication(host)).rejects.toThrow("code 1");
    const [name] = argument.split("=");
    expect(error.mock.calls).toEqual([[`[Main] refusing to start with ${name}`]]);
  },
);

test("a packaged build refuses an inspector from the environment, and knows one stage", async () => {
  const error = vi.spyOn(console, "error").mockReturnValue();
  vi.stubEnv("NODE_OPTIONS", '--max-old-space-size=500 "--inspect"');
  vi.stubEnv("ORVANE_STAGE", "dev");
  await expect(startApplication(new MemoryHost({ packaged: true }))).rejects.toThrow("code 1");
  expect(error.mock.calls).toEqual([["[Main] refusing to start with --inspect"]]);
  expect(resolveStage({ packaged: true })).toBe("prod");
});

test("the application starts with a window, and follows links that later starts bring", async () => {
  const appData = testFolder();
  const { paths } = new MemoryHost().app;
  const host = new MemoryHost({ paths: { ...paths, appData } });
  await startApplication(host);
  const [window] = host.opened;
  window?.readyToShow.fire();
  expect(host.linkSchemes).toEqual(["orvane-desktop-dev"]);
  if (process.platform !== "win32") {
    expect(statSync(join(appData, "app.orvane.desktop.dev")).mode & 0o777).toBe(0o700);
  }
  await window?.page.call("core:subscribe", [["navigation"]]);
  host.laterStart.fire(["--new", "orvane-desktop://app/w/W?settings=profile"]);
  host.laterStart.fire([]);
  expect(window?.page.sent.map(({ data }) => data[0])).toMatchObject([
    { payload: { workspaceId: "W", settingsTab: "profile" } },
  ]);
  expect(window?.page.navigate("https://orvane.app/pricing")).toBe(false);
  expect(window?.page.navigate("file:///etc/passwd")).toBe(false);
  expect(host.handedOver).toEqual(["https://orvane.app/pricing"]);
  window?.close();
  expect(host.exitCode).toBe(0);
});

test("a later start brings the main window back, be it minimized or behind others", async () => {
  const { paths } = new MemoryHost().app;
  const host = new MemoryHost({ paths: { ...paths, appData: testFolder() } });
  await startApplication(host);
  const [main] = host.opened;
  main?.readyToShow.fire();
  for (const leave of [() => main?.minimize(), () => main?.blur()]) {
    leave();
    host.laterStart.fire([]);
    expect([main?.isMinimized(), main?.page.focused]).toEqual([false, true]);
  }
});

test.each([
  ["", "Orvane", 0],
  ["dev", "Orvane Dev", 4],
])("the tools of its developers show only to them: stage %j", async (stage, name, tools) => {
  vi.stubEnv("ORVANE_STAGE", stage);
  const { paths } = new MemoryHost().app;
  const host = new MemoryHost({ paths: { ...paths, appData: testFolder() } });
  await startApplication(host);
  const items = host.applicationMenu.flatMap(({ submenu = [] }) => submenu);
  expect(host.applicationMenu[0]?.label).toBe(name);
  expect(items.filter(({ label }) => label?.startsWith("Trigger"))).toHaveLength(tools);
});
