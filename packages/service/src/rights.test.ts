// Everything that a service answers is asked for by people who have no right to it. The lists of
// operations and routes are the core's own, so that a new one is asked for as well. To whoever may
// not see a thing, it looks like one that never existed: each question is put with its real name and
// with one that nobody has, and both answers have to be the same.

import { randomUUID } from "node:crypto";
import { TestToolServer } from "@orvane/connectors/test-tool-server";
import { commands, lastingCommands, queries } from "@orvane/local-core/operations";
import { sharedCommands, sharedQueries, sharedRoutes } from "@orvane/local-core/reach";
import { routes } from "@orvane/local-core/routes/find-route";
import { remind } from "@orvane/local-core/test-reminders";
import type { ServiceFunctions } from "@orvane/protocol/core-messages";
import type { CoreResult } from "@orvane/protocol/core-protocol";
import { readAnswer, readAsked, readEvent } from "@orvane/protocol/reading";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { TestService, type TestVisitor } from "./test-service.ts";

/** What only somebody's own people may read, and what their colleagues may as well. */
const secretOf = (personId: string) => `the plan of ${personId} is a secret`;
const inHouse = (personId: string) => `colleagues know ${personId}`;
/**
 * Ann sends this to her group once Mia and Rob have been taken out. Whoever finds it in an answer
 * or an event was told something after their parting.
 */
const LATER = "this was said when they had gone";

/** A thing of each kind that a request can name. */
interface Things {
  readonly workspace: string;
  readonly group: string;
  readonly session: string;
  /**
   * Without the "direct:" in front, which is put back where a conversation is named.
   */
  readonly direct: string;
  readonly message: string;
  readonly agent: string;
  readonly person: string;
  /**
   * The member_id of a row in group_members, which is not the account's id.
   */
  readonly seat: string;
  readonly task: string;
  readonly approval: string;
  readonly invite: string;
  readonly computer: string;
  readonly file: string;
  readonly staged: string;
  readonly signIn: string;
  readonly account: string;
  readonly grant: string;
  readonly request: string;
}
/**
 * Doubles as the word that stands in for a name when two answers are compared.
 */
type Kind = keyof Things;

/** The other kinds are there for everybody in the workspace. */
const notForMembers: readonly Kind[] = [
  "group",
  "session",
  "direct",
  "message",
  "seat",
  "task",
  "approval",
  "file",
  "staged",
  "signIn",
  "account",
  "grant",
  "request",
];

/**
 * The link asks over the connection, the token is for plain requests such as fetching a file, and
 * the id is that of the account.
 */
interface Person {
  readonly link: TestVisitor;
  readonly token: string;
  readonly id: string;
}

/**
 * One house serves all tests here and is never reset between them, so no test may take away what a
 * later one names.
 */
let house: TestService;
let tools: TestToolServer;
/**
 * A function, because the house exists only once beforeAll has run.
 */
const store = () => house.service.core.store;
/**
 * Many rows are written by agents after the sending has returned. No row yet means a rejection,
 * and so another try for up to a minute.
 */
const found = (sql: string, id: string) =>
  vi.waitFor(() => store().value<string>(sql, id) ?? Promise.reject(new Error(sql)), 60_000);

/**
 * The id is looked up by name, so no two people here may share one.
 */
async function come(name: string, code?: string): Promise<Person> {
  const token = await house.enter(name, code);
  const id = await found("SELECT id FROM accounts WHERE name = ?", name);
  return { link: await house.connect(token), token, id };
}

async function invite({ link }: Person): Promise<string> {
  return (await link.invite({ max_uses: null, expires_in_hours: null })).code;
}

/**
 * The path starts after /api/app/, and the request is made in the remover's own workspace.
 */
async function remove({ link }: Person, path: string): Promise<void> {
  await link.request("DELETE", `/api/app/${path}`, await link.workspace());
}

