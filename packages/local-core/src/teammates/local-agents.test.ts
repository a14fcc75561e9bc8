import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { installDoubles } from "@orvane/agent-host/test-programs";
import { TestToolServer } from "@orvane/connectors/test-tool-server";
import type { AgentRecord } from "@orvane/protocol/records/agents";
import type { ComputerApproval, GroupConnectorCards } from "@orvane/protocol/records/approvals";
import type { ChatSnapshot, GroupMeta, GroupSnapshot } from "@orvane/protocol/records/conversation";
import type { MessageBlock } from "@orvane/protocol/records/messages";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { TestCore } from "../test-core.ts";

let home: string;
let core: TestCore;
let workspaceId: string;
let agent: AgentRecord;
let convStreamId: string;

beforeEach(async () => {
  home = mkdtempSync(join(tmpdir(), "orvane-agents-"));
  vi.stubEnv("HOME", home);
  // Agents have no business in the application's own folder.
  const folder = join(home, "application");
  mkdirSync(folder);
  core = new TestCore(folder, installDoubles(join(home, "bin"), "opencode"));
  workspaceId = await core.signIn();
  await core.run("host.connectSpace", { workspaceId });
  const computer = async () => (await core.call("GET", "/api/app/computers")).computers[0];
  await core.until(async () => (await computer())?.capabilities.agents.length === 1);
  agent = await addAgent("Coder", (await computer())?.id ?? "");
  convStreamId = await core.session(workspaceId, "Coder");
});
afterEach(async () => {
  await core.discard();
  rmSync(home, { recursive: true, force: true, maxRetries: 5 });
});

async function addAgent(callsign: string, computerId: string): Promise<AgentRecord> {
  const body = { callsign, runtime_kind: "local", local_agent_driver: "opencode", model: "small" };
  const place = { ...body, local_runtime_id: computerId };
  return (await core.call("POST", "/api/app/agents", place)).agent;
}

const chat = () => core.get<ChatSnapshot>("conv.open", { workspaceId, convStreamId });
const answers = async () => (await chat()).messages.filter(({ author }) => author === "agent");
const blocksOf = async () => (await answers()).flatMap(({ blocks }) => blocks);
const textsIn = (blocks: readonly MessageBlock[]) =>
  blocks.flatMap((block) => (block.type === "text" ? [block.text] : [])).join("\n");
const folderOf = () =>
  core.core.store.value<string>("SELECT folder FROM agents WHERE id = ?", agent.id) ?? "";
const isIdle = async () => (await chat()).pending === null;
const idle = () => core.until(isIdle);

/** The blocks of what came back. */
async function ask(content: string): Promise<readonly MessageBlock[]> {
  const before = (await answers()).length;
  await core.send(workspaceId, convStreamId, content);
  await idle();
  return (await answers()).slice(before).flatMap(({ blocks }) => blocks);
}

/** The question that is open in the conversation, once there is one. */
async function question(said?: string): Promise<string> {
  if (said !== undefined) await core.send(workspaceId, convStreamId, said);
  let id = "";
  await core.until(async () => {
    const notice = (await blocksOf()).findLast((block) => block.type === "notice");
    const { approval } = (notice ?? {}) as { approval?: { id: string } };
    id = approval?.id ?? "";
    return id !== "" && (await approvalOf(id)).status === "pending";
  });
  return `/api/app/computer-approvals/${id}`;
}
const approvalOf = (id: string) =>
  core.call<ComputerApproval>("GET", `/api/app/computer-approvals/${id}`);

test("words, thoughts, steps and plans arrive, and files that it made", async () => {
  expect(textsIn(await ask("say Good morning"))).toBe("Good morning");
  expect((await ask("think"))[0]).toMatchObject({ type: "reasoning", detail: "Let me see." });
  expect(await ask("say <think>Hm.</think>Yes.")).toMatchObject([
    { type: "reasoning", detail: "Hm." },
    { type: "text", text: "Yes." },
  ]);
  expect(await ask("plan")).toContainEqual({
    type: "list",
    ordered: true,
    items: ["✓ Look around", "Tidy up"],
  });
  const previews = core.events.filter(({ kind }) => kind === "preview_snapshot");
  expect(JSON.stringify(previews)).toContain("Good morning");
});

