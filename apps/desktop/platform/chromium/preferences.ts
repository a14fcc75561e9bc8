// The browser's own settings. It reads them when it starts, and writes them from then on.

import { mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import type { ProtocolRecord } from "./devtools.ts";

/** Call it while no browser runs. Without settings that can be read, it begins with none. */
export function changePreferences(
  profileDir: string,
  change: (preferences: ProtocolRecord) => ProtocolRecord,
): void {
  const file = join(profileDir, "Default", "Preferences");
  const before = read(file);
  const after = change(before);
  if (isDeepStrictEqual(before, after)) return;
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(`${file}.new`, JSON.stringify(after));
  renameSync(`${file}.new`, file);
}

function read(file: string): ProtocolRecord {
  try {
    return JSON.parse(readFileSync(file, "utf8"));
  } catch {
    return {};
  }
}
