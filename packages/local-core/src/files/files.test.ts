/*
 * Drives a whole local core through `TestCore` and follows files from staging, through sending and
 * reading, to the copies lent to other programs and their clearing away. Tests that need an
 * account sign in and open a session first, then stage files and poll the draft or the store,
 * because staging goes on after its command has answered. Restarting and signing out matter most
 * for lent copies: both lead to `LocalCopies`, which deletes what is untouched and moves what
 * people saved to Downloads. The tests at the end call the functions for names, addresses and
 * sizes directly, with no files involved.
 */
import { randomUUID } from "node:crypto";
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import type { ChatSnapshot } from "@orvane/protocol/records/conversation";
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { TestCore } from "../test-core.ts";
import { fileUrl, sizeText } from "./file-store.ts";
import { safeFileName } from "./names.ts";

/**
 * Replaced before each test, so helpers outside a test read this variable when they are called
 * rather than keeping a core of their own.
 */
let core: TestCore;
beforeEach(() => {
  core = new TestCore();
});
afterEach(() => core.discard());

test("a picked file is staged, sent and read by range; a link in its place is not followed", async () => {
  const workspaceId = await core.signIn();
  const convStreamId = await core.session(workspaceId);
  const folder = mkdtempSync(join(tmpdir(), "orvane-files-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  writeFileSync(join(folder, "a.txt"), "0123456789");
  // The target lies outside the chosen folder. Staging has to end as "failed" with size 0, instead
  // of storing what the link leads to.
  symlinkSync("/etc/hostname", join(folder, "link"));
  const file = (name: string) => ({
    name: "a.txt",
    mimeType: "text/plain",
    localPath: join(folder, name),
  });
  const bytes = { name: "b.txt", mimeType: "text/plain", data: "aGk=" };
  // A file of ten bytes, a link, a path with nothing there, and bytes given directly. The order
  // matters, as the draft is later compared with these four by position.
  const files = [file("a.txt"), file("link"), file("gone"), bytes];
  const place = { workspaceId, convStreamId };
  const staged = await core.run("conv.stageAttachment", { ...place, files });
  // The answer comes before the outcome is known: even the link and the missing path are
  // "uploading" at first, and turn to "failed" only later.
  expect(staged.map(({ status }) => status)).toEqual(files.map(() => "uploading"));
  const draft = async () => (await core.get("conv.getDraft", place)).staged;
  await core.until(async () => (await draft()).every(({ status }) => status !== "uploading"));
  const [ready, ...others] = await draft();
  expect([ready, ...others].map((one) => [one?.status, one?.size_bytes])).toEqual([
    ["ready", 10],
    ["failed", 0],
    ["failed", 0],
    ["ready", 2],
  ]);

  // Naming one attachment twice must give one block, not two. Sending takes it out of the draft,
  // so three of the four staged files are left there.
  const twice = [ready?.attachment_id, ready?.attachment_id];
  await core.send(workspaceId, convStreamId, "", { attachmentIds: twice });
  expect(await draft()).toHaveLength(3);
  const { messages } = await core.get<ChatSnapshot>("conv.open", place);
  expect(messages.find(({ author }) => author === "human")?.blocks).toHaveLength(1);
  // An attachment belongs to a single message. Once sent it is no longer staged, so naming it
  // again is refused.
  const again = core.send(workspaceId, convStreamId, "", { attachmentIds: [ready?.attachment_id] });
  await expect(again).rejects.toThrow("not_found");

  const mediaPath = `/_media/files/${ready?.attachment_id}`;
  // Both ends of a range are included: 2-5 of "0123456789" is "2345", four bytes out of ten.
  const part = await core.core.fetchMedia(null, mediaPath, "bytes=2-5");
  expect(part).toMatchObject({ status: 206, contentRange: "bytes 2-5/10", contentLength: 4 });
  expect(String(await core.core.readMedia(part.streamId ?? ""))).toBe("2345");
  // The stream has given all its bytes in the read before, and null marks its end.
  expect(await core.core.readMedia(part.streamId ?? "")).toBeNull();
  // Ten bytes have offsets 0 to 9, so a range that begins at 10 holds nothing and is answered with
  // 416 instead of an empty part.
  expect((await core.core.fetchMedia(null, mediaPath, "bytes=10-")).status).toBe(416);
  const copy = () => core.run("system.quickLookAttachment", { url: mediaPath });
  const { path } = await copy();
  expect(readFileSync(path, "utf8")).toBe("0123456789");
  // The copy still bears its full-minute date, so `LocalCopies` takes it as untouched and gives
  // the same path again without writing.
  expect((await copy()).path).toBe(path);
  // `LocalCopies` clears its folder when it is constructed. Nobody wrote to this copy, so it is
  // deleted and not moved.
  await core.restart();
  expect(existsSync(path)).toBe(false);
  await copy();
  // 251 letters and ".txt" make 255 bytes, the most that common file systems allow for one name. A
  // temporary name made by adding anything to it would be too long.
  const destPath = join(folder, `${"n".repeat(251)}.txt`);
  await core.run("system.downloadAttachment", { url: mediaPath, destPath });
  expect(readFileSync(destPath, "utf8")).toBe("0123456789");
  await core.call("DELETE", `/api/app/sessions/${convStreamId.slice("session:".length)}`);
  expect(existsSync(path)).toBe(false);
});

describe("what people save among copies that were only lent to them", () => {
  const downloads = () => join(core.folder, "Downloads");
  // No Downloads folder counts as nothing found, since the folder is made only when something
  // moves. Sorting keeps the comparisons free of the order in which a disk lists names.
  const found = () => (existsSync(downloads()) ? readdirSync(downloads()).sort() : []);

  // Leaves the test with one file that is ready and holds "hi". `copy` asks for the lent copy anew
  // each time: read-only unless `toDrag` is given, and at the same path for as long as nobody has
  // changed it.
  async function stagedFile() {
    const place = { workspaceId: await core.signIn(), convStreamId: "" };
    place.convStreamId = await core.session(place.workspaceId);
    const files = [{ name: "Letter.txt", mimeType: "text/plain", data: "aGk=" }];
    await core.run("conv.stageAttachment", { ...place, files });
    const staged = async () => (await core.get("conv.getDraft", place)).staged[0];
    await core.until(async () => (await staged())?.status === "ready");
    const url = (await staged())?.preview_url;
    const copy = async (more: object = {}) =>
      (await core.run("system.quickLookAttachment", { url, ...more })).path;
    return { ...place, copy };
  }

  /** Each program saves in its own way. */
  const ways: readonly [string, (path: string) => void][] = [
    ["beside the copy", (path) => writeFileSync(join(dirname(path), "Letter.txt.odt"), "mine")],
    [
      "over it, by a new file in its place",
      (path) => {
        // A rename replaces the entry in the folder, so the read-only mode of the old copy doesn't
        // hinder it. The new file has its own time of writing, which is how it is told from a lent
        // one.
        writeFileSync(`${path}~new`, "mine");
        renameSync(`${path}~new`, path);
      },
    ],
    [
      "into it, though it is read-only, and makes it read-only again",
      (path) => {
        // The mode ends as it was lent, 0o400, so it can't tell that anything happened. What
        // remains as a sign is the time of change, which is no longer a full minute.
        chmodSync(path, 0o600);
        writeFileSync(path, "mine");
        chmodSync(path, 0o400);
      },
    ],
  ];
  test.each(ways)("%s, moves to where they find it", async (_name, save) => {
    const { copy } = await stagedFile();
    // Opening and dragging have separate copies, each in a folder of its own. The second is filled
    // from the first while that is untouched, but gets its own mode.
    const [opened, dragged] = [await copy(), await copy({ toDrag: true })];
    expect([opened, dragged].map((path) => statSync(path).mode & 0o777)).toEqual([0o400, 0o600]);
    // A program that runs still has its lock there.
    writeFileSync(join(dirname(opened), ".~lock.Letter.txt#"), "");
    save(opened);
    // Whoever asks again must get the stored file, never what was saved over it. A copy with
    // something beside it is still untouched and is given again; one that was changed is passed
    // over, and a new one is made.
    expect(readFileSync(await copy(), "utf8")).toBe("hi");
    await core.restart();
    const [name = ""] = found();
    // One file and no more: the lock is skipped because its name begins with a dot, and the
    // untouched copies are deleted. The name itself differs between the cases, so it is read from
    // the folder.
    expect(found()).toHaveLength(1);
    const path = join(downloads(), name);
    expect(readFileSync(path, "utf8")).toBe("mine");
    expect([opened, dragged].map((each) => existsSync(each))).toEqual([false, false]);
    // The start reports what it moved, so that people can be told. The event has to name the new
    // path and no other.
    await core.until(() => core.events.some(({ kind }) => kind === "files_moved"));
    expect(core.events.find(({ kind }) => kind === "files_moved")?.payload).toEqual({
      paths: [path],
    });
  });

  test("stays together, as a web page and its pictures", async () => {
    const { copy } = await stagedFile();
    const folder = dirname(await copy());
    // `LocalCopies` cuts each saved path to three levels below its folder: key, copy folder,
    // entry. Both pictures are thus reduced to "Letter_files", which moves once and whole, beside
    // its page.
    mkdirSync(join(folder, "Letter_files"));
    for (const name of ["Letter.html", "Letter_files/a.png", "Letter_files/b.png"])
      writeFileSync(join(folder, name), "mine");
    await core.restart();
    expect(found()).toEqual(["Letter.html", "Letter_files"]);
    expect(readdirSync(join(downloads(), "Letter_files")).sort()).toEqual(["a.png", "b.png"]);
  });

  test("keeps what has its name there already, also when they sign out", async () => {
    const { copy } = await stagedFile();
    mkdirSync(downloads());
    // The copy moves under the same name, which is taken. Copying refuses to overwrite, so the
    // next number is tried and "Letter (1).txt" results.
    writeFileSync(join(downloads(), "Letter.txt"), "older");
    writeFileSync(await copy({ toDrag: true }), "mine");
    // Signing out clears the copies of that account at once, by way of `forgetOf`, so no restart
    // is needed here.
    await core.run("auth.signOut");
    expect(found()).toEqual(["Letter (1).txt", "Letter.txt"]);
    expect(readFileSync(join(downloads(), "Letter.txt"), "utf8")).toBe("older");
  });

  test("from a copy that was still open at a later start, moves at the next one", async () => {
    const { copy } = await stagedFile();
    const lent = dirname(await copy());
    await core.restart();
    // Dialogs begin in the nearest folder that is left of where the copy was.
    let place = lent;
    // The folder of the copy and that of its key went with the restart, but the one above them is
    // made anew after clearing. The walk upwards ends there, and the next start has to find a file
    // that lies directly in it.
    while (!existsSync(place)) place = dirname(place);
    writeFileSync(join(place, "Letter.odt"), "mine");
    await core.restart();
    expect(found()).toEqual(["Letter.odt"]);
  });

  test("stays where it is while it can't be moved", async () => {
    const { copy } = await stagedFile();
    const path = await copy({ toDrag: true });
    writeFileSync(path, "mine");
    // A file where the folder should be makes `mkdirSync` throw. The error comes before anything
    // is removed, so the saved text stays in place and the next start can try again.
    writeFileSync(downloads(), "no folder");
    await core.restart();
    expect(readFileSync(path, "utf8")).toBe("mine");
    rmSync(downloads());
    await core.restart();
    expect(found()).toEqual(["Letter.txt"]);
  });

  test("and what an earlier version lent is told from what was saved there", async () => {
    const folder = join(core.folder, "opened", "key");
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, "ours.txt"), "hi", { mode: 0o400 });
    // Here the files lie directly under the key, where dates say nothing and the right to write
    // decides: 0o400 lacks the owner's write bit and marks a lent copy, while this one has the bit
    // and counts as saved.
    writeFileSync(join(folder, "theirs.txt"), "mine");
    await core.restart();
    expect(found()).toEqual(["theirs.txt"]);
  });
});

