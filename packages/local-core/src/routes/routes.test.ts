/*
 * Drives the web routes and some named requests through a `TestCore`, made anew for each test and
 * discarded after it. Signing in again changes the account for which later calls speak, so the
 * order of sign-ins decides who is asking. Results are checked in the answers, in the topics
 * gathered in `core.events`, or in the store's tables. Tests empty `core.events` just before a
 * step when only the topics from there on should count. Teammates answer in their own time, so
 * tests wait with `core.until` before they read what came of a message.
 */
import type { AgentRecord } from "@orvane/protocol/records/agents";
import type { ChatSnapshot } from "@orvane/protocol/records/conversation";
import type { MarketplacePage } from "@orvane/protocol/records/marketplace";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { TestCore } from "../test-core.ts";
import { fillWorkspace } from "../test-workspace.ts";

let core: TestCore;
beforeEach(() => {
  core = new TestCore();
});
afterEach(() => core.discard());

const members = async (workspaceId: string) =>
  (await core.get("members.get", { workspaceId })).members;

test("an invited person joins once the code allows it, and the roles keep their rules", async () => {
  const workspaceId = await core.signIn("a@x.y", "Ann");
  const path = `/api/app/workspaces/${workspaceId}`;
  const invite = await core.invite(workspaceId);
  // A function, because the same code is checked twice: it is valid before Ben joins and no longer
  // valid once he has used it.
  const check = () => core.run("auth.checkInviteCode", { code: invite.code });
  expect(await check()).toEqual({ valid: true });
  expect(await core.signIn("b@x.y", "Ben", invite.code)).toBe(workspaceId);
  expect(await check()).toMatchObject({ valid: false });
  const all = await members(workspaceId);
  // Signing in gives back a workspace id, so the ids of both people have to be looked up by name
  // in the member list.
  const [ann, ben] = ["Ann", "Ben"].map((name) => all.find((one) => one.name === name)?.user_id);
  const member = (id?: string) => `${path}/members/${id}`;
  // Ben signed in last, so these two calls are his. A plain member may neither change a role nor
  // see the invites.
  await expect(core.call("PATCH", member(ann), { role: "member" })).rejects.toThrow("forbidden");
  await expect(core.call("GET", `${path}/invites`)).rejects.toThrow("forbidden");

  await core.signIn("a@x.y", "Ann");
  expect(await core.call("GET", `${path}/invite-joins`)).toMatchObject({
    joins: [{ user_id: ben, inviter_name: "Ann", revoked: false }],
  });
  // An owner can't leave while the workspace is still theirs. The same call works further down,
  // after Ben has become the owner.
  await expect(core.call("DELETE", member(ann))).rejects.toThrow("owner_must_transfer");
  core.events.length = 0;
  // Handing over ownership changes two rows at once: Ben becomes owner and Ann drops to admin, so
  // the workspace doesn't end up with two owners.
  await core.call("PATCH", member(ben), { role: "owner" });
  expect((await members(workspaceId)).map(({ role }) => role)).toEqual(["admin", "owner"]);
  // Both say what the reader may do.
  const told = core.events.map(({ topic }) => topic);
  expect(told).toEqual(expect.arrayContaining([`agents:${workspaceId}`, `billing:${workspaceId}`]));
  // Ann is only an admin by now, and the owner's role is closed to her even though she gave it
  // away herself.
  await expect(core.call("PATCH", member(ben), { role: "member" })).rejects.toThrow(
    "owner_role_locked",
  );
  // Whoever leaves or deletes their only workspace gets one of their own.
  const own = async () => (await core.get("workspace.getShell")).workspaces.map(({ id }) => id);
  core.events.length = 0;
  // This is Ann removing herself, which the transfer above has made possible.
  await core.call("DELETE", member(ann));
  // Her computers have left with her.
  expect(core.events.map(({ topic }) => topic)).toContain("list:/api/app/computers");
  // The first workspace she has after leaving. It is deleted next, to show that deletion is made
  // up for just as leaving is.
  const [left] = await own();
  await core.call("DELETE", `/api/app/workspaces/${left}`);
  const [next, ...others] = await own();
  expect(others).toEqual([]);
  // `undefined` is in the list because `next` would be undefined if she had no workspace at all.
  // The check thus asks for a workspace that exists and is neither the one she left nor the one
  // she deleted.
  expect([workspaceId, left, undefined]).not.toContain(next);
});

