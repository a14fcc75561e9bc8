// A service that means no good.

import { spawnSync } from "node:child_process";
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import { createServer as createSecureServer } from "node:https";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { CoreResult } from "@orvane/protocol/core-protocol";
import { afterAll, afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { type WebSocket, WebSocketServer } from "ws";
import { StagedFiles } from "../conversation/staged-files.ts";
import { FileStore } from "../files/file-store.ts";
import { Store } from "../store/store.ts";
import type { SeenAnswers } from "./seen-answers.ts";
import { ServiceAccount } from "./service-account.ts";
import { ServiceOutbox } from "./service-outbox.ts";
import { readShell } from "./told-shell.ts";
import { download } from "./transfers.ts";

/**
 * Both are made anew before each test. Some tests put an account with a real store in place of the
 * first, and `afterEach` closes whichever stands here by then.
 */
let service: WebSocketServer;
let account: ServiceAccount;
/**
 * The spy serves the whole test file. Tests that count its calls clear it after connecting, so
 * that what was told until then doesn't matter.
 */
const told = vi.fn(() => 1);
const dropped = vi.fn();
const forgotten = vi.fn();
const left = vi.fn();
/**
 * The seen answers below compare the whole question with this text, so a query finds them only
 * with the same name, one space and the same spelling of its arguments.
 */
const agentList = 'agents.get {"workspaceId":"w"}';
/**
 * Gives the data of an answer, not the answer itself. Ids may be anything, so that a test can put
 * 7 or an empty text where an agent's id belongs.
 */
const agents = (...ids: readonly unknown[]) => {
  const plain = { callsign: "", tagline: "", summary: "", description: "", avatar: null };
  const place = { runtime_kind: "cloud", local_runtime_id: null, local_agent_driver: null };
  const limits = { model: null, thinking_level: null, monthly_budget_credits: null };
  const past = { archived_at: null, system_owned: false, created_by: null, created_at: 0 };
  const can = { edit: true, talk: true };
  return { agents: ids.map((id) => ({ id, ...plain, ...place, ...limits, ...past, can })) };
};
/**
 * Gives the text of a complete answer, unlike `agents`. Called without groups it is a readable but
 * empty inbox, which says something else than an answer that makes no sense.
 */
const inbox = (...groups: readonly string[]) => {
  const state = { unread: false, pinned: false, muted: false, mentioned: false };
  const preview = { preview: "", preview_entities: [], preview_sender: null, preview_error: null };
  const plain = { name: "", avatar: null, last_activity_at: 0, ...state, ...preview };
  const rows = groups.map((group_id) => ({ kind: "group", group_id, ...plain }));
  const data = { rows, has_more: false, unsent_previews: {}, draft_previews: {} };
  return JSON.stringify({ ok: true, rev: 1, data });
};
/**
 * Takes anything for a workspace, since some tests put nonsense there while the rest of the shell
 * stays readable.
 */
const shellWith = (...workspaces: readonly unknown[]) => {
  const picture = { avatar_url: null, guest: false };
  const identity = {
    origin: "",
    account_key: "",
    user_id: "a",
    name: "Ann",
    email: "",
    ...picture,
  };
  return { workspaces, identity, active_workspace_id: "", online: true, auth_state: "signed_in" };
};
const workspace = (id: string) => {
  const can = { invite: true, create_agent: true, edit: true, delete: true };
  const spending = { manage_spending: true, manage_limits: true, view_workspace_usage: true };
  const plain = { name: "Ours", avatar: null, unread: false, role: "owner", member_count: 1 };
  return { id, ...plain, can: { ...can, ...spending } };
};
/** What a service says of anything that a test isn't about. */
const answerTo = (said: string): unknown => {
  // The name of the question is looked for in the raw text of the message. These two need data of
  // their own shape; an empty record does for the others.
  if (said.includes("settings.setAppearance")) return { theme: "light", locale: "en" };
  return said.includes("conv.getDraft") ? { draft: null, staged: [] } : {};
};
/**
 * What an account calls on whoever holds it. Only `tell` is watched, the others give fixed values,
 * and the tests spread all of it into the accounts they make.
 */
const watch = {
  tell: told,
  revision: () => 1,
  language: () => ({ locale: "en" }),
  follow: () => undefined,
  ended: () => undefined,
  isInSight: () => false,
};

/**
 * One folder holds the files of all accounts made here, so a single removal at the end is enough,
 * however many stores a test sets up.
 */
const dataFolders = mkdtempSync(join(tmpdir(), "orvane-files-"));
afterAll(() => rmSync(dataFolders, { recursive: true }));

/** The files of an account that has this store. */
function filesIn(store: Store) {
  const files = new FileStore(mkdtempSync(join(dataFolders, "of-")), store, {
    folder: undefined,
    moved: () => undefined,
  });
  // `account` is looked up when a file comes and not here: this runs while the arguments of the
  // new account are being put together, before the variable has it.
  return { files, staged: new StagedFiles(store, files, (file) => account.fileCame(file)) };
}

/**
 * Answers as a store without rows would, and forgets what it is told to write. Tests about
 * messages or drafts need `openStore` instead.
 */
const emptyStore = {
  run: () => 0,
  all: () => [],
  get: () => undefined,
  value: () => undefined,
  values: () => [],
} as unknown as Store;

beforeEach(async () => {
  // Port 0 lets the system choose a free one. Its number is known only after "listening", which is
  // why the origin is put together after that.
  service = new WebSocketServer({ port: 0, host: "127.0.0.1" });
  await once(service, "listening");
  const origin = `http://127.0.0.1:${(service.address() as AddressInfo).port}`;
  const row = { key: "a", origin, user_id: "a", token: "t", shell: '{"identity":{}}' };
  const store = emptyStore;
  // What was seen before the test: agents a and b of workspace w, and an inbox with group b. Later
  // tests count on these, as something can be found missing only where it was known. Any other
  // question gives undefined.
  const seen = {
    get: (_key: string, question: string) => {
      if (question === agentList)
        return JSON.stringify({ ok: true, rev: 1, data: agents("a", "b") });
      return question.startsWith("inbox.open") ? inbox("b") : undefined;
    },
    keep: () => undefined,
    about: () => [],
    dropConversation: dropped,
    dropAbout: left,
    drop: forgotten,
  } as unknown as SeenAnswers;
  // It isn't connected yet. Tests do that themselves, after they have set up what the service is
  // to say.
  account = new ServiceAccount(row, { store, seen, ...watch, ...filesIn(store) });
});
afterEach(() => {
  account.close();
  // Ends the sockets at once, without the closing handshake, for which a paused or silent client
  // could keep the test waiting.
  for (const client of service.clients) client.terminate();
  service.close();
  vi.restoreAllMocks();
});

/**
 * Has to be called in the same turn as `connect` or `renew`: a connection that came before this
 * listens would be missed, and the wait would have no end. The service sees a connection before
 * the account knows of it, hence the second wait.
 */
async function connected(): Promise<WebSocket> {
  const [socket] = (await once(service, "connection")) as [WebSocket];
  await vi.waitFor(() => expect(account.link.state).toBe("connected"));
  return socket;
}

test("it speaks of shared work alone, and nonsense costs it its connection", async () => {
  const warned = vi.spyOn(console, "warn").mockReturnValue();
  account.link.connect();
  const socket = await connected();
  told.mockClear();
  const say = (kind: string) => {
    const text = JSON.stringify({
      rev: 1,
      topic: "conv:a",
      kind,
      payload: { convStreamId: "session:a" },
    });
    socket.send(JSON.stringify({ kind: "event", text }));
  };
  // Messages arrive in their order. Once the fourth, which is of a shared kind, has been told, the
  // three before it have been dealt with, and the single call below shows that they were dropped.
  for (const kind of ["navigate_to", "update_state_changed", "auth_state_changed"]) say(kind);
  say("conversation_changed");
  await vi.waitFor(() => expect(told).toHaveBeenCalled());
  expect(told.mock.calls).toEqual([
    [account, expect.objectContaining({ kind: "conversation_changed" })],
  ]);
  // The record itself has 28 characters, and the spaces after it bring the message just above 16
  // MiB.
  const endless = `{"kind":"event","text":"{}"}${" ".repeat(16 * 1024 * 1024)}`;
  for (const nonsense of ["no record", "null", '{"kind":"event","text":"null"}', endless]) {
    // The connection of the round before has ended, so each piece of nonsense goes to the client
    // that is there now.
    const [next = socket] = service.clients;
    next.send(nonsense);
    await vi.waitFor(() => expect(account.link.state).not.toBe("connected"));
    account.link.renew();
    await connected();
  }
  // One warning for each of the four pieces.
  expect(warned).toHaveBeenCalledTimes(4);
});

test("news that come together with the connection are heard", async () => {
  const payload = { convStreamId: "session:a" };
  const text = JSON.stringify({ rev: 1, topic: "conv:a", kind: "conversation_changed", payload });
  // Sends within the connection event, so the news can reach the account in the same packet as the
  // end of the handshake. A link that began to listen a turn later would lose it.
  service.once("connection", (socket) => socket.send(JSON.stringify({ kind: "event", text })));
  account.link.connect();
  const news = expect.objectContaining({ kind: "conversation_changed" });
  await vi.waitFor(() => expect(told).toHaveBeenCalledWith(account, news));
});

test("who gets no answer is told, sees what is kept, and then what is new", async () => {
  account.link.connect();
  const socket = await connected();
  // Listens before the question goes out. Its number is needed later for the late answer, and what
  // else the account asks by itself is passed over.
  const asked = new Promise<string>((resolve) =>
    socket.on("message", (data) => {
      if (String(data).includes("agents.get")) resolve(String(data));
    }),
  );
  // From here the test moves the clock. `connected` comes before, as it waits in real time.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const answer = account.query("{}", "agents.get", '{"workspaceId":"w"}');
  // The limit is ten seconds: after nine the account still counts as online, and after one more it
  // doesn't, and the query ends with the agents seen before.
  vi.advanceTimersByTime(9000);
  expect(account.currentShell?.online).toBe(true);
  vi.advanceTimersByTime(1000);
  expect(account.currentShell?.online).toBe(false);
  vi.useRealTimers();
  expect(JSON.parse(await answer).data).toEqual(agents("a", "b"));
  told.mockClear();
  const { id } = JSON.parse(await asked) as { readonly id: number };
  const value = JSON.stringify({ ok: true, rev: 1, data: agents("a", "b", "c") });
  // Carries the number of the question that was given up. It still proves that the line works, and
  // the resync lets pages fetch the third agent.
  socket.send(JSON.stringify({ kind: "answer", id, value }));
  await vi.waitFor(() => expect(account.currentShell?.online).toBe(true));
  expect(told.mock.lastCall).toEqual([account, expect.objectContaining({ topic: "resync" })]);
});

test("a slow line that stalled is offline once, and then has its time again", async () => {
  account.link.connect();
  const socket = await connected();
  const asked: number[] = [];
  const value = JSON.stringify({ ok: true, rev: 1, data: agents() });
  const answer = (id?: number) => socket.send(JSON.stringify({ kind: "answer", id, value }));
  socket.on("message", (data) => {
    const { id, args } = JSON.parse(String(data));
    if (args.includes("agents.get")) asked.push(id);
    if (args.includes("sign")) answer(id);
  });
  /** Both sides have heard by then what was said before, and no time has passed. */
  const sign = async () => {
    // The service answers this one at once. As a line keeps its order, all that was sent before
    // has arrived when the answer does. `setImmediate` isn't among the faked timers and still
    // runs.
    await account.link.call("query", "{}", "sign", "{}");
    await new Promise(setImmediate);
  };
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  told.mockClear();
  const ask = (workspaceId: string) =>
    account.query("{}", "agents.get", JSON.stringify({ workspaceId }));
  void ask("a");
  // The first question uses up its ten seconds, and the account goes offline. The second, asked
  // while the line is stalled, is over after half a second instead of ten.
  vi.advanceTimersByTime(10_000);
  const second = ask("b");
  vi.advanceTimersByTime(500);
  await second;
  void ask("c");
  // By now all three questions have reached the service, so `asked` holds their numbers in order.
  await sign();
  answer(asked[0]);
  await sign();
  // The second is still on its way, and the third has as long as the first had.
  vi.advanceTimersByTime(9000);
  answer(asked[1]);
  await sign();
  // The third was asked at 10.5 seconds and the clock stands at 19.5, so it has waited nine. The
  // lengths of the lists have to match too: a second time offline, or a resync for each late
  // answer, would fail here.
  expect(told.mock.calls).toMatchObject([
    [account, { payload: { online: false } }],
    [account, { payload: { online: true } }],
    [account, { topic: "resync" }],
  ]);
});

test("another network ends a line only where nothing comes through it any more", async () => {
  account.link.connect();
  const socket = await connected();
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  // Even an empty value will do, since the test looks at whether anything comes through and not at
  // what it says.
  socket.on("message", (data) => {
    const { id, args } = JSON.parse(String(data));
    if (args.includes("agents.get")) socket.send(JSON.stringify({ kind: "answer", id, value: "" }));
  });
  account.link.networkChanged();
  // The sign comes before the answer.
  await account.link.call("query", "{}", "agents.get", "{}");
  vi.advanceTimersByTime(5000);
  expect(account.link.state).toBe("connected");
  // The service stops reading, so it neither answers nor gives a sign, though the connection looks
  // open from outside. Five seconds after the next change of network the link has to give it up.
  socket.pause();
  account.link.networkChanged();
  vi.advanceTimersByTime(5000);
  vi.useRealTimers();
  await vi.waitFor(() => expect(account.link.state).not.toBe("connected"));
});

test("an answer may take minutes, while each side goes on hearing of the other", async () => {
  // The link looks at the clock as it begins, and this one begins at nought.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
  account.link.connect();
  const socket = await connected();
  const signs = vi.fn();
  socket.on("pong", signs);
  // Four rounds of 30 seconds make two minutes, far more than the ten seconds after which a
  // question counts as unanswered elsewhere in these tests.
  for (let part = 1; part <= 4; part += 1) {
    vi.advanceTimersByTime(30_000);
    // Without `fin` the message stays open, and each further send continues it. Bytes keep coming
    // while no whole message does, and a pong may pass between the fragments.
    socket.send("more to come", { fin: false });
    await vi.waitFor(() => expect(signs).toHaveBeenCalledTimes(part));
  }
  vi.useRealTimers();
  expect(account.link.state).toBe("connected");
});

test("a service that had trouble of its own hears again where its person is", async () => {
  const heard: string[] = [];
  // `readSaid` turns this code into `service_full`, since the full disk is the one of the service.
  const error = { category: "internal", code: "disk_full", message: "", retryable: true };
  const value = JSON.stringify({ ok: false, error });
  service.on("connection", (socket: WebSocket) =>
    socket.on("message", (data) => {
      const { id, args } = JSON.parse(String(data));
      // The second of `args` is the name of the call, the third the text of its arguments.
      if (args[1] !== "settings.setTimeZone") return;
      heard.push(args[2]);
      socket.send(JSON.stringify({ kind: "answer", id, value }));
    }),
  );
  account.link.connect();
  await connected();
  await account.moveTo("Europe/Rome");
  account.link.renew();
  await connected();
  // The first time was answered with a failure, so it may not count as done: the next connection
  // has to say it again without another `moveTo`.
  await vi.waitFor(() => expect(heard).toHaveLength(2));
});

test("an older part of a conversation that came too late is there when its page asks anew", async () => {
  account.link.connect();
  const socket = await connected();
  const asked: number[] = [];
  socket.on("message", (data) => {
    if (String(data).includes("conv.open")) asked.push(JSON.parse(String(data)).id);
  });
  const place = { workspaceId: "w", convStreamId: "session:a" };
  const ask = async () =>
    JSON.parse(await account.query("{}", "conv.open", JSON.stringify(place))) as CoreResult;
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const answer = ask();
  vi.advanceTimersByTime(10_000);
  vi.useRealTimers();
  // No part of this conversation was ever seen, so nothing can stand in after ten seconds and the
  // page gets a failure.
  expect((await answer).ok).toBe(false);
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  // Closing another conversation may not throw away the late answer that is still awaited for this
  // one.
  void account.command("{}", "conv.close", { convStreamId: "session:b" });
  told.mockClear();
  const part = {
    outbox: [],
    has_older: true,
    loading: false,
    newer: { count: 3, last: "m" },
    messages: [],
  };
  const data = { conv_stream_id: "session:a", meta: null, pending: null, ...part };
  const value = JSON.stringify({ ok: true, rev: 1, data: { ...data, streaming_preview: null } });
  socket.send(JSON.stringify({ kind: "answer", id: asked[0], value }));
  await vi.waitFor(() =>
    expect(told.mock.lastCall).toEqual([account, expect.objectContaining({ topic: "resync" })]),
  );
  expect(await ask()).toMatchObject({ ok: true, data: { has_older: true } });
  // The second asking was answered with the part that came late. The service has still heard the
  // question once.
  expect(asked).toHaveLength(1);

  // Whoever went elsewhere meanwhile comes back to the latest messages.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  // The late part was handed out once and is used up, so this goes to the service as its second
  // question.
  const second = ask();
  vi.advanceTimersByTime(10_000);
  vi.useRealTimers();
  await second;
  // This time the conversation itself is closed while its answer is on the way. The answer still
  // brings a resync, but it isn't held for the page: the next asking becomes the third question.
  void account.command("{}", "conv.close", { convStreamId: "session:a" });
  await vi.waitFor(() => expect(asked).toHaveLength(2));
  told.mockClear();
  socket.send(JSON.stringify({ kind: "answer", id: asked[1], value }));
  await vi.waitFor(() =>
    expect(told.mock.lastCall).toEqual([account, expect.objectContaining({ topic: "resync" })]),
  );
  void ask();
  await vi.waitFor(() => expect(asked).toHaveLength(3));
});

test("what was never seen says at once that there is no connection", async () => {
  service.close();
  // No time passes.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  account.link.connect();
  expect(await account.query("{}", "members.get", "{}")).toContain('"code":"offline"');
});

test.each([
  ["under another number", { kind: "answer", id: 1e9, value: "{}" }],
  ["by a failure without a word", { kind: "failure" }],
])("nobody waits for ever for what was answered %s", async (_how, answer) => {
  vi.spyOn(console, "warn").mockReturnValue();
  account.link.connect();
  const socket = await connected();
  socket.on("message", (data) => {
    const { id } = JSON.parse(String(data)) as { readonly id: number };
    // `answer` is spread last, so the first case replaces the true number with 1e9. The second
    // keeps it, but brings a failure without a value.
    if (String(data).includes("agents.get")) socket.send(JSON.stringify({ id, ...answer }));
  });
  // What was seen before stands in for it.
  expect(await account.query("{}", "agents.get", '{"workspaceId":"w"}')).toContain('"ok":true');
});

test("what no page could draw isn't told again", async () => {
  const place = '{"workspaceId":"w"}';
  // There is no connection here, so the seen inbox answers, and the account notes that it has
  // given it out.
  expect(await account.query("{}", "inbox.open", place)).toContain('"ok":true');
  account.forgetLastAnswers();
  // The first call has emptied the list of what was given out, so the second drops nothing.
  account.forgetLastAnswers();
  expect(forgotten.mock.calls).toEqual([
    ["a", [`inbox.open ${place}`]],
    ["a", []],
  ]);
});

test("what was seen of a conversation goes once its service no longer has it", async () => {
  account.link.connect();
  const socket = await connected();
  socket.on("message", (data) => {
    const { id } = JSON.parse(String(data)) as { readonly id: number };
    const answers: readonly (readonly [string, string])[] = [
      ["inbox.open", inbox()],
      ["api.request", '{"ok":true,"rev":1}'],
      ["conv.", '{"ok":false,"error":{"category":"not_found","code":"not_found"}}'],
      // An older service may not know what it is asked.
      ["search.", '{"ok":false,"error":{"category":"not_found","code":"unknown_operation"}}'],
    ];
    // The first name found in the message wins. "conv." has its dot so that it doesn't match the
    // argument `convStreamId`, which other questions carry as well.
    const value = answers.find(([name]) => String(data).includes(name))?.[1];
    if (value) socket.send(JSON.stringify({ kind: "answer", id, value }));
  });
  // Not found, but because the operation is unknown. That says nothing about the conversation, so
  // "session:kept" may not be dropped.
  await account.query("{}", "search.queryLocal", '{"convStreamId":"session:kept"}');
  await account.query("{}", "conv.open", '{"convStreamId":"session:a"}');
  // The seen inbox has group b and this one is empty. That is how b is found to be gone, without
  // anybody asking for it.
  await account.query("{}", "inbox.open", '{"workspaceId":"w"}');
  await vi.waitFor(() => expect(dropped).toHaveBeenCalledTimes(2));
  // A deletion that went well is enough by itself, and the id is taken from the path.
  await account.command("{}", "api.request", { method: "DELETE", path: "/api/app/sessions/c" });
  expect(dropped.mock.calls.map(([, id]) => id)).toEqual(["a", "b", "c"]);
});

test("agents are gone where a list lacks them, and not where a service answers nonsense", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  let data: unknown;
  service.on("connection", (socket) =>
    socket.on("message", (asked) => {
      const { id } = JSON.parse(String(asked)) as { readonly id?: number };
      // Reads `data` when the question comes, so one listener serves all rounds.
      const answer = String(asked).includes("agents.get") ? data : answerTo(String(asked));
      const value = JSON.stringify({ ok: true, rev: 1, data: answer });
      if (id !== undefined) socket.send(JSON.stringify({ kind: "answer", id, value }));
    }),
  );
  const listAgents = async () => {
    // Each round begins with a new connection, whatever the answer before has done to the old one.
    for (const client of service.clients) client.terminate();
    await vi.waitFor(() => expect(account.link.state).not.toBe("connected"));
    account.link.renew();
    await connected();
    return account.query("{}", "agents.get", '{"workspaceId":"w"}');
  };
  const [one = {}, ...others] = agents("a", "b").agents;
  // Agent b is in the list but can't be read because of its callsign. A reader that leaves it out
  // may not take it for gone.
  const unnamed = { agents: [one, ...others.map((agent) => ({ ...agent, callsign: 7 }))] };
  // The loop assigns to the variable that the listener reads. An undefined value disappears from
  // the JSON, so the first answer has no data at all.
  for (data of [undefined, null, {}, { agents: "a" }, { agents: [null] }, agents(7, ""), unnamed])
    expect(await listAgents()).toContain('"ok":true');
  expect(left).not.toHaveBeenCalled();
  data = agents("a");
  await listAgents();
  // The first "a" is the key of the account. Agent b is gone, since a readable list has a and
  // lacks it.
  expect(left.mock.calls).toEqual([["a", "b"]]);
});

