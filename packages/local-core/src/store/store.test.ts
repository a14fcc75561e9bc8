import { mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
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
