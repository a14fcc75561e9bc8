// A second copy of the few rows on which all others hang: who is signed in, their
// workspaces, groups and teammates. Nobody shall lose everything for one bad page.

import { readFileSync, renameSync, writeFileSync } from "node:fs";
import type Database from "better-sqlite3";

export interface Spare {
  /** The version of the schema. */
  readonly version: number;
  /** The page with which each table or index begins. */
  readonly roots: Readonly<Record<string, number>>;
  readonly rows: Readonly<Record<string, readonly Readonly<Record<string, unknown>>[]>>;
}

const kept = [
  "state",
  "accounts",
  "sign_ins",
  "service_accounts",
  "workspaces",
  "members",
  "agents",
  "groups",
  "group_members",
];

export function writeSpare(database: Database.Database, path: string): void {
  const all = (sql: string) => database.prepare(sql).all() as Record<string, unknown>[];
  const trees = all("SELECT name, rootpage FROM sqlite_master WHERE rootpage > 0");
  const spare = {
    version: database.pragma("user_version", { simple: true }),
    roots: Object.fromEntries(trees.map(({ name, rootpage }) => [name, rootpage])),
    rows: Object.fromEntries(
      trees
        .map(({ name }) => String(name))
        .filter((name) => kept.includes(name))
        .map((name) => [name, all(`SELECT * FROM ${name}`)]),
    ),
  };
  writeFileSync(`${path}.new`, JSON.stringify(spare), { mode: 0o600 });
  renameSync(`${path}.new`, path);
}

export function readSpare(path: string): Spare | undefined {
  try {
    return JSON.parse(readFileSync(path, "utf8")) as Spare;
  } catch {
    return undefined;
  }
}
