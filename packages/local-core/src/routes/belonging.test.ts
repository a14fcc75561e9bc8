// What belongs to several people outlives each of them.

import type { ChatSnapshot, GroupMeta, GroupSnapshot } from "@orvane/protocol/records/conversation";
import { afterEach, beforeEach, expect, test } from "vitest";
import { noteLearnings } from "../teammates/learnings.ts";
import { TestCore } from "../test-core.ts";

/**
 * Plays several people against one core, which is made anew for each test. `as` changes who is
 * signed in, and the calls after it are made in that person's name, so the order of these lines is
 * part of what is tested. The helpers read ids, groups and members through the same routes and
 * queries that the interface uses; a few tests reach into the store for what no route shows them.
 */
let core: TestCore;
beforeEach(() => {
  core = new TestCore();
});
afterEach(() => core.discard());

const as = (name: string, invite?: string) =>
  core.signIn(`${name.toLowerCase()}@x.y`, name, invite);
/**
 * Tells the id of whoever is signed in at that moment, so it must be called before the next `as`.
 */
const idOf = async () => (await core.get("workspace.getShell")).identity.user_id;

/**
 * Lists only what the signed-in person may see, which several tests rely on.
 */
const groups = async () => (await core.call("GET", "/api/app/groups")).groups;

async function membersOf(workspaceId: string, groupId: string): Promise<GroupMeta["members"]> {
  const group = await core.get<{ meta: GroupMeta }>("conv.open", {
    workspaceId,
    convStreamId: `group:${groupId}`,
  });
  return group.meta.members;
}

/** Who came into a group, as it says there. */
async function linesIn(workspaceId: string, convStreamId: string): Promise<string[]> {
  // Ordinary messages have no system event and drop out. Someone whom Ann added reads "Ben, by
  // Ann"; with no `added_by` it is "Ben, by nobody".
  const { messages } = await core.get<GroupSnapshot>("conv.open", { workspaceId, convStreamId });
  return messages.flatMap(({ system_event: event }) =>
    event ? [`${event.member.name}, by ${event.added_by?.name ?? "nobody"}`] : [],
  );
}

test("a group that closes keeps its people, who lead it once nobody else does", async () => {
  const workspaceId = await as("Ann");
  const ann = await idOf();
  await as("Cara", (await core.invite(workspaceId)).code);
  const cara = await idOf();
  await as("Ann");
  await as("Ben", (await core.invite(workspaceId)).code);
  // No test step made this group: it is there once people have joined the workspace.
  const [launch] = await groups();
  const path = `/api/app/groups/${launch?.id}`;
  await as("Ann");
  const before = await membersOf(workspaceId, launch?.id ?? "");
  await core.call("PATCH", path, { visibility: "private" });
  const after = await membersOf(workspaceId, launch?.id ?? "");
  // Both lists are sorted, since only who is in the group matters and not in which order.
  expect(after.map(({ id }) => id).sort()).toEqual(before.map(({ id }) => id).sort());

  // Removing someone takes the id of the membership, which is not that of the account.
  const own = (id: string) => after.find((member) => member.id === id)?.member_id;
  await as("Ben");
  // While Ann is still in the group, Ben can't rename it.
  await expect(core.call("PATCH", path, { name: "Ben's" })).rejects.toThrow("forbidden");
  await as("Ann");
  await core.call("DELETE", `${path}/members/${own(ann)}`);
  await as("Ben");
  // With Ann gone, Ben can remove Cara, which shows that the lead has passed to him.
  await core.call("DELETE", `${path}/members/${own(cara)}`);
  // The last member can't leave, but can delete the group, as the next call does.
  const last = core.call("DELETE", `${path}/members/${own(await idOf())}`);
  await expect(last).rejects.toThrow("last_member");
  await core.call("DELETE", path);
  expect(await groups()).toEqual([]);
});

test("a workspace that its owner deletes leaves nobody without one", async () => {
  const workspaceId = await as("Ann");
  await as("Ben", (await core.invite(workspaceId)).code);
  const ben = await idOf();
  await as("Ann");
  await core.call("DELETE", `/api/app/workspaces/${workspaceId}`);
  const { store } = core.core;
  // Exactly one row is expected: the membership in Ann's workspace is gone, and Ben owns another.
  const own = store.values("SELECT role FROM members WHERE account_id = ?", ben);
  expect(own).toEqual(["owner"]);
});