test("whoever signs out leaves no copy of a file, nor its name among recent documents", async () => {
  const data = mkdtempSync(join(tmpdir(), "orvane-data-"));
  // Points the list of recent documents at a temporary folder, so that the test neither reads nor
  // changes the real one of whoever runs it.
  vi.stubEnv("XDG_DATA_HOME", data);
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(data, { recursive: true });
  });
  const open = async (email: string) => {
    const workspaceId = await core.signIn(email, "Mo");
    const place = { workspaceId, convStreamId: await core.session(workspaceId) };
    // The space, the ampersand, the apostrophe and the umlaut are each written differently in the
    // list than on disk. The entry is found only if the path is encoded in the same way.
    const files = [{ name: "Plan & 'Bö'.txt", mimeType: "text/plain", data: "aGk=" }];
    await core.run("conv.stageAttachment", { ...place, files });
    const staged = async () => (await core.get("conv.getDraft", place)).staged[0];
    await core.until(async () => (await staged())?.status === "ready");
    const url = (await staged())?.preview_url;
    return (await core.run("system.quickLookAttachment", { url })).path;
  };
  const kept = await open("mo@x.y");
  // The second sign-in makes this account the current one. Signing out then concerns its copy
  // alone, and the first account keeps both its copy and its entry.
  const left = await open("li@x.y");
  const bookmark = (path: string) => {
    // `encodeURI` leaves "&" and "'" as they are, so they are escaped for XML afterwards. The
    // ampersand goes first, or the one in "&apos;" would be escaped again.
    const href = `file://${encodeURI(path)}`.replaceAll("&", "&amp;").replaceAll("'", "&apos;");
    return `  <bookmark href="${href}" added="2026">\n    <info/>\n  </bookmark>\n`;
  };
  const list = join(data, "recently-used.xbel");
  const listOf = (...paths: readonly string[]) =>
    `<xbel version="1.0">\n${paths.map(bookmark).join("")}</xbel>`;
  // The same path stands there twice, and both entries must go, while those around them keep their
  // order.
  writeFileSync(list, listOf("/home/mo/a.txt", left, kept, left));
  await core.run("auth.signOut");
  expect([left, kept].map((path) => existsSync(path))).toEqual([false, true]);
  // Removing entries may leave other line breaks and indents behind. Those mean nothing in the
  // list, so runs of white space are compared as one space.
  const spaceless = (text: string) => text.replaceAll(/\s+/g, " ");
  expect(spaceless(readFileSync(list, "utf8"))).toBe(spaceless(listOf("/home/mo/a.txt", kept)));
});