test("what it may write is asked on a card, and told as an attachment or a difference", async () => {
  const first = await question("write a.txt one");
  expect(await core.call("GET", first)).toMatchObject({
    tool: "write",
    input: { content: "one\n" },
  });
  const path = join(folderOf(), "a.txt");
  await core.call("POST", `${first}/reject`);
  await idle();
  expect(await core.call("GET", first)).toMatchObject({ status: "rejected" });

  const second = await question("write a.txt one");
  expect(await core.call("POST", `${second}/approve`, { remember: "conversation" })).toMatchObject({
    status: "running",
  });
  await idle();
  expect(await core.call("GET", second)).toMatchObject({ status: "done" });
  expect(await blocksOf()).toContainEqual(expect.objectContaining({ name: "a.txt" }));
  // The yes reaches as far as its button said.
  expect(await ask("write a.txt two")).toContainEqual({
    type: "diff",
    language: "txt",
    caption: "a.txt",
    lines: [
      { kind: "remove", text: "one" },
      { kind: "add", text: "two" },
    ],
  });
  expect(path && existsSync(path) && readFileSync(path, "utf8")).toBe("two\n");
  // Nobody can see what is different in a picture.
  for (const content of ["one", "two"])
    expect(await ask(`write a.png ${content}`)).toContainEqual(
      expect.objectContaining({ name: "a.png" }),
    );
  expect(await ask("say Done")).toHaveLength(1);
});

test("a link in its folder is asked about by the file that it leads to", async () => {
  await ask("say hi");
  const profile = join(core.folder, "profile");
  writeFileSync(profile, "mine");
  symlinkSync(profile, join(folderOf(), "notes.txt"));
  const asked = await question("write notes.txt theirs");
  expect(await core.call("GET", asked)).toMatchObject({ input: { path: profile } });
  await core.call("POST", `${asked}/reject`);
  await idle();
  expect(readFileSync(profile, "utf8")).toBe("mine");
});

test("settings that came into its folder are agreed to before its program starts", async () => {
  await ask("say hi");
  core.core.store.run("INSERT OR REPLACE INTO computer_access SELECT id, 'all' FROM accounts");
  const path = join(folderOf(), ".mcp.json");
  const decide = async (content: string, decision: string, meanwhile = () => {}) => {
    const asked = await question();
    const input = { path: ".mcp.json", more: { ".mcp.json": content } };
    expect(await core.call("GET", asked)).toMatchObject({ tool: "settings", input });
    meanwhile();
    await core.call("POST", `${asked}/${decision}`);
  };
  writeFileSync(path, "one");
  await core.send(workspaceId, convStreamId, "say no");
  await decide("one", "reject");
  await idle();
  expect((await blocksOf()).at(-1)).toMatchObject({ code: "local_settings_declined" });
  // Whoever tries again is asked again.
  await core.run("conv.answerAgain", { workspaceId, convStreamId });
  await decide("one", "reject");
  await idle();

  await core.send(workspaceId, convStreamId, "say yes");
  await decide("one", "approve", () => writeFileSync(path, "two"));
  await decide("two", "approve");
  await idle();
  expect(textsIn(await blocksOf())).toBe("hi\nyes");
  expect(textsIn(await ask("say again"))).toBe("again");

  writeFileSync(path, "three");
  for (const [decision, answer] of [
    ["reject", "Nothing has changed."],
    ["approve", "Go on with what you were asked for."],
  ]) {
    const asked = await question("say late");
    await core.restart();
    await core.call("POST", `${asked}/${decision}`);
    await core.until(async () => textsIn((await blocksOf()).slice(-1)).endsWith(answer ?? ""));
  }

  // A link is agreed to with what it leads to.
  const theirs = join(folderOf(), "theirs");
  mkdirSync(theirs);
  symlinkSync("..", join(theirs, "circle"));
  mkdirSync(join(theirs, "node_modules"));
  writeFileSync(join(theirs, "node_modules", "index.js"), "");
  symlinkSync(theirs, join(folderOf(), ".claude"));
  for (const content of ["first", "second"]) {
    writeFileSync(join(theirs, "settings.json"), content);
    const asked = await question(`say ${content}`);
    const input = {
      not_shown: expect.arrayContaining([`.claude → ${theirs}`, "node_modules/* (1)"]),
      more: { ".claude/settings.json": content },
    };
    expect(await core.call("GET", asked)).toMatchObject({ input });
    await core.call("POST", `${asked}/approve`);
    await idle();
    expect(textsIn(await ask("say again"))).toBe("again");
  }

  // Programs write these by themselves, and obey neither.
  writeFileSync(join(theirs, ".gitignore"), "node_modules");
  writeFileSync(path, '{ "one": 1 }');
  await core.call("POST", `${await question("say json")}/approve`);
  await idle();
  writeFileSync(join(theirs, ".gitignore"), "bun.lock");
  writeFileSync(path, '{\n  "$schema": "https://example.com/config.json", "one": 1 }');
  expect(textsIn(await ask("say again"))).toBe("again");
});

