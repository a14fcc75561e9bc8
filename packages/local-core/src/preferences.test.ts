/*
 * Checks that a failed write of the preferences changes neither the object in memory nor what is
 * read from disk later.
 */
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { Preferences } from "./preferences.ts";

test("a choice that can't be written doesn't hold, and one that is written still does later", () => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-preferences-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const preferences = new Preferences(folder, ["en"]);
  preferences.change({ locale: "ja" });
  // A folder under this name makes the next write fail.
  mkdirSync(join(folder, "preferences.json.new"));
  expect(() => preferences.change({ locale: "ko", theme: "dark" })).toThrow();
  // The theme is still "system", since "dark" came with the change that failed.
  for (const { language, theme } of [preferences, new Preferences(folder, ["en"])])
    expect([language.preference, theme]).toEqual(["ja", "system"]);
});
