// A service that lends its model to a workspace: each answer is somebody's, who pays for it for as
// long as they belong there.

import { writeFileSync } from "node:fs";
import type { ServerResponse } from "node:http";
import { join } from "node:path";
import { startTestModelServer } from "@orvane/model-servers/test-model-server";
import type { BillingMembersPage } from "@orvane/protocol/records/billing";
import type { GroupSnapshot } from "@orvane/protocol/records/conversation";
import { afterEach, beforeEach, expect, test } from "vitest";
import { closeByEmail } from "./closing.ts";
import { TestService, type TestVisitor } from "./test-service.ts";

/** The first sheet of a run takes long on a busy machine. */
const patience = { timeout: 50_000 };

/**
 * Set anew before each test. The helpers below read these when they are called, so none of them
 * may run while the file is still loading.
 */
let house: TestService;
let models: Awaited<ReturnType<typeof startTestModelServer>>;
let annToken: string;
let ann: TestVisitor;
let ben: TestVisitor;
let benId: string;
let group: string;
let place: { readonly workspaceId: string; readonly convStreamId: string };

const invite = async () => (await ann.invite({ group_id: group })).code;

beforeEach(async () => {
  house = await TestService.open();
  models = await startTestModelServer();
  const prices = { small: { input: 1000, output: 1000 } };
  // Prices above zero matter, since usesOf counts a use only if it cost something.
  writeFileSync(join(house.folder, "models.json"), JSON.stringify({ url: models.url, prices }));
  const lent = house.service.core.models;
  // Each try refreshes again, so the file just written is picked up however soon the first try
  // comes. No test starts before a model is lent.
  await expect.poll(() => lent.refresh().then(() => lent.isLent), patience).toBe(true);

  annToken = await house.enter("Ann");
  ann = await house.connect(annToken);
  const workspaceId = await ann.workspace();
  const { agents } = await ann.ask("query", "agents.get", { workspaceId });
  const agent_ids = agents.flatMap(({ id, callsign }) => (callsign === "Milo" ? [id] : []));
  group = (await ann.group("Fair", { agent_ids })).id;
  // Sending and reading name the conversation in the same way, the group's id behind "group:".
  place = { workspaceId, convStreamId: `group:${group}` };
  // The group has to exist by now, because the code Ben enters with is made for it.
  ben = await house.connect(await house.enter("Ben", await invite()));
  benId = (await ben.ask("query", "workspace.getShell")).identity.user_id;
});
afterEach(async () => {
  await house.discard();
  await models.close();
});

/** It says so much, and then nothing for as long as anybody listens. */
function endlessAnswer(text: string) {
  // The listener below changes this object later, so callers must keep the object itself. An
  // isOver taken out of it at once would stay false.
  const answer = { isOver: false };
  const sheet = { title: "Trees", language: "en", columns: [{ title: "Tree" }], rows: [["Oak"]] };
  const job = { title: "Trees", prompt: "Count them", schedule: "0 9 * * *" };
  // One question makes two requests. The first is answered with two tool calls, the second with
  // text that begins and never ends.
  models.answers = [
    {
      tools: [
        { name: "make_sheet", input: sheet },
        { name: "schedule_task", input: job },
      ],
    },
    (response: ServerResponse) => {
      // Nothing here ends the response, so a close comes from the side that asked, which is how a
      // test sees that the service let go.
      response.on("close", () => {
        answer.isOver = true;
      });
      response.setHeader("content-type", "text/event-stream");
      const delta = { choices: [{ index: 0, delta: { content: text }, finish_reason: null }] };
      response.write(`data: ${JSON.stringify(delta)}\n\n`);
    },
  ];
  return answer;
}

/** Ben is asked about the job, says yes, and reads how the answer begins. */
async function askOfTrees(): Promise<void> {
  const { workspaceId, convStreamId } = place;
  const { store, turns } = house.service.core;
  await ben.send(workspaceId, convStreamId, "@Milo tell of trees");
  // Undefined until the job waits for a yes. It is read once more for the path below, while the
  // approval is still pending.
  const asked = () => store.value<string>("SELECT id FROM approvals WHERE status = 'pending'");
  await expect.poll(asked, patience).toBeDefined();
  await ben.request("POST", `/api/app/connector-approvals/${asked()}/approve`, workspaceId);
  const begun = () => turns.all[0]?.draft?.reply.text;
  // This text belongs to the second request. Waiting for it makes sure that whatever a test does
  // next falls into the middle of an answer, with the tools already done.
  await expect.poll(begun, patience).toBe("The first tree is");
}

