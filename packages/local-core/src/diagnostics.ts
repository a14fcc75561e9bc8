// An archive for support: logs, versions and counts. No texts, names or secrets.

import { readdirSync, readFileSync } from "node:fs";
import { rename, writeFile } from "node:fs/promises";
import { arch, homedir, platform, release } from "node:os";
import { join } from "node:path";
import { strToU8, zipSync } from "fflate";
import type { CoreBase } from "./core-base.ts";
import { logFolder } from "./log.ts";

/**
 * These names are put into the SQL as they stand, since a table can't be a bound parameter. Keep
 * them constants that name existing tables: an unknown one makes the whole export fail.
 */
const counted = [
  "accounts",
  "workspaces",
  "agents",
  "groups",
  "conversations",
  "messages",
  "files",
  "outbox",
];

export async function exportDiagnostics(
  { store, config, events }: CoreBase,
  path: string,
): Promise<void> {
  const counts = Object.fromEntries(
    counted.map((table) => [table, store.value<number>(`SELECT count(*) FROM ${table}`)]),
  );
  const facts = {
    version: config.version,
    build: config.build,
    stage: config.stage,
    system: `${platform()} ${release()} ${arch()}`,
    runtime: process.version,
    schema: store.version,
    revision: events.rev,
    counts,
  };
  const entries: Record<string, Uint8Array> = {
    "facts.json": strToU8(JSON.stringify(facts, null, 2)),
  };
  const folder = logFolder();
  // It mostly bears the person's name.
  const home = homedir();
  for (const name of folder ? readdirSync(folder) : []) {
    if (!name.endsWith(".log")) continue;
    const text = readFileSync(join(folder ?? "", name), "utf8");
    // A home of "/" would turn "/var/log" into "~var~log", and an empty one would put "~" between
    // all characters, so both leave the text as it is.
    entries[`logs/${name}`] = strToU8(home.length > 1 ? text.replaceAll(home, "~") : text);
  }
  // The archive takes its final name once it is whole. A failed write leaves what was at that path
  // before.
  const written = `${path}.part`;
  await writeFile(written, zipSync(entries));
  await rename(written, path);
}
