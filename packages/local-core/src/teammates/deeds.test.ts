// What a model did is done, however its answer ended: the next question tells it of that.

import type { ServerResponse } from "node:http";
import { TestToolServer } from "@orvane/connectors/test-tool-server";
import {
  startTestModelServer,
  type TestAnswer,
  type TestModelServer,
} from "@orvane/model-servers/test-model-server";
import type { ConnectorApproval } from "@orvane/protocol/records/approvals";
import type { ChatSnapshot } from "@orvane/protocol/records/conversation";
import type { ScheduledTaskRun } from "@orvane/protocol/records/scheduled-tasks";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { TestCore } from "../test-core.ts";
import { ownerKey } from "../workspace/owner-key.ts";
import { wishFor } from "./offered-tools.ts";
import { endRequests } from "./requests.ts";

/**
 * Runs a whole core against a scripted model server and a tool server, and checks four traces: the
 * requests the model got, the calls the tool server got, the approval rows and the message bodies.
 * These bindings are replaced before each test. `convStreamId` is where `say`, `stop` and
 * `conv.answerAgain` go, so a test moves to a group, a thread or another session by assigning it.
 * Most steps only start something, so a test waits for the state it needs before its next step;
 * otherwise it would act on an older card or request.
 */
let server: TestModelServer;
let tools: TestToolServer;
let core: TestCore;
let workspaceId: string;
let convStreamId: string;

beforeEach(async () => {
  // Both servers start before the core does, which is built with the model server's port and then
  // connected to the tool server.
  server = await startTestModelServer();
  tools = await TestToolServer.start();
  // The names matter: a tool is taken for one that only looks by its name, and the three here are
  // treated differently below. The model calls them with `local_` in front.
  tools.tools = ["send_invoice", "get_invoice", "settings"].map((name) => ({
    name,
    inputSchema: { type: "object" },
  }));
  // Several patterns below search for this very text, so another wording here has to be followed
  // in `isSent` and in each "4711 is sent".
  tools.answer = () => ({ content: [{ type: "text", text: "Invoice 4711 is sent" }] });
  core = new TestCore(undefined, undefined, [server.port]);
  await core.core.models.refresh();
  workspaceId = await core.signIn();
  await core.connectTools(workspaceId, tools);
  convStreamId = await core.session(workspaceId, "Milo");
});
afterEach(async () => {
  // The core goes first, as it is the one that talks to both servers.
  await core.discard();
  await Promise.all([server.close(), tools.stop()]);
});

const invoice: TestAnswer = {
  tools: [{ name: "local_send_invoice", input: { to: "Ann" } }],
};
/**
 * Writes nothing and ends nothing, so the request stays open and its answer is still running until
 * a test stops it or restarts the core.
 */
const silence: TestAnswer = () => undefined;
const breakOff: TestAnswer = (response: ServerResponse) => response.destroy();

/**
 * A turn that waits for a yes can count as running too, so a test with an open card often waits
 * for the card rather than for `idle`.
 */
const isIdle = () => core.core.turns.all.length === 0;
const idle = () => core.until(isIdle);
/**
 * Ordered as they were added: `[0]` is the first card of the test and `.at(-1)` the newest.
 */
const approvals = () =>
  core.core.store.all<{ id: string; status: string }>("SELECT * FROM approvals ORDER BY rowid");

async function say(content: string, ...said: readonly TestAnswer[]): Promise<void> {
  // Replaces what is left of the earlier answers instead of adding to it. A test that has to keep
  // the remaining ones calls `core.send` directly. Neither waits for the model's answer.
  server.answers = said;
  await core.send(workspaceId, convStreamId, content);
}

const written = () => core.core.store.values<string>("SELECT body FROM messages ORDER BY seq");

async function allow(remember?: string): Promise<void> {
  // Approves the newest card alone, and waits for as long as that one isn't pending, even if an
  // older one is open. It returns once the yes is taken and not when the tool has answered: with
  // `hangs` the tool never answers, and the tests still go on.
  await core.until(() => approvals().at(-1)?.status === "pending");
  const path = `/api/app/connector-approvals/${approvals().at(-1)?.id}/approve`;
  await core.call("POST", path, { remember });
}

const stop = () => core.run("conv.stopAnswers", { workspaceId, convStreamId });
const restart = async () => {
  await core.restart();
  // The models are fetched again, as in the setup, before the test goes on to its next question.
  await core.core.models.refresh();
};
/**
 * Counts the requests since the log was last emptied, and wants the exact number. With one tool
 * call, request 1 is answered by the call and request 2 carries its result, so `isAsked(2)` means
 * that the deed is done and the model has been told.
 */
const isAsked = (count: number) => core.until(() => server.requests.length === count);
/**
 * The call has reached the tool server. That says nothing of whether it was answered.
 */
const isCalled = () => core.until(() => tools.calls.length === 1);
/** Whatever ends the application, the next start knows of the call. */
const isKept = () =>
  core.until(() =>
    core.core.store
      .values<string>("SELECT draft FROM turns")
      .some((one) => one.includes("invoice")),
  );
const hangs = () => {
  // The call arrives but never gets a result, so nobody can say whether it was done. That is the
  // case for `maybe`.
  tools.answer = () => new Promise(() => undefined);
};

/** Each call that the model is told of, with what came of it. */
function told(): readonly string[] {
  // Looks at the last request only, so a test has to let its question be asked first. Results that
  // are passed on as plain text, not in the role of a tool, don't show up here.
  const { messages } = server.requests.at(-1)!;
  return messages.flatMap(({ role, content }) => (role === "tool" ? [String(content)] : []));
}

/**
 * Anchored at both ends: the model has to get the tool's own words, with nothing added.
 */
const isSent = /^Invoice 4711 is sent$/;
const maybe = /may have been done/;

