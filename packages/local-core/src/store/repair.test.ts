// A store as the first version left it: opened by this one, and then damaged.

import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { gunzipSync } from "node:zlib";
import type { ChatSnapshot, GroupSnapshot } from "@orvane/protocol/records/conversation";
import type { GroupInboxRow } from "@orvane/protocol/records/inbox";
import type { StoreLoss } from "@orvane/protocol/records/workspace";
import Database from "better-sqlite3";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createCore } from "../index.ts";
import { TestCore } from "../test-core.ts";
import { checkLater } from "./check-later.ts";
import { Store } from "./store.ts";

const fixture = join(import.meta.dirname, "fixtures", "store-1.db.gz");
let folder: string;
let path: string;
// Each test gets a folder and an unpacked store of its own, so no damage reaches the next test.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvane-repair-"));
  path = join(folder, "core.db");
  writeFileSync(path, gunzipSync(readFileSync(fixture)));
});
// Runs after a failed test too, and so gives console.error back to the tests that don't silence
// it.
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

test("a store of the first version opens, with all that was in it", async () => {
  const core = new TestCore(folder);
  const { active_workspace_id: workspaceId } = await core.get("workspace.getShell");
  const { rows, draft_previews } = await core.get("inbox.open", { workspaceId });
  expect(rows.map(({ kind }) => kind)).toEqual([
    "session",
    "group",
    "session",
    "session",
    "session",
  ]);
  expect(rows[0]).toMatchObject({ preview: "And another" });
  const group = rows.find((row): row is GroupInboxRow => row.kind === "group");
  const place = { workspaceId, convStreamId: `group:${group?.group_id}` };
  expect(draft_previews).toEqual({ [place.convStreamId]: "Not sent yet" });
  expect((await core.get("conv.getDraft", place)).draft?.text).toBe("Not sent yet");
  const { messages } = await core.get<GroupSnapshot>("conv.open", place);
  expect(messages.at(-1)).toMatchObject({ reply_count: 2, reactions: [{ emoji: "👍" }] });
  const tasks = await core.call("GET", "/api/app/scheduled-tasks");
  expect(tasks.tasks).toMatchObject([{ title: "water the plants", enabled: true }]);
  // Its messages are made ready for the search in the meantime.
  await core.until(async () => {
    const asked = { workspaceId, query: "Nobody answered" };
    return (await core.get("search.queryLocal", asked)).length === 1;
  });
  // Two questions waited. That version kept no answers.
  const asked = rows[0]?.kind === "session" ? `session:${rows[0].session_id}` : "";
  // Asks anew each time, as the message that closes the waiting question comes only after the
  // start.
  const last = async () =>
    (
      await core.get<ChatSnapshot>("conv.open", { workspaceId, convStreamId: asked })
    ).messages.slice(-2);
  // With fewer than two messages there is no second one, and the wait simply goes on.
  await core.until(async () => (await last())[1]?.author === "agent");
  expect(await last()).toMatchObject([
    { author: "human" },
    { blocks: [{ key: "turn_error", code: "interrupted" }] },
  ]);
  await core.core.shutdown();
});

/**
 * One row of SQLite's dbstat table, which has one for each page. Rows is its number of cells,
 * which are whole table rows only on the leaf of a table.
 */
interface PageFacts {
  readonly name: string;
  readonly page: number;
  readonly kind: "leaf" | "internal" | "overflow";
  readonly rows: number;
}

