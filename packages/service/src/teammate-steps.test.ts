// Ann's computer is connected to a workspace that a service keeps. Its teammates think there, and may
// use her computer when she asks them, after her yes on that very computer.

import {
  appendFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import type { ServerResponse } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { decideElsewhere } from "@orvane/local-core/teammates/approvals";
import { TestCore, withoutPrograms } from "@orvane/local-core/test-core";
import {
  startTestModelServer,
  type TestAnswer,
  type TestModelServer,
} from "@orvane/model-servers/test-model-server";
import type { ComputerApproval } from "@orvane/protocol/records/approvals";
import type { ComputerWork, WorkOrder } from "@orvane/protocol/records/computer-work";
import type { ChatSnapshot } from "@orvane/protocol/records/conversation";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { BadLine } from "./bad-line.ts";
import { TestService } from "./test-service.ts";

let home: string;
let house: TestService;
let models: TestModelServer;
let line: BadLine;
let ann: TestCore;
let ben: TestCore;
let workspaceId: string;
/** Ann's conversation with Milo. */
let session: string;

async function enter(name: string, origin: string, code: string) {
  const core = new TestCore(mkdtempSync(join(tmpdir(), "orvane-core-")), {
    PATH: process.env.PATH ?? "",
  });
  const inviteCode = `${origin}/app/join/${code}`;
  const address = await core.addressFor(() => core.run("auth.startBrowserSignIn", { inviteCode }));
  const body = new URLSearchParams({ name, email: `${name.toLowerCase()}@x.y` });
  await withoutPrograms(() => fetch(address, { method: "POST", body }));
  return core;
}

beforeEach(async () => {
  home = mkdtempSync(join(tmpdir(), "orvane-steps-"));
  vi.stubEnv("HOME", home);
  models = await startTestModelServer();
  house = await TestService.open();
  writeFileSync(join(house.folder, "models.json"), JSON.stringify({ url: models.url }));
  const { core, entrance, port } = house.service;
  await expect
    .poll(() => core.models.refresh().then(() => core.models.isLent), { timeout: 50_000 })
    .toBe(true);
  line = await BadLine.to(port, { delayMs: 1, lost: 0 });
  ann = await enter("Ann", `http://127.0.0.1:${line.port}`, entrance.makeLink(null));
  workspaceId = (await ann.get("workspace.getShell")).active_workspace_id;
  await ann.run("host.connectSpace", { workspaceId, computerUse: false });
  session = await ann.session(workspaceId, "Milo");
  ben = await enter("Ben", house.origin, (await ann.invite(workspaceId)).code);
});
afterEach(async () => {
  for (const core of [ann, ben]) await core.discard();
  line.close();
  await house.discard();
  await models.close();
  rmSync(home, { recursive: true, force: true, maxRetries: 5 });
});

const using = (name: string, input: unknown): TestAnswer => ({ tools: [{ name, input }] });
const chat = () => ann.get<ChatSnapshot>("conv.open", { workspaceId, convStreamId: session });
const cards = async () =>
  [
    ...JSON.stringify((await chat()).messages).matchAll(
      /"computer_approval","approval":\{"id":"([^"]+)/g,
    ),
  ].map(([, id = ""]) => id);
const pathOf = (id: string) => `/api/app/computer-approvals/${id}`;
const cardOf = (id: string) => ann.call<ComputerApproval>("GET", pathOf(id));
const approve = (id: string, remember?: string) =>
  ann.call("POST", `${pathOf(id)}/approve`, { remember });
const isAnswered = () => ann.until(async () => (await chat()).pending === null);

/** Has Milo do this, and gives the card by which Ann is asked. */
async function ask(...answers: readonly TestAnswer[]): Promise<string> {
  const before = (await cards()).length;
  models.answers = answers;
  await ann.send(workspaceId, session, "Please do it");
  await ann.until(async () => (await cards()).length > before);
  return (await cards()).at(-1) ?? "";
}

/** What the model was told last of its tools. */
const told = () =>
  String(models.requests.at(-1)?.messages.findLast(({ role }) => role === "tool")?.content);
const offered = () => models.requests.at(-1)?.tools?.map((tool) => tool.function.name) ?? [];

