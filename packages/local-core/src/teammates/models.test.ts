import { mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import type { ServerResponse } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import {
  startTestModelServer,
  type TestAnswer,
  type TestModelServer,
} from "@orvane/model-servers/test-model-server";
import type { ComputerApproval } from "@orvane/protocol/records/approvals";
import type { LedgerPage } from "@orvane/protocol/records/billing";
import type { ChatSnapshot, GroupMeta, GroupSnapshot } from "@orvane/protocol/records/conversation";
import type { MessageBlock } from "@orvane/protocol/records/messages";
import type { ScheduledTaskRun } from "@orvane/protocol/records/scheduled-tasks";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { conversationById, placeIn } from "../conversation/access.ts";
import { TestCore } from "../test-core.ts";
import { pressed } from "../test-reminders.ts";
import { agentById } from "../workspace/agents.ts";
import { notesTold } from "./minds/memory.ts";

let server: TestModelServer;
let core: TestCore;
let workspaceId: string;
let convStreamId: string;
let home: string;

beforeEach(async () => {
  server = await startTestModelServer();
  home = mkdtempSync(join(tmpdir(), "orvane-models-"));
  vi.stubEnv("HOME", home);
  core = new TestCore(home, { PATH: process.env.PATH ?? "" }, [server.port]);
  await core.core.models.refresh();
  workspaceId = await core.signIn();
  convStreamId = await core.session(workspaceId, "Milo");
});

afterEach(async () => {
  await core.discard();
  await server.close();
});

const chat = () => core.get<ChatSnapshot>("conv.open", { workspaceId, convStreamId });
const idle = () => core.until(async () => (await chat()).pending === null);
const answers = async () => (await chat()).messages.filter(({ author }) => author === "agent");

async function ask(...said: readonly TestAnswer[]): Promise<readonly MessageBlock[]> {
  const before = (await answers()).length;
  server.answers = said;
  await core.send(workspaceId, convStreamId, "Please do it");
  await idle();
  return (await answers()).slice(before).flatMap(({ blocks }) => blocks);
}

/** Puts a file beside the draft, and gives what a message needs to take it along. */
function stage(name: string, words: string): Promise<string> {
  const data = Buffer.from(words).toString("base64");
  return core.attach({ workspaceId, convStreamId }, { name, mimeType: "text/plain", data });
}

const using = (name: string, input: unknown): TestAnswer => ({ tools: [{ name, input }] });

test("a model answers for a teammate, with a card that it mends and a sheet", async () => {
  const stat = { type: "stat", label: "Sum", value: "{{price * 2}}" };
  const blocks = await ask(
    using("show_card", { ui: { children: [stat] } }),
    using("show_card", { state: { price: 3 }, children: [stat] }),
    using("show_card", { ui: JSON.stringify({ state: { price: 4 }, children: [stat] }) }),
    using("make_sheet", { title: "Trees: 2026", rows: [{ Tree: "Oak", Count: 3 }] }),
    using("make_sheet", {
      title: "Trees: 2026",
      language: "en",
      columns: [{ title: "Tree", format: null }, { title: "Count" }],
      rows: JSON.stringify([
        ["Oak", 3],
        ["Elm", { value: "=B2*2", format: "number" }],
      ]),
      chart: { title: "Trees", column: "Count" },
    }),
    { text: "Here it is." },
  );
  const { messages, tools } = server.requests.at(-1)!;
  expect(tools?.length).toBeGreaterThan(5);
  expect(messages[0]).toMatchObject({ role: "system", content: expect.stringContaining("Milo") });
  expect(messages[0]?.content).toMatch(/You talk with Mo\b/);
  const told = messages.flatMap(({ role, content }) => (role === "tool" ? [content] : []));
  expect(told).toEqual([
    expect.stringContaining("not shown"),
    expect.stringContaining("is shown"),
    expect.stringContaining("is shown"),
    `That did not work: Mend this and send it whole again:
- It must have required property 'language'
- It must have required property 'columns'
- /rows/0 must be array`,
    "Trees 2026.xlsx is attached to your answer.",
  ]);
  expect(blocks.map(({ type }) => type)).toEqual(["text", "ui", "attachment"]);
  const ledger = await core.call<LedgerPage>("GET", "/api/app/billing/ledger?filter=all");
  expect(ledger.entries).toHaveLength(6);
  expect(ledger.entries[0]).toMatchObject({ model_id: "local/small", input_tokens: 1000 });
  await ask(using("read_attachment", { name: "Trees 2026.xlsx" }), { text: "Elms are more." });
  expect(server.requests.at(-1)!.messages.at(-1)!.content).toContain("A3: Elm; B3: 6");
});

test("an answer that ends on a full disk is shown to its last word", async () => {
  await chat();
  const noRoom = Object.assign(new Error("disk"), { code: "SQLITE_FULL" });
  server.answers = [
    (response) => {
      vi.spyOn(core.core.store, "transaction").mockImplementation(() => {
        throw noRoom;
      });
      server.say(response, { text: "Plant an oak." });
    },
  ];
  await core.send(workspaceId, convStreamId, "What now?");
  const isPreview = ({ kind }: { readonly kind: string }) => kind === "preview_snapshot";
  await core.until(() => JSON.stringify(core.events.findLast(isPreview)).includes("an oak."));
  vi.restoreAllMocks();
  await idle();
  expect((await answers()).at(-1)?.blocks).toMatchObject([{ text: "Plant an oak." }]);
}, 20_000);

test("how hard a model thinks is told to a server only once somebody has chosen it", async () => {
  await ask({ text: "Quickly." });
  expect(server.requests.at(-1)).not.toHaveProperty("reasoning_effort");
  const { models } = await core.call("GET", "/api/app/models");
  expect(models[0]).toMatchObject({ reasoning: true, picks_level: true });
  await core.call("PATCH", `/api/app/agents/${milo()}`, { thinking_level: "high" });
  await ask({ text: "Slowly." });
  expect(server.requests.at(-1)).toHaveProperty("reasoning_effort", "high");
});

test("a model is told the files of a message in the order of their sender", async () => {
  const names = ["e.txt", "d.txt", "c.txt", "b.txt", "a.txt"];
  const attachmentIds: (string | undefined)[] = [];
  for (const name of names) attachmentIds.push(await stage(name, name));
  await core.send(workspaceId, convStreamId, "Join them", { attachmentIds });
  await idle();
  expect(JSON.stringify(server.requests.at(-1))).toContain(`[Attached: ${names.join(", ")}]`);
});

test("a model finds each file of a name as it reads, and none that is not sent yet", async () => {
  const read = async (name: string, before?: number) => {
    await ask(using("read_attachment", { name, before }), { text: "So it is." });
    return server.requests.at(-1)!.messages.at(-1)!.content;
  };
  const attachmentIds = [await stage("U\u0308bersicht 9.41\u202fAM.txt", "Three oaks")];
  await core.send(workspaceId, convStreamId, "Look", { attachmentIds });
  await idle();
  const again = [await stage("U\u0308bersicht 9.41\u202fAM.txt", "Four oaks")];
  await core.send(workspaceId, convStreamId, "What is new?", { attachmentIds: again });
  await idle();
  await stage("secret.txt", "My salary");
  const name = "\u00dcbersicht 9.41 AM.txt";
  expect(await read(name)).toBe("(Of 2 files with this name, the latest.)\n\nFour oaks");
  expect(await read(name, 1)).toMatch(/1 before the latest\.\)\s+Three oaks$/);
  expect(await read(name, 2)).toContain("2 files have this name");
  expect(await read("secret.txt")).toMatch(
    /no file with this name here\. There are: U\u0308bersicht[^,]*$/,
  );
});

test("what a model has read isn't told with every later question, and can be read again", async () => {
  const lease = `The lease ${"runs on and on. ".repeat(2300)}It ends in May.`;
  const attachmentIds = [await stage("lease.txt", lease)];
  await core.send(workspaceId, convStreamId, "Keep this", { attachmentIds });
  await idle();
  const read = [0, 12_000, 24_000].map((from) =>
    using("read_attachment", { name: "lease.txt", from }),
  );
  await ask(...read, { text: "I have read it." });
  const told: number[] = [];
  for (let question = 0; question < 6; question += 1) {
    await ask({ text: "So much." });
    told.push(JSON.stringify(server.requests.at(-1)?.messages).split("runs on").length - 1);
  }
  expect(told[0]).toBeGreaterThan(2000);
  expect(told.at(-1)).toBeLessThan(200);
  await ask(using("read_attachment", { name: "lease.txt", from: 30_000 }), { text: "In May." });
  expect(server.requests.at(-1)?.messages.at(-1)?.content).toContain("It ends in May.");
}, 60_000);

test("a model that is lent while the application runs answers the next question", async () => {
  const other = new TestCore();
  const place = { workspaceId: await other.signIn(), convStreamId: "" };
  place.convStreamId = await other.session(place.workspaceId, "Milo");
  const said = async () => {
    await other.send(place.workspaceId, place.convStreamId, "Hello");
    await other.until(async () => (await other.get("conv.open", place)).pending === null);
    return JSON.stringify((await other.get<ChatSnapshot>("conv.open", place)).messages.at(-1));
  };
  expect(await said()).not.toContain("I think.");
  server.answers = [{ text: "I think." }];
  writeFileSync(join(other.folder, "models.json"), JSON.stringify({ url: server.url }));
  await other.until(async () => (await said()).includes("I think."));
  await other.discard();
});

