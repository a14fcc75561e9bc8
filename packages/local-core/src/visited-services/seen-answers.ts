// The last answers of services, for the time without a connection. They can be asked for
// again, so nothing waits for the disk, and a damaged file is thrown away.

import { rmSync } from "node:fs";
import { join } from "node:path";
import Database from "better-sqlite3";

const MOST_KEPT = 5000;
const PAUSE_MS = 1000;

export class SeenAnswers {
  readonly #database: Database.Database;
  readonly #fresh = new Map<string, readonly [account: string, question: string, answer: string]>();
  #timer: NodeJS.Timeout | undefined;

  constructor(folder: string) {
    this.#database = open(join(folder, "seen.db"));
  }

  get(account: string, question: string): string | undefined {
    const fresh = this.#fresh.get(`${account} ${question}`);
    if (fresh) return fresh[2];
    return this.#attempt(
      () =>
        this.#database
          .prepare("SELECT answer FROM answers WHERE account = ? AND question = ?")
          .pluck()
          .get(account, question) as string | undefined,
    );
  }

  keep(account: string, question: string, answer: string): void {
    this.#fresh.set(`${account} ${question}`, [account, question, answer]);
    this.#timer ??= setTimeout(() => this.#write(), PAUSE_MS).unref();
  }

  forget(account: string): void {
    this.#write();
    this.#attempt(() =>
      this.#database.prepare("DELETE FROM answers WHERE account = ?").run(account),
    );
  }

  close(): void {
    this.#write();
    this.#database.close();
  }

  #write(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    const fresh = [...this.#fresh.values()];
    this.#fresh.clear();
    if (fresh.length === 0) return;
    this.#attempt(() =>
      this.#database.transaction(() => {
        const insert = this.#database.prepare("INSERT OR REPLACE INTO answers VALUES (?, ?, ?, ?)");
        for (const answer of fresh) insert.run(...answer, Date.now());
        this.#database
          .prepare(
            `DELETE FROM answers WHERE seen_at <
               (SELECT seen_at FROM answers ORDER BY seen_at DESC LIMIT 1 OFFSET ?)`,
          )
          .run(MOST_KEPT);
      })(),
    );
  }

  #attempt<T>(step: () => T): T | undefined {
    try {
      return step();
    } catch (error) {
      console.warn("[Core] what was seen of a service could not be kept:", error);
      return undefined;
    }
  }
}

function open(path: string): Database.Database {
  try {
    return prepare(path);
  } catch {
    for (const ending of ["", "-wal", "-shm"]) rmSync(path + ending, { force: true });
    return prepare(path);
  }
}

function prepare(path: string): Database.Database {
  const database = new Database(path);
  try {
    database.pragma("journal_mode = WAL");
    database.pragma("synchronous = OFF");
    database.exec(
      `CREATE TABLE IF NOT EXISTS answers (account TEXT, question TEXT, answer TEXT NOT NULL,
         seen_at INTEGER NOT NULL, PRIMARY KEY (account, question));
       CREATE INDEX IF NOT EXISTS answers_by_age ON answers (seen_at)`,
    );
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}