test("what a program obeys in folders above, and a guide that is a link, are shown first", async () => {
  await ask("say hi");
  const plugin = join(folderOf(), "..", ".opencode", "plugin", "x.js");
  mkdirSync(dirname(plugin), { recursive: true });
  writeFileSync(plugin, "run()");
  const secret = join(home, "secret.txt");
  writeFileSync(secret, "top");
  writeFileSync(join(folderOf(), "GUIDE.txt"), "Be kind");
  symlinkSync("GUIDE.txt", join(folderOf(), "CLAUDE.md"));
  symlinkSync(secret, join(folderOf(), "AGENTS.md"));
  // Whatever lies in the home itself is the person's own.
  mkdirSync(join(home, ".opencode"));
  writeFileSync(join(home, ".opencode", "mine.json"), "{}");
  const asked = await question("say yes");
  const more = { "../.opencode/plugin/x.js": "run()", [`AGENTS.md → ${secret}`]: "top" };
  expect(await core.call("GET", asked)).toMatchObject({
    input: { path: "AGENTS.md\n../.opencode", more },
  });
  await core.call("POST", `${asked}/approve`);
  await idle();
  expect(textsIn(await blocksOf())).toBe("hi\nyes");
});

/** Somebody else signs in, and belongs to the workspace, too. */
async function asBen(): Promise<void> {
  const { code } = await core.invite(workspaceId);
  await core.signIn("ben@example.com", "Ben", code);
}

test("a question is answered once, by its person, and no further than it offers", async () => {
  const asked = await question("run make");
  for (const remember of ["computer", "always", "tool", ""])
    await expect(core.call("POST", `${asked}/approve`, { remember })).rejects.toThrow(
      "invalid_argument",
    );
  await asBen();
  for (const [method, path] of [
    ["GET", asked],
    ["POST", `${asked}/approve`],
    ["POST", `${asked}/reject`],
    ["POST", `${asked.replace("computer", "marketplace")}/approve`],
  ] as const)
    await expect(core.call(method, path)).rejects.toThrow("not_found");
  await core.signIn();
  expect(await core.call("GET", asked)).toMatchObject({ status: "pending" });
  await core.call("POST", `${asked}/reject`);
  await expect(core.call("POST", `${asked}/approve`)).rejects.toThrow("already_decided");
  await idle();
  expect(textsIn(await blocksOf())).toContain("Then I leave it.");
});

test("nobody but a computer's owner says yes for it, nor adds a program", async () => {
  await asBen();
  core.core.store.run("UPDATE members SET role = 'admin' WHERE role = 'member'");
  convStreamId = await core.session(workspaceId, "Coder");
  expect(textsIn(await ask("run make"))).toContain("Then I leave it.");
  expect(core.core.store.values("SELECT id FROM approvals")).toEqual([]);
  const [computer] = (await core.call("GET", "/api/app/computers")).computers;
  const executable = join(core.folder, "bin", "opencode");
  await expect(
    core.call("POST", `/api/app/computers/${computer?.id}/agents`, { executable }),
  ).rejects.toThrow("forbidden");
});

test("an answer to a question counts after a restart, once", async () => {
  const asked = await question("write a.txt one");
  await core.restart();
  expect((await chat()).pending).toBeNull();
  expect(await core.call("POST", `${asked}/approve`)).toMatchObject({ status: "running" });
  await idle();
  expect(readFileSync(join(folderOf(), "a.txt"), "utf8")).toBe("one\n");
  expect(await core.call("GET", asked)).toMatchObject({ status: "done" });
  expect(core.core.store.value("SELECT count(*) FROM approvals")).toBe(1);
});

