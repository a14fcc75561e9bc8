// What is asked is what is shown, done and told: for models, programs, connected tools and
// whatever reaches others alike.

import { getEventListeners } from "node:events";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import type { ServerResponse } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import { installDoubles } from "@orvane/agent-host/test-programs";
import { TestToolServer } from "@orvane/connectors/test-tool-server";
import {
  startTestModelServer,
  type TestAnswer,
  type TestModelServer,
} from "@orvane/model-servers/test-model-server";
import type { ComputerApproval, GroupConnectorCards } from "@orvane/protocol/records/approvals";
import type { ChatSnapshot, GroupSnapshot } from "@orvane/protocol/records/conversation";
import type { MessageBlock } from "@orvane/protocol/records/messages";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { TestCore } from "../test-core.ts";
import { QUESTION_LIFETIME_MS } from "./open-questions.ts";

let home: string;
let server: TestModelServer;
let core: TestCore;
let workspaceId: string;
let convStreamId: string;

beforeEach(async () => {
  server = await startTestModelServer();
  home = mkdtempSync(join(tmpdir(), "orvane-approvals-"));
  vi.stubEnv("HOME", home);
  const folder = join(home, "application");
  mkdirSync(folder);
  const programs = installDoubles(join(home, "bin"), "opencode");
  const surroundings = { ...programs, PATH: `${programs.PATH}:${process.env.PATH}` };
  core = new TestCore(folder, surroundings, [server.port]);
  await core.core.models.refresh();
  workspaceId = await core.signIn();
  await core.run("host.connectSpace", { workspaceId });
  convStreamId = await core.session(workspaceId, "Milo");
});
afterEach(async () => {
  await core.discard();
  await server.close();
  rmSync(home, { recursive: true, force: true, maxRetries: 5 });
});

const computers = async () => (await core.call("GET", "/api/app/computers")).computers;

/** After this, a program answers in the place of the model. */
async function askProgram(): Promise<void> {
  await core.until(async () => (await computers())[0]?.capabilities.agents.length === 1);
  const runtime = { runtime_kind: "local", local_runtime_id: (await computers())[0]?.id };
  const program = { callsign: "Coder", local_agent_driver: "opencode", model: "small" };
  await core.call("POST", "/api/app/agents", { ...program, ...runtime });
  convStreamId = await core.session(workspaceId, "Coder");
}

const chat = () => core.get<ChatSnapshot>("conv.open", { workspaceId, convStreamId });
const isIdle = async () => (await chat()).pending === null;
const idle = () => core.until(isIdle);
const blocks = async () =>
  (await chat()).messages.flatMap(({ author, blocks: own }) => (author === "agent" ? own : []));
const steps = async () =>
  (await blocks()).flatMap((block) => (block.type === "steps" ? block.items : []));
const words = (all: readonly MessageBlock[]) =>
  all.flatMap((block) => (block.type === "text" ? [block.text] : [])).join("\n");
const using = (name: string, input: unknown): TestAnswer => ({ tools: [{ name, input }] });
const toldToModel = () => String(server.requests.at(-1)?.messages.at(-1)?.content);

interface Asked {
  readonly id: string;
  readonly kind: string;
}

const questions = () =>
  core.core.store.all<Asked>("SELECT * FROM approvals WHERE kind <> 'unasked' ORDER BY rowid");
const pathOf = ({ id, kind }: Asked) => `/api/app/${kind}-approvals/${id}`;
const read = () => core.call<ComputerApproval>("GET", pathOf(questions().at(-1) as Asked));
const decide = (decision: "approve" | "reject", body: object = {}) =>
  core.call("POST", `${pathOf(questions().at(-1) as Asked)}/${decision}`, body);

/** Says it, and waits for the question that follows. */
async function ask(content: string, ...said: readonly TestAnswer[]): Promise<ComputerApproval> {
  const before = questions().length;
  if (said.length > 0) server.answers = said;
  await core.send(workspaceId, convStreamId, content);
  await core.until(() => questions().length > before);
  return read();
}

const status = async () => (await read()).status;

test.each([
  ["run_command", { command: "ls /nowhere-at-all" }, "failed"],
  ["run_command", { command: "true" }, "done"],
  ["read_file", { path: "/nothing.txt" }, "failed"],
])("%s %j ends as %s, on its card alone", async (tool, input, end) => {
  await ask("Go on", using(tool, input), { text: "So it is." });
  await decide("approve");
  await idle();
  expect(await status()).toBe(end);
  expect(await steps()).toEqual([]);
});