// Each place is a function, since the table is built before any core exists. The tests call it
// first, when the setup has run.
describe.each([
  ["alone", () => undefined],
  [
    "in a group",
    () => {
      convStreamId = `group:${core.core.store.value("SELECT id FROM groups")}`;
    },
  ],
])("%s", (_where, go) => {
  // Each row gives the model's second answer, how it comes to its end, and what the next question
  // has to tell. Behind `isAsked(2)` the result was already there, so it is known as sent; behind
  // `isCalled` with a tool that hangs, only the start of the call is known.
  test.each<[string, TestAnswer, () => Promise<unknown>, RegExp]>([
    ["is whole", { text: "Sent." }, isCalled, isSent],
    ["has no words", { text: "" }, isCalled, isSent],
    ["fails", breakOff, isCalled, isSent],
    ["fails twice", breakOff, () => idle().then(() => say("@Milo go on", breakOff)), isSent],
    ["is stopped behind it", silence, () => isAsked(2).then(stop), isSent],
    ["ends with the application", silence, () => isAsked(2).then(restart), isSent],
    ["is stopped while it runs", silence, () => isCalled().then(stop), maybe],
    ["ends with the application while it runs", silence, () => isKept().then(restart), maybe],
  ])("a deed is known when its answer %s", async (_how, next, end, came) => {
    go();
    // Somebody with another model could take over, and would do it once more.
    core.core.store.run("UPDATE agents SET model = 'local/other' WHERE callsign = 'Ines'");
    // Has to be set before `allow`, as the yes is what sends the call out.
    if (came === maybe) hangs();
    await say("@Milo charge Ann", invoice, next);
    await allow();
    // In the row that fails twice, this asks a further question whose answer breaks off as well.
    // The deed has to outlast that one too.
    await end();
    await idle();
    await say("@Milo did it go through?", { text: "Yes." });
    await idle();
    // The whole list is compared, so a deed that is told twice fails here just like one that is
    // lost.
    expect(told()).toEqual([expect.stringMatching(came)]);
    expect(written().join()).not.toMatch(/recovery_?hint/i);
  });

  test("a teammate knows what it asked for, and what came of a late yes", async () => {
    go();
    // There is no yes to this card yet, so the restart below ends the answer while it waits, and
    // the card stays open.
    await say("@Milo charge Ann", invoice);
    await core.until(() => approvals().length === 1);
    await restart();
    await idle();
    // Whoever is told to ask again would have it done twice.
    expect(written().join()).not.toContain("interrupted");
    await say("@Milo did it go through?", { text: "Not yet." });
    await idle();
    // `JSON.stringify` writes line breaks as `\n` in two characters, so `.*` can reach across the
    // lines of a message and from one message to the next.
    expect(JSON.stringify(server.requests.at(-1))).toMatch(/not answered\. Nothing was done.*Ann/);
    // An open card is told in words, not as the result of a tool, because there is no result.
    expect(told()).toEqual([]);
    await allow();
    // Both are needed: the tool's result sets the card to done, and the turn that the late yes
    // started still has to end.
    await core.until(() => approvals().at(-1)?.status === "done" && isIdle());
    await say("@Milo did it go through?", { text: "Yes." });
    await idle();
    expect(told().at(-1)).toMatch(isSent);
    // Raw data is left to whoever can tell what it means.
    expect(written().join()).not.toContain("4711 is sent");
    // Once the result is there, the note about the open card has to be gone, or the model would
    // read both.
    expect(JSON.stringify(server.requests.at(-1))).not.toContain("not answered");
  });

  test.each([
    ["nobody answered in time", /Nobody answered in time\. Nothing was done/],
    ["the person said no to after a restart", /The person said no\. Nothing was done/],
  ])("a teammate knows later what %s", async (how, came) => {
    go();
    await say("@Milo charge Ann", invoice);
    await core.until(() => approvals().length === 1);
    // Eight days in milliseconds, 8 * 86400000 = 691200000, taken off the time of creation. That
    // is enough for the next start to find the card too old.
    if (how.startsWith("nobody"))
      core.core.store.run("UPDATE approvals SET created_at = created_at - 8 * 86400000");
    await restart();
    // Set after the restart, for what may be asked of the model once the card has come to its end.
    server.answers = [{ text: "All right." }];
    // A card that has lapsed is no longer pending and skips this; the other row says its no here.
    if (approvals()[0]?.status === "pending")
      await core.call("POST", `/api/app/connector-approvals/${approvals()[0]?.id}/reject`);
    await idle();
    if (how.startsWith("nobody")) expect(written().at(-1)).toContain("Send invoice: Test");
    await say("@Milo did it go through?", { text: "No." });
    await idle();
    // Unlike an open card, one that has ended is told as the result of its call, with the reason
    // why nothing was done.
    expect(told()).toEqual([expect.stringMatching(came)]);
    expect(tools.calls).toEqual([]);
  });
});

test("the next answer knows of a yes that has just come", async () => {
  await say("Charge Ann", invoice);
  await core.until(() => approvals().length === 1);
  await restart();
  await idle();
  // Filled in when the request arrives. Called before that it would do nothing, which is why
  // `isAsked(2)` comes first.
  let end = () => {};
  const held = (response: ServerResponse) => {
    end = () => server.say(response, { text: "You are welcome." });
  };
  await say("Thanks", held, { text: "Yes." });
  await isAsked(2);
  // Sent while "Thanks" is still being answered, so it has to wait. The yes comes in between, and
  // the answer to this question is the first that can know of it.
  await core.send(workspaceId, convStreamId, "Did it go through?");
  await allow();
  await core.until(() => approvals()[0]?.status === "done");
  end();
  await core.until(() => server.requests.length > 2);
  // The model server isn't restarted, so its log goes on: index 0 is the charge, 1 the thanks, 2
  // this question.
  expect(JSON.stringify(server.requests[2]?.messages)).toMatch(
    /wanted a yes, and this is done.*Ann/,
  );
});

