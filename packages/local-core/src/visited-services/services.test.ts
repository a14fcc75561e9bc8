import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, beforeEach, expect, test } from "vitest";
import { TestCore } from "../test-core.ts";

let core: TestCore;
beforeEach(() => {
  core = new TestCore();
});
afterEach(() => core.discard());

test("of two services, neither hears of an invitation that may be the other's", async () => {
  const asked: string[] = [];
  // It would say that any invitation is its own.
  const greedy = createServer((request, response) => {
    asked.push(request.url ?? "");
    response.end('{"valid":true}');
  });
  await once(greedy.listen(0, "127.0.0.1"), "listening");
  const { port } = greedy.address() as AddressInfo;
  const join = async (host: string) => {
    core.core.store.run(
      "INSERT INTO service_accounts (key, origin, user_id, token, added_at) VALUES (?, ?, 'a', 't', 0)",
      `a@${host}`,
      `http://${host}:${port}`,
    );
    await core.restart();
  };
  const isValid = async () =>
    (await core.run<{ valid: boolean }>("auth.checkInviteCode", { code: "seven-oaks" })).valid;
  const invitations = () => asked.filter((path) => path.startsWith("/api/invites/"));
  await join("127.0.0.1");
  expect(await isValid()).toBe(true);
  const before = invitations().length;
  expect(before).toBeGreaterThan(0);
  await join("localhost");
  expect(await isValid()).toBe(false);
  expect(invitations()).toHaveLength(before);
  greedy.closeAllConnections();
  greedy.close();
});

test("the tray, which names no workspace, hears of the one that is shown", async () => {
  const shell = JSON.stringify({ workspaces: [], active_workspace_id: "w" });
  core.core.store.run(
    "INSERT INTO service_accounts (key, origin, user_id, token, added_at, shell) VALUES ('a', 'http://127.0.0.1:9', 'a', 't', 0, ?)",
    shell,
  );
  core.core.setState("active_account", "a");
  await core.restart();
  expect(await core.get("host.getStatus")).toMatchObject({ workspace_link: { workspace_id: "w" } });
});

test("who comes back from a service that only the browser reaches is told", async () => {
  const { address } = await core.run<{ address: string }>("auth.startBrowserSignIn", {
    origin: "http://127.0.0.1:9",
  });
  const { searchParams } = new URL(address);
  const back = `http://127.0.0.1:${searchParams.get("port")}/signed-in`;
  const page = await fetch(`${back}?code=c&state=${searchParams.get("state")}`);
  expect(await page.text()).toContain("reach the service");
});
