// The browser's own settings. It reads them when it starts, and writes them from then on.

import { mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import type { ProtocolRecord } from "./devtools.ts";

/** What the browser keeps for all who would share it, beside the preferences of one. */
export const SHARED = "Local State";
const PREFERENCES = join("Default", "Preferences");

/** Call it while no browser runs. */
export function changePreferences(
  profileDir: string,
  change: (preferences: ProtocolRecord) => ProtocolRecord,
  name = PREFERENCES,
): void {
  const file = join(profileDir, name);
  const before = readPreferences(file);
  const after = change(before);
  if (isDeepStrictEqual(before, after)) return;
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(`${file}.new`, JSON.stringify(after));
  renameSync(`${file}.new`, file);
}

/** Empty where none can be read. */
function readPreferences(file: string): ProtocolRecord {
  try {
    return JSON.parse(readFileSync(file, "utf8"));
  } catch {
    return {};
  }
}