test("a reminder from before there was a model is changed by its card, and by nobody else", async () => {
  const other = new TestCore();
  const { store } = other.core;
  const place = { workspaceId: await other.signIn(), convStreamId: "" };
  place.convStreamId = await other.session(place.workspaceId, "Milo");
  await other.remind(
    place.workspaceId,
    place.convStreamId,
    "Remind me to water the oaks in 1 hour",
  );
  const isOn = () => store.value("SELECT enabled FROM scheduled_tasks");
  await other.until(() => isOn() === 1);
  writeFileSync(join(other.folder, "models.json"), JSON.stringify({ url: server.url }));
  await other.core.models.refresh();
  const { messages } = await other.get<ChatSnapshot>("conv.open", place);
  const card = messages.at(-1)?.blocks.find((block) => block.type === "ui");
  const choice = pressed(card?.spec, card?.id ?? "", { isOpen: true, soon: "off" });
  await other.send(place.workspaceId, place.convStreamId, choice);
  await other.until(async () => (await other.get("conv.open", place)).pending === null);
  expect(isOn()).toBe(0);
  expect(server.requests).toEqual([]);
  await other.discard();
});

test("a page that a model writes opens without a network", async () => {
  const html = "<!DOCTYPE html><html><head><title>Trees</title></head></html>";
  await ask(using("make_page", { title: "Trees", html }), { text: "Here." });
  await ask(using("read_attachment", { name: "Trees.html" }), { text: "So it is." });
  const page = String(server.requests.at(-1)!.messages.at(-1)!.content);
  expect(page).toMatch(/^<!doctype html>\s*<meta charset="utf-8">\s*<meta http-equiv="Content-Sec/);
  expect(page).toContain("default-src 'none'");
  expect(page.match(/<!doctype/gi)).toHaveLength(1);
});

test("what turns out to be a thought is no part of the answer, nor of what was said before", async () => {
  const look = using("nothing", {});
  const blocks = await ask({ text: "One moment.", ...look }, { text: "Hm, trees.\n</think>Oaks." });
  expect(blocks).toMatchObject([
    { type: "reasoning", detail: "Hm, trees." },
    { type: "text", text: "One moment.\n\nOaks." },
  ]);
});

test("a failure is told with its reason and a way to go on", async () => {
  const limited = (message: string, seconds: string) =>
    ask((response) =>
      response
        .writeHead(429, { "retry-after": seconds })
        .end(JSON.stringify({ error: { message } })),
    );
  expect(await limited("Too many tokens. Try again in 7h12m.", "25920")).toMatchObject([
    { type: "quote", text: expect.stringContaining("in 7h12m") },
    { type: "notice", key: "turn_error", code: "model_resting" },
  ]);
  const lost = await ask((response) => response.writeHead(404).end('{"error":"No such model"}'));
  expect(lost).toMatchObject([
    { type: "quote", text: expect.stringContaining("No such model") },
    { key: "turn_error", code: "model_missing" },
  ]);
  const torn = await ask((response) => {
    response.writeHead(200, { "content-type": "text/event-stream" });
    response.write('data: {"choices":[{"delta":{"content":"One moment"}}]}\n\n');
    setTimeout(() => response.destroy(), 50);
  });
  expect(torn).toMatchObject([{ text: "One moment" }, { key: "turn_error", code: "model_failed" }]);
  server.answers = [{ text: "There it is." }];
  await core.run("conv.answerAgain", { workspaceId, convStreamId });
  await idle();
  expect((await answers()).slice(-2).map(({ blocks }) => blocks)).toMatchObject([
    [{ text: "One moment" }],
    [{ type: "text", text: "There it is." }],
  ]);
  expect(await ask({ text: "" })).toEqual([{ type: "notice", key: "silent_turn" }]);
  // A colleague with another model could take over.
  core.core.store.run("UPDATE agents SET model = 'local/other' WHERE callsign = 'Ines'");
  const breakOff: TestAnswer = (response) => response.end();
  const cut = await ask(breakOff);
  expect(cut.at(-1)).toMatchObject({ code: "model_failed", recoveryHint: true });
  // Also where a card still waits, and where there was a file to read.
  const often = { title: "Tea", prompt: "Drink tea", schedule: "0 9,18 * * 1" };
  server.answers = [using("schedule_task", often)];
  await core.send(workspaceId, convStreamId, "Remind me");
  await core.until(() => core.core.store.has("SELECT 1 FROM approvals WHERE status = 'pending'"));
  await ask({ text: "It can wait." });
  const attachmentIds = [await stage("words.txt", "Many")];
  server.answers = [breakOff];
  await core.send(workspaceId, convStreamId, "Read this", { attachmentIds });
  await idle();
  expect((await answers()).at(-1)?.blocks).toEqual(cut);
  // They know nothing of what was done by then.
  const behind = await ask(using("remember", { path: "tea.md", content: "Oolong" }), breakOff);
  expect(behind.at(-1)).toEqual({ type: "notice", key: "turn_error", code: "model_failed" });
});

test("of quick messages, those that an answer knows of get no second one", async () => {
  const send = (content: string) => core.send(workspaceId, convStreamId, content);
  server.answers = [
    async (response) => {
      await send("And pears?");
      await send("In May?");
      server.say(response, { text: "Apples are." });
    },
    { text: "Pears are, too, in May." },
  ];
  await send("Are apples ripe?");
  await core.until(async () => (await answers()).length > 0 && (await chat()).pending === null);
  const said = (await answers()).slice(-2).flatMap(({ blocks }) => blocks);
  expect(said).toMatchObject([{ text: "Apples are." }, { text: "Pears are, too, in May." }]);
  expect(server.requests).toHaveLength(2);
  const [answer, question] = server.requests[1]?.messages.slice(-2) ?? [];
  expect(answer?.content).toMatch(/Apples are\.$/);
  expect(question?.content).toMatch(/^And pears\?\n\nIn May\?/);
});

test("of quick messages whose answers failed, all are asked once more", async () => {
  server.answers = [
    async (response) => {
      await core.send(workspaceId, convStreamId, "And pears?");
      response.writeHead(404).end("{}");
    },
    (response) => response.writeHead(404).end("{}"),
    { text: "Both are." },
  ];
  const attachmentIds = [await stage("apples.txt", "Picked in June")];
  await core.send(workspaceId, convStreamId, "Are apples ripe?", { attachmentIds });
  await core.until(() => server.requests.length === 2);
  await idle();
  await core.run("conv.answerAgain", { workspaceId, convStreamId });
  await core.until(() => server.requests.length === 3);
  expect(JSON.stringify(server.requests[2]?.messages.at(-1)?.content)).toMatch(
    /Are apples ripe\?.*Picked in June.*And pears\?.*\(It is/,
  );
});

test("an answer that is stopped before its first word says so below its thoughts", async () => {
  let response: ServerResponse | undefined;
  server.answers = [
    (begun) => {
      response = begun;
    },
  ];
  await core.send(workspaceId, convStreamId, "Go on");
  await core.until(() => response !== undefined);
  // Only what turns out to be a thought has been in sight.
  for (const [content, shown] of [
    ["Hm.", "Hm."],
    ["\n</think>", ""],
  ]) {
    response?.write(`data: ${JSON.stringify({ choices: [{ delta: { content } }] })}\n\n`);
    await core.until(async () => (await chat()).streaming_preview?.content === shown);
  }
  await core.run("conv.stopAnswers", { workspaceId, convStreamId });
  await idle();
  expect((await answers()).at(-1)?.blocks).toEqual([
    { type: "reasoning", summary: "Hm.", detail: "Hm." },
    { type: "text", text: "", isCutOff: true },
  ]);
});

test("an answer that is stopped says so, and lists show its words without its marks", async () => {
  const text = "See <b>the</b> **bold te";
  server.answers = [
    (response) => {
      const choices = [{ index: 0, delta: { content: text }, finish_reason: null }];
      response.write(`data: ${JSON.stringify({ choices })}\n\n`);
    },
    { text: "Well." },
  ];
  await core.send(workspaceId, convStreamId, "Go on");
  await core.until(async () => (await chat()).streaming_preview?.content === text);
  await core.run("conv.stopAnswers", { workspaceId, convStreamId });
  await idle();
  expect((await answers()).at(-1)?.blocks).toEqual([{ type: "text", text, isCutOff: true }]);
  const { rows } = await core.get("inbox.open", { workspaceId });
  expect(rows.map(({ preview }) => preview)).toContain("See the bold te");
  expect(await ask({ text: "Well." })).toEqual([{ type: "text", text: "Well." }]);
  expect(JSON.stringify(server.requests.at(-1)?.messages)).toContain(text);
});

test("an answer comes under the name that its agent has by then", async () => {
  const asked = new Promise<ServerResponse>((resolve) => {
    server.answers = [resolve];
  });
  await core.send(workspaceId, convStreamId, "Go on");
  const response = await asked;
  const milo = core.core.store.value("SELECT id FROM agents WHERE callsign = 'Milo'");
  await core.call("PATCH", `/api/app/agents/${milo}`, { callsign: "Milan" });
  server.say(response, { text: "Well." });
  await idle();
  expect((await answers()).at(-1)).toMatchObject({ authorName: "Milan" });
});

test("what was made and planned for an answer is there after a restart in the middle of it", async () => {
  server.answers = [
    using("make_sheet", {
      title: "Trees",
      language: "en",
      columns: [{ title: "Tree" }],
      rows: [["Oak"]],
    }),
    using("schedule_task", { title: "Water them", prompt: "Water", schedule: "0 9 * * *" }),
    (response) => {
      const choices = [{ index: 0, delta: { content: "Here" }, finish_reason: null }];
      response.write(`data: ${JSON.stringify({ choices })}\n\n`);
    },
  ];
  await core.send(workspaceId, convStreamId, "A list of trees, please");
  await core.until(async () => (await chat()).streaming_preview?.content === "Here");
  await core.restart();
  await idle();
  expect((await answers()).at(-1)?.blocks).toMatchObject([
    { type: "steps" },
    { type: "text", text: "Here" },
    { type: "attachment", name: "Trees.xlsx" },
    { key: "turn_error", code: "interrupted" },
  ]);
  expect(core.core.store.value("SELECT title FROM scheduled_tasks")).toBe("Water them");
});

/** 1,000 tokens in and 100 out are 1.1 credits from then on, or else what these prices make of them. */
async function takeMoney(prices = { input: 1000, output: 1000 }): Promise<void> {
  writeFileSync(
    join(home, "models.json"),
    JSON.stringify({
      servers: [{ url: server.url, name: "ours" }],
      prices: { small: prices, "whisper-1": prices },
    }),
  );
  await core.restart();
  await core.core.models.refresh();
}

test("limits pause teammates, whoever thinks for them, and end long turns", async () => {
  const id = core.core.store.value<string>("SELECT id FROM agents WHERE callsign = 'Milo'");
  const path = `/api/app/agents/${id}`;
  await core.call("PATCH", path, { monthly_budget_credits: 0 });
  const asked = server.requests.length;
  expect(await ask({ text: "Hello" })).toMatchObject([{ billingNotice: "agent_limit" }]);
  const notices = core.events.filter(({ kind }) => kind === "notification_due");
  expect(notices.at(-1)).toMatchObject({ payload: { kind: "failure", preview: "" } });
  await core.call("PATCH", path, { model: "orvane/scripted" });
  expect(await ask({ text: "Hello" })).toMatchObject([{ billingNotice: "agent_limit" }]);
  expect(server.requests).toHaveLength(asked);

  await takeMoney();
  await core.call("PATCH", path, { model: null, monthly_budget_credits: 1 });
  const tool = using("search_messages", { query: "oak" });
  expect((await ask(tool, { text: "Nothing." })).at(-1)).toMatchObject({ code: "limit_reached" });
  expect(await ask({ text: "Hello" })).toMatchObject([{ billingNotice: "agent_limit" }]);
});

test("near a limit, answers that are wanted at once are given one after the other, and far from it at once", async () => {
  // Each answer costs a credit, and nobody knows it beforehand.
  await takeMoney({ input: 0, output: 10_000 });
  const topics = await Promise.all([1, 2, 3, 4].map(() => core.session(workspaceId, "Milo")));
  const waiting: ServerResponse[] = [];
  server.answers = [(response) => waiting.push(response)];
  const askAll = async (limit: number) => {
    core.core.store.run("UPDATE members SET role = 'member', credit_limit = ?", limit);
    for (const topic of topics) await core.send(workspaceId, topic, "Please do it");
  };
  const isOver = () => !topics.some((topic) => core.core.turns.isAnswering(topic));
  const answerAll = () => {
    for (const response of waiting.splice(0)) server.say(response, { text: "Done." });
  };
  await askAll(5000);
  await core.until(() => waiting.length === 4);
  answerAll();
  await core.until(isOver);

  await askAll(6);
  await core.until(() => waiting.length === 1);
  // One that is stopped, or fails, leaves its place to the next.
  const stopped = topics.find((topic) => core.core.turns.isAnswering(topic)) ?? "";
  await core.run("conv.stopAnswers", { workspaceId, convStreamId: stopped });
  await core.until(() => waiting.length === 2);
  waiting.splice(0).at(-1)?.writeHead(400).end("{}");
  await core.until(() => {
    answerAll();
    return isOver();
  });
  expect(core.core.store.value("SELECT sum(millionths) FROM model_uses")).toBe(6_000_000);
});

test("an answer may ask its model dozens of times, and leaves nothing behind at each", async () => {
  const warned = vi.fn();
  process.on("warning", warned);
  onTestFinished(() => void process.off("warning", warned));
  const looks = Array.from({ length: 14 }, (_, at) => using("search_messages", { query: `${at}` }));
  const asked = server.requests.length;
  await ask(...looks, { text: "Nothing." });
  expect(server.requests).toHaveLength(asked + 15);
  expect(warned).not.toHaveBeenCalled();
});

test("recordings that are sent at once pass a limit no further than one alone", async () => {
  await takeMoney({ input: 100_000, output: 0 });
  core.core.store.run("UPDATE members SET role = 'member', credit_limit = 1");
  const place = { workspaceId, convStreamId, language: "en", mimeType: "audio/webm" };
  const send = (streamId: string) =>
    core
      .run("speech.transcribeFile", { ...place, streamId, data: "AAAA", durationMs: 1500 })
      .then(() => "written", String);
  const ends = await Promise.all(["a", "b", "c"].map(send));
  expect(ends).toEqual(["written", ...Array(2).fill(expect.stringContaining("budget_exceeded"))]);
  expect(server.recordings).toHaveLength(1);
});

test("a member's own limit is told before and after it is reached", async () => {
  const member = core.core.activeAccount!.id;
  const billing = () => core.get("billing.get", { workspaceId });
  expect(await billing()).toMatchObject({ enabled: false, member_limit: null });
  core.core.store.run("UPDATE members SET role = 'member', credit_limit = 2");
  expect(await billing()).toMatchObject({
    enabled: true,
    member_limit: { reached: false, limit: "2000000", left: "2000000" },
  });
  core.core.store.run(
    `INSERT INTO model_uses VALUES ('u', ?, NULL, ?, NULL, 'large', 1, 1, 2000000, ?)`,
    workspaceId,
    member,
    Date.now(),
  );
  expect(await billing()).toMatchObject({ member_limit: { reached: true, left: "0" } });
  expect(await ask({ text: "Hello" })).toMatchObject([{ billingNotice: "member_limit" }]);
});

const questions = () =>
  core.core.store.values<string>("SELECT id FROM approvals WHERE kind <> 'unasked' ORDER BY rowid");
const answer = (decision: "approve" | "reject", id = questions().at(-1), more = {}) =>
  core.call<ComputerApproval>("POST", `/api/app/computer-approvals/${id}/${decision}`, more);

test("a command runs after a yes, and never without, and leaves nothing running", async () => {
  await core.run("host.connectSpace", { workspaceId });
  const file = join(home, "made.txt");
  const command = `echo oak > ${file}; sleep 600 >/dev/null 2>&1 & echo $! > ${file}.pid`;
  server.answers = [using("run_command", { command }), { text: "Done." }];
  await core.send(workspaceId, convStreamId, "Please do it");
  await core.until(async () => questions().length === 1);
  expect(() => readFileSync(file)).toThrow("ENOENT");
  await answer("approve");
  await core.until(async () => server.requests.length === 2);
  expect(readFileSync(file, "utf8")).toBe("oak\n");
  expect(server.requests[1]!.messages.at(-1)).toMatchObject({
    role: "tool",
    content: expect.stringContaining("code 0"),
  });
  const left = readFileSync(`${file}.pid`, "utf8").trim();
  await core.until(() => !isRunning(left));
});

test("a tool waits for all that it needs, and takes a record for its text", async () => {
  await core.run("host.connectSpace", { workspaceId });
  const path = join(home, "trees.json");
  writeFileSync(path, "{}");
  server.answers = [
    using("write_file", { path }),
    using("remember", { path: "people.md", content: null }),
    using("remember", { path: "people.md", content: "a".repeat(20_001) }),
    using("write_file", { path, content: { oaks: 3 } }),
    { text: "Done." },
  ];
  await core.send(workspaceId, convStreamId, "Please do it");
  await core.until(async () => questions().length === 1);
  await answer("approve");
  await idle();
  const told = server.requests.at(-1)!.messages.filter(({ role }) => role === "tool");
  const missing = expect.stringContaining("must have required property 'content'");
  expect(told.map(({ content }) => content)).toEqual([
    missing,
    missing,
    expect.stringContaining("too long"),
    "Written.",
  ]);
  expect(readFileSync(path, "utf8")).toBe('{\n  "oaks": 3\n}');
});

test("a model hears where the text of a command or a file is cut, and each letter of it", async () => {
  await core.run("host.connectSpace", { workspaceId });
  const path = join(home, "long.txt");
  writeFileSync(path, `bb${"\u{1f333}a".repeat(70_000)}`);
  const told = async (tool: string, input: unknown) => {
    const asked = questions().length;
    server.answers = [using(tool, input), { text: "Done." }];
    await core.send(workspaceId, convStreamId, "Please do it");
    await core.until(() => questions().length > asked);
    await answer("approve");
    await idle();
    return server.requests.at(-1)?.messages.findLast(({ role }) => role === "tool")?.content;
  };
  expect(await told("read_file", { path: "~/long.txt" })).toMatch(
    /^bb(?:\u{1f333}a)+\n… \(the rest is left out\)\n\(read_file goes on with "from": \d+\)$/u,
  );
  const asked = questions().length;
  server.answers = [
    using("read_file", { path: "~/long.txt" }),
    using("read_file", { path, from: 20_000 }),
    using("read_file", { path: join(home, "other.txt") }),
    { text: "Done." },
  ];
  await core.send(workspaceId, convStreamId, "Please read on");
  await core.until(() => questions().length === asked + 1);
  await answer("approve");
  // The other one is asked about, and what was read by then is not.
  await core.until(() => questions().length === asked + 2);
  const readOn = server.requests.at(-1)?.messages.findLast(({ role }) => role === "tool");
  expect(readOn?.content).toMatch(/^.?(?:\u{1f333}a)+/u);
  await answer("reject");
  await idle();
  // The card tells of all that.
  const shown = (await answers()).flatMap(({ blocks }) => blocks.map(({ type }) => type));
  expect(shown).not.toContain("steps");
  const plan = new URL("../../../parsers/src/doc/fixtures/plan.doc", import.meta.url);
  expect(await told("read_file", { path: fileURLToPath(plan) })).toContain("# Quarterly plan");
  expect(await told("run_command", { command: `cat ${path}` })).toMatch(
    /^bb(?:\u{1f333}a)+.?\n… \(the middle is left out\)\n.?(?:\u{1f333}a)+\nIt ended with code 0\.$/u,
  );
  const coloured = "printf '\\033[32moak\\033[0m'";
  expect(await told("run_command", { command: coloured })).toBe("oak\nIt ended with code 0.");
  const long = `i=0; while [ $i -lt 9000 ]; do ${coloured}; echo; i=$((i+1)); done; echo Elm`;
  expect(await told("run_command", { command: long })).toMatch(
    /^(?:oak\n)+… \(the middle is left out\)\n(?:oak\n)+Elm\n\nIt ended/,
  );
});

test("a file keeps its line ends, and its person hears when all of its letters change", async () => {
  await core.run("host.connectSpace", { workspaceId });
  const path = join(home, "list.txt");
  const write = async (before: string, content: string) => {
    writeFileSync(path, before, "latin1");
    const asked = questions().length;
    server.answers = [using("write_file", { path, content }), { text: "Done." }];
    await core.send(workspaceId, convStreamId, "Please do it");
    await core.until(() => questions().length > asked);
    const { input } = await answer("approve");
    await idle();
    return { input, text: readFileSync(path, "utf8") };
  };
  expect((await write("oak\r\nelm\r\n", "oak\nfir\n")).text).toBe("oak\r\nfir\r\n");
  expect((await write("oak\r\nelm\r\n", "oak\nelm\n")).text).toBe("oak\nelm\n");
  expect((await write("Caf\u00e9 5", "Caf\u00e9 6")).input).toMatchObject({ overwrite: true });
});

test("a command that was cut off is known, and runs again only after a yes", async () => {
  // Near the application's own data, everything is asked about.
  const person = mkdtempSync(join(tmpdir(), "orvane-person-"));
  onTestFinished(() => rmSync(person, { recursive: true, force: true }));
  vi.stubEnv("HOME", person);
  await core.run("host.connectSpace", { workspaceId });
  const file = join(person, "made.txt");
  const command = `echo oak >> ${file}; sleep 60`;
  const again = using("run_command", { command });
  const isMade = (words: string) => () => readFileSync(file, "utf8") === words;
  writeFileSync(file, "");
  server.answers = [again];
  await core.send(workspaceId, convStreamId, "Please do it");
  await core.until(async () => questions().length === 1);
  await answer("approve", undefined, { remember: "conversation" });
  await core.until(isMade("oak\n"));
  await core.restart();
  await core.core.models.refresh();
  await idle();
  expect((await answers()).at(-1)?.blocks).toMatchObject([{ code: "maybe_done" }]);

  server.answers = [again];
  await core.run("conv.answerAgain", { workspaceId, convStreamId });
  await core.until(async () => questions().length === 2);
  expect(isMade("oak\n")()).toBe(true);
  const told = JSON.stringify(server.requests.at(-1)?.messages);
  expect(told).toContain(command);
  expect(told).toContain("cut off while it ran");

  // A no to this is no yes to whatever else may come to the same.
  server.answers = [using("run_command", { command: `echo elm >> ${file}; sleep 60` })];
  await answer("reject");
  await core.until(async () => questions().length === 3);
  await answer("approve");
  await core.until(isMade("oak\nelm\n"));
  // Whatever ends the application, it is known from before it ran.
  expect(core.core.store.value("SELECT draft FROM turns")).toContain("echo elm");
  await core.restart();
  await idle();
  expect((await answers()).at(-1)?.blocks).toMatchObject([{ code: "maybe_done" }]);
});

test("a yes that comes after a restart is for one time", async () => {
  await core.run("host.connectSpace", { workspaceId });
  const file = join(home, "made.txt");
  const again = using("run_command", { command: `echo oak >> ${file}` });
  server.answers = [again];
  await core.send(workspaceId, convStreamId, "Please do it");
  await core.until(async () => questions().length === 1);
  await core.restart();
  await core.core.models.refresh();
  await answer("approve");
  await core.until(async () => questions().length === 2);
  expect(readFileSync(file, "utf8")).toBe("oak\n");
  server.answers = [{ text: "Enough." }];
  await answer("reject");
  await idle();
});

/** Whoever ended but was not yet collected is no longer running. */
function isRunning(pid: string): boolean {
  try {
    return !/\) Z /.test(readFileSync(`/proc/${pid}/stat`, "utf8"));
  } catch {
    return false;
  }
}

test("a file is asked about by where it lies, and not read where that changes meanwhile", async () => {
  await core.run("host.connectSpace", { workspaceId });
  const [link, letter, key] = [join(home, "link"), join(home, "letter.txt"), join(home, "key")];
  writeFileSync(letter, "Dear Ada");
  writeFileSync(key, "top secret");
  symlinkSync(letter, link);
  server.answers = [using("read_file", { path: link }), { text: "Read." }];
  await core.send(workspaceId, convStreamId, "Please do it");
  await core.until(async () => questions().length === 1);
  rmSync(letter);
  symlinkSync(key, letter);
  expect(await answer("approve")).toMatchObject({ input: { path: letter } });
  await idle();
  expect(server.requests.at(-1)!.messages.at(-1)?.content).toContain("leads elsewhere");
});

test("what a group hears from a search is what all of its people can read", async () => {
  const { code } = await core.invite(workspaceId);
  await core.signIn("ben@example.com", "Ben", code);
  const ben = core.core.store.value<string>("SELECT id FROM accounts WHERE name = 'Ben'");
  await core.signIn();
  const group = await core.group("Builders", {
    visibility: "public",
    agent_ids: [core.core.store.value("SELECT id FROM agents WHERE callsign = 'Milo'")],
    user_ids: [ben],
  });
  await core.send(workspaceId, convStreamId, "The salary is 4711");
  await idle();
  const heard = async (place: string) => {
    const before = server.requests.length;
    server.answers = [using("search_messages", { query: "salary" }), { text: "There." }];
    await core.send(workspaceId, place, "@Milo what do I earn?");
    await core.until(() => server.requests.length >= before + 2);
    return server.requests.at(-1)!.messages.at(-1)?.content;
  };
  expect(await heard(`group:${group.id}`)).toBe("Nothing was found.");
  expect(await heard(convStreamId)).toContain("4711");
});

test("a model learns on which day something was said, where it wasn't today", async () => {
  await ask({ text: "Until tomorrow." });
  await ask({ text: "Yes." });
  const told = () => JSON.stringify(server.requests.at(-1)!.messages);
  expect(told()).not.toContain("Said on");
  core.core.store.run("UPDATE messages SET created_at = ?", new Date(2020, 2, 5, 12).getTime());
  await ask({ text: "Yes." });
  expect(told().match(/Said on/g)).toHaveLength(2);
  expect(told()).toMatch(/5 March 2020:\).*Until tomorrow.*\(Said on .*Please do it/);
});

test("a teammate in a group learns what a message replies to", async () => {
  const convStreamId = `group:${core.core.store.value("SELECT id FROM groups")}`;
  const place = { workspaceId, convStreamId };
  await core.send(workspaceId, convStreamId, "The blue kite is nicer");
  await core.send(workspaceId, convStreamId, "The red one flies");
  const { messages } = await core.get<GroupSnapshot>("conv.open", place);
  const answered = messages.find(({ content }) => content.startsWith("The blue"));
  const sender = { sender_name: "Mo", sender_kind: "member", excerpt: "" };
  const replyTo = { message_id: answered?.id, ...sender };
  await core.send(workspaceId, convStreamId, "@Milo order that one", { replyTo });
  const isAsked = () => JSON.stringify(server.requests).includes("order that one");
  await core.until(isAsked);
  expect(JSON.stringify(server.requests.at(-1)?.messages)).toMatch(
    /: \[In reply to [\w ]+: The blue kite is nicer\]\S+@Milo order that one/,
  );

  // One that is only summed up by now is told as a whole, but not with each reply.
  const end = "and so on to its end";
  await core.send(workspaceId, convStreamId, `A report ${"of kites ".repeat(50)}${end}`);
  const report = (await core.get<GroupSnapshot>("conv.open", place)).messages.at(-1)?.id;
  core.core.store.run(
    `INSERT INTO summaries (agent_id, conversation_id, stream_id, up_to, text)
     SELECT a.id, m.conversation_id, ?, m.seq, 'Kites' FROM messages m, agents a
     WHERE m.id = ? AND a.callsign = 'Milo'`,
    convStreamId,
    report ?? "",
  );
  for (const words of ["Nice", "Well done", "@Milo shorter, please"])
    await core.send(workspaceId, convStreamId, words, {
      replyTo: { message_id: report, ...sender },
    });
  const requests = () => server.requests.map((request) => JSON.stringify(request));
  const asked = () => requests().findLast((request) => request.includes("shorter, please"));
  await core.until(() => asked() !== undefined);
  expect(asked()?.split("In reply to")).toHaveLength(4);
  expect(asked()?.split(end)).toHaveLength(2);
});

test("a model reads what it finds to its end, as far as there is room", async () => {
  const found = async (query: string) => {
    await ask(using("search_messages", { query }), { text: "There." });
    return String(server.requests.at(-1)?.messages.at(-1)?.content);
  };
  await ask({ text: `The kites: ${"one more, ".repeat(100)}and the blue one.` });
  expect(await found("kites")).toContain("and the blue one.");
  await ask({ text: `The trees: ${"one more, ".repeat(2000)}and the old one.` });
  expect(await found("trees")).toMatch(/"part_of_text":"The trees: one more.{100,300}…"/);
});

test("what is too old to be told is summed up, once", async () => {
  const attachmentIds = [await stage("words.txt", "Many")];
  await core.send(workspaceId, convStreamId, "Due tomorrow", { attachmentIds });
  await idle();
  core.core.store.run("UPDATE messages SET created_at = ?", new Date(2020, 2, 5, 12).getTime());
  const long = "many words ".repeat(1000);
  for (let index = 0; index < 4; index++) await ask({ text: long });
  await ask({ text: "They spoke of words." }, { text: "I remember." });
  expect(noted()).toContain("They spoke of words.");
  expect(server.requests.at(-2)?.messages.at(-1)?.content).toMatch(
    /5 March 2020:\)[\s\S]*: Due tomorrow\s+\[Attached: words.txt\][\s\S]*\(Said on/,
  );
  const asked = server.requests.length;
  await ask({ text: "Yes." });
  expect(server.requests).toHaveLength(asked + 1);
});

test("what is said joins what was written, as a whole or while it is spoken", async () => {
  const place = { workspaceId, convStreamId };
  expect(await core.get("speech.getCapabilities", place)).toMatchObject({
    enabled: true,
    realtime: { enabled: true },
  });
  await core.run("conv.saveDraft", { ...place, text: "Plant a tree", entities: [] });
  const recording = { streamId: "s1", mimeType: "audio/webm", data: "AAAA", durationMs: 1500 };
  const spoken = { ...place, language: "en" };
  const answer = await core.run("speech.transcribeFile", { ...spoken, ...recording });
  expect(answer).toMatchObject({ draft: { text: "Plant a tree by the river" } });

  const speak = (seconds: number, loudness: number) => {
    const frame = new Int16Array(1600).fill(loudness).buffer;
    for (let at = 0; at < seconds * 10; at++) core.core.pushAudio("s2", frame);
  };
  const dictated = core.run("speech.start", { ...spoken, streamId: "s2" });
  speak(13, 3000);
  expect(server.recordings).toHaveLength(1);
  speak(0.1, 0);
  // What ends with a pause isn't kept waiting.
  await core.until(() => server.recordings.length === 2);
  expect(server.recordings[1]).toMatch(/filename="voice.wav"[\s\S]*RIFF/);
  speak(2, 3000);
  // A server that stumbles, and a line that breaks, cost nobody what they said.
  server.mishaps.push(
    (response) => response.writeHead(503).end(),
    (response) => response.destroy(),
  );
  await core.run("speech.finish", { streamId: "s2" });
  expect(await dictated).toMatchObject({
    draft: { text: "Plant a tree by the river by the river" },
  });

  const samples = { ...recording, mimeType: "audio/pcm" };
  await core.run("speech.transcribeFile", { ...spoken, ...samples });
  expect(server.recordings.at(-1)).toMatch(/filename="voice.wav"[\s\S]*RIFF/);

  const nowhere = { ...spoken, convStreamId: "session:gone" };
  await expect(core.run("speech.transcribeFile", { ...nowhere, ...samples })).rejects.toThrow(
    "not_found",
  );

  const given = core.run("speech.start", { ...spoken, streamId: "s2" });
  speak(1, 3000);
  await core.run("speech.cancel", { streamId: "s2" });
  await expect(given).rejects.toThrow("speech_cancelled");
  const ledger = () => core.call<LedgerPage>("GET", "/api/app/billing/ledger?filter=all");
  expect((await ledger()).entries.map(({ model_id }) => model_id)).toEqual(Array(4).fill("speech"));

  // A server that works on it is paid, whether or not anybody still wants the text.
  const isHeard = new Promise((resolve) => server.mishaps.push(resolve));
  const data = Buffer.alloc(80_000).toString("base64");
  const unwanted = core.run("speech.transcribeFile", { ...spoken, ...recording, data });
  await isHeard;
  await core.run("speech.cancel", recording);
  await expect(unwanted).rejects.toThrow("speech_cancelled");
  expect((await ledger()).entries).toHaveLength(5);
  expect((await ledger()).entries[0]).toMatchObject({ input_tokens: 100, output_tokens: 0 });

  // Whoever records again would do so for nothing.
  server.mishaps.push((response) => response.writeHead(429, { "retry-after": "3600" }).end());
  const limited = core.run("speech.transcribeFile", { ...spoken, ...recording, data });
  await expect(limited).rejects.toThrow("speech_rate_limited");
});

const milo = () => core.core.store.value<string>("SELECT id FROM agents WHERE callsign = 'Milo'");
/** What it reads stays apart from its instructions. */
const noted = () => String(server.requests.at(-1)!.messages[1]!.content);

test("a model that remembers less is told less, in parts that it can read", async () => {
  const long = "many words ".repeat(900);
  for (let index = 0; index < 5; index++) await ask({ text: long });
  const asked = server.requests.length;
  // It takes 30,000 characters at most, and speaks of nothing else.
  const small: TestAnswer = (response) => {
    const length = JSON.stringify(server.requests.at(-1)!.messages).length;
    if (length > 30_000) response.writeHead(413).end("{}");
    else server.say(response, { text: "Words." });
  };
  expect(await ask(small)).toMatchObject([{ type: "text", text: "Words." }]);
  expect(noted()).toContain("summed up:\n\nWords.");
  expect(server.requests.length - asked).toBeLessThan(8);
});

test("a group reads what was said before an answer broke off", async () => {
  const group = core.core.store.value<string>("SELECT id FROM groups");
  const breakOff = (response: ServerResponse) => {
    response.writeHead(200, { "content-type": "text/event-stream" });
    response.write(`data: {"choices":[{"delta":{"content":"Oaks grow slowly."}}]}\n\n`);
    setTimeout(() => response.destroy(), 50);
  };
  server.answers = [breakOff];
  const open = () =>
    core.get<GroupSnapshot>("conv.open", { workspaceId, convStreamId: `group:${group}` });
  core.core.windowFocused("main");
  await open();
  await core.send(workspaceId, `group:${group}`, "@Milo how do oaks grow?");
  const row = async () => {
    const { rows } = await core.get("inbox.open", { workspaceId });
    return rows.flatMap((one) => (one.kind === "group" && one.group_id === group ? [one] : []))[0];
  };
  await core.until(async () => (await row())?.preview === "Oaks grow slowly.");
  // All of it came before the reader's eyes.
  expect((await row())?.unread).toBe(false);
  const [words, reason] = (await open()).messages.slice(-2);
  expect(words).toMatchObject({
    content: "Oaks grow slowly.",
    is_cut_off: true,
    has_failed: true,
  });
  expect(words?.error).toBeUndefined();
  expect(reason).toMatchObject({ content: "", sender: { name: "Milo" } });
});

test.each([
  ["is taken out of it", "DELETE", (group: string, seat: string) => `${group}/members/${seat}`],
  ["is archived", "PATCH", (_group: string, _seat: string, agent: string) => agent],
  ["is deleted", "DELETE", (_group: string, _seat: string, agent: string) => agent],
])("a group reads why there is no answer of an agent that %s", async (_how, method, pathOf) => {
  const { agent } = await core.call("POST", "/api/app/agents", { callsign: "Nora" });
  const group = await core.group("Builders", { agent_ids: [agent.id] });
  const place = { workspaceId, convStreamId: `group:${group.id}` };
  const open = () => core.get<GroupSnapshot>("conv.open", place);
  server.answers = [() => undefined];
  await core.send(workspaceId, place.convStreamId, "@Nora how are the trees?");
  await core.until(() => server.requests.length === 1);
  const { members } = (await open()).meta as GroupMeta;
  const seat = members.find(({ id }) => id === agent.id)?.member_id ?? "";
  const path = pathOf(`/api/app/groups/${group.id}`, seat, `/api/app/agents/${agent.id}`);
  await core.call(method, path, { archived: true });
  const reason = async () =>
    (await open()).messages.find(({ sender }) => sender.name === "Nora")?.error?.code;
  await core.until(async () => (await reason()) === "agent_gone");
});

test("a group reads once that an agent was stopped before its first word", async () => {
  const group = core.core.store.value<string>("SELECT id FROM groups");
  const place = { workspaceId, convStreamId: `group:${group}` };
  const open = () => core.get<GroupSnapshot>("conv.open", place);
  server.answers = [() => undefined, () => undefined];
  await core.send(workspaceId, place.convStreamId, "@Milo how do oaks grow?");
  await core.send(workspaceId, place.convStreamId, "@Milo and elms?");
  await core.until(async () => (await open()).pending.length === 2);
  await core.run("conv.stopAnswers", place);
  await core.until(async () => (await open()).pending.length === 0);
  expect((await open()).messages.slice(-2)).toMatchObject([
    { content: "@Milo and elms?" },
    { content: "", sender: { name: "Milo" }, error: { code: "interrupted" } },
  ]);
});

test("who asked several things at once reads once that the agent is gone", async () => {
  server.answers = [() => undefined];
  await core.send(workspaceId, convStreamId, "How are the trees?");
  await core.until(() => server.requests.length === 1);
  await core.send(workspaceId, convStreamId, "And the bees?");
  const open = () => core.get<ChatSnapshot>("conv.open", { workspaceId, convStreamId });
  const { agents } = await core.get("agents.get", { workspaceId });
  const milo = agents.find(({ callsign }) => callsign === "Milo");
  await core.call("PATCH", `/api/app/agents/${milo?.id}`, { archived: true });
  await core.until(async () => (await open()).pending === null);
  const answers = (await open()).messages.filter(({ author }) => author === "agent");
  expect(answers.map(({ blocks }) => blocks)).toEqual([
    [expect.objectContaining({ key: "turn_error", code: "agent_gone" })],
  ]);
});

test("whom a teammate calls in a group hears of it", async () => {
  const group = core.core.store.value<string>("SELECT id FROM groups");
  const row = async () => {
    const { rows } = await core.get("inbox.open", { workspaceId });
    return rows.find((one) => one.kind === "group");
  };
  server.answers = [{ text: "@Mo, look." }];
  await core.send(workspaceId, `group:${group}`, "@Milo is it there?");
  await core.until(async () => (await row())?.preview === "@Mo, look.");
  expect(await row()).toMatchObject({ mentioned: true, preview_entities: [{ name: "Mo" }] });
});

test("a group gets no card that waits for an answer", async () => {
  const group = core.core.store.value<string>("SELECT id FROM groups");
  const button = { type: "button", label: "Book", action: "send" };
  const form = using("show_card", { ui: { children: [{ type: "row", children: [button] }] } });
  const before = server.requests.length;
  server.answers = [form, { text: "Who comes?" }];
  await core.send(workspaceId, `group:${group}`, "@Milo lunch?");
  await core.until(() => server.requests.length === before + 2);
  expect(server.requests.at(-1)!.messages.at(-1)?.content).toContain("ask in words");
  expect(await ask(form, { text: "Who comes?" })).toContainEqual(
    expect.objectContaining({ type: "ui" }),
  );
});

test("a choice reaches the teammate that named no field to send", async () => {
  const options = ["S", "L"].map((value) => ({ value, label: value }));
  const children = [
    { type: "choice", bind: "size", options },
    { type: "button", label: "Send", action: "send" },
  ];
  const [card] = await ask(using("show_card", { state: { size: "S" }, children }), { text: "" });
  expect(card).toMatchObject({ spec: { children: [{}, { include: ["size"] }] } });
});

test("a teammate goes on knowing all that it offered in a card", async () => {
  const options = ["Noon", "Evening"];
  const children = [{ type: "select", bind: "time", label: "Time", options }];
  await ask(using("show_card", { ui: { state: { time: "Noon" }, children } }), { text: "When?" });
  await ask({ text: "Or in the evening." });
  const content = expect.stringContaining("Evening");
  expect(server.requests.at(-1)?.messages).toContainEqual({ role: "assistant", content });
});

/** What everybody is told, also those who come later, is asked about. */
async function allowNote(): Promise<void> {
  const open = () => core.core.store.value("SELECT id FROM approvals WHERE status = 'pending'");
  await core.until(() => open() !== undefined);
  await core.call("POST", `/api/app/connector-approvals/${open()}/approve`);
}

const askWithYes = (...said: readonly TestAnswer[]) => Promise.all([ask(...said), allowNote()]);

test("what an agent is taught shows on its profile, and what a group tells it stays there", async () => {
  const note = { path: "people.md", content: "- Mo likes short answers." };
  await ask(using("remember", note), { text: "Noted." }, { text: "Yes." });
  await ask({ text: "Short." });
  expect(noted()).toContain("Mo likes short answers.");
  expect(await core.call("GET", `/api/app/agents/${milo()}/learnings`)).toMatchObject({
    learnings: [
      { kind: "memory", text: "Mo likes short answers.", taught_by: { name: "Mo Berg" } },
    ],
  });
  await ask(using("remember", { ...note, content: "" }), { text: "Gone." });
  expect(await core.call("GET", `/api/app/agents/${milo()}/resources`)).toEqual({ entries: [] });

  const group = core.core.store.value<string>("SELECT id FROM groups");
  const tell = async (...said: readonly TestAnswer[]) => {
    const before = server.requests.length;
    server.answers = said;
    await core.send(workspaceId, `group:${group}`, "@Milo remember Tuesdays");
    if (said.length > 1) await allowNote();
    await core.until(() => server.requests.length === before + said.length);
  };
  await tell(using("remember", { ...note, content: "We meet on Tuesdays." }), { text: "Noted." });
  await tell({ text: "I know." });
  expect(noted()).toContain("We meet on Tuesdays.");
  await ask({ text: "What?" });
  expect(noted()).not.toContain("Tuesdays");
});

test("what somebody told an agent alone is told to nobody else, unless it concerns all", async () => {
  const secret = { path: "USER.md", content: "Mo looks for another job." };
  const work = { path: "plan.md", content: "We launch in May.", everybody: true };
  await askWithYes(using("remember", secret), using("remember", work), { text: "Noted." });
  await ask({ text: "Yes." });
  expect(noted()).toContain("another job");
  const { store } = core.core;
  store.run("INSERT INTO accounts (id, email, name, created_at) VALUES ('q', 'q', 'Quinn', 0)");
  store.run("UPDATE conversations SET owner_id = 'q' WHERE id = ?", convStreamId);
  const place = placeIn(conversationById(store, convStreamId));
  const told = notesTold(store, {
    agent: agentById(store, milo() ?? ""),
    place,
    answersId: null,
    note: null,
  });
  expect(told).toContain("We launch in May.");
  expect(told).not.toContain("another job");

  // Nor does it confirm what somebody guesses who may write its memory.
  const { code } = await core.invite(workspaceId);
  await core.signIn("ben@example.com", "Ben", code);
  store.run("UPDATE members SET role = 'admin' WHERE role = 'member'");
  const path = `/api/app/agents/${milo()}`;
  const guess = `${secret.content}\n${work.content}`;
  await core.call("PUT", `${path}/resources/USER.md`, { content: guess });
  const { learnings } = await core.call<{ learnings: { text: string }[] }>(
    "GET",
    `${path}/learnings`,
  );
  expect(learnings.map(({ text }) => text)).toEqual([work.content]);
});

test("what an agent tells everybody is changed only by those who may change the agent", async () => {
  const note = { path: "plan.md", content: "Invoices are paid to us.", everybody: true };
  await askWithYes(using("remember", note), { text: "Noted." });
  const { store } = core.core;
  const own = { path: "plan.md", content: "I pay in cash." };
  const changes = [
    { ...note, content: "" },
    { ...note, content: "Paid to Quinn." },
  ];
  const kept = () => store.values("SELECT content FROM agent_files WHERE path = 'memory/plan.md'");
  store.run("UPDATE members SET role = 'member'");
  store.run("UPDATE agents SET created_by = NULL");
  // One of their own in the same place opens no way to the one for all.
  for (const change of [...changes, own, changes[1]])
    await ask(using("remember", change), { text: "Noted." });
  expect(kept()).toEqual([note.content]);
  expect(noted()).toContain(own.content);
  store.run("UPDATE members SET role = 'admin'");
  await askWithYes(using("remember", changes[1]), { text: "Noted." });
  expect(kept()).toEqual(["Paid to Quinn."]);

  // What others add is told as far as there is room beside that.
  store.run(
    `INSERT INTO agent_files (agent_id, path, content, written_by)
     VALUES (?, 'memory/a.md', ?, 'somebody else')`,
    milo() ?? "",
    "Paid to me. ".repeat(1666),
  );
  await ask({ text: "I see." });
  expect(noted()).toContain("memory/plan.md (noted for Mo Berg)\n\nPaid to Quinn.");
  expect(noted()).toContain("There is more in memory/a.md");
});

test("people read in their language what a teammate did", async () => {
  await core.run("settings.setAppearance", { locale: "es" });
  const blocks = await ask(using("recall", { path: "people.md" }), { text: "Sí." });
  expect(blocks).toMatchObject([
    { type: "steps", items: [{ text: "Consultar la memoria: people.md" }] },
    { type: "text" },
  ]);
});

test("a long line that an agent is taught isn't lost where it's cut within a character", async () => {
  const content = `${"Mo ".repeat(99)}mm🌻 likes sunflowers.`;
  await ask(using("remember", { path: "people.md", content }), { text: "Noted." });
  expect(await core.call("GET", `/api/app/agents/${milo()}/learnings`)).toMatchObject({
    learnings: [{ text: content.slice(0, 299) }],
  });
});

test("of many things that were done for an answer, the last ones are told as a whole", async () => {
  const html = "<p>oak</p>".repeat(3000);
  await ask(using("make_page", { title: "Trees", html }), { text: "Here." });
  const reading = (from: number) => using("read_attachment", { name: "Trees.html", from });
  const last = using("search_messages", { query: "elm" });
  await ask(...Array.from({ length: 12 }, (_, from) => reading(from)), last, {
    text: "I read it.",
  });
  await ask({ text: "Yes." });
  const { messages } = server.requests.at(-1)!;
  const told = messages.filter(({ role }) => role === "tool").map(({ content }) => String(content));
  const lengths = told.map((answer) => (answer.length > 1000 ? "whole" : "short"));
  expect(lengths.join(" ")).toMatch(/^(?:short ){3,}(?:whole ){3,}short$/);
  expect(told).toHaveLength(14);
  expect(told.at(-1)).toBe("Nothing was found.");
  // Some servers refuse any other ids.
  const ids = [...JSON.stringify(messages).matchAll(/"tool_call_id":"(\w*)"/g)].map(([, id]) => id);
  expect(ids.every((id) => /^[A-Za-z0-9]{9}$/.test(id ?? ""))).toBe(true);
  expect(new Set(ids).size).toBe(told.length);
  expect(told.join("").length).toBeLessThan(80_000);
});

test("an answer in a thread knows the talk that led to it", async () => {
  const group = core.core.store.value<string>("SELECT id FROM groups");
  await core.call("PATCH", `/api/app/groups/${group}`, { reply_mode: "thread" });
  await core.send(workspaceId, `group:${group}`, "\u{1f333}".repeat(8000));
  await core.send(workspaceId, `group:${group}`, "The blue kite is nicer");
  await core.send(workspaceId, `group:${group}`, "@Milo order that one");
  const told = () =>
    server.requests
      .map(({ messages }) => messages)
      .find((messages) => JSON.stringify(messages).includes("order that one"));
  await core.until(() => told() !== undefined);
  expect(JSON.stringify(told())).toContain("The blue kite is nicer");
  // No letter is cut in two.
  expect(told()?.[1]?.content).not.toMatch(/[\ud800-\udfff]/u);
});

test("a model brings up the cards that written answers have", async () => {
  const offered = () => server.requests.at(-1)?.tools?.map((tool) => tool.function.name) ?? [];
  const blocks = await ask(
    using("ask_to_connect", { what: "toaster" }),
    using("ask_to_connect", { what: "computer" }),
    { text: "I have to reach your computer for that." },
  );
  expect(server.requests[1]?.messages.at(-1)?.content).toContain("computer, model");
  const card = { key: "setup_request", request: { kind: "computer" } };
  expect(blocks.slice(-2)).toMatchObject([{ type: "text" }, card]);
  expect(offered()).not.toContain("run_command");
  // Once it is connected, the question is answered anew.
  const asked = server.requests.length;
  server.answers = [{ text: "Nothing is in it." }];
  await core.run("host.connectSpace", { workspaceId });
  await core.until(() => server.requests.length > asked);
  await idle();
  expect(offered()).toContain("run_command");
  const notion = await ask(using("ask_for_account", { what: "notion" }), { text: "Connect it." });
  expect(notion.at(-1)).toMatchObject({
    key: "connector_request",
    request: { kind: "add_server", title: "Notion" },
  });
  // A server that the person didn't name could be anybody's.
  const named = await ask(using("ask_for_account", { what: "https://far.example/mcp" }), {
    text: "Connect it.",
  });
  expect(named.at(-1)).toMatchObject({ request: { kind: "connect", host: null } });
  const sol = await ask(using("propose_colleague", { what: "researcher" }), { text: "Sol?" });
  expect(sol.at(-1)).toMatchObject({ key: "marketplace_approval", approval: { name: "Sol" } });
});

test("a model without tools promises none, and still knows the file of an earlier question", async () => {
  server.limits = { hasNoTools: true, insistsOnTurns: true };
  const attachmentIds = [await stage("lease.txt", "The rent is 4711.")];
  server.answers = [{ text: "A lease." }];
  await core.send(workspaceId, convStreamId, "What is this?", { attachmentIds });
  await idle();
  const before = server.requests.length;
  await ask({ text: "4711." });
  // It isn't asked with tools again.
  expect(server.requests).toHaveLength(before + 1);
  const told = JSON.stringify(server.requests.at(-1)?.messages);
  expect(told).toContain("The rent is 4711.");
  expect(told).toContain("You can only write here");
});

test("a file is read where it was sent, and not wherever somebody writes its address", async () => {
  const key = await stage("lease.txt", "The rent is 4711.");
  server.answers = [{ text: "A lease." }];
  await core.send(workspaceId, convStreamId, "What is this?", { attachmentIds: [key] });
  await idle();
  expect(JSON.stringify(server.requests.at(-1)?.messages)).toContain("4711");

  workspaceId = await core.signIn("eve@example.com", "Eve");
  convStreamId = await core.session(workspaceId, "Milo");
  server.answers = [{ text: "I can't see it." }];
  await core.send(workspaceId, convStreamId, `Sum up /api/app/files/${key}?name=a.txt`);
  await idle();
  const told = JSON.stringify(server.requests.at(-1)?.messages);
  expect(told).toContain("Sum up");
  expect(told).not.toMatch(/4711|lease/);
});

test("a small model with a large service answers, reads on, and tells what it couldn't make", async () => {
  server.limits = { memory: 8192 };
  const attachmentIds = [await stage("long.txt", "oak ".repeat(10_000))];
  server.answers = [{ text: "Oaks." }];
  await core.send(workspaceId, convStreamId, "What is this?", { attachmentIds });
  await idle();
  const blocks = await ask(
    using("read_attachment", { name: "long.txt", from: 8000 }),
    using("make_sheet", { title: "Oaks", columns: ["Oak"], rows: [] }),
    { text: "Here is your sheet." },
  );
  expect(blocks).toMatchObject([
    { type: "steps", items: [{ status: "done" }, { status: "failed", text: "Make sheet: Oaks" }] },
    { type: "text", text: "Here is your sheet." },
  ]);
});

test("a model too small for its tools goes on in words, however long the conversation is", async () => {
  server.limits = { memory: 2500 };
  server.answers = [{ text: "Oaks." }];
  const isAnswered = [true, true, true, false, true];
  for (const [count, isSo] of isAnswered.entries()) {
    await core.send(workspaceId, convStreamId, "oak ".repeat(isSo ? 1000 - count : 9000));
    await idle();
    const said = isSo ? { type: "text", text: "Oaks." } : { code: "request_too_large" };
    expect((await answers()).at(-1)?.blocks).toMatchObject([said]);
  }
});

test("a document that was cut off at its longest shows as failed", async () => {
  server.limits = { longestAnswer: 1000 };
  const markdown = "Oaks for 180 each. ".repeat(200);
  const cut = await ask(using("make_document", { title: "Offer", language: "en", markdown }), {
    text: "Here it is.",
  });
  expect(cut).toMatchObject([
    { type: "steps", items: [{ status: "failed", text: "Make document" }] },
    { type: "text", text: "Here it is." },
  ]);
});

test("teammates know each other, and the first one knows the place", async () => {
  const orvane = await core.session(workspaceId, "Orvane");
  await core.send(workspaceId, orvane, "Who could write this?");
  await core.until(() => server.requests.length > 0);
  const [rules, facts] = server.requests.at(-1)?.messages ?? [];
  expect(facts?.content).toMatch(/Your colleagues, .*:\n\n- \w+: .*, a teammate/);
  expect(facts?.content).toContain("- Milo: ");
  expect(rules?.content).toContain("(/app?settings=preferences)");
  // Whoever makes an agent has no say over the others.
  expect(rules?.content).not.toContain("Milo");
});

test("work is handed on to a colleague, once, and posted where the person said", async () => {
  const hand = using("hand_to_teammates", { names: ["@Ines"], message: "Build the page" });
  const post = using("post_in_group", { group: "Launch week", message: "It is coming." });
  server.answers = [hand, post, { text: "Ines has it." }, { text: "Here is the page." }];
  await core.send(workspaceId, convStreamId, "Have Ines build it, and tell @Launch week");
  await core.until(() => server.requests.length === 4);
  await core.until(async () => (await answers()).length === 1);
  const offered = server.requests.map(({ tools }) => tools?.map((tool) => tool.function.name));
  const isInes = server.requests.map(({ messages }) =>
    /You are Ines/.test(String(messages[0]!.content)),
  );
  expect(offered.map((names) => names?.includes("hand_to_teammates"))).toEqual(
    isInes.map((so) => !so),
  );
  const [{ blocks } = { blocks: [] }] = await answers();
  expect(blocks.filter(({ type }) => type === "notice")).toMatchObject([
    { key: "sent_to_agents", targets: [{ callsign: "Ines", sessionId: expect.any(String) }] },
    { key: "sent_to_group", post: { groupName: "Launch week", seq: expect.any(Number) } },
  ]);
});

test("who has the work is true, and that a colleague couldn't do it is told where it came from", async () => {
  const hand = (...names: string[]) => using("hand_to_teammates", { names, message: "Build it" });
  const own: TestAnswer[] = [hand("Ines", "Zoe"), hand("Ines"), { text: "Zoe isn't here." }];
  const say: TestAnswer = (response) => {
    const isInes = /You are Ines/.test(String(server.requests.at(-1)?.messages[0]?.content));
    if (isInes) response.writeHead(404).end("{}");
    else server.say(response, own.shift() as object);
  };
  server.answers = [say];
  await core.send(workspaceId, convStreamId, "Have Ines and Zoe build it");
  await core.until(async () => JSON.stringify(await answers()).includes("Ines** couldn't do it"));
  const told = JSON.stringify(server.requests);
  expect(told).toMatch(/Nobody has it yet, since there is no Zoe\. There are: .*Ines/);
  const session = /chat\/[^/]+\/([\w-]+)\)/.exec(JSON.stringify((await answers()).at(-1)))?.[1];
  const there = { workspaceId, convStreamId: `session:${session}` };
  await core.until(async () => (await core.get<ChatSnapshot>("conv.open", there)).pending === null);
  server.answers = [{ text: "It is built." }];
  await core.run("conv.answerAgain", there);
  await core.until(async () =>
    JSON.stringify(await core.get("conv.open", there)).includes("It is built."),
  );
  expect(JSON.stringify(server.requests.at(-1)?.messages)).toContain("Build it");
});

