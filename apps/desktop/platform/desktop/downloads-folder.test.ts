/*
 * Writes a user-dirs.dirs file into a temporary folder and checks which path downloadsFolder takes
 * from it for the home /home/ada, down to the plain Downloads folder when the entry is missing.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { downloadsFolder } from "./downloads-folder.ts";

// On other systems downloadsFolder returns before it reads the settings.
test.runIf(process.platform === "linux").each([
  [
    "in the person's language",
    'XDG_DOWNLOAD_DIR="$HOME/Téléchargements"',
    "/home/ada/Téléchargements",
  ],
  ["on another disk", '# ours\nXDG_DOWNLOAD_DIR="/data/\\"new\\""\n', '/data/"new"'],
  ["that nobody named", 'XDG_DESKTOP_DIR="$HOME/Bureau"', "/home/ada/Downloads"],
])("files are saved to the folder %s", (_name, settings, expected) => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-folders-"));
  writeFileSync(join(folder, "user-dirs.dirs"), settings);
  expect(downloadsFolder("/home/ada", folder)).toBe(expected);
  rmSync(folder, { recursive: true });
});
