import { chmodSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { TestCore } from "../test-core.ts";

let homes: readonly string[];
let core: TestCore;
beforeEach(() => {
  homes = ["former", "own"].map((name) => mkdtempSync(join(tmpdir(), `orvane-${name}-`)));
  vi.stubEnv("HOME", homes[0]);
  core = new TestCore();
});
afterEach(async () => {
  await core.discard();
  for (const home of homes) rmSync(home, { recursive: true, force: true });
});

test.each([
  ["stay where their person has another home as well", 0o755, 0],
  ["leave a home that everybody can write to", 0o777, 1],
])("agents %s", async (_what, mode, expected) => {
  const workspaceId = await core.signIn();
  await core.run("host.connectSpace", { workspaceId });
  chmodSync(homes[0] ?? "", mode);
  vi.stubEnv("HOME", homes[1]);
  await core.restart();
  const folder = core.core.store.value<string>("SELECT folder FROM computers") ?? "";
  expect(dirname(folder)).toBe(join(homes[expected] ?? "", "Orvane"));
});