test("an ended sign-in is told as one, and not as a missing connection", async () => {
  const codes = async () => {
    // Without a workspace the question isn't the one that was seen, so no kept answer hides the
    // error. A query and a command have to agree on the reason.
    const answers = [account.query("{}", "agents.get", "{}"), account.command("{}", "x", {})];
    return Promise.all(answers.map(async (answer) => JSON.parse(await answer).error.code));
  };
  account.link.connect();
  const socket = await connected();
  socket.close(1001);
  await vi.waitFor(() => expect(account.link.state).toBe("connecting"));
  expect(await codes()).toEqual(["offline", "offline"]);
  account.link.renew();
  // A close with 1001 leaves the link trying again. With 4001, from the range that the standard
  // leaves to applications, the sign-in has ended and it stops.
  (await connected()).close(4001);
  await vi.waitFor(() => expect(account.link.state).toBe("signed_out"));
  expect(await codes()).toEqual(["reauth_required", "reauth_required"]);
});

const addAccount = (store: Store) =>
  store.run(
    `INSERT INTO service_accounts (key, origin, user_id, token, added_at)
     VALUES ('a', ?, 'a', 't', 1)`,
    account.row.origin,
  );

function openStore(): Store {
  const folder = mkdtempSync(join(tmpdir(), "orvane-account-"));
  // Such hooks run after `afterEach`, the last registered first. So the account closes, then the
  // store where a test registers that after this, and then the folder goes.
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return Store.open(folder);
}

