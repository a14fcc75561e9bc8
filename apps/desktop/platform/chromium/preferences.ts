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
  const before = readPreferences(profileDir, name);
  const after = change(before);
  if (isDeepStrictEqual(before, after)) return;
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(`${file}.new`, JSON.stringify(after));
  renameSync(`${file}.new`, file);
}

/** Empty where none can be read. */
function readPreferences(profileDir: string, name = PREFERENCES): ProtocolRecord {
  try {
    return JSON.parse(readFileSync(join(profileDir, name), "utf8"));
  } catch {
    return {};
  }
}