test("a task ends with the account that gave it", async () => {
  const workspaceId = await core.signIn("a@x.y", "Ann");
  const invite = await core.invite(workspaceId);
  await core.signIn("b@x.y", "Ben", invite.code);
  await core.remind(
    workspaceId,
    await core.session(workspaceId, "Orvane"),
    "Remind me every Monday at 8:30 to rest.",
  );
  // Read from the table itself, since Ben's account is gone by the last check and can't ask for
  // its tasks. The expected `[0]` says that the row stays and is merely switched off.
  const enabled = () => core.core.store.values<number>("SELECT enabled FROM scheduled_tasks");
  await core.until(async () => enabled().length === 1);
  await core.call("DELETE", "/api/app/me");
  expect(enabled()).toEqual([0]);
});

test("a change is told on every list that shows it", async () => {
  const workspaceId = await core.signIn();
  core.events.length = 0;
  const { agent } = await core.call("POST", "/api/app/agents", { callsign: "Nova" });
  const topics = core.events.map(({ topic }) => topic);
  // The new agent is told both on the workspace's list of agents and on the path of its own
  // record.
  expect(topics).toEqual(
    expect.arrayContaining([`agents:${workspaceId}`, `list:/api/app/agents/${agent.id}`]),
  );
  // Differs from the first callsign only in its capital, and still counts as the same name.
  const twice = core.call("POST", "/api/app/agents", { callsign: "nova" });
  await expect(twice).rejects.toThrow("callsign_taken");
  const path = `/api/app/agents/${agent.id}`;
  const convStreamId = await core.session(workspaceId, "Nova");
  // Opened before the events are emptied, so that a topic told by the opening can't pass for one
  // told by the archiving.
  await core.get("conv.open", { workspaceId, convStreamId }, "wc:2");
  core.events.length = 0;
  await core.call("PATCH", path, { archived: true });
  expect(core.events.map(({ topic }) => topic)).toContain(`conv:${convStreamId}`);
  // Archiving hides nothing from this path: the record can still be read, now with the time at
  // which it was archived.
  expect((await core.call<{ agent: AgentRecord }>("GET", path)).agent.archived_at).not.toBeNull();

  // The topic keeps the path as it was requested, with `%20`, while the stored entry has a real
  // space. Whoever listens for the topic has to use the encoded form.
  await core.call("PUT", `${path}/resources/memory/team%20notes.md`, { content: "tea at four" });
  expect(core.events.map(({ topic }) => topic)).toContain(
    `list:${path}/resources/memory/team%20notes.md`,
  );
  expect(await core.call("GET", `${path}/resources`)).toEqual({
    entries: ["memory/team notes.md"],
  });
  // The same kind of file is refused when it lies beside `memory/` instead of in it.
  const outside = core.call("PUT", `${path}/resources/notes.md`, { content: "" });
  await expect(outside).rejects.toThrow("invalid_path");
});

test("no two agents have names that read the same", async () => {
  await core.signIn();
  const make = (callsign: string) => core.call("POST", "/api/app/agents", { callsign });
  await make("Émile Noir");
  // In order: another case, an accent written as a separate mark along with a doubled space,
  // invisible characters within and at the end, and a full-width N. A plain comparison of strings
  // would take each of them for a new name.
  const twins = ["émile noir", "E\u0301mile  Noir", "Émile\u200b Noir\u2060", "Émile Ｎoir"];
  // The two added here swap in a Cyrillic letter that looks like the Latin e or o.
  for (const twin of [...twins, "Émil\u0435 Noir", "Émile N\u043eir"])
    await expect(make(twin)).rejects.toThrow("callsign_taken");
  // A missing accent can be seen, so this name reads differently and is free.
  await make("Emile Noir");
});

test("a new name stands on everything its owner wrote", async () => {
  const workspaceId = await core.signIn();
  const { agents } = await core.get("agents.get", { workspaceId });
  const wren = agents.find(({ callsign }) => callsign === "Wren");
  const { groups } = await core.call("GET", "/api/app/groups");
  const convStreamId = `group:${groups[0]?.id}`;
  // Picks messages by the sender's id and returns the names shown on them. Searching by name would
  // lose them as soon as the name changes.
  const senders = async () => {
    const group = await core.get<{ messages: { sender: { id?: string; name: string } }[] }>(
      "conv.open",
      { workspaceId, convStreamId },
    );
    return group.messages.flatMap(({ sender }) => (sender.id === wren?.id ? [sender.name] : []));
  };
  expect(await senders()).toContain("Wren");
  core.events.length = 0;
  await core.call("PATCH", `/api/app/agents/${wren?.id}`, { callsign: "Robin" });
  expect(core.events.map(({ topic }) => topic)).toContain(`conv:${convStreamId}`);
  // As a set, the names shrink to one only if each message by this agent shows the new one. A
  // single message still signed "Wren" would leave two.
  expect(new Set(await senders())).toEqual(new Set(["Robin"]));
});

