/*
 * Checks the file commands from a page's call down to what reaches the core, the disk or the
 * system. Most tests open a test shell whose core records its calls in `asked`, and compare the
 * last of them with what the page sent. Real files lie in one temporary folder, while windows,
 * dialogs and the system are played by a memory host. Downloads replace the core's command to
 * control when and how the file is written. The test of web pictures builds the commands directly,
 * because it needs a fetch of its own.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import type { CoreResult } from "@orvane/protocol/core-protocol";
import { afterAll, describe, expect, test, vi } from "vitest";
import type { HostRequest, HostResponse } from "../../platform/host.ts";
import { HostFile } from "../../platform/host-file.ts";
import { MemoryHost } from "../../platform/memory-host.ts";
import { MemoryPage } from "../../platform/memory-window.ts";
import { createTestShell } from "../test-shell.ts";
import { isDocumentPath } from "./document-path.ts";
import { fileCommands } from "./file-commands.ts";
import { ChosenPictures } from "./outside-files.ts";
import { UploadFileRegistry } from "./upload-files.ts";

/**
 * Shared by all tests here and removed after the last one, so file names must differ wherever a
 * test relies on what its file holds.
 */
const folder = mkdtempSync(join(tmpdir(), "orvane-files-"));
afterAll(() => rmSync(folder, { recursive: true }));
/**
 * Every file starts out as "text". Later tests read that word again to prove that a file was left
 * alone.
 */
const fileNamed = (name: string) => {
  const path = join(folder, name);
  writeFileSync(path, "text");
  return path;
};
/**
 * The call comes from the page itself, so the handle belongs to that page and to no other.
 */
const register = (page: MemoryPage, path: string) =>
  page.call("upload:registerFile", [new HostFile(path)]) as Promise<string>;
const command = (page: MemoryPage, name: string, params: object) =>
  page.call("core:command", [name, params]);
/**
 * Holds only the code, for `toMatchObject`, so messages can change without breaking these tests.
 */
const refused = (code: string) => ({ ok: false, error: { code } });

test("a page uploads what it was given, and nothing else", async () => {
  const shell = createTestShell();
  const { page } = shell.openMain();
  shell.windowManager.toggleQuickAsk();
  // The main window was opened first, so the second entry is Quick Ask. It serves as the other
  // page, whose handles must not work here.
  const other = shell.host.opened[1]!.page;
  const localPath = fileNamed("given.txt");
  const fileHandle = await register(page, localPath);
  const foreign = await register(other, localPath);
  // An entry with `data` brings its own content. It needs no handle and reaches the core
  // unchanged.
  const made = { name: "made", mimeType: "text/plain", data: "eA==" };
  const stage = (params: object) => command(page, "conv.stageAttachment", params);

  await stage({ convStreamId: "group:g", files: [{ name: "a", fileHandle }, made] });
  expect(shell.asked.at(-1)).toMatchObject({
    name: "conv.stageAttachment",
    args: { convStreamId: "group:g", files: [{ name: "a", localPath }, made] },
  });
  // The core gets a path in place of the handle. The handle must not slip through anywhere else in
  // the call either.
  expect(JSON.stringify(shell.asked.at(-1))).not.toContain(fileHandle);
  // A `HostFile` with a path is sent as `localPath`. One with an empty path has only bytes, so its
  // entry keeps nothing but the `localId`, and the bytes follow under that name.
  const picked = { localId: "1", file: new HostFile(localPath) };
  const pasted = { localId: "2", file: new HostFile("", async () => new Uint8Array([1, 2])) };
  await stage({ files: [picked, pasted] });
  expect(shell.asked.at(-1)?.args).toEqual({
    files: [{ localId: "1", localPath }, { localId: "2" }],
  });
  // The command answers before the bytes are delivered, so the test has to wait for them.
  await vi.waitFor(() =>
    expect(shell.told).toEqual([["receiveFile", "2", new Uint8Array([1, 2])]]),
  );
  // Counted here and compared after the refusals below: none of them may reach the core, not even
  // to be turned down there.
  const before = shell.asked.length;
  // Each entry names no file, a file of another page, or a path in the page's own words. A good
  // handle doesn't help when a path stands beside it or beside the list.
  for (const params of [
    {},
    { files: [{ name: "a" }] },
    { files: [{ file: { path: localPath } }] },
    { files: [{ fileHandle: foreign }] },
    { files: [{ fileHandle, localPath }] },
    { files: [{ local_path: localPath }] },
    { files: [{ fileHandle }], localPath },
  ])
    expect(await stage(params), JSON.stringify(params)).toMatchObject(
      refused("FILE_NOT_REGISTERED"),
    );
  // This command takes a single file at the top level, so a list beside a good handle is refused.
  expect(await command(page, "transfer.upload", { fileHandle, files: [] })).toMatchObject(
    refused("FILE_NOT_REGISTERED"),
  );
  // A list with one name turns into that same name when used as a key. The call must still meet
  // the check of its paths.
  const disguised = [["conv.stageAttachment"], { files: [{ localPath }] }];
  expect(await page.call("core:command", disguised)).toMatchObject(refused("FILE_NOT_REGISTERED"));
  expect(shell.asked).toHaveLength(before);

  // The handle is still known, but its path now holds a link to another file. This shows that the
  // file is looked at when it is uploaded, not only when it is registered.
  rmSync(localPath);
  symlinkSync(fileNamed("secret.txt"), localPath);
  expect(await stage({ files: [{ fileHandle }] })).toMatchObject(refused("file_unreadable"));
});

