/*
 * Runs the store of seen answers on temporary folders and checks what it gives back and which
 * bytes stay in its files. What is kept or changed waits in memory first, and reaches the database
 * after a pause of one second or when a call such as forget, dropConversation or close writes it.
 * So a test that reads the disk has to close the store or run the timers first. Each test closes
 * its store before it removes the folder.
 */
import { randomUUID } from "node:crypto";
import {
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Readable } from "node:stream";
import { text } from "node:stream/consumers";
import Database from "better-sqlite3";
import { expect, test, vi } from "vitest";
import { SeenAnswers } from "./seen-answers.ts";

test("what somebody has seen whole is there later, though its reader moved the memory", async () => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-seen-"));
  const seen = new SeenAnswers(folder);
  // Two parts of 6 bytes make up the 12 of `contentLength`. From 0 the range reads "bytes 0-11/12"
  // and counts as whole; from 7 it reads "bytes 7-18/19", which doesn't begin at the first byte
  // and is passed on without being kept.
  const song = ["by the", " river"].map((words) => new TextEncoder().encode(words));
  const answer = (from: number) => ({
    status: 206,
    contentType: "audio/mpeg",
    contentRange: `bytes ${from}-${from + 11}/${from + 12}`,
    contentLength: 12,
    chunks: Readable.from(song.map((part) => part.slice())),
  });
  // The transfer empties the chunk's memory as soon as it arrives. The store has to have copied it
  // by then, or it would join empty parts at the end.
  for await (const chunk of seen.keepingFile("ann", "song", answer(0)).chunks)
    structuredClone(chunk, { transfer: [chunk.buffer] });
  await text(seen.keepingFile("ann", "rest", answer(7)).chunks);

  expect(seen.file("ann", "rest", null)).toBeUndefined();
  expect(seen.file("ben", "song", null)).toBeUndefined();
  // Byte 7 of "by the river" is the "r", so an open range gives bytes 7 to 11, which are 5.
  const part = seen.file("ann", "song", "bytes=7-");
  expect(part).toMatchObject({ status: 206, contentRange: "bytes 7-11/12", contentLength: 5 });
  expect(part && (await text(part.chunks))).toBe("river");
  seen.close();
  rmSync(folder, { recursive: true });
});

test("news that come just before the answer that lacks them aren't lost", () => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-seen-"));
  const seen = new SeenAnswers(folder);
  const answer = (rev: number, data: string) => ({ ok: true, rev, data }) as const;
  // Nothing is known yet, so both steps wait. Once revision 3 is kept, the step for 2 leaves it
  // alone and the step for 4 replaces it.
  for (const rev of [2, 4])
    seen.change("ann", "inbox.open {}", (known) => (rev > known.rev ? answer(rev, "news") : known));
  seen.keep("ann", "inbox.open {}", JSON.stringify(answer(3, "told")));
  expect(seen.get("ann", "inbox.open {}")).toBe(JSON.stringify(answer(4, "news")));
  // Reading has used up the waiting steps, so a newer answer stays as it came.
  seen.keep("ann", "inbox.open {}", JSON.stringify(answer(5, "told")));
  expect(seen.get("ann", "inbox.open {}")).toBe(JSON.stringify(answer(5, "told")));
  seen.close();
  rmSync(folder, { recursive: true });
});

test("news that can't be put in leave the answer as it was", () => {
  const warned = vi.spyOn(console, "warn").mockReturnValue();
  const folder = mkdtempSync(join(tmpdir(), "orvane-seen-"));
  const seen = new SeenAnswers(folder);
  const answer = JSON.stringify({ ok: true, rev: 1, data: { rows: [] } });
  seen.keep("ann", "inbox.open {}", answer);
  // `data` has no such function, so the step throws when `close` puts the news in. The news is
  // taken off the list before it is tried, hence a single warning, and the untouched answer is
  // then written.
  seen.change("ann", "inbox.open {}", ({ data }) => (data as { none: () => never }).none());
  seen.close();
  const later = new SeenAnswers(folder);
  expect(later.get("ann", "inbox.open {}")).toBe(answer);
  expect(warned).toHaveBeenCalledOnce();
  later.close();
  warned.mockRestore();
  rmSync(folder, { recursive: true });
});