/** The person makes something of each kind, and shares its conversations with these. */
async function settle({ link, id, token }: Person, others: readonly Person[]): Promise<Things> {
  // Runs for several people at once, so every row looked up below is narrowed to this person,
  // their group or their workspace.
  const workspaceId = await link.workspace();
  const [secret, known] = [secretOf(id), inHouse(id)];
  const request = <T>(method: string, path: string, body: object) =>
    link.request<T>(method, `/api/app/${path}`, workspaceId, body);
  // The description is what colleagues may read, while the agent's USER.md gets the secret. One
  // agent thus has both a part that is open and a part that is not.
  const helper = { callsign: `Helper ${id.slice(0, 8)}`, description: known };
  const { agent } = await request<{ agent: { id: string } }>("POST", "agents", helper);
  await request("PUT", `agents/${agent.id}/resources/USER.md`, { content: secret });
  const user_ids = others.map((one) => one.id);
  // These are the values that fieldsOf sends as well, so setting them again in a trial leaves them
  // as they are.
  await link.ask("command", "settings.setTimeZone", { timeZone: "UTC" });
  await link.ask("command", "settings.setAppearance", { theme: "light", locale: "en" });
  // The name of the group is the secret itself, so a mere list of groups shown to the wrong person
  // already gives it away.
  const group = await link.group(secret, { user_ids });
  const sessionId = randomUUID();
  const session = `session:${sessionId}`;
  await link.ask("command", "conv.prepareSession", { workspaceId, sessionId, agent });
  // The first of the others is the peer, so the list must not be empty.
  const { convStreamId: direct } = await link.ask("command", "conv.prepareDirect", {
    workspaceId,
    peer: { user_id: user_ids[0] },
  });

  const place = { workspaceId, convStreamId: `group:${group.id}` };
  // The sender chooses the id, which is how the message can be named later without looking it up.
  const messageId = randomUUID();
  await link.send(workspaceId, place.convStreamId, secret, { messageId });
  await link.send(workspaceId, direct, secret);
  await link.ask("command", "conv.saveDraft", { ...place, text: secret, entities: [] });
  const fileHandle = randomUUID();
  const files = [{ name: "plan.txt", mimeType: "text/plain", fileHandle }];
  // The message names its file by a handle and the bytes follow in the PUT, so the sending is
  // awaited only after the upload. Awaited at once, it could be waiting for bytes that nobody has
  // sent yet.
  const sent = link.send(workspaceId, session, secret, { files });
  await house.fetch(token, `/api/uploads/${fileHandle}`, { method: "PUT", body: secret });
  await sent;
  // Earlier versions sent files ahead.
  const ahead = { accountKey: id, workspaceId, streamId: place.convStreamId };
  const [staged] = house.service.core.staged.add(ahead, [{ name: "ahead.txt", data: "QQ==" }]);
  await remind(
    house.service.core.store,
    (text) => link.send(workspaceId, session, text),
    `Remind me tomorrow at 9:00: ${secret}`,
  );
  // The task's row is found by its owner, since the reminder is only a sentence to an agent and
  // gives back no id.
  const task = await found("SELECT id FROM scheduled_tasks WHERE owner_id = ?", id);
  await link.send(workspaceId, session, "I need a new teammate");
  const computer = await link.call("connectComputer", workspaceId, aboutComputer(known));
  await link.send(workspaceId, session, "Which tools do you have?");
  // The question about tools leaves an approval of the kind 'request', the one about a teammate
  // leaves one of the kind 'marketplace'. Both are kept, as different routes take them.
  const requested = await found(
    "SELECT id FROM approvals WHERE kind = 'request' AND account_id = ?",
    id,
  );
  // Connects to the tool server that beforeAll started. The account is named with the secret, so a
  // list of accounts would reveal it too.
  const own = { connector: "mcp_x", address: tools.address, name: secret, port: 9 };
  await request("POST", "connection", own);
  const { accounts } = await link.request<{ accounts: readonly [{ id: string }] }>(
    "GET",
    "/api/app/connector-accounts",
    workspaceId,
  );
  const account = accounts[0].id;
  const grant = randomUUID();
  // Written straight into the table, so that a grant exists without anybody having to go through
  // an approval for it.
  store().run(
    `INSERT INTO grants (id, account_id, workspace_id, kind, subject, created_at)
     VALUES (?, ?, ?, 'connector', ?, 0)`,
    grant,
    id,
    workspaceId,
    account,
  );
  // Ids that the person chose themselves, such as session and message, are passed on; the others
  // come from answers or tables. The direct conversation loses its prefix here: "direct:abc"
  // becomes "abc".
  return {
    workspace: workspaceId,
    group: group.id,
    session: sessionId,
    direct: direct.slice("direct:".length),
    message: messageId,
    agent: agent.id,
    person: id,
    seat: await found("SELECT member_id FROM group_members WHERE group_id = ?", group.id),
    task,
    approval: await found(
      "SELECT id FROM approvals WHERE kind = 'marketplace' AND account_id = ?",
      id,
    ),
    invite: await found("SELECT id FROM invites WHERE workspace_id = ?", workspaceId),
    computer: String(computer),
    staged: staged?.local_id ?? "",
    file: await found("SELECT key FROM files WHERE name = 'plan.txt' AND account_id = ?", id),
    signIn: await found("SELECT handle FROM sign_ins WHERE account_id = ?", id),
    account,
    grant,
    request: requested,
  };
}