test("a file that can't be kept leaves nothing on a disk that may be full", async () => {
  const workspaceId = await core.signIn();
  const place = { workspaceId, convStreamId: await core.session(workspaceId) };
  const stored = () => readdirSync(join(core.folder, "files")).sort();
  const before = stored();
  // Fails the very step that would make a file "ready", which comes after its bytes were written.
  // Whatever was stored by then has to be taken away again.
  core.core.store.run(
    `CREATE TRIGGER full BEFORE UPDATE ON staged_files WHEN new.status = 'ready' BEGIN
       SELECT raise(ABORT, 'disk full');
     END`,
  );
  // Any file that surely exists will do, so that the failure comes from the trigger and not from a
  // missing source.
  const localPath = join(core.folder, "core.db");
  const files = [
    { name: "a", mimeType: "text/plain", localPath },
    { name: "b", mimeType: "text/plain", data: "aGk=" },
  ];
  await core.run("conv.stageAttachment", { ...place, files });
  await core.until(async () => {
    const { staged } = await core.get("conv.getDraft", place);
    // `every` is true for an empty list, so the length is checked too.
    return staged.length === 2 && staged.every(({ status }) => status === "failed");
  });
  expect(stored()).toEqual(before);
});

test("a smaller copy lies beside its picture, and goes with it", async () => {
  const workspaceId = await core.signIn();
  const place = { workspaceId, convStreamId: await core.session(workspaceId) };
  const file = { name: "oak.jpg", mimeType: "image/jpeg", data: btoa("large oak") };
  const key = await core.attach(place, file);
  const stored = () =>
    readdirSync(join(core.folder, "files")).filter((name) => name.startsWith(key));
  const shown = async (query: string) => {
    const path = `/_media/files/${key}?name=oak.jpg${query}`;
    const { streamId = "", ...answer } = await core.core.fetchMedia(null, path, null);
    return { ...answer, text: String(await core.core.readMedia(streamId)) };
  };
  // No smaller copy exists yet, so the answer is the picture itself, together with the place where
  // one of this width may be kept.
  const { text, copyPlace } = await shown("&w=960");
  expect(text).toBe("large oak");
  // In latin1 this is four bytes, against the nine of "large oak", so the length alone tells later
  // which of the two was served.
  const keep = () => copyPlace && core.core.keepCopy(copyPlace, Buffer.from("\xffoak", "latin1"));
  await keep();
  // What was being written as the application ended goes. A copy that is whole stays.
  writeFileSync(join(core.folder, "files", `${key}.480.part.part`), "");
  await core.restart();
  expect(await shown("&w=960&place=first")).toMatchObject({ status: 200, contentLength: 4 });
  // Only a width that has a finished copy is served from it. No width, 480, of which just an
  // unfinished part lay there, and 2048 all fall back to the picture itself.
  for (const query of ["", "&w=480", "&w=2048"])
    expect(await shown(query), query).toMatchObject({ text: "large oak" });
  // The picture and its copy of width 960. The unfinished part went with the restart.
  expect(stored()).toHaveLength(2);
  await core.call("DELETE", `/api/app/sessions/${place.convStreamId.slice("session:".length)}`);
  // It may be ready only then.
  await keep();
  // The last `keep` ran after the session was deleted, and must not bring back a file that nothing
  // refers to any more.
  expect(stored()).toEqual([]);
});

