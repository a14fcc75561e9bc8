// Walks all operations and routes there are, so that new ones are covered by themselves:
// somebody with an account of her own, and every identifier of another's.

import { afterEach, beforeEach, expect, test } from "vitest";
import type { Caller } from "./caller.ts";
import { commands, lastingCommands, queries } from "./operations.ts";
import { sharedCommands, sharedQueries, sharedRoutes } from "./reach.ts";
import { routes } from "./routes/find-route.ts";
import { enter } from "./sign-in/enter.ts";
import { TestCore } from "./test-core.ts";

let house: TestCore;
beforeEach(() => {
  house = new TestCore();
});
afterEach(() => house.discard());

/**
 * The search text "launch" further down is a part of this, so a search that reached Ann's messages
 * would show it.
 */
const SECRET = "the launch is on Friday";

/** Eve sits at another computer. Each call may end her account: then she comes again. */
class Eve {
  #caller: Caller | undefined;

  /**
   * Signs in at the first use, and again whenever the last call has ended her sign-in. Otherwise
   * requireReach would answer "signed_out", and the checks that expect "forbidden" would say
   * nothing about the operation itself.
   */
  get here(): Caller {
    const { core } = house;
    if (!this.#caller?.account) {
      const person = { name: "Eve", email: "eve@x.y" };
      const { id } = core.change((changes) =>
        enter(core, person, { device: "test", inviteCode: null }, changes),
      );
      // An account that comes back may have several sign-ins; the highest rowid is the one just
      // made.
      const signIn = core.store.value<string>(
        "SELECT handle FROM sign_ins WHERE account_id = ? ORDER BY rowid DESC",
        id,
      );
      this.#caller = core.join(signIn ?? "", () => undefined);
    }
    return this.#caller;
  }

  /**
   * Gives back the raw text as well as the parsed answer, so that a secret can be looked for
   * anywhere in it, error messages included.
   */
  async ask(kind: "query" | "command", name: string, args: object) {
    const context = JSON.stringify({ windowId: "main", traceId: "t" });
    const text = await house.core[kind](context, name, JSON.stringify(args), this.here);
    return { text, answer: JSON.parse(text) as { ok: boolean; error?: { code: string } } };
  }
}

/** All that belongs to one workspace, as the store has it. */
function belongings(workspaceId: string): string {
  const { store } = house.core;
  // Finds the tables by their own definition, so a new table with a workspace_id is compared
  // without being listed here.
  const tables = store.values<string>(
    "SELECT name FROM sqlite_schema WHERE type = 'table' AND sql LIKE '%workspace_id%'",
  );
  const rows = tables.map((table) => [
    table,
    store.all(`SELECT * FROM ${table} WHERE workspace_id = ?`, workspaceId),
  ]);
  // These are looked up through the conversation that they belong to, and have to be named by
  // hand.
  const inConversations = ["messages", "outbox", "approvals", "read_marks"];
  const said = inConversations.map((table) => [
    table,
    store.all(
      `SELECT * FROM ${table} WHERE conversation_id IN
         (SELECT id FROM conversations WHERE workspace_id = ?)`,
      workspaceId,
    ),
  ]);
  const people = store.all(
    `SELECT a.* FROM accounts a JOIN members m ON m.account_id = a.id WHERE m.workspace_id = ?`,
    workspaceId,
  );
  // Eve enters with the device "test". Her sign-ins come and go during the calls and would make
  // the two snapshots differ.
  const signIns = store.all("SELECT * FROM sign_ins WHERE device <> 'test'");
  return JSON.stringify([rows, said, people, signIns]);
}