/**
 * The name serves as installId too. Each person passes a text with their own id in it, so their
 * computers are told apart.
 */
const aboutComputer = (name: string) =>
  JSON.stringify({ installId: name, name, platform: "", arch: "", version: "", programs: [] });

/** All fields in which operations and routes take a name, and what else they insist on. */
const fieldsOf = (things: Things) => ({
  agentId: things.agent,
  token: things.signIn,
  localId: things.staged,
  messageId: things.message,
  replyTo: { message_id: things.message, sender_name: "Mo", sender_kind: "member", excerpt: "" },
  attachmentIds: [things.file],
  agent: { id: things.agent },
  peer: { user_id: things.person },
  agent_ids: [things.agent],
  user_ids: [things.person],
  group_id: things.group,
  convStreamIds: [`group:${things.group}`],
  local_runtime_id: things.computer,
  sessionId: randomUUID(),
  callsign: randomUUID(),
  name: "x",
  role: "admin",
  visibility: "public",
  enabled: true,
  emoji: "👍",
  text: "mine",
  content: "mine",
  query: "plan",
  limit: 20,
  mimeType: "text/plain",
  data: "",
  entities: [],
  files: [],
  rowKey: "x",
  theme: "light",
  locale: "en",
  timeZone: "UTC",
  monthly_budget_credits: 1,
  request: things.request,
  account: things.account,
  print: "x",
  input: {},
  port: 9,
  state: "x",
  code: "x",
  issuers: [],
  error: "access_denied",
});

/**
 * Says which kind of thing a placeholder in a route's path means. A plain {id} is looked up by the
 * segment before it, so groups/{id} is a group; other placeholders are looked up as they are
 * written.
 */
const namedBy: Readonly<Record<string, Kind>> = {
  groups: "group",
  sessions: "session",
  workspaces: "workspace",
  agents: "agent",
  computers: "computer",
  "scheduled-tasks": "task",
  "agent-marketplace": "agent",
  "computer-approvals": "approval",
  "connector-approvals": "approval",
  "connector-accounts": "account",
  "connector-grants": "grant",
  "connector-requests": "request",
  "marketplace-approvals": "approval",
  "{userId}": "person",
  "{memberId}": "seat",
  "{agentId}": "agent",
  "{inviteId}": "invite",
};

/** What a connection can call beside operations. */
const callsOf = (
  things: Things,
): {
  /**
   * The type asks for an entry for each function of the service except these two, with the right
   * parameters. A new function fails the type check until somebody says how to ask for it.
   */
  readonly [Name in Exclude<keyof ServiceFunctions, "query" | "command">]: Parameters<
    ServiceFunctions[Name]
  >;
} => ({
  join: [things.invite],
  readCardHtml: [`group:${things.group}`, things.message, 0],
  windowClosed: ["main"],
  windowFocused: ["main"],
  foregrounded: [],
  notificationOpened: [`group:${things.group}`],
  connectComputer: [things.workspace, aboutComputer("x")],
  offerComputers: [
    JSON.stringify({
      computers: [{ id: things.computer, about: JSON.parse(aboutComputer("x")) }],
      running: [],
    }),
  ],
  beginWork: [things.computer, "{}"],
  tellWork: [things.computer, 1, "{}"],
});