test("reading all activity leaves what came afterwards unread", async () => {
  await core.signIn();
  const feed = (filter: string) => core.call("GET", "/api/app/activity", undefined, { filter });
  const { entries, snapshot } = await feed("unread");
  expect(entries.map(({ kind }) => kind)).toContain("group-thread");
  // `snapshot` marks how far the reader had seen. With 0 nothing lies before it and the unread
  // entries stay; with the value that came with the feed, those entries become read.
  const read = (upTo: number) =>
    core.call("POST", "/api/app/activity/read", { filter: "unread", q: "", snapshot: upTo });
  await read(0);
  expect((await feed("unread")).entries).toHaveLength(entries.length);
  await read(snapshot);
  expect((await feed("unread")).entries).toEqual([]);
  // Read entries leave the unread filter but not the feed itself.
  expect((await feed("all")).entries.length).toBeGreaterThanOrEqual(entries.length);
});

test("what is written in the system's language is read anew when that changes", async () => {
  await core.signIn();
  core.events.length = 0;
  core.core.setSystemLanguages(["ja"]);
  // An exact list: a further topic, a missing one or another order would fail here.
  expect(core.events.map(({ topic }) => topic)).toEqual(["settings", "list:/api/app/connectors"]);
});

test("a name that is too long ends with a whole character", async () => {
  await core.signIn();
  await core.call("PATCH", "/api/app/me", { name: `M${"🎉".repeat(60)}` });
  const { identity } = await core.get("workspace.getShell");
  // Each 🎉 takes two UTF-16 units, so M and 49 of them make 1 + 98 = 99. A fiftieth would end at
  // 101, and a cut at 100 would leave half a character behind.
  expect(identity.name).toBe(`M${"🎉".repeat(49)}`);
});

test.each([
  ["Mo \u202eeht dna", "Mo  eht dna"],
  ["Mo\nwants to join", "Mo wants to join"],
  ["\u200b\u2060", "Mo Berg"],
  ["نور 👩‍💻", "نور 👩‍💻"],
])("the name %j is kept as %j", async (given, kept) => {
  await core.signIn();
  await core.call("PATCH", "/api/app/me", { name: given });
  const { identity } = await core.get("workspace.getShell");
  expect(identity.name).toBe(kept);
});

test("whoever has taken their picture away has none, rather than an empty one", async () => {
  await core.signIn();
  // The first round gives a picture and the second takes it away with an empty text. Without the
  // first, the null at the end could simply be the state of a new account.
  for (const image of ["/api/app/files/a.png", ""])
    await core.call("PATCH", "/api/app/me", { name: "Mo", image });
  const { identity } = await core.get("workspace.getShell");
  expect(identity.avatar_url).toBeNull();
});

// The last column holds the expected refusal, or null where the change goes through and only the
// unfit parts are dropped.
test.each([
  ["a number", { kind: "image", value: 5 }, "invalid_argument"],
  ["a text alone", "🚀", "invalid_argument"],
  ["a long text as an emoji", { kind: "emoji", value: "a".repeat(100) }, "invalid_argument"],
  ["a colour that fetches a picture", { kind: "emoji", value: "🚀", color: "url(x)", a: 1 }, null],
])("no page is told of a picture that is %s", async (_name, avatar, refusal) => {
  const workspaceId = await core.signIn();
  const group = await core.group("All", { visibility: "public" });
  const { agents } = await core.get("agents.get", { workspaceId });
  // Groups, agents and workspaces each take an avatar through a route of their own, so each has to
  // refuse the same values.
  for (const path of [
    `groups/${group.id}`,
    `agents/${agents[0]?.id}`,
    `workspaces/${workspaceId}`,
  ]) {
    const changed = core.call("PATCH", `/api/app/${path}`, { avatar });
    if (refusal) await expect(changed).rejects.toThrow(refusal);
    else await changed;
  }
  const { groups } = await core.call("GET", "/api/app/groups");
  // Only the group is read back. After a refusal it still has no avatar; in the last case the
  // emoji is kept, the colour turns to null, and the unknown key `a` is gone.
  expect(groups).toContainEqual(
    expect.objectContaining({
      avatar: refusal ? null : { kind: "emoji", value: "🚀", color: null },
    }),
  );
});