// Damages one page at a time and compares what the repaired store holds with what that page can
// have cost.
test("whichever page is damaged, only what stood on it is lost", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const sound = Store.open(folder);
  // One mention for each message, so that the number of mentions shows whether those of lost
  // messages go with them.
  sound.run("INSERT INTO mentions SELECT seq, 'somebody' FROM messages");
  const rowsOf = (store: Store, table: string) =>
    store.value<number>(`SELECT count(*) FROM ${table}`) ?? 0;
  const all = rowsOf(sound, "messages");
  sound.close();
  // Taken once the store is closed. Both files are written back for each page, so that neither the
  // damage nor the repair of one round counts in the next.
  const whole = readFileSync(path);
  const spare = readFileSync(`${path}-spare`);
  const reader = new Database(path, { readonly: true });
  const pages = reader
    .prepare("SELECT name, pageno AS page, pagetype AS kind, ncell AS rows FROM dbstat")
    .all() as PageFacts[];
  const size = reader.pragma("page_size", { simple: true }) as number;
  reader.close();
  for (const { name, page, kind, rows } of pages) {
    // Pages are counted from 1: with a size of 4096, page 3 takes the bytes from 8192 up to 12288.
    // Even pages become zeros and odd ones noise, so both an empty and a senseless page are met.
    const damaged = Buffer.from(whole).fill(
      page % 2 === 0 ? 0 : 0xa7,
      (page - 1) * size,
      page * size,
    );
    writeFileSync(path, damaged);
    writeFileSync(`${path}-spare`, spare);
    writeFileSync(`${path}-damaged`, "");
    const store = Store.open(folder);
    // A leaf of the messages costs the rows on it, 12 cells being 12 messages. An internal page
    // only leads to others and costs none, and an overflow page continues a single row and costs
    // one. Pages of indexes and other tables cost no message.
    const lost = name !== "messages" || kind === "internal" ? 0 : kind === "leaf" ? rows : 1;
    const state = (key: string) =>
      store.value<string>("SELECT value FROM state WHERE key = ?", key);
    const { messages, path: aside } = JSON.parse(state("store_loss") ?? "") as StoreLoss;
    // Name and page stand on both sides only so that a failure tells which page it was. Mentions
    // are expected to be empty after damage to any page of their own table, while the messages
    // stay complete.
    expect({
      name,
      page,
      found: rowsOf(store, "messages"),
      mentions: rowsOf(store, "mentions"),
      messages,
      account: store.value("SELECT name FROM accounts WHERE id = ?", state("active_account") ?? ""),
    }).toEqual({
      name,
      page,
      found: all - lost,
      mentions: name === "mentions" ? 0 : all - lost,
      messages: lost,
      account: "Mo Berg",
    });
    // The file set aside must be the damaged one byte for byte, so the repair may read it but not
    // write to it.
    expect(readFileSync(aside).equals(damaged)).toBe(true);
    store.close();
  }
});

test.each([
  ["half of the file is missing", (bytes: Buffer) => bytes.subarray(0, bytes.length / 2)],
  ["nothing of it makes sense", (bytes: Buffer) => bytes.fill("this is no store ")],
])("a store opens, and the old file stays, when %s", (_name, damage) => {
  vi.spyOn(console, "error").mockReturnValue();
  // The version that wrote this kept no spare copy.
  writeFileSync(path, damage(readFileSync(path)));
  const store = Store.open(folder);
  expect(store.value("PRAGMA quick_check")).toBe("ok");
  // A quick check doesn't look at foreign keys, so rows that point to nothing need this second
  // look.
  expect(store.value("SELECT count(*) FROM pragma_foreign_key_check")).toBe(0);
  expect(readdirSync(folder).filter((name) => name.includes(".damaged-"))).toHaveLength(1);
  store.close();
});

test.each([
  ["without a byte", () => writeFileSync(path, "")],
  ["missing", () => rmSync(path)],
  ["full of nonsense", () => writeFileSync(path, "this is no store ".repeat(9999))],
])("a store that a power cut left %s comes back from its spare copy", (_name, cutOff) => {
  vi.spyOn(console, "error").mockReturnValue();
  // The fixture comes without a spare copy. Opening and closing it once leaves one, and only then
  // may the store itself be cut off.
  Store.open(folder).close();
  cutOff();
  const store = Store.open(folder);
  const account = "SELECT name FROM accounts JOIN state ON value = id WHERE key = 'active_account'";
  expect(store.value(account)).toBe("Mo Berg");
  expect(store.value("SELECT count(*) FROM agents")).toBeGreaterThan(0);
  const loss = store.value<string>("SELECT value FROM state WHERE key = 'store_loss'") ?? "";
  // Nothing was left to count the lost messages by, so the loss says null here and not a number.
  expect(JSON.parse(loss)).toMatchObject({ messages: null });
  store.close();
});