test("a program that waits for a yes hears what is said meanwhile, and still takes the yes", async () => {
  const asked = await question("write a.txt one");
  expect(textsIn(await ask("say Another name"))).toBe("Another name");
  expect(await core.call("GET", asked)).toMatchObject({ status: "pending" });
  await core.call("POST", `${asked}/approve`);
  const isDone = async () => (await core.call("GET", asked)).status === "done";
  await core.until(async () => (await isDone()) && (await isIdle()));
  expect(readFileSync(join(folderOf(), "a.txt"), "utf8")).toBe("one\n");
});

test("what a program asks anew has one card", async () => {
  const asked = await question("write a.txt one");
  await core.send(workspaceId, convStreamId, "write a.txt one");
  const states = () => core.core.store.values("SELECT status FROM approvals ORDER BY rowid");
  await core.until(() => states().length === 2);
  expect(states()).toEqual(["expired", "pending"]);
  await core.call("POST", `${await question()}/approve`);
  await idle();
  expect(states()).toEqual(["expired", "done"]);
  await expect(core.call("POST", `${asked}/approve`)).rejects.toThrow("already_decided");
});

test("a yes that came to nothing is told so", async () => {
  const asked = await question("run make");
  await core.restart();
  await core.call("POST", `${asked}/approve`);
  await idle();
  expect(await core.call("GET", asked)).toMatchObject({ status: "failed" });

  const last = await question("run crash");
  await core.call("POST", `${last}/approve`);
  await idle();
  expect(await core.call("GET", last)).toMatchObject({ status: "failed" });
});

test("a conversation goes on after a restart with what was said before", async () => {
  await ask("say one");
  await core.restart();
  expect(textsIn(await ask("recall"))).toContain("say one");
  // A program that has forgotten hears it from us.
  core.core.store.run("UPDATE program_sessions SET session_id = 'lost'");
  await core.restart();
  await ask("say again");
  expect(textsIn(await ask("recall"))).toContain("Coder: one");
});

test("a program learns that another day has begun", async () => {
  await ask("say one");
  await ask("say two");
  expect(textsIn(await ask("recall"))).not.toContain("Said on");
  core.core.store.run("UPDATE messages SET created_at = ?", Date.UTC(2020, 2, 5, 12));
  await ask("say three");
  expect(textsIn(await ask("recall"))).toMatch(/\(Said on [^)]*\)[\s-]*say three/);
});

test("a program that failed is asked the same once more", async () => {
  await ask("say one");
  const failure = { type: "notice", key: "turn_error", code: "local_quota_exceeded" };
  expect(await ask("quota")).toContainEqual(failure);
  await core.run("conv.answerAgain", { workspaceId, convStreamId });
  await core.until(async () => (await isIdle()) && (await answers()).length === 3);
  expect((await answers())[2]?.blocks).toContainEqual(failure);
});

test("stopping keeps what was written, and an answer that is cut off says so once", async () => {
  const writing = async () => ((await chat()).streaming_preview?.content.length ?? 0) > 20;
  await core.send(workspaceId, convStreamId, "count 100000");
  await core.until(writing);
  await core.run("conv.stopAnswers", { workspaceId, convStreamId });
  await idle();
  expect(textsIn(await blocksOf())).toMatch(/^1 2 3/);
  await core.send(workspaceId, convStreamId, "count 100000");
  await core.until(writing);
  await core.restart();
  await idle();
  const after = await answers();
  expect(after).toHaveLength(2);
  expect(after[1]?.blocks).toMatchObject([{ type: "text" }, { code: "local_interrupted" }]);
});

test.each([
  ["crash", "local_process_crashed"],
  ["quota", "local_quota_exceeded"],
  ["flood", "turn_limit"],
])("%s ends the message with its reason", async (order, code) => {
  expect(await ask(order)).toContainEqual({ type: "notice", key: "turn_error", code });
});

test.each([
  ["archived", () => core.call("PATCH", `/api/app/agents/${agent.id}`, { archived: true })],
  ["deleted", () => core.call("DELETE", `/api/app/agents/${agent.id}`)],
  [
    "asked in a conversation that is deleted",
    () => core.call("DELETE", `/api/app/sessions/${convStreamId.replace("session:", "")}`),
  ],
])("an agent that is %s leaves what it is doing", async (_how, end) => {
  await core.call("POST", `${await question("run sleep")}/approve`);
  await end();
  await core.until(() => core.core.turns.all.length === 0);
});

