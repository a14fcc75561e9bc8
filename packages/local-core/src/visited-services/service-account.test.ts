// A service that means no good.

import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { type WebSocket, WebSocketServer } from "ws";
import { Store } from "../store/store.ts";
import type { SeenAnswers } from "./seen-answers.ts";
import { ServiceAccount } from "./service-account.ts";
import { ServiceOutbox } from "./service-outbox.ts";
import { readShell } from "./told-shell.ts";
import { download } from "./transfers.ts";

let service: WebSocketServer;
let account: ServiceAccount;
const told = vi.fn(() => 1);
const dropped = vi.fn();
const forgotten = vi.fn();
const left = vi.fn();
const agentList = 'agents.get {"workspaceId":"w"}';
const agents = (...ids: readonly unknown[]) => {
  const plain = { callsign: "", tagline: "", summary: "", description: "", avatar: null };
  const place = { runtime_kind: "cloud", local_runtime_id: null, local_agent_driver: null };
  const limits = { model: null, thinking_level: null, monthly_budget_credits: null };
  const past = { archived_at: null, system_owned: false, created_by: null, created_at: 0 };
  const can = { edit: true, talk: true };
  return { agents: ids.map((id) => ({ id, ...plain, ...place, ...limits, ...past, can })) };
};
const inbox = (...groups: readonly string[]) => {
  const state = { unread: false, pinned: false, muted: false, mentioned: false };
  const preview = { preview: "", preview_entities: [], preview_sender: null, preview_error: null };
  const plain = { name: "", avatar: null, last_activity_at: 0, ...state, ...preview };
  const rows = groups.map((group_id) => ({ kind: "group", group_id, ...plain }));
  const data = { rows, has_more: false, unsent_previews: {}, draft_previews: {} };
  return JSON.stringify({ ok: true, rev: 1, data });
};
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
  if (said.includes("settings.setAppearance")) return { theme: "light", locale: "en" };
  return said.includes("conv.getDraft") ? { draft: null, staged: [] } : {};
};
const watch = {
  tell: told,
  revision: () => 1,
  language: () => ({ locale: "en" }),
  follow: () => undefined,
};

beforeEach(async () => {
  service = new WebSocketServer({ port: 0, host: "127.0.0.1" });
  await once(service, "listening");
  const origin = `http://127.0.0.1:${(service.address() as AddressInfo).port}`;
  const row = { key: "a", origin, user_id: "a", token: "t", shell: '{"identity":{}}' };
  const store = { run: () => 0, all: () => [], get: () => undefined } as unknown as Store;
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
  account = new ServiceAccount(row, { store, seen, ...watch });
});
afterEach(() => {
  account.close();
  for (const client of service.clients) client.terminate();
  service.close();
  vi.restoreAllMocks();
});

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
  for (const kind of ["navigate_to", "update_state_changed", "auth_state_changed"]) say(kind);
  say("conversation_changed");
  await vi.waitFor(() => expect(told).toHaveBeenCalled());
  expect(told.mock.calls).toEqual([
    [account, expect.objectContaining({ kind: "conversation_changed" })],
  ]);
  for (const nonsense of ["no record", "null", '{"kind":"event","text":"null"}']) {
    const [next = socket] = service.clients;
    next.send(nonsense);
    await vi.waitFor(() => expect(account.link.state).not.toBe("connected"));
    account.link.renew();
    await connected();
  }
  expect(warned).toHaveBeenCalledTimes(3);
});

test("people are told when it is connected, and doesn't answer", async () => {
  account.link.connect();
  const socket = await connected();
  const asked = new Promise<string>((resolve) =>
    socket.on("message", (data) => {
      if (String(data).includes("agents.get")) resolve(String(data));
    }),
  );
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const answer = account.query("{}", "agents.get", "{}");
  vi.advanceTimersByTime(9000);
  expect(account.currentShell?.online).toBe(true);
  vi.advanceTimersByTime(1000);
  expect(account.currentShell?.online).toBe(false);
  vi.useRealTimers();
  const { id } = JSON.parse(await asked) as { readonly id: number };
  socket.send(JSON.stringify({ kind: "answer", id, value: '{"ok":true,"rev":1}' }));
  await answer;
  expect(account.currentShell?.online).toBe(true);
});

