/*
 * Checks the store against real SQLite files, in a temporary folder that each test gets new and
 * loses afterwards. Most of the tests open the same folder several times with shorter or longer
 * lists of steps, since the length of that list is the version a store is brought to. What one
 * opening leaves on the disk is what the next one finds, so a store has to be closed before the
 * folder can be opened again. The tests that look at the shipped steps themselves need no folder
 * and run them in memory or only read their text.
 */
import { createHash } from "node:crypto";
import {
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Database from "better-sqlite3";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ofThisRun, schemaSteps } from "./schema.ts";
import { type Schema, Store } from "./store.ts";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvane-store-"));
});
// The clock is put back here and not at the end of a test, so that a test that fails half way
// leaves no fake timers to the next.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

const schemaOf = (...steps: string[]): Schema => ({ steps, mend: () => undefined });
const first = "CREATE TABLE notes (words TEXT)";

test("an older store takes the steps that it lacks, and keeps its rows", () => {
  const old = Store.open(folder, schemaOf(first));
  old.run("INSERT INTO notes VALUES ('kept')");
  old.close();
  const colour = "ALTER TABLE notes ADD COLUMN colour TEXT DEFAULT 'red'";
  // The store stands at version 1 and the list has two steps, so only the second runs. If the
  // first ran again, it would fail because the table is there.
  const store = Store.open(folder, schemaOf(first, colour));
  expect(store.get("SELECT * FROM notes")).toEqual({ words: "kept", colour: "red" });
  store.close();
});

test("a table that is made anew takes nothing along, and a step that loses rows is taken back", () => {
  const tables = `CREATE TABLE people (id INTEGER PRIMARY KEY, name TEXT);
    CREATE TABLE notes (words TEXT, person_id INTEGER REFERENCES people ON DELETE CASCADE)`;
  const old = Store.open(folder, schemaOf(tables));
  old.run("INSERT INTO people VALUES (1, 'Ann'), (2, 'Ben')");
  old.run("INSERT INTO notes VALUES ('kept', 1), ('kept, too', 2)");
  old.close();
  // With foreign keys on, dropping people would first delete its rows, and the cascade would empty
  // notes. The rows stay because references rest while steps are taken.
  const anew = (which: string) => `
    CREATE TABLE new_people (id INTEGER PRIMARY KEY, name TEXT NOT NULL);
    INSERT INTO new_people SELECT * FROM people WHERE ${which};
    DROP TABLE people;
    ALTER TABLE new_people RENAME TO people`;
  // Without Ben, his note refers to nobody: the check finds one lost row where there were none.
  // The error undoes the transaction, so the store is still at version 1 and the next opening can
  // take a different second step.
  expect(() => Store.open(folder, schemaOf(tables, anew("id = 1")))).toThrow(/new steps leave/);
  const store = Store.open(folder, schemaOf(tables, anew("true")));
  expect(store.values("SELECT words FROM notes")).toEqual(["kept", "kept, too"]);
  // Shows that references count again after the steps, and that notes now hangs on the renamed
  // table.
  store.run("DELETE FROM people WHERE id = 1");
  expect(store.values("SELECT words FROM notes")).toEqual(["kept, too"]);
  store.close();
});

test("steps that have shipped are what they were, and each new one has its mark", () => {
  // Comments and spacing are taken out before hashing, so a step may be laid out anew without
  // changing its mark. Other changes to its text show, and so does a step without a line in the
  // fixture.
  const marks = schemaSteps.map((step, index) => {
    const sql = step.replaceAll(/--.*/g, "").replaceAll(/\s+/g, " ").trim();
    return `${index + 1} ${createHash("sha256").update(sql).digest("hex").slice(0, 16)}`;
  });
  const shipped = readFileSync(join(import.meta.dirname, "fixtures", "shipped-steps.txt"), "utf8");
  expect(marks, "The head of schema.ts says what to do").toEqual(shipped.trim().split("\n"));
});

test("no step loses an index or a trigger with its table, or leaves a reference to none", () => {
  const database = new Database(":memory:");
  database.pragma("foreign_keys = OFF");
  const names = (sql: string) => database.prepare(sql).pluck().all() as string[];
  // Indexes that SQLite makes by itself have no sql, and the comparison with NULL leaves them out.
  // The type is in capitals so that a part reads as in a DROP statement, which is how a wanted
  // loss is recognised below.
  const parts = () =>
    names(
      "SELECT upper(type) || ' ' || name FROM sqlite_master WHERE type <> 'table' AND sql <> ''",
    );
  for (const step of schemaSteps) {
    const before = parts();
    database.exec(step);
    const after = parts();
    expect(
      before.filter((part) => !after.includes(part) && !step.includes(`DROP ${part}`)),
    ).toEqual([]);
    expect(
      names(`SELECT m.name || ' to ' || f."table" FROM sqlite_master m, pragma_foreign_key_list(m.name) f
        WHERE m.type = 'table' AND f."table" NOT IN (SELECT name FROM sqlite_master)`),
    ).toEqual([]);
  }
  database.close();
});

