/*
 * Runs sign-in end to end against a fresh core for each test, mostly over its real local address.
 * A test asks for an address, posts the form as a browser would, and then reads the bootstrap and
 * the recorded events to see who is signed in. Further tests cover the way back by link, requests
 * from elsewhere on the machine, and what happens to the other account when one signs out or is
 * deleted.
 */
import { execFile } from "node:child_process";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { TestCore, withoutPrograms } from "../test-core.ts";

let core: TestCore;
beforeEach(() => {
  core = new TestCore();
});
afterEach(() => {
  // Undoes the changed PATH and displays, which would otherwise decide the way back in later
  // tests.
  vi.unstubAllEnvs();
  return core.discard();
});

const post = (address: string, name: string, email: string) =>
  fetch(address, { method: "POST", body: new URLSearchParams({ name, email }) });
const bootstrap = () => core.get("auth.getBootstrap");

test("the browser's page opens a furnished workspace, and works once", async () => {
  const address = await core.signInAddress();
  const state = new URL(address).searchParams.get("state");
  expect(await (await fetch(address)).text()).toContain("Welcome to Orvane");
  // A wrong state, an incomplete form and a callback with an unknown code all fail without using
  // up the address: the post further down still succeeds.
  expect((await fetch(`${address}x`)).status).toBe(410);
  expect((await post(address, "", "no")).status).toBe(422);
  await core.core.handleAuthCallback(`orvane-desktop-dev://auth/callback?code=x&state=${state}`);
  expect(core.events).toEqual([]);

  const done = await withoutPrograms(() => post(address, "Mo'a", "Mo@x.y"));
  expect(await done.text()).toContain("Hello, Mo&#39;a");
  expect(core.events.map(({ kind }) => kind)).toContain("auth_state_changed");
  expect(await bootstrap()).toMatchObject({
    shell: { workspaces: [{ role: "owner" }], identity: { email: "mo@x.y" } },
  });
  // The address is spent after one sign-in, so Eve is refused and no second account appears.
  expect((await post(address, "Eve", "e@x.y")).status).toBe(410);
  expect((await bootstrap()).accounts).toHaveLength(1);
});

/** A system that knows which application our links are for, and its display. */
function stubDesktop(display: string): void {
  const folder = mkdtempSync(join(tmpdir(), "orvane-path-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  writeFileSync(join(folder, "xdg-mime"), "#!/bin/sh\necho orvane.desktop\n", { mode: 0o755 });
  vi.stubEnv("PATH", `${folder}:${process.env.PATH}`);
  vi.stubEnv("DISPLAY", display);
  vi.stubEnv("WAYLAND_DISPLAY", "");
}

test.runIf(process.platform === "linux")(
  "under X11 the browser asks nothing, and our window comes forward",
  async () => {
    const address = await core.signInAddress();
    stubDesktop(":1");
    expect(await (await post(address, "Mo", "mo@x.y")).text()).toContain("Hello, Mo");
    expect(core.events.map(({ kind }) => kind)).toContain("window_wanted");
  },
);

test.runIf(process.platform === "linux")(
  "where the system knows our links, the browser returns by one, which works once",
  async () => {
    const address = await core.signInAddress();
    stubDesktop("");
    const answer = await (await post(address, "Mo", "mo@x.y")).text();
    // The link stands escaped in the page, so its ampersands have to be restored before use.
    const link = /href="([^"]+)/.exec(answer)?.[1]?.replaceAll("&#38;", "&") ?? "";
    // Posting the form isn't enough here: nobody is signed in until the link comes back. A link
    // with a changed state does nothing, and leaves the right one usable.
    expect((await bootstrap()).shell).toBeNull();
    await core.core.handleAuthCallback(link.replace("state=", "state=x"));
    expect((await bootstrap()).shell).toBeNull();
    await core.core.handleAuthCallback(link);
    expect((await bootstrap()).shell).toMatchObject({ identity: { name: "Mo" } });
    // Emptied so that the check below sees only what the second use of the link causes.
    core.events.length = 0;
    await core.core.handleAuthCallback(link);
    expect(core.events).toEqual([]);
    // The page that waited for it learns that all went well.
    const waiting = { method: "POST", body: new URLSearchParams({ link }) };
    expect((await fetch(new URL("/return", address), waiting)).status).toBe(200);
  },
);

test("a page under a foreign name of this machine gets nothing", async () => {
  const { port, pathname, search } = new URL(await core.signInAddress());
  const { request } = await import("node:http");
  // Node's own request is used because fetch doesn't let a caller choose the Host header.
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
  // Ben signed in last and was the active one. Once he is out, Ann is active and his workspace is
  // not found for her. With nobody left, the same question fails as signed out.
  await expect(core.get("inbox.open", { workspaceId })).rejects.toThrow("not_found");
  expect((await bootstrap()).shell?.identity.name).toBe("Ann");
  await core.run("auth.signOut");
  await expect(core.get("inbox.open", { workspaceId })).rejects.toThrow("signed_out");
  expect(await bootstrap()).toMatchObject({ shell: null, accounts: [], active_account_key: null });
});

test("who deletes their account and then leaves takes no other account along", async () => {
  await core.signIn("a@x.y", "Ann");
  await core.signIn("b@x.y", "Ben");
  // Taken before the deletion, because the sign-out that follows has to name an account that no
  // longer exists.
  const accountKey = (await bootstrap()).active_account_key;
  await core.call("DELETE", "/api/app/me");
  expect(await core.askFor(`${accountKey}`, "auth.signOut", { accountKey })).toMatchObject({
    ok: true,
  });
  expect((await bootstrap()).shell?.identity.name).toBe("Ann");
});

/**
 * Only root can start a process as another user, so elsewhere this test is skipped.
 */
const canActAsOthers = process.platform === "linux" && process.getuid?.() === 0;
test.runIf(canActAsOthers)("another user who reads the address gets no page", async () => {
  const address = await core.signInAddress();
  const script = `fetch(${JSON.stringify(address)}).then(({ status }) => console.log(status))`;
  // Starts in the root folder, since the other user may have no access to the folder of the tests.
  const ask = (uid: number) =>
    promisify(execFile)(process.execPath, ["-e", script], { uid, cwd: "/" });
  expect([(await ask(0)).stdout, (await ask(65534)).stdout]).toEqual(["200\n", "403\n"]);
});