test("what no page could draw isn't told again", async () => {
  const place = '{"workspaceId":"w"}';
  expect(await account.query("{}", "inbox.open", place)).toContain('"ok":true');
  account.forgetLastAnswers();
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
    const value = answers.find(([name]) => String(data).includes(name))?.[1];
    if (value) socket.send(JSON.stringify({ kind: "answer", id, value }));
  });
  await account.query("{}", "search.queryLocal", '{"convStreamId":"session:kept"}');
  await account.query("{}", "conv.open", '{"convStreamId":"session:a"}');
  await account.query("{}", "inbox.open", '{"workspaceId":"w"}');
  await vi.waitFor(() => expect(dropped).toHaveBeenCalledTimes(2));
  await account.command("{}", "api.request", { method: "DELETE", path: "/api/app/sessions/c" });
  expect(dropped.mock.calls.map(([, id]) => id)).toEqual(["a", "b", "c"]);
});

test("agents are gone where a list lacks them, and not where a service answers nonsense", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  let data: unknown;
  service.on("connection", (socket) =>
    socket.on("message", (asked) => {
      const { id } = JSON.parse(String(asked)) as { readonly id?: number };
      const answer = String(asked).includes("agents.get") ? data : answerTo(String(asked));
      const value = JSON.stringify({ ok: true, rev: 1, data: answer });
      if (id !== undefined) socket.send(JSON.stringify({ kind: "answer", id, value }));
    }),
  );
  const listAgents = async () => {
    for (const client of service.clients) client.terminate();
    await vi.waitFor(() => expect(account.link.state).not.toBe("connected"));
    account.link.renew();
    await connected();
    return account.query("{}", "agents.get", '{"workspaceId":"w"}');
  };
  const [one = {}, ...others] = agents("a", "b").agents;
  const unnamed = { agents: [one, ...others.map((agent) => ({ ...agent, callsign: 7 }))] };
  for (data of [undefined, null, {}, { agents: "a" }, { agents: [null] }, agents(7, ""), unnamed])
    expect(await listAgents()).toContain('"ok":true');
  expect(left).not.toHaveBeenCalled();
  data = agents("a");
  await listAgents();
  expect(left.mock.calls).toEqual([["a", "b"]]);
});

test("an ended sign-in is told as one, and not as a missing connection", async () => {
  const codes = async () => {
    const answers = [account.query("{}", "agents.get", "{}"), account.command("{}", "x", {})];
    return Promise.all(answers.map(async (answer) => JSON.parse(await answer).error.code));
  };
  account.link.connect();
  const socket = await connected();
  socket.close(1001);
  await vi.waitFor(() => expect(account.link.state).toBe("connecting"));
  expect(await codes()).toEqual(["offline", "offline"]);
  account.link.renew();
  (await connected()).close(4001);
  await vi.waitFor(() => expect(account.link.state).toBe("signed_out"));
  expect(await codes()).toEqual(["reauth_required", "reauth_required"]);
});