test("a newer store is left alone", () => {
  Store.open(folder, schemaOf(first, "SELECT 1")).close();
  expect(() => Store.open(folder, schemaOf(first))).toThrow(/newer version/);
  expect(readdirSync(folder)).toContain("core.db");
});

test("a step that fails leaves nothing behind", () => {
  const store = Store.open(folder, schemaOf(first));
  const half = () =>
    store.transaction(() => {
      store.run("INSERT INTO notes VALUES ('half')");
      throw new Error("stop");
    });
  expect(half).toThrow("stop");
  expect(store.value("SELECT count(*) FROM notes")).toBe(0);
  store.close();
});

test("a folder that somebody serves is left alone by everybody else", () => {
  const store = Store.open(folder, schemaOf(first));
  // Listed while the first store is open, with its working files. The second opening must fail at
  // the lock, before it adds or removes a file.
  const before = readdirSync(folder);
  expect(() => Store.open(folder, schemaOf(first))).toThrow(
    `already serves this folder: ${folder}`,
  );
  expect(readdirSync(folder)).toEqual(before);
  store.close();
  Store.open(folder, schemaOf(first)).close();
});

test("what a release without a window made of the store is taken back, and nothing else", () => {
  const old = Store.open(folder, schemaOf(first));
  old.run("INSERT INTO notes VALUES ('kept')");
  old.close();
  // The former form is set aside during the next opening, so this window, a second wider on both
  // sides, takes it in. The one tried first begins only later and must restore nothing.
  const from = Date.now() - 1000;
  Store.open(folder, schemaOf(first, "DELETE FROM notes")).close();
  const later = { from: Date.now() + 1000, to: Date.now() + 2000 };
  expect(() => Store.open(folder, schemaOf(first), later)).toThrow(/newer version/);
  const store = Store.open(folder, schemaOf(first), { from, to: Date.now() + 1000 });
  expect(store.values("SELECT words FROM notes")).toEqual(["kept"]);
  store.close();
});

test("the store's former form is kept for a week, also by a service that isn't started again", () => {
  Store.open(folder, schemaOf(first)).close();
  const open = () => Store.open(folder, schemaOf(first, "SELECT 1")).close();
  open();
  const former = join(folder, "core.db-form-1");
  // Nothing is left to change this time, and that is when lapsed copies are dropped. The copy is
  // still young and stays.
  open();
  expect(existsSync(former)).toBe(true);
  // File times are given in seconds, hence the division. Eight days is one more than the week.
  const longAgo = Date.now() / 1000 - 8 * 24 * 60 * 60;
  utimesSync(former, longAgo, longAgo);
  open();
  expect(existsSync(former)).toBe(false);
  // The clock must be fake before the store opens, or its daily timer would be a real one and
  // never fire here. The file is then looked at after six days and after nine.
  vi.useFakeTimers();
  const store = Store.open(folder, schemaOf(first, "SELECT 1"));
  writeFileSync(former, "");
  vi.advanceTimersByTime(6 * 24 * 60 * 60_000);
  expect(existsSync(former)).toBe(true);
  vi.advanceTimersByTime(3 * 24 * 60 * 60_000);
  expect(existsSync(former)).toBe(false);
  store.close();
});

test("the store understands every question that the core asks it", () => {
  const database = new Database(":memory:");
  // Preparing a statement fails on a table or column that doesn't exist, so everything the store
  // has when it is open must be there first.
  for (const step of [...schemaSteps, ofThisRun]) database.exec(step);
  const source = new URL("..", import.meta.url);
  // What teammates answer may hold examples, and what services answered has a store of its own.
  const others = /^store\/|\.test\.|test-|answers/;
  const files = readdirSync(source, { recursive: true, encoding: "utf8" }).filter(
    (name) => name.endsWith(".ts") && !others.test(name),
  );
  // Finds only whole statements in double quotes or backticks. Those with a $ in them are passed
  // over, and so are requests such as "DELETE /api".
  const asked = files.flatMap((name) =>
    Array.from(
      readFileSync(new URL(name, source), "utf8").matchAll(
        /(["`])((?:SELECT|INSERT|UPDATE|DELETE|WITH)\s(?!\/api)[^"`$]+)\1/g,
      ),
      ([, , sql = ""]) => sql,
    ),
  );
  // Without this, a pattern that no longer matched anything would let the test pass with nothing
  // checked.
  expect(asked.length).toBeGreaterThan(200);
  for (const sql of asked) expect(() => database.prepare(sql), sql).not.toThrow();
  database.close();
});