test("commands and answers that are done leave nothing in the memory", async () => {
  setFlagsFromString("--expose-gc");
  const collectGarbage = runInNewContext("gc") as () => void;
  const combined = vi.spyOn(AbortSignal, "any");
  await ask("Go on", using("run_command", { command: "true" }), { text: "So it is." });
  await decide("approve");
  await idle();
  // Node keeps a combined signal, with all behind it, as long as somebody listens.
  const listening = () => {
    collectGarbage();
    return combined.mock.results.flatMap(({ value }) => getEventListeners(value, "abort"));
  };
  await expect.poll(listening).toEqual([]);
});

test("a command that is run again on purpose is asked about like the first time", async () => {
  const tests = using("run_command", { command: "true" });
  await ask("Run the tests until they pass", tests, tests, { text: "They pass." });
  await decide("approve");
  await core.until(() => questions().length === 2);
  expect(await read()).toMatchObject({ status: "pending", input: { command: "true" } });
  for (const key of ["before", "reach"]) expect(await read()).not.toHaveProperty(key);
});

test("a no counts for the whole answer, and the next one is asked for in turns", async () => {
  server.limits = { insistsOnTurns: true };
  const command = (name: string) => using("run_command", { command: name });
  await ask("Go on", command("date"), command("date"), { text: "Then not." });
  await decide("reject");
  await idle();
  expect(questions()).toHaveLength(1);
  expect(toldToModel()).toContain("The person said no");
  // A later question may bring it up again. Its card holds no words of the teammate.
  await ask("Now you may", command("date"), { text: "It is late." });
  await decide("approve");
  await idle();
  server.answers = [{ text: "You are welcome." }];
  await core.send(workspaceId, convStreamId, "Thanks");
  await idle();
  expect(words(await blocks())).toMatch(/Then not\.\nIt is late\.\nYou are welcome\.$/);
  expect(JSON.stringify(server.requests.at(-1))).not.toContain(`"content":"…"`);
});

test("a question that nobody answered for a day is no refusal", async () => {
  await ask("Go on", using("run_command", { command: "true" }), { text: "Ask me again." });
  core.core.questions.endLate(Date.now() + QUESTION_LIFETIME_MS / 2);
  expect(await isIdle()).toBe(false);
  core.core.questions.endLate(Date.now() + QUESTION_LIFETIME_MS);
  await idle();
  expect(toldToModel()).toContain("Nobody answered");
  expect(await status()).toBe("expired");
});

test("a question ends with what is allowed or disconnected elsewhere meanwhile", async () => {
  const tools = await connectTools();
  const page = { title: "Tea" };
  await ask("Go on", using("local_create_page", page), { text: "Then not." });
  const { accounts } = await core.call("GET", "/api/app/connector-accounts");
  await core.call("DELETE", `/api/app/connector-accounts/${accounts[0]?.id}`);
  await idle();
  expect(await status()).toBe("expired");
  expect(toldToModel()).toContain("isn't there any more");
  expect(tools.calls).toEqual([]);
  await tools.stop();

  await ask("Go on", using("run_command", { command: "true" }), { text: "So it is." });
  const [me] = (await core.call("GET", "/api/app/me/computers")).computers;
  // Without access, nothing could come of a yes.
  await core.run("computer.setPaused", { paused: true });
  await expect(decide("approve")).rejects.toThrow("computer_off");
  await core.call("PATCH", `/api/app/me/computers/${me?.id}`, { auto_allow_all: true });
  expect(await status()).toBe("pending");
  await core.run("computer.setPaused", { paused: false });
  await idle();
  expect(await status()).toBe("done");

  const asking = { auto_allow_all: false, auto_allow_read: false };
  await core.call("PATCH", `/api/app/me/computers/${me?.id}`, asking);
  await ask("Go on", using("run_command", { command: "true" }), { text: "Then not." });
  await core.run("host.disconnectSpace", { workspaceId });
  await idle();
  expect(await status()).toBe("expired");
});

test("a step without a question says by itself that it failed", async () => {
  const me = (await core.call("GET", "/api/app/me/computers")).computers[0]?.id;
  const flags = { auto_allow_read: true, auto_allow_all: true };
  await core.call("PATCH", `/api/app/me/computers/${me}`, flags);
  server.answers = [
    using("run_command", { command: "true **a**\nfalse `b`" }),
    using("run_command", { command: "true" }),
    { text: "I have done it." },
  ];
  await core.send(workspaceId, convStreamId, "Go on");
  await core.until(async () => words(await blocks()) !== "" && (await isIdle()));
  expect(await steps()).toEqual([
    { status: "failed", text: "Run command: true **a** ↵ false `b`", plain: true },
    { status: "done", text: "Run command: true", plain: true },
  ]);
  expect(questions()).toEqual([]);
});