test("somebody's picture stays when they leave the workspace in which they chose it", async () => {
  const first = await core.signIn("a@x.y", "Ann");
  const invite = await core.invite(first);
  const workspaceId = await core.signIn("b@x.y", "Ben", invite.code);
  // The shell belongs to whoever signed in last, so this is Ben's id.
  const { user_id } = (await core.get("workspace.getShell")).identity;
  const picture = { name: "ben.png", mimeType: "image/png", data: btoa("Ben"), target: null };
  const { file_url: image } = await core.run<{ file_url: string }>("transfer.upload", {
    ...picture,
    workspaceId,
  });
  // Asks for the file on Ben's behalf. It is checked before he leaves as well, so that the second
  // result speaks about the leaving and not about the upload.
  const isSeen = () => core.core.files.find(image, user_id) !== undefined;
  await core.call("PATCH", "/api/app/me", { image });
  expect(isSeen()).toBe(true);
  // Ben takes himself out of the workspace that was named when he uploaded the file.
  await core.call("DELETE", `/api/app/workspaces/${workspaceId}/members/${user_id}`);
  expect(isSeen()).toBe(true);
});

test("reading all activity reaches further back than the feed shows", async () => {
  const workspaceId = await core.signIn();
  fillWorkspace(core, workspaceId, { groups: 210, topics: 210 });
  // Takes back what counts as read, both the marks and the position kept in each conversation, so
  // that the whole filled workspace is unread.
  core.core.store.run("DELETE FROM read_marks");
  core.core.store.run("UPDATE conversations SET owner_read_seq = 0");
  const read = (filter: string) =>
    core.call("POST", "/api/app/activity/read", {
      filter,
      q: "",
      snapshot: Number.MAX_SAFE_INTEGER,
    });
  // Reading under one filter clears only what that filter covers: groups and their threads are
  // still unread afterwards.
  await read("related");
  const unread = { filter: "unread" };
  const left = await core.call("GET", "/api/app/activity", undefined, unread);
  expect(new Set(left.entries.map(({ kind }) => kind))).toEqual(new Set(["group", "group-thread"]));
  await read("all");
  // The feed shows just a part of so many entries, so an empty feed would prove little. The
  // workspace's own mark tells whether something further back was left unread.
  const { workspaces } = await core.get("workspace.getShell");
  expect(workspaces).toMatchObject([{ unread: false }]);
});

test("what lists don't mark as unread marks no workspace either", async () => {
  const workspaceId = await core.signIn();
  const snapshot = Number.MAX_SAFE_INTEGER;
  // Clears the whole workspace first. What is set back to unread below, Milo's conversations, is
  // then the only thing that can mark it.
  await core.call("POST", "/api/app/activity/read", { filter: "all", q: "", snapshot });
  const { agents } = await core.get("agents.get", { workspaceId });
  const { id } = agents.find(({ callsign }) => callsign === "Milo") as AgentRecord;
  core.core.store.run("UPDATE conversations SET owner_read_seq = 0 WHERE agent_id = ?", id);
  const isMarked = async () => (await core.get("workspace.getShell")).workspaces[0]?.unread;
  const mute = (muted: boolean) =>
    core.run("inbox.setPreference", { workspaceId, rowKey: `agent:${id}`, muted });
  const archive = (archived: boolean) => core.call("PATCH", `/api/app/agents/${id}`, { archived });
  // Muting and archiving are each undone before the next round. The check at the top of the second
  // round, and the one after the loop, thus also show that the mark comes back.
  for (const hide of [mute, archive]) {
    expect(await isMarked()).toBe(true);
    await hide(true);
    expect(await isMarked()).toBe(false);
    await hide(false);
  }
  expect(await isMarked()).toBe(true);
});

