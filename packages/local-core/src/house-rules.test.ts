/*
 * Runs the house rules against real stores, each in a temporary folder that is removed at the end.
 * One test fills a store that stops short of the newer schema and opens it again in full, so that
 * the remaining steps have old rows to judge. The other fills a store with agents and asks whether
 * there is room for one more.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { CoreFailureError } from "./failure.ts";
import { isOfHouse, requireRoomFor } from "./house-rules.ts";
import { schemaSteps } from "./store/schema.ts";
import { Store } from "./store/store.ts";

test("workspaces that guests of a service once made are told from its own", () => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-rules-"));
  // Everything before the first step that mentions the column: the older store ends there and
  // knows no is_outside yet.
  const last = schemaSteps.findIndex((step) => step.includes("is_outside"));
  const older = Store.open(folder, { steps: schemaSteps.slice(0, last), mend: () => undefined });
  const people = ["ann", "ben"];
  for (const [at, id] of people.entries())
    older.run(
      "INSERT INTO accounts (id, email, name, created_at) VALUES (?, ?, ?, ?)",
      id,
      id,
      id,
      at,
    );
  // All three are made at 5. Ben joined by Ann's invitation at 1, so his workspace is the one made
  // by a guest.
  for (const [id, makerId] of [
    ["first", "ann"],
    ["second", "ann"],
    ["guests", "ben"],
  ] as const) {
    older.run("INSERT INTO workspaces (id, name, created_at) VALUES (?, '', 5)", id);
    older.run("INSERT INTO members VALUES (?, ?, 'owner', NULL, 5)", id, makerId);
  }
  older.run(
    `INSERT INTO invites (id, workspace_id, code, created_by, created_at)
     VALUES ('i', 'first', 'c', 'ann', 0), ('j', 'guests', 'd', 'ben', 0)`,
  );
  older.run("INSERT INTO invite_joins VALUES ('i', 'ben', 1)");
  older.run(
    `INSERT INTO sign_ins (handle, account_id, device, started_at, seen_at, secret)
     VALUES ('s', 'ann', '', 0, 0, 'x')`,
  );
  older.close();

  // Opened without a list of steps, the store catches up on those that were held back.
  const store = Store.open(folder);
  const own = ["first", "second", "guests"].map((id) => isOfHouse(store, id));
  expect(own).toEqual([true, true, false]);
  // Ben's invitation, j, is revoked on the way, and Ann's stays open.
  expect(store.values("SELECT id FROM invites WHERE revoked_at IS NULL")).toEqual(["i"]);
  store.close();
  rmSync(folder, { recursive: true });
});

// The pairs are active and archived agents. An active one weighs 1 and an archived one 0.1,
// against a limit of 100: 99 and 1 come to 99.1 and pass, while 0 and 1000 come to 100 and are
// refused.
test.each([
  ["as many as one person may have leave no room", [100, 0], "agent_limit_reached"],
  ["an archived one makes room for another", [99, 1], undefined],
  ["archived ones make no room without end", [0, 1000], "agent_limit_reached"],
])("of agents, %s", (_name, made, refusal) => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-rules-"));
  const store = Store.open(folder);
  store.run("INSERT INTO workspaces (id, name, created_at) VALUES ('w', '', 0)");
  // The place in the pair serves as the time of archiving: nullif turns 0 into NULL, which is
  // active, and 1 stays as a time.
  for (const [archivedAt, count] of made.entries())
    store.run(
      `WITH RECURSIVE made(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM made LIMIT @count)
       INSERT INTO agents (id, workspace_id, callsign, tagline, description, script, created_by,
         created_at, archived_at)
       SELECT hex(randomblob(9)), 'w', n, '', '', '', 'ann', 0, nullif(@archivedAt, 0) FROM made WHERE @count > 0`,
      { archivedAt, count },
    );
  let refused: unknown;
  try {
    requireRoomFor({ config: { isShared: true }, store }, "agents", "ann");
  } catch (error) {
    refused = error;
  }
  // Where nothing was thrown, the code is undefined, which is what the passing case expects.
  expect((refused as CoreFailureError | undefined)?.failure.code).toBe(refusal);
  store.close();
  rmSync(folder, { recursive: true });
});