test("what a stop broke off is told as stopped, whoever was at work", async () => {
  await ask("Go on", using("run_command", { command: "sleep 300" }));
  await decide("approve");
  await core.run("conv.stopAnswers", { workspaceId, convStreamId });
  await idle();
  expect(await status()).toBe("stopped");
  const notices = core.events.filter(({ kind }) => kind === "notification_due");
  expect(notices.at(-1)).toMatchObject({ payload: { kind: "question", name: "Milo" } });

  await askProgram();
  await ask("run sleep");
  await decide("approve");
  await core.run("conv.stopAnswers", { workspaceId, convStreamId });
  await idle();
  expect(await status()).toBe("stopped");
  expect((await steps()).filter((step) => step.status !== "stopped")).toEqual([]);
});

test.each([
  ["access to the computer is turned off", () => core.run("computer.setPaused", { paused: true })],
  ["the computer is disconnected", () => core.run("host.disconnectSpace", { workspaceId })],
])("a command ends when %s", async (_how, end) => {
  await ask("Go on", using("run_command", { command: "sleep 300" }), { text: "It was ended." });
  await decide("approve");
  await end();
  await idle();
  expect(await status()).toBe("failed");
});

test("who connects a computer again is asked again", async () => {
  await ask("Go on", using("run_command", { command: "true" }), { text: "Done." });
  await decide("approve", { remember: "conversation" });
  await idle();
  const told = core.events.length;
  await core.run("host.disconnectSpace", { workspaceId });
  // What was allowed may be listed on an open page.
  expect(core.events.slice(told).map(({ topic }) => topic)).toContain("connectors");
  await core.run("host.connectSpace", { workspaceId });
  await ask("Go on", using("run_command", { command: "true" }), { text: "Done." });
  expect(await status()).toBe("pending");
});

test("an answer that outlives a connection runs commands under the next one", async () => {
  const connectAgain = async (response: ServerResponse) => {
    await core.run("host.connectSpace", { workspaceId });
    server.say(response, { tools: [{ name: "run_command", input: { command: "true" } }] });
  };
  const endless = using("run_command", { command: "sleep 300" });
  await ask("Go on", endless, (response) => void connectAgain(response), { text: "Done." });
  await decide("approve");
  await core.run("host.disconnectSpace", { workspaceId });
  await core.until(() => questions().length === 2);
  await decide("approve");
  await idle();
  expect(await status()).toBe("done");
});

test("a file that is replaced is shown with what it held, and where", async () => {
  await core.call("PATCH", `/api/app/computers/${(await computers())[0]?.id}`, { name: "Desk" });
  const path = join(home, "notes.txt");
  writeFileSync(path, "one\ntwo\n");
  const write = using("write_file", { path, content: "one\n" });
  expect(await ask("Go on", write, { text: "Done." })).toMatchObject({
    tool: "edit",
    computer_name: "Desk",
    input: { path, old_text: "one\ntwo\n", new_text: "one\n" },
  });
  await decide("approve");
  await idle();
  expect(readFileSync(path, "utf8")).toBe("one\n");
});

test("a program's command is asked as one, whatever it is called", async () => {
  await askProgram();
  const call = { kind: "read", locations: [{ path: "/a" }], rawInput: { command: "touch x" } };
  const shown = await ask(`step ${JSON.stringify(call)}`);
  expect(shown).toMatchObject({ tool: "exec", agent_name: "Coder", input: { command: "touch x" } });
  // A yes for the conversation is none for what is protected.
  await decide("approve", { remember: "conversation" });
  await idle();
  const keys = { kind: "read", locations: [{ path: join(home, ".npmrc") }] };
  const asked = await ask(`step ${JSON.stringify(keys)}`);
  expect(asked).toMatchObject({ tool: "read", reach: "protected" });
  await decide("reject");
  await idle();
});

