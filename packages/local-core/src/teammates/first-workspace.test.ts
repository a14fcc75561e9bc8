/*
 * Checks the example conversations that come with a new workspace: how their document arrives, and
 * how they get their titles. The first two tests sign in to a TestCore and look only at what its
 * calls give back. The third writes rows into a database of an earlier schema by hand, then opens
 * it again with all steps and reads what became of them.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { ChatSnapshot } from "@orvane/protocol/records/conversation";
import { expect, test } from "vitest";
import { schemaSteps } from "../store/schema.ts";
import { Store } from "../store/store.ts";
import { TestCore } from "../test-core.ts";

test("the document of an example comes later, and moves no conversation", async () => {
  const core = new TestCore();
  const workspaceId = await core.signIn();
  const rows = async () => (await core.get("inbox.open", { workspaceId })).rows;
  const sessions = (await rows()).flatMap((row) => (row.kind === "session" ? row.session_id : []));
  // The brief is the oldest example, so it stands last in the inbox. It is also the one whose
  // document is written later.
  const convStreamId = `session:${sessions.at(-1)}`;
  const lastBlock = async () => {
    const chat = await core.get<ChatSnapshot>("conv.open", { workspaceId, convStreamId });
    return chat.messages.at(-1)?.blocks.at(-1);
  };
  // Signing in doesn't wait for the document, so the last block may be something else at first.
  await core.until(async () => (await lastBlock())?.type === "attachment");
  expect(JSON.stringify(await lastBlock())).toContain("launch-brief.docx");
  // The same ids in the same order: completing a message must not count as new activity, or the
  // brief would rise to the top.
  const later = (await rows()).flatMap((row) => (row.kind === "session" ? row.session_id : []));
  expect(later).toEqual(sessions);
  await core.discard();
});

test("what somebody first writes in an example names it", async () => {
  const core = new TestCore();
  const workspaceId = await core.signIn();
  const topics = async () => (await core.get("conv.topics", { workspaceId })).sessions;
  const titles = async () => (await topics()).map(({ title }) => title);
  // The fourth title, that of the brief, is left out because it is the one about to change.
  const [welcome, week, page] = await titles();
  const brief = `session:${(await topics()).at(-1)?.id}`;
  await core.send(workspaceId, brief, "The **gala** costs\n900 euros");
  // A second message must leave the title alone, as only the first one names the example.
  await core.send(workspaceId, brief, "And the florist 300");
  // The brief goes from last to first because it was just written in. Its title has lost the
  // asterisks, and the line break has become a blank.
  expect(await titles()).toEqual(["The gala costs 900 euros", welcome, week, page]);
  await core.discard();
});

test("an update names examples by what was written in them before", () => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-examples-"));
  // Cutting the list at this step leaves out the step itself and all after it, so the older
  // database has no `is_example` yet.
  const last = schemaSteps.findIndex((step) => step.includes("ADD COLUMN is_example"));
  const older = Store.open(folder, { steps: schemaSteps.slice(0, last), mend: () => undefined });
  older.run("INSERT INTO accounts (id, email, name, created_at) VALUES ('ann', 'a@x.y', 'Ann', 9)");
  older.run("INSERT INTO workspaces (id, name, created_at) VALUES ('w', 'W', 9)");
  // The number in front becomes the time of the message, and the rest its text. 3 and 9 are no
  // later than the workspace, which was made at 9, while 20 and 21 come after it.
  const example = ["3 How did it go?", "9 Well"];
  const said = {
    used: [...example, "20 The florist\nwants 300", "21 Or 200"],
    unused: example,
    own: ["20 Our errand", "21 Thanks"],
  };
  for (const [id, messages] of Object.entries(said)) {
    older.run(
      `INSERT INTO conversations (id, workspace_id, kind, owner_id, title, last_activity_at)
       VALUES (?, 'w', 'session', 'ann', 'Title', 9)`,
      id,
    );
    for (const message of messages)
      older.run(
        `INSERT INTO messages (id, conversation_id, author_kind, author_name, created_at, body, plain_text)
         VALUES (?, ?, 'user', 'Ann', ?, '{}', ?)`,
        `${id} ${message}`,
        id,
        Number.parseInt(message, 10),
        message.slice(message.indexOf(" ") + 1),
      );
  }
  older.close();

  // Opened without a list of steps, the store brings the older database up to date.
  const store = Store.open(folder);
  // "used" takes its title from the message at 20, not from the one at 21, and is no example any
  // more. "own" has nothing from 9 or before, so it keeps its title although it was written in.
  expect(store.all("SELECT id, title, is_example FROM conversations ORDER BY id")).toEqual([
    { id: "own", title: "Title", is_example: 0 },
    { id: "unused", title: "Title", is_example: 1 },
    { id: "used", title: "The florist wants 300", is_example: 0 },
  ]);
  // Closed first, so that no open database stands in the way of removing the folder.
  store.close();
  rmSync(folder, { recursive: true });
});