test("windows that show a conversation hear that its workspace is gone", async () => {
  const workspaceId = await as("Ann");
  const convStreamId = await core.session(workspaceId);
  // The last argument opens the conversation for a second window, which has to hear of the
  // deletion without having asked for it.
  await core.get("conv.open", { workspaceId, convStreamId }, "wc:2");
  // Drops what signing in and opening caused, so that the topics below stem from the deletion.
  core.events.splice(0);
  await core.call("DELETE", `/api/app/workspaces/${workspaceId}`);
  expect(core.events.map(({ topic }) => topic)).toContain(`conv:${convStreamId}`);
});

test("nobody is invited into a private group by those who are outside of it", async () => {
  const workspaceId = await as("Ann");
  await as("Ben", (await core.invite(workspaceId)).code);
  const group = await core.group("Ben's own");
  await as("Ann");
  // The answer is "not found" and not "forbidden", which would tell Ann that the group exists.
  await expect(core.invite(workspaceId, { group_id: group.id })).rejects.toThrow("not_found");
});

test("whoever comes by a link into a group lands there, and the others read of it", async () => {
  const workspaceId = await as("Ann");
  await as("Ben", (await core.invite(workspaceId)).code);
  const ben = await idOf();
  await as("Ann");
  const group = await core.group("Board", { user_ids: [ben] });
  // Sent before Cy comes, to see that it doesn't count as unread for him.
  await core.send(workspaceId, `group:${group.id}`, "Hello");
  const { code } = await core.invite(workspaceId, { group_id: group.id });
  await as("Cy", code);
  const { rows } = await core.get("inbox.open", { workspaceId });
  expect(rows.map((row) => [row.kind, row.unread])).toEqual([
    ["group", false],
    ["group", false],
  ]);
  // The group that the link leads to stands first.
  expect(rows[0]).toMatchObject({ group_id: group.id });
  // Whoever was picked by a member is listed with that member's name, and whoever came by the link
  // with nobody's.
  expect(await linesIn(workspaceId, `group:${group.id}`)).toEqual(["Ben, by Ann", "Cy, by nobody"]);
});

test("a link into a private group lets in no more colleagues than it says", async () => {
  const workspaceId = await as("Ann");
  // Has room for both Ben and Cy, so that the limit met later is that of the group's link.
  const { code } = await core.invite(workspaceId, { max_uses: 2 });
  for (const name of ["Ben", "Cy"]) await as(name, code);
  await as("Ann");
  const group = await core.group("Board");
  // No `max_uses` is given, so the link has room for one person.
  const link = await core.invite(workspaceId, { group_id: group.id });
  const entered: boolean[] = [];
  for (const name of ["Ann", "Ben", "Ben", "Cy"]) {
    await as(name, link.code);
    entered.push((await groups()).some(({ id }) => id === group.id));
  }
  // Ann is in the group already and uses nothing up. Ben takes the only place, and opening the
  // link again costs him none. Cy, though a colleague, finds it used up.
  expect(entered).toEqual([true, true, true, false]);
});