/**
 * The args are what a connection's call takes after the kind, with context and arguments already
 * written as JSON. For a route, the name is the route's own, while the operation is "api.request".
 */
interface Question {
  readonly name: string;
  readonly kind: "query" | "command";
  readonly args: readonly [context: string, operation: string, args: string];
}

/** Asks for these things, in that workspace and in conversations there. */
function* questions(things: Things, place: Things): Generator<Question> {
  const context = JSON.stringify({ windowId: "main", traceId: "t" });
  const fields = fieldsOf(things);
  // Only routes pass a name of their own; for everything else the operation is the name.
  const ask = (kind: Question["kind"], operation: string, args: object, name = operation) =>
    ({ name, kind, args: [context, operation, JSON.stringify(args)] }) as const;
  // The word beside each conversation is the kind of its target, so four places also try four
  // kinds of target. The conversations are those of the place, but the thread hangs on a message
  // of the things, which may lie elsewhere.
  const places = [
    [`group:${place.group}`, "group"],
    [`thread:${place.group}:${things.message}`, "agent"],
    [`session:${place.session}`, "workspace"],
    [`direct:${place.direct}`, "computer"],
  ] as const;
  const inPlaces = places.map(([convStreamId, kind]) => ({
    ...fields,
    workspaceId: place.workspace,
    convStreamId,
    target: { kind, id: things[kind] },
  }));

  for (const name of commands.keys())
    if (sharedCommands.has(name)) for (const args of inPlaces) yield ask("command", name, args);
  for (const name of lastingCommands.keys()) {
    // Routes are asked one by one further down, where each gets a real path and its own name.
    if (!sharedCommands.has(name) || name === "api.request") continue;
    // A message has a new name of its own.
    const ownName = name === "conv.sendMessage" && { messageId: randomUUID() };
    for (const args of inPlaces) {
      // Asked once with a message and a file that exist, and once with a fresh id and no file. A
      // refusal because of the file or the id alone would otherwise hide what the command does
      // with the rest.
      yield ask("command", name, { ...args, ...ownName });
      yield ask("command", name, { ...args, messageId: randomUUID(), attachmentIds: [] });
    }
  }
  for (const { name, method, segments, fixed } of routes) {
    // Everybody may change and delete their own account, which needs no name.
    if (!sharedRoutes.has(name) || /^(?:PATCH|DELETE) \/api\/app\/me$/.test(name)) continue;
    // For example, the segments api, app, groups, {id} become /api/app/groups/ and the id of the
    // group. A {path...} becomes USER.md, the file in which settle put the secret.
    const path = segments.map((part, index) => {
      if (!part.startsWith("{")) return part;
      if (part === "{path...}") return "USER.md";
      const kind = namedBy[part === "{id}" ? (segments[index - 1] ?? "") : part];
      // An unknown placeholder stops the test instead of being skipped, so a new route can't go
      // unasked without notice.
      if (!kind) throw new Error(`"namedBy" has to say what ${part} is in ${name}`);
      return things[kind];
    });
    // What the route itself fixes in its query comes last and wins over the filter.
    const asked = { method, path: `/${path.join("/")}`, query: { filter: "all", ...fixed } };
    const kind = method === "GET" ? "query" : "command";
    const [workspaceId, local] = [place.workspace, { runtime_kind: "local" }];
    // Each route is asked three times: in the workspace, without naming any workspace, and in the
    // workspace with runtime_kind "local" in the body. The second shows whether an id alone is
    // enough to reach a thing. The spread comes last in the request, so the third body replaces
    // the usual one.
    for (const more of [
      { workspaceId },
      {},
      { workspaceId, body: { ...fieldsOf(things), ...local } },
    ])
      yield ask(kind, "api.request", { body: fieldsOf(things), ...asked, ...more }, name);
  }
  // What was written before shows here.
  for (const name of queries.keys())
    if (sharedQueries.has(name) && name !== "api.request")
      for (const args of inPlaces) yield ask("query", name, args);
}

