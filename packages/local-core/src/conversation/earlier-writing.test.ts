// What people were writing when the application was updated, in a store as the version before left it.

import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { ChatSnapshot } from "@orvane/protocol/records/conversation";
import { expect, onTestFinished, test } from "vitest";
import { schemaSteps } from "../store/schema.ts";
import { Store } from "../store/store.ts";
import { TestCore } from "../test-core.ts";

/**
 * The old store gets the schema steps at indexes 0 to 48. The count runs from the front of the
 * list, so steps added at its end leave this store as it is, while one put in among the first 49
 * would change it.
 */
const STEPS_BEFORE = 49;

/**
 * A file's key stands both in its row and as its name on disk, so both are made here: key("a")
 * gives aaaaaaaa-1111-1111-1111-111111111111.
 */
const key = (digit: string) => `${digit.repeat(8)}-1111-1111-1111-111111111111`;

/**
 * Fills a new folder and gives its path, for a core to open afterwards. The inserts name the
 * columns of the older tables, such as account_id in drafts where the present code reads
 * account_key, so they only fit a store opened with the shortened steps.
 */
function storeFromBefore(): string {
  const folder = mkdtempSync(join(tmpdir(), "orvane-core-"));
  const steps = schemaSteps.slice(0, STEPS_BEFORE);
  const store = Store.open(folder, { steps, mend: () => undefined });
  const words = (text: string) =>
    JSON.stringify({ text, entities: [], quote: null, reply_to: null });
  const place = { workspaceId: "w", convStreamId: "session:there" };
  const data = Buffer.from("A picture").toString("base64");
  store.run("INSERT INTO accounts (id, email, name, created_at) VALUES ('ann', 'a@x.y', 'Ann', 1)");
  store.run(
    "INSERT INTO sign_ins (handle, account_id, device, started_at, seen_at) VALUES ('s', 'ann', 'd', 1, 1)",
  );
  store.run("INSERT INTO state VALUES ('active_account', 'ann')");
  store.run("INSERT INTO workspaces (id, name, created_at) VALUES ('w', 'W', 1)");
  store.run(
    "INSERT INTO members (workspace_id, account_id, role, created_at) VALUES ('w', 'ann', 'owner', 1)",
  );
  store.run(
    `INSERT INTO agents (id, workspace_id, callsign, tagline, description, script, created_at)
     VALUES ('g', 'w', 'Fern', '', '', 'guide', 1)`,
  );
  store.run(
    `INSERT INTO conversations (id, workspace_id, kind, owner_id, agent_id, last_activity_at)
     VALUES ('session:a', 'w', 'session', 'ann', 'g', 1)`,
  );
  store.run(
    "INSERT INTO drafts (account_id, conversation_id, stream_id, draft) VALUES ('ann', 'session:a', 'session:a', ?)",
    words("Half a"),
  );
  // Words typed ahead lie under two kinds of keys and in two shapes, words and content.text. Both
  // belong to session:a and have to come up as drafts there, "With a film" first, although its
  // last number is the lower one.
  store.run(
    `INSERT INTO typed_texts VALUES ('ann', 'typed ahead/2-x/w session:a', '{"words":"And then"}', 2),
       ('ann', 'leaving/page/w session:a', '{"content":{"text":"With a film"}}', 1)`,
  );
  mkdirSync(join(folder, "files"));
  // Each file needs a row and its bytes on disk. The first goes beside the draft, the second with
  // the refused message. "Oaks" is 4 bytes long, as the rows say.
  for (const file of [key("a"), key("b")]) {
    writeFileSync(join(folder, "files", file), "Oaks");
    store.run(
      `INSERT INTO files (key, workspace_id, conversation_id, account_id, name, mime_type, size, created_at)
       VALUES (?, 'w', 'session:a', 'ann', 'oaks.txt', 'text/plain', 4, 1)`,
      file,
    );
  }
  store.run(
    `INSERT INTO staged_files (local_id, account_id, conversation_id, stream_id, name, mime_type, size, status, file_key)
     VALUES ('l', 'ann', 'session:a', 'session:a', 'oaks.txt', 'text/plain', 4, 'ready', ?)`,
    key("a"),
  );
  // The error makes this a refused message rather than one still on its way. It names its file by
  // key alone, through fileKeys.
  store.run(
    "INSERT INTO outbox VALUES ('m', 'ann', 'session:a', 'session:a', ?, '{\"code\":\"disk_full\"}', 1)",
    JSON.stringify({ content: "Refused", entities: [], replyTo: null, fileKeys: [key("b")] }),
  );
  // The same at a service, which can't be reached.
  store.run(
    `INSERT INTO service_accounts (key, origin, user_id, token, shell, added_at)
     VALUES ('ann@there', 'http://127.0.0.1:9', 'ann', 't', '{"workspaces":[{"id":"w"}]}', 1)`,
  );
  store.run(
    "INSERT INTO typed_texts VALUES ('ann@there', 'draft/session:there', ?, 1)",
    JSON.stringify({ args: { ...place, text: "From a train", entities: [] }, known: [""] }),
  );
  // The request carries the file itself as base64. "A picture" has 9 bytes, which is the size
  // given here and the length the test expects at its end.
  store.run(
    `INSERT INTO waiting_files (local_id, account_key, stream_id, name, mime_type, size_bytes, request)
     VALUES ('f', 'ann@there', 'session:there', 'shot.png', 'image/png', 9, ?)`,
    JSON.stringify({ ...place, files: [{ name: "shot.png", mimeType: "image/png", data }] }),
  );
  // The core opens the same folder next, so this store has to let go of it first.
  store.close();
  return folder;
}