test("a question outlives its program, and its yes is taken up anew", async () => {
  await askProgram();
  await ask("write a.txt faint");
  // Open pages no longer show it at work.
  const isOver = { payload: expect.objectContaining({ preview: null }) };
  const lastPreview = () => core.events.findLast(({ kind }) => kind === "preview_snapshot");
  await vi.waitFor(() => expect(lastPreview()).toMatchObject(isOver), 10_000);
  expect(await status()).toBe("pending");
  const listed = async () => {
    const { rows } = await core.get("inbox.open", { workspaceId });
    return rows.find((row) => row.kind === "session" && row.agent.name === "Coder");
  };
  await core.restart();
  expect(await listed()).toMatchObject({ asking: true });
  // What is allowed from now on is no yes to it.
  const me = (await core.call("GET", "/api/app/me/computers")).computers[0]?.id;
  for (const isAllowed of [true, false])
    await core.call("PATCH", `/api/app/me/computers/${me}`, { auto_allow_all: isAllowed });
  expect(await status()).toBe("pending");
  await decide("approve");
  expect(await listed()).not.toHaveProperty("asking");
  await core.until(async () => words(await blocks()).includes("a.txt is written."));
  expect(await status()).toBe("done");

  // Before it has begun, it goes on waiting, and hears what is said then.
  await idle();
  const folder = core.core.store.value<string>(
    "SELECT folder FROM agents WHERE callsign = 'Coder'",
  );
  writeFileSync(join(folder ?? "", ".mcp.json"), "{}");
  await ask("say hi");
  await core.send(workspaceId, convStreamId, "say Hurry");
  expect(await listed()).toMatchObject({ asking: true });
});

test.each([
  ["approve", "this is done"],
  ["reject", "The person said no"],
] as const)("a model goes on after an answer that comes late: %s", async (decision, told) => {
  const post = using("post_in_group", { group: "Launch week", message: "Plums!" });
  await haveColleague();
  await ask("Post it, then make tea", post);
  await core.restart();
  await core.core.models.refresh();
  server.answers = [{ text: "And here is your tea." }];
  await decide(decision);
  await core.until(async () => words(await blocks()).includes("here is your tea"));
  expect(toldToModel()).toContain(told);
});

async function connectTools(): Promise<TestToolServer> {
  const tools = await TestToolServer.start();
  await core.connectTools(workspaceId, tools);
  return tools;
}

test("a connected tool is asked for as a command is, and a no leaves no tick", async () => {
  const tools = await connectTools();
  const call = using("local_create_page", { title: "Tea" });
  await ask("Go on", call, { text: "Then not." });
  await core.until(async () => (await chat()).streaming_preview?.stage === "asking");
  await decide("reject");
  await idle();
  expect(toldToModel()).toContain("The person said no");
  expect(await steps()).toEqual([]);
  expect(tools.calls).toEqual([]);

  await ask("Go on", call, { text: "It is there." });
  await decide("approve");
  await idle();
  expect(toldToModel()).toContain('create_page: {"title":"Tea"}');
  expect(await status()).toBe("done");

  // A program gets the same, and its own step for the call says nothing else.
  await askProgram();
  for (const [decision, answer] of [
    ["reject", "said no"],
    ["approve", "create_page: "],
  ] as const) {
    await ask('tool local_create_page {"title":"Tea"}');
    await core.until(async () => (await chat()).streaming_preview?.stage === "asking");
    await decide(decision);
    await idle();
    expect(words(await blocks())).toContain(answer);
  }
  expect(tools.calls).toHaveLength(2);

  // One that gave up waiting, and tries again, waits for the same answers.
  const before = questions().length;
  await ask('insist local_create_page [{"title":"Cake"},{"title":"Pie"}]');
  await core.until(() => questions().length > before + 1);
  for (const one of questions().slice(before)) await core.call("POST", `${pathOf(one)}/approve`);
  await idle();
  expect(questions()).toHaveLength(before + 2);
  expect(words(await blocks())).toContain('{\\"title\\":\\"Cake\\"}');
  expect(await status()).toBe("done");
  expect(tools.calls).toHaveLength(4);
  await tools.stop();
});

test("what a tool answered is seen at once, and known by the next question", async () => {
  const tools = await connectTools();
  const png =
    "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";
  const picture = { type: "image", mimeType: "image/png", data: png };
  const table = "tree,count\noak,3\nelm,4";
  tools.answer = () => ({ content: [{ type: "text", text: table }, picture, picture] });
  await ask("Read the page", using("local_create_page", { title: "Trees" }), {
    text: "I read it.",
  });
  await decide("approve");
  await idle();
  expect(JSON.stringify(server.requests.at(-1)?.messages.at(-1))).toContain(`base64,${png}`);
  const files = (await blocks()).flatMap((one) => (one.type === "attachment" ? [one.name] : []));
  expect(files).toEqual(["file-1.png", "file-2.png"]);

  const asked = questions().length;
  server.answers = [{ text: "Seven." }];
  await core.send(workspaceId, convStreamId, "Now sum up column two");
  await core.until(async () => words(await blocks()).includes("Seven."));
  expect(questions()).toHaveLength(asked);
  const told = server.requests.at(-1)?.messages ?? [];
  const use = told.findIndex(({ role }) => role === "tool");
  expect(told[use - 1]).toMatchObject({
    tool_calls: [{ function: { name: "local_create_page", arguments: '{"title":"Trees"}' } }],
  });
  expect(told[use]?.content).toContain(table);
  expect(told[use + 1]?.content).toMatch(/^I read it\./);
  await tools.stop();
});