/**
 * Ann owns the workspace, Abe becomes its administrator, Mia is a plain member and Rob is removed
 * from it. Oda belongs to another workspace, and Eve is removed from that one, so she is left
 * without any.
 */
let people: Record<"ann" | "abe" | "mia" | "rob" | "oda" | "eve", Person>;
/**
 * Eve has nothing of her own. Her trial names Ann's things, as any trial without an owner does.
 */
let things: Record<"ann" | "abe" | "mia" | "rob" | "oda", Things>;

beforeAll(async () => {
  tools = await TestToolServer.start();
  tools.needsSignIn = false;
  house = await TestService.open(undefined, [new URL(tools.origin).host]);
  // Whatever asks whether a model hears gets a yes, whichever models the test has.
  vi.spyOn(house.service.core.models, "hears", "get").mockReturnValue(true);
  const ann = await come("Ann");
  const code = await invite(ann);
  const [abe, mia, rob] = [
    await come("Abe", code),
    await come("Mia", code),
    await come("Rob", code),
  ];
  // Comes without a code and so opens the second workspace. He is there to invite, to remove and
  // to be Oda's peer, and asks nothing himself.
  const otto = await come("Otto");
  const other = await invite(otto);
  const [oda, eve] = [await come("Oda", other), await come("Eve", other)];
  people = { ann, abe, mia, rob, oda, eve };
  // Everybody settles before anyone is removed, as Rob could make nothing in the workspace
  // afterwards.
  const [anns, mias, robs, odas] = await Promise.all([
    settle(ann, [rob, mia]),
    settle(mia, [ann]),
    settle(rob, [ann]),
    settle(oda, [otto]),
  ]);
  // Rob is still signed in after his removal and may deal with his own sign-in, so his trial names
  // Ann's instead.
  things = {
    ann: anns,
    // Administrators may remove agents, with all of their conversations, and computers.
    abe: { ...anns, agent: odas.agent, computer: odas.computer },
    mia: mias,
    rob: { ...robs, signIn: anns.signIn },
    oda: odas,
  };
  const { workspace, group } = anns;
  const role = { role: "admin" };
  const ofAbe = `/api/app/workspaces/${workspace}/members/${abe.id}`;
  await ann.link.request("PATCH", ofAbe, workspace, role);

  // Both read along, and go on listening when it is no longer for them.
  const place = { workspaceId: workspace, convStreamId: `group:${group}` };
  // Opened while both are still members. Otherwise the silence that is checked later would prove
  // nothing, as they would never have listened.
  for (const { link } of [mia, rob]) await link.ask("query", "conv.open", place);
  const seat = `SELECT member_id FROM group_members WHERE person_id = ? AND group_id = '${group}'`;
  // Mia loses the group but stays in the workspace, while Rob loses the workspace and all in it.
  // The trials treat them differently for that reason.
  await remove(ann, `groups/${group}/members/${await found(seat, mia.id)}`);
  await remove(ann, `workspaces/${workspace}/members/${rob.id}`);
  await remove(otto, `workspaces/${odas.workspace}/members/${eve.id}`);
  await ann.link.send(workspace, place.convStreamId, LATER);
  // Agents may still be answering what was sent above. Their rows would change in the middle of a
  // trial and look like the asker's doing, so the trials start only when no turn is left.
  const working = () => store().value("SELECT count(*) FROM turns");
  await vi.waitFor(() => expect(working()).toBe(0), 60_000);
});
afterAll(async () => {
  await house.discard();
  await tools.stop();
});

/** The rows that tell of any of these, without what changes by itself. */
function rowsWith(ids: readonly string[]): readonly string[] {
  // The tables are read from the schema, so a new one is watched without being listed here.
  const tables = store().values<string>(
    "SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT GLOB 'message_*'",
  );
  // A row counts if an id appears anywhere in its JSON, in whatever column or inside a longer
  // text. The fields seen_at and address are set to the same values in every row, so a change in
  // them alone does not show.
  return tables
    .flatMap((table) =>
      store()
        .all<object>(`SELECT * FROM ${table}`)
        .map((row) => `${table} ${JSON.stringify({ ...row, seen_at: 0, address: null })}`),
    )
    .filter((row) => ids.some((id) => row.includes(id)));
}