test("a yes is final, and brings the new teammate in", async () => {
  const workspaceId = await core.signIn();
  const convStreamId = await core.session(workspaceId, "Orvane");
  const messages = async () =>
    (await core.get<ChatSnapshot>("conv.open", { workspaceId, convStreamId })).messages;
  await core.send(workspaceId, convStreamId, "I need a new teammate");
  // Two messages are the person's request and the teammate's reply. The reply, at index 1, carries
  // the notice with the approval to decide on.
  await core.until(async () => (await messages()).length === 2);
  const notice = (await messages())[1]?.blocks.find((block) => block.type === "notice") as {
    approval: { id: string };
  };
  const path = `/api/app/marketplace-approvals/${notice.approval.id}`;
  expect(await core.call("GET", path)).toMatchObject({ status: "pending", name: "Sol" });
  const done = await core.call("POST", `${path}/approve`);
  expect(done).toMatchObject({ status: "done", link: expect.stringContaining("/chat/") });
  // The approval is done, so a later no is refused instead of undoing it.
  await expect(core.call("POST", `${path}/reject`)).rejects.toThrow("already_decided");
  const { agents } = await core.get("agents.get", { workspaceId });
  expect(agents.map(({ callsign }) => callsign)).toContain("Sol");
  // The decision itself brings a third message into the conversation.
  await core.until(async () => (await messages()).length === 3);
});

test("a service that nobody connected is asked for, and the no is heard", async () => {
  const workspaceId = await core.signIn();
  const convStreamId = await core.session(workspaceId, "Orvane");
  await core.send(workspaceId, convStreamId, "Which tools do you have?");
  const id = () => core.core.store.value<string>("SELECT id FROM approvals");
  // The row appears only once the teammate has got as far as asking, and until then `id()` gives
  // undefined.
  await core.until(() => id() !== undefined);
  const path = `/api/app/connector-requests/${id()}`;
  expect(await core.call("GET", path)).toMatchObject({ status: "requested" });
  const opened = { request: { status: "pending" }, url: expect.stringContaining("/connectors/") };
  // Opening moves the request from requested to pending and gives the address to visit. It can
  // still be cancelled from there, but only once.
  expect(await core.call("POST", `${path}/open`)).toMatchObject(opened);
  expect(await core.call("POST", `${path}/cancel`)).toMatchObject({ status: "cancelled" });
  await expect(core.call("POST", `${path}/cancel`)).rejects.toThrow("connector_request_done");
});

/** Asks, and gives the path of the question that the teammate puts. */
async function question(workspaceId: string, convStreamId: string, words: string) {
  // The highest `rowid` is the row added last, which picks the newest question even if several
  // share a creation time.
  const latest = () =>
    core.core.store.get<{ id: string; kind: string }>(
      "SELECT id, kind FROM approvals ORDER BY rowid DESC LIMIT 1",
    );
  // Has to be read before the message goes out. Otherwise the wait below could not tell the new
  // question from one that an earlier call left in the table.
  const before = latest()?.id;
  await core.send(workspaceId, convStreamId, words);
  await core.until(() => latest()?.id !== before);
  // The kind is part of the path: a question of kind `computer` gives
  // `/api/app/computer-approvals/` and its id.
  return `/api/app/${latest()?.kind}-approvals/${latest()?.id}`;
}

/** Asks for what was allowed before, and gives the answer. */
async function answerWithoutQuestion(workspaceId: string, convStreamId: string, words: string) {
  const open = () => core.get<ChatSnapshot>("conv.open", { workspaceId, convStreamId });
  // Turns the whole last message into text, so the search doesn't depend on which block holds the
  // words.
  const said = async () => JSON.stringify((await open()).messages.at(-1));
  await core.send(workspaceId, convStreamId, words);
  await core.until(async () => (await said()).includes("didn't ask again"));
  return said();
}

test("a yes for one conversation holds there alone, and one for once not at all", async () => {
  const run = "What's in my home folder?";
  const workspaceId = await core.signIn();
  await core.run("host.connectSpace", { workspaceId });
  const [here, elsewhere] = [await core.session(workspaceId), await core.session(workspaceId)];
  // A yes without `remember` counts for this one time, which is why the same words bring up a
  // second question right after it.
  await core.call("POST", `${await question(workspaceId, here, run)}/approve`);
  const second = await question(workspaceId, here, run);
  await core.call("POST", `${second}/approve`, { remember: "conversation" });
  // The allowance has to outlast a restart, so keeping it only in memory would fail in the next
  // step.
  await core.restart();
  await answerWithoutQuestion(workspaceId, here, run);
  const asked = await question(workspaceId, elsewhere, run);
  // The pattern has one element and so demands exactly one grant: the yes for once has left none
  // behind.
  const { grants } = await core.call("GET", "/api/app/computer-grants");
  expect(grants).toMatchObject([{ kind: "computer", agent: "Wren", title: run }]);
  await core.call("DELETE", `/api/app/computer-grants/${grants[0]?.id}`);
  // With the grant deleted, the same conversation has to ask again.
  await question(workspaceId, here, run);
  // `elsewhere` still has its open question, and "always" is not a choice that the route accepts
  // for it.
  await expect(core.call("POST", `${asked}/approve`, { remember: "always" })).rejects.toThrow(
    "invalid_argument",
  );
});

