// Which servers the person named: in `models.json` of the data folder, or by the
// environment. The file may hold keys, so only its owner can read it.

import { chmodSync, readFileSync } from "node:fs";
import { isLoopbackHost } from "@orvane/protocol/private-address";
import { type Fields, fieldsOf } from "./fields.ts";
import type { Price } from "./talk.ts";

export interface ServerSettings {
  /** The address of the interface, as in "https://models.example/v1". */
  readonly url: string;
  readonly key: string | null;
  /** What people call it; its host by default. */
  readonly name: string;
}

/** Why a server that the person named lends nothing. */
export interface ServerTrouble {
  readonly kind: "unreadable" | "no_address" | "insecure" | "unreachable" | "refused_key" | "empty";
  /** What people call it; "" where the whole file can't be read. */
  readonly server: string;
}

export interface NamedServer extends ServerSettings {
  /** Why it is left out before anybody has asked it. */
  readonly trouble?: "no_address" | "insecure";
}

export interface ModelSettings {
  readonly servers: readonly ServerSettings[];
  /** All that the file names, also those that are left out. */
  readonly inFile: readonly NamedServer[];
  /** Why some servers are left out. */
  readonly troubles: readonly ServerTrouble[];
  /** Prices by model name, in credits for a million tokens. */
  readonly prices: Readonly<Record<string, Price>>;
}

export function readSettings(
  path: string,
  environment: Readonly<Record<string, string | undefined>>,
): ModelSettings {
  const { ORVANE_MODELS_URL: url, ORVANE_MODELS_KEY: key } = environment;
  const named = url ? serversIn([{ url, key }]) : [];
  const settings = (inFile: readonly NamedServer[], prices: unknown, isRead = true) => {
    const all = [...named, ...inFile];
    const troubles: ServerTrouble[] = all.flatMap(({ name, trouble }) =>
      trouble ? [{ kind: trouble, server: name }] : [],
    );
    for (const { name, trouble } of all)
      if (trouble === "insecure")
        console.warn(`[Models] ${name} is left out: beyond this computer, only https is used`);
    if (!isRead) troubles.push({ kind: "unreadable", server: "" });
    const servers = all.filter(({ trouble }) => trouble === undefined);
    return { servers, inFile, troubles, prices: pricesFrom(prices) };
  };
  try {
    const text = readFileSync(path, "utf8");
    chmodSync(path, 0o600);
    const file = JSON.parse(text) as Fields;
    // A single server needs no list.
    const listed = Array.isArray(file.servers) ? file.servers : [file];
    return settings(serversIn(listed), file.prices);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return settings([], {});
    // What the parser says would quote the file, and with it a key.
    console.warn("[Models] models.json can't be read, or is not valid JSON");
    return settings([], {}, false);
  }
}

const serversIn = (listed: readonly unknown[]): NamedServer[] =>
  listed.flatMap((entry) => serverIn(entry) ?? []);

/** Undefined for an entry that nobody has filled in. */
export function serverIn(entry: unknown): NamedServer | undefined {
  const { url, key, name } = fieldsOf(entry);
  if (typeof url !== "string" || url.trim() === "") return undefined;
  const given = {
    url: url.replace(/\/+$/, ""),
    key: typeof key === "string" && key !== "" ? key : null,
    name: typeof name === "string" ? name : "",
  };
  if (!URL.canParse(url)) return { ...given, name: given.name || url, trouble: "no_address" };
  const { protocol, hostname, host } = new URL(url);
  const server = { ...given, name: given.name || host || url };
  const isSafe = protocol === "https:" || (protocol === "http:" && isLoopbackHost(hostname));
  return isSafe ? server : { ...server, trouble: "insecure" };
}

function pricesFrom(value: unknown): Readonly<Record<string, Price>> {
  const entries = Object.entries(fieldsOf(value)).flatMap(([name, price]) => {
    const { input, output } = fieldsOf(price);
    return isAmount(input) && isAmount(output) ? [[name, { input, output }] as const] : [];
  });
  return Object.fromEntries(entries);
}

const isAmount = (value: unknown): value is number =>
  typeof value === "number" && Number.isFinite(value) && value >= 0;
