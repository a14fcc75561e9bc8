// The browser reads the names of files in the character set of its locale. Where that set
// lacks a letter of the name, a file that people pick never reaches the page.

import { execFile } from "node:child_process";
import { promisify } from "node:util";

const run = promisify(execFile);

/** What the browser's environment needs so that every name can be read. */
export async function localeForAllNames(): Promise<NodeJS.ProcessEnv> {
  if (process.platform !== "linux") return {};
  // A locale that is named but not installed doesn't hold: the system tells which one does.
  const { stdout } = await run("locale", ["charmap"]).catch(() => ({ stdout: "UTF-8" }));
  return stdout.trim() === "UTF-8" ? {} : { LC_ALL: "C.UTF-8" };
}