test("a question that nobody answered for a week has lapsed", async () => {
  const workspaceId = await core.signIn();
  const convStreamId = await core.session(workspaceId);
  await core.send(workspaceId, convStreamId, "What's in my home folder?");
  const said = async () =>
    JSON.stringify(await core.get("conv.open", { workspaceId, convStreamId }));
  // No computer is connected yet, so the teammate answers with a request to set one up.
  await core.until(async () => (await said()).includes("setup_request"));
  // The teammate asks by itself once the computer is there, and may be used.
  await core.run("computer.setPaused", { paused: true });
  await core.run("host.connectSpace", { workspaceId });
  // Somebody else takes the window before the click arrives.
  const person = core.core.activeAccount?.id ?? "";
  await core.signIn("ben@home.x", "Ben");
  // Sent for the first person while Ben is the active account. The click has to work for the one
  // who made it, not for whoever is signed in at that moment.
  await core.askFor(person, "computer.setPaused", { paused: false });
  await core.signIn();
  const id = () => core.core.store.value<string>("SELECT id FROM approvals");
  await core.until(() => id() !== undefined);
  // Splitting at a text that occurs once gives two parts, so the length shows that the setup was
  // asked for once and not repeated after the computer came.
  expect((await said()).split("setup_request")).toHaveLength(2);
  const path = `/api/app/computer-approvals/${id()}`;
  // Moves the question back by seven days of 86,400,000 ms each; `lookNow` then does at once what
  // the clock would do later.
  core.core.store.run("UPDATE approvals SET created_at = created_at - 7 * 86400000");
  core.core.tasks.lookNow();
  expect(await core.call("GET", path)).toMatchObject({ status: "expired" });
  await expect(core.call("POST", `${path}/approve`)).rejects.toThrow("already_decided");
});

test("a reminder is kept, and runs in a conversation of its own", async () => {
  const workspaceId = await core.signIn();
  const convStreamId = await core.session(workspaceId, "Orvane");
  const tasks = async () => (await core.call("GET", "/api/app/scheduled-tasks")).tasks;
  await core.remind(
    workspaceId,
    convStreamId,
    "Remind me every Monday at 8:30 to water the plants.",
  );
  await core.until(async () => (await tasks()).length === 1);
  const [task] = await tasks();
  // The schedule reads minute, hour, day of the month, month and weekday: 30 and 8 stand for 8:30,
  // and the 1 at the end for Monday.
  expect(task).toMatchObject({ title: "water the plants", schedule: "30 8 * * 1", enabled: true });
  expect(new Date(task?.next_run_at ?? 0).getDay()).toBe(1);
  const path = `/api/app/scheduled-tasks/${task?.id}`;
  await core.call("POST", `${path}/run`);
  // Sent straight after the first run was started, while that one is still going. Waiting for its
  // end in between would let this call through.
  await expect(core.call("POST", `${path}/run`)).rejects.toThrow("already_running");
  await core.until(async () => (await tasks())[0]?.last_status === "ok");
  await core.call("POST", `${path}/run`);
  const history = () =>
    core.call<{ runs: { session_id: string }[]; has_more: boolean }>("GET", `${path}/runs`);
  const { runs, has_more } = await history();
  // The second run is listed from its start, before it has an answer.
  expect([runs.length, has_more]).toEqual([2, false]);
  // Both runs share one session: the task has a single conversation of its own, not a new one for
  // each run.
  expect(new Set(runs.map(({ session_id }) => session_id)).size).toBe(1);
  await core.until(async () => (await tasks())[0]?.last_status === "ok");
  expect((await tasks())[0]).toMatchObject({ run_count: 2, last_error: null });
  // Each round copies all rows and so doubles them: 2 become 4, 8, 16, 32, 64 and at last 128,
  // more than the 50 that one answer lists.
  for (let count = 0; count < 6; count += 1)
    core.core.store.run(
      `INSERT INTO task_runs (task_id, session_id, preview, created_at)
       SELECT task_id, session_id, preview, created_at FROM task_runs`,
    );
  expect(await history()).toMatchObject({ has_more: true });

  // Only these three are faked, and whatever else the turns wait on goes on in real time. The task
  // is switched on after this, so timers that this sets already follow the faked clock.
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"] });
  await core.call("PATCH", path, { enabled: true });
  // The machine slept over it.
  vi.setSystemTime((task?.next_run_at ?? 0) + 1000);
  await vi.advanceTimersByTimeAsync(90_000);
  // An answer takes its time by another clock.
  await vi.waitFor(() => expect(core.core.turns.all).toEqual([]), 10_000);
  // A week and two hours past the first due time, which is 170 hours, so the next Monday's run is
  // due as well.
  vi.setSystemTime((task?.next_run_at ?? 0) + (7 * 24 + 2) * 3_600_000);
  core.core.powerChanged(true);
  vi.advanceTimersByTime(10_000);
  vi.useRealTimers();
  // Two runs by hand and two by the clock. The copied rows add nothing, because the count is kept
  // with the task and not taken from its runs.
  expect((await tasks())[0]?.run_count).toBe(4);
});

