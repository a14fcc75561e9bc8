// A person with a model server on this machine, from the button to the next answer.

import { existsSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import {
  startTestModelServer,
  type TestModelServer,
} from "@orvane/model-servers/test-model-server";
import type { ChatSnapshot } from "@orvane/protocol/records/conversation";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { TestCore } from "../test-core.ts";

/**
 * Goes through the lending page the way a browser does: a visit is opened on a test core, its form
 * is posted over HTTP, and the HTML, models.json and the next chat answer are compared with what
 * was typed. A new core and a new model server stand behind each test, and the server asks for KEY
 * unless the test changes its limits. A page must be opened before anything can be lent, as the
 * visit in its address holds the keys typed there.
 */
const KEY = "sk-very-secret";
const WRONG = "sk-somebody-elses";

let core: TestCore;
let server: TestModelServer;
let file: string;
beforeEach(async () => {
  core = new TestCore();
  // Nothing writes this file at the start, so inFile throws ENOENT until a test writes it or a
  // server is lent.
  file = join(core.folder, "models.json");
  server = await startTestModelServer();
  server.limits = { key: KEY };
});
afterEach(async () => {
  await core.discard();
  await server.close();
});

/**
 * Each call begins a visit with its own address and its own store of typed keys, so two calls act
 * like two open tabs.
 */
const openPage = () => core.addressFor(() => core.run("host.openModelPage"));
/**
 * The status is dropped here: a refused form (422) and a lent model (200) both come back as HTML
 * to search.
 */
const submit = async (page: string, fields: Record<string, string>) =>
  (await fetch(page, { method: "POST", body: new URLSearchParams(fields) })).text();
/**
 * What is in `more` comes last and wins, so a test names just the field that differs from a form
 * that would be accepted.
 */
const lend = (page: string, more: Record<string, string> = {}) =>
  submit(page, { service: "own", address: server.url, key: KEY, ...more });
const keyOf = async (name: string) => {
  const accounts = await core.get("auth.getAccounts");
  return accounts.find((one) => one.name === name)?.account_key;
};
const inFile = () => JSON.parse(readFileSync(file, "utf8"));
/**
 * The pattern relies on `name` standing before `value` in the same tag. An empty value and a
 * missing field both give "".
 */
const typedIn = (html: string, field: string) =>
  new RegExp(`name="${field}"[^>]* value="([^"]*)"`).exec(html)?.[1] ?? "";

test("a model that is lent on the page answers the next question, until it is taken back", async () => {
  const workspaceId = await core.signIn();
  const convStreamId = await core.session(workspaceId, "Milo");
  const ask = async () => {
    await core.send(workspaceId, convStreamId, "Hello");
    const chat = () => core.get<ChatSnapshot>("conv.open", { workspaceId, convStreamId });
    // The answer comes after the command returns. Without this wait, the last message could still
    // be the question.
    await core.until(async () => (await chat()).pending === null);
    return JSON.stringify((await chat()).messages.at(-1));
  };
  // The spy lets warnings through but records them, so that they can be searched for the key
  // below.
  const said = vi.spyOn(console, "warn");
  const page = await openPage();
  server.answers = [{ text: "I think." }];
  const lent = await lend(page, { address: new URL(server.url).host });
  expect(lent).toContain("Your teammates have a model");
  expect(lent).toContain("small");
  expect(await ask()).toContain("I think.");
  // Page, API answer and warnings are searched together, for the key without its "sk-", so a
  // shortened form would be found too.
  const shown = JSON.stringify([lent, await core.call("GET", "/api/app/models"), said.mock.calls]);
  expect(shown).not.toContain("very-secret");
  // No permission bit may be set for group or others: 0o600 gives 0 here, while 0o644 would give
  // 0o044.
  expect(statSync(file).mode & 0o077).toBe(0);
  const name = new URL(server.url).host;
  expect(await submit(page, { do: "take_back", name, url: server.url })).toContain("Taken back");
  expect(await ask()).not.toContain("I think.");
});

test("who has a new key for a server enters that alone, and is answered once more", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const workspaceId = await core.signIn();
  const convStreamId = await core.session(workspaceId, "Milo");
  const chat = () => core.get<ChatSnapshot>("conv.open", { workspaceId, convStreamId });
  const answered = () => core.until(async () => (await chat()).pending === null);
  // With no model in the list this is false too, so true means that a model is listed and marked.
  const isOut = async () => {
    const { models } = await core.call("GET", "/api/app/models");
    return models[0]?.is_out === true;
  };
  await lend(await openPage());
  expect(await isOut()).toBe(false);
  // The key changes on the server while the file still holds the old one. The refusal shows only
  // when a question is asked, as the list stays open to all.
  server.limits = { key: "sk-new", listsForAll: true };
  await core.send(workspaceId, convStreamId, "Hello");
  await answered();
  expect((await chat()).messages.at(-1)?.blocks.at(-1)).toMatchObject({
    code: "model_key_refused",
  });
  await core.until(isOut);
  const page = await openPage();
  const html = await (await fetch(page)).text();
  // Nothing was typed on this visit: the address is filled in from the file's server whose key was
  // refused.
  expect(typedIn(html, "address")).toBe(server.url);
  expect(await lend(page, { address: typedIn(html, "address"), key: "sk-new" })).toContain("works");
  expect(await isOut()).toBe(false);
  await core.run("conv.answerAgain", { workspaceId, convStreamId });
  await answered();
  expect(JSON.stringify((await chat()).messages)).not.toContain("turn_error");
  // The new key went into the entry that was there, as a second one for the same address would
  // make this 2.
  expect(inFile().servers).toHaveLength(1);
});