test("what an answer no longer says is in no file", () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const folder = mkdtempSync(join(tmpdir(), "orvane-seen-"));
  const seen = new SeenAnswers(folder);
  // Reads whatever lies in the folder, a journal too, with one character for each byte.
  const files = () => readdirSync(folder).map((name) => readFileSync(join(folder, name), "latin1"));
  for (const answer of ["otter", "badger"]) {
    seen.keep("ann", "inbox.open {}", answer);
    vi.runAllTimers();
    // Shows that the word did reach the disk, without which its later absence would prove nothing.
    expect(files().join()).toContain(answer);
  }
  expect(files().join()).not.toContain("otter");
  vi.useRealTimers();
  seen.close();
  rmSync(folder, { recursive: true });
});

test("what an earlier version had in its log as it was killed is there, and then in one file", () => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-seen-"));
  const [running, left] = [join(folder, "running"), join(folder, "left")];
  mkdirSync(running);
  new SeenAnswers(running).close();
  const earlier = new Database(join(running, "seen.db"));
  earlier.pragma("journal_mode = WAL");
  earlier.exec("INSERT INTO answers VALUES ('ann', 'inbox.open {}', 'otter', 1)");
  // Copied while the other connection is still open: closing the last one would move the log into
  // the database and leave nothing to recover.
  cpSync(running, left, { recursive: true });
  earlier.close();
  expect(readdirSync(left)).toContain("seen.db-wal");
  const seen = new SeenAnswers(left);
  expect(seen.get("ann", "inbox.open {}")).toBe("otter");
  // Changing the journal mode on opening brings the log into the database and removes the files
  // beside it.
  expect(readdirSync(left)).toEqual(["seen.db"]);
  seen.close();
  rmSync(folder, { recursive: true });
});

test("a file that a power cut has damaged inside makes room for a new one", () => {
  const warned = vi.spyOn(console, "warn").mockReturnValue();
  const folder = mkdtempSync(join(tmpdir(), "orvane-seen-"));
  const path = join(folder, "seen.db");
  const before = new SeenAnswers(folder);
  for (let place = 0; place < 200; place += 1) before.keep("ann", `${place}`, "otter".repeat(500));
  before.close();
  // Overwrites bytes 20480 to 204799 and spares the beginning. The store still opens, and the
  // damage shows once `forget` walks through the rows, which gives the one warning.
  writeFileSync(path, readFileSync(path).fill(7, 5 * 4096, 50 * 4096));
  const seen = new SeenAnswers(folder);
  seen.forget("ann");
  expect(warned).toHaveBeenCalledOnce();
  expect(readFileSync(path).includes("otter")).toBe(false);
  seen.keep("ann", "inbox.open {}", "badger");
  seen.close();
  expect(readFileSync(path).includes("badger")).toBe(true);
  warned.mockRestore();
  rmSync(folder, { recursive: true });
});

test("nothing is left of a deleted conversation, its threads and files", () => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-seen-"));
  const seen = new SeenAnswers(folder);
  const [group, file, older, face] = Array.from({ length: 4 }, () => randomUUID());
  const place = (kind: string) => `conv.open {"convStreamId":"${kind}"}`;
  seen.keep("ann", place(`group:${group}`), `otter /_media/files/${file} /_media/files/${face}`);
  seen.keep("ann", place(`thread:${group}:m`), "otter");
  seen.keep("ann", 'search.queryLocal {"query":"ott"}', `otter in ${group}`);
  // What an agent of this computer asked there, and said of its trouble.
  seen.keep("ann", "question 1", `{"command":"otter","conversation":"group:${group}"}`);
  seen.keep("ann", `kept group:${group} 2`, "otter");
  // The first is about another conversation and still names `face`. The second names the deleted
  // one, but its question has no dot and no known prefix, so unsent words stay.
  const others = [
    [place("group:other"), `/_media/files/${face}`],
    ["drafts", `{"group:${group}":"never sent"}`],
  ] as const;
  for (const [question, answer] of others) seen.keep("ann", question, answer);
  const words = [new TextEncoder().encode("otter")];
  // `older` is named by no answer and goes with the first sweep. The copy goes with `file`, whose
  // key it begins with.
  for (const key of [file, `${file}.480.part`, older, face])
    seen.keepPicture("ann", `${key}`, "text/plain", words);

  seen.dropConversation("ann", `${group}`);
  for (const [question, answer] of others) expect(seen.get("ann", question)).toBe(answer);
  expect(seen.file("ann", `${face}`, null)).toBeDefined();
  // With this the last answer that names `face` goes, and the picture with it.
  seen.dropConversation("ann", "other");
  seen.close();
  expect(readFileSync(join(folder, "seen.db")).includes("otter")).toBe(false);
  rmSync(folder, { recursive: true });
});