function openStore(): Store {
  const folder = mkdtempSync(join(tmpdir(), "orvane-account-"));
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
    if (what === "an earlier message")
      store.run(
        "INSERT INTO posts (id, account_key, stream_id, request) VALUES ('m', 'a', 'session:a', ?)",
        JSON.stringify(message),
      );
    const seen = { get: () => undefined } as unknown as SeenAnswers;
    account = new ServiceAccount(account.row, { store, seen, ...watch });
    const heard = vi.fn();
    service.on("connection", (socket) => socket.on("message", (data) => heard(String(data))));
    const file = { ...message, files: [{ name: "a", data: "QQ==" }] };
    if (what === "a file") await account.command("{}", "conv.stageAttachment", file);
    account.link.connect();
    await connected();
    const isNew = what === "a new message";
    const sent = isNew && account.command("{}", "conv.sendMessage", message);
    const name = what === "a file" ? "conv.stageAttachment" : "conv.sendMessage";
    await vi.waitFor(() => expect(heard).toHaveBeenCalledWith(expect.stringContaining(name)));
    const failed = vi.fn();
    process.on("unhandledRejection", failed);
    onTestFinished(() => void process.off("unhandledRejection", failed));
    const ended = [...service.clients].map((client) => once(client, "close"));
    account.close();
    store.close();
    await Promise.all([sent, ...ended]);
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
  store.run(
    `CREATE TRIGGER cut_off BEFORE INSERT ON typed_texts BEGIN SELECT RAISE(ABORT, 'cut off'); END`,
  );
  const seen = { get: () => undefined } as unknown as SeenAnswers;
  account = new ServiceAccount(account.row, { store, seen, ...watch });
  const message = { workspaceId: "w", convStreamId: "session:a", content: "Hi", clearDraft: true };
  await expect(account.command("{}", "conv.sendMessage", message)).rejects.toThrow("cut off");
  expect(store.values("SELECT id FROM posts")).toEqual([]);
});

test.each([
  ["were shortened", "Whe", false],
  ["were sent", "", false],
  ["an earlier version had sent", "", true],
])("what a service has of words that %s doesn't come back", async (...[, text, isEarlier]) => {
  const store = openStore();
  onTestFinished(() => store.close());
  const typed = ["When", "When do", "When do we", "When do we go", "When do we leave?"];
  const place = { workspaceId: "w", convStreamId: "session:a" };
  const toldDraft = (words = "") => {
    const data = { draft: { text: words, entities: [], quote: null, reply_to: null }, staged: [] };
    return JSON.stringify({ ok: true, rev: 1, data });
  };
  const earlier = new Map([
    ["drafts", JSON.stringify({ "session:a": { ...place, text } })],
    [`conv.getDraft ${JSON.stringify(place)}`, toldDraft(typed.at(-1))],
  ]);
  const get = (_key: string, question: string) => (isEarlier ? earlier.get(question) : undefined);
  const seen = { get, keep: () => undefined, drop: () => undefined } as unknown as SeenAnswers;
  account = new ServiceAccount(account.row, { store, seen, ...watch });
  const saved = isEarlier ? typed.slice(1) : [];
  service.on("connection", (socket) =>
    socket.on("message", (said) => {
      if (socket.readyState !== socket.OPEN) return;
      const { id, args } = JSON.parse(String(said)) as { id: number; args: readonly string[] };
      if (args[1] === "conv.saveDraft") saved.push(JSON.parse(args[2] ?? "").text);
      // The line breaks before the first answer, and before the last words.
      if (saved.length === 4 && args[1] === "conv.saveDraft") socket.terminate();
      else if (saved.length > 3) {
        const other = JSON.stringify({ ok: true, rev: 1, data: answerTo(args[1] ?? "") });
        const value = args[1] === "conv.getDraft" ? toldDraft(saved.at(-1)) : other;
        socket.send(JSON.stringify({ kind: "answer", id, value }));
      }
    }),
  );
  account.link.connect();
  await connected();
  if (!isEarlier) {
    const save = (words: string) =>
      account.command("{}", "conv.saveDraft", { ...place, text: words });
    await Promise.all(typed.map(save));
    await save(text);
    account.link.renew();
  }
  await vi.waitFor(() => expect(saved).toHaveLength(5));
  expect(saved.at(-1)).toBe(text);
});

test.each([
  [401, "reauth_required"],
  [404, "not_found"],
  [502, "offline"],
])("a file that can't be had says why (%i)", async (status, code) => {
  const other = createServer((_request, response) => response.writeHead(status).end());
  await once(other.listen(0, "127.0.0.1"), "listening");
  const origin = `http://127.0.0.1:${(other.address() as AddressInfo).port}`;
  const url = `/api/app/files/${randomUUID()}`;
  const refused = download({ origin, token: "t" }, url, "/nowhere");
  await expect(refused).rejects.toMatchObject({ failure: { code } });
  other.close();
});

