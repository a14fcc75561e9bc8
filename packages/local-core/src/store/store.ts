// One SQLite file, one writer. What can't be read any more is noted, and the next
// start brings all the rest into a new store. The damaged one is set aside, never
// written over: somebody may still get more out of it.

import {
  copyFileSync,
  existsSync,
  mkdirSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { getOrMake } from "@orvane/core/get-or-make";
import type { StoreLoss } from "@orvane/protocol/records/workspace";
import Database from "better-sqlite3";
import { type FileLock, lockAlone } from "./file-lock.ts";
import { type FailedTry, keepFormer, restoreFormer } from "./former-store.ts";
import { mend } from "./mend.ts";
import { DAMAGED_ONE, dropCopies, dropLapsedCopies, dropLapsedDaily } from "./older-copies.ts";
import { salvage } from "./salvage/salvage.ts";
import { readSpare, writeSpare } from "./salvage/spare.ts";
import { ofThisRun, schemaSteps } from "./schema.ts";
import { CHANGING, DAMAGED, STORE } from "./store-files.ts";

export type Bound = string | number | null | Readonly<Record<string, string | number | null>>;

export interface Schema {
  readonly steps: readonly string[];
  readonly mend: (database: Database.Database, loss: StoreLoss) => void;
}

export class Store {
  readonly #statements = new Map<string, Database.Statement>();
  /** Called once when damage is found. The store goes on with what it can read. */
  onDamage: ((error: Error) => void) | undefined;

  readonly #database: Database.Database;
  readonly #lock: FileLock;
  readonly #stopDaily: () => void;
  #emptying: NodeJS.Timeout | undefined;
  /** The last run didn't end in order. */
  readonly wasCutOff: boolean;

  private constructor(database: Database.Database, lock: FileLock, wasCutOff: boolean) {
    this.#database = database;
    database.exec(ofThisRun);
    this.#lock = lock;
    this.wasCutOff = wasCutOff;
    this.#stopDaily = dropLapsedDaily(database.name);
  }

  /** Nobody else may serve the folder: each would take the other's work for left-overs. */
  static open(folder: string, schema: Schema = { steps: schemaSteps, mend }, failed?: FailedTry) {
    mkdirSync(folder, { recursive: true });
    let lock: FileLock | undefined;
    try {
      lock = lockAlone(join(folder, LOCK));
      if (!lock) {
        const message = `Orvane already serves this folder: ${folder}`;
        throw Object.assign(new Error(message), { code: "STORE_IN_USE" });
      }
      return Store.#openLocked(join(folder, STORE), lock, schema, failed);
    } catch (error) {
      lock?.release();
      throw Object.assign(error as Error, { path: folder });
    }
  }

  static #openLocked(path: string, lock: FileLock, schema: Schema, failed?: FailedTry): Store {
    finishRepair(path);
    if (isEmptied(path)) writeFileSync(path + DAMAGED, "");
    if (existsSync(path + DAMAGED)) repair(path, schema);
    const wasCutOff = existsSync(path + IN_USE);
    try {
      const store = new Store(openSound(path, schema.steps, failed), lock, wasCutOff);
      store.keepSpare();
      return store;
    } catch (error) {
      if (!isDamage(error)) throw error;
      console.error("[Core] The store is damaged:", error);
      writeFileSync(path + DAMAGED, "");
      repair(path, schema);
      return new Store(openSound(path, schema.steps), lock, false);
    }
  }

  get path(): string {
    return this.#database.name;
  }

  all<Row>(sql: string, ...values: Bound[]): Row[] {
    return this.#statement(sql).all(...values) as Row[];
  }

  get<Row>(sql: string, ...values: Bound[]): Row | undefined {
    return this.#statement(sql).get(...values) as Row | undefined;
  }

  /** The first column of the first row. */
  value<T extends string | number | null>(sql: string, ...values: Bound[]): T | undefined {
    const row = this.get<Record<string, T>>(sql, ...values);
    return row && Object.values(row)[0];
  }

  /** Whether there is any row. */
  has(sql: string, ...values: Bound[]): boolean {
    return this.get(sql, ...values) !== undefined;
  }

  /** The first column of all rows. */
  values<T extends string | number | null>(sql: string, ...values: Bound[]): T[] {
    return this.all<Record<string, T>>(sql, ...values).map((row) => Object.values(row)[0] as T);
  }

  /** Returns how many rows were changed. */
  run(sql: string, ...values: Bound[]): number {
    const { changes } = this.#statement(sql).run(...values);
    if (changes > 0) this.#emptyLater();
    return changes;
  }

  /** Gives the row as it is stored. Undefined where there was one with its key, and is to stay. */
  insert<Row>(
    table: string,
    row: Readonly<Record<string, string | number | null | undefined>>,
    otherwise: "ABORT" | "IGNORE" | "REPLACE" = "ABORT",
  ): Row | undefined {
    const columns = Object.keys(row);
    const values = columns.map((column) => `@${column}`);
    this.#emptyLater();
    return this.get<Row>(
      `INSERT OR ${otherwise} INTO ${table} (${columns}) VALUES (${values}) RETURNING *`,
      row as Bound,
    );
  }

  #emptyLater(): void {
    this.#emptying ??= setTimeout(() => this.#emptyLog(), EMPTY_MS).unref();
  }

  /** What was written over or deleted stands in the log beside the store until that is emptied. */
  #emptyLog(): void {
    this.#emptying = undefined;
    try {
      // Somebody may be reading a copy. The next change comes back to it, or the end does.
      this.#database.pragma("busy_timeout = 0");
      this.#database.pragma("wal_checkpoint(TRUNCATE)");
    } catch (error) {
      this.noteFailure(error);
    } finally {
      this.#database.pragma(`busy_timeout = ${BUSY_MS}`);
    }
  }

  /**
   * Older copies would bring back what somebody has just deleted. A damaged store may still be
   * wanted for what its repair could not save.
   */
  dropOlderCopies({ exceptDamaged }: { readonly exceptDamaged: boolean }): void {
    dropCopies(this.path, ({ kind }) => !(exceptDamaged && kind === DAMAGED_ONE));
  }

  /** Everything in the step happens, or nothing. It is on the disk when this returns. */
  transaction<T>(step: () => T): T {
    return this.#database.transaction(step).immediate();
  }

  get version(): number {
    return this.#database.pragma("user_version", { simple: true }) as number;
  }

  /**
   * Some failures can only come from damage. After one of them, the next start repairs the
   * store.
   */
  noteFailure(error: unknown): void {
    if (!isDamage(error) || existsSync(this.path + DAMAGED)) return;
    writeFileSync(this.path + DAMAGED, "");
    this.onDamage?.(error);
  }

  /**
   * Writes a copy of what everything else depends on, from which a damaged store can be
   * repaired.
   */
  keepSpare(): void {
    try {
      writeSpare(this.#database, this.path + SPARE);
    } catch (error) {
      console.warn("[Core] the spare copy could not be written:", error);
    }
  }

  close(): void {
    this.#stopDaily();
    clearTimeout(this.#emptying);
    this.keepSpare();
    this.#database.close();
    rmSync(this.path + IN_USE, { force: true });
    this.#lock.release();
  }

  #statement(sql: string): Database.Statement {
    return getOrMake(this.#statements, sql, () => this.#database.prepare(sql));
  }
}

const LOCK = "core.lock";
const IN_USE = "-in-use";
const SPARE = "-spare";
const REPAIRED = "-repaired";

const EMPTY_MS = 2000;
/** So long a statement waits while another program works on the store. */
const BUSY_MS = 5000;
/** The mark in the store's head that nothing deleted has been left in it. */
const WIPED = 1;

function openSound(path: string, steps: readonly string[], failed?: FailedTry): Database.Database {
  const database = new Database(path, { timeout: BUSY_MS });
  try {
    database.pragma("journal_mode = WAL");
    // A command is answered only when the disk has it.
    database.pragma("synchronous = FULL");
    // What is deleted is overwritten as well.
    database.pragma("secure_delete = ON");
    const found = database.pragma("user_version", { simple: true }) as number;
    if (found > steps.length) {
      database.close();
      if (failed && restoreFormer(path, steps.length, failed)) return openSound(path, steps);
      const message = `The store at ${path} comes from a newer version of Orvane. Update Orvane to open it.`;
      throw Object.assign(new Error(message), { code: "STORE_NEWER" });
    }
    if (found > 0 && found < steps.length) {
      writeFileSync(path + CHANGING, "");
      keepFormer(database, path, found);
    } else {
      dropLapsedCopies(path);
    }
    takeSteps(database, steps, found);
    database.pragma("foreign_keys = ON");
    if (found > 0) wipe(database, path);
    else database.pragma(`application_id = ${WIPED}`);
    rmSync(path + CHANGING, { force: true });
    writeFileSync(path + IN_USE, "");
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}

/** Older versions only forgot where deleted rows stood: all that is left is written anew, once. */
function wipe(database: Database.Database, path: string): void {
  if (database.pragma("application_id", { simple: true }) === WIPED) return;
  writeFileSync(path + CHANGING, "");
  try {
    database.exec("VACUUM");
    database.pragma(`application_id = ${WIPED}`);
  } catch (error) {
    if (isDamage(error)) throw error;
    // The disk may be full. The next start tries again.
    console.warn("[Core] what was deleted earlier stays readable in the store:", error);
  }
}

/**
 * References rest meanwhile: a table that is made anew would take along all rows that hang on
 * the old one. What led nowhere before is no fault of a step.
 */
function takeSteps(database: Database.Database, steps: readonly string[], found: number): void {
  if (found === steps.length) return;
  database.pragma("foreign_keys = OFF");
  const countLost = () => (database.pragma("foreign_key_check") as unknown[]).length;
  const lostBefore = countLost();
  // All at once: each change by itself would wait for the disk.
  database.transaction(() => {
    for (const step of steps.slice(found)) database.exec(step);
    if (countLost() > lostBefore)
      throw new Error("The schema's new steps leave rows without what they belong to");
    database.pragma(`user_version = ${steps.length}`);
  })();
}

export function isDamage(error: unknown): error is Error {
  const code = (error as { code?: unknown }).code;
  return typeof code === "string" && /^SQLITE_(?:NOTADB|CORRUPT)/.test(code);
}

/** A power cut can leave a file without a byte, or none. Nobody's first start has a spare copy. */
function isEmptied(path: string): boolean {
  if (existsSync(path) && statSync(path).size > 0) return false;
  const { accounts = [], service_accounts: elsewhere = [] } = readSpare(path + SPARE)?.rows ?? {};
  return accounts.length + elsewhere.length > 0;
}

function repair(path: string, { steps, mend }: Schema): void {
  if (!existsSync(path)) writeFileSync(path, "");
  const aside = `${path}${DAMAGED_ONE}${new Date().toISOString().replaceAll(":", "-")}`;
  const unfinished = `${path}${REPAIRED}-unfinished`;
  salvage({
    damaged: path,
    target: unfinished,
    steps,
    spare: readSpare(path + SPARE),
    counted: {
      table: "messages",
      indexes: ["sqlite_autoindex_messages_1", "messages_of_conversation"],
    },
    mend: (database, messages) => mend(database, { messages, path: aside }),
  });
  renameSync(unfinished, path + REPAIRED);
  if (existsSync(`${path}-wal`)) copyFileSync(`${path}-wal`, `${aside}-wal`);
  // From now on it is kept for some time, however old it is.
  utimesSync(path, new Date(), new Date());
  renameSync(path, aside);
  finishRepair(path);
  console.error(`[Core] The damaged store was repaired. It was kept as ${aside}.`);
}

/** Whenever the repair is cut off, either the old store is in its place or the new one gets there. */
function finishRepair(path: string): void {
  if (existsSync(path) || !existsSync(path + REPAIRED)) return;
  for (const ending of ["-wal", "-shm", DAMAGED, IN_USE]) rmSync(path + ending, { force: true });
  renameSync(path + REPAIRED, path);
}
