// The desktop's list of the documents that programs opened last. Copies of ours are named there, too,
// and are to go from it with their files: nobody could open them, and anybody could read their names.

import { existsSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join, sep } from "node:path";
import { fileURLToPath } from "node:url";

const END = "</bookmark>";

export function dropFromRecent(folder: string): void {
  if (process.platform !== "linux") return;
  const data = process.env.XDG_DATA_HOME || join(homedir(), ".local", "share");
  const list = join(data, "recently-used.xbel");
  try {
    if (!existsSync(list)) return;
    const before = readFileSync(list, "utf8");
    const now = before
      .split(/(?=<bookmark )/)
      .map((entry) => {
        const path = pathOf(entry);
        const isOurs = path === folder || path?.startsWith(folder + sep);
        return isOurs ? entry.slice(entry.indexOf(END) + END.length).trimStart() : entry;
      })
      .join("");
    if (now === before) return;
    writeFileSync(`${list}.orvane`, now, { mode: 0o600 });
    renameSync(`${list}.orvane`, list);
  } catch (error) {
    console.warn("[Core] the list of recent documents still names some of ours:", error);
  }
}

function pathOf(entry: string): string | undefined {
  const [, address = ""] = /^<bookmark href="(file:[^"]*)"/.exec(entry) ?? [];
  const url = address.replaceAll("&apos;", "'").replaceAll("&amp;", "&");
  try {
    return url === "" ? undefined : fileURLToPath(url);
  } catch {
    return undefined;
  }
}
