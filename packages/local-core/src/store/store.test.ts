import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, utimesSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Database from "better-sqlite3";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { schemaSteps } from "./schema.ts";
import { type Schema, Store } from "./store.ts";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvane-store-"));
});
afterEach(() => {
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
  const store = Store.open(folder, schemaOf(first, colour));
  expect(store.get("SELECT * FROM notes")).toEqual({ words: "kept", colour: "red" });
  store.close();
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
  const from = Date.now() - 1000;
  Store.open(folder, schemaOf(first, "DELETE FROM notes")).close();
  const later = { from: Date.now() + 1000, to: Date.now() + 2000 };
  expect(() => Store.open(folder, schemaOf(first), later)).toThrow(/newer version/);
  const store = Store.open(folder, schemaOf(first), { from, to: Date.now() + 1000 });
  expect(store.values("SELECT words FROM notes")).toEqual(["kept"]);
  store.close();
});

test("the store's former form is kept for a week", () => {
  Store.open(folder, schemaOf(first)).close();
  const open = () => Store.open(folder, schemaOf(first, "SELECT 1")).close();
  open();
  const former = join(folder, "core.db-form-1");
  open();
  expect(existsSync(former)).toBe(true);
  const longAgo = Date.now() / 1000 - 8 * 24 * 60 * 60;
  utimesSync(former, longAgo, longAgo);
  open();
  expect(existsSync(former)).toBe(false);
});

test("the store understands every question that the core asks it", () => {
  const database = new Database(":memory:");
  for (const step of schemaSteps) database.exec(step);
  const source = new URL("..", import.meta.url);
  // What teammates answer may hold examples, and what services answered has a store of its own.
  const others = /^store\/|\.test\.|test-|answers/;
  const files = readdirSync(source, { recursive: true, encoding: "utf8" }).filter(
    (name) => name.endsWith(".ts") && !others.test(name),
  );
  const asked = files.flatMap((name) =>
    Array.from(
      readFileSync(new URL(name, source), "utf8").matchAll(
        /(["`])((?:SELECT|INSERT|UPDATE|DELETE|WITH)\s(?!\/api)[^"`$]+)\1/g,
      ),
      ([, , sql = ""]) => sql,
    ),
  );
  expect(asked.length).toBeGreaterThan(200);
  for (const sql of asked) expect(() => database.prepare(sql), sql).not.toThrow();
  database.close();
});
