/*
 * Puts a real core through what people do with it, from signing in to recovering from a damaged
 * store. Each test gets a fresh `TestCore`, asks with `get`, acts with `run`, and compares the
 * answers and the events that the core has told. Answers of teammates, copies of files and some
 * events come later than the call that caused them, so tests wait with `until` before they look.
 * Signing in changes who is active for all calls after it, which is why the order of sign-ins
 * matters where two people appear.
 */
import {
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import type { AgentRecord } from "../../../apps/desktop/shared/records/agents.ts";
import type {
  ChatSnapshot,
  GroupSnapshot,
} from "../../../apps/desktop/shared/records/conversation.ts";
import type { DraftData, StagedAttachment } from "../../../apps/desktop/shared/records/drafts.ts";
import type { InboxSnapshot, SearchHit } from "../../../apps/desktop/shared/records/inbox.ts";
import { safeFileName } from "./files.ts";
import { TestCore } from "./test-core.ts";

/**
 * A variable, since the test of the damaged store puts a second core in its place; `afterEach`
 * then discards that one.
 */
let core: TestCore;
beforeEach(() => {
  core = new TestCore();
});
afterEach(() => core.discard());

/**
 * The session's id is made here, by the asking side, and the core answers with the address under
 * which the conversation is opened. The agent is found by its callsign among those the new
 * workspace came with.
 */
async function newSession(workspaceId: string, agentName = "Vave"): Promise<string> {
  const { agents } = await core.get<{ agents: AgentRecord[] }>("agents.get", { workspaceId });
  const agent = agents.find(({ callsign }) => callsign === agentName);
  const prepared = { workspaceId, sessionId: crypto.randomUUID(), agent };
  return (await core.run<{ convStreamId: string }>("conv.prepareSession", prepared)).convStreamId;
}

describe("signing in", () => {
  test("the browser's page opens a furnished workspace, and its link works once", async () => {
    const address = await core.signInAddress();
    expect(await (await fetch(address)).text()).toContain("Sign in to Orvane");
    // One letter too many makes it another link, and that is answered as gone.
    expect((await fetch(`${address}x`)).status).toBe(410);
    // An empty name and an address without "@" are refused, yet the link isn't used up: the same
    // one succeeds below.
    expect(
      (
        await fetch(address, {
          method: "POST",
          body: new URLSearchParams({ name: "", email: "no" }),
        })
      ).status,
    ).toBe(422);
    // Neither looking at the page nor a refused form has told the windows anything.
    expect(core.events).toEqual([]);

    const done = await fetch(address, {
      method: "POST",
      body: new URLSearchParams({ name: "<Mo>", email: "Mo@x.y" }),
    });
    // The name comes back with its angle brackets as character references, so the page shows it as
    // text and not as a tag.
    expect(await done.text()).toContain("Welcome, &#60;Mo&#62;");
    // The answer to the browser and the news to the windows are two things, so the news is waited
    // for.
    await core.until(() => core.events.some(({ kind }) => kind === "auth_state_changed"));
    const boot = await core.get<{ shell: { workspaces: unknown[] }; accounts: unknown[] }>(
      "auth.getBootstrap",
    );
    expect(boot).toMatchObject({
      shell: { workspaces: [{ role: "owner" }], identity: { email: "mo@x.y" } },
    });
    expect(
      (
        await fetch(address, {
          method: "POST",
          body: new URLSearchParams({ name: "Eve", email: "e@x.y" }),
        })
      ).status,
    ).toBe(410);
    // The used state comes back by the other way in, through the application's own link. It must
    // not add a second account.
    await core.core.handleAuthCallback(
      `orvane-desktop-dev://auth/callback?code=x&state=${new URL(address).searchParams.get("state")}`,
    );
    expect((await core.get<typeof boot>("auth.getBootstrap")).accounts).toHaveLength(1);
  });

  test("signed out, nothing of the account is answered", async () => {
    const workspaceId = await core.signIn();
    await core.run("auth.signOut");
    // The workspace's id is still right; only the sign-in is missing. The bootstrap has to answer
    // even so, since a signed-out window starts from it.
    await expect(core.get("inbox.open", { workspaceId })).rejects.toThrow("signed_out");
    expect(await core.get("auth.getBootstrap")).toMatchObject({
      shell: null,
      accounts: [],
      active_account_key: null,
    });
  });
});

describe("conversations", () => {
  test("an answer streams in and ends as one message; others see it unread", async () => {
    const workspaceId = await core.signIn();
    const id = await newSession(workspaceId);
    // Opened and with the window in focus, the conversation counts as being read, so the first
    // answer leaves its row read.
    await core.get("conv.open", { workspaceId, convStreamId: id });
    core.core.windowFocused("main");
    await core.run("conv.sendMessage", {
      workspaceId,
      convStreamId: id,
      content: "Hello there",
      attachmentIds: [],
      entities: [],
    });
    const open = () => core.get<ChatSnapshot>("conv.open", { workspaceId, convStreamId: id });
    // Asked right after sending, while the answer is still under way.
    expect((await open()).pending).not.toBeNull();
    await core.until(async () => (await open()).messages.length === 2);

    const previews = core.events
      .filter(({ kind }) => kind === "preview_snapshot")
      .map(({ payload }) => payload.preview);
    // The last preview is null, which ends the streaming, and has no content to measure.
    const lengths = previews
      .slice(0, -1)
      .map((preview) => (preview as { content: string }).content.length);
    expect(lengths.length).toBeGreaterThan(3);
    // Each preview holds the whole text so far, so the lengths may stay equal but never shrink.
    // The comparison by number matters: sorted as text, 10 would come before 9.
    expect(lengths).toEqual([...lengths].sort((a, b) => a - b));
    expect(previews.at(-1)).toBeNull();
    const { messages, pending, streaming_preview } = await open();
    expect(messages.map(({ author }) => author)).toEqual(["human", "agent"]);
    expect({ pending, streaming_preview }).toEqual({ pending: null, streaming_preview: null });
    const row = async () => (await core.get<InboxSnapshot>("inbox.open", { workspaceId })).rows[0];
    expect(await row()).toMatchObject({ kind: "session", unread: false });

    // No window has the focus now, so the next answer arrives unseen.
    core.core.windowFocused(null);
    await core.run("conv.sendMessage", {
      workspaceId,
      convStreamId: id,
      content: "and again",
      attachmentIds: [],
      entities: [],
    });
    await core.until(async () => (await open()).messages.length === 4);
    // The conversation was asked for again and again while waiting, and is unread still: asking
    // alone doesn't count as reading.
    expect(await row()).toMatchObject({ unread: true });
    // Counted over the whole test, so the first answer, which came under the person's eyes, gave
    // no notification.
    expect(core.events.filter(({ kind }) => kind === "notification_due")).toHaveLength(1);
    // Coming back to the window is enough to have it read.
    core.core.windowFocused("main");
    expect(await row()).toMatchObject({ unread: false });
  });

  test("a mentioned teammate answers in the group, in the thread it was asked in", async () => {
    const workspaceId = await core.signIn();
    const { rows } = await core.get<InboxSnapshot>("inbox.open", { workspaceId });
    const group = rows.find((row) => row.kind === "group");
    const groupId = group?.kind === "group" ? group.group_id : "";
    const open = (convStreamId: string) =>
      core.get<GroupSnapshot>("conv.open", { workspaceId, convStreamId });
    const before = (await open(`group:${groupId}`)).messages;
    // A thread's address names the group and then the message it hangs from.
    const thread = `thread:${groupId}:${before[0]?.id}`;
    await core.run("conv.sendMessage", {
      workspaceId,
      convStreamId: thread,
      content: "@Zaza how?",
      attachmentIds: [],
      entities: [],
    });
    // The question and the answer; the message they hang from isn't among them.
    await core.until(async () => (await open(thread)).messages.length === 2);
    expect((await open(thread)).messages[1]?.sender).toMatchObject({ kind: "agent", name: "Zaza" });
    const after = (await open(`group:${groupId}`)).messages;
    // The group's own list stays as long as it was. The thread shows there only as a count on its
    // first message.
    expect(after).toHaveLength(before.length);
    expect(after[0]).toMatchObject({ reply_count: 2 });
  });

  test("what was sent or typed outlives the process, once", async () => {
    const workspaceId = await core.signIn();
    const id = await newSession(workspaceId);
    await core.run("settings.setAppearance", { locale: "ja" });
    await core.run("conv.sendMessage", {
      workspaceId,
      convStreamId: id,
      content: "keep this",
      attachmentIds: [],
      entities: [],
    });
    await core.run("conv.saveDraft", {
      workspaceId,
      convStreamId: id,
      text: "half a tho",
      entities: [],
      quote: null,
      replyTo: null,
    });
    // Nothing has waited for the answer, so the core stops in the middle of it.
    await core.restart();
    const { messages } = await core.get<ChatSnapshot>("conv.open", {
      workspaceId,
      convStreamId: id,
    });
    // The message is neither lost nor sent a second time, and an error stands where the answer
    // would have been.
    expect(messages.filter(({ author }) => author === "human")).toHaveLength(1);
    expect(messages.at(-1)?.blocks).toMatchObject([{ key: "turn_error" }]);
    expect(
      (await core.get<DraftData>("conv.getDraft", { workspaceId, convStreamId: id })).draft?.text,
    ).toBe("half a tho");
    expect(await core.get("settings.getLanguage")).toEqual({
      preference: "ja",
      locale: "ja",
      launch_locale: "ja",
    });
  });
});

describe("files", () => {
  test("a picked file is staged, sent and read by range; a link in its place is not followed", async () => {
    const workspaceId = await core.signIn();
    const convStreamId = await newSession(workspaceId);
    const folder = mkdtempSync(join(tmpdir(), "orvane-files-"));
    const path = join(folder, "a.txt");
    writeFileSync(path, "0123456789");
    symlinkSync("/etc/hostname", join(folder, "link"));
    // The name and type are the same for both paths, so only what lies at the path can make the
    // difference.
    const file = (localPath: string) => ({ name: "a.txt", mimeType: "text/plain", localPath });
    const staged = await core.run<StagedAttachment[]>("conv.stageAttachment", {
      workspaceId,
      convStreamId,
      files: [
        file(path),
        file(join(folder, "link")),
        { name: "b.txt", mimeType: "text/plain", data: "aGk=" },
      ],
    });
    // All three are taken in at first. That the link fails shows only once the copying is over.
    expect(staged).toHaveLength(3);
    const draft = () => core.get<DraftData>("conv.getDraft", { workspaceId, convStreamId });
    await core.until(async () =>
      (await draft()).staged.every(({ status }) => status !== "uploading"),
    );
    const ready = (await draft()).staged;
    // In the order they were given: 10 bytes from the path, nothing from the link, and 2 bytes
    // that came along in the call itself.
    expect(ready.map(({ status, size_bytes }) => [status, size_bytes])).toEqual([
      ["ready", 10],
      ["failed", 0],
      ["ready", 2],
    ]);

    await core.run("conv.sendMessage", {
      workspaceId,
      convStreamId,
      content: "",
      attachmentIds: [ready[0]?.attachment_id],
      entities: [],
    });
    // Only the sent file has left the draft; the failed one and "b.txt" stay.
    expect((await draft()).staged).toHaveLength(2);
    const mediaPath = `/_media/files/${ready[0]?.attachment_id}`;
    // Both ends of a range count, so 2-5 is four bytes.
    const part = await core.core.fetchMedia(null, mediaPath, "bytes=2-5");
    expect(part).toMatchObject({ status: 206, contentRange: "bytes 2-5/10", contentLength: 4 });
    expect(String(await core.core.readMedia(part.streamId ?? ""))).toBe("2345");
    // A stream is handed out once; a second read with the same id finds nothing.
    expect(await core.core.readMedia(part.streamId ?? "")).toBeNull();
    // The last byte is number 9, so a range from 10 on starts behind the end.
    expect((await core.core.fetchMedia(null, mediaPath, "bytes=10-")).status).toBe(416);

    const { path: copy } = await core.run<{ path: string }>("system.quickLookAttachment", {
      url: mediaPath,
      name: "x",
    });
    expect(readFileSync(copy, "utf8")).toBe("0123456789");
  });

  // Folders are cut off with either kind of slash, and so are dots and spaces at the end, which
  // Windows drops. "con" is a device name there, whatever its ending. The character U+202E turns
  // the direction of the text after it, so that "gpj.exe" would be shown as "exe.jpg".
  test.each([
    ["../../etc/passwd", "passwd"],
    ["C:\\a\\b.txt", "b.txt"],
    ["setup.exe. ", "setup.exe"],
    ["con.txt", "_con.txt"],
    ["..", "_"],
    ["a\u202egpj.exe", "a_gpj.exe"],
  ])("%j is kept as %j", (given, kept) => {
    expect(safeFileName(given)).toBe(kept);
  });
});

test("search takes any text as words and finds what was said", async () => {
  const workspaceId = await core.signIn();
  const search = (query: string) =>
    core.get<SearchHit[]>("search.queryLocal", { workspaceId, query, limit: 30 });
  // Upper and lower case make no difference, and the words are found in what the new workspace
  // holds from the start.
  expect(await search("newsletter WORKED")).toMatchObject([
    { sender_name: "Zivu", conversation_title: expect.stringContaining("Zivu") },
  ]);
  expect((await search("we")).length).toBeGreaterThan(0);
  // These mean something in SQL, in a full-text query or in a pattern. They have to give a list,
  // even an empty one, and no error.
  for (const odd of ['"', "'", 'a" OR 1=1 --', "NEAR(", "%", "*", "\\"]) {
    await expect(search(odd)).resolves.toBeInstanceOf(Array);
  }
});

test("accounts of one store never see each other's things, whatever they name", async () => {
  const first = await core.signIn("a@x.y", "Ann");
  const session = await newSession(first);
  // Something is stored in each place that is asked below, so a refusal isn't just the answer to
  // an empty one.
  await core.run("conv.saveDraft", {
    workspaceId: first,
    convStreamId: session,
    text: "mine",
    entities: [],
    quote: null,
    replyTo: null,
  });
  const file = core.core.files.keepBytes(
    {
      name: "f",
      mimeType: "text/plain",
      workspaceId: first,
      accountId: core.core.activeAccount?.id ?? "",
    },
    Buffer.from("x"),
  );
  // From here on Ben is the active account, and all calls are his.
  const second = await core.signIn("b@x.y", "Ben");
  // Neither the true workspace of the session nor his own one may open it for him.
  for (const workspaceId of [first, second]) {
    await expect(core.get("conv.open", { workspaceId, convStreamId: session })).rejects.toThrow(
      "not_found",
    );
    await expect(core.get("conv.getDraft", { workspaceId, convStreamId: session })).rejects.toThrow(
      "not_found",
    );
  }
  await expect(core.get("inbox.open", { workspaceId: first })).rejects.toThrow("not_found");
  await expect(core.run("workspace.activate", { workspaceId: first })).rejects.toThrow("not_found");
  // Even the right key is answered like one that doesn't exist.
  expect((await core.core.fetchMedia(null, `/_media/files/${file.key}`, null)).status).toBe(404);
  await expect(
    core.run("system.quickLookAttachment", { url: `/api/app/files/${file.key}`, name: "f" }),
  ).rejects.toThrow("not_found");
});

describe("the web interface", () => {
  const call = (method: string, path: string, workspaceId: string, body?: object) =>
    core.run("api.request", { method, path, workspaceId, body });

  test("an invited person joins, and the roles keep their rules", async () => {
    const workspaceId = await core.signIn("a@x.y", "Ann");
    // The invitation is good for one person: valid before Ben comes, and used up after him.
    const { invite } = (await call(
      "POST",
      `/api/app/workspaces/${workspaceId}/invites`,
      workspaceId,
      { max_uses: 1 },
    )) as { invite: { code: string } };
    expect(await core.run("auth.checkInviteCode", { code: invite.code })).toEqual({ valid: true });
    // Signing in with the code leads into Ann's workspace.
    expect(await core.signIn("b@x.y", "Ben", invite.code)).toBe(workspaceId);
    expect(await core.run("auth.checkInviteCode", { code: invite.code })).toEqual({ valid: false });
    const { members } = await core.get<{ members: { user_id: string; name: string }[] }>(
      "members.get",
      { workspaceId },
    );
    const [ann, ben] = ["Ann", "Ben"].map(
      (name) => members.find((member) => member.name === name)?.user_id,
    );
    // Ben, who has just joined, is the active one here and tries to lower the owner's role.
    await expect(
      call("PATCH", `/api/app/workspaces/${workspaceId}/members/${ann}`, workspaceId, {
        role: "member",
      }),
    ).rejects.toThrow("forbidden");
    await core.signIn("a@x.y", "Ann");
    // The owner can't leave while owning the workspace, since nobody would own it then.
    await expect(
      call("DELETE", `/api/app/workspaces/${workspaceId}/members/${ann}`, workspaceId),
    ).rejects.toThrow("owner_must_transfer");
    // Handing over the ownership makes Ann an admin in the same step, so there is still exactly
    // one owner.
    await call("PATCH", `/api/app/workspaces/${workspaceId}/members/${ben}`, workspaceId, {
      role: "owner",
    });
    const after = await core.get<{ members: { user_id: string; role: string }[] }>("members.get", {
      workspaceId,
    });
    expect(after.members.map(({ role }) => role).sort()).toEqual(["admin", "owner"]);
  });

  test("a change is told on every list that shows it", async () => {
    const workspaceId = await core.signIn();
    // Drops what signing in has told, so that only the news of the new agent is looked at.
    core.events.length = 0;
    const { agent } = (await call("POST", "/api/app/agents", workspaceId, {
      callsign: "Nova",
    })) as { agent: AgentRecord };
    // Both the workspace's topic and that of the list by its path are told. Other topics may come
    // as well.
    expect(core.events.map(({ topic }) => topic)).toEqual(
      expect.arrayContaining([`agents:${workspaceId}`, "list:/api/app/agents"]),
    );
    // Callsigns that differ only in case count as the same.
    await expect(
      call("POST", "/api/app/agents", workspaceId, { callsign: "nova" }),
    ).rejects.toThrow("callsign_taken");
    // An archived agent isn't deleted: it can still be read by its id, with the time of its
    // archiving.
    await call("PATCH", `/api/app/agents/${agent.id}`, workspaceId, { archived: true });
    const read = await core.get<{ agent: AgentRecord }>("api.request", {
      path: `/api/app/agents/${agent.id}`,
      workspaceId,
    });
    expect(read.agent.archived_at).not.toBeNull();
  });

  // Besides a path nobody serves, these are ways to write one so that it might be read as another:
  // steps upwards, doubled, encoded or turned slashes, no leading slash, and a full address. Which
  // of the two errors comes is left open.
  test.each([
    "/api/app/unknown",
    "/api/app/../app/groups",
    "/api//app/groups",
    "/api/app/%2e%2e/groups",
    "/api/app/agents/a%2fb",
    "/api/app/agents/a\\b",
    "api/app/groups",
    "https://x.y/api/app/groups",
  ])("%s is refused", async (path) => {
    const workspaceId = await core.signIn();
    await expect(core.get("api.request", { path, workspaceId })).rejects.toThrow(
      /not_found|invalid_path/,
    );
  });
});

test("a damaged store is set aside, and the application starts afresh", async () => {
  await core.signIn();
  // The store has to be closed before its file is written over, or the old core could still write
  // to it.
  await core.core.shutdown();
  writeFileSync(join(core.folder, "orvane.db"), "this is no store ".repeat(500));
  const error = console.error;
  // The core may log the damage while it opens; this keeps it out of the test's output, for just
  // that moment.
  console.error = () => undefined;
  // The same folder, so the new core meets the spoiled file.
  core = new TestCore(core.folder);
  console.error = error;
  expect(await core.get("auth.getBootstrap")).toMatchObject({ shell: null });
  // The damaged file is kept under another name, and a new store lies in its old place.
  expect(readdirSync(core.folder).some((name) => name.includes("damaged"))).toBe(true);
  expect(existsSync(join(core.folder, "orvane.db"))).toBe(true);
});