test("what an archived agent was to do by the clock waits for its return", async () => {
  const workspaceId = await core.signIn();
  const { agent } = await core.call("POST", "/api/app/agents", { callsign: "Fern" });
  const convStreamId = await core.session(workspaceId, "Fern");
  const tasks = async () => (await core.call("GET", "/api/app/scheduled-tasks")).tasks;
  await core.remind(
    workspaceId,
    convStreamId,
    "Remind me every Monday at 8:30 to water the plants.",
  );
  await core.until(async () => (await tasks()).length === 1);
  const [{ id } = { id: "" }] = await tasks();
  const path = `/api/app/scheduled-tasks/${id}`;
  await core.call("PATCH", `/api/app/agents/${agent.id}`, { archived: true });
  // The task is shown as off and without a next time as long as its agent is archived.
  expect(await tasks()).toMatchObject([
    { enabled: false, agent_archived: true, next_run_at: null },
  ]);
  await expect(core.call("POST", `${path}/run`)).rejects.toThrow("agent_archived");
  await expect(core.call("PATCH", path, { enabled: true })).rejects.toThrow("agent_archived");
  // Puts the due time into the past, so that only the archiving can keep the task from running
  // when `lookNow` looks.
  core.core.store.run("UPDATE scheduled_tasks SET next_run_at = ?", Date.now() - 1000);
  core.core.tasks.lookNow();
  expect(await tasks()).toMatchObject([{ run_count: 0 }]);
  await core.call("PATCH", `/api/app/agents/${agent.id}`, { archived: false });
  // The return alone switches the task on again. The count is still 0, so the time that passed
  // during the absence is not made up for, and the next run is a Monday once more.
  const [back] = await tasks();
  expect(back).toMatchObject({ enabled: true, agent_archived: false, run_count: 0 });
  expect(new Date(back?.next_run_at ?? 0).getDay()).toBe(1);
});

test("reminders of earlier versions keep their moment, and late ones say when they were due", async () => {
  const workspaceId = await core.signIn();
  const convStreamId = await core.session(workspaceId, "Orvane");
  await core.remind(workspaceId, convStreamId, "Remind me in 2 hours to rest");
  const { store } = core.core;
  await core.until(() => store.value("SELECT count(*) FROM scheduled_tasks") === 1);
  // Paused over its time, and switched on again, it was moved by a year.
  const created = Date.now() - 3 * 86_400_000;
  // One day after the creation, at ten o'clock local time, and so about two days ago.
  const due = new Date(created + 86_400_000).setHours(10, 0, 0, 0);
  const date = new Date(due);
  // Without `run_at`, the row's schedule names a day and month but no year: due on 5 March it
  // would read `0 10 5 3 *`. The creation time is what shows which year was meant, while
  // `next_run_at` points a year too far.
  store.run(
    `UPDATE scheduled_tasks SET run_at = NULL, time_zone = '', created_at = ?, schedule = ?,
       next_run_at = ?`,
    created,
    `0 10 ${date.getDate()} ${date.getMonth() + 1} *`,
    due + 365 * 86_400_000,
  );
  // Nothing is sent after this: the restart alone has to find the overdue reminder and run it.
  await core.restart();
  const run = () => core.core.store.get<{ preview: string }>("SELECT preview FROM task_runs");
  await core.until(() => Boolean(run()?.preview));
  expect(run()?.preview).toMatch(/^This was due .* at 10:00: .*rest/);
});