test("a link lets people in while its maker may invite, and those who left keep their limit", async () => {
  const workspaceId = await as("Ann");
  const path = `/api/app/workspaces/${workspaceId}`;
  const own = await core.invite(workspaceId);
  await as("Ben", own.code);
  const ben = await idOf();
  await as("Ann");
  await core.call("PATCH", `${path}/members/${ben}`, { role: "admin" });
  await as("Ben");
  const group = await core.group("Secrets");
  const { id, code } = await core.invite(workspaceId, { group_id: group.id });
  // Looks the invitation up by id, because its code is blank for some of those who see the list.
  const listed = async () =>
    (
      await core.call<{ invites: { id: string; code: string; group_name: string | null }[] }>(
        "GET",
        `${path}/invites`,
      )
    ).invites.find((invite) => invite.id === id);
  const check = () => core.run("auth.checkInviteCode", { code });
  expect(await listed()).toMatchObject({ code, group_name: "Secrets" });
  // Ann could let herself in, or learn that there is such a group.
  await as("Ann");
  // Ann sees that the invitation exists, but neither its code nor the group's name.
  expect(await listed()).toMatchObject({ code: "", group_name: null });

  core.events.length = 0;
  await core.call("PATCH", `${path}/members/${ben}`, { role: "member" });
  expect(core.events.map(({ topic }) => topic)).toContain(`list:${path}/invites`);
  // Once Ben is a plain member, his link is missing from the list and counts as revoked.
  expect([await listed(), await check()]).toMatchObject([undefined, { refusal: "revoked" }]);
  // The sign-in itself still works, but Cy lands in some other workspace.
  expect(await as("Cy", code)).not.toBe(workspaceId);
  // It was a slip.
  await as("Ann");
  await core.call("PATCH", `${path}/members/${ben}`, { role: "admin" });
  // The refusal followed from Ben's role, so restoring the role makes the same code valid again.
  expect(await check()).toEqual({ valid: true });
  // Into a group, people are invited from within.
  core.core.store.run("DELETE FROM group_members WHERE person_id = ?", ben);
  // Ben is still an admin but no longer in the group. His link therefore lets Cy into the
  // workspace, though not into the group.
  expect(await as("Cy", code)).toBe(workspaceId);
  expect((await groups()).map(({ id }) => id)).not.toContain(group.id);

  await as("Ann");
  // Gives Ben a limit other than the default, to be found again after he has left and returned.
  await core.call("PATCH", `/api/app/billing/members/${ben}`, { monthly_budget_credits: 7 });
  await as("Ben");
  await core.call("DELETE", `${path}/members/${ben}`);
  // Leaving ends his right to invite, just as the lesser role did.
  expect(await check()).toMatchObject({ refusal: "revoked" });
  await as("Ann");
  const later = await core.invite(workspaceId);
  await as("Ben", later.code);
  const back = core.core.store.value(
    "SELECT credit_limit FROM members WHERE account_id = ? AND workspace_id = ?",
    ben,
    workspaceId,
  );
  // Ben came back by a new link, yet the limit of 7 is the one from before he left.
  expect(back).toBe(7);
});

test("what an agent remembers is read by those who may change it, and by nobody else", async () => {
  const workspaceId = await as("Ann");
  const { agents } = await core.get("agents.get", { workspaceId });
  const { id = "" } = agents.find(({ can }) => can.edit) ?? {};
  const path = `/api/app/agents/${id}`;
  const known = "Ann is ill.";
  await core.call("PUT", `${path}/resources/USER.md`, { content: known });
  // Writes the learning by hand, as no agent runs here to draw it from the file. It has no
  // teacher.
  noteLearnings(core.core.store, id, undefined, { before: "", after: known });
  const { code } = await core.invite(workspaceId);
  expect(await core.call("GET", `${path}/assets`)).toMatchObject({ user: known });
  expect(await core.call("GET", `${path}/learnings`)).toMatchObject({
    learnings: [{ text: known }],
  });
  await as("Ben", code);
  // The summary, the list and the single file are each refused, so no detour leads to the text.
  for (const part of ["assets", "resources", "resources/USER.md"])
    await expect(core.call("GET", `${path}/${part}`)).rejects.toThrow("forbidden");
  // Learnings are not refused but filtered, and since this one is no skill, nothing is left.
  expect(await core.call("GET", `${path}/learnings`)).toEqual({ learnings: [] });
});

test("what an agent was taught for everybody, everybody reads", async () => {
  const workspaceId = await as("Ann");
  const ann = await idOf();
  const { agents } = await core.get("agents.get", { workspaceId });
  const { id = "" } = agents.find(({ can }) => can.edit) ?? {};
  const path = `/api/app/agents/${id}`;
  const content = "Invoices go to Mia.\nAnn pays late.";
  await core.call("PUT", `${path}/resources/memory/work.md`, { content });
  // Splits the note into "Invoices go to Mia." for everybody and "Ann pays late." for Ann alone.
  const [forAll = "", own = ""] = content.split("\n");
  noteLearnings(core.core.store, id, ann, { before: "", after: forAll });
  // `isForTeacher` is the only difference between the two calls besides the text.
  noteLearnings(core.core.store, id, ann, { before: "", after: own, isForTeacher: true });
  await as("Ben", (await core.invite(workspaceId)).code);
  // `toMatchObject` compares the length of lists, so this also proves that Ben doesn't get Ann's
  // line.
  expect(await core.call("GET", `${path}/learnings`)).toMatchObject({
    learnings: [{ kind: "skill", text: forAll, taught_by: { name: "Ann" } }],
  });
});

