// Whatever was deleted for good can't be read in any file either.

import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { gunzipSync } from "node:zlib";
import Database from "better-sqlite3";
import { afterEach, beforeEach, expect, test } from "vitest";
import { TestCore } from "../test-core.ts";
import { Store } from "./store.ts";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvane-deleted-"));
});
afterEach(() => rmSync(folder, { recursive: true }));

/**
 * Looks at the raw bytes of each file, in subfolders too, so words count as found even where no
 * query would give them any more, as in freed pages or a journal.
 */
const filesWith = (words: string) =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => join(parentPath, name))
    .filter((path) => readFileSync(path).includes(words));

test("a deleted conversation, memory and account leave no word in any file, and no way back", async () => {
  const core = new TestCore(folder);
  const workspaceId = await core.signIn("salamander@example.com");
  const { agents } = await core.get("agents.get", { workspaceId });
  const memory = `/api/app/agents/${agents[0]?.id}/resources/memory/plans.md`;
  await core.call("PUT", memory, { content: "Remember the chrysanthemums" });
  const said = await core.session(workspaceId);
  await core.send(workspaceId, said, "The hippopotamus sleeps");
  const other = await core.session(workspaceId);
  const draft = { text: "An unfinished rhododendron", entities: [] };
  await core.run("conv.saveDraft", { workspaceId, convStreamId: other, ...draft });
  // What updates and repairs have left.
  const former = join(folder, "core.db-form-1");
  const damaged = join(folder, "core.db.damaged-2026-01-01");
  // VACUUM INTO refuses a file that already has something in it. The second call below therefore
  // also needs the first two copies to be gone.
  const keepCopies = () => {
    for (const copy of [former, damaged]) core.core.store.run(`VACUUM INTO '${copy}'`);
  };
  const isNowhere = (words: string) => core.until(() => filesWith(words).length === 0);

  keepCopies();
  // More than two means both copies and at least one file besides, so the words are in the store's
  // own files before anything is deleted.
  expect(filesWith("hippopotamus").length).toBeGreaterThan(2);
  await core.call("DELETE", `/api/app/sessions/${said.replace("session:", "")}`);
  await isNowhere("hippopotamus");
  // The memory has to outlast the conversation. Otherwise the next wait would pass without its own
  // deletion having done anything.
  expect(filesWith("chrysanthemums")).not.toEqual([]);
  await core.call("DELETE", memory);
  await isNowhere("chrysanthemums");

  // New copies are made while the draft and the account still exist, so that deleting the account
  // has older files to clear as well.
  keepCopies();
  core.core.setState("store_loss", "{}");
  expect(filesWith("rhododendron").length).toBeGreaterThan(2);
  await core.call("DELETE", "/api/app/me");
  await isNowhere("rhododendron");
  await isNowhere("salamander");
  await core.core.shutdown();
});

test("what an older version has deleted is gone from the file once this one opens it", () => {
  const path = join(folder, "core.db");
  writeFileSync(
    path,
    gunzipSync(readFileSync(join(import.meta.dirname, "fixtures", "store-1.db.gz"))),
  );
  const old = new Database(path);
  old.exec("DELETE FROM messages WHERE plain_text = 'And another'");
  old.close();
  // Deleting a row only frees its place in the file, and the bytes stay until something overwrites
  // them. This shows that they are still there, so that their absence below is owed to the
  // opening.
  expect(filesWith("And another")).toEqual([path]);
  const store = Store.open(folder);
  store.close();
  expect(filesWith("And another")).toEqual([]);
});