test.each(["a new message", "an earlier message", "a file"])(
  "an application ends in peace while %s is on its way",
  async (what) => {
    const store = openStore();
    const { origin } = account.row;
    store.run(
      `INSERT INTO service_accounts (key, origin, user_id, token, added_at)
       VALUES ('a', ?, 'a', 't', 1)`,
      origin,
    );
    const message = { workspaceId: "w", convStreamId: "session:a", content: "Hi" };
    // This one lies in the store before the account is made, so it has to go out on connecting,
    // without a command.
    if (what === "an earlier message")
      store.run(
        "INSERT INTO posts (id, account_key, stream_id, request) VALUES ('m', 'a', 'session:a', ?)",
        JSON.stringify(message),
      );
    const seen = { get: () => undefined } as unknown as SeenAnswers;
    account = new ServiceAccount(account.row, { store, seen, ...watch, ...filesIn(store) });
    const heard = vi.fn();
    // Listens and never answers, so the message is still on its way when everything closes.
    service.on("connection", (socket) => socket.on("message", (data) => heard(String(data))));
    const file = { ...message, files: [{ name: "a", data: "QQ==" }] };
    account.link.connect();
    await connected();
    if (what === "a file") {
      // A file is staged first, and the message then names it by the `local_id` that staging gave
      // it.
      const staged = await account.command("{}", "conv.stageAttachment", file);
      const attachmentIds = [JSON.parse(staged).data[0].local_id];
      await account.command("{}", "conv.sendMessage", { ...message, attachmentIds });
    }
    if (what === "a new message") await account.command("{}", "conv.sendMessage", message);
    const name = "conv.sendMessage";
    await vi.waitFor(() => expect(heard).toHaveBeenCalledWith(expect.stringContaining(name)));
    const failed = vi.fn();
    process.on("unhandledRejection", failed);
    onTestFinished(() => void process.off("unhandledRejection", failed));
    // Gathered before the account closes, while the service still lists its clients.
    const ended = [...service.clients].map((client) => once(client, "close"));
    account.close();
    // The store closes right behind the account. Whatever still tried to note an outcome would now
    // fail, and a promise that nobody handles would show it. `afterEach` closes the account once
    // more, so a second close has to do no harm.
    store.close();
    await Promise.all(ended);
    // Node reports unhandled rejections after the pending promises have run, and this gives it one
    // more turn.
    await new Promise(setImmediate);
    expect(failed.mock.calls).toEqual([]);
  },
);

