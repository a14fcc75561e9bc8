/*
 * Runs a real service and lets several people enter, connect and make plain requests, to see who
 * gets to what. A fresh service is opened before each test and discarded after it, so accounts and
 * invitations don't carry over. Entering yields a token, which serves both for the connection and
 * for HTTP requests beside it. The tests at the end look only at how options are read.
 */
import { randomUUID } from "node:crypto";
import type { LedgerPage } from "@orvane/protocol/records/billing";
import type { GroupSnapshot } from "@orvane/protocol/records/conversation";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { readOptions } from "./options.ts";
import { TestService, type TestVisitor } from "./test-service.ts";

let house: TestService;
beforeEach(async () => {
  house = await TestService.open();
});
afterEach(() => house.discard());

/**
 * Tests that need the token for plain requests as well take these two steps themselves.
 */
const come = async (name: string, code?: string) => house.connect(await house.enter(name, code));

test("a guest stands in the invitation's group, and both talk and share files there", async () => {
  const ann = await come("Ann");
  const groupId = (await ann.group("Launch")).id;
  const { code } = await ann.invite({ group_id: groupId });
  const page = await (await fetch(`${house.origin}/app/join/${code}`)).text();
  // The page is compared as raw HTML, so the apostrophe is expected in its escaped form.
  expect(page).toContain("invited to Ann&#39;s team");
  expect(page).toContain(`${house.origin}/app/join/${code}`);

  const token = await house.enter("Ben", code);
  const ben = await house.connect(token);
  const workspaceId = await ann.workspace();
  expect(await ben.workspace()).toBe(workspaceId);
  const convStreamId = `group:${groupId}`;
  const place = { workspaceId, convStreamId };
  const shown = () => ben.ask<GroupSnapshot>("query", "conv.open", place);
  await shown();
  await ann.send(workspaceId, convStreamId, "Welcome");
  // The event is only checked for its topic. The text is then read by opening the conversation
  // again.
  await vi.waitFor(() =>
    expect(ben.events.map(({ topic }) => topic)).toContain(`conv:${convStreamId}`),
  );
  expect((await shown()).messages.at(-1)).toMatchObject({ content: "Welcome" });

  // Sent again, because the answer got lost.
  const messageId = randomUUID();
  // Both sends carry the same messageId, one after the other, so the second has to be recognised
  // by it rather than stored again.
  for (const _ of [1, 2]) await ben.send(workspaceId, convStreamId, "Once", { messageId });
  const once = (await shown()).messages.filter(({ content }) => content === "Once");
  expect(once).toHaveLength(1);

  // Its file comes beside the message. Where the answer gets lost, both come again.
  const body = "0123456789";
  const hereId = randomUUID();
  // The answer to the message isn't awaited before the upload starts, since the two belong
  // together through the handle. Each call makes a new handle but keeps `hereId`, as an
  // application does that tries again.
  const sendFile = async () => {
    const fileHandle = randomUUID();
    const files = [{ name: "plan.txt", mimeType: "text/plain", fileHandle }];
    const sent = ben.send(workspaceId, convStreamId, "Here", { files, messageId: hereId });
    const put = await house.fetch(token, `/api/uploads/${fileHandle}`, { method: "PUT", body });
    expect(put.status).toBe(204);
    return (await sent) as { readonly files?: readonly string[] };
  };
  const answers = await Promise.all([sendFile(), sendFile()]);
  const here = (await shown()).messages.filter(({ content }) => content === "Here");
  // One number in the list means one message, and its value means one file: two messages would
  // give [1, 1], a doubled file [2].
  expect(here.map(({ attachments }) => attachments?.files?.length)).toEqual([1]);
  const [url = ""] = here.flatMap(
    ({ attachments }) => attachments?.files?.map((one) => one.url) ?? [],
  );
  // The attachment names its file under the application's path, while the service hands out files
  // under /_media/. The rest of the path stays the same.
  const path = url.replace("/api/app/files/", "/_media/files/");
  // The two attempts run at once, so the key of the file that was kept may stand in either answer.
  expect(answers.flatMap(({ files = [] }) => files).some((key) => path.includes(key))).toBe(true);
  // A range includes both its ends: bytes 2 to 4 of "0123456789" are "234".
  const part = await house.fetch(token, path, { headers: { Range: "bytes=2-4" } });
  expect([part.status, await part.text()]).toEqual([206, "234"]);
  // Eve is signed in but has no part in the conversation, so she gets 404. Without a token, the
  // request ends at 401 before the file is looked for.
  expect((await house.fetch(await house.enter("Eve"), path)).status).toBe(404);
  expect((await fetch(house.origin + path)).status).toBe(401);

  // Whoever is removed has no files there any more, be they their own.
  const { identity } = await ben.ask("query", "workspace.getShell");
  const member = `/api/app/workspaces/${workspaceId}/members/${identity.user_id}`;
  // Removal doesn't end Ben's sign-in: his token still gets past the 401, and it is the file that
  // is refused.
  await ann.request("DELETE", member, workspaceId);
  expect((await house.fetch(token, path)).status).toBe(404);
});