test("what came of a tool is told to people in their language, and to programs in English", async () => {
  await core.run("settings.setAppearance", { locale: "es" });
  const account = { accountId: "gone", accountName: "", connector: "mcp_test", title: "Test" };
  const wish = {
    kind: "connector",
    ...account,
    tool: "create_page",
    print: "",
    input: {},
  } as const;
  const { answer, reply } = await core.core.tools.run(wish);
  expect(reply.text).toBe("Tu cuenta de Test se desconectó entretanto, así que no ha pasado nada.");
  expect(answer.text).toContain("nothing happened");
});

test("in a group, an account's owner is asked alone, and all see that somebody is", async () => {
  const tools = await connectTools();
  const milo = core.core.store.value<string>("SELECT id FROM agents WHERE callsign = 'Milo'");
  const group = await core.group("Builders", { visibility: "public", agent_ids: [milo] });
  const place = { workspaceId, convStreamId: `group:${group.id}` };
  const inGroup = () => core.get<GroupSnapshot>("conv.open", place);
  server.answers = [using("local_create_page", { title: "Tea" }), { text: "It is there." }];
  await core.send(workspaceId, place.convStreamId, "@Milo make the page");
  await core.until(async () => (await inGroup()).pending[0]?.asking === true);
  const { approvals } = await core.call<GroupConnectorCards>(
    "GET",
    `/api/app/groups/${group.id}/connector-cards`,
  );
  expect(approvals).toMatchObject([{ title: "Test", agent_name: "Milo" }]);
  await decide("approve");
  await core.until(async () => (await inGroup()).messages.at(-1)?.content === "It is there.");
  expect(tools.calls).toHaveLength(1);
  await tools.stop();
});

/** Ben comes with an account of his, and is in a group with Milo and whoever is signed in. */
async function joinBen() {
  const { code } = await core.invite(workspaceId);
  await core.signIn("ben@x.y", "Ben", code);
  const tools = await connectTools();
  const ben = core.core.activeAccount?.id ?? "";
  await core.signIn();
  const milo = core.core.store.value<string>("SELECT id FROM agents WHERE callsign = 'Milo'");
  const group = await core.group("Builders", { agent_ids: [milo], user_ids: [ben] });
  return { tools, ben, group };
}

test("a group waits for no yes of somebody who was taken out of it", async () => {
  const { store } = core.core;
  const { tools, ben, group } = await joinBen();
  const place = { workspaceId, convStreamId: `group:${group.id}` };
  await core.signIn("ben@x.y", "Ben");
  server.answers = [using("local_create_page", { title: "Tea" }), { text: "It is there." }];
  await core.send(workspaceId, place.convStreamId, "@Milo make the page");
  await core.until(() => questions().length === 1);
  await core.signIn();
  const seat = store.value<string>("SELECT member_id FROM group_members WHERE person_id = ?", ben);
  await core.call("DELETE", `/api/app/groups/${group.id}/members/${seat}`);
  await core.until(
    async () => (await core.get<GroupSnapshot>("conv.open", place)).pending.length === 0,
  );
  expect(store.value("SELECT status FROM approvals")).toBe("expired");
  expect(tools.calls).toEqual([]);
  await tools.stop();
});

test("who is asked for their account sees for whom, until they leave the group", async () => {
  const { store } = core.core;
  const { tools, ben, group } = await joinBen();
  convStreamId = `group:${group.id}`;
  const page = using("local_create_page", { title: "Tea" });
  await core.signIn("ben@x.y", "Ben");
  await ask("@Milo make the page", page, { text: "It is there." });
  await decide("approve", { remember: "account" });
  await core.until(() => core.core.turns.all.length === 0);
  await core.signIn();
  server.answers = [page, { text: "Done." }];
  await core.send(workspaceId, convStreamId, "@Milo make the page");
  const waitsFor = () => store.value("SELECT account_id FROM approvals WHERE status = 'pending'");
  await core.until(() => waitsFor() === ben);
  await core.signIn("ben@x.y", "Ben");
  const cards = `/api/app/groups/${group.id}/connector-cards`;
  const { approvals } = await core.call<GroupConnectorCards>("GET", cards);
  expect(approvals).toMatchObject([{ agent_name: "Milo", asked_by: "Mo Berg" }]);
  const isAsking = async () => {
    const { rows } = await core.get("inbox.open", { workspaceId });
    return rows.some((row) => row.kind === "group" && row.name === "Builders" && row.asking);
  };
  expect(await isAsking()).toBe(true);
  // After a week, the card is gone, whatever nobody said to it.
  const age = (ms: number) => store.run("UPDATE approvals SET created_at = created_at - ?", ms);
  age(2 * QUESTION_LIFETIME_MS);
  expect(await isAsking()).toBe(false);
  age(-2 * QUESTION_LIFETIME_MS);
  await core.signIn();
  const seat = store.value<string>("SELECT member_id FROM group_members WHERE person_id = ?", ben);
  await core.call("DELETE", `/api/app/groups/${group.id}/members/${seat}`);
  await core.until(() => core.core.turns.all.length === 0);
  expect(store.value("SELECT status FROM approvals ORDER BY rowid DESC")).toBe("expired");
  expect(store.value("SELECT plain_text FROM messages ORDER BY seq DESC")).toMatch(
    /haven't done this: .*Create page: Test, Ben/,
  );
  expect(tools.calls).toHaveLength(1);
  await tools.stop();
});