const lapse = () => {
  // Makes every card eight days older, also those that are done. These have to keep their status.
  core.core.store.run("UPDATE approvals SET created_at = created_at - 8 * 86400000");
  return restart();
};
// `next` comes between the first card and the words, `end` tries to finish that card afterwards.
// `reject` is wrapped because it is a `const` declared further down: named here directly, it would
// be read before it has a value, and the module would fail to load.
test.each([
  ["while it is open", async () => undefined, "expired", lapse],
  ["after a restart", () => restart(), "expired", lapse],
  ["after a restart, and put away,", () => restart(), "rejected", () => reject()],
])("a card that is answered in words %s never comes back", async (_when, next, status, end) => {
  const charge = (total: number): TestAnswer => ({
    tools: [{ name: "local_send_invoice", input: { to: "Ann", total } }],
  });
  await say("Charge Ann", charge(300));
  await core.until(() => approvals().length === 1);
  await next();
  const answers = [charge(400), { text: "Sent." }];
  // With the first answer still waiting at its card, the words lead to one more request, which
  // "All right." serves. After a restart nothing waits, and the list has to begin with the charge
  // of 400, or the second card would not come when it should.
  const isLeft = approvals()[0]?.status === "pending" && core.core.turns.all.length > 0;
  await say("No, make it 400", ...(isLeft ? [{ text: "All right." }] : []), ...answers);
  await core.until(() => approvals().length === 2);
  // Goes to the newest card, the one of 400. The one of 300 stays open for `end`.
  await allow();
  await idle();
  const before = written();
  await end();
  await idle();
  expect(approvals()).toMatchObject([{ status }, { status: "done" }]);
  // The card of 300 was replaced by what was done, so its end adds no message to the conversation.
  expect(written()).toEqual(before);
});

test("a card that lapses is told as undone, whatever was said below it", async () => {
  await say("Charge Ann", invoice);
  await core.until(() => approvals().length === 1);
  await restart();
  // This question leads to no other card, so nothing has taken the place of the first one. That is
  // the difference from the test above, where its end stays untold.
  await say("What did she buy last time?", { text: "A desk." });
  await idle();
  await lapse();
  await idle();
  expect(approvals()).toMatchObject([{ status: "expired" }]);
  expect(written().at(-1)).toMatch(/Ann.*unanswered/);
});

// `part` becomes the `old_text` of the stored wish, and `undone` is the number of messages that
// tell of a lapsed card.
test.each([
  ["to be written once more, only the last try is", null, 1],
  ["to change in two places, each change is", "Line ", 2],
])("of a file that was %s told as undone", async (_what, part, undone) => {
  await core.run("host.connectSpace", { workspaceId });
  const write = (content: string): TestAnswer => ({
    tools: [{ name: "write_file", input: { path: "tea.md", content } }],
  });
  await say("Write down when we have tea", write("At four"));
  await core.until(() => approvals().length === 1);
  await restart();
  await say("No, in Spanish", write("A las cuatro"));
  await core.until(() => approvals().length === 2);
  // Programs name the part of a file that they change.
  const changed = "json_set(record, '$.wish.input.old_text', ? || rowid)";
  core.core.store.run(`UPDATE approvals SET record = ${changed}`, part);
  await lapse();
  await idle();
  expect(approvals()).toMatchObject([{ status: "expired" }, { status: "expired" }]);
  expect(written().filter((body) => body.includes("unanswered"))).toHaveLength(undone);
});

test("what a late yes led to is told, also by whoever may think no more this month", async () => {
  await say("Charge Ann", invoice);
  await core.until(() => approvals().length === 1);
  await restart();
  // Only now, as the first question still had to be answered. The yes below then carries out the
  // call, but no model may put the result into words, so the core tells it itself.
  core.core.store.run("UPDATE agents SET monthly_budget_credits = 0");
  await allow();
  await core.until(() => isIdle() && approvals()[0]?.status === "done");
  expect(written().at(-1)).toMatch(/Done: `Send invoice: Test, Ann`.*agent_limit/);
  // NULL takes the limit away again, so the next question reaches the model and can show that it
  // knows the result.
  core.core.store.run("UPDATE agents SET monthly_budget_credits = NULL");
  await say("Did it go through?", { text: "Yes." });
  await idle();
  expect(told()).toEqual([expect.stringMatching(isSent)]);
});

// With 300 on both sides only the name tells the two invoices apart, so a no that was matched by
// its amount could land on the wrong one.
test.each([200, 300])("a no to an invoice of 300 is heard beside one of %d", async (other) => {
  const charge = (to: string, total: number): TestAnswer => ({
    tools: [{ name: "local_send_invoice", input: { to, total, currency: "EUR" } }],
  });
  await say("Charge Ann", charge("Ann", 300));
  await core.until(() => approvals().length === 1);
  await restart();
  await say("Charge Ben", charge("Ben", other), { text: "All right." });
  await core.until(() => approvals().length === 2);
  // The newest card is Ben's. Ann's is still the first row, and gets its no by `[0]`.
  await allow();
  await idle();
  await core.call("POST", `/api/app/connector-approvals/${approvals()[0]?.id}/reject`);
  await idle();
  expect(JSON.stringify(server.requests.at(-1))).toMatch(/said no to this.*Ann/);
});

test.each([
  ["once", undefined],
  ["always", "tool"],
])("what was allowed %s isn't done again when its answer is tried again", async (_how, reach) => {
  const again = (response: ServerResponse) => {
    const said = JSON.stringify(server.requests.at(-1)?.messages);
    // Models take an order that stands last for a new one.
    const isOver = said.indexOf("Charge Ann") < said.indexOf("4711 is sent");
    server.say(response, isOver ? { text: "It is sent." } : invoice);
  };
  // The third answer is left for `conv.answerAgain`: the first calls the tool, the second breaks
  // off behind it.
  await say("Charge Ann", invoice, breakOff, again);
  await allow(reach);
  await idle();
  await core.run("conv.answerAgain", { workspaceId, convStreamId });
  await idle();
  // The last message has to say that the answer was cut off and the deed is done. It is read as it
  // is, with real line breaks, so `[\s\S]*` stands where `.*` would stop.
  expect(server.requests.at(-1)?.messages.at(-1)?.content).toMatch(/cut off[\s\S]* is done/);
  expect(tools.calls).toHaveLength(1);
});