// Each row gives its name, the fields that differ from a good form, words of the message, and the
// field beside which they must stand.
test.each([
  ["a wrong key", { key: WRONG }, "accept this key", "key"],
  ["a key that was copied with its dots", { key: "sk-…cret" }, "accept this key", "key"],
  ["no address", { address: "models" }, "This is no address", "address"],
  ["a key in the place of the address", { address: WRONG }, "This is no address", "address"],
  ["an address beyond this computer", { address: "http://far.example/v1" }, "https://", "address"],
  ["an address where nobody answers", { address: "127.0.0.1:1" }, "No answer", "address"],
  ["no service", { service: "" }, "Choose a service first", "service"],
])("%s is told beside its field, and what was typed stays", async (_what, typed, told, field) => {
  const page = await openPage();
  const html = await lend(page, typed);
  // The match ends at the first closing div, which is the field's own, as a field holds no other.
  // Without a match, `beside` is "" and the next check fails.
  const [, beside = ""] = new RegExp(`<div class="field ${field}">(.*?)</div>`).exec(html) ?? [];
  expect(beside).toContain(told.replaceAll("'", "&#39;"));
  expect(beside).toContain('aria-invalid="true"');
  expect(typedIn(html, "address")).toBe({ address: server.url, ...typed }.address);
  expect(html).not.toContain({ key: KEY, ...typed }.key);
  // A form that was refused must not leave even an empty file behind.
  expect(() => inFile()).toThrow("ENOENT");
  // The field holds what stands for the key, on this visit alone.
  const key = typedIn(html, "key");
  expect(key).not.toBe("");
  const again = await lend(page, { key });
  expect(again).toContain("key" in typed ? "accept this key" : "have a model");
  expect(await lend(await openPage(), { key })).toContain("accept this key");
});

test("a key is tried where the list of models is open to everybody", async () => {
  // Reading the list proves nothing about the key here, so lending has to try the key itself.
  server.limits = { key: KEY, listsForAll: true };
  const page = await openPage();
  expect(await lend(page, { key: WRONG })).toContain("accept this key");
  expect(await lend(page)).toContain("have a model");
});

test("a server without models is none", async () => {
  const empty = await startTestModelServer([]);
  expect(await lend(await openPage(), { address: empty.url })).toContain("but no model");
  await empty.close();
});

test("what people wrote into the file stays, and the same server is lent once", async () => {
  // Prices and notes are nothing the form knows of; they are here to show that a write carries
  // them along.
  const prices = { small: { input: 3, output: 15 } };
  const far = { name: "far", url: "http://far.example/v1", note: "Ask Ben" };
  writeFileSync(file, JSON.stringify({ servers: [far], prices, note: "Ours" }));
  const [one, other] = [await openPage(), await openPage()];
  // Three forms at once, two of them from one visit, must end as one entry, with no write undoing
  // another.
  await Promise.all([lend(one), lend(other), lend(one)]);
  const lentBy = { lent_by: expect.any(String) };
  const ours = { name: new URL(server.url).host, url: server.url, key: KEY, ...lentBy };
  expect(inFile()).toEqual({ servers: [far, ours], prices, note: "Ours" });
  expect(await (await fetch(one)).text()).toContain("far");
  // This server was written by hand and is taken back from a page that never lent it: name and url
  // are enough.
  await submit(other, { do: "take_back", name: "far", url: far.url });
  expect(inFile()).toEqual({ servers: [ours], prices, note: "Ours" });

  // A file for a single server has no list.
  writeFileSync(file, JSON.stringify({ url: "https://far.example/v1", key: "far", prices }));
  await lend(one);
  // The single server's url and key move into the first entry of a new list, while prices stay at
  // the top.
  expect(inFile()).toEqual({
    servers: [{ url: "https://far.example/v1", key: "far" }, ours],
    prices,
  });
});