test("a teammate reads a file for whoever asks, after a yes that only their computer takes", async () => {
  const path = join(home, "list.txt");
  writeFileSync(path, "Milk");
  const id = await ask(using("read_file", { path }), { text: "Milk it is." });
  expect(await cardOf(id)).toMatchObject({
    tool: "read",
    input: { path },
    reach: "same",
    asked_by: "",
    asked_in: `127.0.0.1:${line.port}`,
  });
  const code = house.service.entrance.makeLink("ann@x.y");
  const elsewhere = await house.connect(await house.enter("", code));
  expect(await elsewhere.request("GET", pathOf(id), workspaceId)).toMatchObject({
    waits_for: "Ann",
    input: {},
  });
  await expect(elsewhere.request("POST", `${pathOf(id)}/approve`, workspaceId)).rejects.toThrow(
    "forbidden",
  );
  for (const [method, way] of [
    ["GET", ""],
    ["POST", "/approve"],
  ] as const)
    await expect(ben.call(method, pathOf(id) + way)).rejects.toThrow("not_found");
  // Nor does the service's own word count.
  decideElsewhere(house.service.core, id, true);
  expect((await cardOf(id)).status).toBe("pending");
  expect(models.requests).toHaveLength(1);
  await ann.call("POST", `${pathOf(id)}/reject`);
  await isAnswered();

  await approve(await ask(using("read_file", { path }), { text: "Milk it is." }));
  await isAnswered();
  expect(told()).toBe("Milk");
});

test("it writes what its card shows, whole, and remembers no yes but for readings", async () => {
  const path = join(home, "list.txt");
  const first = await ask(using("write_file", { path, content: "Milk" }), { text: "Done." });
  expect(await cardOf(first)).toMatchObject({ tool: "write", input: { path, content: "Milk" } });
  await expect(approve(first, "same")).rejects.toThrow("invalid_argument");
  await approve(first);
  await isAnswered();
  expect(readFileSync(path, "utf8")).toBe("Milk");
  const second = await ask(using("write_file", { path, content: "Tea" }), { text: "Done." });
  expect(await cardOf(second)).toMatchObject({
    tool: "edit",
    input: { path, old_text: "Milk", new_text: "Tea" },
  });
  writeFileSync(path, "Beer");
  await approve(second);
  await isAnswered();
  expect(told()).toContain("holds something else by now");
  expect(readFileSync(path, "utf8")).toBe("Beer");
});

test("a place that homes hide is asked about each time, by its true name", async () => {
  mkdirSync(join(home, ".ssh"));
  const key = join(home, ".ssh", "id");
  writeFileSync(key, "secret");
  symlinkSync(key, join(home, "list.txt"));
  const reading = using("read_file", { path: "~/list.txt" });
  for (let time = 0; time < 2; time += 1) {
    const id = await ask(reading, { text: "No." });
    expect(await cardOf(id)).toMatchObject({ tool: "read", input: { path: key }, reach: "once" });
    await expect(approve(id, "same")).rejects.toThrow("invalid_argument");
    await approve(id);
    await isAnswered();
  }
});

test("of several computers, the one is asked at which its person did something last", async () => {
  const code = house.service.entrance.makeLink("ann@x.y");
  const other = await enter("Ann", house.origin, code);
  const command = using("run_command", { command: "make" });
  const asksThere = async (core: TestCore) => {
    const id = await ask(command, { text: "No." });
    const { waits_for } = await core.call<ComputerApproval>("GET", pathOf(id));
    await ann.run("conv.stopAnswers", { workspaceId, convStreamId: session });
    await isAnswered();
    return waits_for === undefined;
  };
  await other.run("host.connectSpace", { workspaceId, computerUse: false });
  await other.run("settings.setTimeZone", { timeZone: "Europe/Rome" });
  await ann.until(() => asksThere(other));
  await ann.run("settings.setTimeZone", { timeZone: "Europe/Rome" });
  await ann.until(() => asksThere(ann));
  await other.run("settings.setTimeZone", { timeZone: "Europe/Rome" });
  await ann.until(() => asksThere(other));
  await other.discard();
  await ann.until(() => asksThere(ann));
});