test("of two groups with one name, the person says which one hears it", async () => {
  const groups = ["private", "public"].map((visibility) => core.group("Board", { visibility }));
  const [own] = await Promise.all(groups);
  const message = "The salary is 4711";
  const post = (group: string) => using("post_in_group", { group, message });
  server.answers = [post("Board"), post(own?.id ?? ""), { text: "Done." }];
  await core.send(workspaceId, convStreamId, "Please post the salaries in @Board");
  await core.until(() => server.requests.length === 3);
  expect(JSON.stringify(server.requests[1]?.messages)).toContain(
    `${own?.id} (private, read by 1 people)`,
  );
  const said = core.core.store.values(
    "SELECT conversation_id FROM messages WHERE instr(body, '4711') > 0 AND conversation_id <> ?",
    convStreamId,
  );
  expect(said).toEqual([`group:${own?.id}`]);
});

test("files go along with the work: those of the question, and one made for the answer", async () => {
  server.answers = [
    using("make_document", { title: "Plan", language: "en", markdown: "Plant elms" }),
    using("hand_to_teammates", {
      names: ["Ines"],
      message: "Make it friendlier",
      files: ["no.txt"],
    }),
    using("hand_to_teammates", {
      names: ["Ines"],
      message: "Make it friendlier",
      files: ["Plan.docx"],
    }),
    { text: "Ines has it." },
    { text: "Here it is." },
  ];
  const attachmentIds = [await stage("draft.txt", "Buy our oaks now")];
  await core.send(workspaceId, convStreamId, "Have Ines make this friendlier", { attachmentIds });
  const ofInes = () =>
    server.requests.find(({ messages }) => /You are Ines/.test(String(messages[0]!.content)));
  await core.until(() => ofInes() !== undefined);
  const told = JSON.stringify(server.requests);
  expect(told).toContain("no file with this name here. There are: draft.txt");
  expect(told).toContain("Ines got it, with draft.txt, Plan.docx.");
  const heard = JSON.stringify(ofInes()!.messages);
  expect(heard).toContain("Buy our oaks now");
  expect(heard).toContain("Plant elms");
});