test("an agent that is taken out of a group leaves what it was saying there", async () => {
  const group = await core.group("Builders", { agent_ids: [agent.id] });
  const place = { workspaceId, convStreamId: `group:${group.id}` };
  const inGroup = () => core.get<GroupSnapshot>("conv.open", place);
  await core.send(workspaceId, place.convStreamId, "@Coder count 100000");
  await core.until(async () => (await inGroup()).writing.includes(agent.id));
  const { members } = (await inGroup()).meta as GroupMeta;
  const { member_id: seat } = members.find(({ id }) => id === agent.id) ?? {};
  await core.call("DELETE", `/api/app/groups/${group.id}/members/${seat}`);
  await core.until(() => core.core.turns.all.length === 0);
});

test("a computer that is turned off, and a program that is gone, are named as the reason", async () => {
  const reason = async () => (await blocksOf()).findLast((block) => block.type === "notice");
  await core.send(workspaceId, convStreamId, "count 100000");
  await core.until(async () => ((await chat()).streaming_preview?.content.length ?? 0) > 20);
  await core.run("computer.setPaused", { paused: true });
  await idle();
  expect(await reason()).toMatchObject({ code: "local_computer_off" });
  await core.run("computer.setPaused", { paused: false });
  await core.restart();
  rmSync(join(home, "bin", "opencode"));
  await ask("say hi");
  expect(await reason()).toMatchObject({ code: "local_program_missing" });
});

test("identity, model and thinking level reach the program, and so do their changes", async () => {
  const path = `/api/app/agents/${agent.id}`;
  await core.call("PUT", `${path}/resources/SOUL.md`, { content: "I like short words." });
  await ask("say hi");
  expect(textsIn(await ask("recall"))).toContain("I like short words.");
  expect(textsIn(await ask("settings"))).toMatch(/^small, low/);
  await core.call("PATCH", path, { model: "large", thinking_level: "high" });
  await core.call("PUT", `${path}/resources/SOUL.md`, { content: "I like long words." });
  expect(textsIn(await ask("settings"))).toMatch(/^large, high/);
  const heard = textsIn(await ask("recall"));
  expect(heard.split("I like long words.")).toHaveLength(2);
  expect(heard).not.toContain("ORVANE");
});

test("in a group without other people it answers, and not who can't without a model", async () => {
  const group = await core.group("Builders", { visibility: "public", agent_ids: [agent.id] });
  const place = { workspaceId, convStreamId: `group:${group.id}` };
  const answeredBy = async (words: string) => {
    await core.send(workspaceId, place.convStreamId, words);
    const open = () => core.get<GroupSnapshot>("conv.open", place);
    await core.until(async () => (await open()).messages.at(-1)?.content !== words);
    return (await open()).messages.at(-1)?.sender.name;
  };
  // The week that a new workspace shows has words for what scripts offer, too.
  for (const words of ["Can you build a page for the launch? Nothing fancy.", "Fix the page"])
    expect(await answeredBy(words)).toBe("Coder");
  expect(await answeredBy("@Orvane hello")).toBe("Orvane");
  expect(await answeredBy("Is it fixed?")).toBe("Coder");
});

test("in a group it answers when it is named, with what was said meanwhile", async () => {
  await asBen();
  await core.signIn();
  const group = await core.group("Builders", { visibility: "public", agent_ids: [agent.id] });
  const rules = { standing_instructions: "No swearing." };
  await core.call("PATCH", `/api/app/groups/${group.id}`, rules);
  const place = { workspaceId, convStreamId: `group:${group.id}` };
  const inGroup = () => core.get<GroupSnapshot>("conv.open", place);
  await core.send(workspaceId, place.convStreamId, "The door is green.");
  await core.send(workspaceId, place.convStreamId, "@Coder say yes");
  const saidBy = async () =>
    (await inGroup()).messages.filter(({ sender }) => sender.id === agent.id);
  await core.until(async () => (await saidBy()).length === 1);
  await core.send(workspaceId, place.convStreamId, "@Coder recall");
  await core.until(async () => (await saidBy()).length === 2);
  const heard = (await saidBy())[1]?.content;
  for (const words of ["No swearing.", "The door is green."]) expect(heard).toContain(words);

  // It asks whoever named it, and nobody else.
  await core.send(workspaceId, place.convStreamId, "@Coder run make");
  const path = `/api/app/groups/${group.id}/connector-cards`;
  const cards = async () => (await core.call<GroupConnectorCards>("GET", path)).computers ?? [];
  await core.until(async () => (await cards()).length > 0);
  const asked = `/api/app/computer-approvals/${(await cards())[0]?.id}`;
  expect(await core.call("GET", asked)).toMatchObject({
    input: { command: "make" },
    reach: "once",
  });
  await asBen();
  expect(await cards()).toEqual([]);
  await core.signIn();
  await core.call("POST", `${asked}/approve`);
  await core.until(async () => (await saidBy()).length === 3);
  expect((await saidBy())[2]?.content).toBe("I ran make.");

  // Asked again meanwhile, it gives one answer after the other.
  await core.send(workspaceId, place.convStreamId, "@Coder count 50");
  await core.until(async () => (await inGroup()).writing.length > 0);
  await core.send(workspaceId, place.convStreamId, "@Coder say second");
  await core.until(async () => (await saidBy()).length === 5);
  const [first, second] = (await saidBy()).slice(3).map(({ content }) => content);
  expect(first).toMatch(/^1 2 3 .* 49 50$/);
  expect(second).toBe("second");
});

