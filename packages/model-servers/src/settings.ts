// Which servers the person named: in `models.json` of the data folder, or by the
// environment. The file may hold keys, so only its owner can read it.

import { chmodSync, existsSync, readFileSync, writeFileSync } from "node:fs";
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

export interface ModelSettings {
  readonly servers: readonly ServerSettings[];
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
  const named = serversFrom(url ? [{ url, key }] : []);
  let text: string;
  try {
    text = readFileSync(path, "utf8");
    chmodSync(path, 0o600);
  } catch {
    return { ...named, prices: {} };
  }
  try {
    const file = JSON.parse(text) as Fields;
    const listed = Array.isArray(file.servers) ? file.servers : [file];
    const { servers, troubles } = serversFrom(listed);
    return {
      servers: [...named.servers, ...servers],
      troubles: [...named.troubles, ...troubles],
      prices: pricesFrom(file.prices),
    };
  } catch {
    // What the parser says would quote the file, and with it a key.
    console.warn("[Models] models.json is not valid JSON");
    const troubles = [...named.troubles, { kind: "unreadable", server: "" } as const];
    return { ...named, troubles, prices: {} };
  }
}

const blank = { name: "", url: "", key: "" };
const example = { name: "Our models", url: "https://models.example/v1", key: "sk-…" };

/** Leaves a file to fill in, where there is none: its blank server counts as none. */
export function writeExample(path: string): void {
  if (existsSync(path)) return;
  const text = `${JSON.stringify({ servers: [blank], example }, null, 2)}\n`;
  writeFileSync(path, text, { mode: 0o600, flag: "wx" });
}

function serversFrom(listed: readonly unknown[]): Pick<ModelSettings, "servers" | "troubles"> {
  const servers: ServerSettings[] = [];
  const troubles: ServerTrouble[] = [];
  for (const entry of listed) {
    const { url, key, name } = fieldsOf(entry);
    if (typeof url !== "string" || url.trim() === "") continue;
    const givenName = typeof name === "string" ? name : "";
    if (!URL.canParse(url)) {
      troubles.push({ kind: "no_address", server: givenName || url });
      continue;
    }
    const { protocol, hostname, host } = new URL(url);
    const isSafe = protocol === "https:" || (protocol === "http:" && isLoopbackHost(hostname));
    if (!isSafe) {
      console.warn(`[Models] ${host} is left out: beyond this computer, only https is used`);
      troubles.push({ kind: "insecure", server: givenName || host || url });
      continue;
    }
    servers.push({
      url: url.replace(/\/+$/, ""),
      key: typeof key === "string" && key !== "" ? key : null,
      name: givenName || host,
    });
  }
  return { servers, troubles };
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