/** What needs no right at all, and what every member of a workspace may. */
const forAnybody = [
  "workspace.getShell",
  "workspace.list",
  "settings.setAppearance",
  "settings.setTimeZone",
  "speech.getCapabilities",
  "conv.close",
  "conv.tellInSight",
  "inbox.loadMore",
  "GET /api/app/models",
  "GET /api/app/connectors",
  "GET /api/app/connector-accounts",
  "GET /api/app/connector-servers",
  "GET /api/app/connector-tools",
  "GET /api/app/agent-marketplace",
  "GET /api/app/agent-marketplace/config",
  "GET /api/app/me/deletion",
  "GET /api/auth/list-sessions",
  "POST /api/auth/revoke-other-sessions",
  "POST /api/auth/sign-in-link",
];
/**
 * A trial compares its list with what was answered in both directions. An operation that begins to
 * answer members has to be added here, and one that stops has to go.
 */
const forMembers = [
  ...forAnybody,
  "workspace.activate",
  "members.get",
  "agents.get",
  "billing.get",
  "conv.topics",
  "conv.prepareSession",
  "conv.prepareDirect",
  "inbox.open",
  "inbox.setPreference",
  "GET /api/app/activity",
  "POST /api/app/activity/read",
  "GET /api/app/groups",
  "POST /api/app/groups",
  "GET /api/app/views/member/{userId}",
  "POST /api/app/agents",
  "GET /api/app/agents/{id}",
  "GET /api/app/agents/{id}/asks",
  "GET /api/app/agents/{id}/learnings",
  "GET /api/app/scheduled-tasks",
  "GET /api/app/computers",
  "GET /api/app/connection",
];

interface Trial {
  readonly who: string;
  /**
   * Whose connection puts the questions.
   */
  readonly asker: keyof typeof people;
  /**
   * Whose things are named; Ann's if this is left out.
   */
  readonly owner?: keyof typeof things;
  /** They ask in their own workspace and conversations, with names of things that lie elsewhere. */
  readonly isFromOwn?: true;
  /**
   * The kinds that have to look as if they never existed. Left out, it means all of them.
   */
  readonly hidden?: readonly Kind[];
  /**
   * Exactly what has to be answered without an error. Left out, this is not checked, but the
   * comparison of answers and rows still is.
   */
  readonly answers?: readonly string[];
}