/** What broke off says what it had done by then. */
const TOLD = "The first tree is\n\nDone: `Schedule task: Trees`.";
/**
 * A message that has an error shows as its code instead of its content. Ann reads, since Ben may
 * be gone, and `ann` is looked up at each call, so it also works after a reopening.
 */
const said = async () =>
  (await ann.ask<GroupSnapshot>("query", "conv.open", place)).messages
    .filter(({ sender }) => sender.name === "Milo")
    .map(({ content, error }) => error?.code ?? content);

/** How many answers of models somebody was charged for. */
const usesOf = (accountId: string) =>
  house.service.core.store.value<number>(
    "SELECT count(*) FROM model_uses WHERE account_id = ? AND millionths > 0",
    accountId,
  );

/**
 * The member to go is Ben either way. Only who asks differs: with Ann he is removed, with Ben he
 * leaves.
 */
const leave = (visitor: TestVisitor) => {
  const { workspaceId } = place;
  const path = `/api/app/workspaces/${workspaceId}/members/${benId}`;
  return visitor.request("DELETE", path, workspaceId);
};
/**
 * Goes by the folder and the database file, not by anybody's connection. The address has to be
 * that of Ben's account.
 */
const closeAccount = () => closeByEmail(house.folder, join(house.folder, "core.db"), "ben@x.y");

// The arrows put off reading `ann` and `ben`, which are still unset when this table is built.
test.each([
  ["is removed", () => leave(ann)],
  ["leaves", () => leave(ben)],
  ["closes their account", closeAccount],
])("an answer in a group ends, and is charged, once whoever asked %s", async (_how, go) => {
  const answer = endlessAnswer("The first tree is");
  await askOfTrees();
  await go();
  // Both have to hold: the model's connection is closed, and no turn is left that could still
  // write or charge.
  const isOver = () => answer.isOver && house.service.core.turns.all.length === 0;
  await expect.poll(isOver, patience).toBe(true);
  expect(await said()).toEqual([TOLD, "asker_gone"]);
  // One use for the request that called the tools and one for the text that broke off. A third
  // would mean that something was charged twice.
  expect(usesOf(benId)).toBe(2);
  expect(models.requests).toHaveLength(2);
  // What it was to do later would run in the name of somebody who is gone, or of another one.
  const jobs = "SELECT title FROM scheduled_tasks WHERE enabled = 1";
  expect(house.service.core.store.values(jobs)).toEqual([]);
});

test("an answer that the end of the service breaks off is charged, and isn't given again", async () => {
  endlessAnswer("The first tree is");
  await askOfTrees();
  // The old connections end with this service, so Ann connects again with the token she had. The
  // count of two requests below covers the time after the reopening too.
  await house.service.close();
  await house.reopen();
  ann = await house.connect(annToken);
  await expect.poll(said, patience).toEqual([TOLD, "interrupted"]);
  expect(usesOf(benId)).toBe(2);
  expect(models.requests).toHaveLength(2);
});

test("who leaves holds up nobody, and comes back to what they had used, and their limit", async () => {
  const { workspaceId, convStreamId } = place;
  const { core } = house.service;
  const milo = core.store.value<string>("SELECT id FROM agents WHERE callsign = 'Milo'");
  const limit = (path: string, monthly_budget_credits: number) =>
    ann.request("PATCH", `/api/app/${path}`, workspaceId, { monthly_budget_credits });
  await limit(`agents/${milo}`, 20);
  // Two credits are the 2000000 millionths that the last line of this test expects.
  await limit(`billing/members/${benId}`, 2);
  const answer = endlessAnswer("The first tree is");
  await askOfTrees();
  // Ben's endless answer is already under way, so the new list serves the question that Ann asks
  // next.
  models.answers = [{ text: "Oaks grow slowly." }];
  await ann.send(workspaceId, convStreamId, "@Milo how do oaks grow?");
  await leave(ann);
  await expect.poll(said, patience).toContain("Oaks grow slowly.");
  expect(answer.isOver).toBe(true);

  // He joins with the account he had, so benId still finds his uses and his limit.
  await ben.call("join", await invite());
  await ben.send(workspaceId, convStreamId, "@Milo go on");
  await expect.poll(said, patience).toContain("limit_reached");
  const { members } = await ann.request<BillingMembersPage>(
    "GET",
    "/api/app/billing/members",
    workspaceId,
  );
  const all = core.store.value<number>("SELECT sum(millionths) FROM model_uses");
  // Ann's use and Ben's from before and after his leaving add up to the whole table, so none is
  // lost or counted twice on the page.
  expect(members.reduce((sum, { used }) => sum + Number(used), 0)).toBe(all);
  expect(members.find(({ user_id }) => user_id === benId)?.limit).toBe("2000000");
});