test("the credit history leads nobody into the conversations of others", async () => {
  const ann = await come("Ann");
  const workspaceId = await ann.workspace();
  const ben = await come("Ben", (await ann.invite()).code);
  const { store } = house.service.core;
  const benId = store.value<string>("SELECT id FROM accounts WHERE name = 'Ben'");
  await ann.request("PATCH", `/api/app/workspaces/${workspaceId}/members/${benId}`, workspaceId, {
    role: "admin",
  });
  // The row borrows its workspace, agent and conversation from an existing session. Were there
  // none, the SELECT would insert nothing and both reads below would come back empty.
  store.run(
    `INSERT INTO model_uses (id, workspace_id, agent_id, conversation_id, model, input_tokens,
       output_tokens, millionths, created_at)
     SELECT 'u', workspace_id, agent_id, id, 'm', 1, 1, 1, 1 FROM conversations
     WHERE kind = 'session' LIMIT 1`,
  );
  const read = async (person: TestVisitor) => {
    const path = "/api/app/billing/ledger?filter=all";
    return (await person.request<LedgerPage>("GET", path, workspaceId)).entries;
  };
  expect(await read(ann)).toMatchObject([{ session_id: expect.any(String) }]);
  // As an admin, Ben sees the same entry as Ann, but without the id that would lead to the
  // conversation.
  expect(await read(ben)).toMatchObject([{ session_id: null }]);
});

test("an application hears of the lists that it has been given, and of no others", async () => {
  const ann = await come("Ann");
  // The list has to be asked for before the group is made, because the new group is what changes
  // it.
  await ann.request("GET", "/api/app/groups", await ann.workspace());
  const id = (await ann.group("Launch")).id;
  const topics = () => ann.events.map(({ topic }) => topic);
  await vi.waitFor(() => expect(topics()).toContain("list:/api/app/groups"));
  // Checked after the awaited topic has come, so that it can't pass merely because no event has
  // arrived yet.
  expect(topics()).not.toContain(`list:/api/app/groups/${id}`);
});

test("an invitation that is used up still leads those who joined to their workspace", async () => {
  const ann = await come("Ann");
  const { code } = await ann.invite();
  // Ben's entry uses the code up. Cat has an account too, but came without the invitation.
  const people = { Ben: await house.enter("Ben", code), Cat: await house.enter("Cat") };
  const check = async (token: string) =>
    (await house.fetch(token, `/api/invites/${code}`)).json() as Promise<object>;
  expect(await check(people.Ben)).toEqual({ valid: true });
  expect(await check(people.Cat)).toEqual({ valid: false, refusal: "used_up" });
  const join = async (token: string) => (await house.connect(token)).call("join", code);
  expect(await join(people.Ben)).toEqual({ workspaceId: await ann.workspace() });
  expect(await join(people.Cat)).toBeNull();
});