test.each<Trial>([
  { who: "a stranger", asker: "eve", answers: forAnybody },
  { who: "a member of another workspace", asker: "oda", answers: forAnybody },
  { who: "a member of another workspace, from there", asker: "oda", isFromOwn: true },
  { who: "a removed member", asker: "rob", answers: forAnybody },
  { who: "a removed member, about what was their own", asker: "rob", owner: "rob" },
  { who: "a colleague", asker: "mia", hidden: notForMembers, answers: forMembers },
  { who: "a colleague, from their own", asker: "mia", hidden: notForMembers, isFromOwn: true },
  {
    who: "an administrator",
    asker: "abe",
    owner: "abe",
    hidden: notForMembers,
  },
])("$who learns and changes nothing of what others keep", async (trial) => {
  const { link, token, id } = people[trial.asker];
  const real = things[trial.owner ?? "ann"];
  const hidden = trial.hidden ?? (Object.keys(real) as Kind[]);
  // Only hidden kinds get a name that nobody has. For Mia the workspace, agent, person, invite and
  // computer stay real, since she may know of them.
  const madeUp = { ...real, ...Object.fromEntries(hidden.map((kind) => [kind, randomUUID()])) };
  // False unless they ask from their own place, and then the things themselves serve as the place
  // further down.
  const place = trial.isFromOwn && things[trial.asker as keyof typeof things];
  const secrets = [secretOf(real.person), LATER];
  // With no list of hidden kinds the asker is no colleague, so even what colleagues know has to
  // stay out of the answers.
  if (!trial.hidden) secrets.push(inHouse(real.person));
  // Leaves out the asker's own id, as rows about themselves may well change by what they ask for.
  const names = hidden.map((kind) => real[kind]).filter((name) => name !== id);
  const before = rowsWith(names);

  const compare = async (name: string, ask: (named: Things) => Promise<string>) => {
    // Both names of a kind are replaced by the kind in both answers, so "no group 1a2b" and "no
    // group 3c4d" both read "no group group" and count as the same. Times differ from one call to
    // the next and are evened out too.
    const [said, wanted] = [await ask(real), await ask(madeUp)].map((text) =>
      hidden
        .flatMap((kind) => [real, madeUp].map((named) => [kind, named[kind]] as const))
        .reduce((rest, [kind, id]) => rest.replaceAll(id, kind), text)
        // Somebody may have written in between.
        .replace(/"snapshot":\d+/g, "")
        .replace(/\d{13}|\d{4}-\d\d-\d\dT[\d:.]+Z/g, "a time"),
    );
    // The name goes along in the pair so that a failure says which question it was.
    expect([name, said]).toEqual([name, wanted]);
    // Equal answers are not enough, since both could hold the same secret.
    for (const secret of secrets) expect([name, said?.includes(secret)]).toEqual([name, false]);
  };
  const answered = new Set<string>();
  // Runs in step with the loop below. Which questions come, and in what order, depends on the
  // operations and routes and not on the names, so the next one here is the same question with
  // made-up names. It has to be taken exactly once per round.
  const others = questions(madeUp, place || madeUp);
  for (const { name, kind, args } of questions(real, place || real)) {
    const other = (others.next().value as Question).args;
    await compare(name, async (named) => {
      const text = String(await link.call(kind, ...(named === real ? args : other)));
      const answer = JSON.parse(text) as CoreResult;
      // A refusal is compared with its whole error, so even a different wording for a thing that
      // exists would be noticed.
      if (!answer.ok) return JSON.stringify(answer.error);
      answered.add(name);
      // Looked for in the full text before the answer is cut down to "answered", and given back as
      // it is, so that the check in compare finds it.
      const secret = secrets.find((one) => text.includes(one));
      // Their own things change by what they ask for, and go on changing where agents answer them.
      const isSame = kind === "query" && !trial.isFromOwn;
      return secret ?? (isSame ? JSON.stringify(answer.data) : "answered");
    });
  }
  // A rejected call becomes text like any other answer, so failures are compared as well.
  for (const name of Object.keys(callsOf(real)) as (keyof ReturnType<typeof callsOf>)[])
    await compare(name, async (named) =>
      String(await link.call(name, ...callsOf(named)[name]).catch(String)),
    );
  // Files are fetched outside the connection, with the token. Status and content both count, as a
  // 403 for a real file beside a 404 for a made-up one would tell that it exists.
  await compare("a file", async ({ file }) => {
    const answer = await house.fetch(token, `/_media/files/${file}`);
    return `${answer.status} ${await answer.text()}`;
  });
  if (trial.answers) expect([...answered].sort()).toEqual([...trial.answers].sort());
  // Nothing that names these things may have been changed, added or deleted by all of the
  // questions together.
  expect(rowsWith(names)).toEqual(before);
});

test("whose sign-in has ended is answered nothing", async () => {
  const { core } = house.service;
  const nobody = core.join("a sign-in that has ended", () => undefined);
  // Goes straight to the core with a visitor whose sign-in is over, and even questions that need
  // no right at all must be turned away.
  for (const { name, kind, args } of questions(things.ann, things.ann))
    expect([name, await core[kind](...args, nobody)]).toEqual([
      name,
      expect.stringContaining('"signed_out"'),
    ]);
  core.leave(nobody);
});

/** They need what isn't here: a tool's print, bytes of a file, a failed message, a model that hears, a lent computer. */
const lacking =
  /upload|Outbox|transcribeFile|marketplace\/\{id\}|(?:computer|connector)-approvals|\/call$|^DELETE|revoke/;

