// Which servers the person named: in `models.json` of the data folder, or by the
// environment. The file may hold keys, so only its owner can read it.

import { chmodSync, readFileSync } from "node:fs";
import { type Fields, fieldsOf } from "./fields.ts";
import type { Price } from "./talk.ts";

export interface ServerSettings {
  /** Of the interface, as in "https://models.example/v1". */
  readonly url: string;
  readonly key: string | null;
  /** What people call it; its host by default. */
  readonly name: string;
}

export interface ModelSettings {
  readonly servers: readonly ServerSettings[];
  /** By model name, in credits for a million tokens. */
  readonly prices: Readonly<Record<string, Price>>;
}

export function readSettings(
  path: string,
  environment: Readonly<Record<string, string | undefined>>,
): ModelSettings {
  const { ORVANE_MODELS_URL: url, ORVANE_MODELS_KEY: key } = environment;
  const named = url ? serversFrom([{ url, key }]) : [];
  let text: string;
  try {
    text = readFileSync(path, "utf8");
    chmodSync(path, 0o600);
  } catch {
    return { servers: named, prices: {} };
  }
  try {
    const file = JSON.parse(text) as Fields;
    const listed = Array.isArray(file.servers) ? file.servers : [file];
    return { servers: [...named, ...serversFrom(listed)], prices: pricesFrom(file.prices) };
  } catch {
    // What the parser says would quote the file, and with it a key.
    console.warn("[Models] models.json is not valid JSON");
    return { servers: named, prices: {} };
  }
}

function serversFrom(listed: readonly unknown[]): ServerSettings[] {
  return listed.flatMap((entry) => {
    const { url, key, name } = fieldsOf(entry);
    if (typeof url !== "string" || !URL.canParse(url)) return [];
    const { protocol, hostname, host } = new URL(url);
    const isSafe = protocol === "https:" || (protocol === "http:" && isLoopback(hostname));
    if (!isSafe) {
      console.warn(`[Models] ${host} is left out: beyond this computer, only https is used`);
      return [];
    }
    return {
      url: url.replace(/\/+$/, ""),
      key: typeof key === "string" && key !== "" ? key : null,
      name: typeof name === "string" && name !== "" ? name : host,
    };
  });
}

export function isLoopback(hostname: string): boolean {
  return hostname === "localhost" || hostname === "[::1]" || /^127\.[\d.]+$/.test(hostname);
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