test("a message never waits beside a draft that still has its words", async () => {
  const store = openStore();
  onTestFinished(() => store.close());
  store.run(
    `INSERT INTO service_accounts (key, origin, user_id, token, added_at)
     VALUES ('a', 'http://127.0.0.1:9', 'a', 't', 1)`,
  );
  // Makes any new row in `drafts` fail, which stands for a crash between noting the message and
  // emptying its draft.
  store.run(
    `CREATE TRIGGER cut_off BEFORE INSERT ON drafts BEGIN SELECT RAISE(ABORT, 'cut off'); END`,
  );
  const seen = { get: () => undefined } as unknown as SeenAnswers;
  account = new ServiceAccount(account.row, { store, seen, ...watch, ...filesIn(store) });
  const message = { workspaceId: "w", convStreamId: "session:a", content: "Hi", clearDraft: true };
  await expect(account.command("{}", "conv.sendMessage", message)).rejects.toThrow("cut off");
  // The message must not be left behind by the failed command: both changes are kept, or neither
  // is.
  expect(store.values("SELECT id FROM posts")).toEqual([]);
});

test("a draft goes by its own sending, or by words that went on from it, and by nothing else", async () => {
  const store = openStore();
  onTestFinished(() => store.close());
  addAccount(store);
  const seen = { get: () => undefined, keep: () => undefined } as unknown as SeenAnswers;
  account = new ServiceAccount(account.row, { store, seen, ...watch, ...filesIn(store) });
  const place = { workspaceId: "w", convStreamId: "session:a" };
  const saved: { readonly text: string; readonly version: string }[] = [];
  let asked = 0;
  /** What the service says of this person's other computers. */
  let elsewhere: object = { draft: null, emptied: null };
  service.on("connection", (socket) =>
    socket.on("message", (said) => {
      const { id, args = [] } = JSON.parse(String(said)) as { id: number; args?: string[] };
      if (args[1] === "conv.saveDraft") saved.push(JSON.parse(args[2] ?? ""));
      const isAsked = args[1] === "conv.getDraft";
      if (isAsked) asked += 1;
      const data = isAsked ? { staged: [], ...elsewhere } : answerTo(String(said));
      const value = JSON.stringify({ ok: true, rev: 1, data });
      if (id !== null) socket.send(JSON.stringify({ kind: "answer", id, value }));
    }),
  );
  account.link.connect();
  const socket = await connected();
  const write = (text: string, more = {}) =>
    account.command("{}", "conv.saveDraft", { ...place, text, entities: [], ...more });
  const shown = async () =>
    JSON.parse(await account.query("{}", "conv.getDraft", JSON.stringify(place))).data.draft;
  /** Resolves once the account has asked what there is, and was told. */
  const hear = async (news: object) => {
    // Counts the questions for the draft, so the wait below ends with one asked after the news and
    // not with an earlier one.
    const before = asked;
    elsewhere = news;
    const text = { rev: 2, topic: "conv:session:a", kind: "draft_changed", payload: place };
    socket.send(JSON.stringify({ kind: "event", text: JSON.stringify(text) }));
    await vi.waitFor(() => expect(asked).toBeGreaterThan(before));
    await account.command("{}", "conv.close", place);
  };
  expect(await shown()).toBeNull();
  await write("Dear Ben");
  await vi.waitFor(() => expect(saved.at(-1)?.text).toBe("Dear Ben"));
  // The service may go on from an older copy, and know nothing of it.
  await hear({ draft: null, emptied: null });
  expect(await shown()).toMatchObject({ text: "Dear Ben" });

  const theirs = { text: "Dear Ben, hello", entities: [], quote: null, reply_to: null };
  // Now `emptied` is the version that was saved for "Dear Ben". The other words went on from this
  // copy, so they take its place.
  await hear({ draft: { ...theirs, version: "b1" }, emptied: saved.at(-1)?.version });
  await vi.waitFor(async () => expect(await shown()).toMatchObject({ text: "Dear Ben, hello" }));
  // Names b1 as what it goes on from. With that b1 is used up, and once these words are emptied
  // too, an answer that still has b1 is out of date.
  await write("Dear Ben, hello there", { replaces: "b1" });
  await write("");
  // An answer that was on its way brings nothing back.
  await hear({ draft: { ...theirs, version: "b1" }, emptied: null });
  expect(await shown()).toBeNull();
  // Later words stay apart until then.
  await write("Mine");
  // b2 has nothing to do with "Mine", so it isn't shown over words that somebody is writing here.
  // It is kept, and appears as soon as "Mine" is emptied.
  await hear({ draft: { ...theirs, text: "Later", version: "b2" }, emptied: null });
  expect(await shown()).toMatchObject({ text: "Mine" });
  await write("");
  expect(await shown()).toMatchObject({ text: "Later" });
});

