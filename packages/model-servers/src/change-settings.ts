// Servers are lent and taken back in `models.json`, in which people write, too: all else in it
// stays as it was, and what can't be understood is never written over.

import { readFileSync, realpathSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { type Fields, fieldsOf, listOf } from "./fields.ts";
import { type ServerSettings, serverIn } from "./settings.ts";

/** Nobody can say what would be lost. It tells no more: what a parser says quotes the file. */
export class UnreadableSettings extends Error {}

/** One that is in the file already gets the new key, and is whose that key is. */
export function writeServer(
  path: string,
  { name, url, key }: ServerSettings,
  lentBy: string | undefined,
): void {
  changeServers(path, (listed) => {
    const at = listed.findIndex((entry) => serverIn(entry)?.url === url);
    const known = at < 0 ? { name, url } : fieldsOf(listed[at]);
    // What is undefined isn't written.
    const lent = { ...known, key: key ?? undefined, lent_by: lentBy };
    return at < 0 ? [...listed, lent] : listed.with(at, lent);
  });
}

export function strikeServer(path: string, { name, url }: Pick<ServerSettings, "name" | "url">) {
  changeServers(path, (listed) =>
    listed.filter((entry) => {
      const server = serverIn(entry);
      return server?.url !== url || server.name !== name;
    }),
  );
}

export const strikeServersOf = (path: string, lentBy: string): void =>
  changeServers(path, (listed) => listed.filter((entry) => fieldsOf(entry).lent_by !== lentBy));

function changeServers(
  path: string,
  change: (listed: readonly unknown[]) => readonly unknown[],
): void {
  const file = readWhole(path);
  const { url, key, name, ...others } = file;
  // A file for a single server gets a list.
  const isSingle = file.servers === undefined && url !== undefined;
  const changed = isSingle
    ? { servers: change([{ name, url, key }]), ...others }
    : { ...file, servers: change(listOf(file.servers)) };
  writeWhole(path, `${JSON.stringify(changed, null, 2)}\n`);
}

function readWhole(path: string): Fields {
  let file: unknown;
  try {
    file = JSON.parse(readFileSync(path, "utf8"));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return {};
    throw new UnreadableSettings("models.json can't be read");
  }
  const { servers = [] } = fieldsOf(file);
  const isKnown = typeof file === "object" && file !== null && !Array.isArray(file);
  if (!isKnown || !Array.isArray(servers))
    throw new UnreadableSettings("models.json names no servers, but something else");
  return file as Fields;
}

/** Readers find the old file until the new one is complete. Keys are in both. */
function writeWhole(path: string, text: string): void {
  let place = path;
  try {
    // Some keep their settings elsewhere, and a link here.
    place = realpathSync(path);
  } catch {
    // There is none yet.
  }
  const written = `${place}.new`;
  rmSync(written, { force: true });
  try {
    writeFileSync(written, text, { mode: 0o600, flag: "wx", flush: true });
    renameSync(written, place);
  } finally {
    rmSync(written, { force: true });
  }
}