test("what nobody could enter any more goes to the workspace's owner", async () => {
  const workspaceId = await as("Ann");
  await as("Ben", (await core.invite(workspaceId)).code);
  const ben = await idOf();
  await core.call("POST", "/api/app/groups", { name: "Ben's own", visibility: "private" });
  await as("Ann");
  // Even the owner can't see the private group as long as Ben is there to lead it.
  expect((await groups()).map(({ name }) => name)).not.toContain("Ben's own");
  await core.call("DELETE", `/api/app/workspaces/${workspaceId}/members/${ben}`);
  const own = (await groups()).find(({ name }) => name === "Ben's own");
  // Removing Ben left the group without members. Ann was put in by no person, hence "nobody".
  expect(await linesIn(workspaceId, `group:${own?.id}`)).toEqual(["Ann, by nobody"]);
});

test("an account that is deleted leaves others what it wrote to them", async () => {
  const workspaceId = await as("Ann");
  const ann = await idOf();
  await as("Ben", (await core.invite(workspaceId)).code);
  const { convStreamId } = await core.run("conv.prepareDirect", {
    workspaceId,
    peer: { user_id: ann },
  });
  await core.send(workspaceId, convStreamId, "Hello Ann");
  await as("Ann");
  await core.send(workspaceId, convStreamId, "Hello Ben");
  await as("Ben");
  // A session between Ben and an agent, which concerns no other person and should go with him.
  const own = await core.session(workspaceId);
  await core.send(workspaceId, own, "Between us");
  await core.call("DELETE", "/api/app/me");

  await as("Ann");
  const { messages, meta } = await core.get<ChatSnapshot>("conv.open", {
    workspaceId,
    convStreamId,
  });
  // Both sides of the conversation are still there for Ann, including what Ben wrote.
  expect(messages.map(({ blocks }) => blocks[0])).toMatchObject([
    { text: "Hello Ann" },
    { text: "Hello Ben" },
  ]);
  // The peer remains as an entry without a name that is no longer a member.
  expect(meta).toMatchObject({ peer: { name: "", member: false } });
  const { store } = core.core;
  // Asked of the store directly, since Ben's account is gone and Ann couldn't see his session
  // anyway.
  expect(store.value("SELECT 1 FROM conversations WHERE id = ?", own)).toBeUndefined();
  // The address is free for a new beginning, which knows nothing of the old one.
  const fresh = await as("Ben");
  // Had the old membership survived, the same address would lead back into Ann's workspace.
  expect(fresh).not.toBe(workspaceId);
});

test("a link admits who opens it on this computer, and says why it doesn't", async () => {
  const workspaceId = await as("Ann");
  const { identity } = await core.get("workspace.getShell");
  // Asks only for a code, so that the made-up link below can be opened in the same way.
  const open = ({ code }: { readonly code: string }) =>
    fetch(`${identity.join_origin}/app/join/${code}`);
  const good = await core.invite(workspaceId);
  const page = await open(good);
  // The page escapes the apostrophe, so the expected text has to hold it in that form.
  expect(await page.text()).toContain("invited to Ann&#39;s workspace");
  const body = new URLSearchParams({ name: "Ben", email: "ben@x.y" });
  const { withoutPrograms } = await import("../test-core.ts");
  // Posts to `page.url`, the address where opening the link ended, as the page's own form would.
  await withoutPrograms(() => fetch(page.url, { method: "POST", body }));
  const { agents } = await core.get("agents.get", { workspaceId });
  expect(agents).not.toEqual([]);

  await as("Ann");
  const revoked = await core.invite(workspaceId);
  await core.call("DELETE", `/api/app/workspaces/${workspaceId}/invites/${revoked.id}`);
  const expired = await core.invite(workspaceId);
  // Moves the end of the invitation into the distant past instead of waiting for it.
  core.core.store.run("UPDATE invites SET expires_at = 1 WHERE id = ?", expired.id);
  // The first link was good for one person and was spent when Ben joined through the form.
  for (const [link, refusal, words] of [
    [good, "used_up", "As many people"],
    [revoked, "revoked", "was revoked"],
    [expired, "expired", "has expired"],
    [{ code: "nothing" }, "unknown", "no invitation here"],
  ] as const) {
    const answer = await open(link);
    expect([answer.status, await answer.text()]).toEqual([410, expect.stringContaining(words)]);
    // The page and the command must give the same reason for the same code.
    expect(await core.run("auth.checkInviteCode", { code: link.code })).toMatchObject({ refusal });
  }
  // The address stays, so that links do.
  await core.restart();
  // Starts the sign-in server again after the restart, before the address is compared.
  await core.core.signIn.listen();
  const again = await core.get("workspace.getShell");
  expect(again.identity.join_origin).toBe(identity.join_origin);
});
