import { existsSync, mkdtempSync, readFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import {
  startTestModelServer,
  type TestAnswer,
  type TestModelServer,
} from "@orvane/model-servers/test-model-server";
import { SCRIPTED_MODEL } from "@orvane/protocol/records/agents";
import type { ChatMessage } from "@orvane/protocol/records/messages";
import type { ScheduledTaskRun } from "@orvane/protocol/records/scheduled-tasks";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { TestCore } from "../test-core.ts";
import { pressed } from "../test-reminders.ts";
import type { TaskRow } from "./scheduled-tasks.ts";
import { stopUnwanted } from "./stop-unwanted.ts";

const machine = vi.hoisted(() => ({ sleptMs: 0 }));
vi.mock(import("node:os"), async (load) => {
  const os = await load();
  return { ...os, uptime: () => os.uptime() + machine.sleptMs / 1000 };
});

let server: TestModelServer;
let core: TestCore;
let workspaceId: string;
let convStreamId: string;
let home: string;

beforeEach(async () => {
  server = await startTestModelServer();
  home = mkdtempSync(join(tmpdir(), "orvane-runs-"));
  vi.stubEnv("HOME", home);
  core = new TestCore(home, { PATH: process.env.PATH ?? "" }, [server.port]);
  workspaceId = await core.signIn();
  convStreamId = await core.session(workspaceId, "Milo");
});

afterEach(async () => {
  await core.discard();
  await server.close();
});

const path = "/api/app/scheduled-tasks";
const using = (name: string, input: unknown): TestAnswer => ({ tools: [{ name, input }] });
const tasks = async () => (await core.call("GET", path)).tasks;
const runs = async (id: string) =>
  (await core.call<{ runs: ScheduledTaskRun[] }>("GET", `${path}/${id}/runs`)).runs;
const idle = () => core.until(() => core.core.store.value("SELECT count(*) FROM turns") === 0);
const questions = () =>
  core.core.store.all<{ id: string; status: string }>(
    "SELECT id, status FROM approvals WHERE kind <> 'unasked'",
  );

async function ask(text: string, ...said: readonly TestAnswer[]): Promise<void> {
  server.answers = said;
  await core.send(workspaceId, convStreamId, text);
  await idle();
}

async function plan(task: object): Promise<string> {
  // A busy machine may take longer than a program of this computer is waited for.
  await core.until(() => core.core.models.search().then(() => core.core.models.isLent));
  await ask("Please plan it", using("schedule_task", task), { text: "Planned." });
  return (await tasks())[0]?.id ?? "";
}

/** Its time comes round. */
function comeRound(): void {
  core.core.store.run("UPDATE scheduled_tasks SET next_run_at = ?", Date.now() - 1000);
  core.core.tasks.lookNow();
}

test.each([
  ["switched off", "PATCH", { enabled: false }, false],
  ["deleted", "DELETE", undefined, false],
  ["deleted after a restart", "DELETE", undefined, true],
] as const)(
  "while a run waits for a yes no other begins, and none goes on once its job is %s",
  async (_name, method, body, isRestarted) => {
    await core.run("host.connectSpace", { workspaceId });
    const file = join(home, "made.txt");
    const id = await plan({ title: "Trees", prompt: "Count them", schedule: "0 3 1 1 *" });
    server.answers = [using("run_command", { command: `echo oak >> ${file}` }), { text: "Done." }];
    comeRound();
    await core.until(() => questions().length === 1);
    comeRound();
    comeRound();
    await expect(core.call("POST", `${path}/${id}/run`)).rejects.toThrow("already_running");
    expect(await runs(id)).toMatchObject([{ running: true }]);
    expect((await tasks())[0]).toMatchObject({ run_count: 1, missed_at: expect.any(Number) });
    if (isRestarted) await core.restart();
    await core.call(method, `${path}/${id}`, body);
    expect(questions()).toMatchObject([{ status: "expired" }]);
    const yes = core.call("POST", `/api/app/computer-approvals/${questions()[0]?.id}/approve`);
    await expect(yes).rejects.toThrow("already_decided");
    await idle();
    expect(existsSync(file)).toBe(false);
  },
);

test("whoever wakes the computer isn't met by what was due days ago, and soon comes again", async () => {
  const id = await plan({ title: "Trees", prompt: "Count them", schedule: "0 3 * * *" });
  const { store, tasks: planned } = core.core;
  const due = new Date(Date.now() - 5 * 86_400_000);
  due.setUTCHours(12, 0, 0, 0);
  store.run(
    "UPDATE scheduled_tasks SET time_zone = 'UTC', schedule = ?, next_run_at = ?",
    `0 12 * * ${due.getUTCDay()}`,
    due.getTime() - 7 * 86_400_000,
  );
  planned.lookNow();
  expect(await tasks()).toMatchObject([{ id, run_count: 0, missed_at: due.getTime() }]);
});

const [due, day] = [new Date(2040, 2, 6, 9).getTime(), 24 * 60 * 60_000];
const [empty, right] = [Date.parse("2000-01-01T00:00:20Z"), due + day / 24];

/** Then a daily job has just had its run, on a clock that the test may set. */
async function afterDailyRun(then: () => Promise<void>): Promise<void> {
  const id = await plan({ title: "Trees", prompt: "Count them", schedule: "0 9 * * *" });
  vi.useFakeTimers({ toFake: ["Date"], now: due + 60_000 });
  try {
    core.core.store.run("UPDATE scheduled_tasks SET next_run_at = ?", due);
    await core.call("POST", `${path}/${id}/run`);
    await idle();
    await then();
  } finally {
    vi.useRealTimers();
  }
}

test("a clock that was a day ahead until the application closed costs no run", async () => {
  await afterDailyRun(async () => {
    const next = async () => (await tasks())[0]?.next_run_at;
    expect(await next()).toBe(due + day);
    // It opens shortly before the true time of that run.
    await core.core.shutdown();
    machine.sleptMs = day;
    vi.setSystemTime(due - 60_000);
    await core.restart();
    expect(await next()).toBe(due);
  });
});

test.each([
  ["empty, and is set while the application runs", [empty], 0],
  ["empty, also the next time", [empty, empty], 0],
  ["empty, and is set while the application is closed", [empty, right], 0],
  ["a year ahead", [right + 365 * day], 1],
  ["a day behind", [right - day], 0],
  ["a day behind, and then a year ahead", [right - day, right + 365 * day], 1],
])("a clock that starts %s, costs no run and brings none twice", async (_how, starts, early) => {
  await afterDailyRun(async () => {
    const { store } = core.core;
    const moment = right + 2 * day;
    store.run("CREATE TEMP TABLE other AS SELECT * FROM scheduled_tasks");
    store.run(
      "UPDATE other SET id = 'once', run_at = ?, next_run_at = ?, repeat = 1, run_count = 0",
      moment,
      moment,
    );
    store.run("INSERT INTO scheduled_tasks SELECT * FROM other");
    for (const start of starts) {
      await core.core.shutdown();
      vi.setSystemTime(start);
      await core.restart();
      core.core.tasks.lookNow();
      await idle();
    }
    vi.setSystemTime(right);
    core.core.tasks.lookNow();
    const [once, daily] = (await tasks()).toSorted(({ id }) => (id === "once" ? -1 : 1));
    expect(daily).toMatchObject({ next_run_at: due + day, run_count: 1 + early });
    // What the clock called due was said early, and isn't said again.
    expect(once).toMatchObject({ next_run_at: early ? null : moment, run_count: early });
  });
});

test("what is planned, moved or paused under an empty clock goes on from the right time", async () => {
  await afterDailyRun(async () => {
    const { store, tasks: planned } = core.core;
    const [task] = await tasks();
    vi.setSystemTime(empty);
    planned.lookNow();
    const change = (enabled: boolean) => core.call("PATCH", `${path}/${task?.id}`, { enabled });
    await change(false);
    vi.setSystemTime(right);
    planned.lookNow();
    expect(await tasks()).toMatchObject([{ enabled: false, next_run_at: null }]);
    vi.setSystemTime(empty);
    await change(true);
    const row = store.get<TaskRow>("SELECT * FROM scheduled_tasks")!;
    core.core.change((changes) =>
      planned.move(row, { kind: "often", schedule: "30 9 * * *" }, changes),
    );
    vi.setSystemTime(right);
    planned.lookNow();
    expect(await tasks()).toMatchObject([{ next_run_at: due + day * (1 + 1 / 48), run_count: 1 }]);
  });
});

const [hour, command] = [60 * 60_000, using("run_command", { command: "pay" })];

/** A run has asked for a yes, so long ago, and the application was closed since then. */
async function askedBefore(hours: number, schedule: string): Promise<string> {
  await core.run("host.connectSpace", { workspaceId });
  const id = await plan({ title: "Tax", prompt: "Pay the tax", schedule });
  server.answers = [{ text: "I pay the tax.", ...command }];
  comeRound();
  await core.until(() => questions().length === 1);
  core.core.store.run("UPDATE approvals SET created_at = created_at - ?", hours * hour);
  await core.restart();
  await core.core.models.refresh();
  return id;
}

const row = async () =>
  (await core.get("inbox.open", { workspaceId })).rows.find(
    (one) => one.kind === "session" && one.agent.name === "Milo",
  );

test("what was planned for Friday can be allowed on Monday, and is known until then", async () => {
  await askedBefore(63, "2040-03-02T18:00");
  expect(await row()).toMatchObject({ asking: true, unread: true });
  await ask("Is the tax paid?", using("list_tasks", {}), { text: "Not yet." });
  // Whoever has read it, and talks of other things, is still waited for.
  core.core.store.run("UPDATE conversations SET owner_read_seq = last_seq");
  expect(await row()).toMatchObject({ asking: true });
  expect(server.requests.at(-1)?.messages.at(-1)?.content).toMatch(
    /"said":"I pay the tax\.".*pay.*has not answered\. Nothing was done/,
  );
  server.answers = [command, { text: "Paid." }];
  await core.call("POST", `/api/app/computer-approvals/${questions()[0]?.id}/approve`);
  await idle();
  expect(questions()).toMatchObject([{ status: "failed" }]);
});

test("whoever comes back too late hears that nothing was done, and can have it tried again", async () => {
  const id = await askedBefore(8 * 24, "0 9 * * *");
  await idle();
  expect(await row()).toMatchObject({ unread: true, preview_error: { code: "unanswered" } });
  expect(await runs(id)).toMatchObject([{ error: "unanswered", running: false }]);
  const place = { workspaceId, convStreamId: `session:${(await runs(id))[0]?.session_id}` };
  server.answers = [{ text: "So I ask again.", ...command }];
  await core.run("conv.answerAgain", place);
  await core.until(() => questions().length === 2);
  const told = JSON.stringify(server.requests.at(-1)?.messages);
  expect(told).toMatch(/Nobody answered in time\. Nothing was done.*Pay the tax/);
  expect(questions()).toMatchObject([{ status: "expired" }, { status: "pending" }]);
  expect(await tasks()).toMatchObject([{ run_count: 1 }]);
});

test.each([
  ["today's run takes the place of yesterday's question", 24, 2],
  ["a question of the same day keeps its job from asking again", 1, 1],
])("%s", async (_name, hours, count) => {
  const id = await askedBefore(hours, "0 9 * * *");
  server.answers = [{ text: "Well." }, command, { text: "Well." }, command];
  comeRound();
  await core.until(() => core.core.turns.all.every((turn) => turn.isAsking));
  expect(await runs(id)).toHaveLength(count);
  expect(questions()[0]?.status).toBe(count > 1 ? "expired" : "pending");
});

test("a yes for what a run asked counts also where the run has ended since", async () => {
  await askedBefore(24, "2040-03-02T18:00");
  core.core.store.run("UPDATE task_runs SET state = 'failed', error = 'interrupted'");
  server.answers = [using("run_command", { command: "pay" }), { text: "Paid." }];
  await core.call("POST", `/api/app/computer-approvals/${questions()[0]?.id}/approve`);
  await idle();
  expect(server.requests.at(-1)?.messages.at(-1)?.role).toBe("tool");
});

test.each([
  ["", async () => undefined],
  ["after a restart ", () => core.restart().then(() => core.core.models.refresh())],
])("a job whose card was answered in words %scomes round again", async (when, next) => {
  await core.run("host.connectSpace", { workspaceId });
  const id = await plan({ title: "Tax", prompt: "Pay the tax", schedule: "0 9 * * *" });
  server.answers = [command];
  comeRound();
  await core.until(() => questions().length === 1);
  await next();
  const [run] = await runs(id);
  server.answers = [{ text: "I leave it." }, { text: "Nothing is due." }];
  await core.send(workspaceId, `session:${run?.session_id}`, "No, that is paid");
  await idle();
  // Until then, it may still be told as undone.
  expect(await runs(id)).toMatchObject([{ running: when !== "" }]);
  comeRound();
  await idle();
  expect(await runs(id)).toMatchObject([{ running: false }, { running: false }]);
  expect(questions()).toMatchObject([{ status: "pending" }]);
});

test("a run whose question gave way asks no more, and the next one has its turn", async () => {
  await core.run("host.connectSpace", { workspaceId });
  await plan({ title: "Tax", prompt: "Pay the tax", schedule: "0 9 * * *" });
  const count = () => questions().length;
  server.answers = [command, command, { text: "Nobody was there." }, command];
  comeRound();
  await core.until(() => count() === 1);
  core.core.store.run("UPDATE approvals SET created_at = created_at - ?", 24 * hour);
  comeRound();
  await core.until(() => count() === 2);
  expect(core.core.turns.all.map(({ note }) => note?.runId)).toEqual([2]);
});

/** Near the application's own data, everything is asked about all the same. */
async function allowAll(): Promise<void> {
  vi.stubEnv("HOME", mkdtempSync(join(tmpdir(), "orvane-person-")));
  await core.run("host.connectSpace", { workspaceId });
  const { computers } = await core.call("GET", "/api/app/me/computers");
  const flags = { auto_allow_read: true, auto_allow_all: true };
  await core.call("PATCH", `/api/app/me/computers/${computers[0]?.id}`, flags);
}

test("a job that was cut off behind a command of its own isn't told as undone", async () => {
  await allowAll();
  await plan({ title: "Tax", prompt: "Pay the tax", schedule: "0 9 * * *" });
  server.answers = [using("run_command", { command: "true" }), (response) => response.destroy()];
  comeRound();
  await core.until(async () => (await tasks())[0]?.last_status === "error");
  expect(await tasks()).toMatchObject([{ last_error: "maybe_done" }]);
});

test("a run whose question gave way does no more, also where no yes is needed", async () => {
  await allowAll();
  await plan({ title: "Tax", prompt: "Pay the tax", schedule: "0 9 * * *" });
  const file = join(process.env.HOME ?? "", "made.txt");
  const secret = using("run_command", { command: "cat ~/.ssh/id_rsa" });
  const oak = using("run_command", { command: `echo oak >> ${file}` });
  server.answers = [secret, oak, { text: "Nobody was there." }, { text: "Well." }];
  comeRound();
  await core.until(() => questions().length === 1);
  core.core.store.run("UPDATE approvals SET created_at = created_at - ?", 24 * hour);
  comeRound();
  await core.until(() => server.requests.length >= 5);
  await idle();
  expect(existsSync(file)).toBe(false);
});

test("trying again is for what nobody said yes to, whatever was said since", async () => {
  const id = await askedBefore(1, "2040-03-02T18:00");
  convStreamId = `session:${(await runs(id))[0]?.session_id}`;
  await ask("Is it paid?", { text: "Not yet." });
  core.core.store.run("UPDATE approvals SET created_at = created_at - ?", 7 * 24 * hour);
  core.core.tasks.lookNow();
  await core.until(() => questions()[0]?.status === "expired");
  await idle();
  server.answers = [{ text: "Paid." }];
  await core.run("conv.answerAgain", { workspaceId, convStreamId });
  await idle();
  expect(await runs(id)).toMatchObject([{ error: null }, { error: "unanswered" }]);
});

test("what a deleted job left undone can be tried again", async () => {
  const id = await askedBefore(8 * 24, "2040-03-02T18:00");
  await idle();
  convStreamId = `session:${(await runs(id))[0]?.session_id}`;
  await core.call("DELETE", `${path}/${id}`);
  server.answers = [command];
  await core.run("conv.answerAgain", { workspaceId, convStreamId });
  await core.until(() => questions().at(-1)?.status === "pending");
});

test("a yes after a restart carries the waiting run on to its end, once", async () => {
  await core.run("host.connectSpace", { workspaceId });
  const file = join(home, "made.txt");
  const id = await plan({ title: "Trees", prompt: "Count them", schedule: "0 3 1 1 *" });
  const command = using("run_command", { command: `echo oak >> ${file}` });
  server.answers = [command];
  comeRound();
  await core.until(() => questions().length === 1);
  await core.restart();
  await core.core.models.refresh();
  expect(await runs(id)).toMatchObject([{ running: true }]);
  server.answers = [command, { text: "Done." }];
  await core.call("POST", `/api/app/computer-approvals/${questions()[0]?.id}/approve`);
  await core.until(async () => (await runs(id))[0]?.running === false);
  expect(readFileSync(file, "utf8")).toBe("oak\n");
  expect(await runs(id)).toMatchObject([{ error: null }]);
});

test("what a model planned reaches it once, as something that is due, and plans nothing", async () => {
  const id = await plan({ title: "Bakery", prompt: "Call them", schedule: "0 9 * * *" });
  server.answers = [{ text: "It's time to call the bakery." }];
  await core.call("POST", `${path}/${id}/run`);
  await core.until(async () => (await runs(id))[0]?.running === false);
  const { messages, tools } = server.requests.at(-1)!;
  const told = JSON.stringify(messages);
  expect(told.split("Call them")).toHaveLength(2);
  expect(told).toContain("You planned it for Mo");
  expect(JSON.stringify(tools)).not.toContain("schedule_task");

  await server.close();
  await core.call("POST", `${path}/${id}/run`);
  await core.until(async () => (await runs(id))[0]?.running === false);
  expect((await runs(id))[0]).toMatchObject({
    preview: expect.stringContaining("It's time: **Bakery**"),
    error: expect.any(String),
  });
}, 60_000);

test("a reminder is said in its own words, whether a model was lent meanwhile or not", async () => {
  const thinkWith = (model: string | null) =>
    core.core.store.run("UPDATE agents SET model = ?", model);
  thinkWith(SCRIPTED_MODEL);
  await core.remind(workspaceId, convStreamId, "Remind me every Monday at 9:00 to call the bakery");
  await core.until(async () => (await tasks()).length === 1);
  thinkWith(null);
  await core.core.models.refresh();
  const [task] = await tasks();
  await core.call("POST", `${path}/${task?.id}/run`);
  await core.until(async () => (await tasks())[0]?.last_status === "ok");
  expect((await runs(task?.id ?? ""))[0]?.preview).toContain("It's time: **call the bakery**");
  expect(server.requests).toHaveLength(0);
});

test("a model moves and ends what it planned for whoever asks, and nothing of others", async () => {
  const id = await plan({ title: "Bakery", prompt: "Call them", schedule: "2040-03-05T15:00" });
  const schedule = "2040-03-05T16:00";
  await ask("Make that at 4", using("list_tasks", {}), using("change_task", { id, schedule }), {
    text: "At four.",
  });
  const shown = await core.get("conv.open", { workspaceId, convStreamId });
  for (const hour of [15, 16])
    expect(JSON.stringify(shown)).toContain(`Bakery · on Monday, March 5, 2040 at ${hour}:00`);
  const moment = new Date(2040, 2, 5, 16).getTime();
  expect(await tasks()).toMatchObject([{ run_at: moment, next_run_at: moment, enabled: true }]);
  core.core.store.run("UPDATE scheduled_tasks SET owner_id = 'somebody'");
  await ask("Forget it", using("change_task", { id, end: true }), { text: "Hm." });
  expect(server.requests.at(-1)?.messages.at(-1)?.content).toContain("nothing with this id");
  core.core.store.run("UPDATE scheduled_tasks SET owner_id = (SELECT id FROM accounts)");
  await ask("Forget it", using("change_task", { id, end: true }), { text: "Forgotten." });
  expect(await tasks()).toMatchObject([{ enabled: false, next_run_at: null }]);
});

test("a reminder that was booked moves and ends by the cards below it, each time the last", async () => {
  core.core.store.run("UPDATE agents SET model = ?", SCRIPTED_MODEL);
  await core.remind(workspaceId, convStreamId, "Remind me tomorrow at 9:00 to call the bakery");
  await idle();
  const change = async (soon: string) => {
    const { messages } = await core.get<{ messages: ChatMessage[] }>("conv.open", {
      workspaceId,
      convStreamId,
    });
    const card = messages.at(-1)?.blocks.find((block) => block.type === "ui");
    if (card?.type !== "ui") throw new Error("There is no card");
    await core.send(workspaceId, convStreamId, pressed(card.spec, card.id, { isOpen: true, soon }));
    await idle();
  };
  await change("+60");
  await change("+10");
  const [moved, ...others] = await tasks();
  expect(others).toEqual([]);
  expect((moved?.next_run_at ?? 0) - Date.now()).toBeLessThan(10 * 60_000);
  await change("off");
  expect(await tasks()).toMatchObject([{ enabled: false, next_run_at: null }]);
}, 60_000);

/** The model's program ends, and a job comes round. Answers what was said in its conversation. */
async function comeRoundWithoutModel(): Promise<() => Promise<readonly string[]>> {
  await plan({ title: "Trees", prompt: "Count them", schedule: "0 9 * * *" });
  await server.close();
  await core.restart();
  comeRound();
  await core.until(isWaiting);
  const session = core.core.store.value<string>("SELECT session_id FROM task_runs");
  return async () => {
    const place = { workspaceId, convStreamId: `session:${session}` };
    const { messages } = await core.get<{ messages: ChatMessage[] }>("conv.open", place);
    return messages.flatMap(({ blocks }) => blocks.map((block) => JSON.stringify(block)));
  };
}

const isWaiting = () => core.core.turns.all.some(({ draft }) => draft?.stage === "retrying");
const states = () => core.core.store.values("SELECT state FROM task_runs ORDER BY id");

test("a job that is due before its model is there is done as soon as it is, once", async () => {
  const said = await comeRoundWithoutModel();
  await core.restart();
  await core.until(isWaiting);
  core.core.store.run("UPDATE task_runs SET due_at = due_at - ?", day);
  server = await startTestModelServer(undefined, server.port);
  server.answers = [{ text: "Seven trees." }];
  core.core.networkChanged(true);
  await idle();
  expect(await said()).toEqual([
    expect.stringContaining("Count them"),
    expect.stringContaining("My model is out of reach"),
    expect.stringContaining("Seven trees."),
  ]);
  expect(JSON.stringify(server.requests.at(-1)?.messages)).toMatch(
    /It was due on.*they have had it/,
  );
  expect(states()).toEqual(["done"]);
  expect(await tasks()).toMatchObject([{ run_count: 1, last_status: "ok" }]);
});

test("whose model stays away hears at once what is due, and in the end that it failed", async () => {
  const said = await comeRoundWithoutModel();
  const due = [
    expect.stringContaining("Count them"),
    expect.stringMatching(/It's time: \*\*Trees\*\*.*My model is out of reach/),
  ];
  expect(await said()).toEqual(due);
  vi.spyOn(core.core.models, "nextNews").mockResolvedValue(false);
  core.core.models.tellNews();
  await idle();
  expect(await said()).toEqual([...due, expect.stringContaining("model_unreachable")]);
  expect(states()).toEqual(["failed"]);
});

test("what waits for a model ends with its job, its person's question, or the next day's run", async () => {
  const said = await comeRoundWithoutModel();
  core.core.store.run("UPDATE task_runs SET created_at = created_at - ?", day);
  comeRound();
  await core.until(() => states().join() === "stopped,working" && isWaiting());
  const session = core.core.store.value<string>("SELECT session_id FROM task_runs");
  await core.send(workspaceId, `session:${session}`, "How many?");
  await idle();
  expect((await said()).join()).toContain("model_unreachable");
  comeRound();
  await core.until(isWaiting);
  const before = await said();
  await core.call("DELETE", `${path}/${(await tasks())[0]?.id}`);
  await idle();
  expect(await said()).toEqual(before);
});

test("what waits for a model is said to nobody who has left", async () => {
  await comeRoundWithoutModel();
  const { store } = core.core;
  const said = () => store.value("SELECT count(*) FROM messages");
  const before = said();
  store.run("DELETE FROM members");
  stopUnwanted(core.core);
  await idle();
  expect(said()).toBe(before);
});