test("signing out and the 501st file make older handles worthless", async () => {
  const { openMain, emit } = createTestShell();
  const { page } = openMain();
  const path = fileNamed("many.txt");
  const upload = (fileHandle: string) => command(page, "transfer.upload", { fileHandle });
  const first = await register(page, path);
  const second = await register(page, path);
  // With the two above this makes 501 files in one window. The limit is 500, so exactly the oldest
  // handle falls out: the first is refused and the second still works.
  for (let count = 3; count <= 501; count += 1) await register(page, path);
  expect(await upload(first)).toMatchObject(refused("FILE_NOT_REGISTERED"));
  expect(await upload(second)).toMatchObject({ ok: true });
  // Signing out drops the handles of the window, even those well within the limit.
  emit("auth", "auth_state_changed", { state: "signed_out" });
  expect(await upload(second)).toMatchObject(refused("FILE_NOT_REGISTERED"));
});

// The last ending decides, in capitals or not, after dots and spaces at the end are dropped. A dot
// in a folder's name doesn't count, and neither does one that begins the name: `.pdf` has no
// ending.
test.each([
  ["report.PDF", true],
  ["/home/a.b/notes", false],
  ["C:\\files\\setup.exe.", false],
  ["letter.docx . ", true],
  [".pdf", false],
  ["mail.eml", true],
  ["photos.tar.gz", true],
  ["report.pdf.jnlp", false],
  ["sheet.xlsm", false],
])("%s opens with a double click: %s", (path, opens) => expect(isDocumentPath(path)).toBe(opens));

test("a file of others opens in its application, and programs only show in their folder", async () => {
  const opened: string[] = [];
  const host = new MemoryHost();
  // Records what would be opened. What is only revealed is listed by the host in `handedOver`.
  host.system.openPath = async (path) => void opened.push(path);
  const open = async (path: string, name: string) => {
    const answers = { "system.quickLookAttachment": { path } };
    // Each call gets a new shell but the same host, so both lists gather the results of all three
    // calls.
    const { page } = createTestShell({ host, answers }).openMain();
    return command(page, "system.openAttachmentExternal", { url: "/_media/files/1", name });
  };
  expect(await open("/tmp/1/report.pdf", "report.pdf")).toMatchObject({ data: { opened: true } });
  await open("/tmp/1/x.sh", "x.txt");
  await open("/tmp/1/x.txt", "run.command");
  // Only the first file is a document by both its path and its shown name. The other two fail by
  // one of them, and are revealed instead.
  expect(opened).toEqual(["/tmp/1/report.pdf"]);
  expect(host.handedOver).toEqual(["/tmp/1/x.sh", "/tmp/1/x.txt"]);
});

