// The last answers of services and their files, for the time without a connection. They can
// be asked for again, so nothing waits for the disk, and a damaged file is thrown away.

import { rmSync } from "node:fs";
import { join } from "node:path";
import { pipeline, Readable, Transform } from "node:stream";
import type { CoreResult } from "@orvane/protocol/core-protocol";
import Database from "better-sqlite3";
import { CHUNK_BYTES } from "../files/file-store.ts";
import { type ForeignMedia, shareOf } from "../files/media.ts";
import { isDamage } from "../store/store.ts";

const MOST_KEPT = 5000;
const PAUSE_MS = 1000;
export const LARGEST_PICTURE = 16 * 1024 * 1024;
const MOST_PICTURE_BYTES = 256 * 1024 * 1024;

const FILE_KEYS = /[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}/g;

type Success = Extract<CoreResult, { readonly ok: true }>;
type NewsStep = (answer: Success) => Success;

export class SeenAnswers {
  #database: Database.Database;
  readonly #path: string;
  readonly #fresh = new Map<string, readonly [account: string, question: string, answer: string]>();
  /** News of answers, which are put in once somebody reads the answer or it is written. */
  readonly #news = new Map<string, [account: string, question: string, steps: NewsStep[]]>();
  #timer: NodeJS.Timeout | undefined;

  constructor(folder: string) {
    this.#path = join(folder, "seen.db");
    this.#database = open(this.#path);
  }

  get(account: string, question: string): string | undefined {
    this.#putIn(`${account} ${question}`);
    const fresh = this.#fresh.get(`${account} ${question}`);
    return fresh ? fresh[2] : this.#read(account, question);
  }

