// Brings all that can still be read of a damaged store into a new one. The damaged
// file itself is only read.

import { rmSync } from "node:fs";
import Database from "better-sqlite3";
import { flushFile } from "../flush-file.ts";
import { DatabasePages } from "./database-pages.ts";
import type { Spare } from "./spare.ts";
import {
  EVERYTHING,
  type LostRange,
  type Reading,
  rowsOfLeaf,
  type StoredRow,
  type StoredValue,
  storedRows,
} from "./table-rows.ts";

interface Column {
  readonly name: string;
  readonly type: string;
  readonly notnull: number;
  readonly dflt_value: string | null;
  /** Its place in the key, from 1. */
  readonly pk: number;
}

interface Table {
  readonly name: string;
  readonly columns: readonly Column[];
  readonly hasRowid: boolean;
  /**
   * Filled while copyRows reads the table. As long as it is empty, neither strays nor the spare
   * copy are asked for rows of this table.
   */
  readonly lost: LostRange[];
}

export interface SalvagePlan {
  readonly damaged: string;
  /** Where the new store is made. */
  readonly target: string;
  readonly steps: readonly string[];
  readonly spare: Spare | undefined;
  /**
   * Ties up what hangs together, once all rows are there, and learns how many of these are not;
   * null where nothing is left that tells.
   */
  readonly mend: (database: Database.Database, missingRows: number | null) => void;
  readonly counted: { readonly table: string; readonly indexes: readonly string[] };
}

/**
 * Builds the schema as it stood at the damaged store's version, copies the rows, and only then
 * takes the later steps, so that these change old rows as in any upgrade. The mending comes last
 * because it works on the finished schema. An error goes to the caller and leaves the target
 * unfinished.
 */
export function salvage(plan: SalvagePlan): void {
  const { damaged, target, steps, spare } = plan;
  // The steps create their tables, which fails in a file that already has them. A log or journal
  // left by an earlier try must not be applied to the new file either.
  for (const ending of ["", "-wal", "-shm", "-journal"]) rmSync(target + ending, { force: true });
  const pages = new DatabasePages(damaged);
  const database = new Database(target);
  try {
    // Nobody needs half of it.
    database.pragma("journal_mode = OFF");
    database.pragma("synchronous = OFF");
    // A row may be copied before the one it refers to. With this on, REPLACE in tieUp would also
    // delete whatever hangs on the replaced row.
    database.pragma("foreign_keys = OFF");
    // The spare's word goes before that of the damaged first page. With 60 steps, version 57
    // leaves three for after the copying; 0 or 61 can't be right, and all 60 are taken at once.
    const named = spare?.version ?? pages.schemaVersion;
    const version = named > 0 && named <= steps.length ? named : steps.length;
    for (const step of steps.slice(0, version)) database.exec(step);
    const missingRows = database.transaction(() =>
      withoutTriggers(database, () => copyRows(database, pages, plan)),
    )();
    for (const step of steps.slice(version)) database.exec(step);
    database.pragma(`user_version = ${steps.length}`);
    database.transaction(() => {
      plan.mend(database, missingRows);
      tieUp(database, spare);
    })();
  } finally {
    database.close();
    pages.close();
  }
  // Nothing was synchronized while writing, so this has to follow the closing.
  flushFile(target);
}

/**
 * Sources come in the order of their worth: pages reached from a table's root, then stray pages,
 * then the spare copy. Each only adds what is not there yet, since their inserts ignore rows that
 * clash.
 */
function copyRows(
  database: Database.Database,
  pages: DatabasePages,
  { spare, counted }: SalvagePlan,
): number | null {
  const roots = rootsOf(pages, spare);
  const tables = tablesOf(database);
  // Shared by all tables: a page counts for the first that reaches it, and pages that lead back to
  // themselves can't keep the reading going forever.
  const seen = new Set<number>();
  for (const table of tables) {
    const insert = inserter(database, table);
    const reading: Reading = { seen, lost: table.lost };
    // An unknown root becomes page 0, which reads as blank. The whole table then counts as lost.
    for (const row of storedRows(pages, roots.get(table.name) ?? 0, reading)) {
      if (fits(table, row)) insert(row);
      else table.lost.push(EVERYTHING);
    }
  }
  const damaged = tables.filter(({ lost }) => lost.length > 0);
  if (damaged.length > 0) adoptStrays(database, pages, damaged, seen);
  for (const { name } of damaged) {
    // IGNORE keeps what the damaged file itself still gave; the spare copy may be older.
    for (const row of spare?.rows[name] ?? []) insertRecord(database, "IGNORE", name, row);
  }
  // Copying raises a counter only to the highest row copied. If that is 90 and the old counter
  // says 100, the next row has to be 101, or the number of a deleted row would be used again.
  const counters = storedRows(pages, roots.get("sqlite_sequence") ?? 0, { seen, lost: [] });
  const keepCounting = database.prepare(
    "UPDATE sqlite_sequence SET seq = max(seq, @seq) WHERE name = @name",
  );
  for (const { values } of counters) keepCounting.run({ name: values[0], seq: values[1] });
  const lost = damaged.find(({ name }) => name === counted.table)?.lost ?? [];
  const indexes = counted.indexes.map((name) => roots.get(name) ?? 0);
  if (lost.length === 0) return 0;
  const missing = countMissing(database, pages, { table: counted.table, lost, indexes });
  // An empty table whose indexes name nothing either doesn't prove that there were no rows, hence
  // null instead of 0.
  const isAnyLeft = missing > 0 || database.prepare(`SELECT 1 FROM ${counted.table}`).get();
  return isAnyLeft ? missing : null;
}