test("what is dragged is a copy of its own, to be changed where it arrives", async () => {
  const { openMain, asked } = createTestShell({
    answers: { "system.quickLookAttachment": { path: "/tmp/1/report.pdf" } },
  });
  const { page } = openMain();
  const file = { url: "/_media/files/1", name: "report.pdf" };
  await command(page, "system.offerAttachment", file);
  // The mark `toDrag` tells the core that this copy is to be given away. `toEqual` passes over the
  // `isAhead` that is sent as undefined.
  expect(asked.at(-1)?.args).toEqual({ ...file, toDrag: true });
  expect(page.offered).toEqual([{ name: file.url, path: "/tmp/1/report.pdf" }]);
  await command(page, "system.openAttachmentExternal", file);
  // Opening the same file asks without the mark, so the two requests stay distinct for the core.
  expect(asked.at(-1)?.args).toEqual(file);
});

describe("a download", () => {
  // Lets `write` play the core's part in a download. It gets the `destPath`, and may return a
  // promise to take its time or a failure to be answered.
  const start = (write: (path: string) => unknown) => {
    const shell = createTestShell();
    const query = shell.core.command;
    shell.core.command = async (context, name, args) => {
      const answer = await query(context, name, args);
      if (name !== "system.downloadAttachment") return answer;
      // A `write` that returns nothing leaves the test core's own answer in force.
      return ((await write((args as { destPath: string }).destPath)) as CoreResult) ?? answer;
    };
    const { page } = shell.openMain();
    const download = (suggestedName: string) =>
      command(page, "system.downloadAttachment", { url: "/_media/files/1", suggestedName });
    return { host: shell.host, download };
  };

  test("is finished first, and then goes where the person says, or nowhere", async () => {
    let own = "";
    const { host, download } = start((path) => {
      own = path;
      writeFileSync(path, "whole");
    });
    // No place is set yet, which the host treats as a cancel.
    expect(await download("../x/a:b?.txt")).toMatchObject(refused("DOWNLOAD_CANCELLED"));
    host.savePath = fileNamed("chosen.txt");
    expect(await download("")).toMatchObject({ ok: true });
    expect(readFileSync(host.savePath, "utf8")).toBe("whole");
    // The copy in the temporary folder is gone once the file has reached its place.
    expect(existsSync(own)).toBe(false);
    // No system takes a name of so many bytes.
    await download(`${"\u8a08".repeat(100)}.pdf`);
    // The names offered by the three downloads: the folder part is dropped and forbidden
    // characters become `_`, an empty name becomes `attachment`, and a long one is cut before its
    // ending. The 65 characters take three bytes each, which makes 199 bytes with `.pdf`; one more
    // would make 202.
    const offered = ["a_b_.txt", "attachment", `${"\u8a08".repeat(65)}.pdf`];
    expect(host.asked).toMatchObject(offered.map((defaultPath) => ({ defaultPath })));
  });

  test("that takes long comes while the person chooses, and ends with a cancel", async () => {
    let own = "";
    let finish = () => {};
    const { host, download } = start(
      (path) =>
        new Promise((resolve) => {
          own = path;
          finish = () => resolve(writeFileSync(path, "whole"));
        }),
    );
    host.savePath = fileNamed("film.mp4");
    const saved = download("film.mp4");
    // The dialog appears although the download hasn't finished, since `saveFile` waits only a
    // moment before it asks.
    await vi.waitFor(() => expect(host.asked).toHaveLength(1));
    // The person has already chosen this file, but it keeps its old content until the new one is
    // complete.
    expect(readFileSync(host.savePath, "utf8")).toBe("text");
    finish();
    expect(await saved).toMatchObject({ ok: true });
    expect(readFileSync(host.savePath, "utf8")).toBe("whole");
    host.savePath = null;
    expect(await download("film.mp4")).toMatchObject(refused("DOWNLOAD_CANCELLED"));
    // This second download never finishes, and its folder must go all the same.
    expect(existsSync(dirname(own))).toBe(false);
  });

  test("that fails leaves the person's file alone, and says so", async () => {
    // A failure that comes at once is told without a dialog, hence the empty `asked` below.
    const { host, download } = start(() => refused("not_found"));
    host.savePath = fileNamed("kept.txt");
    expect(await download("kept.txt")).toMatchObject(refused("not_found"));
    expect(readFileSync(host.savePath, "utf8")).toBe("text");
    expect(host.asked).toEqual([]);

    const other = start((path) => writeFileSync(path, "whole"));
    // The download itself succeeds and only the last step to the chosen place fails, so the code
    // differs from that of a failed download.
    other.host.savePath = join(folder, "no such folder", "a.txt");
    expect(await other.download("a.txt")).toMatchObject(refused("file_not_written"));

    // Here the core reports a cancel that the person never made. It must not pass for one, so the
    // answer is a failure to write.
    const calledOff = start(() => refused("DOWNLOAD_CANCELLED"));
    expect(await calledOff.download("a.txt")).toMatchObject(refused("file_not_written"));
  });
});