test.each([
  [401, "reauth_required"],
  [404, "not_found"],
  [502, "offline"],
])("a file that can't be had says why (%i)", async (status, code) => {
  // Sends a bare status without a body, so the reason can come from nothing but the number.
  const other = createServer((_request, response) => response.writeHead(status).end());
  await once(other.listen(0, "127.0.0.1"), "listening");
  const origin = `http://127.0.0.1:${(other.address() as AddressInfo).port}`;
  const url = `/api/app/files/${randomUUID()}`;
  const refused = download({ origin, token: "t" }, url, "/nowhere");
  await expect(refused).rejects.toMatchObject({ failure: { code } });
  other.close();
});

test.each([
  ["1", "older"],
  ["3", "newer"],
])("a service that speaks version %s is %s, and what was seen stays", async (version, state) => {
  const other = createServer().listen(0, "127.0.0.1");
  await once(other, "listening");
  // Refuses the upgrade by hand and names its version in a header. The two cases lie on either
  // side of what this core speaks, and have to be moved along when that changes.
  other.on("upgrade", (_request, socket) =>
    socket.end(`HTTP/1.1 426 Upgrade Required\r\norvane-protocol: ${version}\r\n\r\n`),
  );
  const origin = `http://127.0.0.1:${(other.address() as AddressInfo).port}`;
  const shell = JSON.stringify(shellWith());
  const row = { key: "b", origin, user_id: "b", token: "t", shell };
  const store = emptyStore;
  const answer = '{"ok":true,"rev":7,"data":{"members":[]}}';
  // One answer stands for whatever is asked. "drafts" is left out, as what is kept under it isn't
  // an answer of a service and has another shape.
  const get = (_key: string, question: string) => (question === "drafts" ? undefined : answer);
  const seen = { get, keep: () => undefined } as unknown as SeenAnswers;
  const stranger = new ServiceAccount(row, { store, seen, ...watch, ...filesIn(store) });
  stranger.link.connect();
  await vi.waitFor(() =>
    expect(stranger.currentShell).toMatchObject({ online: false, service_version: state }),
  );
  expect(JSON.parse(await stranger.query("{}", "members.get", "{}")).data).toEqual({ members: [] });
  const refused = JSON.parse(await stranger.command("{}", "x", {}));
  // The reason has to be the version and not a missing connection, since waiting for the line
  // would not help.
  expect(refused.error.code).toBe("service_version");
  stranger.close();
  other.close();
});

