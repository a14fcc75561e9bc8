// The browser's own settings. It reads them when it starts, and writes them from then on.

import { mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import type { ProtocolRecord } from "./devtools.ts";

/** Call it while no browser runs. */
export function changePreferences(
  profileDir: string,
  change: (preferences: ProtocolRecord) => ProtocolRecord,
): void {
  const file = fileIn(profileDir);
  const before = readPreferences(profileDir);
  const after = change(before);
  if (isDeepStrictEqual(before, after)) return;
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(`${file}.new`, JSON.stringify(after));
  renameSync(`${file}.new`, file);
}

/** Empty where none can be read. */
export function readPreferences(profileDir: string): ProtocolRecord {
  try {
    return JSON.parse(readFileSync(fileIn(profileDir), "utf8"));
  } catch {
    return {};
  }
}

function fileIn(profileDir: string): string {
  return join(profileDir, "Default", "Preferences");
}