test("a message waits for pictures that its page has named, and says which never came whole", async () => {
  const workspaceId = await core.signIn();
  const place = { workspaceId, convStreamId: await core.session(workspaceId) };
  // Neither bytes nor a path are given, only an id. The file is thereby announced, and its content
  // comes later through `receiveFile`.
  const stage = (localId: string) => {
    const files = [{ localId, name: "shot.png", mimeType: "image/png" }];
    return core.run("conv.stageAttachment", { ...place, files });
  };
  const snapshot = () => core.get<ChatSnapshot>("conv.open", place);
  const [whole, broken, late] = [randomUUID(), randomUUID(), randomUUID()];
  // Ids with hyphens are ordinary keys, which objects list in the order they were written. The
  // outbox therefore holds One, Two, Three, and the checks below rely on those positions.
  for (const [name, words] of Object.entries({
    [whole]: "One",
    [broken]: "Two",
    [late]: "Three",
  })) {
    await stage(name);
    await core.send(workspaceId, place.convStreamId, words, { attachmentIds: [name] });
  }
  const waiting = async () => (await snapshot()).outbox?.map(({ error }) => error?.code);
  expect(await waiting()).toEqual([undefined, undefined, undefined]);
  const pictures = (await snapshot()).outbox?.flatMap((sent) => sent.attachments_preview);
  expect(pictures?.map(({ url }) => url)).toEqual(["", "", ""]);
  // With its picture there, the first message leaves the outbox, and two remain.
  core.core.receiveFile(whole, Buffer.from("A picture"));
  await core.until(async () => (await waiting())?.length === 2);
  expect(JSON.stringify((await snapshot()).messages)).toContain(whole);
  // Null says that the picture will not come. Its message is not dropped but stays first in the
  // outbox with an error.
  core.core.receiveFile(broken, null);
  await core.until(async () => (await waiting())?.[0] === "file_lost");
  // The third picture was still awaited. After a restart nobody is left to deliver it, so its
  // message gets the same error instead of waiting forever.
  await core.restart();
  await core.until(async () => (await waiting())?.[1] === "file_lost");

  // An id that has been used can't be staged again, whether its file came or was lost, and a name
  // that leads out of the folder is refused. The stored picture must be unchanged afterwards.
  for (const taken of [whole, late, "../core.db"]) await expect(stage(taken)).rejects.toThrow();
  expect(String(readFileSync(join(core.folder, "files", whole)))).toBe("A picture");
});