/**
 * Where the tool is missing the status is null, and the test is skipped.
 */
const hasTool = spawnSync("openssl", ["version"]).status === 0;

test.runIf(hasTool)(
  "whoever meets a certificate that nobody vouches for is told that",
  async () => {
    const folder = mkdtempSync(join(tmpdir(), "orvane-certificate-"));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    const [key, cert] = [join(folder, "key"), join(folder, "cert")];
    const files = ["-keyout", key, "-out", cert, "-subj", "/CN=localhost"];
    // The certificate is signed with its own key and its name fits the origin, so what is wrong is
    // that nobody vouches for it. `-nodes` leaves the key without a passphrase, and the server can
    // read it as it is.
    spawnSync("openssl", ["req", "-x509", "-newkey", "rsa:2048", "-nodes", ...files]);
    const other = createSecureServer({ key: readFileSync(key), cert: readFileSync(cert) });
    await once(other.listen(0, "127.0.0.1"), "listening");
    onTestFinished(() => void other.close());
    const origin = `https://localhost:${(other.address() as AddressInfo).port}`;
    const row = { ...account.row, origin, shell: JSON.stringify(shellWith()) };
    const seen = { get: () => undefined } as unknown as SeenAnswers;
    const stranger = new ServiceAccount(row, {
      store: emptyStore,
      seen,
      ...watch,
      ...filesIn(emptyStore),
    });
    onTestFinished(() => stranger.close());
    stranger.link.connect();
    // Resolves when the first attempt is over, which here ends without a connection.
    await stranger.link.tried;
    expect(stranger.currentShell).toMatchObject({ online: false, service_version: "untrusted" });
  },
);

