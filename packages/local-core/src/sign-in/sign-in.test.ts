import { afterEach, beforeEach, expect, test } from "vitest";
import type { BootstrapData } from "../../../../apps/desktop/shared/records/workspace.ts";
import { TestCore } from "../test-core.ts";

let core: TestCore;
beforeEach(() => {
  core = new TestCore();
});
afterEach(() => core.discard());

const post = (address: string, name: string, email: string) =>
  fetch(address, { method: "POST", body: new URLSearchParams({ name, email }) });
const bootstrap = () => core.get<BootstrapData>("auth.getBootstrap");

test("the browser's page opens a furnished workspace, and works once", async () => {
  const address = await core.signInAddress();
  const state = new URL(address).searchParams.get("state");
  expect(await (await fetch(address)).text()).toContain("Welcome to Orvane");
  expect((await fetch(`${address}x`)).status).toBe(410);
  expect((await post(address, "", "no")).status).toBe(422);
  await core.core.handleAuthCallback(`orvane-desktop-dev://auth/callback?code=x&state=${state}`);
  expect(core.events).toEqual([]);

  const done = await post(address, "<Mo>", "Mo@x.y");
  expect(await done.text()).toContain("Hello, &#60;Mo&#62;");
  expect(core.events.map(({ kind }) => kind)).toContain("auth_state_changed");
  expect(await bootstrap()).toMatchObject({
    shell: { workspaces: [{ role: "owner" }], identity: { email: "mo@x.y" } },
  });
  expect((await post(address, "Eve", "e@x.y")).status).toBe(410);
  expect((await bootstrap()).accounts).toHaveLength(1);
});

test("a page under a foreign name of this machine gets nothing", async () => {
  const { port, pathname, search } = new URL(await core.signInAddress());
  const { request } = await import("node:http");
  const status = await new Promise((resolve) => {
    const options = { port, path: pathname + search, headers: { Host: `evil.example:${port}` } };
    request({ host: "127.0.0.1", ...options }, ({ statusCode }) => resolve(statusCode)).end();
  });
  expect(status).toBe(403);
});

test("signed out, nothing of the account is answered; the other account takes over", async () => {
  await core.signIn("a@x.y", "Ann");
  const workspaceId = await core.signIn("b@x.y", "Ben");
  await core.run("auth.signOut");
  await expect(core.get("inbox.open", { workspaceId })).rejects.toThrow("not_found");
  expect((await bootstrap()).shell?.identity.name).toBe("Ann");
  await core.run("auth.signOut");
  await expect(core.get("inbox.open", { workspaceId })).rejects.toThrow("signed_out");
  expect(await bootstrap()).toMatchObject({ shell: null, accounts: [], active_account_key: null });
});
