// One SQLite file, one writer. A damaged store is set aside, never written over:
// somebody may still get their messages out of it.

import { existsSync, mkdirSync, renameSync } from "node:fs";
import { join } from "node:path";
import Database from "better-sqlite3";
import { schemaSteps } from "./schema.ts";

export type Store = Database.Database;

export const STORE_NAME = "orvane.db";

/**
 * Gives a store that has passed its check and stands at the newest schema. Damage leads to one
 * second try, on a path that is free by then; whatever else goes wrong is thrown on, and no file
 * is renamed for it.
 */
export function openStore(folder: string): Store {
  mkdirSync(folder, { recursive: true });
  const path = join(folder, STORE_NAME);
  try {
    return openSound(path);
  } catch (error) {
    if (!isDamage(error)) throw error;
    const aside = `${path}.damaged-${new Date().toISOString().replaceAll(":", "-")}`;
    // The two side files have to move along. Left behind, they would lie beside a new database
    // that they don't belong to, and under the new name SQLite still finds them with the old one.
    for (const ending of ["", "-wal", "-shm"]) {
      if (existsSync(path + ending)) renameSync(path + ending, aside + ending);
    }
    console.error(
      `[Core] the store was damaged; it was kept as ${aside} and a new one begins:`,
      error,
    );
    return openSound(path);
  }
}

function openSound(path: string): Store {
  const store = new Database(path);
  try {
    store.pragma("journal_mode = WAL");
    // A command is answered only when the disk has it.
    store.pragma("synchronous = FULL");
    store.pragma("foreign_keys = ON");
    const found = store.pragma("user_version", { simple: true }) as number;
    if (found > schemaSteps.length) {
      throw new Error(
        `The store at ${path} comes from a newer version of Orvane. Update Orvane to open it.`,
      );
    }
    if (found > 0 && store.pragma("quick_check(1)", { simple: true }) !== "ok") {
      throw Object.assign(new Error("the store failed its check"), { code: "SQLITE_CORRUPT" });
    }
    // Each step commits together with its number, so a start that was cut off goes on at the first
    // step not done. With 3 found of 5, the last two run and set 4 and 5.
    schemaSteps.slice(found).forEach((step, index) => {
      store.transaction(() => {
        store.exec(step);
        store.pragma(`user_version = ${found + index + 1}`);
      })();
    });
    return store;
  } catch (error) {
    // The file has to be closed before openStore renames it.
    store.close();
    throw error;
  }
}

function isDamage(error: unknown): boolean {
  const code = (error as { code?: string }).code ?? "";
  return code === "SQLITE_NOTADB" || code.startsWith("SQLITE_CORRUPT");
}