test("a call that ended with the application is told of once", async () => {
  hangs();
  await say("Charge Ann", invoice);
  await allow();
  // The restart may come only when the call is in the stored draft, as this is what the next start
  // reads.
  await isKept();
  const { store } = core.core;
  // Marks the end of the conversation before the restart, so that just the messages added by the
  // new start are compared: exactly one, with the code for what may have been done.
  const before = store.value<number>("SELECT max(seq) FROM messages") ?? 0;
  await restart();
  await idle();
  const since = core.core.store.values<string>("SELECT body FROM messages WHERE seq > ?", before);
  expect(since).toEqual([expect.stringContaining('"code":"maybe_done"')]);
  expect(approvals()).toMatchObject([{ status: "stopped" }]);
});

describe("a job", () => {
  const path = "/api/app/scheduled-tasks";
  // Asks again on each use, so the status it gives is the present one. A test here plans a single
  // job, which is therefore the first.
  const planned = async () => (await core.call("GET", path)).tasks[0]!;
  const runs = async () =>
    (await core.call<{ runs: ScheduledTaskRun[] }>("GET", `${path}/${(await planned()).id}/runs`))
      .runs;

  /** Runs it until it asks. */
  async function run(...said: readonly TestAnswer[]): Promise<void> {
    // In cron's notation this is nine o'clock on the first of January, so the job practically runs
    // only when the test starts it by hand.
    const job = { title: "Invoice", prompt: "Charge Ann", schedule: "0 9 1 1 *" };
    await say("Plan it", { tools: [{ name: "schedule_task", input: job }] }, { text: "Planned." });
    await idle();
    // Set after `idle`, when the planning has used up its own answers.
    server.answers = said;
    await core.call("POST", `${path}/${(await planned()).id}/run`);
    await core.until(() => approvals().at(-1)?.status === "pending");
  }

  test.each([
    ["at once", async () => undefined],
    ["after a restart", restart],
  ])("whose model fails behind what was allowed %s is told as done, once", async (_when, next) => {
    // An hour, as `retry-after` counts in seconds. The test can't be rescued by a model that soon
    // answers again.
    const tired = { "retry-after": "3600" };
    const fails: TestAnswer = (response) => void response.writeHead(429, tired).end("{}");
    // Somebody with another model could take over, and would do it once more.
    core.core.store.run("UPDATE agents SET model = 'local/other' WHERE callsign = 'Ines'");
    await run(invoice, fails);
    await next();
    await allow();
    await core.until(() => isIdle() && approvals().at(-1)?.status === "done");
    // This list hides the function `told` from above. It holds the messages in the conversation,
    // not what the model was sent.
    const told = written().filter((body) => body.includes("Done: `Send invoice: Test, Ann`"));
    expect(told).toEqual([expect.stringContaining('"code":"unsaid"')]);
    expect(told.join()).not.toContain("recoveryHint");
    // The job says that its deed went without words, while the run below has no error: the call
    // itself worked, and its preview shows it.
    expect(await planned()).toMatchObject({ last_status: "silent", last_error: "unsaid" });
    expect(await runs()).toMatchObject([
      { preview: expect.stringContaining("Done: "), error: null },
    ]);
  });

  test("doesn't wait for a card that was put right in words, and then put away", async () => {
    await run(invoice);
    const card = approvals().at(-1)?.id;
    await restart();
    // The run has a session of its own. The correction has to be said there, where the first card
    // was asked.
    convStreamId = `session:${(await runs())[0]?.session_id}`;
    const other = { to: "Ann", total: 400 };
    const answers = [{ tools: [{ name: "local_send_invoice", input: other }] }, { text: "Sent." }];
    await say("No, make it 400", ...answers);
    // Without this wait `allow` would find the old card as the newest pending one and approve the
    // wrong amount.
    await core.until(() => approvals().at(-1)?.id !== card);
    await allow();
    await idle();
    await core.call("POST", `/api/app/connector-approvals/${card}/reject`);
    // The run has ended although its first card got its no last: the card of 400 had taken its
    // place.
    expect(await runs()).toMatchObject([{ running: false, error: null }]);
  });
});

test("a model that remembers less than it said does nothing twice", async () => {
  // Status 413 says that the request is too large. The answer after it calls for the same invoice
  // again, like a model that was sent a shorter conversation and has lost sight of its deed.
  const tooLong = (response: ServerResponse) => void response.writeHead(413).end("{}");
  await say("Charge Ann", invoice, tooLong, invoice);
  await allow();
  // Ends in either case, so a second card shows up as a failed count below and not as a test that
  // runs out of time.
  await core.until(() => isIdle() || approvals().length > 1);
  expect(approvals()).toHaveLength(1);
});