test("nobody gets in without a link, with one that is over, or as somebody else", async () => {
  expect(await (await fetch(house.origin)).text()).toContain("Open Orvane to go on");
  const ann = await come("Ann");
  const used = await ann.invite();
  await house.enter("Ben", used.code);
  await expect(house.enter("Cat", used.code)).rejects.toThrow("410");
  const revoked = await ann.invite();
  const workspaceId = await ann.workspace();
  await ann.request(
    "DELETE",
    `/api/app/workspaces/${workspaceId}/invites/${revoked.id}`,
    workspaceId,
  );
  await expect(house.enter("Cat", revoked.code)).rejects.toThrow("410");
  await expect(house.enter("Cat", "nothing")).rejects.toThrow("410");
  // An invitation doesn't open the account of somebody whose address is known.
  await expect(house.enter("Ann", (await ann.invite()).code)).rejects.toThrow("422");
  // The owner's link does, once.
  const link = house.service.entrance.makeLink("ann@x.y");
  await house.connect(await house.enter("", link));
  await expect(house.enter("", link)).rejects.toThrow("410");

  expect((await house.exchange("forged", "verifier")).status).toBe(403);
  // The empty token fails on its form. The other has 27 allowed characters, passes the form and
  // fails when it is looked up.
  for (const token of ["", "forged-token-of-some-length"])
    await expect(house.connect(token)).rejects.toThrow("401");
  // The token is good here, but the protocol is compared first, so the answer is 426.
  await expect(house.connect(await house.enter("Dan"), 1)).rejects.toThrow("426");
});

test("an ended session is put out at once, and forged messages end the connection", async () => {
  const token = await house.enter("Ann");
  // Two sign-ins of the same account, one by the token and one by the owner's link, so that one
  // can end the other.
  const [here, there] = [await house.connect(token), await come("", linkOf("ann@x.y"))];
  // The listener is set before the request, or the close could come unnoticed.
  const closed = new Promise((resolve) => here.socket.once("close", resolve));
  await there.request("POST", "/api/auth/revoke-other-sessions", "");
  expect(await closed).toBe(4002);
  await expect(house.connect(token)).rejects.toThrow("401");
  expect((await house.fetch(token, "/_media/files/x")).status).toBe(401);

  // "constructor" is a name that a plain lookup in an object finds on its prototype, so it has to
  // be refused like one that doesn't exist.
  for (const forged of [
    "no JSON",
    '{"id":1,"name":"shutdown","args":[]}',
    '{"id":1,"name":"constructor","args":[]}',
    '{"id":1,"name":"query","args":["{}"]}',
    '{"id":"1","name":"foregrounded","args":[]}',
  ]) {
    const eve = await come("", linkOf("ann@x.y"));
    const end = new Promise((resolve) => eve.socket.once("close", resolve));
    eve.socket.send(forged);
    // The message is compared along with the close code, so that a failing case shows which one it
    // was.
    expect([forged, await end]).toEqual([forged, 1008]);
  }
  // The forged messages came under the same account, yet this other connection of it goes on
  // working.
  expect((await there.ask("query", "workspace.getShell")).identity.name).toBe("Ann");
});

/**
 * Reads `house` when it is called, so it gets the service of the running test.
 */
const linkOf = (email: string) => house.service.entrance.makeLink(email);

test.each([
  ["others reach it without TLS", ["--address", "0.0.0.0:1"], "certificate"],
  [
    "a proxy's service without its address",
    ["--address", "0.0.0.0:1", "--proxy", "10.0.0.1"],
    "--origin",
  ],
  ["an origin without TLS", ["--origin", "http://team.example.com"], "https"],
  ["a tool server with a path", ["--tool-host", "tools.lan/mcp"], "--tool-host"],
  ["no folder", [], "--data"],
])("%s: refused", (_name, args, reason) => {
  // Cases about something else get a folder, so that its absence can't be the reason for the
  // refusal.
  const data = reason === "--data" ? [] : ["--data", "x"];
  expect(() => readOptions([...data, ...args])).toThrow(reason);
});

// The keys have to differ by folder and lie outside both, so that copying a folder leaves its key
// behind.
test("each folder has a key of its own, which no copy of it takes along", () => {
  const keys = ["/srv/orvane", "/backup"].map(
    (folder) => readOptions(["--data", folder]).accountKey,
  );
  expect(new Set(keys).size).toBe(2);
  for (const key of keys) expect(key).not.toMatch(/^\/(?:srv|backup)\//);
});