test("a picture of the web is saved, sent on and opened, and what comes in its place is not", async () => {
  const host = new MemoryHost();
  // Answers with status 200 for every address, and only the content type tells a picture from a
  // page. So the refusals below rest on the type alone.
  const fetch = async ({ url }: HostRequest): Promise<HostResponse> => ({
    status: 200,
    headers: [["Content-Type", url.endsWith(".png") ? "image/png" : "text/html"]],
    body: new Blob(["drawn"]).stream(),
  });
  const { core, asked } = createTestShell();
  const commands = fileCommands({
    core,
    host,
    uploadFiles: new UploadFileRegistry(),
    chosenPictures: new ChosenPictures(fetch),
    nextRev: () => 1,
  });
  const request = (params: object) => ({
    page: new MemoryPage(1, new Map()),
    window: null,
    params: { ...params },
    newContext: () => ({ windowId: "main", traceId: "" }),
  });
  const download = (url: string) =>
    commands["system.downloadAttachment"](request({ url, suggestedName: "sales.png" }));
  const forward = (url: string) =>
    commands["conv.forwardAttachment"](request({ url, name: "sales.png", mimeType: "image/gif" }));
  const [gone, sales] = ["https://a.example/gone", "http://a.example/sales.png"];
  host.savePath = fileNamed("sales.png");
  expect(await download(gone)).toMatchObject(refused("not_found"));
  expect(await forward(gone)).toMatchObject(refused("not_found"));
  expect(readFileSync(host.savePath, "utf8")).toBe("text");
  // A picture that didn't come must not leave an empty attachment behind in the conversation.
  expect(asked.map(({ name }) => name)).not.toContain("conv.stageAttachment");

  expect(await download(sales)).toMatchObject({ ok: true });
  expect(readFileSync(host.savePath, "utf8")).toBe("drawn");
  await forward(sales);
  const data = Buffer.from("drawn").toString("base64");
  // The page said `image/gif`, but the type that came with the picture is the one staged.
  expect(asked.at(-1)).toMatchObject({
    name: "conv.stageAttachment",
    args: { files: [{ name: "sales.png", mimeType: "image/png", data }] },
  });
  await commands["system.openAttachmentExternal"](request({ url: sales, name: "sales.png" }));
  // The address was given with `http:` and is handed to the system with `https:`.
  expect(host.handedOver).toEqual(["https://a.example/sales.png"]);
});

test("a text that a page has made is saved as it is", async () => {
  const { openMain, host } = createTestShell();
  host.savePath = join(folder, "table.csv");
  // The mark at the start and the accented letter show that nothing is trimmed or encoded anew on
  // the way.
  const text = "\ufeffname,sum\nÉva,1\n";
  const saved = await command(openMain().page, "system.saveText", {
    suggestedName: "table.csv",
    text,
  });
  expect(saved).toMatchObject({ ok: true });
  expect(readFileSync(host.savePath, "utf8")).toBe(text);
});

test("a forwarded file is staged under one trace, whatever it is by then", async () => {
  const localPath = fileNamed("forward.txt");
  const answers = { "system.quickLookAttachment": { path: localPath } };
  const { openMain, asked } = createTestShell({ answers });
  const { page } = openMain();
  const target = { workspaceId: "w", convStreamId: "group:g" };
  await command(page, "conv.forwardAttachment", { ...target, url: "/a", name: "forward.txt" });
  // Forwarding makes two calls in this order: first for the copy, then to stage it.
  const [copied, staged] = asked.slice(-2);
  // The page gave no type, so the general one is expected.
  const mimeType = "application/octet-stream";
  expect(staged?.args).toEqual({
    ...target,
    files: [{ name: "forward.txt", mimeType, localPath }],
  });
  expect(staged?.traceId).toBe(copied?.traceId);
});