test("a server that never answered may have done it, and another model knows that", async () => {
  // The server goes down while the call is open: it has received the order, but its answer never
  // arrives.
  tools.answer = () => tools.stop();
  await say("Charge Ann", invoice, { text: "Have a look." });
  await allow();
  await idle();
  expect(approvals()[0]?.status).toBe("stopped");
  // A model without tools can't be sent results in the role of a tool, so the deed has to reach it
  // as text. That is why the messages are searched here and not `told()`.
  server.limits = { hasNoTools: true };
  await say("Did it go through?", { text: "Maybe." });
  await idle();
  const said = JSON.stringify(server.requests.at(-1)?.messages);
  expect(said).toMatch(/local_send_invoice .*Ann.*can't tell whether it was done/);
  expect(said).not.toContain("did not work");
});

test("what was done long ago is summed up with what was said", async () => {
  await say("Charge Ann", invoice, { text: "" });
  await allow();
  await idle();
  // 5000 times 11 characters make 55000, which is enough to have the older part of the
  // conversation summed up.
  await say("many words ".repeat(5000), { text: "Words." });
  await idle();
  const summedUp = server.requests.map(({ messages }) => JSON.stringify(messages));
  // Any of the requests may be the one that asks for the summary, so all are searched.
  expect(summedUp.some((told) => /used this: .*4711 is sent/.test(told))).toBe(true);
});

test("what needs no yes is kept as well, whatever ends the application", async () => {
  const post = { name: "post_in_group", input: { group: "Launch week", message: "Plums!" } };
  const page = { name: "make_page", input: { title: "plums.txt", html: "Plums" } };
  await say("Tell @Launch week", { tools: [post, page] }, silence);
  // The second request shows that both tools have run. Nothing is restarted here: the test looks
  // at the stored draft, which is what would be left.
  await isAsked(2);
  expect(JSON.parse(core.core.store.value("SELECT draft FROM turns") ?? "")).toMatchObject({
    uses: [{ input: { message: "Plums!" } }, {}],
    files: [{ name: "plums.txt" }],
  });
});

test("in a group, an answer knows what another one beside it is for, and has just done", async () => {
  convStreamId = `group:${core.core.store.value("SELECT id FROM groups")}`;
  // The first answer stays at its card, and stays at work with it, while the next message in the
  // group gets an answer of its own.
  await say("@Milo charge Ann", invoice, silence);
  await core.until(() => approvals().length === 1);
  // Later waits count from here: thanks is one more request, the answer behind the yes the second,
  // "and now?" the third.
  const answered = server.requests.length;
  await say("@Milo thanks", silence);
  await isAsked(answered + 1);
  const said = () => String(server.requests.at(-1)?.messages.at(-1)?.content);
  expect(said()).toMatch(/at work on this.*charge Ann/);
  // For the request that follows the approved call. It stays open, so the deed is known while its
  // own answer is still running.
  server.answers = [silence];
  await allow();
  await isCalled();
  await isAsked(answered + 2);
  await say("@Milo and now?", silence);
  await isAsked(answered + 3);
  expect(said()).toMatch(/another answer.*4711 is sent/);
  // A thread is told of it later, too, and once.
  await stop();
  await idle();
  const { store } = core.core;
  const root = store.value("SELECT id FROM messages WHERE plain_text = '@Milo thanks'");
  // A thread is named by its group and the message it hangs on: group `g1` and message `m7` would
  // give `thread:g1:m7`.
  convStreamId = `thread:${convStreamId.slice("group:".length)}:${root}`;
  await say("@Milo did it go through?", { text: "Yes." });
  await idle();
  expect(said().match(/4711 is sent/g)).toHaveLength(1);
});

/**
 * Adds a third request to the two that the overheard message has led to, so there is newer talk
 * below the answer when it is stopped.
 */
const talkOn = () => say("And Eve", { text: "I see." }).then(() => isAsked(3));

test.each<[string, TestAnswer, () => Promise<unknown>]>([
  ["says nothing of it", { text: "(silent)" }, isCalled],
  ["fails", breakOff, isCalled],
  ["is stopped when people have talked on", silence, () => isAsked(2).then(talkOn).then(stop)],
  ["ends with the application", silence, () => isAsked(2).then(restart)],
])(
  "what a teammate did that overheard something is known when its answer %s",
  async (_how, next, end) => {
    convStreamId = `group:${core.core.store.value("SELECT id FROM groups")}`;
    // In a group the first yes opens the account and the second allows the tool. After both, what
    // is overheard below can be done without a card.
    for (const reach of ["account", "tool"]) {
      await say("@Milo charge Ann", invoice, { text: "Sent." });
      await allow(reach);
      await idle();
    }
    // Empties both logs in place, so `isCalled` and `isAsked(2)` count from the overheard message
    // on.
    for (const log of [server.requests, tools.calls]) log.length = 0;
    await say("Ben gets an invoice, too", invoice, next);
    await end();
    await idle();
    await say("@Milo did it go through?", { text: "Yes." });
    await idle();
    // Two deeds from the preparation and the overheard one.
    expect(told()).toHaveLength(3);
  },
);

/** From then on, this tool of this account needs no yes where its owner talks alone with Milo. */
async function allowAlways(): Promise<void> {
  await say("Charge Ann", invoice, { text: "Sent." });
  await allow("tool");
  await idle();
  // The tests that use this count calls from zero. The approval rows stay, so they look for open
  // cards and not at the number of rows.
  for (const log of [server.requests, tools.calls]) log.length = 0;
}

const openOnes = () => approvals().filter(({ status }) => status === "pending");
/**
 * Takes the oldest open card, whereas `allow` takes the newest. It doesn't wait, so a test has to
 * see the card open first.
 */
const reject = () => core.call("POST", `/api/app/connector-approvals/${openOnes()[0]?.id}/reject`);
const read = (id = openOnes()[0]?.id) =>
  core.call<ConnectorApproval>("GET", `/api/app/connector-approvals/${id}`);

describe("what is always allowed is done once for one question", () => {
  const twice: TestAnswer = { tools: [...invoice.tools!, ...invoice.tools!] };
  const otherOrder: TestAnswer = {
    tools: [{ name: "local_send_invoice", input: { total: 500, to: "Ann" } }],
  };
  // Counts as the same input as `wanted`: a space at the end, a number written as text, and fields
  // that are empty or null make no new invoice.
  const otherWriting: TestAnswer = {
    tools: [
      { name: "local_send_invoice", input: { to: "Ann ", total: "500", note: "", copies: null } },
    ],
  };
  const wanted: TestAnswer = {
    tools: [{ name: "local_send_invoice", input: { to: "Ann", total: 500 } }],
  };
  // In each row the first call is done without a card and the next equal one asks. In the first
  // row three calls are left after the deed: one gets the no, and the others behind it are neither
  // done nor asked about.
  test.each<[string, readonly TestAnswer[]]>([
    ["in one answer", [invoice, invoice, invoice, invoice, { text: "Done." }]],
    ["twice at once", [twice, { text: "Done." }]],
    ["with its input in another order", [wanted, otherOrder, { text: "Done." }]],
    ["with its input written in another way", [wanted, otherWriting, { text: "Done." }]],
  ])("%s", async (_how, said) => {
    await allowAlways();
    await say("Charge Ann again", ...said);
    await core.until(() => openOnes().length === 1);
    // The card says who has done this already and how often, and its yes reaches no further than
    // this one call.
    expect(await read()).toMatchObject({
      before: { agent_name: "Milo", count: 1 },
      reach: "once",
    });
    await reject();
    await idle();
    expect(tools.calls).toHaveLength(1);
    expect(openOnes()).toEqual([]);
    // Whatever its person refused has not failed.
    const { messages } = await core.get<ChatSnapshot>("conv.open", {
      workspaceId,
      convStreamId,
    });
    expect(messages.flatMap(({ blocks }) => blocks)).not.toContainEqual(
      expect.objectContaining({ type: "steps" }),
    );
    // Another question is another matter, and may be one behind a no.
    await say("One more for Ann, please", invoice, { text: "Sent." });
    await core.until(() => openOnes().length === 1);
    expect(await read()).not.toHaveProperty("before");
  });

  test.each<[string, TestAnswer, () => Promise<unknown>]>([
    ["after an answer that failed", breakOff, async () => undefined],
    ["after a restart", silence, () => isAsked(2).then(restart)],
  ])("and not in its next try, %s", async (_when, end, next) => {
    await allowAlways();
    await say("Charge Ann again", invoice, end);
    await next();
    await idle();
    server.answers = [invoice, { text: "Done." }];
    // Trying an answer again belongs to the same question, so the invoice of the first try still
    // counts and the equal call gets a card.
    await core.run("conv.answerAgain", { workspaceId, convStreamId });
    await core.until(() => openOnes().length === 1);
    expect(tools.calls).toHaveLength(1);
  });
});

test("of two quick messages, the second has nothing done again that the first led to", async () => {
  await allowAlways();
  let end = () => {};
  const held = (response: ServerResponse) => {
    end = () => response.destroy();
  };
  await say("Charge Ann", invoice, held, invoice, { text: "Done." });
  await isAsked(2);
  // Sent while the second request is held. When that one breaks off, the answer that follows
  // covers both messages, and its invoice is measured against the one already sent.
  await core.send(workspaceId, convStreamId, "500, please");
  end();
  await core.until(() => openOnes().length === 1);
  await reject();
  await idle();
  expect(tools.calls).toHaveLength(1);
});

test("a tool that only looks is used as often as it is wanted", async () => {
  const look: TestAnswer = { tools: [{ name: "local_get_invoice", input: { id: 1 } }] };
  const other: TestAnswer = { tools: [{ name: "local_get_invoice", input: { id: 2 } }] };
  await say("Is it paid?", look, look, { text: "No." });
  await allow();
  await core.until(() => tools.calls.length === 1 && openOnes().length === 1);
  // Whoever is asked again can allow it from then on.
  const asked = await read();
  // Looking twice does no harm, so this card neither counts earlier uses nor limits how far a yes
  // may reach.
  for (const key of ["before", "reach"]) expect(asked).not.toHaveProperty(key);
  await allow("tool");
  await idle();
  await say("Look again until it is", look, other, look, other, look, { text: "It is." });
  await idle();
  // One call for each of the two cards, and five more that need none: 1 + 1 + 5 = 7.
  expect(tools.calls).toHaveLength(7);
});

// A name that begins like a look isn't enough. The last three hold a word that only looks, beside
// one that changes something or gives it another sense.
test.each([
  ["list_invoices", true],
  ["find_or_create_invoice", false],
  ["search_and_replace", false],
  ["check_out", false],
])("a tool named %s only looks: %j", (name, isLook) => {
  const account = core.core.connectors.accounts(
    ownerKey(workspaceId, core.core.activeAccount?.id ?? ""),
  )[0]!;
  const tool = { name, description: "", inputSchema: {}, print: "" };
  // Description and schema are empty, so the name has to decide. The comparison with `true` makes
  // a missing `isReading` count as false.
  expect(wishFor({ account, tool }, {}).isReading === true).toBe(isLook);
});

test("what waited for its account to be connected again is done once", async () => {
  await allowAlways();
  const { connectors, activeAccount } = core.core;
  const owner = ownerKey(workspaceId, activeAccount?.id ?? "");
  const [account] = connectors.accounts(owner);
  tools.needsSignIn = true;
  await say("Charge Ann again", invoice, invoice, { text: "I can't get in." });
  const asked = () => approvals().filter(({ status }) => status === "requested").length;
  // Both calls are kept as requests while the account can't be used, and the answer ends without
  // them.
  await core.until(() => asked() === 2 && isIdle());
  tools.needsSignIn = false;
  const { id: accountId, connector, title, name } = account!;
  const address = new URL(tools.address);
  // Passing the `accountId` connects the same account again, so the waiting requests still belong
  // to it.
  const choice = { owner, signIn: null, connector, title, name, address, accountId };
  const again = await connectors.begin(choice, "");
  if (again.kind !== "connected") throw new Error("It wants a sign-in");
  core.core.change((changes) => endRequests(core.core, again.account, undefined, changes));
  // Of the two requests one is carried out by the standing yes, and the other, being equal, turns
  // into a card that counts the first.
  await core.until(() => openOnes().length === 1 && isIdle());
  expect(await read()).toMatchObject({ before: { count: 1 } });
  expect(tools.calls).toHaveLength(1);
});

test("what is asked anew for a tool that has changed belongs to the same question", async () => {
  await allowAlways();
  // The new description makes it another tool than the one that was allowed, so the call gets a
  // card again in spite of the earlier always.
  tools.tools = [{ name: "send_invoice", description: "Anew", inputSchema: { type: "object" } }];
  await say("Charge Ann again", invoice, { text: "Once more, please." });
  await core.until(() => openOnes().length === 1 && isIdle());
  await allow();
  await core.until(() => tools.calls.length === 1 && isIdle());
  server.answers = [invoice, { text: "Done." }];
  await core.run("conv.answerAgain", { workspaceId, convStreamId });
  await core.until(() => openOnes().length === 1);
  // The deed behind this late yes counts for the question it came from, and so the second try has
  // to ask.
  expect(await read()).toMatchObject({ before: { count: 1 } });
});

test("an always pressed on one card carries out that card alone", async () => {
  const alone = convStreamId;
  const eve = { tools: [{ name: "local_send_invoice", input: { to: "Eve", total: 9000 } }] };
  convStreamId = await core.session(workspaceId, "Milo");
  await say("Charge Eve", eve, { text: "Sent." });
  await core.until(() => openOnes().length === 1);
  convStreamId = alone;
  await say("Charge Ann", invoice, { text: "Sent." });
  await core.until(() => openOnes().length === 2);
  await allow("tool");
  await core.until(() => tools.calls.length === 1);
  // The always holds from then on, but Eve's card was there before and nobody has looked at it. It
  // stays open, and her 9000 isn't sent.
  expect(openOnes()).toHaveLength(1);
  expect(tools.calls[0]?.input).toEqual({ to: "Ann" });
});

describe("in a group, where all are asked together", () => {
  const groupText = () =>
    core.core.store.values<string>(
      "SELECT plain_text FROM messages WHERE author_kind = 'agent' ORDER BY seq",
    );
  beforeEach(async () => {
    const agent_ids = core.core.store.values("SELECT id FROM agents LIMIT 4");
    convStreamId = `group:${(await core.group("Billing", { agent_ids })).id}`;
    // The account is opened to the group, and then the tool.
    for (const reach of ["account", "tool"]) {
      await say("@Milo charge Ann", invoice, { text: "Sent." });
      await allow(reach);
      await idle();
    }
    // Only the calls are emptied. The requests of the preparation stay in the log, so the tests
    // here wait by cards and calls and not by `isAsked`.
    tools.calls.length = 0;
  });
  const askAll = (...said: readonly TestAnswer[]) => {
    server.answers = said;
    const entities = [{ kind: "all", id: "all", offset: 0, length: 4 }];
    return core.send(workspaceId, convStreamId, "@all charge Ann", { entities });
  };
  const once = (response: ServerResponse) => {
    // Decides by the last message of the request, since the four teammates ask in no fixed order:
    // whoever still has the order before it calls the tool, whoever has a result ends.
    const said = JSON.stringify(server.requests.at(-1)?.messages.at(-1));
    server.say(response, said.includes("charge Ann") ? invoice : { text: "Done." });
  };

  test("one of them does it, and the others say who after a no", async () => {
    await askAll(once);
    // Four teammates want the same: one does it, and three cards ask whether it shall be done
    // again.
    await core.until(() => openOnes().length === 3 && tools.calls.length === 1);
    // A single no settles all three cards, as the empty list of open ones shows below.
    await reject();
    await idle();
    expect(tools.calls).toHaveLength(1);
    expect(openOnes()).toEqual([]);
    const said = groupText().slice(-4);
    expect(said.filter((text) => text === "Done.")).toHaveLength(1);
    // What else they say may be an offer.
    expect(
      said.filter((text) => /^\w+ has done this already.*Test, Mo Berg.*\n\nDone\.$/.test(text)),
    ).toHaveLength(3);
  });

  test.each([
    ["has nothing done again", () => core.until(() => tools.calls.length === 1), 1],
    ["takes back a no", () => core.until(() => openOnes().length === 1).then(reject), 0],
  ])("a word behind a request %s", async (_how, next, done) => {
    // Keeps both answers open at once, so the test decides when each teammate's answer makes its
    // call.
    const held: ServerResponse[] = [];
    const hold: TestAnswer = (response) => void held.push(response);
    // What nobody has allowed yet needs a yes.
    const eve = { tools: [{ name: "local_get_invoice", input: { to: "Eve" } }] };
    const wanted = done > 0 ? invoice : eve;
    await say("@Milo charge Ann again", hold, hold, { text: "Well." });
    await core.send(workspaceId, convStreamId, "@Milo please!");
    await core.until(() => held.length === 2);
    server.say(held[0]!, wanted);
    await next();
    // The second answer wants the same as the first. If that was done, it asks with a count of 1;
    // if it got a no, the newer word of the person makes it worth a card again.
    server.say(held[1]!, wanted);
    await core.until(() => openOnes().length === 1);
    const asked = await read();
    if (done > 0) expect(asked).toMatchObject({ before: { agent_name: "Milo", count: 1 } });
    expect(tools.calls).toHaveLength(done);
  });
});

test("a teammate that waits for a yes hears what is said meanwhile, and still takes the yes", async () => {
  await say("Charge Ann", invoice, { text: "It waits for your yes." }, { text: "How much is it?" });
  await core.until(() => openOnes().length === 1);
  // The waiting answer takes this up: its call is told as not answered yet, it says that it waits,
  // and then the new message is answered. The card stays open all along.
  await core.send(workspaceId, convStreamId, "Stop, wrong amount");
  await idle();
  expect(written().at(-1)).toContain("How much is it?");
  expect(told().at(-1)).toMatch(/has not answered.*Nothing was done/);
  expect(tools.calls).toEqual([]);
  await allow();
  await core.until(() => tools.calls.length === 1 && isIdle());
});

test("what is always allowed waits until its person's words are heard", async () => {
  await allowAlways();
  const toEve = { tools: [{ name: "local_send_invoice", input: { to: "Eve" } }] };
  let answer = () => {};
  tools.answer = () =>
    new Promise((resolve) => {
      // Lets the test hold back the tool's result until the person has written.
      answer = () => resolve({ content: [{ type: "text", text: "Invoice 4711 is sent" }] });
    });
  const said = [invoice, toEve, { text: "I have stopped." }];
  await say("Charge Ann and Eve", ...said);
  await isCalled();
  await core.send(workspaceId, convStreamId, "Stop, wrong amount");
  // The model now asks for Eve's invoice while the new words are still unread. The call is left
  // out in spite of the standing yes, and the model is told why.
  answer();
  await idle();
  expect(written().at(-1)).toContain("I have stopped.");
  expect(told().at(-1)).toMatch(/written something else.*Nothing was done/);
  expect(tools.calls).toHaveLength(1);
});

test("words that change nothing neither have it left out nor done twice", async () => {
  await allowAlways();
  let begin = () => {};
  const reminder = { title: "Call", prompt: "Call Ann", schedule: "2040-01-02T10:00:00Z" };
  // Two calls in one answer: the reminder is carried out at once, but the invoice is put off,
  // since "thanks!" has come in and isn't heard yet.
  const wanted = { tools: [{ name: "schedule_task", input: reminder }, ...invoice.tools!] };
  const held = (response: ServerResponse) => {
    begin = () => server.say(response, wanted);
  };
  await say("Charge Ann, and remind me to call her", held, invoice, { text: "You're welcome." });
  await isAsked(1);
  await core.send(workspaceId, convStreamId, "thanks!");
  begin();
  await idle();
  // Request 1 led to both calls, request 2 brings "thanks!" as its last message and repeats the
  // invoice, request 3 ends it. The invoice is therefore sent once, on the second try.
  expect(server.requests).toHaveLength(3);
  expect(server.requests[1]?.messages.at(-1)).toEqual({ role: "user", content: "thanks!" });
  expect(tools.calls).toHaveLength(1);
  // It can be taken back, and doesn't wait.
  expect(core.core.store.value("SELECT count(*) FROM scheduled_tasks")).toBe(1);
});

test("words behind a late yes leave out nothing of the rest", async () => {
  await allowAlways();
  core.core.store.run("UPDATE grants SET covers_all = 1");
  let begin = () => {};
  const held = (response: ServerResponse) => {
    begin = () => server.say(response, invoice);
  };
  await say("Look, and charge Ann", { tools: [{ name: "local_get_invoice", input: { id: 1 } }] });
  await core.until(() => openOnes().length === 1);
  await restart();
  // The restart lies behind, so the next request to be counted is the one that follows the late
  // yes.
  server.requests.length = 0;
  server.answers = [held, { text: "Done." }, { text: "You're welcome." }];
  await allow();
  await isAsked(1);
  await core.send(workspaceId, convStreamId, "thanks!");
  // The invoice is asked for after "thanks!" was written and is still carried out, unlike in the
  // test above: these words get an answer of their own afterwards. The look and the invoice make
  // two calls.
  begin();
  await idle();
  expect(tools.calls).toHaveLength(2);
  expect(written().at(-1)).toContain("You're welcome.");
});

test.each([
  ["before its card is there", 1],
  ["while more than one is to come", 2],
])("whoever writes %s is heard, too", async (_when, count) => {
  let begin = () => {};
  // The index goes in as `to`, so the two calls differ and neither is taken for a repetition of
  // the other.
  const wanted = {
    tools: Array.from({ length: count }, (_, to) => ({ ...invoice.tools![0]!, input: { to } })),
  };
  const held = (response: ServerResponse) => {
    begin = () => server.say(response, wanted);
  };
  await say("Charge Ann", held, { text: "How much is it?" });
  await isAsked(1);
  // With two calls the answer comes first and the words arrive at the first card. With one, the
  // words are there before the model has answered, and no card opens at all.
  if (count > 1) begin();
  await core.until(() => openOnes().length === count - 1);
  await core.send(workspaceId, convStreamId, "Stop, wrong amount");
  if (count === 1) begin();
  await idle();
  expect(written().at(-1)).toContain("How much is it?");
  // Nobody is asked about what may be wanted no longer.
  expect(openOnes()).toHaveLength(count - 1);
});

test("two equal invoices that are wanted have a card each", async () => {
  await say("Charge Ann", invoice, { text: "It waits." }, invoice, { text: "Both are sent." });
  await core.until(() => openOnes().length === 1);
  // The person asks for the second one in words, so it gets a card of its own while the first is
  // still open.
  await core.send(workspaceId, convStreamId, "And once more the same");
  await core.until(() => openOnes().length === 2);
  await allow();
  await idle();
  // `allow` took the newer card. The older one, still open, now counts that deed, so its person
  // can see that one invoice has gone out.
  expect(await read()).toMatchObject({ before: { count: 1 } });
});

test("a yes to an older card is one to the words below it", async () => {
  let answer = () => {};
  const held = (response: ServerResponse) => {
    answer = () => server.say(response, invoice);
  };
  await say(
    "Charge Ann",
    invoice,
    { text: "It waits for your yes." },
    { text: "It is 500." },
    held,
  );
  await core.until(() => openOnes().length === 1);
  await core.send(workspaceId, convStreamId, "How much is it?");
  await idle();
  await core.send(workspaceId, convStreamId, "All right, do it");
  // The requests are the call, the text that it waits, the price, and the held answer to "do it".
  await isAsked(4);
  await allow("tool");
  await core.until(() => tools.calls.length === 1);
  // The held answer wants the invoice that the yes to the older card has just sent. The always
  // would cover it, but it has been done for these words already, so it asks.
  answer();
  await core.until(() => openOnes().length === 1);
  expect(await read()).toMatchObject({ before: { agent_name: "Milo", count: 1 } });
  expect(tools.calls).toHaveLength(1);
});

test("whoever has refused much for one question still has done what they always allow", async () => {
  await allowAlways();
  // Programs are asked about theirs anew at each start, and no tool that is called so.
  const look = (id: number): TestAnswer => ({
    tools: [{ name: "local_settings", input: { id } }],
  });
  // Seven calls for one question: five looks that are refused, a sixth that gets no card any more,
  // and the invoice, which its standing yes still covers.
  await say("Look, and charge Ann", ...[1, 2, 3, 4, 5].map(look), look(6), invoice, {
    text: "Done.",
  });
  for (let count = 0; count < 5; count++) {
    await core.until(() => openOnes().length === 1);
    await reject();
  }
  await idle();
  expect(tools.calls).toMatchObject([{ input: { to: "Ann" } }]);
  // What they were never asked about is no refusal of theirs, and they can still be asked.
  expect(told().at(-2)).toMatch(/isn't asked any more.*once they write again/);
  await say("Look at the sixth, then", look(6), { text: "It is paid." });
  // A new message starts the count of refusals afresh, so the sixth look gets its card now.
  await core.until(() => openOnes().length === 1);
});