test.each(['{ "servers": [ }', "[]", '{ "servers": { "url": "https://far.example" } }'])(
  "a file that can't be understood is left alone, and the page says so: %s",
  async (text) => {
    vi.spyOn(console, "warn").mockReturnValue();
    writeFileSync(file, text);
    const page = await openPage();
    expect(await lend(page)).toContain("was left as it is");
    expect(readFileSync(file, "utf8")).toBe(text);
  },
);

test("a model program of this computer is named, and nobody else gets to the page", async () => {
  // This core is given the server's port and finds its model without any form being sent.
  const other = new TestCore(undefined, undefined, [server.port]);
  server.limits = {};
  const page = await other.addressFor(() => other.run("host.openModelPage"));
  expect(await (await fetch(page)).text()).toContain("ready for your teammates: small");
  // An address without a visit, with an unknown one and with one letter too many are all answered
  // as expired.
  const { origin } = new URL(page);
  for (const address of [`${origin}/models`, `${origin}/models?page=x`, `${page}x`])
    expect((await fetch(address, { method: "POST", body: "service=own" })).status).toBe(410);
  // Only Date is replaced, so network and timers go on as usual. The clock stands one millisecond
  // past ten minutes, when the visit has ended.
  vi.useFakeTimers({ now: Date.now() + 10 * 60_000 + 1, toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  expect((await fetch(page)).status).toBe(410);
  // The shared clean-up knows `core` alone, so this one is discarded here.
  await other.discard();
});

test("a page elsewhere can't lend a model, even if its maker knows the address", async () => {
  const page = await openPage();
  const body = new URLSearchParams({ service: "own", address: server.url, key: KEY });
  // Browsers set this header themselves and let no script change it; the test plays such a
  // browser.
  const headers = { "sec-fetch-site": "cross-site" };
  expect((await fetch(page, { method: "POST", body, headers })).status).toBe(403);
  expect(existsSync(file)).toBe(false);
});

test("whoever deletes their account pays for nobody else's answers", async () => {
  await core.signIn("a@x.y", "Ann");
  await lend(await openPage());
  await core.signIn("b@x.y", "Ben");
  // An entry without `lent_by` is added, which belongs to no account and has to outlive Ann's.
  writeFileSync(
    file,
    JSON.stringify({ servers: [...inFile().servers, { url: "https://x.y/v1" }] }),
  );
  // Ben signed in last, so Ann's account is chosen again before the deletion, which is for the
  // account in use.
  await core.run("auth.useAccount", { accountKey: await keyOf("Ann") });
  await core.call("DELETE", "/api/app/me");
  expect(inFile().servers).toEqual([{ url: "https://x.y/v1" }]);
});

test("who comes after somebody who lent a model reads where their words go, and gets none of a deleted account", async () => {
  const firstWords = async (workspaceId: string) => {
    const { rows } = await core.get("inbox.open", { workspaceId });
    // Rows of other kinds become empty lists and vanish, so `first` is the first session in the
    // inbox.
    const [first] = rows.flatMap((row) => (row.kind === "session" ? row.session_id : []));
    const convStreamId = `session:${first}`;
    const chat = await core.get<ChatSnapshot>("conv.open", { workspaceId, convStreamId });
    return JSON.stringify(chat.messages);
  };
  expect(await firstWords(await core.signIn("a@x.y", "Ann"))).not.toContain("goes to");
  writeFileSync(file, JSON.stringify({ url: "https://models.invalid/v1", key: KEY }));
  expect(await firstWords(await core.signIn("b@x.y", "Ben"))).toContain("goes to models.invalid");
  // One of two accounts goes, and the file written by hand stays. With the second deletion nobody
  // is left, and the file goes too.
  await core.call("DELETE", "/api/app/me");
  expect(readFileSync(file, "utf8")).toContain(KEY);
  await core.call("DELETE", "/api/app/me");
  expect(existsSync(file)).toBe(false);
  expect(core.core.models.isLent).toBe(false);
});
