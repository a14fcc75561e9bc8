/*
 * Checks how a zone given as a file path in TZ becomes a zone name, using a small imitation of the
 * system's zone folder that is built anew for each test.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { localTimeZone } from "@orvane/protocol/time-zones";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { nameTimeZone } from "./computer-zone.ts";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvane-zone-"));
  mkdirSync(join(folder, "zoneinfo", "Asia"), { recursive: true });
  writeFileSync(join(folder, "zoneinfo", "Asia", "Tokyo"), "");
  // The target is relative to the link's own folder, so localtime resolves to zoneinfo/Asia/Tokyo
  // beside it.
  symlinkSync(join("zoneinfo", "Asia", "Tokyo"), join(folder, "localtime"));
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

// The zones are functions because the folder doesn't exist yet when this table is built. The path
// "elsewhere" can't be resolved and holds no zoneinfo part, so TZ is removed.
test.each([
  ["a link to the zone's file", () => `:${folder}/localtime`, "Asia/Tokyo"],
  ["the file itself", () => `${folder}/zoneinfo/Asia/Tokyo`, "Asia/Tokyo"],
  ["a file without a name", () => `:${folder}/elsewhere`, undefined],
  ["a name", () => "Europe/Berlin", "Europe/Berlin"],
])("a time zone that is given as %s has a name afterwards", (_given, zone, name) => {
  vi.stubEnv("TZ", zone());
  nameTimeZone();
  expect(process.env.TZ).toBe(name);
});

test("dates can be written in the zone of a computer that has none", () => {
  vi.stubEnv("TZ", "");
  expect(localTimeZone()).toBe("UTC");
});