test("drafts, files and refused messages of the version before are there after an update", async () => {
  const core = new TestCore(storeFromBefore());
  onTestFinished(() => core.discard());
  const place = { workspaceId: "w", convStreamId: "session:a" };
  const draft = await core.get("conv.getDraft", place);
  expect(draft).toMatchObject({
    draft: { text: "Half a" },
    staged: [{ name: "oaks.txt", status: "ready", attachment_id: key("a") }],
  });
  // Read twice, since the retry below has to move the message from the outbox into the
  // conversation.
  const open = () => core.get<ChatSnapshot>("conv.open", place);
  expect((await open()).outbox).toMatchObject([
    { content: "Refused", status: "failed", attachments_preview: [{ name: "oaks.txt" }] },
  ]);
  // The retry has to find the file through the key that the old outbox row kept: the message then
  // holds its text as the first block and the file as the second.
  await core.run("conv.retryOutbox", { workspaceId: "w", localId: "m" });
  const { messages, outbox } = await open();
  expect(outbox).toEqual([]);
  expect(messages[0]?.blocks).toMatchObject([{ text: "Refused" }, { name: "oaks.txt" }]);
  for (const file of [key("a"), key("b")])
    expect((await core.core.fetchMedia(null, `/_media/files/${file}`, null)).status).toBe(200);
  // It is replaced by what is written now, and doesn't come up again. What was typed ahead does.
  const { version: replaces } = draft.draft ?? {};
  await core.run("conv.saveDraft", { ...place, text: "Half an oak", entities: [], replaces });
  // In each round the first save empties this computer's own words, so that the next of the others
  // comes up. The second save names that version in replaces, which drops it. After two rounds
  // nothing is left, and the third finds no draft.
  for (const ahead of ["With a film", "And then", undefined]) {
    await core.run("conv.saveDraft", { ...place, text: "", entities: [] });
    const { draft: next } = await core.get("conv.getDraft", place);
    expect(next?.text).toBe(ahead);
    await core.run("conv.saveDraft", { ...place, text: "", entities: [], replaces: next?.version });
  }

  // From here on everything is asked for the account at the service, whose draft and file lay in
  // other tables than Ann's.
  await core.run("auth.useAccount", { accountKey: "ann@there" });
  const there = () =>
    core.get("conv.getDraft", { workspaceId: "w", convStreamId: "session:there" });
  // The waiting file needn't be ready as soon as the account is chosen, so its address is read
  // only after this.
  await core.until(async () => (await there()).staged[0]?.status === "ready");
  const { draft: kept, staged } = await there();
  expect(kept?.text).toBe("From a train");
  const shot = await core.core.fetchMedia(
    null,
    staged[0]?.preview_url?.replace("/api/app/", "/_media/") ?? "",
    null,
  );
  expect(shot).toMatchObject({ status: 200, contentLength: 9 });
  // The draft and the file haven't reached the service, so they still have to count as unsent.
  expect(await core.get("auth.hasUnsent")).toBe(true);
});