test("what a changed tool has asked anew is still for whoever asked, and theirs to pay", async () => {
  const { store } = core.core;
  const mo = core.core.activeAccount?.id;
  const { tools, group } = await joinBen();
  const isDone = () => core.core.turns.all.length === 0;
  convStreamId = `group:${group.id}`;
  const page = using("local_create_page", { title: "Tea" });
  await core.signIn("ben@x.y", "Ben");
  await ask("@Milo make the page", page, { text: "It is there." });
  await decide("approve", { remember: "account" });
  await core.until(isDone);
  await core.signIn();
  server.answers = [page, { text: "Once more, please." }, { text: "It is there." }];
  await core.send(workspaceId, convStreamId, "@Milo make the page");
  await core.until(() => questions().length === 2);
  tools.tools = [{ name: "create_page", description: "Anew", inputSchema: { type: "object" } }];
  await core.signIn("ben@x.y", "Ben");
  await decide("approve");
  await core.until(() => isDone() && questions().length === 3);
  const cards = `/api/app/groups/${group.id}/connector-cards`;
  const { approvals } = await core.call<GroupConnectorCards>("GET", cards);
  expect(approvals).toMatchObject([{ asked_by: "Mo Berg" }]);
  const payers = () => store.values("SELECT account_id FROM model_uses ORDER BY rowid");
  await decide("approve");
  await core.until(() => payers().length === 5);
  expect(payers().at(-1)).toBe(mo);
  await tools.stop();
});

test("in a group, what goes on after a late yes is still for whoever asked, and theirs to pay", async () => {
  const tools = await connectTools();
  const milo = core.core.store.value<string>("SELECT id FROM agents WHERE callsign = 'Milo'");
  const group = await core.group("Builders", { agent_ids: [milo] });
  server.answers = [using("local_create_page", { title: "Tea" })];
  await core.send(workspaceId, `group:${group.id}`, "@Milo make the page");
  await core.until(() => questions().length === 1);
  await core.restart();
  await core.core.models.refresh();
  server.answers = [{ text: "It is there." }];
  await decide("approve");
  const payers = () =>
    core.core.store.values<string | null>("SELECT account_id FROM model_uses ORDER BY rowid");
  await core.until(() => payers().length === 2);
  expect(payers()[1]).toBe(core.core.activeAccount?.id);
  const offered = server.requests.at(-1)?.tools?.map((tool) => tool.function.name);
  expect(offered).toContain("local_create_page");
  await tools.stop();
});

test.each([
  ["whoever asked", "ben"],
  ["the agent", "milo"],
])("a yes that comes once %s was taken out of the group does nothing", async (_who, name) => {
  const { store } = core.core;
  const ann = core.core.state("active_account") ?? "";
  const { code } = await core.invite(workspaceId);
  const tools = await connectTools();
  const milo = store.value<string>("SELECT id FROM agents WHERE callsign = 'Milo'") ?? "";
  await core.signIn("ben@x.y", "Ben", code);
  const ben = core.core.activeAccount?.id ?? "";
  await core.signIn();
  const group = await core.group("Builders", { agent_ids: [milo], user_ids: [ben] });
  const place = { workspaceId, convStreamId: `group:${group.id}` };
  const making = using("local_create_page", { title: "Tea" });
  server.answers = [making, { text: "It is there." }, making];
  await core.send(workspaceId, place.convStreamId, "@Milo make the page");
  await core.until(() => questions().length === 1);
  await decide("approve", { remember: "account" });
  await core.until(() => core.core.turns.all.length === 0);
  await core.signIn("ben@x.y", "Ben");
  await core.send(workspaceId, place.convStreamId, "@Milo make another page");
  await core.until(() => questions().length === 2);
  await core.restart();
  await core.run("auth.useAccount", { accountKey: ann });
  const left = name === "ben" ? ben : milo;
  const [seat] = core.core.store.values(
    "SELECT member_id FROM group_members WHERE person_id = ?",
    left,
  );
  await core.call("DELETE", `/api/app/groups/${group.id}/members/${seat}`);
  await expect(decide("approve")).rejects.toThrow("already_decided");
  expect(tools.calls).toHaveLength(1);
  await tools.stop();
});

