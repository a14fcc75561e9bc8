// People leave a service, or are made to, and come back only when somebody wants them to.

import { randomUUID } from "node:crypto";
import { join } from "node:path";
import { remind } from "@orvane/local-core/test-reminders";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { closeByEmail } from "./closing.ts";
import { TestService, type TestVisitor } from "./test-service.ts";

/**
 * Opened anew before each test and discarded after it, so accounts, links and events of one test
 * never reach the next.
 */
let house: TestService;
beforeEach(async () => {
  house = await TestService.open();
});
afterEach(() => house.discard());

/**
 * Without a code the person enters uninvited; with one, the code decides where they get in.
 * Entering gives a token, and connecting turns that into a visitor who can ask and who collects
 * events.
 */
const come = async (name: string, code?: string) => house.connect(await house.enter(name, code));
const shellOf = (visitor: TestVisitor) => visitor.ask("query", "workspace.getShell");

/**
 * Without a group the link leads into the workspace alone. Both limits are null, so a refusal in
 * these tests comes from who follows the link or who made it, not from a count or a date set here.
 */
async function invite(owner: TestVisitor, group_id: string | null = null): Promise<string> {
  return (await owner.invite({ max_uses: null, expires_in_hours: null, group_id })).code;
}

/**
 * The person's id comes from their own shell, while the request is sent by the owner. Calling it
 * with the same visitor twice, as in out(ben, ben), therefore makes that person leave by
 * themselves.
 */
async function out(owner: TestVisitor, person: TestVisitor): Promise<void> {
  const workspaceId = await owner.workspace();
  const { identity } = await shellOf(person);
  const path = `/api/app/workspaces/${workspaceId}/members/${identity.user_id}`;
  await owner.request("DELETE", path, workspaceId);
}

test("whoever was removed comes back by a new invitation, and by nothing else", async () => {
  const ann = await come("Ann");
  const workspaceId = await ann.workspace();
  // Ben uses only the first of these. Both are made before he is removed, and both have to fail
  // for him afterwards, so having an unused link in reserve does not help.
  const [old, other] = [await invite(ann), await invite(ann)];
  const ben = await come("Ben", old);
  expect(await shellOf(ben)).toMatchObject({ can_create_workspaces: false });
  await out(ann, ben);

  // His connection survives the removal and still answers, but with no workspace in it.
  expect(await shellOf(ben)).toMatchObject({ workspaces: [], active_workspace_id: "" });
  for (const code of [old, other]) {
    expect(await ben.call("join", code)).toBeNull();
    // Another address would do as well.
    await expect(house.enter("Bob", code)).rejects.toThrow("410");
  }
  // A removed person is left without any workspace, and may not make up for that by creating one
  // or by uploading and sending into the old one.
  await expect(ben.request("POST", "/api/app/workspaces", "", { name: "Mine" })).rejects.toThrow(
    "forbidden",
  );
  const { identity } = await shellOf(ben);
  const picture = { name: "x.png", mimeType: "image/png", data: "", target: null };
  await expect(ben.ask("command", "transfer.upload", picture)).rejects.toThrow("forbidden");
  await expect(ben.send(workspaceId, `direct:${identity.user_id}`, "Hello")).rejects.toThrow();

  // This link differs from the refused ones only in being made after the removal.
  expect(await ben.call("join", await invite(ann))).toEqual({ workspaceId });
  expect((await shellOf(ben)).workspaces).toHaveLength(1);
});

test("a link into a group brings nobody back who left the group, or the workspace", async () => {
  const ann = await come("Ann");
  const workspaceId = await ann.workspace();
  const group = await ann.group("Board");
  const code = await invite(ann, group.id);
  const ben = await come("Ben", code);
  const place = { workspaceId, convStreamId: `group:${group.id}` };
  const read = () => ben.ask<{ meta: object }>("query", "conv.open", place);
  // An entry has both the account's id and a member_id. The route for removal takes the latter, so
  // it is looked up while Ben can still open the group.
  const { meta } = (await read()) as { meta: { members: { id: string; member_id: string }[] } };
  const { identity } = await shellOf(ben);
  const member = meta.members.find(({ id }) => id === identity.user_id)?.member_id;
  await ann.request("DELETE", `/api/app/groups/${group.id}/members/${member}`, workspaceId);
  // Ben is still in the workspace, so the link answers with it as usual. That he is not back in
  // the group shows only when he tries to read there.
  expect(await ben.call("join", code)).toEqual({ workspaceId });
  await expect(read()).rejects.toThrow("not_found");
  // Ben could come under another name.
  await expect(house.enter("Bob", code)).rejects.toThrow("410");

  // Made after Ben left the group but before he leaves the workspace, so it too is older than his
  // parting and has to fail for him.
  const later = await invite(ann, group.id);
  await out(ben, ben);
  // No notice tells of what Ben can't read any more.
  const over = () => ben.events.filter(({ kind }) => kind === "notification_over");
  // One comes for the group he was taken out of and one for the whole workspace he left, in that
  // order. Events arrive apart from the answers to requests, hence the waiting.
  await vi.waitFor(() => expect(over()).toHaveLength(2));
  expect(over().map(({ payload }) => payload)).toMatchObject([place, { workspaceId }]);
  for (const link of [code, later]) expect(await ben.call("join", link)).toBeNull();
  // Others may still use it.
  await come("Cem", later);
});

