import { renameSync, writeFileSync } from "node:fs";

/** Whole or not at all: a reader finds the old file until the new one is complete. */
export function writeSettingsFile(path: string, settings: object): void {
  const written = `${path}.new`;
  try {
    writeFileSync(written, JSON.stringify(settings, null, 2));
    renameSync(written, path);
  } catch (error) {
    console.warn(`[Main] ${path} was not saved:`, error);
  }
}
