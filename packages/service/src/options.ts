// What the command line says. An address that others reach speaks TLS, or a named proxy
// in front of it does.

import { accessSync, constants } from "node:fs";
import { isIP } from "node:net";
import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { parseArgs } from "node:util";
import { serviceOrigin } from "@orvane/protocol/invitation";
import { isLoopbackHost } from "@orvane/protocol/private-address";
import type { CertificateFiles } from "./secure-server.ts";

export interface ServiceOptions {
  readonly dataDir: string;
  readonly host: string;
  readonly port: number;
  /** Where the applications reach it, and where its invitations lead. */
  readonly origin: string;
  readonly tls?: CertificateFiles;
  /** Alone may connect, when it is not on this computer. */
  readonly proxy?: string;
  /** Tool servers that members may connect though they are not on the public internet. */
  readonly toolHosts: readonly string[];
  /** The key to the accounts that members connected. It is not in the folder that gets copied. */
  readonly accountKey: string;
  /** Makes a link for this address, and ends. */
  readonly signInLink?: string;
  /** Closes the account of this address, and ends. */
  readonly closeAccount?: string;
}

export const usage = `Usage: npm run serve -- --data FOLDER [options]

  --data FOLDER         where the workspaces are kept
  --address HOST:PORT   where it listens (127.0.0.1:8787)
  --cert FILE           its certificate and key, as PEM: needed wherever others reach it
  --key FILE
  --origin URL          how applications reach it, when a proxy stands in front
  --proxy ADDRESS       the proxy's own address, when it is on another computer
  --tool-host HOST:PORT lets members connect this tool server, which only your network reaches
  --account-key FILE    where the key to the accounts lies that members connected
  --sign-in-link EMAIL  prints a link that signs this person in once, and ends
  --close-account EMAIL shuts this person out, deletes what was theirs alone, and ends
`;

export class WrongOptions extends Error {}

export function readOptions(args: readonly string[]): ServiceOptions {
  const given = parse(args);
  const refuse = (message: string): never => {
    throw new WrongOptions(message);
  };
  const dataDir = given.data ?? refuse("--data names the folder for the workspaces");
  const [, host = "", port = ""] =
    /^\[?([^\]]*?)\]?:(\d{1,5})$/.exec(given.address ?? "127.0.0.1:8787") ??
    refuse("--address is a host and a port, such as 0.0.0.0:443");
  const { cert, key, proxy } = given;
  const toolHosts = (given["tool-host"] ?? []).map(toolHost);
  if (!cert !== !key) refuse("--cert and --key belong together");
  if (proxy !== undefined && isIP(proxy) === 0) refuse("--proxy is the address of a computer");
  if (!isLoopbackHost(host) && !cert && proxy === undefined)
    refuse(
      "Others can reach this address: give it a certificate (--cert, --key), or name the proxy in front of it (--proxy)",
    );
  const ownOrigin = `${cert ? "https" : "http"}://${host.includes(":") ? `[${host}]` : host}:${port}`;
  if (given.origin === undefined && !isLoopbackHost(host))
    refuse("--origin says how applications reach it, such as https://team.example.com");
  const origin = serviceOrigin(given.origin ?? ownOrigin) ?? refuse("--origin is an https address");
  return {
    dataDir: resolve(dataDir),
    host,
    port: Number(port),
    origin,
    ...(cert && key && { tls: { cert: readable(cert), key: readable(key) } }),
    ...(proxy !== undefined && { proxy }),
    toolHosts,
    accountKey: resolve(given["account-key"] ?? ownKey(resolve(dataDir))),
    ...(given["sign-in-link"] !== undefined && { signInLink: given["sign-in-link"] }),
    ...(given["close-account"] !== undefined && { closeAccount: given["close-account"] }),
  };
}

/** Each folder has a key of its own: a copy that is started elsewhere opens nobody's account. */
function ownKey(dataDir: string): string {
  const folder = process.env.XDG_CONFIG_HOME || join(homedir(), ".config");
  return join(folder, "orvane-service", `${encodeURIComponent(dataDir)}.key`);
}

function toolHost(given: string): string {
  const { host, origin, href } = URL.parse(`https://${given}`) ?? {};
  // The port of https is left out, as in the addresses that are compared with it.
  if (host && href === `${origin}/`) return host;
  throw new WrongOptions("--tool-host is a host and a port, such as tools.example.lan:8443");
}

function readable(path: string): string {
  try {
    accessSync(path, constants.R_OK);
    return resolve(path);
  } catch (error) {
    throw new WrongOptions(`${path} can't be read: ${(error as Error).message}`);
  }
}

function parse(args: readonly string[]) {
  const text = { type: "string" } as const;
  try {
    return parseArgs({
      args: [...args],
      options: {
        data: text,
        address: text,
        cert: text,
        key: text,
        origin: text,
        proxy: text,
        "tool-host": { ...text, multiple: true },
        "account-key": text,
        "sign-in-link": text,
        "close-account": text,
      },
    }).values;
  } catch (error) {
    throw new WrongOptions((error as Error).message);
  }
}