test("a message whose file came as the application ended goes at the next start", async () => {
  const workspaceId = await core.signIn();
  const place = { workspaceId, convStreamId: await core.session(workspaceId) };
  const localId = randomUUID();
  const files = [{ localId, name: "shot.png", mimeType: "image/png" }];
  await core.run("conv.stageAttachment", { ...place, files });
  await core.send(workspaceId, place.convStreamId, "Look", { attachmentIds: [localId] });
  // Delivers the picture just when the core waits for its reservations, and lets it go on once the
  // store says "ready". The file is then whole while its message may still be in the outbox, and
  // the next start has to send it.
  vi.spyOn(core.core.reservations, "settled").mockImplementation(() => {
    core.core.receiveFile(localId, Buffer.from("A picture"));
    return core.until(() => core.core.store.value("SELECT status FROM staged_files") === "ready");
  });
  await core.restart();
  const snapshot = () => core.get<ChatSnapshot>("conv.open", place);
  await core.until(async () => (await snapshot()).outbox?.length === 0);
  expect(JSON.stringify((await snapshot()).messages)).toContain(localId);
});

test("a message goes once the one before it is deleted, which waited for its file", async () => {
  const workspaceId = await core.signIn();
  const place = { workspaceId, convStreamId: await core.session(workspaceId) };
  const [localId, messageId] = [randomUUID(), randomUUID()];
  const files = [{ localId, name: "shot.png", mimeType: "image/png" }];
  await core.run("conv.stageAttachment", { ...place, files });
  const send = (words: string, more: object) =>
    core.send(workspaceId, place.convStreamId, words, more);
  await send("Look", { attachmentIds: [localId], messageId });
  await send("Never mind", {});
  const snapshot = () => core.get<ChatSnapshot>("conv.open", place);
  // The second message has no file of its own, yet waits, as messages keep their order.
  expect((await snapshot()).outbox).toHaveLength(2);
  // `localId` is here the id of the message, not that of its attachment. Deleting it frees the
  // way, and the one message that arrives is the second.
  await core.run("conv.deleteOutbox", { workspaceId, localId: messageId });
  expect(await snapshot()).toMatchObject({ outbox: [], messages: [{ author: "human" }] });
});