test("whoever has an account gets nothing of others, whatever is called with their names", async () => {
  const workspaceId = await house.signIn("ann@x.y", "Ann");
  const session = await house.session(workspaceId);
  const group = await house.group("Ann's own");
  await house.send(workspaceId, session, SECRET);
  await house.send(workspaceId, `group:${group.id}`, SECRET);
  // The answer has to be complete before the snapshot is taken, or what the agent still writes
  // would look like a change made by Eve. The staged file below is waited for likewise.
  await house.until(() => !house.core.turns.isAnswering(session));
  const invite = await house.invite(workspaceId);
  const { agents } = await house.get("agents.get", { workspaceId });
  const { store } = house.core;
  const ann = house.core.activeAccount?.id ?? "";
  const staged = await house.run("conv.stageAttachment", {
    workspaceId,
    convStreamId: session,
    files: [{ name: "plan.txt", mimeType: "text/plain", data: btoa(SECRET) }],
  });
  await house.until(() => store.value("SELECT status FROM staged_files") === "ready");
  const file = staged[0]?.local_id;
  const messageId = store.value<string>("SELECT id FROM messages WHERE author_id = ?", ann) ?? "";
  // Eve only signs in when she is first used, so the one sign-in there is at this point is Ann's.
  const signIn = store.value<string>("SELECT handle FROM sign_ins") ?? "";
  const agentId = agents[0]?.id ?? "";

  const eve = new Eve();
  const before = belongings(workspaceId);
  // One set of arguments for all operations: each finds what it reads under its own name, filled
  // with something of Ann's or with a path on the computer that the core runs on.
  const names = {
    workspaceId,
    agentId,
    accountKey: ann,
    token: signIn,
    localId: staged[0]?.local_id,
    sessionId: session.slice("session:".length),
    messageId,
    emoji: "👍",
    source: "bar",
    rowKey: `agent:${agentId}`,
    pinned: true,
    text: "mine",
    content: "mine",
    query: "launch",
    limit: 20,
    name: "x",
    suggestedName: "x",
    mimeType: "text/plain",
    localPath: "/etc/hostname",
    destPath: `${house.folder}/stolen`,
    url: `/api/app/files/${file}`,
    files: [{ name: "x", mimeType: "text/plain", localPath: "/etc/hostname" }],
    attachmentIds: [file],
    entities: [],
    agent: { id: agentId },
    peer: { user_id: ann },
    target: { kind: "workspace", id: workspaceId },
    connector: "x",
    enabled: true,
    paused: true,
  };
  // Looks for Ann's secrets in every answer, failures too, and leaves it to the caller to judge
  // whether the call should have succeeded.
  const check = async (kind: "query" | "command", name: string, args: object) => {
    const { text, answer } = await eve.ask(kind, name, args);
    const said = `${name} ${JSON.stringify(args)} gave ${text}`;
    for (const secret of [SECRET, "ann@x.y", "Ann's own", invite.code, signIn])
      expect(text.includes(secret), said).toBe(false);
    return answer;
  };

  for (const [kind, all, shared] of [
    ["query", [...queries.keys()], sharedQueries],
    ["command", [...commands.keys(), ...lastingCommands.keys()], sharedCommands],
  ] as const) {
    // This one only carries routes, which are gone through one by one below.
    for (const name of all.filter((one) => one !== "api.request")) {
      for (const convStreamId of [
        session,
        `group:${group.id}`,
        `thread:${group.id}:${messageId}`,
      ]) {
        const answer = await check(kind, name, { ...names, convStreamId });
        // What isn't shared has to be refused outright. Shared operations may succeed on things of
        // Eve's own, so for them only the search for secrets and the snapshot at the end count.
        if (!shared.has(name)) expect([name, answer.error?.code]).toEqual([name, "forbidden"]);
      }
    }
  }

  // The slice takes off "session:", which is 8 characters long.
  const ids = [workspaceId, session.slice(8), group.id, agentId, ann, invite.id, signIn, messageId];
  const body = {
    ...names,
    role: "owner",
    visibility: "public",
    user_ids: [ann],
    agent_ids: [agentId],
    group_id: group.id,
    callsign: "Mine",
    monthly_budget_credits: 1,
  };
  for (const { name, method, segments, fixed } of routes) {
    for (const id of ids) {
      // Puts the same id in every placeholder: with the group's id,
      // /api/app/groups/{id}/members/{memberId} holds that id twice. Over the whole loop each
      // placeholder meets each kind of identifier.
      const path = `/${segments.map((part) => (part.startsWith("{") ? id : part)).join("/")}`;
      for (const place of [workspaceId, undefined]) {
        const kind = method === "GET" ? "query" : "command";
        // What the route fixes comes last, so that it wins over the general values.
        const query = { filter: "all", locale: "en", ...fixed };
        const args = { method, path, workspaceId: place, query, body };
        const answer = await check(kind, "api.request", args);
        // Within Ann's workspace every route has to fail. Without a workspace, a shared one may
        // succeed, since it can be about Eve's own account.
        const isOpen = place === undefined && sharedRoutes.has(name);
        if (!isOpen) expect([name, answer.ok]).toEqual([name, false]);
      }
      // A path without placeholders is the same for every id, so one round is enough.
      if (!path.includes(id)) break;
    }
  }
  // Compares every column of every row, so a call that was answered with a failure but wrote
  // something first is found as well.
  expect(belongings(workspaceId)).toBe(before);

  // Nor does she hear or see anything.
  const heard: string[] = [];
  house.core.onEvent((text) => heard.push(text), eve.here);
  await house.send(workspaceId, session, SECRET);
  await house.send(workspaceId, `group:${group.id}`, SECRET);
  await house.until(() => !house.core.turns.isAnswering(session));
  // Ann's messages and the agent's answer have caused events by now; none that reached Eve may
  // name the workspace or the session.
  expect(heard.join().includes(workspaceId) || heard.join().includes(session)).toBe(false);
  const media = await house.core.fetchMedia(null, `/_media/files/${file}`, null, "", eve.here);
  expect(media.status).toBe(404);
  expect(await house.core.readCardHtml(null, session, messageId, 0, eve.here)).toBeNull();
});

test("a sign-in that has ended opens nothing at all", async () => {
  await house.signIn("ann@x.y", "Ann");
  const eve = new Eve();
  // Keeps this very caller. The getter would sign Eve in again once the sign-in has ended, and so
  // would eve.ask.
  const { here } = eve;
  let isOver = false;
  here.onEnd = () => {
    isOver = true;
  };
  const sessions = await eve.ask("query", "api.request", {
    method: "GET",
    path: "/api/auth/list-sessions",
  });
  const [own] = (JSON.parse(sessions.text) as { data: { token: string; current: boolean }[] }).data;
  expect(own?.current).toBe(true);
  await eve.ask("command", "api.request", {
    method: "POST",
    path: "/api/auth/revoke-session",
    body: { token: own?.token },
  });
  expect(isOver).toBe(true);
  const context = JSON.stringify({ windowId: "main", traceId: "t" });
  // Goes to the core directly with the ended caller. Shared queries have to fail too, since
  // requireReach looks for an account before it looks at the list.
  for (const name of queries.keys()) {
    const answer = JSON.parse(await house.core.query(context, name, "{}", here));
    expect([name, answer.ok]).toEqual([name, false]);
  }
});
