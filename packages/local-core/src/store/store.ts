// One SQLite file, one writer. A damaged store is set aside, never written over:
// somebody may still get their messages out of it. Checking a store means reading
// all of it, so only one that was not closed in order is checked when it opens.

import { existsSync, mkdirSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import Database from "better-sqlite3";
import { schemaSteps } from "./schema.ts";

export type Bound = string | number | null | Readonly<Record<string, string | number | null>>;

export class Store {
  private readonly statements = new Map<string, Database.Statement>();
  private isTrusted = true;

  private constructor(
    private readonly database: Database.Database,
    /** Where an earlier, damaged store was left. */
    readonly setAsideAs: string | undefined,
  ) {}

  static open(folder: string, steps: readonly string[] = schemaSteps): Store {
    mkdirSync(folder, { recursive: true });
    const path = join(folder, "core.db");
    try {
      return new Store(openSound(path, steps), undefined);
    } catch (error) {
      if (!isDamage(error)) throw error;
      const aside = setAside(path);
      console.error(
        `[Core] The store was damaged. It was kept as ${aside}, and an empty one takes its place.`,
        error,
      );
      return new Store(openSound(path, steps), aside);
    }
  }

  all<Row>(sql: string, ...values: Bound[]): Row[] {
    return this.statement(sql).all(...values) as Row[];
  }

  get<Row>(sql: string, ...values: Bound[]): Row | undefined {
    return this.statement(sql).get(...values) as Row | undefined;
  }

  /** The first column of the first row. */
  value<T extends string | number | null>(sql: string, ...values: Bound[]): T | undefined {
    const row = this.get<Record<string, T>>(sql, ...values);
    return row && Object.values(row)[0];
  }

  /** The first column of all rows. */
  values<T extends string | number | null>(sql: string, ...values: Bound[]): T[] {
    return this.all<Record<string, T>>(sql, ...values).map((row) => Object.values(row)[0] as T);
  }

  /** How many rows it changed. */
  run(sql: string, ...values: Bound[]): number {
    return this.statement(sql).run(...values).changes;
  }

  /** Everything or nothing; on disk when it returns. */
  transaction<T>(step: () => T): T {
    return this.database.transaction(step).immediate();
  }

  get version(): number {
    return this.database.pragma("user_version", { simple: true }) as number;
  }

  /** Notes a failure that only damage explains: the next start looks into it. */
  noteFailure(error: unknown): void {
    if (isDamage(error)) this.isTrusted = false;
  }

  close(): void {
    this.database.close();
    if (this.isTrusted) rmSync(this.database.name + IN_USE, { force: true });
  }

  private statement(sql: string): Database.Statement {
    const known = this.statements.get(sql);
    if (known) return known;
    const made = this.database.prepare(sql);
    this.statements.set(sql, made);
    return made;
  }
}

const IN_USE = "-in-use";

function openSound(path: string, steps: readonly string[]): Database.Database {
  const database = new Database(path);
  try {
    database.pragma("journal_mode = WAL");
    // A command is answered only when the disk has it.
    database.pragma("synchronous = FULL");
    database.pragma("foreign_keys = ON");
    const found = database.pragma("user_version", { simple: true }) as number;
    if (found > steps.length) {
      throw new Error(
        `The store at ${path} comes from a newer version of Orvane. Update Orvane to open it.`,
      );
    }
    if (existsSync(path + IN_USE) && database.pragma("quick_check(1)", { simple: true }) !== "ok") {
      throw Object.assign(new Error("The store failed its check"), { code: "SQLITE_CORRUPT" });
    }
    writeFileSync(path + IN_USE, "");
    for (const [index, step] of steps.entries()) {
      if (index < found) continue;
      database.transaction(() => {
        database.exec(step);
        database.pragma(`user_version = ${index + 1}`);
      })();
    }
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}

function isDamage(error: unknown): boolean {
  const code = (error as { code?: string }).code ?? "";
  return code === "SQLITE_NOTADB" || code.startsWith("SQLITE_CORRUPT");
}

function setAside(path: string): string {
  const aside = `${path}.damaged-${new Date().toISOString().replaceAll(":", "-")}`;
  for (const ending of ["", "-wal", "-shm"]) {
    if (existsSync(path + ending)) renameSync(path + ending, aside + ending);
  }
  return aside;
}