// The counterpart to the trials: if the questions were malformed, everybody would be refused and
// the trials would pass without proving anything. So Ann has to get through with the same ones.
test("whose things they are reaches them by the same questions, and nobody else hears", async () => {
  const refused = new Set<string>();
  const reached = new Set<string>();
  for (const { name, kind, args } of questions(
    { ...things.ann, person: people.mia.id },
    things.ann,
  )) {
    // Deletions are left out as well, since they would take away what later questions name.
    if (lacking.test(name)) continue;
    const answer = JSON.parse(String(await people.ann.link.call(kind, ...args))) as CoreResult;
    const isRefused =
      !answer.ok && /^(?:not_found|permission|validation)$/.test(answer.error.category);
    // A question comes in several forms, and not each fits every operation. It is enough that one
    // of them gets through, so a name in both sets is fine. Failures of other categories count as
    // reached.
    (isRefused ? refused : reached).add(name);
  }
  expect([...refused].filter((name) => !reached.has(name))).toEqual([]);
  // Abe is among the others too: he administers the workspace, but is not in the group where this
  // was said.
  const { ann: _ann, ...others } = people;
  for (const [name, { link }] of Object.entries(others))
    expect([name, JSON.stringify(link.events).includes(LATER)]).toEqual([name, false]);
});

/** None of these is what a field should be, unless it takes anything. */
const otherTypes = [5, [null], { a: [1] }, "\ud800"];

test("a field of another type is refused, and spoils nobody's pages", async () => {
  const { ann, abe } = people;
  const { agent, group, person, workspace } = things.ann;
  const own = { ...things.ann, person: people.mia.id };
  // Every name is tried once, in its first form, as it is the fields that vary here and not the
  // places.
  const tried = new Set<string>();
  for (const { name, kind, args } of questions(own, own)) {
    if (/^DELETE|revoke/.test(name) || tried.has(name)) continue;
    tried.add(name);
    const [context, operation, text] = args;
    const { body, ...asked } = JSON.parse(text);
    // A route takes its fields from the body, any other operation straight from its arguments.
    const isRoute = operation === "api.request";
    const part = isRoute ? "body" : "params";
    // Gives the fields that this operation really takes. One that fieldsOf lacks throws, so a new
    // field can't stay untried.
    const fields = readAsked(name, part, isRoute ? body : asked, (field) => {
      throw new Error(`"fieldsOf" has no ${field} that ${name} takes`);
    });
    for (const field of Object.keys(fields))
      for (const value of otherTypes) {
        // Only one field is wrong at a time and the rest stay as they were, so no other wrong
        // field can be what gets it refused.
        const given = isRoute
          ? { ...asked, body: { ...body, [field]: value } }
          : { ...asked, [field]: value };
        const said = String(await ann.link.call(kind, context, operation, JSON.stringify(given)));
        const answer = JSON.parse(said) as CoreResult;
        // Being refused is fine, and so is being answered where a field takes anything. Only an
        // "internal" error counts as a fault, and its text then shows in the failure.
        const isFault = !answer.ok && answer.error.category === "internal";
        expect([name, field, value, isFault && said]).toEqual([name, field, value, false]);
      }
  }
  const avatars = [`groups/${group}`, `agents/${agent}`, `workspaces/${workspace}`];
  // The outer shape is right and only the value inside is of the wrong type, which the loop above,
  // replacing whole fields, does not try.
  const image = { kind: "image", value: 5, color: null };
  for (const path of avatars)
    await expect(
      ann.link.request("PATCH", `/api/app/${path}`, workspace, { avatar: image }),
    ).rejects.toThrow("invalid_argument");

  // Somebody else's pages get whole records, as the types say them.
  for (const { name, kind, args } of questions({ ...own, person }, own)) {
    if (kind !== "query") continue;
    const answer = JSON.parse(String(await abe.link.call(kind, ...args))) as CoreResult;
    // Reading has to give back the very same data; a field that is dropped or altered on the way
    // makes the two differ.
    if (answer.ok) expect([name, readAnswer(name, answer.data)]).toEqual([name, answer.data]);
  }
  for (const event of abe.link.events) expect(readEvent(event)).toEqual(event);
});