test.each([
  "UPDATE groups SET workspace_id = 'x'",
  "UPDATE accounts SET id = 'x'",
  "UPDATE state SET value = 'x'",
  "UPDATE agents SET id = id || 'x'",
])("a few wrong letters cost nobody their messages: %s", (damage) => {
  vi.spyOn(console, "error").mockReturnValue();
  const before = Store.open(folder);
  const all = before.value("SELECT count(*) FROM messages");
  before.close();
  const damaged = new Database(path);
  // With foreign keys on, SQLite would refuse changes that leave other rows pointing to an id that
  // is gone, and that is the very damage wanted here.
  damaged.pragma("foreign_keys = OFF");
  damaged.exec(damage);
  damaged.close();
  writeFileSync(`${path}-damaged`, "");
  const store = Store.open(folder);
  expect(store.value("SELECT count(*) FROM messages")).toBe(all);
  const signedIn = "SELECT value FROM state WHERE key = 'active_account'";
  // Found by way of the state, so both the id kept there and the account it names have to fit
  // together again.
  expect(store.value(`SELECT name FROM accounts WHERE id = (${signedIn})`)).toBe("Mo Berg");
  store.close();
});

test("an account at a service stays in use, and is found where no other is left", () => {
  vi.spyOn(console, "error").mockReturnValue();
  const before = Store.open(folder);
  before.run(
    "INSERT INTO service_accounts VALUES ('there', 'https://x.y', 'u', 't', NULL, 1, NULL)",
  );
  before.run("UPDATE state SET value = 'there' WHERE key = 'active_account'");
  before.close();
  // Changes the closed file, opens the store again and gives the account that is active
  // afterwards. The second call builds on what the first one left.
  const repaired = (change: string) => {
    const damaged = new Database(path);
    damaged.exec(change);
    damaged.close();
    writeFileSync(`${path}-damaged`, "");
    const store = Store.open(folder);
    const active = store.value("SELECT value FROM state WHERE key = 'active_account'");
    store.close();
    return active;
  };
  expect(repaired("SELECT 1")).toBe("there");
  // The sign-ins have to go as well. The mending takes the account seen last and counts one at a
  // service as seen at 0, so a remaining sign-in would come first.
  expect(repaired("DELETE FROM sign_ins; UPDATE state SET value = 'x'")).toBe("there");
});

test("damage that a start runs into is repaired by the same start", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  Store.open(folder).close();
  const reader = new Database(path, { readonly: true });
  // Any page of this table will do. Unlike in the tests above, no file beside the store announces
  // the damage, so the start has to run into it by itself.
  const page = reader.prepare("SELECT pageno FROM dbstat WHERE name = 'turns'").pluck().get();
  reader.close();
  // Reckons with pages of 4096 bytes: page n begins at (n - 1) * 4096.
  writeFileSync(path, readFileSync(path).fill(7, (Number(page) - 1) * 4096, Number(page) * 4096));
  const config = { v2DataDir: folder, stage: "dev", version: "1", build: 100, systemLanguages: [] };
  const core = await createCore(config);
  expect(core.activeAccount?.name).toBe("Mo Berg");
  expect(core.state("store_loss")).toBeDefined();
  await core.shutdown();
});

test("damage that nobody has met yet is found after a run that was cut off", async () => {
  const store = Store.open(folder);
  // Nothing reads the end of the file when it opens.
  store.run("INSERT INTO entry_codes VALUES ('x', ?, 0)", "x".repeat(4096 * 8));
  store.close();
  const bytes = readFileSync(path);
  writeFileSync(path, bytes.fill(7, bytes.length - 4096 * 3));
  const open = Store.open(folder);
  const found = vi.fn();
  // Set before the check begins, so that its finding can't come too early to be heard.
  open.onDamage = found;
  // No delay, where the check otherwise waits 30 seconds. It still runs in a thread of its own,
  // hence the wait for its answer.
  const stop = checkLater(open, 0);
  await vi.waitFor(() => expect(found).toHaveBeenCalledOnce());
  // Ends the thread before the folder is removed.
  stop();
  open.close();
});