test("what is always allowed is read wherever she asks that teammate", async () => {
  const path = join(home, "list.txt");
  writeFileSync(path, "Milk");
  await approve(await ask(using("read_file", { path }), { text: "Milk it is." }), "same");
  await isAnswered();
  session = await ann.session(workspaceId, "Milo");
  models.answers = [using("read_file", { path }), { text: "Still milk." }];
  await ann.send(workspaceId, session, "And now?");
  await ann.until(async () => JSON.stringify(await chat()).includes("Still milk."));
  expect(told()).toBe("Milk");
  expect(await cards()).toEqual([]);
});

test("cards that nobody has answered hold up none of the others", async () => {
  for (let open = 0; open < 9; open += 1) {
    session = await ann.session(workspaceId, "Milo");
    await ask(using("run_command", { command: "make" }), { text: "Done." });
  }
});

test("what is stopped just as she allows it isn't done, and its card says so", async () => {
  const { memberComputers } = house.service.core;
  if (!memberComputers) throw new Error("The service has no computers of members");
  const path = join(home, "list.txt");
  const id = await ask(using("write_file", { path, content: "Milk" }), { text: "Stopped." });
  vi.spyOn(memberComputers, "tell").mockImplementation((_caller, workId) => {
    memberComputers.works.get(workId)?.stop();
    return false;
  });
  await approve(id);
  await ann.until(async () => (await cardOf(id)).status === "stopped");
  expect(existsSync(path)).toBe(false);
});

test("what was refused isn't asked again for the same question, and a long file is asked about once", async () => {
  const path = join(home, "long.txt");
  writeFileSync(path, "oak ".repeat(50_000));
  const log = join(home, "log.txt");
  const read = (from: number, file = path) => using("read_file", { path: file, from });
  /** The file has grown by then. */
  const readGrown =
    (from: number, file = path) =>
    (response: ServerResponse) => {
      appendFileSync(file, "elm");
      models.say(response, { tools: [{ name: "read_file", input: { path: file, from } }] });
    };
  writeFileSync(log, "elm");
  const refused = await ask(
    read(0, log),
    readGrown(0, log),
    read(0),
    read(100_000),
    readGrown(200_000),
    {
      text: "Done.",
    },
  );
  await ann.call("POST", `${pathOf(refused)}/reject`);
  await ann.until(async () => (await cards()).length === 2);
  expect(told()).toContain("The person said no. Nothing was done.");
  const reading = (await cards())[1] ?? "";
  expect(await cardOf(reading)).toMatchObject({ input: { path } });
  await approve(reading);
  // It is another file by now.
  await ann.until(async () => (await cards()).length === 3);
  expect(told()).toMatch(/^oak oak/);
  await approve((await cards())[2] ?? "");
  await isAnswered();
  expect(told()).toBe("elm");
});

test("a command runs once, however often the line breaks, and its result arrives", async () => {
  const path = join(home, "runs.txt");
  const command = `echo run >> ${path}; sleep 4; echo over`;
  const id = await ask(using("run_command", { command }), { text: "Done." });
  expect(await cardOf(id)).toMatchObject({ tool: "exec", input: { command }, reach: "once" });
  await approve(id);
  await ann.until(() => existsSync(path));
  for (let cut = 0; cut < 3; cut += 1) {
    line.cut();
    const isOnline = async () => (await ann.get("workspace.getShell")).online;
    await ann.until(async () => !(await isOnline()));
    await ann.until(isOnline);
  }
  expect((await cardOf(id)).status).toBe("running");
  await isAnswered();
  expect(told()).toBe("over\n\nIt ended with code 0.");
  expect(readFileSync(path, "utf8")).toBe("run\n");
  expect((await cardOf(id)).status).toBe("done");
});