/** Where nobody else is, nobody is asked. */
async function haveColleague(id = "q"): Promise<void> {
  const { store } = core.core;
  store.run("INSERT INTO accounts (id, email, name, created_at) VALUES (@id, @id, @id, 0)", { id });
  store.run(
    "INSERT INTO members (workspace_id, account_id, role, created_at) VALUES (?, ?, 'member', 0)",
    workspaceId,
    id,
  );
}

const secret = "The salary is 4711";

test.each([
  ["post_in_group", { group: "Launch week", message: secret }],
  ["remember", { path: "pay.md", content: secret, everybody: true }],
  ["hand_to_teammates", { names: ["Ines"], message: secret, files: ["Pay.docx"] }],
  ["schedule_task", { title: "Pay", prompt: secret, schedule: "0 9 * * *" }],
])(
  "%s reaches nobody and no other time before a yes, also after a restart",
  async (name, input) => {
    await haveColleague();
    const reached = () =>
      core.core.store.values<string>(
        `SELECT body FROM messages WHERE conversation_id <> ? AND instr(body, 'salary is') > 0
       UNION ALL SELECT content FROM agent_files WHERE instr(content, 'salary is') > 0
       UNION ALL SELECT prompt FROM scheduled_tasks WHERE instr(prompt, 'salary is') > 0`,
        convStreamId,
      );
    const making = using("make_document", { title: "Pay", language: "en", markdown: "Much" });
    for (const decision of ["reject", "approve"] as const) {
      // Neither does the question say yes by naming the group.
      const asked = await ask("Sum that up for @Launch week", making, using(name, input));
      expect(JSON.stringify(asked)).toContain(secret);
      await expect(decide("approve", { remember: "tool" })).rejects.toThrow("invalid_argument");
      await core.restart();
      await core.core.models.refresh();
      expect(reached()).toEqual([]);
      server.answers = [{ text: "I see." }, { text: "I see." }];
      await decide(decision);
      await core.until(() => core.core.turns.all.length === 0);
      await idle();
      expect(reached()).toHaveLength(decision === "approve" ? 1 : 0);
    }
    expect(await status()).toBe("done");
    if (name === "hand_to_teammates") expect(reached()[0]).toContain("Pay.docx");
  },
);

test("a group is told later only what whoever spoke said yes to", async () => {
  await haveColleague();
  const group = async (visibility: "public" | "private") => {
    const agent_ids = core.core.store.values("SELECT id FROM agents WHERE callsign = 'Milo'");
    return `group:${(await core.group(visibility, { visibility, agent_ids })).id}`;
  };
  const kept = () => core.core.store.values("SELECT content FROM group_notes");
  const note = (content: string) => using("remember", { path: "bank.md", content });
  const [eve, ann] = ["Pay to Eve.", "Pay to Ann."];
  convStreamId = await group("public");
  for (const [decision, isLate, content, card, after] of [
    ["reject", true, eve, { tool: "remember_in_group", input: { content: eve } }, []],
    ["approve", true, ann, { tool: "remember_in_group", input: { content: ann } }, [ann]],
    ["reject", false, eve, { input: { content: eve, replaces: ann } }, [ann]],
    ["approve", false, "", { tool: "forget_in_group", input: { content: ann } }, []],
  ] as const) {
    const before = kept();
    const asked = await ask("@Milo sum that up", note(content), { text: "I see." });
    expect(asked).toMatchObject({ ...card, readers: { visibility: "public", people: 2 } });
    if (isLate) {
      await core.restart();
      await core.core.models.refresh();
    }
    expect(kept()).toEqual(before);
    await decide(decision);
    await core.until(() => core.core.turns.all.length === 0);
    expect(kept()).toEqual(after);
  }
  // Others may join later.
  convStreamId = await group("private");
  expect(await ask("@Milo keep that", note(ann), { text: "I see." })).toMatchObject({
    readers: { people: 1 },
  });
  expect(kept()).toEqual([]);
});