test("a file that is tried again is there, or said not to be", async () => {
  const workspaceId = await core.signIn();
  const place = { workspaceId, convStreamId: await core.session(workspaceId) };
  const [localId, localPath] = [randomUUID(), join(core.folder, "late.txt")];
  const files = [{ localId, name: "late.txt", mimeType: "text/plain", localPath }];
  const isNow = (wanted: string) =>
    core.until(() => core.core.store.value("SELECT status FROM staged_files") === wanted);
  await core.run("conv.stageAttachment", { ...place, files });
  // Nothing lies at the path yet, so the first attempt fails.
  await isNow("failed");
  await core.send(workspaceId, place.convStreamId, "Look", { attachmentIds: [localId] });
  const { outbox } = await core.get<ChatSnapshot>("conv.open", place);
  expect(outbox).toMatchObject([{ attachments_preview: [{ local_path: localPath }] }]);
  // Takes back the message that held the attachment, after which the same id can be staged once
  // more.
  await core.run("conv.deleteOutbox", { workspaceId, localId: outbox?.[0]?.local_id });
  await core.run("conv.stageAttachment", { ...place, files });
  await isNow("failed");
  const retry = () => core.run("conv.retryStagedAttachment", { ...place, localId });
  // The retry reports its failure to the caller, rather than only leaving the status at "failed".
  await expect(retry()).rejects.toThrow("upload_failed");
  writeFileSync(localPath, "Oaks");
  // The spy still calls the real method and merely counts. Two retries at the same time must share
  // one copying, or both would write the same file.
  const copies = vi.spyOn(core.core.files, "copyIn");
  await Promise.all([retry(), retry()]);
  await isNow("ready");
  expect(copies).toHaveBeenCalledOnce();
});