test.each([null, "<html>", [7], [{ id: 7 }], [workspace("w"), { ...workspace("x"), name: 7 }]])(
  "nobody has left a workspace because a service says %j",
  (workspaces) => {
    const origin = "https://a.example";
    const shell = readShell(shellWith(workspace("w"), workspace("x")), origin);
    expect(shell.workspaces).toHaveLength(2);
    // The shell from before is the third argument and fills in for a list that can't be read. In
    // the last case w is fine and x isn't: taking just the readable one would look as if the
    // person had left x.
    expect(readShell({ ...shellWith(), workspaces }, origin, shell)).toEqual(shell);
    // An empty list is readable, and so it is believed.
    expect(readShell(shellWith(), origin, shell).workspaces).toEqual([]);
  },
);

test("nobody is in as many workspaces as a service can make up", () => {
  const made = Array.from({ length: 30_000 }, (_, index) => workspace(`${index}`));
  const told = { ...shellWith(...made), active_workspace_id: "29999" };
  const { workspaces } = readShell(told, "https://a.example");
  // The first 200 are kept, and the active one is added although it stands at the end: 200 and 1
  // make 201.
  expect([workspaces.length, workspaces.at(-1)?.id]).toEqual([201, "29999"]);
});

test("there is a shell, and with it the way to other accounts, whatever a service says", async () => {
  account.link.connect();
  const socket = await connected();
  socket.on("message", (data) => {
    if (!String(data).includes("workspace.getShell")) return;
    const { id } = JSON.parse(String(data)) as { readonly id: number };
    // The name is a list where a text belongs, and there are no workspaces. The shell still comes,
    // with an empty name and with the key from the account's own row.
    const value = JSON.stringify({ ok: true, rev: 1, data: { identity: { name: ["Ann"] } } });
    socket.send(JSON.stringify({ kind: "answer", id, value }));
  });
  const { data } = JSON.parse(await account.query("{}", "workspace.getShell", "{}"));
  expect(data).toMatchObject({ workspaces: [], identity: { name: "", account_key: "a" } });
});

test("a message goes on once the disk has room to note that the one before has arrived", async () => {
  const store = openStore();
  onTestFinished(() => store.close());
  vi.spyOn(console, "error").mockReturnValue();
  store.run(
    `INSERT INTO service_accounts (key, origin, user_id, token, added_at)
     VALUES ('a', 'http://a', 'a', 't', 1)`,
  );
  const sent: unknown[] = [];
  const { staged } = filesIn(store);
  const outbox = new ServiceOutbox(store, staged, "a", {
    async send({ content }) {
      sent.push(content);
      return { ok: true, rev: 1, data: {} };
    },
    changed: () => undefined,
    refused: () => undefined,
  });
  // Bound before the spy takes its place, since the spy passes on to it whatever it doesn't
  // refuse.
  const run = store.run.bind(store);
  let isFull = true;
  vi.spyOn(store, "run").mockImplementation((sql, ...values) => {
    // The message is sent and answered, but its row can't be deleted, so the outbox can't note
    // that it has arrived.
    if (isFull && sql.startsWith("DELETE")) throw new Error("SQLITE_FULL");
    return run(sql, ...values);
  });
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  outbox.post({ convStreamId: "group:a", workspaceId: "w", content: "One" }, "m", []);
  outbox.deliver();
  // No time passes, but the promises of the first delivery get their turn.
  await vi.advanceTimersByTimeAsync(0);
  isFull = false;
  await vi.advanceTimersByTimeAsync(10_000);
  // Sent twice rather than lost: the row was still there after the first time. The second time it
  // can be deleted, and the outbox is empty.
  expect(sent).toEqual(["One", "One"]);
  expect(store.all("SELECT id FROM posts")).toEqual([]);
  outbox.close();
});

