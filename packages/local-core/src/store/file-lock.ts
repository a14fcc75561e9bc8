// A lock that ends with its process, however that ends, and counts for everybody on this
// computer: the one that the store's own engine puts on its files, here on one of its own.

import Database from "better-sqlite3";

export interface FileLock {
  release(): void;
}

/** How long one that is just closing may take. */
const PATIENCE_MS = 2000;

/** Nothing where somebody else holds it. */
export function lockAlone(path: string, timeout = PATIENCE_MS): FileLock | undefined {
  return lock(new Database(path, { timeout }), "BEGIN EXCLUSIVE");
}

/** Others may share the lock. The file has to be there, and may belong to anybody. */
export function lockShared(path: string): FileLock | undefined {
  return lock(new Database(path, { readonly: true, timeout: PATIENCE_MS }), "BEGIN");
}

function lock(database: Database.Database, begin: string): FileLock | undefined {
  try {
    // A journal that a killed process left would keep out those who may only read.
    database.pragma("journal_mode = MEMORY");
    database.exec(begin);
    // A shared lock begins with the first look.
    database.prepare("SELECT count(*) FROM sqlite_master").get();
    return { release: () => void database.close() };
  } catch (error) {
    database.close();
    if (/^SQLITE_BUSY/.test((error as { code?: string }).code ?? "")) return undefined;
    throw error;
  }
}