test("whoever follows a link into a group has read that they came", async () => {
  const ann = await come("Ann");
  const group = await ann.group("Board");
  const ben = await come("Ben", await invite(ann));
  const told: boolean[] = [];
  // Set only after Ben is in the workspace and before he joins the group, so that it records what
  // this one join causes.
  ben.onEvent = ({ kind, payload }) => {
    if (kind === "inbox_changed") told.push("row" in payload && payload.row.unread === true);
  };
  await ben.call("join", await invite(ann, group.id));
  // The row shows up as unread first and then as read. The order counts: the other way round, the
  // group would stay marked as unread.
  await vi.waitFor(() => expect(told).toEqual([true, false]));
});

test("whoever is shut out of a group while a thread of it is open hears that, and nothing more", async () => {
  const ann = await come("Ann");
  const workspaceId = await ann.workspace();
  const ben = await come("Ben", await invite(ann));
  await house.enter("Cem", await invite(ann));
  const { store } = house.service.core;
  // Everybody but Ann, which means Ben and Cem. Cem only enters and never connects, since an
  // account is all that the group needs of him.
  const user_ids = store.values<string>("SELECT id FROM accounts WHERE name <> 'Ann'");
  const group = await ann.group("Board", { user_ids });
  const messageId = randomUUID();
  await ann.send(workspaceId, `group:${group.id}`, "Who goes?", { messageId });
  const thread = `thread:${group.id}:${messageId}`;
  await ben.ask("query", "conv.open", { workspaceId, convStreamId: thread });
  const { identity } = await shellOf(ben);
  const seat = store.value<string>(
    "SELECT member_id FROM group_members WHERE person_id = ?",
    identity.user_id,
  );
  // Drops what came while Ben was still in the group, so that only events since his removal are
  // looked at below.
  ben.events.length = 0;
  await ann.request("DELETE", `/api/app/groups/${group.id}/members/${seat}`, workspaceId);
  await ann.send(workspaceId, thread, "Ben does");
  // What was told before has come by then.
  await ben.workspace();
  // An array has to match in length as well, so exactly one such event may have come: the one
  // about the removal. A second would mean that the later message was announced to him.
  expect(ben.events.filter(({ kind }) => kind === "conversation_changed")).toMatchObject([
    { payload: { convStreamId: thread } },
  ]);
  // Looks through events of every kind, as the text could also travel in a notice or an inbox row.
  expect(JSON.stringify(ben.events)).not.toContain("Ben does");
});

test("whoever was removed says yes to nothing there, and nobody runs what they had planned", async () => {
  const ann = await come("Ann");
  const workspaceId = await ann.workspace();
  const ben = await come("Ben", await invite(ann));
  const { agents } = await ben.ask("query", "agents.get", { workspaceId });
  const agent = agents.find(({ callsign }) => callsign === "Orvane");
  const session = { workspaceId, sessionId: "bens", agent };
  await ben.ask("command", "conv.prepareSession", session);
  const { store } = house.service.core;
  // Agents write these rows some time after a message is sent. A missing row rejects with its
  // query, which makes waitFor try again for up to a minute and names the query if it never comes.
  const found = async (sql: string) =>
    (await vi.waitFor(() => store.value<string>(sql) ?? Promise.reject(sql), 60_000)) as string;
  await ben.send(workspaceId, "session:bens", "I need a new teammate");
  const card = `/api/app/marketplace-approvals/${await found("SELECT id FROM approvals")}`;
  await remind(
    store,
    (text) => ben.send(workspaceId, "session:bens", text),
    "Remind me tomorrow at 9:00 to rest",
  );
  const job = `/api/app/scheduled-tasks/${await found("SELECT id FROM scheduled_tasks")}`;
  // The paths of the card and the task are read before this, while Ben can still send the messages
  // that lead to them.
  await out(ann, ben);

  await expect(ben.request("GET", card, "")).rejects.toThrow("not_found");
  await expect(ben.request("POST", `${card}/approve`, "")).rejects.toThrow("not_found");
  // Ann owns the workspace, yet can't switch the task on, run it or see its runs. Deleting it,
  // further down, is the one thing left to her.
  for (const [method, path, body] of [
    ["PATCH", job, { enabled: true }],
    ["POST", `${job}/run`],
    ["GET", `${job}/runs`],
  ] as const)
    await expect(ann.request(method, path, workspaceId, body)).rejects.toThrow("not_found");
  await ann.request("DELETE", job, workspaceId);
  // The count was taken before Ben asked for a teammate, so an approval that went through after
  // all would show as one agent more.
  expect(store.value("SELECT count(*) FROM agents")).toBe(agents.length);
});

test("one command closes an account, and its workspaces go on", async () => {
  const ann = await come("Ann");
  const code = await invite(ann);
  const ben = await come("Ben", code);
  // Listens before the account is closed, as the socket may be shut before the command returns.
  const closed = new Promise((resolve) => ann.socket.once("close", resolve));
  const unusedLink = house.service.entrance.makeLink("ann@x.y");
  const close = () => closeByEmail(house.folder, join(house.folder, "core.db"), "ann@x.y");
  expect(await close()).toBe("ann@x.y has no account here any more\nAnn's team belongs to Ben now");
  expect(await closed).toBe(4001);
  expect((await shellOf(ben)).workspaces[0]).toMatchObject({ role: "owner", member_count: 1 });
  // Neither the invitation that Ann made nor the sign-in link made for her address before the
  // closing lets anybody in.
  for (const link of [code, unusedLink])
    await expect(house.enter("Ann", link)).rejects.toThrow("410");
  await expect(close()).rejects.toThrow("Nobody has an account here as ann@x.y");

  // The command works on the folder and the database file, so it also has to do its work while no
  // service is running. Ben is the last one, and after reopening nobody is left.
  await house.service.close();
  expect(await closeByEmail(house.folder, join(house.folder, "core.db"), "ben@x.y")).toContain(
    "no account here any more",
  );
  await house.reopen();
  expect(house.service.entrance.isEmpty).toBe(true);
});
