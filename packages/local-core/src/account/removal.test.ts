/*
 * Fills a store in a temporary folder with one person's account, conversations, groups and
 * belongings, removes the account, and reads the tables to see what is left. Ben stays as the
 * person she shared things with, so her row is emptied instead of deleted.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { Store } from "../store/store.ts";
import { removeAccount } from "./removal.ts";

test("of somebody who leaves, others keep what was written to them, and no more", () => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-removal-"));
  const store = Store.open(folder);
  // The groups cover the cases of removeOwnGroups. "own" holds just Ann and an agent, and "two"
  // has Ben as well. "left" and "gone" have no other person in them, but Eve, who wrote in "left",
  // has an account that isn't gone, while "zoe" has no row in accounts.
  for (const sql of [
    // A later version may know more of people.
    "ALTER TABLE accounts ADD COLUMN pronouns TEXT",
    "INSERT INTO accounts (id, email, name, created_at) VALUES ('ben', 'b@x.y', 'Ben', 1), ('eve', 'e@x.y', 'Eve', 1)",
    `INSERT INTO accounts (id, email, name, created_at, invited_by, time_zone, pronouns)
     VALUES ('ann', 'a@x.y', 'Ann', 2, 'ben', 'Asia/Seoul', 'she')`,
    "INSERT INTO workspaces (id, name, created_at) VALUES ('w', 'W', 1)",
    `INSERT INTO conversations (id, workspace_id, kind, owner_id, peer_id, last_activity_at)
     VALUES ('direct:d', 'w', 'direct', 'ann', 'ben', 1)`,
    `INSERT INTO messages
       (seq, id, conversation_id, author_kind, author_id, author_name, created_at, body, plain_text)
     VALUES (1, 'm', 'direct:d', 'user', 'ann', 'Ann', 1, '{"content":"Hi"}', 'Hi')`,
    "INSERT INTO tool_uses VALUES (1, 'ann', 'her letters')",
    `INSERT INTO members (workspace_id, account_id, role, created_at)
     VALUES ('w', 'ben', 'owner', 1), ('w', 'ann', 'member', 2)`,
    `INSERT INTO groups (id, workspace_id, name, visibility, created_by, created_at)
     VALUES ('own', 'w', 'My health', 'private', 'ann', 1), ('all', 'w', 'All', 'public', 'ann', 1),
       ('two', 'w', 'Two of us', 'private', 'ann', 1), ('left', 'w', 'Eve left', 'private', 'ann', 1),
       ('gone', 'w', 'Zoe is gone', 'private', 'ann', 1)`,
    `INSERT INTO group_members VALUES (1, 'own', 'user', 'ann'), (2, 'own', 'agent', 'wren'),
       (3, 'two', 'user', 'ann'), (4, 'two', 'user', 'ben'), (5, 'left', 'user', 'ann'),
       (6, 'gone', 'user', 'ann')`,
    `INSERT INTO conversations (id, workspace_id, kind, group_id, last_activity_at)
     SELECT 'group:' || id, 'w', 'group', id, 1 FROM groups`,
    `INSERT INTO messages
       (seq, id, conversation_id, author_kind, author_id, author_name, created_at, body, plain_text)
     VALUES (2, 'o', 'group:own', 'user', 'ann', 'Ann', 1, '{"content":"Ow"}', 'Ow'),
       (3, 'e', 'group:left', 'user', 'eve', 'Eve', 1, '{"content":"Bye"}', 'Bye'),
       (4, 'z', 'group:gone', 'user', 'zoe', '', 1, '{"content":"Ours"}', 'Ours')`,
    "INSERT INTO computer_access VALUES ('ann', 'all'), ('ben', 'read')",
  ])
    store.run(sql);
  removeAccount(store, "ann");
  // The direct conversation with Ben makes isShared true, so forgetPerson runs. It reads the
  // column names from the table itself, which is why the added "pronouns" is cleared too. A new
  // column of accounts has to be added here with its default, or toEqual fails.
  expect(store.get("SELECT * FROM accounts WHERE id = 'ann'")).toEqual({
    id: "ann",
    name: "",
    email: "gone:ann",
    created_at: 2,
    invited_by: "ben",
    gone_at: expect.any(Number),
    avatar_url: null,
    time_zone: null,
    locale: null,
    has_chosen_locale: 0,
    locale_chosen_at: 0,
    last_sign_in: null,
    pronouns: null,
  });
  // "Hi" stays because Ben, its other side, has no gone_at. "Ow" and "Ours" went with their
  // groups.
  expect(store.values("SELECT plain_text FROM messages")).toEqual(["Hi", "Bye", ""]);
  // Nothing in removal.ts names this table: removeBelongings collects tables by their foreign keys
  // to accounts.
  expect(store.values("SELECT uses FROM tool_uses")).toEqual([]);
  expect(store.values("SELECT id FROM groups ORDER BY id")).toEqual(["all", "left", "two"]);
  // It went to the workspace's owner.
  const heir = "SELECT person_id FROM group_members WHERE group_id = 'left'";
  expect(store.values(heir)).toEqual(["ben"]);
  // Ben's row shows that rows go by their owner and the table isn't emptied.
  expect(store.values("SELECT account_id FROM computer_access")).toEqual(["ben"]);
  // Closed before the folder goes, since Windows refuses to delete files that are still open.
  store.close();
  rmSync(folder, { recursive: true });
});