test("the marketplace gives single agents and whole teams", async () => {
  await core.signIn();
  const { items } = await core.call<MarketplacePage>(
    "GET",
    "/api/app/agent-marketplace?locale=en&filter=featured&q=",
  );
  // Takes the first featured entry of the wanted kind. Both uses send the same body, so the kind
  // of the entry alone decides whether a group or an agent comes out.
  const use = (kind: string) => {
    const entry = items.find((item) => item.kind === kind);
    return core.call("POST", `/api/app/agent-marketplace/${entry?.id}/use`, { name: "Crew" });
  };
  expect(await use("group")).toMatchObject({ target: { kind: "group" } });
  expect(await use("agent")).toMatchObject({ target: { kind: "agent" } });
});

test("a deleted account takes its rows and files along", async () => {
  await core.signIn();
  // Makes sure there are files to begin with, or the zero counted for them below would show
  // nothing.
  expect(core.core.store.value("SELECT count(*) FROM files")).toBeGreaterThan(0);
  expect(await core.call("GET", "/api/app/me/deletion")).toMatchObject({
    blocking_workspaces: [],
    workspaces_to_delete: [{ name: "Mo's workspace" }],
  });
  await core.call("DELETE", "/api/app/me");
  // The table's name stands beside the count, so that a failure says which table still has rows.
  for (const table of ["accounts", "workspaces", "messages", "files", "discarded_files"])
    expect([table, core.core.store.value(`SELECT count(*) FROM ${table}`)]).toEqual([table, 0]);
  expect(await core.get("auth.getBootstrap")).toMatchObject({ shell: null });
});

describe("every path answers what it promises", () => {
  // The third column is either a key of the answer or the message of the refusal. "0" is the first
  // key of an array, so the list of sessions must have at least one. The last rows write paths in
  // ways that could be read as another path, such as `..`, its encoded form, a doubled or encoded
  // slash, a backslash, or a full address. These must be refused as invalid, even where they would
  // lead to a route that exists.
  test.each([
    ["GET", "/api/app/groups", "groups"],
    ["GET", "/api/app/models", "default_model_id"],
    ["GET", "/api/app/agent-marketplace/config", "tabs"],
    ["GET", "/api/app/computers", "computers"],
    ["GET", "/api/app/me/computers", "computers"],
    ["GET", "/api/app/me/browsers", "browsers"],
    ["GET", "/api/app/connectors", "configured"],
    ["GET", "/api/app/connector-accounts", "accounts"],
    ["GET", "/api/app/connector-servers", "servers"],
    ["GET", "/api/app/billing/ledger", "entries"],
    ["GET", "/api/app/billing/members", "members"],
    ["GET", "/api/auth/list-sessions", "0"],
    ["POST", "/api/app/computers", "computer_offline"],
    ["POST", "/api/app/computers/c/refresh", "not_found"],
    ["PUT", "/api/app/me/browsers/b/auto-allow", "not_found"],
    ["DELETE", "/api/app/connector-grants/g", "not_found"],
    ["GET", "/api/app/connector-requests/r", "not_found"],
    ["GET", "/api/app/computer-approvals/a", "not_found"],
    ["GET", "/api/app/unknown", "not_found"],
    ["GET", "/api/app/../app/groups", "invalid_path"],
    ["GET", "/api//app/groups", "invalid_path"],
    ["GET", "/api/app/%2e%2e/groups", "invalid_path"],
    ["GET", "/api/app/agents/a%2fb", "invalid_path"],
    ["GET", "/api/app/agents/a\\b", "invalid_path"],
    ["GET", "api/app/groups", "invalid_path"],
    ["GET", "https://x.y/api/app/groups", "invalid_path"],
  ])("%s %s: %s", async (method, path, expected) => {
    await core.signIn();
    // Brings both outcomes into one form, a list of texts, so a single check serves the answers
    // and the refusals.
    const answer = await core.call(method, path, {}).then(
      (data) => Object.keys(data),
      (error: Error) => [error.message],
    );
    expect(answer).toContain(expected);
  });
});