  #read(account: string, question: string): string | undefined {
    return this.#attempt(
      () =>
        this.#database
          .prepare("SELECT answer FROM answers WHERE account = ? AND question = ?")
          .pluck()
          .get(account, question) as string | undefined,
    );
  }

  /** News that came in the same moment are put into it: each step knows which answers it is for. */
  keep(account: string, question: string, answer: string): void {
    this.#fresh.set(`${account} ${question}`, [account, question, answer]);
    this.#writeSoon();
  }

  /** What such questions asked, where they name this conversation or workspace. */
  about(account: string, name: string, id: string): readonly string[] {
    this.#write();
    const sql =
      "SELECT question FROM answers WHERE account = ? AND question GLOB ? AND instr(question, ?)";
    const found = this.#attempt(
      () => this.#database.prepare(sql).pluck().all(account, `${name} *`, id) as readonly string[],
    );
    return (found ?? []).map((question) => question.slice(name.length + 1));
  }

  drop(account: string, questions: readonly string[]): void {
    this.#write();
    this.#attempt(() => {
      const drop = this.#database.prepare("DELETE FROM answers WHERE account = ? AND question = ?");
      for (const question of questions) drop.run(account, question);
    });
  }

  /**
   * The conversation is gone, and so is whatever was seen of it and its threads. The inbox stays:
   * it is asked for again as soon as a row of it has changed.
   */
  dropConversation(account: string, id: string): void {
    this.#dropWhere(
      `(question GLOB '*.* {*' OR question GLOB 'question *' OR question GLOB 'kept *')
         AND question NOT GLOB 'inbox.open *' AND (instr(question, @id) OR instr(answer, @id))`,
      account,
      id,
    );
  }

  /** An agent or a workspace is gone, and so is whatever was asked about it. */
  dropAbout(account: string, id: string): void {
    this.#dropWhere("instr(question, @id)", account, id);
  }

  #dropWhere(isAbout: string, account: string, id: string): void {
    this.#write();
    this.#attempt(() => {
      const sql = `DELETE FROM answers WHERE account = @account AND ${isAbout}`;
      const { changes } = this.#database.prepare(sql).run({ account, id });
      if (changes > 0) this.#dropUnnamedFiles(account);
    });
  }

  /** Whether the file belongs to what this account may see, as far as it was seen. */
  names(account: string, file: string): boolean {
    this.#write();
    const sql = "SELECT 1 FROM answers WHERE account = ? AND instr(answer, ?) LIMIT 1";
    return this.#attempt(() => this.#database.prepare(sql).get(account, file)) !== undefined;
  }

  /** Without a connection, nothing leads to a file that no answer names. */
  #dropUnnamedFiles(account: string): void {
    const answers = this.#database.prepare("SELECT answer FROM answers WHERE account = ?").pluck();
    const named = new Set<string>();
    for (const answer of answers.iterate(account) as Iterable<string>)
      for (const [key] of answer.matchAll(FILE_KEYS)) named.add(key);
    const keys = this.#database.prepare("SELECT key FROM pictures WHERE account = ?").pluck();
    const drop = this.#database.prepare("DELETE FROM pictures WHERE account = ? AND key = ?");
    for (const key of keys.all(account) as string[]) {
      const [file] = key.match(FILE_KEYS) ?? [];
      // A copy has the name of its file before its own.
      if (file && key.startsWith(file) && !named.has(file)) drop.run(account, key);
    }
  }

  /** The answer would be another one by now. */
  change(account: string, question: string, step: NewsStep): void {
    const key = `${account} ${question}`;
    const news = this.#news.get(key);
    if (news) news[2].push(step);
    else this.#news.set(key, [account, question, [step]]);
    this.#writeSoon();
  }

  #putIn(key: string): void {
    const [account = "", question = "", steps = []] = this.#news.get(key) ?? [];
    this.#news.delete(key);
    const answer = steps.length > 0 && (this.#fresh.get(key)?.[2] ?? this.#read(account, question));
    if (!answer) return;
    // A service may tell anything as its news, and what it said before holds then.
    this.#attempt(() => {
      const next = steps.reduce((result, step) => step(result), JSON.parse(answer) as Success);
      this.#fresh.set(key, [account, question, JSON.stringify(next)]);
    });
  }

  #writeSoon(): void {
    this.#timer ??= setTimeout(() => this.#write(), PAUSE_MS).unref();
  }

  /** Passes a picture or another file on, and keeps it once all of it has come. */
  keepingFile(account: string, key: string, media: ForeignMedia): ForeignMedia {
    const { status, contentType, contentRange, contentLength = 0, chunks } = media;
    // Players ask for everything from the first byte on.
    const isWhole =
      status === 200 || contentRange === `bytes 0-${contentLength - 1}/${contentLength}`;
    if (!isWhole || contentLength > LARGEST_PICTURE) return media;
    const parts: Uint8Array[] = [];
    let size = 0;
    const keep = () => {
      if (size <= LARGEST_PICTURE) this.keepPicture(account, key, contentType, parts);
    };
    const passed = new Transform({
      highWaterMark: CHUNK_BYTES,
      transform: (part: Uint8Array, _encoding, done) => {
        size += part.length;
        // Not every answer tells its length ahead. Whoever gets a part may move its memory
        // to another thread.
        if (size <= LARGEST_PICTURE) parts.push(Buffer.from(part));
        done(null, part);
        // Whoever has all of it may not wait for the end.
        if (size === contentLength) keep();
      },
      flush: (done) => {
        if (contentLength === 0) keep();
        done();
      },
    });
    // Whoever reads hears of a line that breaks.
    return { ...media, chunks: pipeline(chunks, passed, () => undefined) };
  }

  keepPicture(account: string, key: string, type: string, parts: readonly Uint8Array[]): void {
    this.#attempt(() => {
      const bytes = Buffer.concat(parts);
      this.#database.transaction(() => {
        this.#database
          .prepare("INSERT OR REPLACE INTO pictures VALUES (?, ?, ?, ?, ?)")
          .run(account, key, type, Date.now(), bytes);
        this.#database
          .prepare(
            `DELETE FROM pictures WHERE rowid IN (SELECT id FROM
               (SELECT rowid AS id, sum(length(bytes)) OVER (ORDER BY seen_at DESC) AS size
                FROM pictures) WHERE size > ?)`,
          )
          .run(MOST_PICTURE_BYTES);
      })();
    });
  }

  file(account: string, key: string, range: string | null): ForeignMedia | undefined {
    const kept = this.#attempt(
      () =>
        this.#database
          .prepare("SELECT type, bytes FROM pictures WHERE account = ? AND key = ?")
          .get(account, key) as { readonly type: string; readonly bytes: Buffer } | undefined,
    );
    if (!kept) return undefined;
    const { type: contentType, bytes } = kept;
    const { part, ...facts } = shareOf(bytes.length, range);
    const wanted = part ? bytes.subarray(part.start, part.end + 1) : bytes;
    const chunks = Readable.from(facts.status === 416 ? [] : [wanted]);
    return { ...facts, contentType, chunks };
  }

  forget(account: string): void {
    this.#write();
    this.#attempt(() => {
      for (const table of ["answers", "pictures"])
        this.#database.prepare(`DELETE FROM ${table} WHERE account = ?`).run(account);
    });
  }

  close(): void {
    this.#write();
    this.#database.close();
  }

  #write(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    for (const key of [...this.#news.keys()]) this.#putIn(key);
    const fresh = [...this.#fresh.values()];
    this.#fresh.clear();
    if (fresh.length === 0) return;
    this.#attempt(() => {
      this.#database.transaction(() => {
        const insert = this.#database.prepare("INSERT OR REPLACE INTO answers VALUES (?, ?, ?, ?)");
        for (const answer of fresh) insert.run(...answer, Date.now());
        this.#database
          .prepare(
            `DELETE FROM answers WHERE seen_at <
               (SELECT seen_at FROM answers ORDER BY seen_at DESC LIMIT 1 OFFSET ?)`,
          )
          .run(MOST_KEPT);
      })();
    });
  }

  #attempt<T>(step: () => T): T | undefined {
    try {
      return step();
    } catch (error) {
      console.warn("[Core] what was seen of a service could not be kept:", error);
      // Nothing could be deleted there either.
      if (isDamage(error)) {
        this.#database.close();
        this.#database = openAnew(this.#path);
      }
      return undefined;
    }
  }
}

function open(path: string): Database.Database {
  try {
    return prepare(path);
  } catch {
    return openAnew(path);
  }
}

function openAnew(path: string): Database.Database {
  for (const ending of ["", "-journal", "-wal", "-shm"]) rmSync(path + ending, { force: true });
  return prepare(path);
}

function prepare(path: string): Database.Database {
  const database = new Database(path);
  try {
    // A log beside the file would keep what was deleted or said anew. A journal in memory would be
    // gone with a process that is killed as it writes, and the file would be damaged.
    database.pragma("journal_mode = DELETE");
    database.pragma("synchronous = OFF");
    database.pragma("secure_delete = ON");
    database.exec(
      `CREATE TABLE IF NOT EXISTS answers (account TEXT, question TEXT, answer TEXT NOT NULL,
         seen_at INTEGER NOT NULL, PRIMARY KEY (account, question));
       CREATE INDEX IF NOT EXISTS answers_by_age ON answers (seen_at);
       CREATE TABLE IF NOT EXISTS pictures (account TEXT, key TEXT, type TEXT NOT NULL,
         seen_at INTEGER NOT NULL, bytes BLOB NOT NULL, PRIMARY KEY (account, key))`,
    );
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}