/** Indexes still name the rows whose own pages are gone. */
function countMissing(
  database: Database.Database,
  pages: DatabasePages,
  { table, lost, indexes }: Pick<Table, "lost"> & { table: string; indexes: readonly number[] },
): number {
  const isFound = database.prepare(`SELECT 1 FROM ${table} WHERE rowid = ?`).pluck();
  const missing = new Set<number>();
  for (const index of indexes) {
    // An entry of an index ends with the number of its row. Damage to the index itself is not
    // noted, so the count is a lower bound; a row named by two indexes counts once.
    for (const { values } of storedRows(pages, index, { seen: new Set(), lost: [] })) {
      const rowid = Number(values.at(-1));
      if (isWithin(lost, rowid) && !isFound.get(rowid)) missing.add(rowid);
    }
  }
  return missing.size;
}

/**
 * A branch names the highest row of the page to its left, so the upper end belongs to the range:
 * from 10 to 20 holds 11 and 20, but not 10.
 */
function isWithin(ranges: readonly LostRange[], rowid: number): boolean {
  return ranges.some(({ from, to }) => rowid > from && rowid <= to);
}

/** Where each table begins. */
function rootsOf(pages: DatabasePages, spare: Spare | undefined): Map<string, number> {
  const roots = new Map<string, number>();
  for (const { values } of storedRows(pages, 1, { seen: new Set(), lost: [] })) {
    const [, name, , root] = values;
    if (typeof name === "string" && typeof root === "number") roots.set(name, root);
  }
  // Later entries win, so the spare's roots replace those read from the file.
  return new Map([...roots, ...Object.entries(spare?.roots ?? {})]);
}

function tablesOf(database: Database.Database): Table[] {
  const listed = database.pragma("table_list") as { name: string; type: string; wr: number }[];
  // Virtual tables and the shadow tables behind them have other types and are left out. The
  // counters in sqlite_sequence are carried over by copyRows.
  return listed
    .filter(({ name, type }) => type === "table" && !name.startsWith("sqlite_"))
    .map(({ name, wr }) => {
      const columns = database.pragma(`table_info(${name})`) as Column[];
      // The key comes first in a table without row numbers.
      if (wr) columns.sort((left, right) => (left.pk || 99) - (right.pk || 99));
      return { name, columns, hasRowid: !wr, lost: [] };
    });
}

/** Rows whose table can't lead to them any more are known by their shape and number. */
function adoptStrays(
  database: Database.Database,
  pages: DatabasePages,
  damaged: readonly Table[],
  seen: ReadonlySet<number>,
): void {
  // Rows on free pages were deleted, and adopting them would bring them back.
  const free = pages.free();
  for (let number = 2; number <= pages.count; number += 1) {
    if (seen.has(number) || free.has(number)) continue;
    const rows = rowsOfLeaf(pages, number);
    // All rows of the page must fit. With 100 to 200 lost, a page with rows 120 and 150 may belong
    // to the table; one with 250 doesn't. An empty page would fit every table, and a page with
    // several possible owners is left alone.
    const owners = damaged.filter((table) => rows.every((row) => isMissingFrom(table, row)));
    const [owner] = owners;
    if (rows.length === 0 || !owner || owners.length > 1) continue;
    for (const row of rows) inserter(database, owner)(row);
  }
}

function isMissingFrom(table: Table, row: StoredRow): boolean {
  return table.hasRowid && fits(table, row) && isWithin(table.lost, row.rowid);
}

function fits({ columns }: Table, { values }: StoredRow): boolean {
  return (
    values.length <= columns.length &&
    columns.every((column, index) => fitsColumn(column, values[index]))
  );
}