test.each([
  ["0", "older"],
  ["2", "newer"],
])("a service that speaks version %s is %s, and what was seen stays", async (version, state) => {
  const other = createServer().listen(0, "127.0.0.1");
  await once(other, "listening");
  other.on("upgrade", (_request, socket) =>
    socket.end(`HTTP/1.1 426 Upgrade Required\r\norvane-protocol: ${version}\r\n\r\n`),
  );
  const origin = `http://127.0.0.1:${(other.address() as AddressInfo).port}`;
  const shell = JSON.stringify(shellWith());
  const row = { key: "b", origin, user_id: "b", token: "t", shell };
  const store = { run: () => 0, all: () => [], get: () => undefined } as unknown as Store;
  const answer = '{"ok":true,"rev":7,"data":{"members":[]}}';
  const get = (_key: string, question: string) => (question === "drafts" ? undefined : answer);
  const seen = { get, keep: () => undefined } as unknown as SeenAnswers;
  const stranger = new ServiceAccount(row, { store, seen, ...watch });
  stranger.link.connect();
  await vi.waitFor(() =>
    expect(stranger.currentShell).toMatchObject({ online: false, service_version: state }),
  );
  expect(JSON.parse(await stranger.query("{}", "members.get", "{}")).data).toEqual({ members: [] });
  const refused = JSON.parse(await stranger.command("{}", "x", {}));
  expect(refused.error.code).toBe("service_version");
  stranger.close();
  other.close();
});

test.each([null, "<html>", [7], [{ id: 7 }], [workspace("w"), { ...workspace("x"), name: 7 }]])(
  "nobody has left a workspace because a service says %j",
  (workspaces) => {
    const origin = "https://a.example";
    const shell = readShell(shellWith(workspace("w"), workspace("x")), origin);
    expect(shell.workspaces).toHaveLength(2);
    expect(readShell({ ...shellWith(), workspaces }, origin, shell)).toEqual(shell);
    expect(readShell(shellWith(), origin, shell).workspaces).toEqual([]);
  },
);