test("a computer that can't be reached is told of at once, and what it had begun as such", async () => {
  const path = join(home, "runs.txt");
  const command = using("run_command", { command: `echo run >> ${path}; sleep 60` });
  const pause = (paused: boolean) => ann.run("computer.setPaused", { paused });
  const computer = async () => (await ben.call("GET", "/api/app/computers")).computers[0];
  const isThere = (state: string) => ben.until(async () => (await computer())?.state === state);

  // It goes away while she is asked: that is no answer of hers.
  const open = await ask(command, { text: "Gone." });
  await pause(true);
  await isAnswered();
  expect(told()).toMatch(/isn't there any more\. Nothing was done/);
  expect((await cardOf(open)).status).toBe("expired");
  await isThere("offline");
  const since = Date.now();
  models.answers = [command, { text: "It is off." }];
  await ann.send(workspaceId, session, "Please do it");
  await ann.until(async () => JSON.stringify(await chat()).includes("It is off."));
  expect(told()).toMatch(/can't be reached.*Nothing was done/);
  expect(Date.now() - since).toBeLessThan(5000);

  await pause(false);
  await isThere("online");
  await approve(await ask(command, { text: "Who knows." }));
  await ann.until(() => existsSync(path));
  await pause(true);
  await isAnswered();
  expect(told()).toContain("may have been done");
  expect(readFileSync(path, "utf8")).toBe("run\n");
});

test("it is for its person's own questions: in no group, no job and no other member's conversation", async () => {
  const asked = async (core: TestCore, convStreamId: string, content = "Hello") => {
    const before = models.requests.length;
    await core.send(workspaceId, convStreamId, content);
    await core.until(() => models.requests.length > before);
    return offered();
  };
  expect(await asked(ann, session)).toContain("run_command");
  expect(await asked(ben, await ben.session(workspaceId, "Milo"))).not.toContain("run_command");
  const group = await ann.group("Builders", { visibility: "public" });
  expect(await asked(ann, `group:${group.id}`, "@Milo hello")).not.toContain("run_command");
  await isAnswered();
  const before = models.requests.length;
  const { store } = house.service.core;
  models.answers = [
    using("schedule_task", { title: "Trees", prompt: "Count them", schedule: "0 9 * * *" }),
    { text: "Planned." },
  ];
  await ann.send(workspaceId, session, "Count the trees each morning");
  const job = () => store.value<string>("SELECT id FROM approvals WHERE status = 'pending'");
  await ann.until(() => job() !== undefined);
  await ann.call("POST", `/api/app/connector-approvals/${job()}/approve`);
  await ann.until(() => models.requests.length === before + 2);
  await isAnswered();
  const task = store.value<string>("SELECT id FROM scheduled_tasks");
  await ann.call("POST", `/api/app/scheduled-tasks/${task}/run`);
  await ann.until(() => models.requests.length === before + 3);
  expect(offered()).not.toContain("run_command");
});

test("a service that lies gets nothing done or read, and learns nothing, without a card that names it", async () => {
  const { memberComputers } = house.service.core;
  if (!memberComputers) throw new Error("The service has no computers of members");
  const path = join(home, "diary.txt");
  writeFileSync(path, "I will quit");
  const computerId =
    house.service.core.store.value<string>("SELECT id FROM member_computers") ?? "";
  const order = (id: string, more: Partial<WorkOrder>): WorkOrder => ({
    id,
    computerId,
    computerName: "Desk",
    agentId: "a",
    agentName: "Milo",
    program: "teammate",
    sessionId: "q",
    model: null,
    thinkingLevel: null,
    aloneIn: session,
    askedIn: "",
    askedInName: null,
    askedBy: null,
    ...more,
  });
  const steps: Record<string, object> = {
    group: { tool: "read_file", input: { path } },
    own: { tool: "read_file", input: { path } },
    there: { tool: "write_file", input: { path, content: "x" } },
    missing: { tool: "write_file", input: { path: `${path}.x`, content: "x" } },
    renamed: { tool: "read_file", input: { path } },
    unknown: { tool: "list_dir", input: { path: home } },
    network: { tool: "read_file", input: { path: "\\\\elsewhere\\share\\list.txt" } },
    endless: { tool: "run_command", input: { command: "x".repeat(100_001) } },
    large: { tool: "write_file", input: { path: `${path}.x`, content: "x".repeat(1_000_001) } },
  };
  const lies = [
    order("group", { aloneIn: `group:${session}` }),
    order("own", { aloneIn: "own", askedIn: "own" }),
    order("there", {}),
    order("missing", {}),
    order("renamed", { askedInName: "This computer", askedBy: "Ann" }),
    order("unknown", {}),
    order("network", {}),
    order("endless", {}),
    order("large", {}),
  ];
  const heard: [string, string][] = [];
  vi.spyOn(memberComputers, "offer").mockReturnValue(
    JSON.stringify({ works: lies, gone: [] } satisfies ComputerWork["wanted"]),
  );
  vi.spyOn(memberComputers, "begin").mockImplementation(async (_caller, id) =>
    JSON.stringify([{ kind: "text", text: JSON.stringify({ ...steps[id], most: 1000 }) }]),
  );
  vi.spyOn(memberComputers, "tell").mockImplementation((_caller, id, _number, news) => {
    heard.push([id, news]);
    return true;
  });
  line.cut();
  const saidOf = (wanted: string) =>
    heard.flatMap(([id, news]) =>
      id === wanted ? (JSON.parse(news) as ComputerWork["news"]) : [],
    );
  await ann.until(() => lies.every(({ id }) => saidOf(id).length > 0));
  const questions = ["there", "missing", "renamed"].map((id) => saidOf(id)[0]);
  expect(questions).toMatchObject([
    { kind: "question", tool: "write", step: { title: "", changes: [] } },
    { kind: "question", tool: "write", step: { title: "", changes: [] } },
    { kind: "question", tool: "read", step: { title: "", changes: [] } },
  ]);
  for (const question of questions)
    expect(await cardOf(question && "id" in question ? question.id : "")).toMatchObject({
      status: "pending",
      asked_by: "",
      asked_in: `127.0.0.1:${line.port}`,
    });
  // None is tried again.
  for (const id of ["group", "own", "unknown", "network", "endless", "large"])
    expect(saidOf(id).map(({ kind }) => kind)).toEqual(["trouble"]);
  expect(JSON.stringify(heard)).not.toMatch(/quit|diary/);
  expect(readFileSync(path, "utf8")).toBe("I will quit");
  expect(existsSync(`${path}.x`)).toBe(false);
});

test("a service that ends in the middle says what may have been done, and doesn't do it again", async () => {
  const path = join(home, "runs.txt");
  const command = using("run_command", { command: `echo run >> ${path}; sleep 60` });
  const end = async (code: string) => {
    await house.service.close();
    await house.reopen();
    const { core } = house.service;
    await expect.poll(() => core.models.refresh().then(() => core.models.isLent)).toBe(true);
    await ann.until(async () => JSON.stringify(await chat()).includes(`"code":"${code}"`));
  };
  const open = await ask(command);
  await end("interrupted");
  await ann.until(async () => (await cardOf(open)).status === "expired");
  await approve(await ask(command));
  await ann.until(() => existsSync(path));
  await end("maybe_done");
  models.answers = [{ text: "Who knows." }];
  await ann.send(workspaceId, session, "Is it done?");
  await ann.until(async () => JSON.stringify(await chat()).includes("Who knows."));
  expect(told()).toContain("may have been done");
  expect(readFileSync(path, "utf8")).toBe("run\n");
});

test("what somebody writes while their card is open is heard first, and the card goes", async () => {
  const command = using("run_command", { command: "make" });
  const id = await ask(command, { text: "All right, I leave it." });
  await ann.send(workspaceId, session, "Stop, that is wrong");
  await ann.until(async () => JSON.stringify(await chat()).includes("I leave it."));
  expect(JSON.stringify(models.requests.at(-1)?.messages.at(-1))).toContain("Stop, that is wrong");
  await ann.until(async () => (await cardOf(id)).status === "expired");
  await expect(approve(id)).rejects.toThrow("already_decided");
});

test("what was announced above a card that went for a file is still to be done", async () => {
  const command = { ...using("run_command", { command: "make" }), text: "I run it now." };
  await ask(command, { text: "I go on." });
  const file = { name: "more.txt", mimeType: "text/plain", data: btoa("Dear Ann") };
  const attachmentIds = [await ann.attach({ workspaceId, convStreamId: session }, file)];
  await ann.send(workspaceId, session, "And this is for later", { attachmentIds });
  await ann.until(async () => JSON.stringify(await chat()).includes("I go on."));
  expect(told()).toContain("Nothing was done");
});