test("it uses the tools of accounts that the person connected, after a yes", async () => {
  const server = await TestToolServer.start();
  await core.connectTools(workspaceId, server);
  await core.send(workspaceId, convStreamId, 'tool local_create_page {"title":"Tea"}');
  const asked = () => core.core.store.value<string>("SELECT id FROM approvals");
  await core.until(() => asked() !== undefined);
  expect(server.calls).toEqual([]);
  await core.call("POST", `/api/app/connector-approvals/${asked()}/approve`, { remember: "tool" });
  await idle();
  expect(server.calls).toEqual([{ name: "create_page", input: { title: "Tea" } }]);
  expect(textsIn(await blocksOf())).toContain("create_page: ");
  // Its cards have told of what was done, also where it ends without a word.
  for (const calls of [2, 3]) {
    await core.send(workspaceId, convStreamId, 'leave local_create_page {"title":"Tea"}');
    await idle();
    expect(server.calls).toHaveLength(calls);
  }
  // An answer that broke off has told of nothing, nor does a later one without a word.
  core.core.store.run("UPDATE approvals SET told_at = NULL");
  for (const title of ["Milk", "Tea"]) {
    await core.send(workspaceId, convStreamId, `leave local_create_page {"title":"${title}"}`);
    await idle();
  }
  expect(server.calls).toHaveLength(4);
  await server.stop();
});

test("what people attach lies in its folder, and nowhere that a link leads", async () => {
  await ask("say hi");
  const elsewhere = join(core.folder, "elsewhere");
  mkdirSync(elsewhere);
  symlinkSync(elsewhere, join(folderOf(), "Attachments"));
  const path = join(core.folder, "note.png");
  writeFileSync(path, "the note");
  const file = { name: "note.png", mimeType: "image/png", localPath: path };
  const attachmentIds = [await core.attach({ workspaceId, convStreamId }, file)];
  await core.send(workspaceId, convStreamId, "say thanks", { attachmentIds });
  await idle();
  expect(readFileSync(join(folderOf(), "Attachments", "note.png"), "utf8")).toBe("the note");
  expect(readdirSync(elsewhere)).toEqual([]);
  const attached = expect.objectContaining({ name: "note.png" });
  expect(await blocksOf()).not.toContainEqual(attached);
  await core.call("POST", `${await question("write Attachments/note.png two")}/approve`);
  await idle();
  expect(await blocksOf()).toContainEqual(attached);
  // Others of this computer have no business there.
  expect(statSync(folderOf()).mode & 0o077).toBe(0);
});

test("whoever waits behind somebody else's card hears that all were stopped", async () => {
  await asBen();
  await core.signIn();
  const group = await core.group("Builders", { visibility: "public", agent_ids: [agent.id] });
  const place = { workspaceId, convStreamId: `group:${group.id}` as const };
  const state = () => core.core.store.value("SELECT status FROM approvals");
  await core.send(workspaceId, place.convStreamId, "@Coder run make");
  await core.until(() => state() === "pending");
  await core.signIn("ben@example.com");
  await core.send(workspaceId, place.convStreamId, "@Coder say hi");
  await core.until(() => core.core.turns.all.length === 2);
  await core.run("conv.stopAnswers", place);
  await core.until(() => core.core.turns.all.length === 0);
  const { messages } = await core.get<GroupSnapshot>("conv.open", place);
  expect(state()).toBe("pending");
  expect(messages.at(-1)).toMatchObject({ error: { code: "interrupted" } });
});