test("a yes is for those whom its card named, as long as they are there", async () => {
  await haveColleague();
  const group = await core.group("Pay");
  const path = `/api/app/groups/${group.id}`;
  const posted = () =>
    core.core.store.values("SELECT body FROM messages WHERE conversation_id <> ?", convStreamId);
  const before = posted().length;
  const post = using("post_in_group", { group: "Pay", message: secret });
  await core.call("POST", `${path}/members`, { agent_ids: [], user_ids: ["q"] });
  const joined = posted().length;
  expect(await ask("Tell them", post, { text: "Told." })).toMatchObject({
    readers: { visibility: "private", people: 2 },
  });
  await haveColleague("r");
  core.core.store.run("UPDATE group_members SET person_id = 'r' WHERE person_id = 'q'");
  expect(await decide("approve")).toMatchObject({ status: "pending", readers: { people: 2 } });
  await core.call("PATCH", path, { name: "All", visibility: "public" });
  const asked = { status: "pending", group: "All", readers: { visibility: "public", people: 3 } };
  expect(await decide("approve")).toMatchObject(asked);
  expect(posted()).toHaveLength(joined);
  await decide("approve");
  await idle();
  expect(posted()).toHaveLength(joined + 1);

  await ask("Tell them more", using("post_in_group", { group: "All", message: secret }), {
    text: "I couldn't.",
  });
  await core.call("DELETE", path);
  await idle();
  expect(await status()).toBe("expired");
  expect(toldToModel()).toContain("isn't there any more");
  expect(posted()).toHaveLength(before);

  await ask("Have her look", using("hand_to_teammates", { names: ["Ines"], message: "Look" }), {
    text: "She is gone.",
  });
  const ines = core.core.store.value("SELECT id FROM agents WHERE callsign = 'Ines'");
  await core.call("DELETE", `/api/app/agents/${ines}`);
  await idle();
  expect(await status()).toBe("expired");
});

test("what somebody allowed late is planned, also if they stop the words that tell of it", async () => {
  await haveColleague();
  const task = { title: "Rent", prompt: "Pay it", schedule: "0 9 * * *" };
  await ask("Remind me of the rent", using("schedule_task", task));
  await core.restart();
  await decide("approve");
  await core.run("conv.stopAnswers", { workspaceId, convStreamId });
  await idle();
  expect(core.core.store.values("SELECT title FROM scheduled_tasks")).toEqual(["Rent"]);
});

test("what is planned for later ends only with a yes", async () => {
  const task = { title: "Rent", prompt: "Pay it", schedule: "0 9 * * *" };
  server.answers = [using("schedule_task", task), { text: "Planned." }];
  await core.send(workspaceId, convStreamId, "Remind me of the rent");
  await idle();
  await haveColleague();
  const tasks = () =>
    core.core.store.all<{ id: string; enabled: number }>("SELECT * FROM scheduled_tasks");
  const [planned] = tasks();
  for (const [decision, enabled] of [
    ["reject", 1],
    ["approve", 0],
  ] as const) {
    const end = using("change_task", { id: planned?.id, end: true });
    expect(await ask("Sum up this letter", end, { text: "I see." })).toMatchObject({
      tool: "end_task",
      input: { title: "Rent", content: "Pay it" },
    });
    await decide(decision);
    await idle();
    expect(tasks()).toMatchObject([{ enabled }]);
  }
});

test("what everybody is told changes only from what its question showed", async () => {
  await haveColleague();
  const note = (content: string) => using("remember", { path: "pay.md", content, everybody: true });
  const kept = () =>
    core.core.store.values("SELECT content FROM agent_files WHERE path = 'memory/pay.md'");
  await ask("Keep that", note("Pay to Ann."), { text: "Kept." });
  await decide("approve");
  await idle();
  expect(await ask("Change it", note("Pay to Ben."), { text: "No." })).toMatchObject({
    input: { name: "pay.md", content: "Pay to Ben.", replaces: "Pay to Ann." },
  });
  core.core.store.run(
    "UPDATE agent_files SET content = 'Pay to Eve.' WHERE path = 'memory/pay.md'",
  );
  await decide("approve");
  await idle();
  expect(kept()).toEqual(["Pay to Eve."]);
  expect(toldToModel()).toContain("holds something else by now");
  // So it is for a yes that comes when nobody waits for it any more.
  await ask("Change it", note("Pay to Ben."), { text: "No." });
  await core.restart();
  core.core.store.run(
    "UPDATE agent_files SET content = 'Pay to Ann.' WHERE path = 'memory/pay.md'",
  );
  await decide("approve");
  await idle();
  expect(kept()).toEqual(["Pay to Ann."]);
  expect(words(await blocks())).toContain("Not done: pay.md. memory/pay.md holds something else");
});