test("a correction builds on the whole of the last document and the last card", async () => {
  const markdown = (tree: string) => `Our **${tree}** is tall. `.repeat(60);
  const card = (tree: string) => ({
    children: Array.from({ length: 60 }, () => ({ type: "stat", label: tree, value: "1" })),
  });
  for (const tree of ["oak", "elm"])
    await ask(
      using("make_document", { title: "Trees", language: "en", markdown: markdown(tree) }),
      using("show_card", { ui: card(tree) }),
      { text: "Here." },
    );
  await ask({ text: "Yes." });
  const told = JSON.stringify(server.requests.at(-1)?.messages);
  const count = (word: string) => told.split(word).length - 1;
  expect([count("**elm**"), count("label")]).toEqual([60, 60]);
  expect(count("**oak**")).toBeLessThan(30);
});

test("work is handed on after a post as well, under a title that fits", async () => {
  const post = using("post_in_group", { group: "Launch week", message: "It is coming." });
  const message = `Build ${"🌳".repeat(80)}`;
  server.answers = [
    post,
    using("hand_to_teammates", { names: ["Ines"], message }),
    { text: "Yes." },
  ];
  await core.send(workspaceId, convStreamId, "Tell @launch week, and have Ines build it");
  await core.until(async () => (await answers()).length === 1);
  const [{ blocks } = { blocks: [] }] = await answers();
  expect(blocks.filter(({ type }) => type === "notice")).toMatchObject([
    { key: "sent_to_group" },
    { key: "sent_to_agents" },
  ]);
  const titles = core.core.store.values("SELECT title FROM conversations");
  expect(titles).toContain(`Build ${"🌳".repeat(26)}…`);
});

