import { readFileSync, renameSync, writeFileSync } from "node:fs";
import { isRecord, type RawRecord } from "@orvane/protocol/raw-record";

/** Empty where there are none, or nobody can read them. */
export function readSettingsFile(path: string): RawRecord {
  try {
    const settings: unknown = JSON.parse(readFileSync(path, "utf8"));
    return isRecord(settings) ? settings : {};
  } catch {
    return {};
  }
}

/**
 * Whole or not at all: a reader finds the old file until the new one is complete. It throws
 * when there is no writing: what can't be kept would be another setting after the next start.
 */
export function writeSettingsFile(path: string, settings: object): void {
  const written = `${path}.new`;
  writeFileSync(written, JSON.stringify(settings, null, 2));
  renameSync(written, path);
}