test("there is a shell, and with it the way to other accounts, whatever a service says", async () => {
  account.link.connect();
  const socket = await connected();
  socket.on("message", (data) => {
    if (!String(data).includes("workspace.getShell")) return;
    const { id } = JSON.parse(String(data)) as { readonly id: number };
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
  const outbox = new ServiceOutbox(store, "a", {
    async send(request) {
      sent.push(JSON.parse(request).content);
      return { ok: true, rev: 1, data: {} };
    },
    changed: () => undefined,
    refused: () => undefined,
  });
  const run = store.run.bind(store);
  let isFull = true;
  vi.spyOn(store, "run").mockImplementation((sql, ...values) => {
    if (isFull && sql.startsWith("DELETE")) throw new Error("SQLITE_FULL");
    return run(sql, ...values);
  });
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  await outbox.post({ convStreamId: "group:a", workspaceId: "w", content: "One" });
  isFull = false;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(sent).toEqual(["One", "One"]);
  expect(store.all("SELECT id FROM posts")).toEqual([]);
  outbox.close();
});

test("a refused message outlives the application until it is back in a draft", async () => {
  const store = openStore();
  onTestFinished(() => store.close());
  const seen = { get: () => undefined, keep: () => undefined } as unknown as SeenAnswers;
  const begin = () => {
    account.close();
    account = new ServiceAccount(account.row, { store, seen, ...watch });
  };
  store.run(
    `INSERT INTO service_accounts (key, origin, user_id, token, added_at)
     VALUES ('a', ?, 'a', 't', 1)`,
    account.row.origin,
  );
  begin();
  service.on("connection", (socket) =>
    socket.on("message", (said) => {
      const { id } = JSON.parse(String(said)) as { readonly id: number | null };
      const value = JSON.stringify({ ok: false, error: { category: "quota", code: "too_many" } });
      if (id !== null) socket.send(JSON.stringify({ kind: "answer", id, value }));
    }),
  );
  account.link.connect();
  await connected();
  const place = { workspaceId: "w", convStreamId: "session:a" };
  const send = (messageId: string, comesBack = {}) =>
    account.command("{}", "conv.sendMessage", { ...place, messageId, content: "Hi", ...comesBack });
  const waiting = () => store.all("SELECT id, error IS NOT NULL AS isRefused FROM posts");
  expect(await send("n")).toContain("too_many");
  expect(waiting()).toEqual([]);
  expect(await send("m", { comesBack: true })).toContain("too_many");
  begin();
  expect(waiting()).toEqual([{ id: "m", isRefused: 1 }]);
  const draft = { ...place, text: "Hi", entities: [], takenBack: ["m"] };
  await account.command("{}", "conv.saveDraft", draft);
  expect(waiting()).toEqual([]);
});

test("a file that waited goes once, when its person still wants it, and while there is a place for it", async () => {
  const store = openStore();
  onTestFinished(() => store.close());
  vi.spyOn(console, "warn").mockReturnValue();
  const seen = { get: () => undefined, keep: () => undefined, about: () => [] };
  store.run(
    `INSERT INTO service_accounts (key, origin, user_id, token, added_at)
     VALUES ('a', ?, 'a', 't', 1)`,
    account.row.origin,
  );
  account.close();
  account = new ServiceAccount(account.row, {
    store,
    seen: { ...seen, dropConversation: dropped } as unknown as SeenAnswers,
    ...watch,
  });
  const place = { workspaceId: "w", convStreamId: "group:a" };
  const files = ["one", "two", "three"].map((name) => ({ name, data: "QQ==" }));
  const attached = await account.command("{}", "conv.stageAttachment", { ...place, files });
  const [one, two] = (JSON.parse(attached).data as { local_id: string }[]).map((file) => ({
    ...place,
    localId: file.local_id,
  }));

  // The service was told of it before the application ended.
  store.run("UPDATE waiting_files SET service_name = 'known' WHERE name = 'three'");

  const heard: { readonly id: number; readonly said: string }[] = [];
  service.on("connection", (socket) =>
    socket.on("message", (data) => {
      const said = String(data);
      if (/conv\.(?:stage|cancel|getDraft)/.test(said))
        heard.push({ id: JSON.parse(said).id, said });
    }),
  );
  account.link.connect();
  const socket = await connected();
  const next = async (words: string, result: object) => {
    await vi.waitFor(() => expect(heard[0]?.said).toContain(words));
    const { id } = heard.shift() ?? {};
    socket.send(JSON.stringify({ kind: "answer", id, value: JSON.stringify(result) }));
  };
  const full = { ok: false, error: { category: "quota", code: "too_many_attachments" } };
  await next('one\\"', full);
  await vi.waitFor(() => expect(heard[0]?.said).toContain('two\\"'));
  await account.command("{}", "conv.retryStagedAttachment", one ?? {});
  await account.command("{}", "conv.cancelStagedAttachment", two ?? {});
  const facts = { name: "one", mime_type: "", size_bytes: 1, status: "uploading" };
  await next("conv.stageAttachment", {
    ok: true,
    rev: 1,
    data: [{ local_id: "theirs", ...facts }],
  });
  await next('theirs\\"', { ok: true, rev: 1, data: {} });
  await next('one\\"', full);
  // Another computer has sent it since, or taken it out.
  await next("conv.getDraft", { ok: true, rev: 1, data: { draft: null, staged: [] } });
  const left = () => store.all("SELECT name, status FROM waiting_files");
  await vi.waitFor(() => expect(left()).toEqual([{ name: "one", status: "failed" }]));
  const draft = account.query("{}", "conv.getDraft", JSON.stringify(place));
  await next("conv.getDraft", { ok: false, error: { category: "not_found", code: "not_found" } });
  await draft;
  expect(left()).toEqual([]);
});