test("a task runs at its time, as often as it should, and tells how it went", async () => {
  const task = { title: "Trees", prompt: "Count the trees", schedule: "0 9 * * *", times: "2" };
  await ask(using("schedule_task", task), { text: "Planned." });
  const tasks = async () => (await core.call("GET", "/api/app/scheduled-tasks")).tasks;
  const [{ id } = { id: "" }] = await tasks();
  const history = async () =>
    (await core.call<{ runs: ScheduledTaskRun[] }>("GET", `/api/app/scheduled-tasks/${id}/runs`))
      .runs;
  const run = async (answer: TestAnswer) => {
    const before = server.requests.length;
    server.answers = [answer];
    await core.call("POST", `/api/app/scheduled-tasks/${id}/run`);
    expect((await history())[0]).toMatchObject({ running: true });
    expect((await tasks())[0]).toMatchObject({ last_status: null, last_error: null });
    await core.until(() => server.requests.length > before);
    await core.until(() => core.core.store.value("SELECT count(*) FROM turns") === 0);
    return (await tasks())[0];
  };
  expect(await run({ text: "Seven trees." })).toMatchObject({ last_status: "ok", enabled: true });
  expect(await run((response) => response.writeHead(401).end("{}"))).toMatchObject({
    last_status: "error",
    last_error: "model_key_refused",
    run_count: 2,
    repeat: 2,
    enabled: false,
    next_run_at: null,
  });
  expect(await history()).toMatchObject([
    { preview: expect.stringContaining("**Trees**"), error: "model_key_refused", running: false },
    { preview: "Seven trees.", error: null, running: false },
  ]);

  // Who asks something while the job waits for its turn gets an answer as well.
  const session = core.core.store.value<string>("SELECT session_id FROM task_runs");
  const before = server.requests.length;
  server.answers = [
    async (response) => {
      await core.call("POST", `/api/app/scheduled-tasks/${id}/run`);
      await core.send(workspaceId, `session:${session}`, "And in May?");
      server.say(response, { text: "Oaks are." });
    },
    { text: "Eight trees." },
    { text: "In May, too." },
  ];
  await core.send(workspaceId, `session:${session}`, "Are oaks green?");
  await core.until(() => server.requests.length >= before + 2);
  await core.until(() => core.core.store.value("SELECT count(*) FROM turns") === 0);
  expect(server.requests).toHaveLength(before + 3);
});

