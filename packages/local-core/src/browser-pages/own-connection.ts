// This tells to whom the other end of a connection on this machine belongs. Addresses of pages
// stand in the list of processes, where everybody can read them, and any port is whose who
// takes it first.

import { readFileSync } from "node:fs";
import type { Socket } from "node:net";

/** Only Linux tells; elsewhere others don't see the addresses that a browser opens. */
export function isOwnConnection({ remoteAddress, remotePort = 0, localPort = 0 }: Socket): boolean {
  if (process.platform !== "linux") return true;
  // Others can come from 127.0.0.2, with the port number of this person's own browser.
  if (remoteAddress !== "127.0.0.1") return false;
  const found = connections().find(
    ({ local, remote }) => local.endsWith(end(remotePort)) && remote.endsWith(end(localPort)),
  );
  return found?.user === process.getuid?.();
}

const LISTENING = "0A";
/** Accounts from this number on belong to people. */
const FIRST_PERSON = 1000;

/** Whether this person, or a service of the system, waits at a port for calls. */
export function isTrustedPort(port: number): boolean {
  if (process.platform !== "linux") return true;
  const place = end(port).slice(-5);
  return connections()
    .filter(({ local, state }) => state === LISTENING && local.endsWith(place))
    .every(({ user }) => user < FIRST_PERSON || user === process.getuid?.());
}

const end = (port: number) => `0100007F:${port.toString(16).toUpperCase().padStart(4, "0")}`;

interface Connection {
  readonly local: string;
  readonly remote: string;
  readonly state: string;
  readonly user: number;
}

let justRead: readonly Connection[] | undefined;

/** Whoever asks for several ports in one go gets the answers from one look. */
function connections(): readonly Connection[] {
  if (!justRead) {
    justRead = readConnections();
    queueMicrotask(() => {
      justRead = undefined;
    });
  }
  return justRead;
}

/** Some browsers speak to such addresses as to those of the newer kind. */
const readConnections = (): Connection[] =>
  ["/proc/net/tcp", "/proc/net/tcp6"].flatMap(readTable).map((line) => {
    const [, local = "", remote = "", state = "", , , , user] = line.trim().split(/\s+/);
    return { local, remote, state, user: Number(user) };
  });

function readTable(path: string): string[] {
  try {
    return readFileSync(path, "utf8").split("\n");
  } catch {
    return [];
  }
}