test("accounts of one store never see each other's things, whatever they name", async () => {
  const first = await core.signIn("a@x.y", "Ann");
  const session = await core.session(first);
  const bytes = { name: "f.txt", mimeType: "text/plain", data: "eA==" };
  const place = { workspaceId: first, convStreamId: session };
  const key = await core.attach(place, bytes);
  const invite = await core.invite(first, { max_uses: null, expires_in_hours: null });

  const second = await core.signIn("b@x.y", "Ben");
  await expect(core.get("inbox.open", { workspaceId: first })).rejects.toThrow("not_found");
  await expect(core.run("workspace.activate", { workspaceId: first })).rejects.toThrow("not_found");
  const refusals = async (workspaceId: string) => {
    const foreign = { workspaceId, convStreamId: session };
    await expect(core.get("conv.open", foreign)).rejects.toThrow("not_found");
    await expect(core.get("conv.getDraft", foreign)).rejects.toThrow("not_found");
    await expect(core.send(workspaceId, session, "hi")).rejects.toThrow("not_found");
    expect((await core.core.fetchMedia(null, `/_media/files/${key}`, null)).status).toBe(404);
    const copy = core.run("system.quickLookAttachment", { url: `/api/app/files/${key}` });
    await expect(copy).rejects.toThrow("not_found");
  };
  // Tried with the workspace of the other account and then with their own: a valid workspace must
  // not open a session that belongs elsewhere.
  for (const workspaceId of [first, second]) await refusals(workspaceId);
  // Not even as a colleague.
  await core.signIn("b@x.y", "Ben", invite.code);
  // The invitation makes Ben a member of the workspace, but Ann's session and its file are still
  // not his to see.
  await refusals(first);
});

test("a program that is sent doesn't look like a picture", async () => {
  const place = { workspaceId: await core.signIn(), convStreamId: "" };
  place.convStreamId = await core.session(place.workspaceId);
  // The character U+202E shows what follows from right to left, so this name would read
  // "oakexe.png". In the message a space takes its place, and the real ending is visible.
  const file = { name: "oak\u202egnp.exe", mimeType: "", data: "aGk=" };
  const attachmentIds = [await core.attach(place, file)];
  await core.send(place.workspaceId, place.convStreamId, "", { attachmentIds });
  const { messages } = await core.get<ChatSnapshot>("conv.open", place);
  const sent = messages.find(({ author }) => author === "human");
  expect(sent?.blocks).toMatchObject([{ name: "oak gnp.exe" }]);
});

// Names come from others and must do no harm as files on any system: folders are cut off, reserved
// names and leading dots get an underscore, and long runs of spaces can't push the ending out of
// sight. Invisible characters go, except the joiners that Persian words and emoji need. In the
// last case "é" takes two bytes, so 98 of them and ".txt" make 200, and the ending survives the
// cut.
test.each([
  ["../../etc/passwd", "passwd"],
  ["C:\\a\\b.txt", "b.txt"],
  ["setup.exe. ", "setup.exe"],
  ["con.txt", "_con.txt"],
  ["..", "_"],
  ["a\u202egpj.exe", "a_gpj.exe"],
  [" .bashrc", "_.bashrc"],
  ["Invoice.desktop .", "Invoice.desktop_"],
  [`report.pdf${"\u00a0".repeat(90)}.exe`, "report.pdf .exe"],
  ["a\u200b\u00ad.pdf\u2060", "a.pdf"],
  [
    "\u0645\u06cc\u200c\u062e \u{1f469}\u200d\u{1f4bb}.txt",
    "\u0645\u06cc\u200c\u062e \u{1f469}\u200d\u{1f4bb}.txt",
  ],
  [`${"é".repeat(250)}.txt`, `${"é".repeat(98)}.txt`],
])("%j is kept as %j", (given, kept) => {
  expect(safeFileName(given)).toBe(kept);
});

test("addresses never hold two dots in a row", () => {
  // Reading the name back from the address gives all its dots, so they must be encoded there and
  // not dropped.
  const url = fileUrl({ key: "k", name: "wait... what?.txt" });
  expect(url).not.toContain("..");
  expect(new URL(url, "https://x.y").searchParams.get("name")).toBe("wait... what?.txt");
});

// Units are steps of 1024: 1536 / 1024 gives "1.5 KB", while whole numbers are shown without a
// decimal.
test.each([
  [10, "10 B"],
  [1536, "1.5 KB"],
  [400 * 1024 * 1024, "400 MB"],
])("%i bytes read %s", (bytes, text) => expect(sizeText(bytes)).toBe(text));