function fitsColumn(column: Column, value: StoredValue | undefined): boolean {
  // Rows that are older than a column lack it.
  if (value === undefined) return column.notnull === 0 || column.dflt_value !== null;
  // SQLite stores null for a column that stands for the row number; the inserter puts the number
  // there.
  if (value === null) return column.notnull === 0;
  // Every type but TEXT is taken for a number, so a column of bytes would make its rows unfit.
  return typeof value === (column.type === "TEXT" ? "string" : "number");
}

function inserter(database: Database.Database, table: Table): (row: StoredRow) => void {
  const numbered = table.columns.findIndex(({ type, pk }) => type === "INTEGER" && pk === 1);
  // Rows from before an added column are shorter. A row with three values for five columns names
  // only the first three, and the others get their defaults.
  const statements = new Map<number, Database.Statement>();
  return (row) => {
    const { length } = row.values;
    let insert = statements.get(length);
    if (!insert) {
      const names = table.columns.slice(0, length).map(({ name }) => name);
      // Row numbers are kept even where no column shows them, as lost ranges and later steps may
      // go by them.
      const all = table.hasRowid && numbered < 0 ? ["rowid", ...names] : names;
      insert = database.prepare(
        `INSERT OR IGNORE INTO ${table.name} (${all}) VALUES (${all.map(() => "?")})`,
      );
      statements.set(length, insert);
    }
    if (!table.hasRowid) insert.run(...row.values);
    else if (numbered < 0) insert.run(row.rowid, ...row.values);
    else insert.run(...row.values.with(numbered, row.rowid));
  };
}

/**
 * The copied rows already contain what triggers once did. Firing again, they would count replies
 * twice, for example.
 */
function withoutTriggers<T>(database: Database.Database, step: () => T): T {
  const triggers = database
    .prepare("SELECT name, sql FROM sqlite_master WHERE type = 'trigger'")
    .all() as { name: string; sql: string }[];
  for (const { name } of triggers) database.exec(`DROP TRIGGER ${name}`);
  const result = step();
  for (const { sql } of triggers) database.exec(sql);
  return result;
}

interface Reference {
  readonly id: number;
  readonly table: string;
  readonly from: string;
  /** Null for the key of the other table. */
  readonly to: string | null;
}

/**
 * Nothing is left behind when a row is deleted: whatever belongs to a missing row tells
 * that it was lost. The spare copy may have it; if not, what belongs to it goes too.
 */
function tieUp(database: Database.Database, spare: Spare | undefined): void {
  for (const { table, from, other, key } of brokenReferences(database)) {
    // The reference itself may be what is damaged.
    for (const row of spare?.rows[table] ?? []) insertRecord(database, "REPLACE", table, row);
    // Only rows that something still refers to are brought back, not all that the spare has.
    const isWanted = database.prepare(
      `SELECT 1 FROM ${table} WHERE ${from} = @key AND ${from} NOT IN (SELECT ${key} FROM ${other})`,
    );
    for (const row of spare?.rows[other] ?? []) {
      if (isWanted.get({ key: row[key] })) insertRecord(database, "REPLACE", other, row);
    }
  }
  // One row may hang on another that goes. Each round removes some, so it ends.
  for (let broken = brokenReferences(database); broken.length > 0; ) {
    for (const { table, from, other, key } of broken)
      database.exec(
        `DELETE FROM ${table}
         WHERE ${from} IS NOT NULL AND ${from} NOT IN (SELECT ${key} FROM ${other})`,
      );
    broken = brokenReferences(database);
  }
}

interface BrokenReference {
  readonly table: string;
  readonly from: string;
  readonly other: string;
  readonly key: string;
}

function brokenReferences(database: Database.Database): BrokenReference[] {
  const broken = database.pragma("foreign_key_check") as { table: string; fkid: number }[];
  // The check reports every broken row; one entry for each table and reference is enough.
  return [...new Set(broken.map(({ table, fkid }) => `${table} ${fkid}`))].flatMap((kind) => {
    const [table = "", id] = kind.split(" ");
    const references = database.pragma(`foreign_key_list(${table})`) as Reference[];
    return references
      .filter((reference) => reference.id === Number(id))
      .map(({ table: other, from, to }) => {
        const columns = database.pragma(`table_info(${other})`) as Column[];
        // A reference that names no column means the primary key of the other table.
        const key = to ?? columns.find(({ pk }) => pk === 1)?.name ?? "rowid";
        return { table, from, other, key };
      });
  });
}

function insertRecord(
  database: Database.Database,
  otherwise: "IGNORE" | "REPLACE",
  table: string,
  row: Readonly<Record<string, unknown>>,
): void {
  const columns = Object.keys(row);
  const values = columns.map((column) => `@${column}`);
  database.prepare(`INSERT OR ${otherwise} INTO ${table} (${columns}) VALUES (${values})`).run(row);
}