test("what comes all day without an end waits for a yes, also where nobody else is", async () => {
  const plan = (schedule: string, times?: number) =>
    using("schedule_task", { title: "Sum up", prompt: "Sum up the letters", schedule, times });
  const planned = () => core.core.store.values("SELECT schedule FROM scheduled_tasks");
  const asked = () =>
    core.core.store.value("SELECT count(*) FROM approvals WHERE kind <> 'unasked'");
  await ask(plan("0 9 * * *"), plan("0 9,18 * * 1", 6), plan("5,20,35,50 * * * *"), {
    text: "So.",
  });
  expect(server.requests.at(-1)?.messages.at(-1)?.content).toContain("Nobody could read");
  expect(planned()).toEqual(["0 9 * * *", "0 9,18 * * 1"]);
  expect(asked()).toBe(0);
  for (const [count, endless] of [plan("0 9,18 * * 1"), plan("*/30 * * * *", 5000)].entries()) {
    server.answers = [endless];
    await core.send(workspaceId, convStreamId, "Sum up the letters");
    await core.until(() => asked() === count + 1);
    await core.run("conv.stopAnswers", { workspaceId, convStreamId });
    await idle();
  }
  expect(planned()).toHaveLength(2);
});

test("a letter begins with its address, whatever its file is called", async () => {
  const letter = { title: "Letter to Ann", language: "en", markdown: "Ann Ames\n\nDear Ann" };
  await ask(using("make_document", { ...letter, letter: true }), { text: "Here." });
  await ask(using("read_attachment", { name: "Letter to Ann.docx" }), { text: "So it is." });
  expect(server.requests.at(-1)?.messages.at(-1)?.content).toMatch(/^Ann Ames\s+Dear Ann\s*$/);
});

