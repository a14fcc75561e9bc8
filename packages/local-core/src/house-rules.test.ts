import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { isOfHouse } from "./house-rules.ts";
import { schemaSteps } from "./store/schema.ts";
import { Store } from "./store/store.ts";

test("workspaces that guests of a service once made are told from its own", () => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-rules-"));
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

  const store = Store.open(folder);
  const own = ["first", "second", "guests"].map((id) => isOfHouse(store, id));
  expect(own).toEqual([true, true, false]);
  expect(store.values("SELECT id FROM invites WHERE revoked_at IS NULL")).toEqual(["i"]);
  store.close();
  rmSync(folder, { recursive: true });
});
