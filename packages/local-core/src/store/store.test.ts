import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Store } from "./store.ts";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvane-store-"));
});
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

const first = "CREATE TABLE notes (words TEXT)";

test("an older store takes the steps that it lacks, and keeps its rows", () => {
  const old = Store.open(folder, [first]);
  old.run("INSERT INTO notes VALUES ('kept')");
  old.close();
  const store = Store.open(folder, [
    first,
    "ALTER TABLE notes ADD COLUMN colour TEXT DEFAULT 'red'",
  ]);
  expect(store.get("SELECT * FROM notes")).toEqual({ words: "kept", colour: "red" });
  store.close();
});

test("a newer store is left alone", () => {
  Store.open(folder, [first, "SELECT 1"]).close();
  expect(() => Store.open(folder, [first])).toThrow(/newer version/);
  expect(readdirSync(folder)).toContain("core.db");
});

test("a damaged store is set aside whole, and an empty one takes its place", () => {
  const damaged = "this is no store ".repeat(500);
  writeFileSync(join(folder, "core.db"), damaged);
  const said = vi.spyOn(console, "error").mockImplementation(() => {});
  const store = Store.open(folder, [first]);
  expect(store.all("SELECT * FROM notes")).toEqual([]);
  expect(store.setAsideAs).toMatch(/core\.db\.damaged-/);
  expect(said.mock.calls[0]?.[0]).toContain(store.setAsideAs);
  expect(readdirSync(folder).filter((name) => name.includes("damaged"))).toHaveLength(1);
  store.close();
});

test("damage inside is found after a run that did not end in order", () => {
  const path = join(folder, "core.db");
  const store = Store.open(folder, [first]);
  store.run("INSERT INTO notes VALUES (?)", "words ".repeat(20_000));
  store.noteFailure(Object.assign(new Error(), { code: "SQLITE_CORRUPT" }));
  store.close();
  const bytes = readFileSync(path);
  writeFileSync(path, bytes.fill(7, 4096, 4096 * 3));
  vi.spyOn(console, "error").mockImplementation(() => {});
  const next = Store.open(folder, [first]);
  expect(next.setAsideAs).toBeDefined();
  next.close();
});

test("a step that fails leaves nothing behind", () => {
  const store = Store.open(folder, [first]);
  const half = () =>
    store.transaction(() => {
      store.run("INSERT INTO notes VALUES ('half')");
      throw new Error("stop");
    });
  expect(half).toThrow("stop");
  expect(store.value("SELECT count(*) FROM notes")).toBe(0);
  store.close();
});
