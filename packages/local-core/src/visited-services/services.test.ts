import { once } from "node:events";
import { chmodSync, existsSync, readFileSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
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
  // Both hosts lead to the same server and port, but the origins differ as text, so the second
  // call makes a second service.
  const signInAt = async (host: string) => {
    core.core.store.run(
      "INSERT INTO service_accounts (key, origin, user_id, token, added_at) VALUES (?, ?, 'a', 't', 0)",
      `a@${host}`,
      `http://${host}:${port}`,
    );
    await core.restart();
  };
  const isValid = async () =>
    (await core.run("auth.checkInviteCode", { code: "seven-oaks" })).valid;
  // The server records every request, also those that the account's link may make, so only
  // invitation checks are counted.
  const invitations = () => asked.filter((path) => path.startsWith("/api/invites/"));
  await signInAt("127.0.0.1");
  expect(await isValid()).toBe(true);
  const before = invitations().length;
  // Without this, the equal count below would also hold if no invitation had ever been asked for.
  expect(before).toBeGreaterThan(0);
  await signInAt("localhost");
  expect(await isValid()).toBe(false);
  expect(invitations()).toHaveLength(before);
  greedy.closeAllConnections();
  greedy.close();
});

test("the tray, which names no workspace, hears of the one that is shown", async () => {
  const identity = { account_key: "a", user_id: "a", name: "", email: "", avatar_url: null };
  const shell = JSON.stringify({
    workspaces: [],
    identity: { ...identity, origin: "", guest: false },
    active_workspace_id: "w",
    online: true,
    auth_state: "signed_in",
  });
  core.core.store.run(
    "INSERT INTO service_accounts (key, origin, user_id, token, added_at, shell) VALUES ('a', 'http://127.0.0.1:9', 'a', 't', 0, ?)",
    shell,
  );
  // It has to equal the row's key, or no account at a service counts as active.
  core.core.setState("active_account", "a");
  await core.restart();
  expect(await core.get("host.getStatus")).toMatchObject({ workspace_link: { workspace_id: "w" } });
});

test("who comes back from a service that only the browser reaches is told", async () => {
  const origin = "http://127.0.0.1:9";
  const address = await core.addressFor(() => core.run("auth.startBrowserSignIn", { origin }));
  const { searchParams } = new URL(address);
  // The state must be the one from the address: with another, the sign-in ends before the service
  // is tried.
  const back = `http://127.0.0.1:${searchParams.get("port")}/signed-in`;
  const page = await fetch(`${back}?code=c&state=${searchParams.get("state")}`);
  // To press the button again would lead there once more.
  expect(await page.text()).toMatch(/reach the service.*certificate/s);
});

test.skipIf(process.platform === "win32")(
  "an invitation isn't among the words that a browser is started with, and reaches its page",
  async () => {
    const [browser, seen] = [join(core.folder, "browser"), join(core.folder, "seen")];
    // The move makes the file appear whole, so waiting for its existence is enough before reading
    // it.
    writeFileSync(browser, `#!/bin/sh\necho "$@" > "${seen}.new"; mv "${seen}.new" "${seen}"\n`);
    chmodSync(browser, 0o755);
    vi.stubEnv("BROWSER", browser);
    try {
      const inviteCode = "http://127.0.0.1:9/app/join/seven-oaks";
      const { address = "" } = await core.run("auth.startBrowserSignIn", { inviteCode });
      await core.until(() => existsSync(seen));
      const opened = readFileSync(seen, "utf8").trim();
      expect(opened).not.toContain("seven-oaks");
      // Following the redirect would lead to the service and hide the location header.
      const page = await fetch(opened, { redirect: "manual" });
      expect(page.headers.get("location")).toBe(address);
      expect(address).toContain("invite=seven-oaks");
      // Changes just the last character: a final "x" becomes "-", and a final "-" becomes "_", so
      // the address always differs.
      const guessed = await fetch(
        opened.replace(/.$/, (last) => (last === "-" ? "_" : "-")),
        { redirect: "manual" },
      );
      expect(guessed.status).toBe(410);
    } finally {
      vi.unstubAllEnvs();
    }
  },
);