test("messages to a full service wait in their order, say why, and go by themselves", async () => {
  const store = openStore();
  onTestFinished(() => store.close());
  addAccount(store);
  const full = {
    category: "internal",
    code: "service_full",
    message: "",
    retryable: true,
  } as const;
  let isFull = true;
  const tried: unknown[] = [];
  const changed = vi.fn();
  // Called a second time on the same store, this is the outbox after a restart, with nothing but
  // the rows to go by.
  const begin = () =>
    new ServiceOutbox(store, filesIn(store).staged, "a", {
      async send({ content }) {
        tried.push(content);
        return isFull ? { ok: false, error: full } : { ok: true, rev: 1, data: {} };
      },
      changed,
      refused: () => undefined,
    });
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  let outbox = begin();
  for (const [id, convStreamId, content] of [
    ["m1", "group:a", "One"],
    ["m2", "group:a", "Two"],
    ["m3", "group:b", "Elsewhere"],
  ] as const)
    outbox.post({ convStreamId, workspaceId: "w", content }, id, []);
  outbox.deliver();
  await vi.advanceTimersByTimeAsync(30_000);
  // Four rounds in 30 seconds, with "One" and "Elsewhere" in each. "Two" isn't tried, because it
  // would overtake "One" in their conversation.
  expect(tried).toEqual(Array(4).fill(["One", "Elsewhere"]).flat());
  // Eight failed tries bring two calls, so the same trouble isn't told again with each try.
  expect(changed).toHaveBeenCalledTimes(2);
  const states = outbox.of("group:a", new Set()).map(({ status, error }) => [status, error?.code]);
  expect(states).toEqual([
    ["waiting", "service_full"],
    ["sending", undefined],
  ]);
  outbox.close();
  isFull = false;
  // Emptied in place, as `send` goes on adding to this same list.
  tried.length = 0;
  outbox = begin();
  outbox.deliver();
  await vi.advanceTimersByTimeAsync(0);
  // The order between two conversations isn't fixed, so "Elsewhere" is left out. Within group a
  // both go in turn, without any time passing.
  expect(tried.filter((content) => content !== "Elsewhere")).toEqual(["One", "Two"]);
  expect(store.all("SELECT id FROM posts")).toEqual([]);
  outbox.close();
});

test("a film holds up no other conversation, and what is refused waits for its sender", async () => {
  const store = openStore();
  onTestFinished(() => store.close());
  addAccount(store);
  const seen = { get: () => undefined, keep: () => undefined } as unknown as SeenAnswers;
  account = new ServiceAccount(account.row, { store, seen, ...watch, ...filesIn(store) });
  const heard: { readonly id: number; readonly said: string }[] = [];
  service.on("connection", (socket) =>
    socket.on("message", (data) => {
      const said = String(data);
      if (said.includes("conv.sendMessage")) heard.push({ id: JSON.parse(said).id, said });
    }),
  );
  account.link.connect();
  const socket = await connected();
  const answer = (words: string, result: object) => {
    // Finds the number of the first message heard with these words, so answers can be given in any
    // order.
    const { id } = heard.find(({ said }) => said.includes(words)) ?? {};
    socket.send(JSON.stringify({ kind: "answer", id, value: JSON.stringify(result) }));
  };
  const send = (convStreamId: string, content: string, more = {}) =>
    account.command("{}", "conv.sendMessage", { workspaceId: "w", convStreamId, content, ...more });
  const film = { workspaceId: "w", convStreamId: "group:a", files: [{ name: "f", data: "QQ==" }] };
  const staged = JSON.parse(await account.command("{}", "conv.stageAttachment", film)).data;
  told.mockClear();
  await send("group:a", "A film", { attachmentIds: [staged[0].local_id] });
  // It can be seen once it is on the disk, also while the service takes its time.
  const isOfOutbox = ([, news]: readonly unknown[]) =>
    Object.values(news ?? {}).includes("outbox_changed");
  await vi.waitFor(() => expect(told.mock.calls.filter(isOfOutbox)).toHaveLength(2));
  await send("group:a", "Behind it");
  await send("group:b", "Elsewhere");
  // Two of three have gone out: "Behind it" waits for the film in its conversation, while the
  // other conversation goes on.
  await vi.waitFor(() => expect(heard).toHaveLength(2));
  expect(heard.map(({ said }) => /A film|Elsewhere/.exec(said)?.[0]).sort()).toEqual([
    "A film",
    "Elsewhere",
  ]);
  // Has no `retryable`, which `readSaid` takes as false. So the film isn't tried again by itself,
  // and it makes way for the next message.
  answer("A film", { ok: false, error: { category: "quota", code: "too_many_attachments" } });
  await vi.waitFor(() => expect(heard.at(-1)?.said).toContain("Behind it"));
  answer("Behind it", { ok: true, rev: 1, data: {} });
  answer("Elsewhere", { ok: true, rev: 1, data: {} });
  const waiting = () =>
    store.all("SELECT request ->> '$.content' AS content, error IS NULL AS isSending FROM posts");
  // The refused message stays with its error, which makes `isSending` 0. The two that arrived have
  // no row any more.
  await vi.waitFor(() => expect(waiting()).toEqual([{ content: "A film", isSending: 0 }]));
  const localId = store.value<string>("SELECT id FROM posts");
  await account.command("{}", "conv.retryOutbox", { workspaceId: "w", localId });
  await vi.waitFor(() => expect(heard).toHaveLength(4));
  // The arguments are JSON within the JSON of the message. The file is still named after the
  // refusal, so trying again doesn't lose it.
  expect(JSON.parse(JSON.parse(heard.at(-1)?.said ?? "").args[2]).files).toMatchObject([
    { name: "f" },
  ]);
  await account.command("{}", "conv.deleteOutbox", { workspaceId: "w", localId });
  expect(waiting()).toEqual([]);
  // Deleting the message takes its staged file along, which nothing else would lead to.
  expect(store.all("SELECT key FROM staged_files")).toEqual([]);
});