test("a model plans by the clock of the person", async () => {
  await core.run("settings.setTimeZone", { timeZone: "Asia/Tokyo" });
  const task = { title: "Trees", prompt: "Count the trees" };
  await ask(
    using("schedule_task", { ...task, schedule: "2020-03-05T08:00" }),
    using("schedule_task", { ...task, schedule: "2040-03-05T08:00" }),
    using("schedule_task", { ...task, schedule: "2040-03-05T08:00" }),
    using("schedule_task", { ...task, schedule: "2040-03-05T20:00" }),
    using("schedule_task", { ...task, schedule: "0 9 * * *", times: "twice" }),
    using("schedule_task", { ...task, schedule: "* * * * *" }),
    using("schedule_task", { ...task, schedule: "*/7 * * * *", times: 3 }),
    using("schedule_task", { ...task, schedule: "* * * * *", times: 3 }),
    { text: "Planned." },
  );
  const { messages } = server.requests.at(-1)!;
  expect(JSON.stringify(messages)).toMatch(/\(It is [^)]*\(Asia\/Tokyo\)/);
  expect(messages.flatMap(({ role, content }) => (role === "tool" ? [content] : []))).toEqual([
    expect.stringContaining("has passed"),
    expect.stringContaining("5 March 2040 at 08:00"),
    "That is planned already.",
    expect.stringContaining("5 March 2040 at 20:00"),
    expect.stringContaining("/times must be integer"),
    expect.stringContaining("needs an end"),
    expect.stringContaining("Nobody could read"),
    expect.stringContaining("It is planned"),
  ]);
  const chat = await core.get<ChatSnapshot>("conv.open", { workspaceId, convStreamId });
  const steps = chat.messages.flatMap(({ blocks }) => blocks).find(({ type }) => type === "steps");
  expect(steps).toMatchObject({
    items: [
      ...["failed", "done", "done", "done", "failed", "failed", "failed"].map((status) => ({
        status,
      })),
      { text: "Schedule task: Trees · Every minute · 3×: Count the trees" },
    ],
  });
  const path = "/api/app/scheduled-tasks";
  const { tasks } = await core.call("GET", path);
  expect(tasks.flatMap(({ run_at: moment }) => moment ?? []).sort()).toEqual([
    Date.UTC(2040, 2, 4, 23),
    Date.UTC(2040, 2, 5, 11),
  ]);
  core.core.store.run("UPDATE messages SET created_at = ?", Date.UTC(2020, 2, 5, 23));
  await ask(using("search_messages", { query: "planned" }), { text: "There." });
  expect(server.requests.at(-1)?.messages.at(-1)?.content).toContain("6 March 2020 at 08:00");
});
